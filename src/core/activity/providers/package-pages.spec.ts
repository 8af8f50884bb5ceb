import { TestBed } from '@angular/core/testing';

import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreSitesProvider } from '@providers/sites';

import { CoreCoursePackagePages } from './package-pages';
import { CoreCourseModuleData } from '@core/course/providers/records';

const base = 'https://school.example/webservice/pluginfile.php/9/mod_imscp/content/1';
const module = {
    url: 'https://school.example/mod/imscp/view.php?id=9',
    contents: [{ type: 'file', filepath: '/sub/', filename: 'a b.html', fileurl: `${base}/sub/a%20b.html?forcedownload=1` }],
} as CoreCourseModuleData;

describe('Pages of packages', () => {
    const stored = new Set<string>();
    const fix = vi.fn(async (url: string) => url.replace('webservice/pluginfile.php', 'tokenpluginfile.php/key'));
    const isOnline = vi.fn(() => true);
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
                { provide: CoreFilepoolProvider, useValue: { getPackageDirPathByUrl: async () => 'pool/package' } },
                { provide: CoreSitesProvider, useValue: { getSite: async () => ({ checkAndFixPluginfileURL: fix }) } },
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
            'https://school.example/tokenpluginfile.php/key/9/mod_imscp/content/1/sub/a%20b.html?#part',
        );
        await expect(getAddress('other.html')).rejects.toThrow();
        fix.mockResolvedValueOnce(`${base}/sub/a%20b.html?token=secret`);
        await expect(getAddress('sub/a b.html')).rejects.toThrow();
        isOnline.mockReturnValueOnce(false).mockReturnValueOnce(false);
        await expect(getAddress('sub/a b.html')).rejects.toThrow();
    });
});
