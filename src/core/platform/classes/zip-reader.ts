/** An entry of an archive. */
export interface ZipEntry {
    /** Folders are divided by "/", and the name of a folder ends with it. */
    name: string;
    isFolder: boolean;
    /** Its content, unpacked while it is read. */
    stream(): Promise<ReadableStream<Uint8Array<ArrayBuffer>>>;
    place: ZipPlace;
}

/** Where the content of an entry lies in the archive. */
export interface ZipPlace {
    flags: number;
    /** 0 is as it is, 8 is deflated. */
    method: number;
    size: number;
    unpackedSize: number;
    /** Of its header, which the content follows. */
    offset: number;
}

const endRecord = 0x06054b50;
const longEndRecord = 0x06064b50;
const longEndLocator = 0x07064b50;
const fileRecord = 0x02014b50;
const localRecord = 0x04034b50;

const DAMAGED = 'A file in the archive is damaged.';

/** Lists an archive's entries. Only its list is read into memory, so the size of the archive does not matter. */
export async function readZip(archive: Blob): Promise<ZipEntry[]> {
    const list = await findList(archive);
    const view = await read(archive, list.offset, list.offset + list.size);
    const entries: ZipEntry[] = [];

    for (let at = 0, count = 0; count < list.count; count++) {
        if (at + 46 > view.byteLength || view.getUint32(at, true) !== fileRecord) {
            throw new Error('The list of files in the archive is damaged.');
        }
        const flags = view.getUint16(at + 8, true);
        const method = view.getUint16(at + 10, true);
        const nameLength = view.getUint16(at + 28, true);
        const extraLength = view.getUint16(at + 30, true);
        const commentLength = view.getUint16(at + 32, true);
        const name = decodeName(new Uint8Array(view.buffer, at + 46, nameLength));
        // Where a number does not fit, the real ones follow one another in an extra field, in this order.
        const [unpackedSize, size, offset] = readLongNumbers(
            view,
            [view.getUint32(at + 24, true), view.getUint32(at + 20, true), view.getUint32(at + 42, true)],
            at + 46 + nameLength,
            extraLength,
        );

        const place = { flags, method, size, unpackedSize, offset };
        entries.push({ name, isFolder: name.endsWith('/'), stream: () => openEntry(archive, place), place });
        at += 46 + nameLength + extraLength + commentLength;
    }

    return entries;
}

async function findList(archive: Blob): Promise<{ offset: number; size: number; count: number }> {
    // Behind the end record there may be a comment.
    const from = Math.max(0, archive.size - 22 - 0xffff);
    const tail = await read(archive, from, archive.size);
    let at = tail.byteLength - 22;
    while (at >= 0 && tail.getUint32(at, true) !== endRecord) {
        at--;
    }
    if (at < 0) {
        throw new Error('The file is not an archive.');
    }
    if (at >= 20 && tail.getUint32(at - 20, true) === longEndLocator) {
        const offset = Number(tail.getBigUint64(at - 12, true));
        const end = await read(archive, offset, offset + 56);
        if (end.byteLength === 56 && end.getUint32(0, true) === longEndRecord) {
            return {
                count: Number(end.getBigUint64(32, true)),
                size: Number(end.getBigUint64(40, true)),
                offset: Number(end.getBigUint64(48, true)),
            };
        }
    }

    return {
        count: tail.getUint16(at + 10, true),
        size: tail.getUint32(at + 12, true),
        offset: tail.getUint32(at + 16, true),
    };
}

function readLongNumbers(view: DataView, numbers: number[], from: number, length: number): number[] {
    for (let at = from; at + 4 <= from + length; at += 4 + view.getUint16(at + 2, true)) {
        if (view.getUint16(at, true) === 1) {
            let next = at + 4;

            return numbers.map((number) => {
                if (number !== 0xffffffff) {
                    return number;
                }
                next += 8;

                return Number(view.getBigUint64(next - 8, true));
            });
        }
    }

    return numbers;
}

