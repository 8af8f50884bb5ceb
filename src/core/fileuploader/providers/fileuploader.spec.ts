import { TestBed } from '@angular/core/testing';

import { CoreEditorBegunChanges } from '@core/editor/providers/begun-changes';
import { CoreEditorBegunFiles } from '@core/editor/providers/begun-files';
import { CoreEditorOfflineProvider, FILES_ID } from '@core/editor/providers/editor-offline';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { MemoryFile } from '@testing/files';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSExternalFile } from '@providers/ws';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreAttachment, CoreFileUploaderProvider, CoreLocalAttachment } from './fileuploader';
import { CoreFileUploaderProviderForScripts } from './fileuploader-for-scripts';

const folder = 'sites/1/offlineexample/12';

describe('CoreFileUploaderProvider', () => {
    let uploader: CoreFileUploaderProvider;
    let files: CoreFileProvider;

    beforeEach(() => {
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({ providers: provideTesting() });
        useTexts({ 'core.fileuploader.invalidfiletype': 'Refused: {{$a}}' });
        uploader = TestBed.inject(CoreFileUploaderProvider);
        files = TestBed.inject(CoreFileProvider);
    });

    afterEach(() => {
        MemoryFile.isDiskFull = false;
        vi.restoreAllMocks();
    });

    const write = (path: string, content = path): Promise<CoreLocalAttachment> => files.writeFile(path, content);
    const online = (filename: string): CoreWSExternalFile => ({ filename, fileurl: `https://school.example/${filename}` });
    const namesOf = (list: CoreAttachment[]) => list.map((file) => ('name' in file ? file.name : file.filename));

    it.each([
        ['', undefined],
        [' * ', undefined],
        [
            'image/png .strange image/png',
            {
                info: [
                    { name: 'image/png', extlist: '.png' },
                    { name: false, extlist: '.strange' },
                    { name: 'image/png', extlist: '.png' },
                ],
                mimetypes: ['image/png', '.strange'],
            },
        ],
        ['strange;', { info: [{ name: false, extlist: '.strange' }], mimetypes: ['.strange'] }],
    ])('reads the accepted types "%s"', (types, expected) => {
        expect(uploader.prepareFiletypeList(types)).toEqual(expected);
    });

    it.each([
        [undefined, 'a.exe', undefined, undefined],
        [['image/png'], 'tmp/report.pdf', undefined, 'pdf'],
        [['image/png'], 'no-extension', undefined, undefined],
        // What systems call a table differs; its name tells.
        [['text/csv'], 'marks.csv', 'application/vnd.ms-excel', undefined],
        [['audio/mp4'], 'talk.m4a', 'audio/x-m4a', undefined],
        [['image/png'], 'photo', 'image/jpeg', 'jpg'],
        [['.strange'], 'model.strange', undefined, undefined],
        [['.strange'], 'report.pdf', undefined, 'pdf'],
        // The device knows more types than the app.
        [['.strange'], 'model.STRANGE', 'image/vnd.strange', undefined],
        [['.strange'], 'report.pdf', 'application/pdf', 'pdf'],
    ])('takes, of %j, the file %s of the type %s: refusal %s', (accepted, name, type, refused) => {
        const message = refused && `Refused: ${refused}`;
        expect(uploader.isInvalidMimetype(accepted, name, type)).toBe(message);
    });

    it('stores the files of a form beside its work, none lost to another of its name, and gives them back', async () => {
        const chosen = [await write('tmp/photo.jpg', 'one'), await write('album/Photo.jpg', 'two'), online('notes.txt')];
        const record = await uploader.storeFilesToUpload(folder, chosen);

        expect(record).toMatchObject({ online: [online('notes.txt')], offline: 2 });
        const stored = await uploader.getStoredFilesFromOfflineFilesObject(record, folder);
        expect(namesOf(stored)).toEqual(['notes.txt', 'photo.jpg', 'Photo(1).jpg']);
        const contents = await Promise.all(
            (stored.slice(1) as CoreLocalAttachment[]).map(async (file) => (await file.file()).text()),
        );
        expect(contents).toEqual(['one', 'two']);

        // The form is closed: its copies go, and what waits stays.
        uploader.clearTmpFiles([...chosen, ...uploader.markOfflineFiles(stored)]);
        await vi.waitFor(async () => expect(await files.getDirectoryContents('tmp')).toEqual([]));
        expect(await uploader.getStoredFiles(folder)).toHaveLength(2);

        // A script is done with them.
        const scripts = TestBed.inject(CoreFileUploaderProviderForScripts);
        scripts.clearTmpFiles(uploader.markOfflineFiles(await uploader.getStoredFiles(folder)).slice(0, 1));
        scripts.clearTmpFiles((await uploader.getStoredFiles(folder)).slice(1));
        await vi.waitFor(async () => expect(namesOf(await uploader.getStoredFiles(folder))).toEqual(['photo.jpg']));
    });

    it('keeps exactly what a form holds when it is stored again', async () => {
        // A folder whose path begins in the same way is another one.
        const neighbour = await write(`${folder}3/c.txt`);
        const [a, b] = [await write(`${folder}/a.txt`), await write(`${folder}/b.txt`)];
        const record = await uploader.storeFilesToUpload(folder, [b, neighbour]);
        expect(namesOf(await uploader.getStoredFiles(folder))).toEqual(['b.txt', 'c.txt']);
        await expect(a.file()).rejects.toBeTruthy();

        // Another file under the same name makes the work another one, so that nothing old is sent.
        await b.remove();
        const replaced = await uploader.storeFilesToUpload(folder, [await write('tmp/b.txt', 'new'), neighbour]);
        expect(JSON.stringify(replaced)).not.toBe(JSON.stringify(record));

        const empty = await uploader.storeFilesToUpload(folder, []);
        expect(empty).toEqual({ online: [], offline: 0 });
        expect(await uploader.getStoredFiles(folder)).toEqual([]);
        // What a failed removal left behind is not part of the work.
        await write(`${folder}/left.txt`);
        expect(await uploader.getStoredFilesFromOfflineFilesObject(empty, folder)).toEqual([]);
    });

    it('never sends work without its files', async () => {
        const record = await uploader.storeFilesToUpload(folder, [await write('tmp/a.txt')]);
        const upload = vi.spyOn(uploader, 'uploadOrReuploadFiles').mockResolvedValue(7);
        const send = () => uploader.uploadStoredFiles(record, folder, 'test', 1, 'site');

        // What cannot be read now may be there next time.
        const read = vi.spyOn(files, 'getDirectoryContents').mockRejectedValueOnce(new Error('Busy'));
        await expect(send()).rejects.toThrow('Busy');
        read.mockRestore();
        await expect(send()).resolves.toBe(7);

        // A correction that was refused leaves its own there.
        await write(`${folder}/b.txt`);
        await expect(send()).resolves.toBe(7);
        expect(upload.mock.calls.map(([sent]) => namesOf(sent!))).toEqual([['a.txt'], ['a.txt']]);
        // Scripts of sites may only note how many there are.
        const counted = await uploader.getStoredFilesFromOfflineFilesObject({ online: [], offline: 2 }, folder);
        expect(namesOf(counted)).toEqual(['a.txt', 'b.txt']);

        for (const lose of [() => write(`${folder}/a.txt`, 'another one'), () => uploader.removeStoredFiles(folder)]) {
            await lose();
            await expect(send()).rejects.toSatisfy((error) => TestBed.inject(CoreUtilsProvider).isWebServiceError(error));
        }
        expect(upload).toHaveBeenCalledTimes(2);
    });

    it('stores all or nothing, and leaves the files of the form alone', async () => {
        const chosen = [await write('tmp/a.txt'), await write('tmp/b.txt')];
        const copy = files.copyFile.bind(files);
        vi.spyOn(files, 'copyFile').mockImplementationOnce(copy).mockRejectedValueOnce('No room');

        await expect(uploader.storeFilesToUpload(folder, chosen)).rejects.toBe('No room');
        expect(await uploader.getStoredFiles(folder)).toEqual([]);
        expect(await files.getDirectoryContents('tmp')).toHaveLength(2);
    });

    it('keeps what waits as it was until all that takes its place is there', async () => {
        const record = await uploader.storeFilesToUpload(folder, [await write('tmp/essay.txt', 'first')]);
        const chosen = [await write('tmp/essay.txt', 'corrected'), await write('tmp/more.txt')];
        const copy = files.copyFile.bind(files);
        const copying = vi.spyOn(files, 'copyFile').mockImplementationOnce(copy).mockRejectedValueOnce('No room');
        const read = async () =>
            Promise.all((await uploader.getStoredFiles(folder)).map(async (file) => (await file.file()).text()));

        await expect(uploader.storeFilesToUpload(folder, chosen)).rejects.toBe('No room');
        expect(await read()).toEqual(['first']);
        copying.mockRestore();
        await uploader.storeFilesToUpload(folder, chosen.slice(0, 1));
        expect(await read()).toEqual(['corrected']);
        // The site may have the earlier one, and is asked for that.
        expect(await uploader.describeStoredFiles(record)).toEqual([{ filename: 'essay.txt', filesize: 5 }]);
        expect(await files.getDirectoryContents('tmp')).toHaveLength(2);
    });

    it('tells what has changed in a form', async () => {
        const [stored, chosen] = [await write(`${folder}/a.txt`), await write('tmp/a.txt')];

        expect(uploader.areFileListDifferent(undefined, [])).toBe(false);
        expect(uploader.areFileListDifferent([online('a.txt'), stored], [online('a.txt'), { ...stored }])).toBe(false);
        expect(uploader.areFileListDifferent([stored], [chosen])).toBe(true);
        expect(uploader.areFileListDifferent([online('a.txt')], [chosen])).toBe(true);
        expect(uploader.areFileListDifferent([online('a'), online('b')], [online('b'), online('a')])).toBe(true);

        const before = [{ ...online('a.txt'), filepath: '/x/' }, online('b.txt')];
        expect(uploader.getFilesToDelete(before, [online('b.txt'), chosen])).toEqual([{ filepath: '/x/', filename: 'a.txt' }]);
        expect(uploader.getFilesToDelete(before)).toHaveLength(2);
    });

    it.each([
        ['talk.weba', 'audio/webm', /^talk_\d{14}\.weba$/, 'audio/webm'],
        ['talk_20210103050712.mp3', '', /^talk_20210103050712\.mp3$/, 'audio/mpeg'],
    ])('names the recording %s so that no two are alike', (name, type, fileName, mimeType) => {
        expect(uploader.getMediaUploadOptions({ name, type })).toEqual({
            fileName: expect.stringMatching(fileName),
            mimeType,
            deleteAfterUpload: true,
        });
    });

    describe('with a site', () => {
        let site: RunningDemoSite;
        let siteId: string;

        beforeAll(async () => {
            site = await startDemoSite({ port: 0, quiet: true });
        });
        beforeEach(async () => {
            site.control.reset();
            siteId = await logIn(site.url);
        });
        afterAll(() => site.close());

        it('keeps files that were added to what was sent without them, and none that belong to nothing', async () => {
            const drafts = TestBed.inject(CoreEditorOfflineProvider);
            const begun = TestBed.inject(CoreEditorBegunFiles);
            const photo = await begun.keep(await write('tmp/photo.jpg'), siteId);
            await begun.keep(await write('tmp/left.jpg'), siteId);
            const draft = ['module', 7, FILES_ID, { entry: -1 }] as const;
            await drafts.saveDraft(
                ...draft,
                'app',
                JSON.stringify({ [`+${begun.getPath(photo, siteId)}`]: true, '-/old.jpg': true }),
            );
            await begun.tidyUp(siteId);
            const kept = await files.getFilesBelow(files.getSiteFolder(siteId));
            expect([namesOf(kept), await drafts.hasAny(siteId)]).toEqual([['photo.jpg'], true]);

            const place = { component: 'example', itemId: 1, activityId: 1 };
            await TestBed.inject(CoreEditorBegunChanges).keep({ entry: -1 }, place, siteId);
            const sync = TestBed.inject(CoreSyncProvider);
            const [notice] = await sync.getAllRefusedWork(siteId);
            expect([notice.text, namesOf(await sync.getRefusedFiles(notice, siteId))]).toEqual(['', ['photo.jpg']]);
            expect(await drafts.hasAny(siteId)).toBe(false);
        });

        const save = async (draftid: number) => {
            const current = await TestBed.inject(CoreSitesProvider).getSite(siteId);
            await current.write('local_demo_save_page', { text: '', draftid });
            const page = await current.read<{ files: { filename: string; fileurl: string; timemodified: number }[] }>(
                'local_demo_get_page',
                {},
                { getFromCache: false },
            );

            return page.files;
        };
        const uploads = () => site.control.requests().filter(({ path }) => path === '/webservice/upload.php');

        it('brings all files into a new draft area, those of the site too, and leaves their stored copies', async () => {
            expect(await uploader.uploadOrReuploadFiles([], undefined, undefined, siteId)).toBe(1);
            expect(uploads()).toHaveLength(0);

            const [notes] = await save(
                await uploader.uploadOrReuploadFiles([await write('tmp/notes.txt')], 'example', 1, siteId),
            );
            const draft = await uploader.uploadOrReuploadFiles([await write('x/Notes.txt'), notes], 'example', 1, siteId);

            expect((await save(draft)).map(({ filename }) => filename).sort()).toEqual(['Notes(1).txt', 'notes.txt']);
            const pool = TestBed.inject(CoreFilepoolFiles);
            expect(await pool.getFileStateByUrl({ siteId, url: notes.fileurl, timemodified: notes.timemodified })).toBe(
                'downloaded',
            );
        });

        it('finishes a draft area after a try that broke off half-way, without a second copy of anything', async () => {
            const draft = await uploader.uploadOrReuploadFile(await write('tmp/NOTES.TXT'), 0, undefined, undefined, siteId);
            const list = [online('NOTES.TXT'), await write('x/Notes.txt'), await write('x/other.txt')];
            site.control.fail('error500', '/webservice/upload.php', 1);
            await expect(uploader.uploadFiles(draft, list, siteId)).rejects.toBeTruthy();
            await uploader.uploadFiles(draft, list, siteId);

            expect((await save(draft)).map(({ filename }) => filename).sort()).toEqual([
                'NOTES.TXT',
                'Notes(1).txt',
                'other.txt',
            ]);
        });

        const fill = (contents: Record<string, string>) => site.control.fillDraft('student', contents);
        const readAll = (list: CoreWSExternalFile[]) =>
            Object.fromEntries(
                list.map(({ filepath, filename, fileurl }) => [`${filepath}${filename}`, site.control.readFile(fileurl!)]),
            );
        const sendStored = async (list: CoreAttachment[]) => {
            const record = await uploader.storeFilesToUpload(folder, list);

            return save(await uploader.uploadStoredFiles(JSON.parse(JSON.stringify(record)), folder, 'example', 1, siteId));
        };

        it('hands in again what is there: in its folder, with its name, as it is now', async () => {
            const contents = { '/index.html': 'home', '/a/index.html': 'a', '/a/b/index.html': 'b', '/Index.html': 'other' };
            let list = await sendStored(await save(fill(contents)));
            expect(readAll(list)).toEqual(contents);

            // Within the same second, and later.
            for (const corrected of ['corrected', 'again']) {
                await save(fill({ ...contents, '/index.html': corrected }));
                list = await save(fill({ ...contents, '/index.html': corrected }));
                list = await sendStored(list);
                expect(readAll(list)).toEqual({ ...contents, '/index.html': corrected });
            }
            list = await sendStored([...list, await write('tmp/index.html', 'new')]);
            expect(readAll(list)).toMatchObject({ '/index.html': 'again', '/index(1).html': 'new', '/a/index.html': 'a' });
        });

        it('hands in interactive content as people made it, not as the site prepared it to be played', async () => {
            const pluginFiles = TestBed.inject(CorePluginFileDelegate);
            const getDownloadableFile = () => ({ fileurl: `${site.url}/prepared` });
            vi.spyOn(pluginFiles, 'getHandlerForFile').mockReturnValue({
                name: 'h5p',
                isEnabled: () => true,
                getDownloadableFile,
            });
            const [package_] = await save(fill({ '/quiz.h5p': 'original' }));
            expect(readAll(await sendStored([package_]))).toEqual({ '/quiz.h5p': 'original' });
        });

        it('never hands in an error in place of a file, and refuses what the site does not give', async () => {
            const [notes] = await save(fill({ '/notes.txt': 'notes' }));
            const isRefusal = async () => {
                const error: unknown = await sendStored([notes]).catch((reason: unknown) => reason);

                return TestBed.inject(CoreUtilsProvider).isWebServiceError(error);
            };
            // What a proxy or the network of a hotel says in place of a site may pass, as a mishap of the site does.
            for (const [failure, isFinal] of [
                ['error200', true],
                ['error403', true],
                ['error500', false],
                ['html', false],
            ] as const) {
                site.control.fail(failure, 'notes.txt');
                expect(await isRefusal(), failure).toBe(isFinal);
                site.control.behave();
            }
            expect(readAll(await sendStored([notes]))).toEqual({ '/notes.txt': 'notes' });
        });

        it('does not wait for ever for a file that the site no longer has', async () => {
            const [notes] = await save(await uploader.uploadOrReuploadFiles([await write('tmp/notes.txt')], '', 1, siteId));
            await save(1);

            const upload = uploader.uploadOrReuploadFiles([notes], '', 1, siteId);
            const error = await upload.catch((reason: unknown) => reason);
            expect(TestBed.inject(CoreUtilsProvider).isWebServiceError(error)).toBe(true);
        });

        it('brings all files to the site but the one that it refuses', async () => {
            site.control.limitUploads(4);
            const draft = await uploader.uploadOrReuploadFile(await write('tmp/0.txt', '0'), 0, undefined, undefined, siteId);
            const files = await Promise.all(
                [1, 2, 3, 4, 5, 6].map((number) => write(`tmp/${number}.txt`, number === 2 ? 'too large' : 'fits')),
            );
            const there: string[] = [];
            const upload = uploader.uploadFiles(draft, files, siteId, (_file, name) => there.push(name));
            await expect(upload).rejects.toMatchObject({ errorcode: 'fileoversized' });
            expect(there.sort()).toEqual(['1.txt', '3.txt', '4.txt', '5.txt', '6.txt']);
        });

        it('fails with what the site says of a file', async () => {
            site.control.limitUploads(4);
            await expect(uploader.uploadOrReuploadFiles([await write('tmp/a.txt')], '', 1, siteId)).rejects.toMatchObject({
                errorcode: 'fileoversized',
            });
            await expect(uploader.uploadOrReuploadFiles([await write('a.exe', '')], '', 1, siteId)).rejects.toThrow(
                'not allowed',
            );
        });
    });
});
