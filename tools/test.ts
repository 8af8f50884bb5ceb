// Everything that is checked: types, style, unit tests, the production build, and flows in a real browser against it.
import type { AddressInfo } from 'node:net';
import { availableParallelism } from 'node:os';
import { styleText } from 'node:util';

import { requireChromium, wholeBrowsers } from './chromium.ts';
import { spawnBound } from './lifetime.ts';
import { serveApp } from './serve.ts';

interface Result {
    passed: number;
    failed: number;
}

/** More at once than there are cores ends no sooner, and lets what has a time limit run into it. */
const cores = availableParallelism();
/** The flows take the longest, so most cores are theirs. */
const flowWorkers = Number(process.env['E2E_WORKERS'] ?? Math.max(1, Math.floor(cores * 0.75)));

const totals: Result = { passed: 0, failed: 0 };
const started = Date.now();

/** Counts of a test runner's closing lines; a command without any counts as one check. */
function countTests(output: string, succeeded: boolean): Result {
    const plain = output.replace(/\u001b\[[0-9;]*m/g, '');
    // Vitest closes with one line of counts, Playwright with a line for each.
    const closing =
        plain.match(/^\s*Tests\s+(.+)$/m)?.[1] ??
        (plain.match(/^\s+\d+ (?:passed|failed|flaky|did not run)\b.*$/gm) ?? []).join('\n');
    const count = (word: string) => Number(closing.match(new RegExp(`(\\d+) ${word}`))?.[1] ?? 0);
    const result = { passed: count('passed') + count('flaky'), failed: count('failed') + count('did not run') };
    if (!succeeded && !result.failed) {
        result.failed = 1;
    }

    return result.passed + result.failed ? result : { passed: 1, failed: 0 };
}

function check(name: string, command: string, args: string[], env: Record<string, string> = {}): Promise<boolean> {
    return new Promise((resolve) => {
        const from = Date.now();
        let output = '';
        const child = spawnBound(command, args, { env: { ...process.env, ...env }, stdio: ['ignore', 'pipe', 'pipe'] });
        child.stdout!.on('data', (data) => (output += data));
        child.stderr!.on('data', (data) => (output += data));
        child.on('error', (error) => (output += error.message));
        child.on('close', (code) => {
            const succeeded = code === 0;
            const result = countTests(output, succeeded);
            totals.passed += result.passed;
            totals.failed += result.failed;
            const seconds = ((Date.now() - from) / 1000).toFixed(1);
            const mark = succeeded ? styleText('green', 'ok    ') : styleText('red', 'FAILED');
            console.log(`${mark} ${name} (${result.passed} passed, ${result.failed} failed, ${seconds} s)`);
            if (!succeeded || name === 'build') {
                console.log(output.trim());
            }
            resolve(succeeded);
        });
    });
}

try {
    requireChromium();
    requireChromium(wholeBrowsers);
} catch (error) {
    console.error((error as Error).message);
    process.exit(1);
}

const built = check('build', 'node', ['tools/build.ts', '--configuration', 'production,demo']);

/** The flows start as soon as there is something to run them on. */
async function followFlows(): Promise<void> {
    if (!(await built)) {
        return;
    }
    const server = await serveApp({ port: 0 });
    const { port } = server.address() as AddressInfo;
    await check('flows in the browser', 'npm', ['run', '--silent', 'e2e'], {
        E2E_APP_PORT: String(port),
        E2E_WORKERS: String(flowWorkers),
    });
    server.close();
    server.closeAllConnections();
}

/** The rest runs beside them, one after the other. */
async function checkSources(): Promise<void> {
    const workers = { VITEST_MAX_WORKERS: process.env['VITEST_MAX_WORKERS'] ?? String(Math.max(1, cores - flowWorkers)) };
    await check('types', 'npm', ['run', '--silent', 'types']);
    await check('lint', 'npm', ['run', '--silent', 'lint']);
    await check('demo site and tools', 'npm', ['run', '--silent', 'unit:node'], workers);
    await check('unit tests', 'npm', ['run', '--silent', 'unit'], workers);
    if (await built) {
        // On a busy machine their times say nothing, but they should go on working.
        await check('benchmarks, untimed', 'node', ['tools/bench.ts', '--check']);
    }
}

await Promise.all([followFlows(), checkSources()]);

console.log(`In ${((Date.now() - started) / 1000).toFixed(0)} s:`);
console.log(`${totals.passed} passed, ${totals.failed} failed`);
process.exit(totals.failed ? 1 : 0);
