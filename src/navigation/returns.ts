import { inject, Service } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { merge } from 'rxjs';

import { DeviceNetwork } from '@device/network';
import { CoreAppProvider } from '@providers/app';
import type { CoreSiteReader } from '@providers/site/reader';
import { CoreSitesProvider } from '@providers/sites';

/** A screen that shows what a site has told. */
export interface CoreReturnScreen {
    readonly reader: CoreSiteReader;
    isOnScreen(): boolean;
    /** Reads anew what it shows, below the eyes of whoever reads. Never fails. */
    renew(): Promise<void>;
}

/** What people do once they are back at a screen that was in sight all the time. */
const SIGNS_OF_LIFE = ['pointermove', 'pointerdown', 'keydown', 'wheel'];

/**
 * Has the screens that people come back to read anew what has grown old: after a pause, in another tab of the app, or once there is a
 * connection again. The screens show what they have meanwhile. No screen does so more often than the shortest-lived answers of the site
 * are asked for anyway, and none that nobody looks at.
 */
@Service()
export class CoreReturns {
    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    /** When each was made, or read anew last, in milliseconds; 0 if that was never, and without a connection. */
    private readonly screens = new Map<CoreReturnScreen, number>();
    private lastSign = Date.now();

    constructor() {
        merge(inject(Platform).resume, inject(DeviceNetwork).onConnect()).subscribe(() => void this.look());
        document.addEventListener('ionViewDidEnter', () => void this.look(), true);
        for (const name of SIGNS_OF_LIFE) {
            document.addEventListener(name, () => this.noteSign(), { capture: true, passive: true });
        }
    }

    /** Gives the operation that ends it. */
    add(screen: CoreReturnScreen): () => void {
        // What is shown without a connection may be of any age.
        this.screens.set(screen, this.app.isOnline() ? Date.now() : 0);

        return () => this.screens.delete(screen);
    }

    /**
     * For a screen that was opened a moment ago. What is stored may serve for hours, in which others have gone on. So it is shown, and
     * then what has grown old is asked for anew. What some functions say has as soon as the screen was made.
     */
    async renewOld(screen: CoreReturnScreen, rulings: readonly string[] = []): Promise<void> {
        const site = this.sites.getCurrentSite();
        if (!site || !this.app.isOnline()) {
            return;
        }
        const { reader } = screen;
        const madeAt = this.screens.get(screen) ?? 0;
        reader.want(rulings, madeAt);
        const hasOld = await Promise.all([
            site.invalidateOlder(reader.getAsked(), this.getLifetime()),
            site.responseCache?.hasOlder(reader.getAsked(rulings), madeAt),
        ]).catch(() => []);
        if (hasOld.some(Boolean)) {
            await screen.renew();
        }
    }

    private noteSign(): void {
        const now = Date.now();
        if (now - this.lastSign > this.getLifetime()) {
            void this.look();
        }
        this.lastSign = now;
    }

    private async look(): Promise<void> {
        const site = this.sites.getCurrentSite();
        if (!site || document.hidden || !this.app.isOnline()) {
            return;
        }
        const now = Date.now();
        const lifetime = this.getLifetime();
        const old = [...this.screens].filter(([screen, time]) => Math.abs(now - time) > lifetime && screen.isOnScreen());
        if (!old.length) {
            return;
        }
        old.forEach(([screen]) => this.screens.set(screen, now));
        old.forEach(([{ reader }]) => reader.forgetAnswers());
        const cacheIds = new Set(old.flatMap(([{ reader }]) => reader.getAsked()));
        await site.invalidateOlder([...cacheIds], lifetime).catch(() => undefined);
        old.forEach(([screen]) => this.screens.has(screen) && screen.renew());
    }

    private getLifetime(): number {
        return this.sites.getCurrentSite()?.getExpirationDelay() ?? Infinity;
    }
}
