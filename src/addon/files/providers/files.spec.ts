import { TestBed } from '@angular/core/testing';

import { CoreFileUploaderHelperProvider } from '@core/fileuploader/providers/fileuploader-helper';
import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { AddonFilesFolder, AddonFilesProvider } from './files';
import { AddonFilesHelperProvider } from './files-helper';

describe('the files of a user', () => {
    const site = {
        info: {} as Record<string, number | boolean>,
        wsAvailable: () => true,
        isFeatureDisabled: () => false,
        canUploadFiles: () => true,
        getId: () => 's1',
        getUserId: () => 2,
        invalidateWsCacheForKey: vi.fn(),
        getInfo: () => site.info,
        read: vi.fn(),
        write: vi.fn(),
    };

    beforeEach(() => {
        vi.resetAllMocks();
        TestBed.configureTestingModule({ providers: provideTesting() });
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue(site as never);
        vi.spyOn(sites, 'getSite').mockResolvedValue(site as never);
    });

    it.each([
        [{ component: 'user', filename: 'Shore', filepath: '/Shore/', contextid: 5 }, ['', '/Shore/', 5]],
        [{ filename: 'Course', contextid: 0 }, ['Course', '', null]],
    ])('lists a folder %j so that it can be opened', async (folder, expected) => {
        site.read.mockResolvedValue({
            files: [
                { isdir: true, ...folder },
                { isdir: false, filename: 'a.txt' },
            ],
        });
        const [{ link }, file] = await TestBed.inject(AddonFilesProvider).getFiles({} as AddonFilesFolder);

        expect([link!.filename, link!.filepath, link!.contextid]).toEqual(expected);
        expect(file.link).toBeUndefined();
    });

    it('lets everybody add files whom the site does not forbid it', () => {
        const files = TestBed.inject(AddonFilesProvider);
        const mayAdd = [{}, { usercanmanageownfiles: true }, { usercanmanageownfiles: false }].map((info) => {
            site.info = info as typeof site.info;

            return [files.canViewPrivateFiles(), files.canUploadFiles()];
        });
        expect(mayAdd).toEqual([
            [true, true],
            [true, true],
            [true, false],
        ]);
    });

    it.each([
        // The room that is left, never more than one upload may hold.
        [{ userquota: 1000, usermaxuploadfilesize: 5000 }, 400, 600],
        [{ userquota: 1000, usermaxuploadfilesize: 500 }, 400, 500],
        [{ usermaxuploadfilesize: 500 }, 400, 500],
        [{ userquota: 0, usermaxuploadfilesize: 500 }, 400, -1],
        [{ userquota: 1000, usermaxuploadfilesize: -1 }, 400, 600],
        [{ userquota: 1000, usermaxuploadfilesize: 500 }, 1001, undefined],
    ])('on a site with %j of which %s bytes are used, takes %s bytes more', async (info, used, limit) => {
        site.info = info;
        site.read.mockResolvedValue({ files: [{ filename: 'image.jpg', filepath: '/' }] });
        const file = await TestBed.inject(CoreFileProvider).writeFile('image.jpg', 'A second photo');
        const picker = TestBed.inject(CoreFileUploaderHelperProvider);
        const choose = vi.spyOn(picker, 'selectFile').mockImplementation(async (...options) => {
            await options[4]!(file);

            return file;
        });
        const send = vi.spyOn(picker, 'uploadFile').mockResolvedValue({ itemid: 7 } as never);
        const filesInfo = { filecount: 1, foldercount: 0, filesize: used, filesizewithoutreferences: used };
        const upload = TestBed.inject(AddonFilesHelperProvider).uploadPrivateFile(filesInfo);

        if (limit === undefined) {
            await expect(upload).rejects.toBeUndefined();
            expect(choose).not.toHaveBeenCalled();
            expect(TestBed.inject(TestOverlays).alerts).toHaveLength(1);
        } else {
            await upload;
            await vi.waitUntil(() => TestBed.inject(TestOverlays).toasts.length);
            expect(choose.mock.calls[0][0]).toBe(limit);
            // Another one of the same name would take the place of the first.
            expect(send.mock.calls[0][3].fileName).toBe('image(1).jpg');
            expect(site.write).toHaveBeenCalledWith('core_user_add_user_private_files', { draftid: 7 }, expect.anything());
        }
    });
});
