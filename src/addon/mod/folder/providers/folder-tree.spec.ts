import { AddonModFolderEntry, formatContents, isSubfolder } from './folder-tree';

describe('Folders', () => {
    /** Folders as `name(...)`, the rest as file names. */
    const write = (entries: AddonModFolderEntry[]): string =>
        entries.map((entry) => (isSubfolder(entry) ? `${entry.name}(${write(entry.contents)})` : entry.filename)).join(' ');

    it.each([
        ['', ''],
        ['/a /B/x /c', 'B(x) a c'],
        ['/A/x /A/B/y /A/z', 'A(x B(y) z)'],
        ['/A/B/C/x', 'A(B(C(x)))'],
        ['/Docs/x /docs/y', 'Docs(x) docs(y)'],
    ])('put files into the folders that their paths name: %s', (paths, expected) => {
        const files = paths
            .split(' ')
            .filter(Boolean)
            .map((path) => ({ filename: path.split('/').at(-1), filepath: path.slice(0, path.lastIndexOf('/') + 1) }));
        expect(write(formatContents(files))).toBe(expected);
        // Some sites leave out the slashes at either end.
        const bare = files.map((file) => ({ ...file, filepath: file.filepath.replace(/(.)\/$/, '$1') }));
        expect(write(formatContents(bare))).toBe(expected);
    });
});
