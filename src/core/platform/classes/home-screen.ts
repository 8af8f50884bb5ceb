import { POOL_MARK } from './stored-path';

/**
 * Whether somebody opened the app from the Home Screen of an iPhone. It gets no window there that it could steer: each address has to
 * be opened by itself, within a tap.
 */
export const isOnHomeScreen = (navigator as { standalone?: boolean }).standalone === true;

let isInTap = false;

if (isOnHomeScreen) {
    window.addEventListener(
        'click',
        () => {
            isInTap = true;
            setTimeout(() => (isInTap = false));
        },
        true,
    );
}

/** Gives false outside of a tap: nobody would hear that nothing opens. */
export function openWithinTap(open: () => void): boolean {
    if (isInTap) {
        open();
    }

    return isInTap;
}

/** Lets people choose what a file opens with, or where it goes. Gives false when that needs a new tap. */
export async function shareFile(file: File, type = file.type): Promise<boolean> {
    try {
        await navigator.share({ files: [new File([file], file.name.replace(POOL_MARK, ''), { type })] });
    } catch (error) {
        const { name } = error as Error;
        if (name !== 'AbortError') {
            if (name === 'NotAllowedError') {
                return false;
            }
            throw error;
        }
    }

    return true;
}
