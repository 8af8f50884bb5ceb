// 1,000 small files through the download queue, against fetching and writing them in a plain loop.
import type { CoreFilepoolLists } from '@providers/filepool/lists';
import type { CoreFilepoolStore } from '@providers/filepool/store';

import { demoPassword } from '../demo-site/accounts.ts';
import { startDemoSite } from '../demo-site/server.ts';
import type { Benchmark, Sample } from './measure.ts';

interface SiteFile {
    fileurl: string;
}

interface Sites {
    getUserToken(siteUrl: string, username: string, password: string): Promise<{ token: string }>;
    newSite(siteUrl: string, token: string): Promise<string>;
    getSite(siteId: string): Promise<{
        read(method: string, data: object): Promise<{ modules: { name: string; contents: SiteFile[] }[] }[]>;
        checkAndFixPluginfileURL(url: string): Promise<string>;
    }>;
}

interface Filepool {
    removeFilesByComponent(siteId: string, component: string, componentId: number): Promise<void>;
}

export const benchFileQueue: Benchmark = async ({ page, url, runs }) => {
    // Started before the `try`, as there is nothing to close if this fails. The port is left to
    // the system, so the address is taken from `demo.url` later.
    const demo = await startDemoSite({ port: 0, quiet: true });
    try {
        await page.goto(url);
        // The services of features come after the first screen.
        await page.waitForFunction(() => {
            // The first looks may come before the app has set `appRef`. The fallbacks then give an
            // empty list and the answer false, so the wait goes on instead of failing with an
            // error.
            const { injector } = (window as unknown as { appRef?: { injector: object } }).appRef ?? {};
            const records = (injector as { records: Map<unknown, { value: unknown }> } | undefined)?.records.values() ?? [];

            return [...records].some(
                (record) => typeof (record?.value as Partial<CoreFilepoolLists>)?.downloadOrPrefetchFiles === 'function',
            );
        });

        const samples = await page.evaluate(
            async ([siteUrl, password, count]): Promise<Sample[]> => {
                // The app offers no way to its services from outside, but its injector knows every one that was made.
                const { injector } = (window as unknown as { appRef: { injector: object } }).appRef;
                const records = (injector as { records: Map<unknown, { value: unknown }> }).records;
                // Finds a service by the name of one of its methods. The type is the caller's
                // word, not checked: if no record has the method the result is undefined, which
                // shows at the first call on it.
                const find = <T>(operation: keyof T) =>
                    [...records.values()].find(
                        (record) => typeof (record?.value as Partial<T> | undefined)?.[operation] === 'function',
                    )?.value as T;
                const sites = find<Sites>('newSite');
                const lists = find<CoreFilepoolLists>('downloadOrPrefetchFiles');
                const pool = find<Filepool>('removeFilesByComponent');
                const store = find<CoreFilepoolStore>('getFilesByComponent');

                // Each step needs the result of the one before: the token makes the site, and its
                // id gets the object that can be read from.
                const { token } = await sites.getUserToken(siteUrl, 'collector', password);
                const siteId = await sites.newSite(siteUrl, token);
                const site = await sites.getSite(siteId);
                // The course has to hold an activity of exactly this name, whose contents are the
                // files. Without it the next statement throws.
                const sections = await site.read('core_course_get_contents', { courseid: 1003 });
                const files = sections
                    .flatMap(({ modules }) => modules)
                    .find(({ name }) => name === 'A thousand notes')!.contents;
                // Worked out before the clock starts, so the plain loop is timed for fetching and
                // writing alone. The order is that of `files`.
                const urls = await Promise.all(files.map(({ fileurl }) => site.checkAndFixPluginfileURL(fileurl)));

                const samples: Sample[] = [];
                // The first round warms both sides up.
                for (let run = 0; run <= count; run++) {
                    const start = performance.now();
                    // The component and its id mark these files as the benchmark's, which is how
                    // they are counted and removed below.
                    await lists.downloadOrPrefetchFiles({ siteId, files, prefetch: true, component: 'bench', componentId: 1 });
                    const middle = performance.now();

                    // Getting the folder lies between the two clocks and counts for neither side.
                    const root = await navigator.storage.getDirectory();
                    const folder = await root.getDirectoryHandle('bench', { create: true });
                    const startOfLoop = performance.now();
                    for (const [index, address] of urls.entries()) {
                        const content = await (await fetch(address)).blob();
                        // The index as a name keeps files apart that may share one on the site:
                        // the first is `0.txt`, the last of 1,000 `999.txt`.
                        const file = await folder.getFileHandle(`${index}.txt`, { create: true });
                        const writable = await file.createWritable();
                        await writable.write(content);
                        // What was written reaches the file when the stream is closed, so the loop
                        // has to wait for this to have done the same work.
                        await writable.close();
                    }
                    const end = performance.now();

                    // A queue that left files out would look fast, so the round counts only if as
                    // many are recorded as there are addresses.
                    if ((await store.getFilesByComponent(siteId, 'bench', 1)).length !== urls.length) {
                        throw new Error('Some files are missing.');
                    }
                    // Both sides' files go before the next round. Files left over would let it
                    // start with work already done.
                    await pool.removeFilesByComponent(siteId, 'bench', 1);
                    await root.removeEntry('bench', { recursive: true });
                    if (run > 0) {
                        samples.push({ app: middle - start, baseline: end - startOfLoop });
                    }
                }

                return samples;
            },
            [demo.url, demoPassword, runs] as const,
        );

        return [{ name: '1,000 small files queued', baseline: 'fetch and write, one after another', limit: 1.3, samples }];
    } finally {
        // Runs after an error too, so a failed round doesn't leave the server open.
        await demo.close();
    }
};