async function openEntry(archive: Blob, entry: ZipPlace): Promise<ReadableStream<Uint8Array<ArrayBuffer>>> {
    const header = await read(archive, entry.offset, entry.offset + 30);
    const start = entry.offset + findContent(header, entry);
    const content = archive.slice(start, start + entry.size).stream() as ReadableStream<Uint8Array<ArrayBuffer>>;

    return unpack(content, entry);
}

/**
 * Unpacks a small entry out of a part of its archive that begins with its header. Gives nothing when the part is too short. Streams that
 * hand on to one another would take longer than the file takes to be written.
 */
export async function unpackPart(part: Uint8Array<ArrayBuffer>, entry: ZipPlace): Promise<Uint8Array<ArrayBuffer> | undefined> {
    const start = findContent(new DataView(part.buffer, part.byteOffset, part.byteLength), entry);
    const content = part.subarray(start, start + entry.size);
    if (content.length !== entry.size) {
        return undefined;
    }
    if (entry.method !== 8) {
        return new Uint8Array(await new Response(unpack(new Response(content).body!, entry)).arrayBuffer());
    }
    const inflater = new DecompressionStream('deflate-raw');
    const writer = inflater.writable.getWriter();
    // What is wrong with it, reading tells too.
    writer.write(content).catch(() => undefined);
    writer.close().catch(() => undefined);
    const reader = inflater.readable.getReader();
    const unpacked = new Uint8Array(entry.unpackedSize);
    let length = 0;
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
        if (length + next.value.length > entry.unpackedSize) {
            void reader.cancel().catch(() => undefined);
            throw new Error(DAMAGED);
        }
        unpacked.set(next.value, length);
        length += next.value.length;
    }
    if (length !== entry.unpackedSize) {
        throw new Error(DAMAGED);
    }

    return unpacked;
}

/** How far behind the beginning of its header the content of an entry lies. */
function findContent(header: DataView, { flags }: ZipPlace): number {
    if (header.byteLength < 30 || header.getUint32(0, true) !== localRecord) {
        throw new Error(DAMAGED);
    }
    if (flags & 1) {
        throw new Error('The archive is encrypted.');
    }

    return getHeaderLength(header);
}

function unpack(
    content: ReadableStream<Uint8Array<ArrayBuffer>>,
    { method, unpackedSize }: ZipPlace,
): ReadableStream<Uint8Array<ArrayBuffer>> {
    if (method === 0) {
        return content.pipeThrough(expectLength(unpackedSize));
    }
    if (method === 8) {
        return content.pipeThrough(new DecompressionStream('deflate-raw')).pipeThrough(expectLength(unpackedSize));
    }
    throw new Error('The archive is packed in a way that is not known.');
}

/** The names in it may be longer than in the archive's list. */
export function getHeaderLength(header: DataView): number {
    return 30 + header.getUint16(26, true) + header.getUint16(28, true);
}

/** Fails when more or less comes than the archive's list says. */
function expectLength(expected: number): TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>> {
    let length = 0;
    const check = (isWrong: boolean) => {
        if (isWrong) {
            throw new Error(DAMAGED);
        }
    };

    return new TransformStream({
        transform: (chunk, controller) => {
            length += chunk.length;
            check(length > expected);
            controller.enqueue(chunk);
        },
        flush: () => check(length !== expected),
    });
}

async function read(archive: Blob, from: number, to: number): Promise<DataView<ArrayBuffer>> {
    return new DataView(await archive.slice(from, to).arrayBuffer());
}

/** What the upper half of the bytes means in archives of older programs (code page 437). Browsers cannot decode it. */
const olderLetters =
    'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0';

/** Many archives hold names in UTF-8 without saying so. */
function decodeName(bytes: Uint8Array<ArrayBuffer>): string {
    let name: string;
    try {
        name = new TextDecoder('utf-8', { fatal: true }).decode(bytes);
    } catch {
        name = Array.from(bytes, (byte) => (byte < 128 ? String.fromCharCode(byte) : olderLetters[byte - 128])).join('');
    }

    // Some programs divide folders by backslashes.
    return name.replaceAll('\\', '/');
}
