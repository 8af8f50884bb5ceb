import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, beforeAll, describe, expect, it } from 'vitest';

/** What a start says that comes to nothing. */
function start(...args: string[]): Promise<{ code: number | null; output: string }> {
    return new Promise((resolve) => {
        const child = spawn(process.execPath, [join(import.meta.dirname, 'start.ts'), ...args]);
        let output = '';
        child.stdout.on('data', (data) => (output += data));
        child.stderr.on('data', (data) => (output += data));
        child.on('close', (code) => resolve({ code, output }));
    });
}

describe('npm start', () => {
    const busy: Server = createServer();
    let port = '';

    beforeAll(async () => {
        await new Promise<void>((resolve) => busy.listen(0, 'localhost', resolve));
        port = String((busy.address() as { port: number }).port);
    });
    afterAll(() => void busy.close());

    it.each([
        ['a busy port', () => ['--port', port], /^Port \d+ is taken, so the app cannot start there: .+\n$/],
        ['a port that is none', () => ['--port', 'x'], /^--port must be a port number .+\n$/],
        ['an option that it does not know', () => ['--prot', port], /^Unknown option '--prot'.*\n$/],
    ])('says in one sentence what is wrong with %s', { timeout: 60_000 }, async (_case, args, sentence) => {
        const { code, output } = await start(...args());

        expect(output).toMatch(sentence);
        expect(code).toBe(1);
    });
});

describe('A task that serves', () => {
    const folder = mkdtempSync(join(tmpdir(), 'quenlark-'));
    writeFileSync(join(folder, 'index.html'), 'here');
    afterAll(() => rmSync(folder, { recursive: true }));

    it.each(['SIGINT', 'SIGTERM', 'SIGHUP', 'SIGKILL'] as const)(
        'frees its port after %s',
        { timeout: 60_000 },
        async (signal) => {
            const free = createServer().listen(0, 'localhost');
            await once(free, 'listening');
            const { port } = free.address() as { port: number };
            free.close();
            await once(free, 'close');

            const task = ['serve', '--port', String(port), '--folder', folder];
            const door = spawn(process.execPath, [join(import.meta.dirname, 'run.mjs'), ...task]);
            await once(door.stdout, 'data');
            const answer = await fetch(`http://localhost:${port}/`);
            expect(await answer.text()).toBe('here');
            door.kill(signal);
            // The server holds the other end of these, and closes them last.
            await once(door, 'close');
            await expect(fetch(`http://localhost:${port}/`)).rejects.toThrow();
        },
    );
});
