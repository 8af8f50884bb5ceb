import { spawn } from 'node:child_process';
import { createServer, type Server } from 'node:net';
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
