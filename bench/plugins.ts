// What it costs to open an account whose site has many plug-ins for the app, against the same account without them.
import { startDemoSite } from '../demo-site/server.ts';
import { logIn } from './log-in.ts';
import type { Benchmark, Sample } from './measure.ts';
import { open } from './start.ts';

export const benchPlugins: Benchmark = async ({ page, url, runs }) => {
    const demo = await startDemoSite({ port: 0, quiet: true });
    const courses = '.core-course-open';
    try {
        await logIn(page, url, demo.url, 'student');
        const samples: Sample[] = [];
        // The first rounds fill the browser's caches on both sides.
        for (let run = -2; run < runs; run++) {
            demo.control.installPlugins([]);
            const baseline = await open(page, url, courses);
            demo.control.installPlugins(undefined, 2);
            const app = await open(page, url, courses);
            if (run >= 0) {
                samples.push({ app, baseline });
            }
        }

        return [{ name: 'Start with an account and 20 plug-ins', baseline: 'the same without plug-ins', limit: 1.5, samples }];
    } finally {
        await demo.close();
    }
};
