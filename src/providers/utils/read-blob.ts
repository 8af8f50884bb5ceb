/** The form in which a file is read: one of the `FORMAT` constants of `CoreFileProvider`. */
export type CoreFileFormat = 0 | 1 | 2 | 3 | 4;

/** Reads what is held in memory: as text, a data URL, a text with one character for each byte, or bytes. */
export function readBlob(blob: Blob, format: CoreFileFormat): Promise<string | ArrayBuffer> {
    return new Promise((resolve, reject) => {
        const reader = new FileReader();
        // On some devices a read never starts.
        const watchdog = setTimeout(() => reject('Upload cannot start.'), 3000);
        reader.onloadstart = () => clearTimeout(watchdog);
        reader.onloadend = () =>
            reader.result === null
                ? reject(reader.error ?? { code: null, message: 'READER_ONLOADEND_ERR' })
                : resolve(reader.result);
        if (format === 1) {
            reader.readAsDataURL(blob);
        } else if (format === 2) {
            reader.readAsBinaryString(blob);
        } else if (format === 3) {
            reader.readAsArrayBuffer(blob);
        } else {
            reader.readAsText(blob);
        }
    });
}
