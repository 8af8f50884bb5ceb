import { TestBed } from '@angular/core/testing';

import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import type { CoreFilepoolFileEntry } from '@providers/filepool/records';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { CoreSite } from '@providers/site';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSExternalFile } from '@providers/ws/records';
import { provideTesting } from '@testing/providers';

import { CoreCourseModulePrefetchDelegate } from '../downloads/module-prefetch-delegate';
import { CoreCourseProvider } from '../providers/course';
import { CoreCourseHelperProvider } from '../providers/course-helper-for-scripts';
import { CoreCourseModuleContent, CoreCourseModuleData } from '../providers/records';

const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED, OUTDATED } = CoreConstants;
const url = 'https://x/mod/resource/view.php?id=7';
const module: CoreCourseModuleData = { id: 7, name: 'A file', instance: 1, modname: 'resource', url };
const online = 'https://x/webservice/pluginfile.php/1/file.pdf';
const file: CoreWSExternalFile = { filename: 'file.pdf', fileurl: online, filesize: 10 };

describe('Opening the main file of a module', () => {
    let filepool: CoreFilepoolFiles;
    let fileLists: CoreFilepoolLists;
    let packages: CoreFilepoolPackages;
    let site: Partial<CoreSite>;
    let opened: string[];
    let isOnline: boolean;
    let isWifi: boolean;
    let status: CorePackageStatus;
    let isStored: boolean;
    let isLarge: boolean;
    let downloads: number;

    const open = (files: CoreWSExternalFile[] = [file]) =>
        TestBed.inject(CoreCourseHelperProvider).downloadModuleAndOpenFile(module, 2, 'resource', 7, files, 'a');

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        [opened, isOnline, isWifi, isStored, isLarge, downloads] = [[], true, false, false, false, 0];
        site = {
            checkAndFixPluginfileURL: async (url) => `${url}?token=secret`,
            openInBrowserWithAutoLoginIfSameSite: async (url) => void opened.push(`browser ${url}`),
            getStoredConfig: (() => undefined) as CoreSite['getStoredConfig'],
            outlasts: async () => false,
        };
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getSite').mockResolvedValue(site as CoreSite);
        const app = TestBed.inject(CoreAppProvider);
        vi.spyOn(app, 'isOnline').mockImplementation(() => isOnline);
        vi.spyOn(app, 'isWifi').mockImplementation(() => isWifi);
        vi.spyOn(app, 'isDesktop').mockReturnValue(false);
        const utils = TestBed.inject(CoreUtilsProvider);
        vi.spyOn(utils, 'openFile').mockImplementation(async (path) => void opened.push(path));
        vi.spyOn(utils, 'openOnlineFile').mockImplementation(async (url) => void opened.push(url));
        filepool = TestBed.inject(CoreFilepoolFiles);
        fileLists = TestBed.inject(CoreFilepoolLists);
        packages = TestBed.inject(CoreFilepoolPackages);
        vi.spyOn(packages, 'getPackageStatus').mockImplementation(async () => status);
        vi.spyOn(packages, 'storePackageStatus').mockResolvedValue();
        vi.spyOn(filepool, 'shouldDownloadBeforeOpen').mockImplementation(() => (isLarge ? Promise.resolve() : Promise.reject()));
        vi.spyOn(filepool, 'getInternalUrlByUrl').mockImplementation(async () => (isStored ? 'file:///a.pdf' : Promise.reject()));
        vi.spyOn(filepool, 'findCopy').mockImplementation(async () =>
            isStored ? { url: 'file:///a.pdf', storedAt: 1, isOld: false } : undefined,
        );
        vi.spyOn(fileLists, 'downloadOrPrefetchFiles').mockImplementation(async () => {
            downloads++;
            isStored = true;
        });
        vi.spyOn(filepool, 'downloadLater').mockImplementation(() => void downloads++);
        vi.spyOn(filepool, 'getFileStateByUrl').mockImplementation(async () => (isStored ? DOWNLOADED : NOT_DOWNLOADED));
    });

    afterEach(() => vi.restoreAllMocks());

    const embedded = `${online}?token=secret#brelvomobile-embedded`;
    it.each([
        ['shows what is stored', { status: DOWNLOADED, isStored: true }, 'file:///a.pdf', 0],
        ['shows it online while it is being downloaded', { status: DOWNLOADING }, embedded, 0],
        ['downloads what cannot be shown online', { status: NOT_DOWNLOADED, isLarge: true }, 'file:///a.pdf', 1],
        ['has a film come later on Wi-Fi', { status: NOT_DOWNLOADED, isWifi: true }, embedded, 1],
        ['plays a film that has come since', { status: NOT_DOWNLOADED, isStored: true }, 'file:///a.pdf', 0],
        ['downloads nothing else on a limited network', { status: OUTDATED }, embedded, 0],
        ['downloads what somebody deleted', { status: DOWNLOADED, isLarge: true }, 'file:///a.pdf', 1],
    ])('%s', async (_name, state, expected, expectedDownloads) => {
        [status, isStored, isLarge, isWifi] = [
            state.status as CorePackageStatus,
            'isStored' in state,
            'isLarge' in state,
            'isWifi' in state,
        ];
        await open();

        expect(opened).toEqual([expected]);
        expect(downloads).toBe(expectedDownloads);
        expect(vi.mocked(packages.storePackageStatus).mock.calls.length).toBe(
            status === DOWNLOADED && !('isStored' in state) ? 1 : 0,
        );
    });

    it('gets what the site has changed since, and opens the copy if that does not come', async () => {
        [status, isStored, isLarge] = [DOWNLOADED, true, true];
        vi.spyOn(TestBed.inject(CoreCourseModulePrefetchDelegate), 'getModuleStatus').mockResolvedValue(OUTDATED);
        await open();
        expect([opened, downloads]).toEqual([['file:///a.pdf'], 1]);
        vi.mocked(fileLists.downloadOrPrefetchFiles).mockRejectedValue(new Error('No connection'));
        await open();
        expect(opened).toEqual(['file:///a.pdf', 'file:///a.pdf']);
    });

    it('plays the older copy of a film whose site falls silent', async () => {
        [status, isStored] = [DOWNLOADED, true];
        vi.spyOn(TestBed.inject(CoreCourseModulePrefetchDelegate), 'getModuleStatus').mockResolvedValue(OUTDATED);
        vi.spyOn(TestBed.inject(CoreCourseProvider), 'loadModuleContents').mockReturnValue(new Promise(() => undefined));
        Object.assign(site, { outlasts: async () => true, isSilent: () => true });
        await open();
        expect(opened).toEqual(['file:///a.pdf']);
    });

    it('says that there is no connection, or no file', async () => {
        [status, isOnline] = [NOT_DOWNLOADED, false];
        await expect(open()).rejects.toThrow('core.networkerrormsg');
        // The activity was downloaded without what was gone from the site.
        status = DOWNLOADED;
        await expect(open()).rejects.toThrow('core.filenotfound');
        module.contents = [];
        vi.spyOn(TestBed.inject(CoreCourseProvider), 'loadModuleContents').mockResolvedValue();
        await expect(open([])).rejects.toMatchObject({ message: 'core.filenotfound' });
        expect([opened, downloads]).toEqual([[], 0]);
    });

    it.each([
        ['was all that the activity had', ['before.pdf'], ['file:///before.pdf']],
        ['stood among others', ['before.pdf', 'notes.pdf'], []],
    ])('opens offline what had another name before only if it %s', async (_case, names, expected) => {
        const area = 'https://x/webservice/pluginfile.php/1/mod_resource/content/2/';
        isOnline = false;
        vi.spyOn(TestBed.inject(CoreFilepoolStore), 'getFilesByComponent').mockResolvedValue(
            names.map((name) => ({ url: area + name, path: name, extension: 'pdf' }) as CoreFilepoolFileEntry),
        );
        vi.mocked(filepool.findCopy).mockImplementation(async ({ url }) =>
            url.endsWith('before.pdf') ? { url: 'file:///before.pdf', storedAt: 1, isOld: true } : undefined,
        );
        module.contents = [{ ...file, type: 'file', fileurl: `${area}now.pdf` } as CoreCourseModuleContent];
        await open(module.contents).catch(() => undefined);
        expect(opened).toEqual(expected);
    });

    it('opens a document of an online service in the browser, from the page of the activity', async () => {
        const document = {
            ...file,
            fileurl: `${online}?forcedownload=1&offline=1`,
            isexternalfile: true,
            repositorytype: 'onedrive',
            mimetype: 'text/plain',
        };
        await open([document]);
        expect(opened).toEqual([`browser ${url}`]);

        [isOnline, isStored] = [false, false];
        await expect(open([document])).rejects.toThrow('core.networkerrormsg');
        isStored = true;
        await open([document]);
        expect(opened[1]).toBe('file:///a.pdf');
    });
});
