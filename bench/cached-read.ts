// A web-service answer of 1 MB that was seen before, against the same SQL and JSON.parse by hand.
import type { Benchmark, Sample } from './measure.ts';

const SITE = 'https://bench.example';

/** A course as a site answers it, about 1 MB long. */
const answer = JSON.stringify(
    Array.from({ length: 250 }, (_, section) => ({
        id: section,
        name: `Week ${section}`,
        summary: '<p>What we read, see and do in this week.</p>'.repeat(4),
        modules: Array.from({ length: 10 }, (_, module) => ({
            id: section * 10 + module,
            name: `Activity ${module} of week ${section}`,
            modname: 'page',
            url: `${SITE}/mod/page/view.php?id=${section * 10 + module}`,
            visible: 1,
            uservisible: true,
            description: '<p>Read it, then answer the question at its end.</p>'.repeat(4),
            contents: [],
        })),
    })),
);

interface Database {
    execute(sql: string, params?: unknown[]): Promise<{ rows: { item(index: number): { id: string; data: string } } }>;
}

interface Site {
    getDb(): Database;
    read(method: string, data: object): Promise<unknown[]>;
}

interface SitesFactory {
    makeSite(id: string, siteUrl: string): Site;
}

export const benchCachedRead: Benchmark = async ({ page, url, runs }) => {
    // Answers whatever the app asks of this site, whatever the path, with the same text, so the
    // rounds don't depend on a server. The page comes from another origin, so without the
    // allow-origin header the browser would keep the answer from the app. The route has to stand
    // before the first request to the site.
    await page.route(`${SITE}/**`, (route) =>
        route.fulfill({ body: answer, contentType: 'application/json', headers: { 'Access-Control-Allow-Origin': '*' } }),
    );
    await page.goto(url);
    // Once the first screen is there, the services are too.
    await page.locator('core-nav .ion-page').first().waitFor({ state: 'attached' });

    const samples = await page.evaluate(
        async ([site, count]): Promise<Sample[]> => {
            // The app offers no way to its sites from outside, but its injector knows every service that was made.
            const { injector } = (window as unknown as { appRef: { injector: object } }).appRef;
            // Maps each token to its record. A record can be null or hold something other than a
            // service, so the search asks for the method and skips what lacks it.
            const records = (injector as { records: Map<unknown, { value: unknown }> }).records;
            const factory = [...records.values()].find(
                (record) => typeof (record?.value as Partial<SitesFactory> | undefined)?.makeSite === 'function',
            )?.value as SitesFactory;
            const account = factory.makeSite('bench', site);
            const db = account.getDb();
            // The queries below name this table, so it has to exist even if the app has not made
            // it yet. Where it has, this changes nothing.
            await db.execute(
                'CREATE TABLE IF NOT EXISTS wscache_2 (id TEXT PRIMARY KEY, data TEXT, key TEXT, expirationTime INTEGER, ' +
                    'component TEXT, componentId INTEGER)',
            );
            const read = () => account.read('core_course_get_contents', { courseid: 2 });
            // Brings the routed answer into the table, so that the rounds below find it stored.
            // Row 0 is then taken as its row, which expects the table to hold this one answer.
            const first = await read();
            const { id } = (await db.execute('SELECT id FROM wscache_2')).rows.item(0);

            // With 10 runs `count` is 50: the loop goes from -3 to 49, which is 53 rounds, and
            // keeps the 50 from 0 on.
            const samples: Sample[] = [];
            // The first rounds warm both sides up.
            for (let run = -3; run < count; run++) {
                const start = performance.now();
                const answer = await read();
                const middle = performance.now();
                const { rows } = await db.execute('SELECT * FROM wscache_2 WHERE id = ?', [id]);
                const byHand = JSON.parse(rows.item(0).data);
                const end = performance.now();
                // The very object of the first read would mean that it came from memory, with
                // neither storage nor parsing timed. The lengths compare the number of sections,
                // 250 on both sides. The check follows `end`, so it costs neither side time.
                if (answer === first || answer.length !== byHand.length) {
                    throw new Error('The answer is not a copy of what was stored.');
                }
                if (run >= 0) {
                    samples.push({ app: middle - start, baseline: end - middle });
                }
            }

            return samples;
        },
        [SITE, runs * 5] as const,
    );

    // The text is plain ASCII, so its length in characters is also its size in bytes.
    const size = (answer.length / 2 ** 20).toFixed(1);

    return [{ name: `Stored answer of ${size} MB read`, baseline: 'the same SQL and JSON.parse', limit: 1.5, samples }];
};
