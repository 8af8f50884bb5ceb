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

    it.each([
        'submission_files/x/../7/a.html',
        'submission_files/%2e/7/a.html',
        'submission_files/x/%2E%2e\\7/./a.html',
        'submission_files//7/a.html',
        'submission_files/%37/a.html?/submission_files/',
        'submission_files/9/../7/a.html#/../../9/b.html',
    ])('keeps to that area, however its address is written: %s', async (path) => {
        const page = await open(`${site}/assignsubmission_file/${path}`);
        expect(await page!.find('b.html')).toBe(`${site}/assignsubmission_file/submission_files/7/b.html`);
    });

    it.each([`${site}/mod_page/intro/`, 'https://school.example/mod/game/pluginfile.php/5/mod_game/level/7/'])(
        'finds what lies beside it also in %s',
        async (area) => {
            const page = await open(`${area}a%20b.html`);
            expect(await page!.find('img/c.png')).toBe(`${area}img/c.png`);
        },
    );

    it.each([
        ['among what somebody keeps for themselves', 'user/private/a%20b.html'],
        ['among what somebody keeps for themselves, in a folder', 'user/private/2024/a%20b.html'],
        ['where no number tells whose it is', 'assignsubmission_file/submission_files/a.html'],
        ['where servers alone know the number', 'assignsubmission_file/submission_files/7x/a.html'],
        ['where nobody is sure what its address means', 'assignsubmission_file/submission_files/9%2F..%2F7/a.html'],
    ])('is alone %s', async (_where, path) => {
        expect(await open(`${site}/${path}`)).toBeUndefined();
    });
});
