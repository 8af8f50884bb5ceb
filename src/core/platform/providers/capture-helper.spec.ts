import { TestBed } from '@angular/core/testing';

import { CoreModals } from '@navigation/modals';
import { provideTesting } from '@testing/providers';

import { CoreCaptureType, CorePlatformCaptureHelperProvider } from './capture-helper';

describe('CorePlatformCaptureHelperProvider', () => {
    const open = vi.fn();
    let helper: CorePlatformCaptureHelperProvider;

    beforeEach(() => {
        open.mockReset().mockResolvedValue([]);
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: CoreModals, useValue: { open } }] });
        helper = TestBed.inject(CorePlatformCaptureHelperProvider);
    });

    afterEach(() => vi.unstubAllGlobals());

    const record = (...types: string[]) =>
        vi.stubGlobal('MediaRecorder', { isTypeSupported: (type: string) => types.includes(type) });

    it.each([
        [['audio/ogg'], 'audio', { mimetypes: ['audio/mpeg', 'audio/ogg'] }, { mimetype: 'audio/ogg', extension: 'ogg' }],
        [['audio/webm', 'video/webm'], 'audio', { mimetypes: ['video/webm'] }, { mimetype: 'audio/webm', extension: 'weba' }],
        [['video/webm;codecs=vp8'], 'video', { duration: 5 }, { extension: 'webm', maxTime: 5000 }],
        // Firefox claims to know the first, and then refuses films with sound.
        [['video/webm;codecs=vp8', 'video/webm;codecs=vp8,opus'], 'video', undefined, { mimetype: 'video/webm;codecs=vp8,opus' }],
        // All that some browsers know.
        [['video/mp4'], 'video', undefined, { mimetype: 'video/mp4', extension: 'mp4' }],
        [[], 'image', { quality: 50, encodingType: 1 }, { mimetype: 'image/png', extension: 'png', quality: 0.5 }],
        [[], 'image', { quality: 120, cameraDirection: 1 }, { mimetype: 'image/jpeg', facingMode: 'user' }],
        [[], 'image', { destinationType: 0 }, { returnDataUrl: true }],
    ])('where %j can be recorded, captures %s with %j as %j', async (supported, type, options, expected) => {
        record(...supported);
        await helper.captureMedia(type as 'audio', options as object);

        const [, params] = open.mock.calls[0] as [string, { type: CoreCaptureType; quality?: number }];
        expect(params).toMatchObject({ type, ...expected });
        expect(params.quality ?? 1).toBeLessThanOrEqual(1);
    });

    it('fails as devices do: with a cancellation when its page is closed, and for albums, which browsers lack', async () => {
        open.mockResolvedValue(undefined);
        await expect(helper.captureMedia('captureimage')).rejects.toMatchObject({ code: 3 });
        open.mockResolvedValue({ code: -1, message: 'No camera' });
        await expect(helper.captureMedia('image')).rejects.toMatchObject({ message: 'No camera' });
        open.mockClear();
        await expect(helper.captureMedia('image', { sourceType: 0 })).rejects.toContain('not supported');
        expect(open).not.toHaveBeenCalled();
    });
});
