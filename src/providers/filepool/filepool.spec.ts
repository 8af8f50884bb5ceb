import { TestBed } from '@angular/core/testing';
import { createServer, Server, ServerResponse } from 'node:http';
import { AddressInfo } from 'node:net';

import courseTexts from '@core/course/lang/en.json';
import platformTexts from '@core/platform/lang/en.json';
import { CoreCanceledError } from '@classes/canceled-error';
import { CoreConstants } from '@singletons/constants';
import { DeviceDatabases } from '@device/databases';
import { DeviceFileTransferError } from '@device/file-transfer';
import { DeviceFiles } from '@device/files';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { MemoryFile } from '@testing/files';
import { getModuleFiles, registerFolderHandler } from '@testing/filepool';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreInitDelegate } from '@providers/init';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWSExternalFile, CoreWSProvider } from '@providers/ws';

import { CoreFilepoolFiles } from './files';
import { CoreFilepoolProvider } from './filepool-for-scripts';
import { CoreFilepoolLists } from './lists';
import { CoreFilepoolQueue } from './queue';
import type { CoreFilepoolComponentFileEventData } from './records';
import { QUEUE_TABLE } from './tables';
import { CoreFilepoolTexts } from './texts';

const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED, OUTDATED, NOT_DOWNLOADABLE } = CoreConstants;
const component = 'bvaModFolder';

const until = (condition: () => unknown) => vi.waitUntil(condition);

