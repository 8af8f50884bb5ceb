import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { request, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { brotliDecompressSync, gunzipSync } from 'node:zlib';

import { expect, it } from 'vitest';

import { listFiles } from './build.ts';
import { compressFiles } from './compress.ts';
import { serveApp } from './serve.ts';

it('serves the compressed copy that a browser takes, and none of other content', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'quenlark-'));
    const page = '<p>Quenlark</p>'.repeat(200);
    writeFileSync(join(folder, 'index.html'), page);
    writeFileSync(join(folder, 'drawings.json'), '{}');
    await compressFiles(folder, new Set(['index.html']));
    expect(Object.keys(listFiles(folder))).toEqual(['drawings.json', 'index.html']);

    const server = await serveApp({ port: 0, folder });
    const ask = async (accepted?: string) => {
        const { port } = server.address() as AddressInfo;
        const headers = accepted ? { 'Accept-Encoding': accepted } : {};
        const response = await new Promise<IncomingMessage>((resolve) =>
            request({ host: 'localhost', port, headers }, resolve).end(),
        );
        const body = Buffer.concat(await response.toArray());

        return { encoding: response.headers['content-encoding'], body };
    };

    try {
        const packed = await ask('gzip, deflate, br');
        expect([packed.encoding, brotliDecompressSync(packed.body).toString()]).toEqual(['br', page]);
        const older = await ask('gzip;q=0.8');
        expect([older.encoding, gunzipSync(older.body).toString()]).toEqual(['gzip', page]);
        expect((await ask()).body.toString()).toBe(page);

        writeFileSync(join(folder, 'index.html'), 'New');
        utimesSync(join(folder, 'index.html'), new Date(), new Date(Date.now() + 5000));
        expect((await ask('br')).body.toString()).toBe('New');
    } finally {
        server.close();
        rmSync(folder, { recursive: true });
    }
});
