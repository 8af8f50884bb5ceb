import { inflateSync } from 'fflate';

import { getHeaderLength, readZip, ZipEntry } from '@core/platform/classes/zip-reader';

/** Larger files are kept unpacked, since a film is asked for again with every jump in it. */
const WORTH_KEEPING = 1_000_000;
const MAX_KEPT = 4;

/** A package that stays packed: its files are read where they lie. */
export class PackedPackage {
    private readonly kept = new Map<string, Blob>();

    private constructor(
        private readonly archive: Blob,
        readonly entries: ReadonlyMap<string, ZipEntry>,
    ) {}

    static async open(archive: Blob): Promise<PackedPackage> {
        const entries = (await readZip(archive)).map((entry) => [entry.name, entry] as const);

        return new PackedPackage(archive, new Map(entries));
    }

    async get(path: string): Promise<Blob | null> {
        const entry = this.entries.get(path);
        if (!entry || entry.isFolder) {
            return null;
        }
        const { method, offset, unpackedSize } = entry.place;
        if (method === 0) {
            const start = offset + getHeaderLength(new DataView(await this.archive.slice(offset, offset + 30).arrayBuffer()));

            return this.archive.slice(start, start + unpackedSize);
        }

        const known = this.kept.get(path);
        const content = known ?? (await new Response(await entry.stream()).blob());
        if (!known && unpackedSize > WORTH_KEEPING) {
            this.kept.set(path, content);
            [...this.kept.keys()].slice(0, -MAX_KEPT).forEach((old) => this.kept.delete(old));
        }

        return content;
    }

    /** For requests that block the page until they have their answer. */
    getNow(path: string): Blob | null {
        const entry = this.entries.get(path);
        if (!entry || entry.isFolder) {
            return null;
        }
        const { method, offset, size, unpackedSize } = entry.place;
        const header = readNow(this.archive.slice(offset, offset + 30));
        const start = offset + getHeaderLength(new DataView(header.buffer));
        const content = readNow(this.archive.slice(start, start + size));

        return new Blob([method === 0 ? content : inflateSync(content, { out: new Uint8Array(unpackedSize) })]);
    }
}

/** Pages can read a file at once only as a text, one character for each byte. */
function readNow(part: Blob): Uint8Array<ArrayBuffer> {
    const url = URL.createObjectURL(part);
    const request = new XMLHttpRequest();
    request.open('GET', url, false);
    request.overrideMimeType('text/plain; charset=x-user-defined');
    request.send();
    URL.revokeObjectURL(url);

    return Uint8Array.from(request.responseText, (letter) => letter.charCodeAt(0));
}
