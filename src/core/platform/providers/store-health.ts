import { Service, signal } from '@angular/core';

/** Where it is noted that the user knows how to put the app on the home screen. */
export const HOME_SCREEN_TOLD = 'quenlark-home-screen-told';

/** What people must know about the stored data, besides which tab has them. */
@Service()
export class CoreStoreHealth {
    /** Whether anything stays on the device once the page is closed. */
    readonly isKept = signal(true);

    /** Whether the browser may remove it after a while, which only a place on the home screen prevents. */
    readonly needsHomeScreen = signal(false);

    /** Whether the device has no space for downloads. What people write has some of its own, as long as that lasts. */
    readonly isFull = signal(false);

    /** Set when a database was damaged and has been replaced by what could be read of it, until the user has been told. */
    readonly rescue = signal<{ needsRestart: boolean } | undefined>(undefined);
}
