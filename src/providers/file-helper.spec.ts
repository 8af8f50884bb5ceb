import { TestBed } from '@angular/core/testing';

import { DeviceFileTransferError } from '@device/file-transfer';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreAppProvider } from './app';
import { CoreFileProvider } from './file';
import { CoreFileHelperProvider } from './file-helper';
import { CoreFilepoolDownloads } from './filepool/downloads';
import { CoreFilepoolFiles } from './filepool/files';
import { CoreSitesProvider } from './sites';
import { CoreDomUtilsProvider } from './utils/dom';
import { CoreUtilsProvider } from './utils/utils';

const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED, OUTDATED } = CoreConstants;
const fileurl = 'https://school.example/webservice/pluginfile.php/1/a.pdf';
const online = `online ${fileurl}?token=t#brelvomobile-embedded`;
const stored = 'file:///stored.pdf';
const fresh = 'file:///fresh.pdf';

describe('CoreFileHelperProvider', () => {
    const filepool = {
        getFileStateByUrl: vi.fn(),
        getUrl: vi.fn(async () => stored),
        getInternalUrlByUrl: vi.fn(async () => stored),
        findCopy: vi.fn(async (): Promise<object | undefined> => ({ url: stored, isOld: false })),
        downloadLater: vi.fn(),
        obtain: vi.fn(async (): Promise<object> => ({ url: fresh, isOld: false })),
        shouldDownloadBeforeOpen: vi.fn(async (_url: string, size: number) => (size > 100 ? Promise.reject() : undefined)),
    };
    const site = {
        checkAndFixPluginfileURL: async (url: string) => `${url}?token=t`,
        canDownloadFiles: vi.fn(() => true),
        getStoredConfig: vi.fn(() => '.exe,.zip'),
    };
    let helper: CoreFileHelperProvider;
    let opened: string[];
    let openOnline: ReturnType<typeof vi.fn>;

    beforeEach(() => {
        vi.clearAllMocks();
        vi.spyOn(console, 'debug').mockReturnValue();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreFilepoolFiles, useValue: filepool },
                { provide: CoreFilepoolDownloads, useValue: {} },
                {
                    provide: CoreSitesProvider,
                    useValue: { getSite: async () => site, getCurrentSite: () => site, getCurrentSiteId: () => 's1' },
                },
            ],
        });
        useTexts();
        opened = [];
        const utils = TestBed.inject(CoreUtilsProvider);
        vi.spyOn(utils, 'openFile').mockImplementation(async (path) => void opened.push(path));
        openOnline = vi.spyOn(utils, 'openOnlineFile').mockImplementation(async (url) => void opened.push(`online ${url}`));
        helper = TestBed.inject(CoreFileHelperProvider);
    });

    afterEach(() => vi.restoreAllMocks());

    const [small, large] = [50, 500];

    it.each<[CorePackageStatus, number, string, string, boolean]>([
        // state, size, network, what is opened, whether a download starts
        [DOWNLOADED, small, 'wifi', stored, false],
        [DOWNLOADED, large, 'none', stored, false],
        [NOT_DOWNLOADED, small, 'wifi', fresh, true],
        [NOT_DOWNLOADED, large, 'wifi', online, true],
        [NOT_DOWNLOADED, large, 'limited', online, false],
        [NOT_DOWNLOADED, small, 'none', 'networkerrormsg', false],
        [DOWNLOADING, small, 'wifi', fresh, true],
        [OUTDATED, small, 'limited', fresh, true],
        [OUTDATED, large, 'limited', online, false],
        [OUTDATED, large, 'none', stored, false],
    ])('opens a file that is %s, of %i bytes, with network: %s', async (state, filesize, network, expected, isDownloaded) => {
        const app = TestBed.inject(CoreAppProvider);
        vi.spyOn(app, 'isOnline').mockReturnValue(network !== 'none');
        vi.spyOn(app, 'isNetworkAccessLimited').mockReturnValue(network === 'limited');
        filepool.getFileStateByUrl.mockResolvedValue(state);
        filepool.findCopy.mockResolvedValue(state === NOT_DOWNLOADED ? undefined : { url: stored, isOld: false });

        const run = helper.downloadAndOpenFile({ fileurl, filesize, filename: 'a.pdf' }, 'c', 1);
        if (expected === 'networkerrormsg') {
            await expect(run).rejects.toContain('problem connecting');
        } else {
            await run;
            expect(opened).toEqual([expected]);
        }
        expect(filepool.downloadLater.mock.calls.length + filepool.obtain.mock.calls.length).toBe(isDownloaded ? 1 : 0);
    });

    it('opens the earlier copy when a download fails, says how old it is, and why when there is none', async () => {
        const toast = vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showToast');
        filepool.getFileStateByUrl.mockResolvedValue(OUTDATED);
        filepool.obtain.mockResolvedValueOnce({ url: stored, storedAt: Date.UTC(2021, 4, 3), isOld: true });
        await helper.downloadAndOpenFile({ fileurl, filesize: small });
        expect(opened).toEqual([stored]);
        expect(toast).toHaveBeenCalledWith(expect.stringMatching(/2021.*something newer/), false, expect.any(Number));
        // Here the site's own is opened, and the download is only for later.
        await helper.downloadAndOpenFile({ fileurl, filesize: large });
        expect([opened[1], toast.mock.calls.length]).toEqual([online, 1]);

        filepool.obtain.mockRejectedValueOnce('No answer.');
        filepool.getFileStateByUrl.mockResolvedValue(NOT_DOWNLOADED);
        await expect(helper.downloadAndOpenFile({ fileurl, filesize: small })).rejects.toBe('No answer.');
        filepool.obtain.mockRejectedValueOnce(new DeviceFileTransferError(-1, fileurl, '', 200, undefined, 'EDQUOT: no room'));
        await helper.downloadAndOpenFile({ fileurl, filesize: small });
        expect(opened.at(-1)).toBe(online);
        site.canDownloadFiles.mockReturnValueOnce(false);
        await expect(helper.downloadAndOpenFile({ fileurl, filesize: small })).rejects.toContain('does not let');
    });

    it('downloads what the device cannot open online', async () => {
        openOnline.mockRejectedValue('No app.');
        await helper.downloadAndOpenFile({ fileurl, filesize: large }, 'c', 1, NOT_DOWNLOADED);
        const toast = vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showToast');
        filepool.findCopy.mockResolvedValue({ url: stored, storedAt: Date.UTC(2021, 4, 3), isOld: true });
        await helper.downloadAndOpenFile({ fileurl, filesize: large }, 'c', 1, OUTDATED);
        expect(opened).toEqual([fresh, stored]);
        expect(toast).toHaveBeenCalledWith(expect.stringContaining('2021'), false, expect.any(Number));
        await expect(helper.downloadAndOpenFile({ fileurl, filesize: large }, 'c', 1, DOWNLOADING)).rejects.toMatchObject({
            message: expect.stringContaining('still being downloaded'),
        });

        vi.spyOn(TestBed.inject(CoreFileProvider), 'isAvailable').mockReturnValue(false);
        await expect(helper.downloadAndOpenFile({ fileurl })).rejects.toBe('No app.');
    });

    it('asks before it opens what the site does not want in the app', () => {
        expect(['.zip', '.exe', '.zi', 'xzip', 'zip'].map((type) => helper.isFileTypeExcludedInApp(type))).toEqual([
            true,
            true,
            false,
            false,
            false,
        ]);
        expect(['A.ZIP', 'a.pdf', 'zip', ''].map((filename) => helper.isOpenableInApp({ filename }))).toEqual([
            false,
            true,
            true,
            true,
        ]);
        site.getStoredConfig.mockReturnValue('');
        expect(helper.isOpenableInApp({ name: 'a.zip' })).toBe(true);
    });

    it.each([
        [true, 'onedrive', 'text/plain', true],
        [true, 'dropbox', 'text/plain', false],
        [true, 'googledocs', 'application/vnd.google-apps.document', true],
        [false, 'googledocs', 'application/vnd.google-apps.document', false],
    ])('leaves documents of online services to them (%s, %s, %s)', (isexternalfile, repositorytype, mimetype, expected) => {
        expect(helper.shouldOpenInBrowser({ isexternalfile, repositorytype, mimetype })).toBe(expected);
    });
});
