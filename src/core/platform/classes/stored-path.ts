// How paths of the app become names in the browser's file system. The service worker reads by the same rules.

/** Characters that some browser or system refuses in a name stand there as characters of the private use area. */
const refused = /["*:<>?|\\\u0000-\u001f]|[. ]$/g;
const moved = /[\uf000-\uf07f]/g;

/** By which the file pool tells files of one name apart. People know them without it. */
export const POOL_MARK = /_[0-9a-f]{32}(?=\.[^.]*$|$)/;

export class PathError extends Error {}

/** The names that lead to a path, from the top. Escapes for blanks count as blanks, and accents are written in one way. */
export function storedNames(path: string): string[] {
    const parts = path.split('/').filter((part) => part && part !== '.');
    if (parts.includes('..')) {
        throw new PathError('The path leads out of its folder.');
    }

    return parts.map((part) =>
        part
            .replaceAll('%20', ' ')
            .normalize('NFC')
            .replace(refused, (character) => String.fromCharCode(0xf000 + character.charCodeAt(0))),
    );
}

/** The name as the app knows it. */
export function plainName(storedName: string): string {
    return storedName.replace(moved, (character) => String.fromCharCode(character.charCodeAt(0) - 0xf000));
}

/** The path that a part of an address stands for. */
export function decodePath(escaped: string): string {
    return escaped
        .split('/')
        .map((part) => {
            try {
                return decodeURIComponent(part);
            } catch {
                // Somebody put a plain name behind an address.
                return part;
            }
        })
        .join('/');
}

export function encodePath(path: string): string {
    return path.split('/').map(encodeURIComponent).join('/');
}

/** Reads the file that the names lead to, from the top. */
export async function findFile(root: FileSystemDirectoryHandle, names: string[]): Promise<File> {
    let folder = root;
    for (const name of names.slice(0, -1)) {
        folder = await folder.getDirectoryHandle(name);
    }

    return (await folder.getFileHandle(names.at(-1) ?? '')).getFile();
}
