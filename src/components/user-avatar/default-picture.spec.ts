import { DEFAULT_PICTURE, replacePicture } from './default-picture';

describe('replacePicture', () => {
    afterEach(() => void vi.restoreAllMocks());

    it('shows a picture of the app, and tries what was missed without a network again with one', () => {
        const isOnline = vi.spyOn(navigator, 'onLine', 'get');
        const fail = (image: HTMLImageElement, src: string) => {
            image.src = src;
            replacePicture({ target: image } as unknown as Event);
        };
        const [refused, missed] = [new Image(), new Image()];
        isOnline.mockReturnValue(true);
        fail(refused, 'https://school.example/ann.png');
        isOnline.mockReturnValue(false);
        fail(missed, 'https://school.example/ann.png');
        // The row shows somebody else now.
        fail(missed, 'https://school.example/bob.png');
        expect([refused, missed].every((image) => image.src.endsWith(DEFAULT_PICTURE))).toBe(true);

        window.dispatchEvent(new Event('online'));
        expect(missed.src).toBe('https://school.example/bob.png');
        expect(refused.src).toContain(DEFAULT_PICTURE);
    });
});
