import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';

import { DeviceFileTransfer, DeviceFileTransferError, DeviceUploadOptions } from '@device/file-transfer';
import { CoreFileProvider } from '@providers/file';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSProvider } from '@providers/ws';
import { uploadsEnd } from '@providers/ws/transfers';
import { provideTesting } from '@testing/providers';

const siteUrl = 'https://school.example';

describe('files of sites', () => {
    const transfer = { onProgress: vi.fn(), download: vi.fn(), upload: vi.fn(), abort: vi.fn() };
    const files = {
        init: vi.fn(),
        addBasePathIfNeeded: (path: string) => `local:${path}`,
        moveFile: vi.fn(async (_from: string, to: string) => ({ name: to })),
    };
    let ws: CoreWSProvider;
    let logged: string;

    beforeEach(() => {
        vi.clearAllMocks();
        logged = '';
        for (const level of ['debug', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockImplementation((...values) => void (logged += JSON.stringify(values)));
        }
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                provideHttpClientTesting(),
                { provide: DeviceFileTransfer, useValue: { create: () => transfer } },
                { provide: CoreFileProvider, useValue: files },
            ],
        });
        ws = TestBed.inject(CoreWSProvider);
    });

    afterEach(() => vi.restoreAllMocks());

    it.each([
        ['sites/1/a.gdoc', 'application/pdf', { path: 'sites/1/a.pdf', extension: 'pdf' }],
        ['sites/1/a.gdoc', 'application/json', { path: 'sites/1/a.gdoc', extension: 'gdoc' }],
        ['sites/1/a', undefined, { path: 'sites/1/a', extension: '' }],
        ['sites/1/a.pdf', 'not asked', { path: 'sites/1/a.pdf', extension: 'pdf' }],
    ])('names a download to %s by its type %s', async (path, mimetype, expected) => {
        const http = TestBed.inject(HttpTestingController);
        const url = `${siteUrl}/tokenpluginfile.php/accesskey/1/a?token=wstoken`;
        transfer.download.mockResolvedValueOnce({ name: path });
        const entry = ws.downloadFile(url, path, true);
        await vi.waitFor(() => {
            http.match(url).forEach((request) => request.flush('', { headers: mimetype ? { 'Content-Type': mimetype } : {} }));
            expect(transfer.download).toHaveBeenCalledWith(url, `local:${path}`);
        });

        await expect(entry).resolves.toMatchObject(expected);
        expect(files.moveFile.mock.calls).toEqual(path === expected.path ? [] : [[path, expected.path]]);
        expect(logged).not.toMatch(/accesskey|wstoken/);
    });

    it('leaves the old file alone, and the keys out of the log, when a download fails', async () => {
        const url = `${siteUrl}/webservice/pluginfile.php/1/a.pdf?token=wstoken`;
        const failure = new DeviceFileTransferError(3, url, 'local', 0, url, undefined, `No answer from ${url}`);
        transfer.download.mockRejectedValueOnce(failure);

        await expect(ws.downloadFile(url, 'sites/1/a.pdf')).rejects.toBe(failure);
        expect(files.moveFile).not.toHaveBeenCalled();
        expect(logged).toContain('No answer from');
        expect(logged).not.toContain('wstoken');
    });

    it('gives a transfer up that stands still, but none that is slow', async () => {
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
        const { promise, reject } = Promise.withResolvers<never>();
        transfer.download.mockReturnValueOnce(promise);
        transfer.abort.mockImplementationOnce(() => reject(new Error('stopped')));
        const download = ws.downloadFile(`${siteUrl}/a.pdf`, 'sites/1/a.pdf');
        const failure = expect(download).rejects.toMatchObject({ code: DeviceFileTransferError.CONNECTION_ERR });
        await vi.advanceTimersByTimeAsync(20_000);
        transfer.onProgress.mock.lastCall![0]({ lengthComputable: false, loaded: 1, total: 0 });
        await vi.advanceTimersByTimeAsync(20_000);
        expect(transfer.abort).not.toHaveBeenCalled();
        await vi.advanceTimersByTimeAsync(10_000);
        await failure;
        vi.useRealTimers();
    });

    it('lets an upload take its time for as long as the site is there', async () => {
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
        const http = TestBed.inject(HttpTestingController);
        const { promise, reject } = Promise.withResolvers<never>();
        transfer.upload.mockReturnValueOnce(promise);
        transfer.abort.mockImplementationOnce(() => reject(new Error('stopped')));
        const sending = ws.uploadFile('local:a.txt', { fileName: 'a.txt' }, { siteUrl, wsToken: 'wstoken' });
        const failure = expect(sending).rejects.toBeTruthy();
        const answer = async (isThere: boolean) => {
            const asked = http.expectOne(({ url }) => url.startsWith(siteUrl));
            if (isThere) {
                asked.flush({ errorcode: 'missingparam' });
            } else {
                asked.error(new ProgressEvent('error'));
            }
            await vi.advanceTimersByTimeAsync(0);
        };
        for (let minute = 0; minute < 10; minute++) {
            await vi.advanceTimersByTimeAsync(30_000);
            await answer(true);
        }
        expect(transfer.abort).not.toHaveBeenCalled();
        await vi.advanceTimersByTimeAsync(30_000);
        await answer(false);
        expect(transfer.abort).toHaveBeenCalledTimes(1);
        // Whether it was the site or the way there is looked at once more.
        await answer(false);
        await failure;
        vi.useRealTimers();
    });

    it('ends an upload at once when that is wanted, however long the site would keep silent', async () => {
        const { promise, reject } = Promise.withResolvers<never>();
        transfer.upload.mockReturnValueOnce(promise);
        transfer.abort.mockImplementationOnce(() => reject(new Error('stopped')));
        const end = new AbortController();
        const sending = uploadsEnd.run(end.signal, () =>
            ws.uploadFile('local:a.txt', { fileName: 'a.txt' }, { siteUrl, wsToken: 'wstoken' }),
        );
        const failure = expect(sending).rejects.toThrow('Taken back');
        await vi.waitFor(() => expect(transfer.upload).toHaveBeenCalled());
        end.abort(new Error('Taken back'));
        await failure;
    });

    const upload = (response: string) => {
        transfer.upload.mockResolvedValueOnce({ response });

        return ws.uploadFile('local:a.txt', { fileName: 'a.txt' }, { siteUrl, wsToken: 'wstoken' });
    };

    it('uploads into a new draft area', async () => {
        await expect(upload('[{"itemid":12,"filename":"a.txt"}]')).resolves.toMatchObject({ itemid: 12 });
        const [path, url, options] = transfer.upload.mock.calls[0] as [string, string, DeviceUploadOptions];
        expect([path, url]).toEqual(['local:a.txt', `${siteUrl}/webservice/upload.php`]);
        expect(options.params).toEqual({ token: 'wstoken', filearea: 'draft', itemid: 0 });
        expect(logged).not.toContain('wstoken');
    });

    it.each([
        ['{"exception":"e","errorcode":"toobig","message":"Too big"}', 'Too big'],
        ['{"error":"No access","errorcode":"noaccess"}', 'No access'],
        ['[{"error":"File exists","errortype":"fileexists"}]', 'File exists'],
        ['[{"error":"Refused"}]', 'Refused'],
    ])('takes %s for a refusal, not to be tried again', async (response, message) => {
        const error = await upload(response).catch((failure) => failure);

        expect(error).toMatchObject({ message });
        expect(TestBed.inject(CoreUtilsProvider).isWebServiceError(error)).toBe(true);
    });

    describe('that a proxy or a firewall turns away', () => {
        /** What comes of an upload, while the site answers other requests, or does not. */
        const send = async (upload: () => Promise<unknown>, isSiteThere = true) => {
            transfer.upload.mockImplementationOnce(upload);
            const http = TestBed.inject(HttpTestingController);
            let isOver = false;
            const sending = ws
                .uploadFile('local:film.mp4', { fileName: 'film.mp4' }, { siteUrl, wsToken: 'wstoken' })
                .catch((error: unknown) => TestBed.inject(CoreUtilsProvider).isWebServiceError(error))
                .finally(() => (isOver = true));
            await vi.waitFor(() => {
                http.match(({ url }) => url.includes('/rest/')).forEach((request) =>
                    isSiteThere ? request.flush({ errorcode: 'missingparam' }) : request.error(new ProgressEvent('error')),
                );
                expect(isOver).toBe(true);
            });

            return sending;
        };
        const page = (responseCode: number) => async () => ({ responseCode, response: '<h1>No</h1>' });
        const hide = () => Promise.reject(new DeviceFileTransferError(-1, 'film.mp4', siteUrl, 0));

        it('are refused when the browser lets it say so, unless it turns away everything', async () => {
            expect(await send(page(413))).toBe(true);
            expect(await send(page(403))).toBe(true);
            expect(await send(page(403), false)).toBe(false);
            expect(await send(page(502))).toBe(false);
            expect(await send(hide)).toBe(false);
        });
    });

    it.each([
        ['<p>Log in</p>', 'core.errorinvalidresponse'],
        ['null', 'core.serverconnection'],
        ['12', 'core.errorinvalidresponse'],
        ['[]', 'core.errorinvalidresponse'],
    ])('fails on the answer %s, to be tried again', async (response, message) => {
        await expect(upload(response)).rejects.toBe(message);
    });
});
