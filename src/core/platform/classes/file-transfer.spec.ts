import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { createServer, IncomingMessage, Server, ServerResponse } from 'node:http';
import { AddressInfo } from 'node:net';

import { DeviceDatabases } from '@device/databases';
import { DeviceFileTransfer, DeviceFileTransferError, DeviceTransferProgress } from '@device/file-transfer';
import { CoreFileProvider } from '@providers/file';
import { MemoryFile } from '@testing/files';
import { provideTesting } from '@testing/providers';

import texts from '../lang/en.json';
import { CoreStoreHealth } from '../providers/store-health';

describe('BrowserFileTransfer', () => {
    const size = 3_000_000;
    let server: Server;
    let address: string;
    let answer: (request: IncomingMessage, response: ServerResponse, body: string) => void;
    let transfer: DeviceFileTransfer;
    let files: CoreFileProvider;
    let target: string;

    beforeEach(async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        transfer = TestBed.inject(DeviceFileTransfer);
        files = TestBed.inject(CoreFileProvider);
        const translate = TestBed.inject(TranslateService);
        translate.setTranslation(
            'en',
            Object.fromEntries(Object.entries(texts).map(([key, text]) => [`core.platform.${key}`, text])),
        );
        translate.use('en');
        target = `${await files.getBasePath()}sites/1/file.bin`;

        server = createServer((request, response) => {
            const parts: Buffer[] = [];
            response.setHeader('Access-Control-Allow-Origin', '*');
            response.setHeader('Access-Control-Allow-Headers', '*, Authorization');
            request.on('data', (part) => parts.push(part));
            request.on('end', () =>
                request.method === 'OPTIONS' ? response.end() : answer(request, response, Buffer.concat(parts).toString()),
            );
        });
        await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
        address = `localhost:${(server.address() as AddressInfo).port}`;
    });

    afterEach(() => {
        MemoryFile.isDiskFull = false;
        server.close();
        server.closeAllConnections();
    });

    const stored = () => files.getFileSize('sites/1/file.bin').catch(() => 'none');
    const download = (source = `http://${address}/file`) =>
        transfer
            .create()
            .download(source, target)
            .then(
                () => undefined,
                (error: DeviceFileTransferError) => error,
            );

    it('downloads with progress, and sends credentials of the address in a header', async () => {
        let authorization: string | undefined;
        answer = (request, response) => {
            authorization = request.headers.authorization;
            response.setHeader('Content-Length', size);
            response.end(Buffer.alloc(size));
        };
        const progress: DeviceTransferProgress[] = [];
        const object = transfer.create();
        object.onProgress((event) => progress.push(event));
        const entry = await object.download(`http://ann:p%C3%A9@${address}/file`, target);

        expect(entry.toURL()).toBe(target);
        expect(await stored()).toBe(size);
        expect(progress.at(-1)).toEqual({ lengthComputable: true, loaded: size, total: size });
        expect(authorization).toBe(`Basic ${btoa('ann:p%C3%A9')}`);

        // An e-mail address behind the host is no host to send anything to.
        await object.download(`http://${address}?user=ann@school.invalid`, target);
        expect(authorization).toBeUndefined();
    });

    it('keeps the old file and says what happened when a download fails', async () => {
        await files.writeFile('sites/1/file.bin', 'old');
        const sendHalf = (response: ServerResponse) => {
            response.setHeader('Content-Length', size);
            response.write(Buffer.alloc(size / 2), () => response.destroy());
        };

        answer = (_, response) => response.writeHead(404).end('{"error":"File not found"}');
        expect(await download()).toMatchObject({
            code: -1,
            http_status: 404,
            body: { error: 'File not found' },
            message: 'File not found',
        });
        // Some sites say that all is well. What others hand out as a file may look similar.
        answer = (_, response) =>
            response.setHeader('Content-Type', 'application/json').end('{"error":"Not yours","errorcode":"nopermissions"}');
        expect(await download()).toMatchObject({ http_status: 200, message: 'Not yours' });
        answer = (_, response) => response.writeHead(404).end('<html>');
        expect(await download()).toMatchObject({ http_status: 404, message: 'core.filenotfound' });
        answer = (_, response) => response.writeHead(500).end();
        expect(await download()).toMatchObject({ http_status: 500, message: 'The site did not hand out the file (error 500).' });

        answer = (_, response) => {
            server.close();
            sendHalf(response);
        };
        expect(await download()).toMatchObject({ code: -1, message: texts.errorconnectionlost });
        expect(await download()).toMatchObject({ code: -1, message: texts.errornoanswer });
        expect(await stored()).toBe(3);
    });

    it('goes on where a download broke, with the same file only', async () => {
        const content = Buffer.from(Uint8Array.from({ length: size }, (_, index) => index % 251));
        const versions = [content, content.map((byte) => 255 - byte)].map((bytes) => Buffer.from(bytes));
        const asked: (string | undefined)[] = [];
        let version = 0;
        let sends = (from: number) => from + size / 4;
        answer = ({ headers: { range } }, response) => {
            asked.push(range);
            const from = Number(/\d+/.exec(range ?? '')?.[0] ?? 0);
            response.writeHead(range ? 206 : 200, {
                'Content-Length': size - from,
                'Last-Modified': new Date(1e12 + version * 1000).toUTCString(),
            });
            const end = sends(from);
            response.write(versions[version].subarray(from, end), () => (end < size ? response.socket?.end() : response.end()));
        };
        const isStored = async () =>
            Buffer.from(await files.readFile('sites/1/file.bin', CoreFileProvider.FORMATARRAYBUFFER)).equals(versions[version]);

        expect([await download(), await isStored()]).toEqual([undefined, true]);
        expect(asked).toEqual([undefined, ...[1, 2, 3].map((quarter) => `bytes=${(quarter * size) / 4}-`)]);

        // For some time nothing comes at all.
        await files.removeFile('sites/1/file.bin');
        sends = (from) => (from ? from : size / 2);
        expect(await download()).toMatchObject({ isLost: true });
        asked.length = 0;
        sends = () => size;
        expect([await download(), await isStored()]).toEqual([undefined, true]);
        expect(asked).toEqual([expect.stringMatching(/^bytes=[1-9]/)]);

        await files.removeFile('sites/1/file.bin');
        sends = (from) => (from ? from : size / 2);
        expect(await download()).toMatchObject({ isLost: true });
        version = 1;
        sends = () => size;
        expect([await download(), await isStored()]).toEqual([undefined, true]);
    });

    it.each([
        ['a page in place of a document', 'notes.pdf', '<!DOCTYPE html><title>Log in</title>', 3],
        ['a page in place of a picture that few know', 'crab.heic', '<html>Busy', 3],
        ['a page in place of a text', '?file=/1/notes.txt', '<html>Busy', 3],
        ['a document that the server takes for a page', 'notes.pdf', '%PDF-1.7', 8],
        ['a page that is one', 'page.html', '<!DOCTYPE html>', 15],
        ['a page under the name of a script', 'view.php', '<html>', 6],
    ])('keeps the old file only for %s', async (_, name, content, size) => {
        await files.writeFile('sites/1/file.bin', 'old');
        answer = (_request, response) => response.setHeader('Content-Type', 'text/html; charset=utf-8').end(content);
        const error = await download(`http://${address}/pluginfile.php/1/${name}${name.includes('?') ? '&' : '?'}token=1`);

        expect([error?.isLost ?? false, await stored()]).toEqual([size === 3, size]);
    });

    it.each([
        ['the site itself asks for a login', '/school/login/index.php', { http_status: 403, isLost: false }],
        ['somebody else does, such as a hotel', '/hotel/login/index.php', { http_status: 0, isLost: true }],
    ])('is refused a file if %s in its place', async (_, login, expected) => {
        answer = ({ url }, response) =>
            url === login
                ? response.setHeader('Content-Type', 'text/html').end('<!DOCTYPE html><title>Log in</title>')
                : response.writeHead(303, { Location: login }).end();
        expect(await download(`http://${address}/school/tokenpluginfile.php/KEY/1/mod_page/content/a.png`)).toMatchObject(
            expected,
        );
        expect(await stored()).toBe('none');
    });

    it('says when the disk is full', async () => {
        answer = (_, response) => response.end(Buffer.alloc(size));
        MemoryFile.isDiskFull = true;

        expect(await download()).toMatchObject({ message: texts.errordiskfull, exception: expect.stringContaining('EDQUOT') });
        expect(await stored()).toBe('none');
    });

    it('goes on once a file has gone that was too large for what is left', async () => {
        answer = (_, response) => response.end(Buffer.alloc(size));
        TestBed.inject(CoreStoreHealth).isFull.set(true);
        const findRoom = vi.spyOn(TestBed.inject(DeviceDatabases), 'findRoom').mockResolvedValueOnce(false);
        expect(await download()).toMatchObject({ message: texts.errordiskfull });

        findRoom.mockResolvedValueOnce(true);
        expect([await download(), await stored()]).toEqual([undefined, size]);
    });

    it('ends a download when told to', async () => {
        answer = (_, response) => void response.write(Buffer.alloc(1000));
        const object = transfer.create();
        object.abort();
        object.onProgress(() => object.abort());

        await expect(object.download(`http://${address}/file`, target)).rejects.toMatchObject({
            code: DeviceFileTransferError.ABORT_ERR,
        });
        expect(await stored()).toBe('none');
    });

    it('takes the end of the page for no lost connection', async () => {
        const cutOff = (_request: IncomingMessage, response: ServerResponse) => void response.destroy();
        answer = cutOff;
        window.dispatchEvent(new Event('beforeunload'));
        expect(await download()).toMatchObject({ code: DeviceFileTransferError.ABORT_ERR });

        // Somebody stayed after all.
        answer = (_request, response) => response.end('whole');
        expect(await download()).toBeUndefined();
        answer = cutOff;
        expect(await download()).toMatchObject({ code: -1, http_status: 0 });
    });

    it('uploads a file as a form, and gives back any answer', async () => {
        let received: { method?: string; headers: IncomingMessage['headers']; body: string } | undefined;
        answer = ({ method, headers }, response, body) => {
            received = { method, headers, body };
            response.writeHead(500).end('[]');
        };
        const entry = await files.writeFile('tmp/x', 'my work');
        const result = await transfer.create().upload(entry.toURL(), `http://${address}/upload`, {
            fileName: 'Übung 🎓.txt',
            mimeType: 'text/plain',
            headers: { Connection: 'close', 'Content-Type': 'text/plain' },
            params: { itemid: 0, token: 'abc' },
        });

        expect(result).toMatchObject({ bytesSent: 7, responseCode: 500, response: '[]' });
        expect(received?.method).toBe('POST');
        expect(received?.headers).toMatchObject({ 'content-type': expect.stringMatching(/^multipart\/form-data; boundary/) });
        expect(received?.headers).not.toHaveProperty('content-disposition');
        expect(received?.body).toMatch(
            /name="itemid"\s+0\s[^]*name="token"\s+abc\s[^]*name="file"; filename="Übung 🎓.txt"[^]*my work/,
        );
    });

    it.each([
        ['how far a large file is, where the site lets it listen', 12_000_000, 204, 2, true],
        ['nothing of a large file to a site that refuses the question', 12_000_000, 405, 1, false],
        ['nothing of a small one, for which nobody asks', 1000, 204, 1, false],
    ])('tells %s', async (_case, length, status, count, isTold) => {
        const [respond] = server.listeners('request') as ((request: IncomingMessage, response: ServerResponse) => void)[];
        server.removeAllListeners('request').on('request', (request: IncomingMessage, response: ServerResponse) => {
            response.statusCode = request.method === 'OPTIONS' ? status : 200;
            respond(request, response);
        });
        const received: number[] = [];
        answer = (_request, response, body) => {
            received.push(body.length);
            response.end('[]');
        };
        const entry = await files.writeFile('tmp/film', 'x'.repeat(length));
        const object = transfer.create();
        const progress: DeviceTransferProgress[] = [];
        object.onProgress((event) => progress.push(event));

        expect(await object.upload(entry.toURL(), `http://${address}/upload`)).toMatchObject({ response: '[]' });
        expect(received.at(-1)).toBeGreaterThan(length);
        expect(received).toHaveLength(count);
        expect(progress.length > 0).toBe(isTold);
    });
});
