import { DEFAULT_PICTURE, replacePicture } from './default-picture';

describe('replacePicture', () => {
    afterEach(() => void vi.restoreAllMocks());

    it('shows a picture of the app, and tries what was missed without a network again with one', () => {
        const isOnline = vi.spyOn(navigator, 'onLine', 'get');
        const fail = (image: HTMLImageElement, src: string) => {
            image.src = src;
            replacePicture({ target: image } as unknown as Event);
        };
        const [refused, missed, gone] = [new Image(), new Image(), new Image()];
        document.body.append(refused, missed);
        const listen = vi.spyOn(window, 'addEventListener');
        isOnline.mockReturnValue(true);
        fail(refused, 'https://school.example/ann.png');
        isOnline.mockReturnValue(false);
        fail(missed, 'https://school.example/ann.png');
        // The row shows somebody else now.
        fail(missed, 'https://school.example/bob.png');
        fail(gone, 'https://school.example/cleo.png');
        expect(new Set(listen.mock.calls.map(([, listener]) => listener)).size).toBe(1);
        expect([refused, missed, gone].every((image) => image.src.endsWith(DEFAULT_PICTURE))).toBe(true);

        window.dispatchEvent(new Event('online'));
        expect(missed.src).toBe('https://school.example/bob.png');
        expect(refused.src).toContain(DEFAULT_PICTURE);
        // Its page was left.
        expect(gone.src).toContain(DEFAULT_PICTURE);
        refused.remove();
        missed.remove();
    });
});
