import { TestBed } from '@angular/core/testing';

import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreSitesProvider } from '@providers/sites';

import { CoreCoursePackageFrame, CoreCoursePackagePages } from './package-pages';
import { CoreCourseModuleData } from '@core/course/providers/records';

const base = 'https://school.example/webservice/pluginfile.php/9/mod_imscp/content/1';
const module = {
    url: 'https://school.example/mod/imscp/view.php?id=9',
    contents: [{ type: 'file', filepath: '/sub/', filename: 'a b.html', fileurl: `${base}/sub/a%20b.html?forcedownload=1` }],
} as CoreCourseModuleData;

describe('Pages of packages', () => {
    const stored = new Set<string>();
    const site = {
        checkTokenPluginFile: vi.fn(async () => true),
        fixPluginfileURL: (url: string) => url.replace('webservice/pluginfile.php', 'tokenpluginfile.php/key'),
    };
    const isOnline = vi.fn(() => true);
    const getPackageData = vi.fn();
    const getAddress = (path: string) => TestBed.inject(CoreCoursePackagePages).getAddress(module, path, 'account');

    beforeEach(() => {
        stored.clear();
        const getFile = async (path: string) => {
            if (!stored.has(path)) {
                throw new Error('Not there');
            }

            return { toURL: () => `/files/${encodeURI(path)}` };
        };
        TestBed.configureTestingModule({
            providers: [
                { provide: CoreAppProvider, useValue: { isOnline } },
                { provide: CoreFileProvider, useValue: { getFile } },
                { provide: CoreFilepoolFiles, useValue: { getPackageDirPathByUrl: async () => 'pool/package' } },
                { provide: CoreFilepoolPackages, useValue: { getPackageData } },
                { provide: CoreSitesProvider, useValue: { getSite: async () => site } },
            ],
        });
    });

    it('are found on the device, however a table of contents writes their paths', async () => {
        stored.add('pool/package/sub/a b.html').add('pool/package/C#.html');
        expect(await getAddress('/sub/a b.html')).toBe('/files/pool/package/sub/a%20b.html');
        expect(await getAddress('sub/a%20b.html?x=1#part')).toBe('/files/pool/package/sub/a%20b.html?x=1#part');
        expect(await getAddress('C#.html')).toContain('C#.html');
    });

    it('are shown by the site as long as they are missing, without a word of the account', async () => {
        expect(await getAddress('sub/a b.html#part')).toBe(
            'https://school.example/tokenpluginfile.php/key/9/mod_imscp/content/1/sub/a%20b.html#part',
        );
        await expect(getAddress('other.html')).rejects.toThrow();
        site.checkTokenPluginFile.mockResolvedValueOnce(false);
        await expect(getAddress('sub/a b.html')).rejects.toThrow();
        isOnline.mockReturnValueOnce(false).mockReturnValueOnce(false);
        await expect(getAddress('sub/a b.html')).rejects.toThrow();
    });

    it('stay as they are in their frame until there is a newer copy, or the user wants them anew', async () => {
        const frame = new CoreCoursePackageFrame();
        frame.show('/a.html', 1, false);
        for (const [copyTime, mustReload, isReloaded] of [
            [1, false, false],
            [2, false, true],
            [2, false, false],
            [2, true, true],
        ] as const) {
            frame.show('/a.html', copyTime, mustReload);
            expect(frame.src()).toBe(isReloaded ? '' : '/a.html');
            await vi.waitUntil(() => frame.src() === '/a.html');
        }
    });

    it('are of the old copy while a new one is on its way', async () => {
        const times = { downloadTime: 2, previousDownloadTime: 1 };
        getPackageData
            .mockResolvedValueOnce({ ...times, status: 'downloading' })
            .mockResolvedValueOnce({ ...times, status: 'downloaded' });
        const getCopyTime = () => TestBed.inject(CoreCoursePackagePages).getCopyTime('imscp', 9, 'account');
        expect([await getCopyTime(), await getCopyTime()]).toEqual([1, 2]);
    });
});
