import { TestBed } from '@angular/core/testing';

import { DeviceCamera } from '@device/camera';
import { DeviceFileChooser } from '@device/file-chooser';
import { FileEntry } from '@device/files';
import { DeviceMediaCapture } from '@device/media-capture';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreFileUploaderModule } from '../fileuploader.module';
import texts from '../lang/en.json';
import { CoreFileUploaderDelegate } from './delegate';
import { CoreFileUploaderProvider } from './fileuploader';
import { CoreFileUploaderHelperProvider } from './fileuploader-helper';

const MB = 2 ** 20;

interface UploadCase {
    size: number;
    online?: boolean;
    limited?: boolean;
    always?: boolean;
    allowOffline?: boolean;
    threshold?: number;
}

describe('CoreFileUploaderHelperProvider', () => {
    const camera = { getPicture: vi.fn() };
    const recorder = { captureAudio: vi.fn(), captureVideo: vi.fn() };
    const chooser = { getFile: vi.fn() };
    const site = { uploadFile: vi.fn(), getInfo: () => ({ usermaxuploadfilesize: 10 }) };
    let helper: CoreFileUploaderHelperProvider;
    let files: CoreFileProvider;
    let app: CoreAppProvider;
    let overlays: TestOverlays;

    beforeEach(async () => {
        vi.resetAllMocks();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({
            imports: [CoreFileUploaderModule],
            providers: [
                provideTesting(),
                { provide: DeviceCamera, useValue: camera },
                { provide: DeviceMediaCapture, useValue: recorder },
                { provide: DeviceFileChooser, useValue: chooser },
            ],
        });
        useTexts(Object.fromEntries(Object.entries(texts).map(([key, text]) => [`core.fileuploader.${key}`, text])));
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue(site as never);
        vi.spyOn(sites, 'getSite').mockResolvedValue(site as never);
        app = TestBed.inject(CoreAppProvider);
        vi.spyOn(app, 'canGetUserMedia').mockReturnValue(true);
        files = TestBed.inject(CoreFileProvider);
        overlays = TestBed.inject(TestOverlays);
        helper = TestBed.inject(CoreFileUploaderHelperProvider);
        await TestBed.inject(CoreFileUploaderDelegate).updateHandlers();
    });

    afterEach(() => vi.restoreAllMocks());

    const openSheet = async () => {
        await vi.waitUntil(() => overlays.sheets.at(-1)?.isOpen);

        return overlays.sheets.at(-1)!;
    };
    const sources = async (mimetypes?: string[]) => {
        const choice = helper.selectFile(-1, true, undefined, mimetypes).catch(() => undefined);
        const sheet = await openSheet();
        const names = sheet.options.buttons!.map((button) => (button as { text: string }).text);
        await sheet.press('Cancel');
        await choice;

        return names;
    };

    it('offers the sources that can give what a form takes', async () => {
        const [file, photo, sound, video] = [texts.file, texts.camera, texts.audio, texts.video];
        vi.stubGlobal('MediaRecorder', { isTypeSupported: (type: string) => type === 'audio/webm' });
        await TestBed.inject(CoreFileUploaderDelegate).updateHandlers();

        expect(await sources()).toEqual(['Cancel', file, photo, sound, video]);
        expect(await sources(['image/png', 'application/pdf'])).toEqual(['Cancel', file, photo]);
        expect(await sources(['audio/webm', 'video/mp4'])).toEqual(['Cancel', file, sound]);
        expect(await sources([])).toEqual(['Cancel']);

        vi.spyOn(app, 'isMobile').mockReturnValue(true);
        vi.spyOn(app, 'isIOS').mockReturnValue(true);
        await TestBed.inject(CoreFileUploaderDelegate).updateHandlers();
        expect(await sources()).toEqual(['Cancel', texts.photoalbums, photo, sound, video, file]);
        expect(await sources(['audio/mpeg'])).toEqual(['Cancel', file]);
        vi.unstubAllGlobals();
    });

    it('stays open after a failure, for another try, and until a copy is where it belongs', async () => {
        const taking = Promise.withResolvers<void>();
        const take = vi.fn(() => taking.promise);
        const choice = helper.selectFile(0, true, undefined, undefined, take);
        const sheet = await openSheet();
        const choose = async (file: File) => {
            chooser.getFile.mockResolvedValueOnce(file);
            void sheet.press(texts.file);
        };

        await choose(new File(['much too long'], 'long.txt'));
        const refusal = await overlays.nextAlert();
        expect(refusal.options.message).toBe('The file long.txt is too large. The most you can upload is 10 bytes.');
        await refusal.press('OK');
        expect(sheet.isOpen).toBe(true);

        await choose(new File(['short'], 'short.txt'));
        // A form that can be reached without the file may be saved without it.
        await vi.waitUntil(() => take.mock.calls.length);
        expect(sheet.isOpen).toBe(true);
        taking.resolve();
        const entry = await choice;
        expect(await (await entry.file()).text()).toBe('short');
        expect(entry.fullPath).toBe('/tmp/short.txt');
        await vi.waitUntil(() => !sheet.isOpen);
    });

    it('ends with a cancellation when the user goes back, and says nothing of one inside a source', async () => {
        const choice = helper.selectFile(-1, true);
        const sheet = await openSheet();
        camera.getPicture.mockRejectedValue({ code: DeviceMediaCapture.CAPTURE_NO_MEDIA_FILES });
        await sheet.press(texts.camera);
        await vi.waitUntil(() => camera.getPicture.mock.calls.length);
        void sheet.dismiss(undefined, 'backdrop');

        await expect(choice).rejects.toMatchObject({ coreCanceled: true });
        expect(overlays.alerts).toEqual([]);
    });

    it.each([
        [{ size: 0, online: false }, undefined],
        [{ size: 1, online: false }, 'You have to be online to upload files.'],
        [{ size: 1, online: false, allowOffline: true }, undefined],
        [{ size: -1 }, texts.confirmuploadunknownsize],
        [{ size: 100 * MB }, 'You are about to upload 100 MB. Do you want to go on?'],
        [{ size: 100 * MB - 1 }, undefined],
        [{ size: 10 * MB, limited: true }, 'You are about to upload 10 MB. Do you want to go on?'],
        [{ size: 1, always: true }, 'Are you sure?'],
        [{ size: 1, threshold: 0 }, 'You are about to upload 1 bytes. Do you want to go on?'],
    ] as [UploadCase, string | undefined][])('asks before the upload %j: %s', async (upload, question) => {
        const { size, online = true, limited = false, always, allowOffline, threshold } = upload;
        vi.spyOn(app, 'isOnline').mockReturnValue(online);
        vi.spyOn(app, 'isNetworkAccessLimited').mockReturnValue(limited);

        const answer = helper.confirmUploadFile(size, always, allowOffline, threshold);
        if (!question) {
            await answer;
        } else if (!online) {
            await expect(answer).rejects.toBe(question);
        } else {
            const alert = await overlays.nextAlert();
            expect(alert.options.message).toBe(question);
            await alert.press('OK');
            await answer;
        }
    });

    it('says that an upload failed, tries again as often as asked, and then removes what it made', async () => {
        chooser.getFile.mockResolvedValue(new File(['film'], 'film.webm'));
        const choice = helper.selectAndUploadFile();
        void (await openSheet()).press(texts.file);
        site.uploadFile.mockRejectedValueOnce('The site did not answer.').mockResolvedValueOnce({ itemid: 7 });

        const alert = await overlays.nextAlert();
        expect(alert.options.message).toBe('The site did not answer.');
        expect(await files.getDirectoryContents('tmp')).toHaveLength(1);
        await alert.press('Try again');

        expect(await choice).toEqual({ itemid: 7 });
        await vi.waitFor(async () => expect(await files.getDirectoryContents('tmp')).toEqual([]));
    });

    it('takes recordings of the wanted types, under a name of their own', async () => {
        const media = await files.writeFile('tmp/video_20210103050712.webm', 'film');
        recorder.captureVideo.mockResolvedValue([{ name: media.name, fullPath: media.toURL(), type: 'video/webm' }]);
        const uploader = TestBed.inject(CoreFileUploaderProvider);
        const captures: boolean[] = [];
        uploader.onVideoCapture.subscribe((isCapturing) => captures.push(isCapturing));

        const entry = (await helper.uploadAudioOrVideo(false, -1, false, ['video/webm'])) as FileEntry;
        expect(entry.fullPath).toBe('/tmp/video_20210103050712.webm');
        expect(captures).toEqual([true, false]);
        await expect(helper.uploadAudioOrVideo(false, -1, false, ['video/mp4'])).rejects.toContain('webm');

        recorder.captureVideo.mockRejectedValue({ code: -1, message: 'No camera.' });
        await expect(helper.uploadAudioOrVideo(false, -1, false)).rejects.toThrow('No camera.');
        recorder.captureVideo.mockRejectedValue({ code: 20 });
        await expect(helper.uploadAudioOrVideo(false, -1, false)).rejects.toThrow(texts.errornoapp);
    });
});
