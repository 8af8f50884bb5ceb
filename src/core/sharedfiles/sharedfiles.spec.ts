import { Injector, runInInjectionContext } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import type { DeviceIncomingFile } from '@device/incoming-files';
import { CoreModals } from '@navigation/modals';
import { CoreFileProvider } from '@providers/file';
import { CoreInitDelegate } from '@providers/init';
import { CoreSitesProvider } from '@providers/sites';
import { MemoryFile } from '@testing/files';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreSharedFilesProvider } from './providers/sharedfiles';
import { CoreSharedFilesHelperProvider } from './providers/sharedfiles-helper';

const RENAME = 'core.sharedfiles.rename';
const REPLACE = 'core.sharedfiles.replace';
const STORED = 'core.sharedfiles.successstorefile';

describe('Files that other programs hand over', () => {
    let files: CoreFileProvider;
    let helper: CoreSharedFilesHelperProvider;
    let sharedFiles: CoreSharedFilesProvider;
    let overlays: TestOverlays;
    let siteIds: string[];
    /** The files for which the user was asked to choose an account. */
    let asked: string[];
    /** Whether a message was still open then. */
    let isCovered: boolean;
    /** What the user does then. */
    let choose: (filePath: string) => Promise<void>;

    const textFile = (name: string, text = 'new') => ({ getFile: async () => new File([text], name) });
    const inbox = async () => (await files.getDirectoryContents('Inbox').catch(() => [])).map(({ name }) => name);
    const getStored = async (siteId = 'a') => (await sharedFiles.getSiteSharedFiles(siteId)).map(({ name }) => name).sort();
    const read = (name: string) => files.readFile(`sites/a/sharedfiles/${name}`);
    const messages = () => overlays.alerts.map(({ options }) => options.message);
    const receive = async (...received: DeviceIncomingFile[]) => {
        await helper.receive(received);
        await helper.searchIOSNewSharedFiles();
    };

    beforeEach(() => {
        vi.spyOn(console, 'debug').mockReturnValue();
        siteIds = ['a'];
        asked = [];
        isCovered = false;
        choose = async () => undefined;
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        useTexts();
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getSitesIds').mockImplementation(async () => siteIds);
        vi.spyOn(TestBed.inject(CoreModals), 'open').mockImplementation(async (_page, params) => {
            const { filePath } = params as { filePath: string };
            asked.push(files.removeBasePath(filePath));
            isCovered ||= overlays.alerts.some(({ isOpen }) => isOpen);
            await choose(filePath);
        });
        TestBed.inject(CoreInitDelegate).executeInitProcesses();
        files = TestBed.inject(CoreFileProvider);
        sharedFiles = TestBed.inject(CoreSharedFilesProvider);
        helper = TestBed.inject(CoreSharedFilesHelperProvider);
        overlays = TestBed.inject(TestOverlays);
    });

    it('go to the only account, each of them once, however often the app looks', async () => {
        await files.writeFile('Inbox/A.TXT', 'a');
        const file = await files.writeFile('Inbox/b.txt', 'b');
        await Promise.all([
            helper.searchIOSNewSharedFiles(),
            helper.searchIOSNewSharedFiles(file.toURL()),
            helper.receive([textFile('what: 100%?.txt')]),
            helper.receive([textFile('c.txt', 'one')]),
            helper.receive([textFile('c.txt', 'other')]),
        ]);
        await helper.searchIOSNewSharedFiles();

        expect(await getStored()).toEqual(['A.TXT', 'b.txt', 'c(1).txt', 'c.txt', 'what_ 100%_.txt']);
        expect(await inbox()).toEqual([]);
        expect(new Set(messages())).toEqual(new Set([STORED]));
    });

    it.each([
        [RENAME, { 'Report.pdf': 'old', 'report(1).pdf': 'new' }, []],
        [REPLACE, { 'Report.pdf': 'new' }, []],
        // Whoever turns away from the question has not refused the file.
        [undefined, { 'Report.pdf': 'old' }, ['report.PDF']],
    ])('take no name that is taken unless the user says so: %s', async (answer, expected, left) => {
        await files.writeFile('sites/a/sharedfiles/Report.pdf', 'old');
        const done = receive(textFile('report.PDF'));
        const question = await overlays.nextAlert();
        await (answer ? question.press(answer) : question.dismiss(undefined, 'backdrop'));
        await done;

        const contents = await Promise.all((await getStored()).map(async (name) => [name, await read(name)]));
        expect(Object.fromEntries(contents)).toEqual(expected);
        expect(await inbox()).toEqual(left);
    });

    it('stay when they cannot be stored, and are offered again at the next start', async () => {
        await receive({ getFile: () => Promise.reject(new DOMException('', 'NotFoundError')) });
        expect((await overlays.nextAlert()).options.message).toBe('core.fileuploader.errorreadingfile');

        MemoryFile.isDiskFull = true;
        await receive(textFile('a.txt'));
        expect((await overlays.nextAlert()).options.message).toContain('This device is full');
        MemoryFile.isDiskFull = false;

        vi.spyOn(files, 'moveFile').mockRejectedValueOnce(new Error('Somebody uses it.'));
        await receive(textFile('a.txt'));
        await helper.searchIOSNewSharedFiles();
        expect(messages().slice(2)).toEqual(['Somebody uses it.']);
        expect(await inbox()).toEqual(['a.txt']);

        const nextRun = runInInjectionContext(TestBed.inject(Injector), () => new CoreSharedFilesProvider());
        await expect(nextRun.checkIOSNewFiles()).resolves.toMatchObject({ name: 'a.txt' });
        await expect(nextRun.checkIOSNewFiles()).rejects.toBeUndefined();
    });

    it('are put one by one to somebody with several accounts, who may leave the choice or open one again', async () => {
        siteIds = ['a', 'b'];
        choose = async (path) => {
            if (path.endsWith('a.txt')) {
                // What comes meanwhile waits for its turn.
                await helper.receive([textFile('c.txt')]);
            } else if (path.endsWith('b.txt')) {
                await helper.storeSharedFileInSite(await files.getExternalFile(path), 'b', true);
                setTimeout(() => overlays.alerts[0].press('OK'), 50);
            }
        };
        await receive(textFile('a.txt'), textFile('b.txt'));
        expect(asked).toEqual(['Inbox/a.txt', 'Inbox/b.txt', 'Inbox/c.txt']);
        expect(await getStored('b')).toEqual(['b.txt']);
        expect(isCovered).toBe(false);

        choose = async () => undefined;
        await receive(textFile('a.txt'));
        expect(asked.slice(3)).toEqual(['Inbox/a.txt']);
        // Another one of that name is another file.
        await receive(textFile('a.txt', 'other'));
        expect(asked.slice(4)).toEqual(['Inbox/a(1).txt']);
    });

    it('are refused while there is no account', async () => {
        siteIds = [];
        await receive(textFile('a.txt'));
        expect(messages()).toEqual(['core.sharedfiles.errorreceivefilenosites']);
        expect(await inbox()).toEqual([]);
    });

    it('are never files of the app itself, whatever address it is opened with', async () => {
        const logged = vi.spyOn(console, 'error').mockReturnValue();
        const own = await files.writeFile('sites/a/essay.txt', 'mine');
        await helper.searchIOSNewSharedFiles(own.toURL());

        expect(await files.readFile('sites/a/essay.txt')).toBe('mine');
        expect(await getStored()).toEqual([]);
        expect(logged).toHaveBeenCalled();
    });

    it('are listed if they may be of a type that is taken', async () => {
        for (const name of ['a.pdf', 'b.png', 'c', 'd.unknown', 'folder.png/e.pdf']) {
            await files.writeFile(`sites/a/sharedfiles/${name}`, '');
        }
        const list = async (path?: string) =>
            (await sharedFiles.getSiteSharedFiles('a', path, ['application/pdf'])).map(({ name }) => name).sort();
        expect(await list()).toEqual(['a.pdf', 'c', 'd.unknown', 'folder.png']);
        expect(await list('folder.png')).toEqual(['e.pdf']);
        expect(await list('missing')).toEqual([]);
    });
});
