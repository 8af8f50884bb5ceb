export interface CorePictureSize {
    width: number;
    height: number;
}

/** What browsers take for the room of a drawing that names no size, only a shape. */
const ROOM = { width: 300, height: 150 };

/**
 * The size that a picture has by itself, however large it is drawn. Asking the picture (`naturalWidth`) is not enough: for a drawing
 * (SVG), the engine of iPhones answers with the width at which it is drawn. All engines lay it out alike.
 *
 * @param image One that is loaded.
 */
export async function getPictureSize(image: HTMLImageElement): Promise<CorePictureSize> {
    const { naturalWidth: width, naturalHeight: height } = image;
    const drawn = image.getBoundingClientRect().width;
    if (!width || (drawn && Math.abs(width - drawn) > 1)) {
        return { width, height };
    }
    const frame = document.createElement('div');
    const copy = new Image();
    frame.setAttribute('aria-hidden', 'true');
    frame.style.cssText = 'position: fixed; top: 0; left: 0; visibility: hidden; pointer-events: none; contain: layout';
    // Nor does it take over that the frame is hidden.
    copy.style.cssText =
        'all: initial; visibility: hidden; display: block; width: auto; height: auto; min-width: 0; min-height: 0; max-width: none; max-height: none';
    frame.append(copy);
    document.body.append(frame);
    try {
        await new Promise((resolve, reject) => {
            copy.onload = resolve;
            copy.onerror = reject;
            copy.src = image.currentSrc || image.src;
        });
        const lay = (room: number) => {
            frame.style.width = `${room}px`;

            return copy.getBoundingClientRect();
        };
        const [laid, other] = [lay(1000), lay(900)];
        if (laid.width === other.width) {
            return { width: Math.round(laid.width), height: Math.round(laid.height) };
        }
        // It has only a shape, and fills whatever room there is.
        const scale = Math.min(ROOM.width / laid.width, ROOM.height / laid.height);

        return { width: Math.round(laid.width * scale), height: Math.round(laid.height * scale) };
    } catch {
        return { width, height };
    } finally {
        frame.remove();
    }
}
