/** Of people who have none of their own. */
export const DEFAULT_PICTURE = 'assets/img/user-avatar.png';

/** Puts a picture of the app in place of one that does not load. Without a network that one may be missing too. */
export function replacePicture({ target }: Event, address = DEFAULT_PICTURE): void {
    const image = target as HTMLImageElement;
    if (!image.src.endsWith(address)) {
        image.src = address;
    }
}
