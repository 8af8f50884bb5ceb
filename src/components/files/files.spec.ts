import { getDebugNode, Type } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';

import { CoreAttachmentsComponent } from '@core/fileuploader/components/attachments/attachments';
import { CoreFileComponent } from '@components/file/file';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLocalFileComponent } from '@components/local-file/local-file';
import { CoreConstants } from '@singletons/constants';
import { CoreAttachment } from '@core/fileuploader/providers/fileuploader';
import { FileEntry } from '@device/files';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSExternalFile } from '@providers/ws';
import { chooseNext } from '@testing/chosen-file';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreFilesComponent } from './files';

const [download, refresh, done, busy] = ['cloud-download-outline', 'refresh', 'cloud-done-outline', 'crescent'];
const [rename, remove] = ['create-outline', 'trash-outline'];
const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED, OUTDATED } = CoreConstants;
const fileurl = 'https://school.example/webservice/pluginfile.php/1/a/b/notes.txt?token=t';
const file: CoreWSExternalFile = { filename: 'notes.txt', filesize: 2048, fileurl, timemodified: 1_700_000_000 };

describe('rows of files', () => {
    const pool = {
        state: NOT_DOWNLOADED as string,
        getFileStateByUrl: vi.fn(async () => pool.state),
        getFileEventNameByUrl: async () => 'test_file',
        invalidateFileByUrl: async () => undefined,
        addToQueueByUrl: vi.fn(async () => undefined),
        download: vi.fn(),
        obtain: async () => ({ url: await pool.download(), isOld: false }),
        shouldDownloadBeforeOpen: async () => undefined,
    };
    const site = {
        getId: () => 's1',
        getURL: () => 'https://school.example',
        containsUrl: () => false,
        isVersionGreaterEqualThan: () => true,
        canDownloadFiles: () => true,
        getStoredConfig: () => '',
        getInfo: () => ({ usermaxuploadfilesize: 5 * 2 ** 20 }),
        checkAndFixPluginfileURL: async (url: string) => url,
    };
    let opened: string[];

    beforeEach(() => {
        vi.clearAllMocks();
        pool.state = NOT_DOWNLOADED;
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: CoreFilepoolFiles, useValue: pool }] });
        useTexts();
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue(site as never);
        vi.spyOn(sites, 'getSite').mockResolvedValue(site as never);
        opened = [];
        const utils = TestBed.inject(CoreUtilsProvider);
        vi.spyOn(utils, 'openFile').mockImplementation(async (path) => void opened.push(path));
        vi.spyOn(utils, 'openOnlineFile').mockImplementation(async (url) => void opened.push(`online ${url}`));
    });

    afterEach(() => vi.restoreAllMocks());

    async function show<T>(type: Type<T>, inputs: Record<string, unknown>): Promise<ComponentFixture<T>> {
        const fixture = TestBed.createComponent(type);
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        await fixture.whenStable();

        return fixture;
    }

    const find = (fixture: ComponentFixture<unknown>, selector: string) => [
        ...(fixture.nativeElement as HTMLElement).querySelectorAll<HTMLElement>(selector),
    ];
    /** What the controls of a row show. */
    const controls = (fixture: ComponentFixture<unknown>) =>
        find(fixture, 'ion-spinner, core-icon').map((element) => {
            const icon = getDebugNode(element)?.componentInstance as unknown;

            return icon instanceof CoreIconComponent ? icon.name() : (element as HTMLIonSpinnerElement).name;
        });
    const alertText = async () => (await TestBed.inject(TestOverlays).nextAlert()).options.message;

    it.each([
        [NOT_DOWNLOADED, {}, [download]],
        [OUTDATED, {}, [refresh]],
        [DOWNLOADED, {}, [done]],
        [DOWNLOADED, { alwaysDownload: 'true' }, [refresh]],
        [DOWNLOADED, { file: { ...file, isexternalfile: true } }, [refresh]],
        [DOWNLOADING, { canDelete: true }, [busy, remove]],
        [NOT_DOWNLOADED, { canDownload: false }, []],
    ])('offers for a file that is %s, with %j: %j', async (state, inputs, expected) => {
        pool.state = state;
        const fixture = await show(CoreFileComponent, { file, ...inputs });
        await vi.waitFor(() => expect(controls(fixture)).toEqual(expected));
    });

    it('follows the file, whatever happens to it, and stops its spinner', async () => {
        const fixture = await show(CoreFileComponent, { file });
        pool.state = DOWNLOADED;
        TestBed.inject(CoreEventsProvider).trigger('test_file');
        await vi.waitFor(() => expect(controls(fixture)).toEqual([done]));

        pool.state = NOT_DOWNLOADED;
        TestBed.inject(CoreEventsProvider).trigger('test_file');
        await vi.waitFor(() => expect(controls(fixture)).toEqual([download]));
        pool.download.mockRejectedValue('No room.');
        await Promise.all([fixture.componentInstance.download(undefined, true), alertText()]);
        await vi.waitFor(() => expect(controls(fixture)).toEqual([download]));

        pool.addToQueueByUrl.mockRejectedValueOnce('The site sent only a part.' as never);
        await fixture.componentInstance.download();
        expect(await alertText()).toBe('The site sent only a part.');
        await vi.waitFor(() => expect(controls(fixture)).toEqual([download]));
    });

    it('opens what may not be stored without the pool, and says when there is no network', async () => {
        const fixture = await show(CoreFileComponent, { file, canDownload: false });
        await fixture.componentInstance.download(undefined, true);
        expect(opened).toEqual(['online https://school.example/pluginfile.php/1/a/b/notes.txt?']);
        expect(pool.getFileStateByUrl).not.toHaveBeenCalled();

        const stored = await show(CoreFileComponent, { file });
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        await stored.componentInstance.download(undefined, true);
        expect(await alertText()).toContain('problem connecting');
    });

    it('opens a file once for a tap that comes early and the one after it, and not once its page was left', async () => {
        const state = Promise.withResolvers<string>();
        pool.getFileStateByUrl.mockReturnValueOnce(state.promise).mockReturnValueOnce(state.promise);
        pool.download.mockResolvedValue('file:///notes.txt');
        const fixture = await show(CoreFileComponent, { file });
        const tap = () => fixture.componentInstance.download(undefined, true);
        const taps = Promise.all([tap(), tap()]);
        state.resolve(NOT_DOWNLOADED);
        await taps;
        await fixture.componentInstance.download(new MouseEvent('click', { detail: 2 }), true);
        expect(opened).toEqual(['file:///notes.txt']);

        const download = Promise.withResolvers<string>();
        pool.download.mockReturnValueOnce(download.promise);
        const page = document.createElement('div');
        page.className = 'ion-page';
        document.body.append(page);
        page.append(fixture.nativeElement as HTMLElement);
        const late = tap();
        page.remove();
        download.resolve('file:///late.txt');
        await late;
        expect(opened).toEqual(['file:///notes.txt']);
    });

    const writeFile = (name: string) => TestBed.inject(CoreFileProvider).writeFile(`tmp/${name}`, 'hello');

    it('renames and deletes files of the device within their folder', async () => {
        const [entry, other] = [await writeFile('a.txt'), await writeFile('b.txt')];
        const renamed: FileEntry[] = [];
        const fixture = await show(CoreLocalFileComponent, { file: entry, manage: true });
        fixture.componentInstance.onRename.subscribe(({ file }) => renamed.push(file));
        expect(controls(fixture)).toEqual([rename, remove]);

        const renameTo = (name: string) => fixture.componentInstance.changeName(name, new Event('submit'));
        for (const name of ['', ' ', '..', '../c.txt', 'x/c.txt', 'x\\c.txt', 'b.txt']) {
            await renameTo(name);
        }
        expect(renamed).toEqual([]);
        expect(await (await other.file()).text()).toBe('hello');

        await renameTo('c.txt');
        expect(renamed.map(({ fullPath }) => fullPath)).toEqual(['/tmp/c.txt']);
        // What something else has removed already can still be taken out of the list.
        await renamed[0].remove();
        const isDeleted = vi.fn();
        fixture.componentInstance.onDelete.subscribe(isDeleted);
        const deletion = fixture.componentInstance.deleteFile(new Event('click'));
        await vi.waitUntil(() => TestBed.inject(TestOverlays).alerts.at(-1)?.options.message?.toString().includes('delete this'));
        await TestBed.inject(TestOverlays).alerts.at(-1)!.press('Delete');
        await deletion;
        expect(isDeleted).toHaveBeenCalledOnce();
        const left = await TestBed.inject(CoreFileProvider).getDirectoryContents('tmp');
        expect(left.map(({ name }) => name)).toEqual(['b.txt']);

        // What belongs to another app is only shown.
        const foreign = { ...other, toURL: () => 'content://mail/1' };
        expect(controls(await show(CoreLocalFileComponent, { file: foreign, manage: true }))).toEqual([]);
    });

    it('shows pictures as such where it should, and everything else as rows', async () => {
        const picture: CoreWSExternalFile = { filename: 'a.png', fileurl: 'https://elsewhere.example/a.png' };
        const files = [file, picture, await writeFile('a.txt')];
        const rows = (fixture: ComponentFixture<unknown>) =>
            ['core-file', 'core-local-file', 'core-format-text'].map((selector) => find(fixture, selector).length);

        const inline = await show(CoreFilesComponent, { files, showInline: true });
        expect(rows(inline)).toEqual([1, 1, 1]);
        // Another list of the same files shows them all.
        const plain = await show(CoreFilesComponent, { files });
        expect(rows(plain)).toEqual([2, 1, 0]);

        files.pop();
        plain.changeDetectorRef.markForCheck();
        plain.componentInstance.ngDoCheck();
        await plain.whenStable();
        expect(rows(plain)).toEqual([2, 0, 0]);
    });

    it.each([
        [{ maxSize: 0, maxSubmissions: 1 }, 'size for new files: 5 MB, maximum number of files: 1', false],
        [{ maxSize: '-1', maxSubmissions: '-1' }, 'size for new files: Unlimited', true],
        [{}, 'size for new files: Unknown, maximum number of files: Unknown', true],
        [{ maxSize: 6 * 2 ** 20, maxSubmissions: '2' }, 'size for new files: 5 MB, maximum number of files: 2', true],
        [{ maxSize: 2048, maxSubmissions: '2' }, 'size for new files: 2 KB, maximum number of files: 2', true],
    ])('states the limits %j of a form', async (limits, text, canAdd) => {
        const fixture = await show(CoreAttachmentsComponent, { files: [file], ...limits });
        expect(fixture.nativeElement.textContent.replace(/\s+/g, ' ')).toContain(`${text} `);
        expect(find(fixture, 'ion-button[expand]')).toHaveLength(canAdd ? 1 : 0);
    });

    it("adds to the form's own list, and removes the very file that was meant", async () => {
        const files: CoreAttachment[] = [file, { ...file, filename: 'b.txt' }];
        const fixture = await show(CoreAttachmentsComponent, { files, allowOffline: 'false', acceptedTypes: '.pdf,image/png' });
        const added = await writeFile('added.txt');
        const selectFile = chooseNext(added);
        await fixture.componentInstance.add();
        expect(files[2]).toBe(added);
        expect(selectFile).toHaveBeenCalledWith(NaN, false, undefined, ['application/pdf', 'image/png'], expect.anything());

        const deletion = fixture.componentInstance.delete(files[1], true);
        const alert = await TestBed.inject(TestOverlays).nextAlert();
        files.shift();
        await alert.press('Delete');
        await deletion;
        expect(files).toEqual([added]);
    });
});
