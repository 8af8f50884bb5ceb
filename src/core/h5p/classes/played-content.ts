import type { CorePackageFiles } from '@providers/package-player/package-player';

import { PackedPackage } from '../../../player/archive';
import type { CoreH5PStoredLibrary } from '../providers/storage';
import { CoreH5PStoredContent } from './content';

const PAGE =
    '<!doctype html><html><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">' +
    '<meta name="color-scheme" content="only light"><title></title></head><body><script src="/h5p.js"></script></body></html>';
/** Players of earlier builds write the content into it. They stay on the device until there is a network again. */
const FRAME = '<!doctype html><title></title>';

/** A content with its libraries and the scripts that play it, as if they lay in one folder. It can read nothing else. */
export class CoreH5PPlayedContent implements CorePackageFiles {
    readonly start = 'index.html';

    /**
     * @param id Tells what is played and for what: results that were left wait under it.
     * @param playerUrl Where the published player scripts lie.
     * @param reopen Gives the package that has taken the place of this one: browsers read no file that was changed since.
     */
    constructor(
        readonly id: string,
        readonly siteId: string,
        private archive: PackedPackage,
        private readonly content: CoreH5PStoredContent,
        private readonly libraries: ReadonlyMap<string, [CoreH5PStoredLibrary, PackedPackage]>,
        private readonly playerUrl: string,
        private readonly reopen: () => Promise<PackedPackage>,
    ) {}

    async getArchive(): Promise<undefined> {
        return undefined;
    }

    async find(path: string): Promise<Blob | null> {
        const [, folder, rest] = /^([^/]+)\/(.+)$/.exec(path) ?? [undefined, path, ''];
        switch (folder) {
            case 'index.html':
                return new Blob([PAGE]);
            case 'frame.html':
                return new Blob([FRAME]);
            case 'all.js':
                // Each file ends for itself, also one whose last line is a comment, and none makes those after it strict.
                return this.join('preloadedJs', (text) => `;${text}\n;\n`);
            case 'all.css':
                return this.join('preloadedCss', (text, address) => `${moveReferences(text, address)}\n`);
            case 'content':
                return this.findInPackage(path);
            case 'libraries':
                return this.findInLibrary(rest);
            case 'player':
                return this.findScript(rest);
            default:
                return null;
        }
    }

    /** The site may bring a newer package while this one plays. Most of its pictures and films are the same. */
    private async findInPackage(path: string): Promise<Blob | null> {
        try {
            return await this.archive.get(path);
        } catch {
            this.archive = await this.reopen();

            return this.archive.get(path);
        }
    }

    private async findInLibrary(path: string): Promise<Blob | null> {
        const slash = path.indexOf('/');
        const [library, archive] = this.libraries.get(path.slice(0, slash)) ?? [];

        return (library && archive?.get(`${library.folder}${path.slice(slash)}`)) ?? null;
    }

    private async findScript(path: string): Promise<Blob | null> {
        const url = new URL(path, this.playerUrl);
        const answer = url.href.startsWith(this.playerUrl) ? await fetch(url) : undefined;

        return answer?.ok ? answer.blob() : null;
    }

    /** One file loads much faster than fifty. */
    private async join(kind: 'preloadedJs' | 'preloadedCss', treat: (text: string, address: string) => string): Promise<Blob> {
        const paths = this.content.libraries
            .filter(({ isLoaded, hasStyles }) => isLoaded && (hasStyles || kind === 'preloadedJs'))
            .flatMap(({ name }) => (this.libraries.get(name)?.[0][kind] ?? []).map((file) => `${name}/${file.path.trim()}`));
        const texts = await Promise.all(
            paths.map(async (path) => {
                const file = await this.findInLibrary(path);

                return file ? treat(await file.text(), `libraries/${path}`) : '';
            }),
        );

        return new Blob(texts);
    }
}

/** What a style sheet refers to, as seen from the folder that holds all. */
export function moveReferences(css: string, address: string): string {
    return css.replace(/url\(\s*(?:"([^"]*)"|'([^']*)'|([^"'()\s]+))\s*\)/gi, (whole, ...[double, single, bare]: string[]) => {
        const reference = double ?? single ?? bare;
        if (/^(?:[a-z][a-z0-9+.-]*:|\/|#|$)/i.test(reference)) {
            return whole;
        }
        const { pathname, search, hash } = new URL(reference, `http://folder/${address}`);

        return `url("${pathname.slice(1)}${search}${hash}")`;
    });
}