describe('the file pool', () => {
    let demo: RunningDemoSite;
    let pool: CoreFilepoolProvider;
    let files: CoreFileProvider;
    let siteId: string;

    /** Starts the app; with what an earlier run left, if given. */
    function startApp(earlier?: { databases: DeviceDatabases; stored: DeviceFiles }): void {
        TestBed.resetTestingModule();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                earlier
                    ? [
                          { provide: DeviceDatabases, useValue: earlier.databases },
                          { provide: DeviceFiles, useValue: earlier.stored },
                      ]
                    : [],
            ],
        });
        useTexts({
            ...Object.fromEntries(Object.entries(platformTexts).map(([key, text]) => [`core.platform.${key}`, text])),
            'core.course.insufficientavailablequota': courseTexts.insufficientavailablequota,
        });
        registerFolderHandler();
        pool = TestBed.inject(CoreFilepoolProvider);
        files = TestBed.inject(CoreFileProvider);
    }

    const goOffline = () => vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
    const countRequests = (part: string) =>
        demo.control.requests().filter(({ method, path }) => method === 'GET' && path.includes(part)).length;
    const stateOf = ({ fileurl, timemodified }: CoreWSExternalFile, account = siteId) =>
        pool.getFileStateByUrl(account, fileurl!, timemodified);
    const download = ({ fileurl, timemodified }: CoreWSExternalFile, path?: string, account = siteId) =>
        pool.downloadUrl(account, fileurl!, false, component, 1, timemodified, undefined, path);

    /** The files on the disk below a folder, with their sizes. */
    async function listDisk(folder: string): Promise<Record<string, number>> {
        const entries = await files.getDirectoryContents(folder).catch(() => []);
        const lists = await Promise.all(
            entries.map(async (entry) =>
                entry.isFile
                    ? { [entry.fullPath.slice(1)]: (await entry.getMetadata()).size }
                    : listDisk(entry.fullPath.slice(1)),
            ),
        );

        return Object.assign({}, ...lists);
    }

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        startApp();
        siteId = await logIn(demo.url, 'collector');
    });

    afterEach(() => {
        MemoryFile.isDiskFull = false;
        vi.restoreAllMocks();
    });

    it('has only some files of a long list on their way, so that none waits until it seems lost', async () => {
        const list = (await getModuleFiles(siteId, 1003, 'Two hundred pictures')).slice(0, 30);
        const ws = TestBed.inject(CoreWSProvider);
        const fetchFile = ws.downloadFile.bind(ws);
        let running = 0;
        let most = 0;
        vi.spyOn(ws, 'downloadFile').mockImplementation((...args) => {
            most = Math.max(most, ++running);

            return fetchFile(...args).finally(() => running--);
        });
        await pool.downloadPackage(siteId, list, component, 1);
        expect(most).toBeLessThan(6);
        expect(await pool.getPackageStatus(siteId, component, 1)).toBe(DOWNLOADED);
    });

    it.each([
        ['however many come unasked', true],
        ['also if a package was left while it came', false],
    ])('gives a file at once to whoever waits for it, %s', async (_what, isUnasked) => {
        const [wanted, ...others] = (await getModuleFiles(siteId, 1003, 'Two hundred pictures')).slice(0, 9);
        const ws = TestBed.inject(CoreWSProvider);
        const fetchFile = ws.downloadFile.bind(ws);
        vi.spyOn(ws, 'downloadFile').mockImplementation((url, ...more) =>
            url.includes(`/${wanted.filename}`) ? fetchFile(url, ...more) : new Promise(() => undefined),
        );
        const lists = TestBed.inject(CoreFilepoolLists);
        const list = { siteId, component, componentId: 1, prefetch: false };
        void lists.downloadOrPrefetchFiles({ ...list, files: others, isUnasked });
        await lists.downloadOrPrefetchFiles({ ...list, files: [wanted] });
        expect(await stateOf(wanted)).toBe(DOWNLOADED);
    });

    it('tells the truth about a package of 200 files of which three fail, and fetches only those again', async () => {
        const list = await getModuleFiles(siteId, 1003, 'Two hundred pictures');
        const broken = ['picture-20.svg', 'picture-100.svg', 'picture-200.svg'];
        broken.forEach((name) => demo.control.fail('error500', name, 1));
        const statuses: string[] = [];
        const isRunning: boolean[] = [];
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.PACKAGE_STATUS_CHANGED, ({ status }) => {
            statuses.push(status);
            isRunning.push(!!pool.getPackageDownloadPromise(siteId, component, '1'));
        });

        const run = pool.prefetchPackage(siteId, list, component, 1);
        expect(pool.prefetchPackage(siteId, [], component, '1')).toBe(run);
        await expect(run).rejects.toMatchObject({ message: 'The site did not hand out the file (error 500).' });
        expect(await pool.getPackageStatus(siteId, component, 1)).toBe(NOT_DOWNLOADED);
        let states: string[] = [];
        await until(async () => {
            states = await Promise.all(list.map((file) => stateOf(file)));

            return !states.includes(DOWNLOADING);
        });
        expect(list.filter((_, index) => states[index] !== DOWNLOADED).map(({ filename }) => filename)).toEqual(broken);

        demo.control.forgetRequests();
        const loaded: number[] = [];
        await pool.downloadPackage(siteId, list, component, 1, 'extra', undefined, (progress) => loaded.push(progress.loaded));
        expect(countRequests('pluginfile')).toBe(3);
        expect(loaded.at(-1)).toBe(
            list.filter(({ filename }) => broken.includes(filename!)).reduce((sum, { filesize }) => sum + filesize!, 0),
        );
        expect(loaded).toEqual(loaded.toSorted((a, b) => a - b));
        expect(statuses).toEqual([DOWNLOADING, NOT_DOWNLOADED, DOWNLOADING, DOWNLOADED]);
        expect(isRunning).toEqual([true, true, true, true]);
        expect(pool.getPackageDownloadPromise(siteId, component, 1)).toBeUndefined();
        expect(await pool.getPackageExtra(siteId, component, 1)).toBe('extra');
        expect(await pool.getFilesSizeByComponent(siteId, component, 1)).toBe(
            list.reduce((sum, { filesize }) => sum + filesize!, 0),
        );
    });

    it('goes on where it was when the app was stopped in the middle', async () => {
        const list = (await getModuleFiles(siteId, 1003, 'Two hundred pictures')).slice(0, 20);
        demo.control.fail('silence', 'picture-11.svg', 1);
        void pool.prefetchPackage(siteId, list, component, 1).catch(() => undefined);
        await until(() => countRequests('picture-11.svg'));

        const earlier = { databases: TestBed.inject(DeviceDatabases), stored: TestBed.inject(DeviceFiles) };
        startApp(earlier);
        demo.control.forgetRequests();
        expect(await pool.getPackageStatus(siteId, component, 1)).toBe(DOWNLOADING);
        expect(pool.getPackageDownloadPromise(siteId, component, 1)).toBeUndefined();
        expect(await Promise.all([list[9], list[10], list[19]].map((file) => stateOf(file)))).toEqual([
            DOWNLOADED,
            DOWNLOADING,
            DOWNLOADING,
        ]);

        // Nobody asks for the files any more; the queue does the rest once the app is ready.
        TestBed.inject(CoreInitDelegate).executeInitProcesses();
        await TestBed.inject(CoreSitesProvider).loadSite(siteId);
        await until(async () => (await stateOf(list[19])) === DOWNLOADED);
        await pool.prefetchPackage(siteId, list, component, 1);
        expect(await pool.getPackageStatus(siteId, component, 1)).toBe(DOWNLOADED);
        expect(countRequests('picture-')).toBe(10);
        expect(await pool.getFilesByComponent(siteId, component, 1)).toHaveLength(20);
    });

    it('forgets with the app what was only shown somewhere, and goes on with what people asked for', async () => {
        const [shown, ...wanted] = (await getModuleFiles(siteId, 1003, 'Two hundred pictures')).slice(0, 3);
        const [shownFirst, shownLast] = wanted;
        vi.spyOn(TestBed.inject(CoreWSProvider), 'downloadFile').mockReturnValue(new Promise(() => undefined));
        const show = async (file: CoreWSExternalFile) => {
            await pool.getSrc({ siteId, url: file.fileurl!, component, componentId: 1 });
            await until(async () => (await stateOf(file)) === DOWNLOADING);
        };
        const ask = async (file: CoreWSExternalFile) => {
            void pool.addToQueueByUrl(siteId, file.fileurl!, component, 2);
            await until(async () => (await stateOf(file)) === DOWNLOADING);
        };
        await show(shown);
        await show(shownFirst);
        await Promise.all(wanted.map(ask));
        await show(shownLast);
        const queue = () => TestBed.inject(CoreAppProvider).getDB().countRecords(QUEUE_TABLE);
        await until(async () => (await queue()) === 2);

        startApp({ databases: TestBed.inject(DeviceDatabases), stored: TestBed.inject(DeviceFiles) });
        expect(await Promise.all([shown, ...wanted].map((file) => stateOf(file)))).toEqual([
            NOT_DOWNLOADED,
            DOWNLOADING,
            DOWNLOADING,
        ]);
    });

    it('lets a second request for a file join the first, and gives both what they want', async () => {
        const [{ fileurl = '' }] = await getModuleFiles(siteId, 1003, 'Two hundred pictures');
        demo.control.slow(150, 'picture-1.svg');
        const events: CoreFilepoolComponentFileEventData[] = [];
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.COMPONENT_FILE_ACTION, (event) => events.push(event));

        const first = pool.addToQueueByUrl(siteId, fileurl, component, 1);
        await until(() => countRequests('picture-1.svg'));
        await Promise.all([first, pool.addToQueueByUrl(siteId, fileurl, 'core_other', '0'), pool.downloadUrl(siteId, fileurl)]);
        expect(countRequests('picture-1.svg')).toBe(1);
        expect(await pool.getFilesByComponent(siteId, component, 1)).toHaveLength(1);
        expect(await pool.getFilesByComponent(siteId, 'core_other', 0)).toHaveLength(1);
        expect(events.map(({ component, action, success }) => [component, action, success])).toEqual([
            [component, 'downloading', undefined],
            ['core_other', 'downloading', undefined],
            [component, 'download', true],
            ['core_other', 'download', true],
        ]);

        // A copy elsewhere does not count as one in a package's own folder.
        const path = `${await pool.getPackageDirPathByUrl(siteId, `${demo.url}/mod/folder/view.php?id=1`)}/a/one.svg`;
        await pool.addToQueueByUrl(siteId, fileurl, component, 1, 0, path);
        expect(await files.getFileSize(path)).toBeGreaterThan(0);
    });

    it('ends what comes for a deleted activity, but not what another one or somebody else wants of the same file', async () => {
        const other = await logIn(demo.url, 'student');
        const account = await logIn(demo.url, 'teacher');
        const [shared, own] = ['shared.png', 'own.png'].map((name) =>
            demo.control.addFile('A folder', `mod_folder/content/0/${name}`),
        );
        const add = (id: number, url: string, user = account) => pool.addToQueueByUrl(user, url, component, id);
        const countFiles = async (id: number, user = account) => (await pool.getFilesByComponent(user, component, id)).length;
        // Before the first file, the site is asked whether it takes the key.
        await add(3, own);
        await pool.removeFilesByComponent(account, component, 3);
        demo.control.forgetRequests();
        demo.control.fail('silence', 'shared.png', 1);
        const first = add(1, shared).catch(() => undefined);
        await until(() => countRequests('shared.png'));
        const next = add(1, own).catch((error) => error);
        await until(async () => (await stateOf({ fileurl: own }, account)) === DOWNLOADING);
        const kept = [add(2, shared), add(1, shared, other), pool.downloadUrl(account, shared)];
        await pool.removeFilesByComponent(account, component, 1);

        await Promise.all([first, ...kept]);
        expect([await countFiles(1), await countFiles(2), await countFiles(1, other)]).toEqual([0, 1, 1]);
        expect(await next).toBeInstanceOf(CoreCanceledError);
        expect(countRequests('own.png')).toBe(0);
        await add(1, own);
        expect(await countFiles(1)).toBe(1);
    });

    it('takes the most important files first, and tries a transfer that was stopped again when it goes on', async () => {
        const list = (await getModuleFiles(siteId, 1003, 'Two hundred pictures')).slice(0, 6);
        const offline = goOffline();
        const add = ({ fileurl = '' }: CoreWSExternalFile, priority = 0) =>
            pool.addToQueueByUrl(siteId, fileurl, component, 1, 0, undefined, undefined, priority).catch((error) => error);
        const waiting = list.slice(0, 5).map((file, index) => add(file, index === 3 ? 1 : 0));
        await until(async () => (await stateOf(list[4])) === DOWNLOADING);

        const stopped = new DeviceFileTransferError(DeviceFileTransferError.ABORT_ERR, '', '');
        const transfer = vi.spyOn(TestBed.inject(CoreWSProvider), 'downloadFile').mockRejectedValueOnce(stopped);
        const order = () => transfer.mock.calls.map(([url]) => list.findIndex(({ filename }) => url.includes(filename!)));
        offline.mockReturnValue(true);
        const last = add(list[5]);
        expect(await waiting[3]).toBe(stopped);
        expect(await stateOf(list[3])).toBe(DOWNLOADING);
        await until(async () => {
            window.dispatchEvent(new Event('online'));

            return (await stateOf(list[5])) === DOWNLOADED && (await stateOf(list[3])) === DOWNLOADED;
        });
        await Promise.all([...waiting, last]);
        expect(order()[0]).toBe(3);
        expect(order().filter((index) => index !== 3)).toEqual([0, 1, 2, 4, 5]);
    });

    it('lets what somebody opens overtake films that are on their way, whether it is queued already or not', async () => {
        const [film, next, opened, added, single] = await getModuleFiles(siteId, 1003, 'Two hundred pictures');
        const ws = TestBed.inject(CoreWSProvider);
        const transfer = ws.downloadFile.bind(ws);
        const end = Promise.withResolvers<void>();
        vi.spyOn(ws, 'downloadFile').mockImplementation(async (url, ...args) => {
            await (url.includes(`/${film.filename}`) ? end.promise : undefined);

            return transfer(url, ...args);
        });
        const add = ({ fileurl = '' }: CoreWSExternalFile, id: number) => pool.addToQueueByUrl(siteId, fileurl, component, id);
        const films = [add(film, 1), add(next, 1), add(single, 1)];
        await until(async () => (await stateOf(single)) === DOWNLOADING && vi.mocked(ws.downloadFile).mock.calls.length);

        const wait = Promise.withResolvers<void>();
        const waiting = add(opened, 2);
        TestBed.inject(CoreFilepoolQueue).hurry(siteId, { component, componentId: 2 }, wait.promise);
        await waiting;
        await add(added, 2);
        wait.resolve();
        // Whoever taps a single file joins a transfer that has not begun.
        await download(single);
        expect([await stateOf(film), await stateOf(next)]).toEqual([DOWNLOADING, DOWNLOADING]);
        end.resolve();
        await Promise.all(films);
    });

    it('gives a place to what somebody has opened last, and leaves the site some connections however much was opened', async () => {
        const list = (await getModuleFiles(siteId, 1003, 'Two hundred pictures')).slice(0, 9);
        const [last, single, ...films] = list;
        const ws = TestBed.inject(CoreWSProvider);
        const transfer = ws.downloadFile.bind(ws);
        const end = Promise.withResolvers<void>();
        const begun = new Set<string>();
        vi.spyOn(ws, 'downloadFile').mockImplementation(async (url, ...args) => {
            const film = films.find(({ filename }) => url.includes(`/${filename}`));
            if (film) {
                begun.add(film.filename!);
                await end.promise;
            }

            return transfer(url, ...args);
        });
        const open = (files: CoreWSExternalFile[], id: number) => {
            const download = Promise.all(files.map(({ fileurl = '' }) => pool.addToQueueByUrl(siteId, fileurl, component, id)));
            TestBed.inject(CoreFilepoolQueue).hurry(siteId, { component, componentId: id }, download);

            return download;
        };
        const opened = [open(films.slice(0, 4), 1)];
        await until(() => begun.size === 3);
        await open([last], 2);
        expect(await stateOf(films[0])).toBe(DOWNLOADING);

        opened.push(...films.slice(4).map((film, index) => open([film], 3 + index)));
        await until(() => begun.size === 4);
        await download(single);
        expect(begun.size).toBe(4);
        end.resolve();
        await Promise.all(opened);
    });

    it('goes on with other files when a transfer stands still, first with those of other accounts', async () => {
        const list = (await getModuleFiles(siteId, 1003, 'Two hundred pictures')).slice(0, 3);
        const other = await logIn(demo.url, 'student');
        const [note] = await getModuleFiles(other, 2, 'Field sheets');
        const offline = goOffline();
        const add = (account: string, { fileurl = '' }: CoreWSExternalFile) => pool.addToQueueByUrl(account, fileurl);
        const added = [...list.map((file) => add(siteId, file)), add(other, note)];
        await until(async () => (await stateOf(note, other)) === DOWNLOADING);

        const stalled = new DeviceFileTransferError(DeviceFileTransferError.CONNECTION_ERR, '', '');
        const ws = TestBed.inject(CoreWSProvider);
        const transfer = ws.downloadFile.bind(ws);
        const order: string[] = [];
        vi.spyOn(ws, 'downloadFile').mockImplementation((url, ...args) => {
            const name = decodeURIComponent(new URL(url).pathname.split('/').at(-1)!);
            order.push(name);

            return name === list[0].filename && order.indexOf(name) === order.length - 1
                ? Promise.reject(stalled)
                : transfer(url, ...args);
        });
        offline.mockReturnValue(true);
        window.dispatchEvent(new Event('online'));
        await Promise.all(added);
        expect(order).toHaveLength(5);
        expect(order.at(-1)).toBe(list[0].filename);
    });

    it('opens no files to learn their sizes', async () => {
        const list = (await getModuleFiles(siteId, 1003, 'Two hundred pictures')).slice(0, 5);
        const size = list.reduce((sum, { filesize }) => sum + filesize!, 0);
        await pool.downloadPackage(siteId, list, component, 1);
        const opened = vi.spyOn(files, 'getFileSize');
        expect(await pool.getFilesSizeByComponent(siteId, component, 1)).toBe(size);
        expect(opened).not.toHaveBeenCalled();
    });

    it('agrees with the disk for two accounts that use the same file', async () => {
        const accounts = [await logIn(demo.url, 'teacher'), await logIn(demo.url, 'student')];
        const [file] = await getModuleFiles(accounts[0], 11, 'A folder');
        const check = async (states: string[], sizes: number[]) => {
            expect(await Promise.all(accounts.map((account) => stateOf(file, account)))).toEqual(states);
            expect(await Promise.all(accounts.map((account) => pool.getFilesSizeByComponent(account, component, 1)))).toEqual(
                sizes,
            );
            const disk = await Promise.all(accounts.map((account) => listDisk(`sites/${account}`)));
            expect(disk.map((folder) => Object.values(folder).reduce((sum, size) => sum + size, 0))).toEqual(sizes);
        };
        const size = file.filesize!;

        await check([NOT_DOWNLOADED, NOT_DOWNLOADED], [0, 0]);
        // The student is current; the files belong to whom they are fetched for.
        await download(file, undefined, accounts[0]);
        await check([DOWNLOADED, NOT_DOWNLOADED], [size, 0]);
        await download(file, undefined, accounts[1]);
        await check([DOWNLOADED, DOWNLOADED], [size, size]);

        await pool.invalidateFileByUrl(accounts[0], file.fileurl!);
        await check([OUTDATED, DOWNLOADED], [size, size]);
        await download(file, undefined, accounts[0]);
        await check([DOWNLOADED, DOWNLOADED], [size, size]);
        file.timemodified!++;
        await check([OUTDATED, OUTDATED], [size, size]);
        file.timemodified!--;

        // A second copy in a folder of its own goes with the first one.
        await download(file, `sites/${accounts[1]}/filepool/package/a.pdf`, accounts[1]);
        await check([DOWNLOADED, DOWNLOADED], [size, 2 * size]);
        await pool.removeFilesByComponent(accounts[1], component, 1);
        await check([DOWNLOADED, NOT_DOWNLOADED], [size, 0]);
    });

    it('keeps files with hostile names in their folders', async () => {
        const list = await getModuleFiles(siteId, 1003, 'Files with odd names');
        const folder = `sites/${siteId}/filepool`;
        await pool.downloadOrPrefetchFiles(siteId, list, true, false, component, 1);
        await pool.downloadOrPrefetchFiles(siteId, list, false, false, component, 2, `${folder}/package`);
        const disk = await listDisk('');
        const paths = Object.keys(disk);
        expect(paths).toHaveLength(2 * list.length);
        expect(paths.filter((path) => !path.startsWith(`${folder}/`))).toEqual([]);
        expect(Math.max(...paths.map((path) => new TextEncoder().encode(path.split('/')[3]).length))).toBeLessThan(200);

        const [{ fileurl }] = list;
        for (const hostile of [
            { filename: '../../../outside.txt' },
            { filename: 'a.txt', filepath: '/../../' },
            { filename: '..', filepath: '/' },
        ]) {
            const run = pool.downloadOrPrefetchFiles(siteId, [{ fileurl, ...hostile }], false, false, '', 0, `${folder}/package`);
            await expect(run).rejects.toContain('cannot read');
        }
        // What looks like the top of the disk is the top of the package.
        await download(list[0], undefined);
        await pool.downloadOrPrefetchFiles(
            siteId,
            [{ fileurl, filename: 'a.txt', filepath: '//etc/' }],
            true,
            false,
            '',
            0,
            folder,
        );
        expect(Object.keys(await listDisk(''))).toHaveLength(2 * list.length + 1);
        expect(await listDisk(`${folder}/etc`)).toHaveProperty([`${folder}/etc/a.txt`]);
    });

    it('says why a file did not arrive, and keeps the whole one that was there', async () => {
        let answer: (response: ServerResponse) => void = () => undefined;
        const server: Server = createServer((request, response) => {
            response.setHeader('Access-Control-Allow-Origin', '*');
            response.setHeader('Content-Length', 1000);
            if (request.method === 'HEAD') {
                response.end();
            } else {
                answer(response);
            }
        });
        await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
        const file = { fileurl: `http://localhost:${(server.address() as AddressInfo).port}/notes.txt` };
        const get = async (timemodified: number, queued: boolean) =>
            (queued
                ? pool.addToQueueByUrl(siteId, file.fileurl, component, 1, timemodified)
                : download({ ...file, timemodified })
            ).then(
                () => 'whole',
                (error) => error.message ?? error,
            );
        const sendPart = (response: ServerResponse) => response.write(Buffer.alloc(500), () => response.destroy());
        const sizes = async () => Object.values(await listDisk(`sites/${siteId}`));
        const attempts = async (timemodified: number) => {
            const left = await sizes();
            for (const queued of [false, true]) {
                answer = sendPart;
                expect(await get(timemodified, queued)).toBe(platformTexts.errorconnectionlost);
                answer = (response) => response.end(Buffer.alloc(1000));
                MemoryFile.isDiskFull = true;
                expect(await get(timemodified, queued)).toMatch('not enough free space');
                MemoryFile.isDiskFull = false;
                expect(await sizes()).toEqual(left);
            }
        };

        await attempts(1);
        expect(await stateOf(file)).toBe(NOT_DOWNLOADED);
        expect(await get(1, true)).toBe('whole');
        expect(await sizes()).toEqual([1000]);
        await attempts(2);
        expect(await stateOf({ ...file, timemodified: 2 })).toBe(OUTDATED);
        answer = (response) => {
            server.close();
            sendPart(response);
        };
        expect(await get(2, false)).toBe(platformTexts.errorconnectionlost);
        expect(await sizes()).toEqual([1000]);
        server.closeAllConnections();
    });

    it("shows the stored copy, or the site's while it fetches one", async () => {
        const [{ fileurl = '' }] = await getModuleFiles(siteId, 1003, 'Two hundred pictures');
        const show = (timemodified = 0, checkSize = true) =>
            pool.getSrcByUrl(siteId, fileurl, component, 1, timemodified, checkSize).catch(() => 'nothing');
        const later = Math.round(Date.now() / 1000) + 1000;
        const isLocal = (url: string) => url.startsWith(files.getBasePathInstant());
        const settled = (timemodified = 0) => until(async () => (await stateOf({ fileurl, timemodified })) === DOWNLOADED);

        expect(await show()).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/tokenpluginfile\.php\//);
        await settled();
        expect(isLocal(await show())).toBe(true);

        const offline = goOffline();
        expect(isLocal(await show(later))).toBe(true);
        offline.mockReturnValue(true);
        expect(isLocal(await show(later))).toBe(false);
        await settled(later);
        expect(isLocal(await show(later))).toBe(true);

        // The copy that is gone must not take the new one with it.
        for (const path of Object.keys(await listDisk(`sites/${siteId}`))) {
            await files.removeFile(path);
        }
        expect(isLocal(await show())).toBe(false);
        await until(async () => isLocal(await show()));
        await pool.removeFileByUrl(siteId, fileurl);
        offline.mockReturnValue(false);
        expect(isLocal(await show())).toBe(false);
        expect(await stateOf({ fileurl })).toBe(NOT_DOWNLOADED);
    });

    it("fetches a picture again that the site's editor says was changed since", async () => {
        const fileurl = demo.control.addFile('Two hundred pictures', 'mod_label/intro/0/plan.svg', 'old');
        const read = async (url: string) => files.readFile(await pool.getUrlByUrl(siteId, url));
        await download({ fileurl });
        demo.control.addFile('Two hundred pictures', 'mod_label/intro/0/plan.svg', 'new');
        const changed = `${fileurl}?time=${Date.now() + 1}`;
        await until(() => Date.now() > Number(changed.split('=')[1]));

        expect(await read(fileurl)).toBe('old');
        await pool.getUrlByUrl(siteId, changed);
        await until(async () => (await read(fileurl).catch(() => '')) === 'new');
        expect(await read(changed)).toBe('new');
    });

    it('shows what it has, however old, while the site keeps silent', async () => {
        const [file] = await getModuleFiles(siteId, 1003, 'Two hundred pictures');
        const url = file.fileurl!;
        const stored = await download(file);
        const timemodified = Math.round(Date.now() / 1000) + 1000;
        demo.control.fail('silence', 'picture-1.svg', 1);

        await expect(pool.obtain({ siteId, url, component, timemodified })).resolves.toMatchObject({ url: stored, isOld: true });
        await pool.invalidateFileByUrl(siteId, url);
        expect(await pool.getSrc({ siteId, url, component })).toContain(files.getBasePathInstant());
    });

    it('asks again after some hours for what tells no time of its own, and shows the old copy meanwhile', async () => {
        const fileurl = demo.control.addFile('Two hundred pictures', 'mod_label/intro/0/timetable.txt', 'of spring');
        const read = async () => files.readFile(await pool.getUrlByUrl(siteId, fileurl));
        await download({ fileurl });
        demo.control.addFile('Two hundred pictures', 'mod_label/intro/0/timetable.txt', 'of the autumn');
        expect(await read()).toBe('of spring');
        demo.control.forgetRequests();
        expect(await read()).toBe('of spring');
        expect(countRequests('timetable')).toBe(0);

        const later = Date.now() + 7 * 3600 * 1000;
        vi.spyOn(Date, 'now').mockReturnValue(later);
        expect(await read()).toBe('of spring');
        await until(async () => (await read().catch(() => '')) === 'of the autumn');
        expect(countRequests('timetable')).toBe(1);
    });

    it('learns of what has changed also from a site that refuses keys in addresses', async () => {
        const school = await startDemoSite({ port: 0, quiet: true, habits: ['keyless'] });
        onTestFinished(() => school.close());
        const write = (text: string) => school.control.addFile('Two hundred pictures', 'mod_label/intro/0/timetable.txt', text);
        siteId = await logIn(school.url, 'collector');
        const fileurl = write('of spring');
        await download({ fileurl });
        write('of the autumn');
        // What the app has learned of the site is forgotten.
        startApp({ databases: TestBed.inject(DeviceDatabases), stored: TestBed.inject(DeviceFiles) });
        const later = Date.now() + 7 * 3600 * 1000;
        vi.spyOn(Date, 'now').mockReturnValue(later);
        const read = async () => files.readFile(await pool.getUrlByUrl(siteId, fileurl)).catch(() => '');
        expect(await read()).toBe('of spring');
        await until(async () => (await read()) === 'of the autumn');
    });

    it('fetches unasked only what is small, and gives what it has whatever its size', async () => {
        const [{ fileurl = '' }] = await getModuleFiles(siteId, 1003, 'Two hundred pictures');
        const getSize = vi.spyOn(TestBed.inject(CoreWSProvider), 'getRemoteFileSize').mockResolvedValue(1e9);
        const request = { siteId, url: fileurl, component, componentId: 1 };
        demo.control.forgetRequests();

        await expect(pool.download(request, { rule: { downloadUnknown: true } })).rejects.toThrow();
        expect(countRequests('pluginfile.php')).toBe(0);
        const stored = await pool.download(request);
        expect(await pool.download(request, { rule: {} })).toBe(stored);
        expect(getSize).toHaveBeenCalledOnce();
    });

    it.each([
        // Files of 2 MB each that a text has, on Wi-Fi and on a phone that does not say what it is on.
        [true, ['a.pdf', 'b.pdf', 'c.pdf']],
        [false, ['a.pdf', 'b.pdf']],
    ])('fetches unasked what stands in a text, but no films, and little where data cost: %s', async (isFree, expected) => {
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isDataFree').mockReturnValue(isFree);
        vi.spyOn(TestBed.inject(CoreWSProvider), 'getRemoteFileSize').mockResolvedValue(2 * 1024 * 1024);
        const fetched: string[] = [];
        for (const name of ['a.pdf', 'film.mp4', 'b.pdf', 'c.pdf', 'sound.mp3']) {
            const url = demo.control.addFile('Two hundred pictures', `mod_label/intro/0/${name}`);
            const isFetched = pool.download({ siteId, url, component, componentId: 1 }, { rule: {} }).then(
                () => fetched.push(name),
                () => undefined,
            );
            await isFetched;
        }
        expect(fetched).toEqual(expected);
    });

    it('has the films of an activity come after it, and go on where they are for whoever asks for one', async () => {
        const isFree = vi.spyOn(TestBed.inject(CoreAppProvider), 'isDataFree').mockReturnValue(true);
        vi.spyOn(files, 'calculateFreeSpace').mockResolvedValue(1e9);
        const ws = TestBed.inject(CoreWSProvider);
        const fetchFile = ws.downloadFile.bind(ws);
        let loaded = 0;
        vi.spyOn(ws, 'downloadFile').mockImplementation((url, path, addExtension, onProgress, signal) =>
            fetchFile(
                url,
                path,
                addExtension,
                (progress) => onProgress?.({ ...progress, loaded: (loaded = progress.loaded) }),
                signal,
            ),
        );
        const content = Buffer.alloc(4e6, 'film');
        const asked: (string | undefined)[] = [];
        const server = createServer(({ headers: { range } }, response) => {
            asked.push(range);
            const from = Number(/\d+/.exec(range ?? '')?.[0] ?? 0);
            response.writeHead(range ? 206 : 200, {
                'Access-Control-Allow-Origin': '*',
                'Content-Length': content.length - from,
                'Last-Modified': new Date(1e12).toUTCString(),
            });
            // The rest would take long.
            response[range ? 'end' : 'write'](content.subarray(from, range ? content.length : 3e6));
        });
        await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
        const film = { fileurl: `http://localhost:${(server.address() as AddressInfo).port}/film.mp4`, filesize: 4e6 };
        const sheet = { fileurl: `${demo.url}/pluginfile.php/1/mod_book/chapter/sheet.pdf`, filesize: 4e6 };
        const choose = async () => [
            ...(await TestBed.inject(CoreFilepoolFiles).chooseUnasked({ siteId, component, componentId: 1 }, [film, sheet])),
        ];
        expect(await choose()).toEqual([sheet]);
        await until(() => loaded > 1e6);
        expect(await stateOf(film)).toBe(NOT_DOWNLOADED);

        await download(film);
        expect(asked).toEqual([undefined, expect.stringMatching(/^bytes=[1-9]/)]);
        expect(Object.values(await listDisk(`sites/${siteId}`))).toEqual([4e6]);
        expect(await choose()).toEqual([film, sheet]);

        isFree.mockReturnValue(false);
        await pool.removeFileByUrl(siteId, film.fileurl);
        expect(await choose()).toEqual([sheet]);
        server.close();
        server.closeAllConnections();
    });

    it('has a style sheet refer to local copies, reference by reference', async () => {
        const list = await getModuleFiles(siteId, 1003, 'Two hundred pictures');
        const sheet = `${demo.url}/webservice/pluginfile.php/${/pluginfile\.php\/(.*\/)/.exec(list[0].fileurl!)![1]}style.css`;
        const [one, ten] = [list[0].fileurl!, list[9].fileurl!];
        const missing = one.replace('picture-1.svg', 'missing.svg');
        const css =
            `a { background: url(${one}) } b { background: url('${one}&x=1'), url("picture-10.svg") } ` +
            `c { background: url(${missing}); fill: url(#c); mask: url(data:image/png;base64,AAAA) }`;
        const treated = await pool.treatCSSCode(siteId, sheet, css, component, 7);

        const [localOne, localTen] = await Promise.all([one, ten].map((url) => pool.getInternalUrlByUrl(siteId, url)));
        expect(treated).toContain(`a { background: url("${localOne}") }`);
        expect(treated).toContain(`url("${localTen}") }`);
        expect(treated).toContain(`url(${missing}); fill: url(#c); mask: url(data:image/png;base64,AAAA)`);
        expect(await files.readFile(await pool.getFilePathByUrl(siteId, sheet))).toBe(treated);
        expect(await pool.treatCSSCode(siteId, sheet, 'a { fill: url(#c) }')).toBe('a { fill: url(#c) }');
        expect(await files.readFile(await pool.getFilePathByUrl(siteId, sheet))).toBe(treated);
    });

    it('calls what the handlers refuse not downloadable', async () => {
        const { CorePluginFileDelegate } = await import('@providers/plugin-file-delegate');
        const delegate = TestBed.inject(CorePluginFileDelegate);
        delegate.registerHandler({
            name: 'secret',
            isEnabled: () => true,
            shouldHandleFile: ({ fileurl }) => !!fileurl?.includes('secret'),
            isFileDownloadable: () => ({ downloadable: false, reason: 'It is secret.' }),
        });
        await delegate.updateHandlers();
        const fileurl = `${demo.url}/webservice/pluginfile.php/1/mod_folder/content/1/secret.txt`;

        expect(await stateOf({ fileurl })).toBe(NOT_DOWNLOADABLE);
        expect(await stateOf({ fileurl: 'index.html' })).toBe(NOT_DOWNLOADABLE);
        await expect(download({ fileurl })).rejects.toBe('It is secret.');
        await expect(pool.getFileEventNameByUrl(siteId, fileurl)).rejects.toBe('It is secret.');
        expect(await delegate.getFileSize({ fileurl, filesize: 5 }, siteId)).toBe(0);

        // What stands around it can be read without it, but there is nothing to read in a package of nothing else.
        await pool.addFilesToQueue(siteId, [{ fileurl }], component, 1);
        await expect(pool.prefetchPackage(siteId, [{ fileurl }], component, 2)).rejects.toBe('It is secret.');
        const [picture] = await getModuleFiles(siteId, 1003, 'Two hundred pictures');
        await pool.prefetchPackage(siteId, [{ fileurl }, picture], component, 3);
        expect(await stateOf(picture)).toBe(DOWNLOADED);
    });

    it('says that a site lets the app download no files where an activity needs them, and leaves them out of texts', async () => {
        const [file] = await getModuleFiles(siteId, 1003, 'Two hundred pictures');
        vi.spyOn(await TestBed.inject(CoreSitesProvider).getSite(siteId), 'canDownloadFiles').mockReturnValue(false);
        await pool.addFilesToQueue(siteId, [file], component, 1);
        await expect(pool.prefetchPackage(siteId, [file], component, 2)).rejects.toThrow('does not let the app download');
    });

    it.each([
        [200, { errorcode: 'requireloginerror' }, DOWNLOADED],
        [403, { errorcode: 'nopermissions' }, DOWNLOADED],
        [404, '<html>', DOWNLOADED],
        [403, '<html>', NOT_DOWNLOADED],
        [200, { errorcode: 'sitemaintenance' }, NOT_DOWNLOADED],
        [200, { errorcode: 'accessexception', error: 'Invalid token - token expired' }, NOT_DOWNLOADED],
        [404, { errorcode: 'invalidkey' }, NOT_DOWNLOADED],
        [0, undefined, NOT_DOWNLOADED],
    ])('counts an activity, for whose only file the site answers %i and %o, as %s', async (status, body, expected) => {
        const [file] = await getModuleFiles(siteId, 1003, 'Two hundred pictures');
        const failure = new DeviceFileTransferError(-1, '', '', status, body);
        vi.spyOn(TestBed.inject(CoreWSProvider), 'downloadFile').mockRejectedValue(failure);
        await pool.prefetchPackage(siteId, [file], component, 1).catch(() => undefined);
        expect(await pool.getPackageStatus(siteId, component, 1)).toBe(expected);
    });

    it('downloads for a text what it shows from elsewhere too, and does without what another host keeps for itself', async () => {
        const listed = [{ fileurl: demo.control.addFile('Two hundred pictures', 'mod_label/intro/0/a b.svg') }];
        const elsewhere = demo.control.addFile('Two hundred pictures', 'mod_page/content/0/b.svg').replace('/webservice', '');
        // The text was written when the site had another scheme.
        const [drawn, foreign] = [
            `${demo.url.replace('http:', 'https:')}/pix/shore.svg`,
            'http://localhost:1/pluginfile.php/1/mod_page/content/0/c.png',
        ];
        const shown = [`${listed[0].fileurl.replace(' ', '%20')}?time=1700000000000`, elsewhere, foreign, drawn];
        const text = `<a href="${demo.url}/pluginfile.php/1/mod_page/content/0/d.pdf"></a><img src="${shown.join('"><img src="')}">`;

        const found = TestBed.inject(CoreFilepoolTexts).getFilesOfText(text, listed);
        expect(found.map(({ fileurl }) => fileurl)).toEqual([listed[0].fileurl, elsewhere, foreign, drawn]);
        // What the site draws can be had again, when only the line was lost.
        await pool.prefetchPackage(siteId, listed, component, 1);
        demo.control.fail('cut');
        await expect(pool.prefetchPackage(siteId, [...listed, { fileurl: drawn }], component, 1)).rejects.toBeTruthy();
        // What somebody left in an editor is for nobody else.
        const draft = `${demo.url}/draftfile.php/5/user/draft/7/crab.png`;
        await pool.prefetchPackage(siteId, [...listed, { fileurl: draft }], component, 1);
        demo.control.behave();
        await pool.prefetchPackage(siteId, found, component, 1);
        expect(await Promise.all(found.map((file) => stateOf(file)))).toEqual([
            DOWNLOADED,
            DOWNLOADED,
            NOT_DOWNLOADED,
            DOWNLOADED,
        ]);
    });
});
