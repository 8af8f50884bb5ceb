import type { ZipEntry } from '@core/platform/classes/zip-reader';

/**
 * Makes an archive of some files of another one. They stay packed as they are, so that it takes no longer than to copy them.
 *
 * @param all Everything that the other archive holds.
 */
export function copyPacked(archive: Blob, all: Iterable<ZipEntry>, isWanted: (entry: ZipEntry) => boolean): Blob {
    const parts: (Blob | Uint8Array<ArrayBuffer>)[] = [];
    const list: Uint8Array<ArrayBuffer>[] = [];
    const sorted = [...all].sort((a, b) => a.place.offset - b.place.offset);
    let length = 0;
    sorted.forEach((entry, index) => {
        if (!isWanted(entry) || entry.isFolder) {
            return;
        }
        // With its header, and whatever may stand between it and the next one.
        const part = archive.slice(entry.place.offset, sorted[index + 1]?.place.offset ?? archive.size);
        parts.push(part);
        list.push(describe(entry, length));
        length += part.size;
    });
    const listSize = list.reduce((sum, { length: size }) => sum + size, 0);

    return new Blob([...parts, ...list, createEnd(list.length, listSize, length)]);
}

function describe({ name, place }: ZipEntry, offset: number): Uint8Array<ArrayBuffer> {
    const text = new TextEncoder().encode(name);
    const bytes = new Uint8Array(46 + text.length);
    const view = new DataView(bytes.buffer);
    view.setUint32(0, 0x02014b50, true);
    view.setUint16(8, place.flags, true);
    view.setUint16(10, place.method, true);
    view.setUint32(20, place.size, true);
    view.setUint32(24, place.unpackedSize, true);
    view.setUint16(28, text.length, true);
    view.setUint32(42, offset, true);
    bytes.set(text, 46);

    return bytes;
}

function createEnd(count: number, size: number, offset: number): Uint8Array<ArrayBuffer> {
    const view = new DataView(new ArrayBuffer(22));
    view.setUint32(0, 0x06054b50, true);
    view.setUint16(8, count, true);
    view.setUint16(10, count, true);
    view.setUint32(12, size, true);
    view.setUint32(16, offset, true);

    return new Uint8Array(view.buffer);
}
