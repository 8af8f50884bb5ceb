// Puts a compressed copy beside each file of a build that gets smaller by it, where web servers look for one.
import { globSync } from 'node:fs';
import { readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';

/** The best that there is makes files a tenth smaller, and takes thirty times as long. */
const BEST = 11;
const GOOD = 7;

const suffixes = { br: '.br', gzip: '.gz' } as const;
export type Encoding = keyof typeof suffixes;

/** A smaller file saves no packet on the way. */
const MIN_SIZE = 1000;

export const isCompressedCopy = (name: string) => /\.(br|gz)$/.test(name);

/** @param urgent The files that a new user waits for. */
export async function compressFiles(folder: string, urgent: ReadonlySet<string>): Promise<void> {
    const names = globSync('**/*.{js,css,html,json,svg,wasm,webmanifest}', { cwd: folder });
    const compressNext = async (): Promise<void> => {
        for (let name = names.pop(); name !== undefined; name = names.pop()) {
            const content = await readFile(join(folder, name));
            if (content.length < MIN_SIZE) {
                continue;
            }
            const quality = urgent.has(name) ? BEST : GOOD;
            const copies = {
                br: await promisify(brotliCompress)(content, { params: { [constants.BROTLI_PARAM_QUALITY]: quality } }),
                gzip: await promisify(gzip)(content),
            };
            for (const [encoding, copy] of Object.entries(copies) as [Encoding, Buffer][]) {
                if (copy.length < content.length * 0.9) {
                    await writeFile(join(folder, name + suffixes[encoding]), copy);
                }
            }
        }
    };
    // As many as Node compresses at once.
    await Promise.all(Array.from({ length: 4 }, compressNext));
}

/** The copy of a file that suits a browser best. One that is older than the file is of other content. */
export async function findCompressed(
    file: string,
    modified: number,
    accepted = '',
): Promise<{ path: string; size: number; encoding: Encoding } | undefined> {
    const encodings = accepted.split(',').map((entry) => entry.split(';')[0].trim());
    for (const encoding of ['br', 'gzip'] as const) {
        const path = file + suffixes[encoding];
        const copy = encodings.includes(encoding) && (await stat(path).catch(() => undefined));
        if (copy && copy.mtimeMs >= modified) {
            return { path, size: copy.size, encoding };
        }
    }

    return undefined;
}
