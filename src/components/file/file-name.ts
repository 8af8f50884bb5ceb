/** A file's name as it is shown: characters that turn the text around would let "gpj.exe" pass for a picture. */
export function getShownName(fileName: string): string {
    return fileName.replace(/[\u202a-\u202e\u2066-\u2069]/g, '');
}
