import { CoreTextUtils } from '@providers/utils/text';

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

/** A name that can stand in any folder. Most systems take up to 255 bytes; a number and an extension may still follow. */
export function cleanFileName(name: string): string {
    const clean = CoreTextUtils.instance.removeSpecialCharactersForFiles(name).trim();
    // A long name is cut before its extension, or nobody could open the file.
    const ending = /\.[^.\s]{1,16}$/.exec(clean)?.[0] ?? '';
    const encoder = new TextEncoder();
    const { read } = encoder.encodeInto(
        clean.slice(0, clean.length - ending.length),
        new Uint8Array(200 - encoder.encode(ending).length),
    );

    return clean.slice(0, read) + ending || 'file';
}
