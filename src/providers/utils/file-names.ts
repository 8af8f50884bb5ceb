import { CoreTextUtils } from './text';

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
