import { inject, Service } from '@angular/core';
import { interval, merge } from 'rxjs';

import { CoreRouter } from '@core/mainmenu/providers/router';
import { DeviceAppWindow } from '@device/app-window';
import { hasBegunAnything } from '@navigation/has-begun';

/** How long nobody may have touched the app before it starts anew by itself, in milliseconds. */
const ABSENCE = 60 * 60_000;
const LOOK_INTERVAL = 60_000;

/**
 * Starts the next build in an app that stays open for days, when nobody is in the middle of something, and on the page that was open. It is
 * on the device already.
 */
@Service()
export class CoreNextBuild {
    private readonly appWindow = inject(DeviceAppWindow);
    private readonly router = inject(CoreRouter);
    private lastUse = 0;

    /** To be called when the next start will be of another build. */
    await(): void {
        if (this.lastUse) {
            return;
        }
        const note = (): void => void (this.lastUse = Date.now());
        note();
        for (const sign of ['pointerdown', 'keydown', 'wheel']) {
            window.addEventListener(sign, note, { capture: true, passive: true });
        }
        merge(interval(LOOK_INTERVAL), this.appWindow.focused).subscribe(async () => {
            if (!(await this.isInUse())) {
                this.router.keepPlace();
                this.appWindow.reload();
            }
        });
    }

    private async isInUse(): Promise<boolean> {
        return (
            Date.now() - this.lastUse < ABSENCE ||
            // What people do in a frame is not heard here, and forms of plug-ins keep nothing.
            !!document.querySelector(
                'ion-modal, ion-alert, ion-action-sheet, ion-popover, ion-loading, iframe, core-site-plugins-plugin-content',
            ) ||
            [...document.querySelectorAll<HTMLMediaElement>('video, audio')].some(({ paused }) => !paused) ||
            hasBegunAnything()
        );
    }
}
