// Making a package of interactive content ready to play, against writing its files one by one.
import { choice, buildPackage } from '../demo-site/h5p/packages.ts';
import { startDemoSite } from '../demo-site/server.ts';
import { logIn } from './log-in.ts';
import type { Benchmark, Sample } from './measure.ts';

const COUNT = 1000;

/**
 * Methods of several services in one type. `calculateFreeSpace` and `getTrustedH5PFile` are not
 * called here: their names tell `find` which service is meant, and just that service's methods can
 * be used on the result.
 */
interface Services {
    calculateFreeSpace: unknown;
    writeFile(path: string, data: Blob): Promise<object>;
    getCurrentSiteId(): string;
    getTrustedH5PFile: unknown;
    getStorage(): Promise<{ save(file: object, siteId: string): Promise<void>; deleteAll(siteId: string): Promise<void> }>;
}

export const benchInteractive: Benchmark = async ({ page, url, runs }) => {
    // Spreads the names over ten prefixes: file 37 is `images/7-37.svg`. The index in each name
    // and text makes every file different.
    const files = Object.fromEntries(
        Array.from({ length: COUNT }, (_, index) => [`images/${index % 10}-${index}.svg`, `<!-- ${index} -->\n`.repeat(200)]),
    );
    const data = buildPackage('Many pictures', ['Demo.Choice'], choice('Many?', { Yes: true }), { files });
    const site = await startDemoSite({ port: 0, quiet: true });
    await logIn(page, url, site.url, 'student');
    await page.locator('page-core-mainmenu').waitFor();

    const samples = await page.evaluate(
        async ([archive, contents, count]): Promise<Sample[]> => {
            const { injector } = (window as unknown as { appRef: { injector: object } }).appRef;
            const records = (injector as { records: Map<unknown, { value: Partial<Services> | null } | null> }).records;
            const find = (name: keyof Services) =>
                [...records.values()].find((record) => typeof record?.value?.[name] === 'function')!.value as Services;
            const siteId = find('getCurrentSiteId').getCurrentSiteId();
            const storage = await find('getTrustedH5PFile').getStorage();
            // The package crosses into the page as base64 text. `atob` gives one character for
            // each byte, and their codes make up the bytes again.
            const bytes = new Blob([Uint8Array.from(atob(archive), (sign) => sign.charCodeAt(0))]);
            const root = await navigator.storage.getDirectory();

            const samples: Sample[] = [];
            // The first round warms both sides up.
            for (let run = 0; run <= count; run++) {
                // Clears what the round before has stored, ahead of the clock, so that `save` has
                // the whole package to unpack each time.
                await storage.deleteAll(siteId);
                const start = performance.now();
                // Writing the archive counts as the app's time, as does `save`, which gets the
                // file that this returns.
                const file = await find('calculateFreeSpace').writeFile(`sites/${siteId}/filepool/bench.h5p`, bytes);
                await storage.save(file, siteId);
                const middle = performance.now();

                const startOfLoop = performance.now();
                const folder = await root.getDirectoryHandle('written', { create: true });
                const left = Object.entries(contents);
                // Eight of these run at once and share `left`. Taking an entry has no `await` in
                // it, so no two get the same one. When the list is empty `shift` gives undefined,
                // and each loop ends by itself.
                const writeNext = async () => {
                    for (let next = left.shift(); next; next = left.shift()) {
                        // A file name can't hold a slash, so `images/7-37.svg` is written as
                        // `images-7-37.svg`. Replacing the first slash is enough, as each name has
                        // one.
                        const target = await folder.getFileHandle(next[0].replace('/', '-'), { create: true });
                        const writable = await target.createWritable();
                        await writable.write(next[1]);
                        await writable.close();
                    }
                };
                await Promise.all(Array.from({ length: 8 }, writeNext));
                const end = performance.now();
                // Comes after `end`, so removing the files isn't timed, and the next round creates
                // them anew.
                await root.removeEntry('written', { recursive: true });
                if (run > 0) {
                    samples.push({ app: middle - start, baseline: end - startOfLoop });
                }
            }

            return samples;
        },
        [data.toString('base64'), files, runs] as const,
    );
    await site.close();

    return [
        { name: `A package of ${COUNT} files, ready to play`, baseline: 'writing them, eight at a time', limit: 1.5, samples },
    ];
};
