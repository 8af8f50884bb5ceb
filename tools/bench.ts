// Measures the built app, always against a baseline taken in the same run. `npm run bench database` runs one benchmark. With `--check`
// each is only tried: it takes no more than the rounds that warm it up, and no time is judged.
import { mkdtempSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs, styleText } from 'node:util';

import { chromium } from 'playwright-core';

import { benchCachedRead } from '../bench/cached-read.ts';
import { benchCourse } from '../bench/course.ts';
import { benchDatabase } from '../bench/database.ts';
import { benchFileQueue } from '../bench/file-queue.ts';
import { benchForum } from '../bench/forum.ts';
import { benchInteractive } from '../bench/interactive.ts';
import type { Benchmark, Measure } from '../bench/measure.ts';
import { benchPlugins } from '../bench/plugins.ts';
import { benchQuestions } from '../bench/questions.ts';
import { benchMessages } from '../bench/messages.ts';
import { benchStart } from '../bench/start.ts';
import { benchSubmissions } from '../bench/submissions.ts';
import { benchUnpack } from '../bench/unpack.ts';
import { build, isBuilt } from './build.ts';
import { requireChromium } from './chromium.ts';
import { serveApp } from './serve.ts';

const benchmarks: Record<string, Benchmark> = {
    start: benchStart,
    course: benchCourse,
    database: benchDatabase,
    'cached-read': benchCachedRead,
    'file-queue': benchFileQueue,
    forum: benchForum,
    messages: benchMessages,
    plugins: benchPlugins,
    submissions: benchSubmissions,
    questions: benchQuestions,
    unpack: benchUnpack,
    interactive: benchInteractive,
};

const { values, positionals } = parseArgs({
    options: { runs: { type: 'string', default: '9' }, check: { type: 'boolean', default: false } },
    allowPositionals: true,
});
const runs = values.check ? 0 : Math.max(5, Number(values.runs) || 0);
const names = positionals.length ? positionals : Object.keys(benchmarks);
const unknown = names.find((name) => !(name in benchmarks));
if (unknown) {
    console.error(`There is no benchmark "${unknown}": choose from ${Object.keys(benchmarks).join(', ')}.`);
    process.exit(1);
}

function summarise(values: number[]): { median: number; text: string } {
    const sorted = values.toSorted((a, b) => a - b);
    const median = sorted[Math.floor(sorted.length / 2)];
    const show = (value: number) => value.toFixed(value < 10 ? 2 : 0);

    return { median, text: `${show(median)} (${show(sorted[0])} to ${show(sorted.at(-1)!)})` };
}

/** Whether the app is as fast as it should be. */
function print({ name, baseline, limit, samples }: Measure): boolean {
    const app = summarise(samples.map((sample) => sample.app));
    const base = summarise(samples.map((sample) => sample.baseline));
    // The two sides of a sample were measured right after each other, so what else the machine did weighs on both.
    const ratio = summarise(samples.map((sample) => sample.app / sample.baseline));
    const isFast = limit === undefined || ratio.median <= limit;

    console.log(`\n${name}, median and spread of ${samples.length} runs`);
    console.log(`  app       ${app.text} ms`);
    console.log(`  baseline  ${base.text} ms: ${baseline}`);
    console.log(
        `  ratio     ${styleText(isFast ? 'green' : 'red', ratio.text)}${limit === undefined ? '' : `, at most ${limit}`}`,
    );

    return isFast;
}

/** How long a benchmark may take, in milliseconds. One that hangs would keep the others from their turn. */
const LONGEST = 30 * 60_000;

/** Runs a benchmark in a browser of its own, so that it finds nothing of the one before, whatever became of that. */
async function run(name: string, url: string): Promise<Measure[]> {
    const profile = mkdtempSync(join(tmpdir(), 'quenlark-bench-'));
    try {
        // Private windows keep files in memory, so a usual profile it is.
        const browser = await chromium.launchPersistentContext(profile, { executablePath: requireChromium() });
        const limit = setTimeout(() => void browser.close(), LONGEST);
        try {
            return await benchmarks[name]({ page: await browser.newPage(), url, runs });
        } finally {
            clearTimeout(limit);
            await browser.close();
        }
    } finally {
        rmSync(profile, { recursive: true, force: true });
    }
}

// What is only tried takes the app as it was built last: others may be using that.
if (!values.check && !isBuilt() && !(await build())) {
    process.exit(1);
}
const server = await serveApp({ port: 0 });
const url = `http://localhost:${(server.address() as AddressInfo).port}`;
const slow: string[] = [];
const failed: string[] = [];

for (const name of names) {
    try {
        const measures = await run(name, url);
        if (values.check) {
            console.log(`${name}: runs`);
        } else if (!measures.map(print).every(Boolean)) {
            slow.push(name);
        }
    } catch (error) {
        failed.push(name);
        console.error(`\n${styleText('red', `${name} failed`)}: ${(error as Error).stack}`);
    }
}
server.close();
server.closeAllConnections();

console.log(`\n${names.length} benchmarks. Failed: ${failed.join(', ') || 'none'}. Too slow: ${slow.join(', ') || 'none'}.`);
process.exit(failed.length || slow.length ? 1 : 0);
