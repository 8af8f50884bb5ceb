import { TestBed } from '@angular/core/testing';

import { DeviceFiles } from '@device/files';
import { storedFilesBase } from '@device/stored-files';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { provideTesting } from '@testing/providers';

import { CoreSitePages } from './site-pages';

const site = 'https://school.example/webservice/pluginfile.php/5';

describe('A page that a site keeps with others', () => {
    const open = (url: string) => {
        const store = { findFile: async () => ({ url }), getFileLinks: async () => [] };
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreFilepoolStore, useValue: store },
                { provide: CoreFilepoolFiles, useValue: { obtain: async (request: { url: string }) => request } },
                { provide: DeviceFiles, useValue: { getFile: async (address: string) => ({ file: async () => address }) } },
            ],
        });

        return TestBed.inject(CoreSitePages).open(`${storedFilesBase()}sites/1/filepool/a%20b_${'0'.repeat(32)}.html#c`);
    };

    it('finds the files of its own area, and nothing else', async () => {
        const area = `${site}/assignsubmission_file/submission_files/7/`;
        const page = await open(`${area}week%201/a%20b.html?forcedownload=1`);

        expect(page!.start).toBe('week%201/a%20b.html#c');
        expect(await page!.find('week 1/a b.html')).toContain('/sites/1/filepool/');
        expect(await page!.find('img/c d?e.png')).toBe(`${area}img/c%20d%3Fe.png`);
        for (const path of ['../8/secret.txt', 'img/../../8/secret.txt', '/secret.txt', '.', '']) {
            expect(await page!.find(path)).toBeNull();
        }
    });

    it('is alone among what somebody keeps for themselves', async () => {
        expect(await open(`${site}/user/private/a%20b.html`)).toBeUndefined();
    });
});
