// Unpacking an archive of many small files, as packages of content are, against writing the same files in a plain loop.
import { crc32, deflateRawSync } from 'node:zlib';

import type { Benchmark, Sample } from './measure.ts';

const COUNT = 300;

/**
 * Just those methods of the app's services that the benchmark calls. Nothing checks these shapes
 * at run time, so a renamed method shows up as a failing lookup or call.
 */
interface Files {
    writeFile(path: string, data: Blob): Promise<{ toURL(): string }>;
    addBasePathIfNeeded(path: string): string;
    removeDir(path: string): Promise<void>;
}

interface Archives {
    unzip(source: string, destination: string): Promise<number>;
}

/**
 * Builds a ZIP in memory: a header and packed data per file, then the directory that repeats the
 * headers, then the end record.
 */
function zip(files: { name: string; text: string }[]): Buffer {
    const parts: Buffer[] = [];
    const list: Buffer[] = [];
    let offset = 0;
    for (const { name, text } of files) {
        const content = Buffer.from(text);
        const packed = deflateRawSync(content);
        // Version, flags, method, time, date, checksum, sizes, lengths of name and extra field.
        const common = Buffer.alloc(26);
        common.writeUInt16LE(20, 0);
        common.writeUInt16LE(8, 4);
        common.writeUInt32LE(crc32(content), 10);
        common.writeUInt32LE(packed.length, 14);
        common.writeUInt32LE(content.length, 18);
        // Counts characters, while the name is written as UTF-8 bytes. The two agree for plain
        // ASCII names such as `part-3/13.js`.
        common.writeUInt16LE(name.length, 22);
        // The rest of a directory entry, zero but for its last four bytes, which say where the
        // file's own header begins.
        const place = Buffer.alloc(14);
        place.writeUInt32LE(offset, 10);
        const header = Buffer.concat([Buffer.from('PK\x03\x04'), common, Buffer.from(name)]);
        parts.push(header, packed);
        // The directory entry has one more version field than the header, hence the two extra
        // bytes; after them the same 26 bytes fit both.
        list.push(Buffer.from('PK\x01\x02'), Buffer.from([20, 0]), common, place, Buffer.from(name));
        // Must come after `place` has used the old value. The first header takes 4 + 26 + 11 bytes
        // for `part-0/0.js`, so the second file begins at 41 plus the packed length.
        offset += header.length + packed.length;
    }
    const end = Buffer.alloc(22);
    end.write('PK\x05\x06');
    end.writeUInt16LE(files.length, 8);
    end.writeUInt16LE(files.length, 10);
    end.writeUInt32LE(Buffer.concat(list).length, 12);
    // After the loop `offset` is the length of everything in `parts`, which is where the directory
    // begins.
    end.writeUInt32LE(offset, 16);

    return Buffer.concat([...parts, ...list, end]);
}

export const benchUnpack: Benchmark = async ({ page, url, runs }) => {
    await page.goto(url);
    await page.waitForFunction(() => 'appRef' in window);
    const files = Array.from({ length: COUNT }, (_, index) => ({
        name: `part-${index % 10}/${index}.js`,
        text: `// ${index}\n`.repeat(300),
    }));

    const samples = await page.evaluate(
        async ([archive, contents, count]): Promise<Sample[]> => {
            const { injector } = (window as unknown as { appRef: { injector: object } }).appRef;
            // Reads the injector's internal map, as the built app exposes no service by name. A
            // service is found by a method it has, so it must have been created already, and the
            // first match wins.
            const records = (injector as { records: Map<unknown, { value: unknown } | null> }).records;
            const find = <T>(operation: keyof T) =>
                [...records.values()].find(
                    (record) => typeof (record?.value as Partial<T> | undefined)?.[operation] === 'function',
                )!.value as T;
            const app = find<Files>('addBasePathIfNeeded');
            const archives = find<Archives>('unzip');
            const bytes = Uint8Array.from(atob(archive), (sign) => sign.charCodeAt(0));
            // Stored once before the rounds, so that saving the archive counts for neither side.
            const packed = await app.writeFile('bench.zip', new Blob([bytes]));

            const samples: Sample[] = [];
            // The first round warms both sides up.
            for (let run = 0; run <= count; run++) {
                const start = performance.now();
                await archives.unzip(packed.toURL(), app.addBasePathIfNeeded('unpacked'));
                const middle = performance.now();

                // Stands between the two timed stretches and is part of neither.
                const root = await navigator.storage.getDirectory();
                const startOfLoop = performance.now();
                const written = await root.getDirectoryHandle('written', { create: true });
                // A copy, because the writers empty it, while `contents` is needed for the check
                // and the next round.
                const left = [...contents];
                const writeNext = async () => {
                    // Taking the next file is synchronous, so two writers can't get the same one;
                    // a writer ends when the list is empty.
                    for (let next = left.shift(); next; next = left.shift()) {
                        const [folder, fileName] = next.name.split('/');
                        const target = await written.getDirectoryHandle(folder, { create: true });
                        const file = await target.getFileHandle(fileName, { create: true });
                        const writable = await file.createWritable();
                        await writable.write(next.text);
                        await writable.close();
                    }
                };
                await Promise.all(Array.from({ length: 8 }, writeNext));
                const end = performance.now();

                // Checks the app's files after the clock has stopped. A missing file rejects here,
                // a differing one gives false.
                const whole = await Promise.all(
                    contents.map(async ({ name, text }) => {
                        const [folder, fileName] = name.split('/');
                        const target = await (await root.getDirectoryHandle('unpacked')).getDirectoryHandle(folder);

                        return (await (await (await target.getFileHandle(fileName)).getFile()).text()) === text;
                    }),
                );
                if (whole.includes(false)) {
                    throw new Error('Some files are not as they were packed.');
                }
                // Both folders go, so that the next round again creates its files instead of
                // overwriting them.
                await app.removeDir('unpacked');
                await root.removeEntry('written', { recursive: true });
                // With 5 runs the loop goes round 6 times and keeps 5 samples.
                if (run > 0) {
                    samples.push({ app: middle - start, baseline: end - startOfLoop });
                }
            }

            return samples;
        },
        [zip(files).toString('base64'), files, runs] as const,
    );

    return [{ name: `${COUNT} small files unpacked`, baseline: 'writing them, eight at a time', limit: 1.5, samples }];
};
