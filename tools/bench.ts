// Measures the built app, always against a baseline taken in the same run. `npm run bench database` runs one benchmark.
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

const { values, positionals } = parseArgs({ options: { runs: { type: 'string', default: '9' } }, allowPositionals: true });
const runs = Math.max(5, Number(values.runs) || 0);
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

if (!isBuilt() && !(await build())) {
    process.exit(1);
}
const server = await serveApp({ port: 0 });
const url = `http://localhost:${(server.address() as AddressInfo).port}`;
const profile = mkdtempSync(join(tmpdir(), 'quenlark-bench-'));
let areFast = true;

try {
    // Private windows keep files in memory, so a usual profile it is.
    const browser = await chromium.launchPersistentContext(profile, { executablePath: requireChromium() });
    for (const name of names) {
        const page = await browser.newPage();
        for (const measure of await benchmarks[name]({ page, url, runs })) {
            areFast = print(measure) && areFast;
        }
        await page.close();
    }
    await browser.close();
} finally {
    server.close();
    server.closeAllConnections();
    rmSync(profile, { recursive: true, force: true });
}
process.exit(areFast ? 0 : 1);
