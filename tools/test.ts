// Everything that is checked: types, style, unit tests, the production build, and flows in a real browser against it.
import type { AddressInfo } from 'node:net';
import { availableParallelism } from 'node:os';
import { stripVTControlCharacters, styleText } from 'node:util';

import { requireChromium } from './chromium.ts';
import { spawnBound } from './lifetime.ts';
import { serveApp } from './serve.ts';

interface Result {
    passed: number;
    failed: number;
    /** The tests that failed, each after its file; none if more than that went wrong, as when a runner broke down. */
    failedTests: string[];
}

/** More at once than there are cores ends no sooner, and lets what has a time limit run into it. */
const cores = availableParallelism();
/** The flows take the longest, so most cores are theirs. */
const flowWorkers = Number(process.env['E2E_WORKERS'] ?? Math.max(1, Math.floor(cores * 0.75)));

const totals = { passed: 0, failed: 0 };
const started = Date.now();
/** What is run once more when all else has ended. */
const secondChances: (() => Promise<void>)[] = [];

/** Reads a test runner's closing lines; a command without any counts as one check. */
function readResult(output: string, succeeded: boolean): Result {
    const plain = stripVTControlCharacters(output);
    // Vitest closes with one line of counts, Playwright with a line for each.
    const closing =
        plain.match(/^\s*Tests\s+(.+)$/m)?.[1] ??
        (plain.match(/^\s+\d+ (?:passed|failed|flaky|did not run)\b.*$/gm) ?? []).join('\n');
    const count = (word: string) => Number(closing.match(new RegExp(`(\\d+) ${word}`))?.[1] ?? 0);
    const passed = count('passed') + count('flaky');
    const failed = count('failed') + count('did not run') || Number(!succeeded);

    // Playwright lists below them those that passed at their second try.
    const [listed] = plain.split(/^ +\d+ flaky$/m);
    const names = listed.matchAll(/^ +(?:FAIL .*?)?((?:src|demo-site|tools|e2e)\/\S+\.(?:spec|e2e)\.ts.*?)[ ─]*$/gm);
    const failedTests = [...new Set(Array.from(names, ([, name]) => name))];
    const isAll = failedTests.length === failed && !/^ +Errors +\d|not a part of any test/m.test(plain);

    return { passed: passed + failed ? passed : 1, failed, failedTests: isAll ? failedTests : [] };
}

function run(name: string, command: string, args: string[], env: Record<string, string> = {}): Promise<Result> {
    return new Promise((resolve) => {
        const from = Date.now();
        let output = '';
        const child = spawnBound(command, args, { env: { ...process.env, ...env }, stdio: ['ignore', 'pipe', 'pipe'] });
        child.stdout!.on('data', (data) => (output += data));
        child.stderr!.on('data', (data) => (output += data));
        child.on('error', (error) => (output += error.message));
        child.on('close', (code) => {
            const result = readResult(output, code === 0);
            const seconds = ((Date.now() - from) / 1000).toFixed(1);
            const mark = result.failed ? styleText('red', 'FAILED') : styleText('green', 'ok    ');
            console.log(`${mark} ${name} (${result.passed} passed, ${result.failed} failed, ${seconds} s)`);
            if (result.failed || name === 'build') {
                console.log(output.trim());
            }
            resolve(result);
        });
    });
}

/** Gives whether all went well. */
async function check(name: string, command: string, args: string[]): Promise<boolean> {
    return !add(await run(name, command, args)).failed;
}

function add(result: Result): Result {
    totals.passed += result.passed;
    totals.failed += result.failed;

    return result;
}

/** @param runTests Runs all tests, or only what is needed for those that failed, alone. */
async function checkTests(name: string, runTests: (name: string, failed?: string[]) => Promise<Result>): Promise<void> {
    const { failedTests } = add(await runTests(name));
    if (!failedTests.length) {
        return;
    }
    secondChances.push(async () => {
        const again = await runTests(`${name} once more, alone`, failedTests);
        const stillFailed = again.failed && !again.failedTests.length ? failedTests : again.failedTests;
        const recovered = failedTests.length - stillFailed.length;
        totals.passed += recovered;
        totals.failed -= recovered;
        for (const test of failedTests.filter((other) => !stillFailed.includes(other))) {
            console.log(`${styleText('yellow', 'FAILED IN THE CROWD')}, passed alone: ${test}`);
        }
    });
}

try {
    requireChromium();
} catch (error) {
    console.error((error as Error).message);
    process.exit(1);
}

const built = check('build', 'node', ['tools/build.ts', '--configuration', 'production,demo']);

async function runFlows(name: string, failed?: string[]): Promise<Result> {
    const server = await serveApp({ port: 0 });
    const { port } = server.address() as AddressInfo;
    const result = await run(name, 'npm', ['run', '--silent', 'e2e', ...(failed ? ['--', '--last-failed'] : [])], {
        E2E_APP_PORT: String(port),
        E2E_WORKERS: String(failed ? 1 : flowWorkers),
    });
    server.close();
    server.closeAllConnections();

    return result;
}

/** @param option What stands before the name of each file. */
function runUnits(script: string, ...option: string[]): (name: string, failed?: string[]) => Promise<Result> {
    const workers = { VITEST_MAX_WORKERS: process.env['VITEST_MAX_WORKERS'] ?? String(Math.max(1, cores - flowWorkers)) };

    return (name, failed = []) => {
        const files = new Set(failed.map((test) => test.split(' ')[0]));

        return run(name, 'npm', ['run', '--silent', script, '--', ...[...files].flatMap((file) => [...option, file])], workers);
    };
}

/** The flows start as soon as there is something to run them on. */
async function followFlows(): Promise<void> {
    if (await built) {
        await checkTests('flows in the browser', runFlows);
    }
}

/** The rest runs beside them, one after the other. */
async function checkSources(): Promise<void> {
    await check('types', 'npm', ['run', '--silent', 'types']);
    await check('lint', 'npm', ['run', '--silent', 'lint']);
    await checkTests('demo site and tools', runUnits('unit:node'));
    await checkTests('unit tests', runUnits('unit', '--include'));
    if (await built) {
        // On a busy machine their times say nothing, but they should go on working.
        await check('benchmarks, untimed', 'node', ['tools/bench.ts', '--check']);
    }
}

await Promise.all([followFlows(), checkSources()]);
for (const giveChance of secondChances) {
    await giveChance();
}

console.log(`In ${((Date.now() - started) / 1000).toFixed(0)} s:`);
console.log(`${totals.passed} passed, ${totals.failed} failed`);
process.exit(totals.failed ? 1 : 0);
