import { findFile } from '@core/platform/classes/stored-path';
import { MemoryFolder } from '@testing/files';

import { dispositionOf, parseRange } from './file-answer';
import { serveStoredFile } from './stored-files';

describe('stored files', () => {
    it.each([
        [null, undefined],
        ['bytes=0-', [0, 99]],
        ['bytes=10-19', [10, 19]],
        ['bytes=90-500', [90, 99]],
        ['bytes=-10', [90, 99]],
        ['bytes=-500', [0, 99]],
        ['bytes=100-', false],
        ['bytes=-0', false],
        // What makes no sense, or wants several parts, gets the whole.
        ['bytes=19-10', undefined],
        ['bytes=-', undefined],
        ['bytes=0-1,5-6', undefined],
    ])('reads the range %s', (header, expected) => {
        expect(parseRange(header, 100)).toEqual(expected);
    });

    it.each([
        ["Ada's sheet (1)_0123456789abcdef0123456789abcdef.csv", 'Ada%27s%20sheet%20%281%29.csv'],
        ['résumé.v2.pdf', 'r%C3%A9sum%C3%A9.v2.pdf'],
        ['notes_0123456789abcdef0123456789abcdef', 'notes'],
    ])('lets browsers save %s under the name that people know', (stored, name) => {
        expect(dispositionOf(stored)).toBe(`inline; filename*=UTF-8''${name}`);
    });

    it('answers like a web server', async () => {
        const root = new MemoryFolder('');
        const folder = await (await root.getDirectoryHandle('sites', { create: true })).getDirectoryHandle('1', { create: true });
        for (const name of ['ü 1.HTML', 'notes.txt', 'data']) {
            const writable = await (await folder.getFileHandle(name, { create: true })).createWritable();
            await writable.write('12345');
            await writable.close();
        }
        const ask = async (path: string, options: { method?: string; range?: string; destination?: string } = {}) => {
            const { method = 'GET', range, destination = '' } = options;
            const request = { method, destination, headers: new Headers(range ? { Range: range } : {}) } as unknown as Request;

            return serveStoredFile(request, path, (names) => findFile(root as unknown as FileSystemDirectoryHandle, names));
        };
        const summary = async (answer: Promise<Response>) => {
            const { status, headers } = await answer;

            return [status, headers.get('Content-Type'), headers.get('Content-Length')];
        };

        expect(await summary(ask('sites/1/%C3%BC%201.HTML'))).toEqual([200, 'text/html', '5']);
        expect(await summary(ask('sites/1/notes.txt', { range: 'bytes=1-2' }))).toEqual([206, 'text/plain; charset=utf-8', '2']);
        expect(await summary(ask('sites/1/data', { method: 'HEAD' }))).toEqual([200, 'application/octet-stream', '5']);
        expect((await ask('sites/1/data', { range: 'bytes=9-' })).headers.get('Content-Range')).toBe('bytes */5');
        for (const path of ['sites/1/none', 'sites/1', 'sites/..%2F1/data', '']) {
            expect((await ask(path)).status).toBe(404);
        }
        expect((await ask('sites/1/data', { method: 'POST' })).status).toBe(405);
    });

    it('runs nothing that is stored, and lets the browser play and show the rest', async () => {
        const root = new MemoryFolder('');
        const texts = { 'new.py': 'Grüße', 'old.txt': new Uint8Array([0x47, 0x72, 0xfc, 0xdf, 0x65]) };
        const others = ['a.html', 'a.xhtml', 'a.svg', 'a.xml', 'a.js', 'a.css', 'a.pdf', 'a.mp4', 'a.mp3', 'a.png'];
        for (const [name, content] of Object.entries({
            ...texts,
            ...Object.fromEntries(others.map((other) => [other, '123'])),
        })) {
            const writable = await (await root.getFileHandle(name, { create: true })).createWritable();
            await writable.write(content);
            await writable.close();
        }
        const ask = (path: string, destination: string) =>
            serveStoredFile({ method: 'GET', destination, headers: new Headers() } as unknown as Request, path, (names) =>
                findFile(root as unknown as FileSystemDirectoryHandle, names),
            );

        for (const destination of ['document', 'iframe', 'object', 'embed', '']) {
            for (const name of ['a.html', 'a.xhtml', 'a.svg', 'a.xml']) {
                const policy = (await ask(name, destination)).headers.get('Content-Security-Policy');
                expect(policy).toMatch(/^sandbox/);
                expect(policy).not.toMatch(/allow-(?:scripts|same-origin)/);
            }
        }
        for (const destination of ['script', 'worker', 'serviceworker']) {
            expect((await ask('a.js', destination)).status).toBe(403);
        }
        // Players and viewers of browsers get no file in a sandbox.
        for (const name of ['a.pdf', 'a.mp4', 'a.mp3', 'a.png', ...Object.keys(texts)]) {
            expect((await ask(name, 'document')).headers.has('Content-Security-Policy')).toBe(false);
        }
        const typeOf = async (name: string) => (await ask(name, 'document')).headers.get('Content-Type');
        expect(await typeOf('new.py')).toBe('text/plain; charset=utf-8');
        expect(await typeOf('old.txt')).toBe('text/plain; charset=windows-1252');
        // People read it as a text, and other style sheets import it.
        expect(await typeOf('a.css')).toBe('text/plain; charset=utf-8');
        expect((await ask('a.css', 'style')).headers.get('Content-Type')).toBe('text/css');
    });
});
