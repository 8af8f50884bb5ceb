import { TestBed } from '@angular/core/testing';

import { CoreUserProvider } from '@core/user/providers/user';
import type { FileEntry } from '@device/files';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CorePackagePlayer } from '@providers/package-player/package-player';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreH5PProvider } from './h5p';
import { CoreH5PPlayer } from './player';
import { CoreH5PPluginFileHandler } from './pluginfile-handler';
import { CoreH5PStorage } from './storage';

const url = 'https://school.example/site';
const checked = `${url}/webservice/pluginfile.php/1/core_h5p/export/quiz.h5p`;

describe('Packages of interactive content', () => {
    const save = vi.fn(async () => undefined);
    const getTrustedH5PFile = vi.fn(async () => ({ fileurl: checked }));
    const getInternalUrlByUrl = vi.fn().mockRejectedValue(new Error('Not there'));
    let handler: CoreH5PPluginFileHandler;

    beforeEach(() => {
        vi.clearAllMocks();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreH5PProvider, useValue: { getPlayer: async () => ({ save }), getTrustedH5PFile } },
                { provide: CoreH5PStorage, useValue: {} },
                { provide: CorePackagePlayer, useValue: {} },
                { provide: CoreUserProvider, useValue: {} },
                { provide: CoreFilepoolFiles, useValue: { getInternalUrlByUrl } },
                {
                    provide: CoreSitesProvider,
                    useValue: { getSite: async () => ({ getURL: () => url }) },
                },
            ],
        });
        handler = TestBed.inject(CoreH5PPluginFileHandler);
    });

    const own = `${url}/pluginfile.php/12/mod_forum/post/7/quiz.h5p`;

    it.each([
        [checked, true],
        [`${url}/tokenpluginfile.php/KEY/1/core_h5p/export/quiz.h5p?forcedownload=1`, true],
        [own, false],
        [`${own}?x=/pluginfile.php/1/core_h5p/export/quiz.h5p`, false],
        [`${own}#/pluginfile.php/1/core_h5p/export/quiz.h5p`, false],
        [`${url}/pluginfile.php/1/core_h5p/export/../../../12/mod_forum/post/7/quiz.h5p`, false],
        [`${url}/pluginfile.php/1/core_h5p/export/%2e%2E\\.\t./../12/mod_forum/post/7/quiz.h5p`, false],
        [`${url}/pluginfile.php/1/core_h5p/export/..%2F..%2F..%2F12/mod_forum/post/7/quiz.h5p`, false],
        [`${url}/pluginfile.php?+file=/12/mod_forum/post/7/quiz.h5p&file=/1/core_h5p/export/quiz.h5p`, false],
        [`${url}/pluginfile.php/1/core_h5p/export/quiz.zip?x&amp;file=/12/mod_forum/post/7/quiz.zip`, false],
        [`${own.replace('.h5p', '.zip')}`, false],
        [`${url}/pluginfile.php/12%5Cmod_forum%5Cpost%5C7/core_h5p/export/quiz.h5p`, false],
        [`https://school.example/pluginfile.php/1/core_h5p/export/quiz.h5p`, false],
        [`https://school.example%2Fsite@thief.example/site/pluginfile.php/1/core_h5p/export/quiz.h5p`, false],
        [`https://school.example:8443/site/pluginfile.php/1/core_h5p/export/quiz.h5p`, false],
    ])('are unpacked only where the site keeps what it has checked: %s', async (fileurl, isChecked) => {
        const file = await handler.getDownloadableFile({ fileurl }, 'site');
        expect(file.fileurl).toBe(isChecked ? fileurl : checked);
        expect(getTrustedH5PFile).toHaveBeenCalledTimes(isChecked ? 0 : 1);

        const unpacked = handler.treatDownloadedFile(fileurl, {} as FileEntry, 'site');
        await (isChecked ? unpacked : expect(unpacked).rejects.toThrow());
        expect(save).toHaveBeenCalledTimes(isChecked ? 1 : 0);

        await expect(TestBed.inject(CoreH5PPlayer).open(fileurl, {}, '', 'site')).rejects.toThrow('Not there');
        expect(getInternalUrlByUrl).toHaveBeenCalledWith('site', file.fileurl);
    });
});
