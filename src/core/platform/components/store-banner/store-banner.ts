import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { DeviceLocalStorage } from '@device/local-storage';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { injectLazy } from '@singletons/lazy-service';

import { CoreStoreHealth, HOME_SCREEN_TOLD } from '../../providers/store-health';

/** Stands above all screens while nothing can be kept on the device, nothing more, or not for long. */
@Component({
    selector: 'core-store-banner',
    template: `
        @if (health.isFull()) {
            <p>{{ 'core.platform.devicefull' | translate }}</p>
            <button type="button" (click)="free()">{{ 'core.platform.freespace' | translate }}</button>
        } @else if (!health.isKept() && !isRead()) {
            <p>{{ 'core.platform.nothingkept' | translate }}</p>
            <button type="button" (click)="isRead.set(true)">{{ 'core.ok' | translate }}</button>
        } @else if (health.needsHomeScreen()) {
            <p>{{ 'core.platform.addtohomescreen' | translate }}</p>
            <button type="button" (click)="sendWaiting()">{{ 'core.settings.synchronizenow' | translate }}</button>
            <button type="button" (click)="noteTold()">{{ 'core.ok' | translate }}</button>
        }
    `,
    styleUrl: './store-banner.scss',
    host: { role: 'status' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [TranslatePipe],
})
export class CoreStoreBannerComponent {
    protected readonly health = inject(CoreStoreHealth);
    protected readonly isRead = signal(false);

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly localStorage = inject(DeviceLocalStorage);
    private readonly sites = inject(CoreSitesProvider);
    private readonly waitingWork = injectLazy(() => import('@providers/sync/waiting-work').then((m) => m.CoreWaitingWork));
    private readonly space = injectLazy(() => import('../../providers/device-space').then((m) => m.CoreDeviceSpace));

    /** An app on the home screen has a store of its own, where nothing of this one arrives. */
    protected async sendWaiting(): Promise<void> {
        const loading = this.domUtils.showModalLoading('core.sending', true);
        try {
            const waitingWork = await this.waitingWork();
            const siteIds = await this.sites.getLoggedInSitesIds();
            await Promise.all(siteIds.map((siteId) => waitingWork.execute(siteId, true)));
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.errorsync', true);
        } finally {
            loading.dismiss();
        }
    }

    protected noteTold(): void {
        this.health.needsHomeScreen.set(false);
        this.localStorage.set(HOME_SCREEN_TOLD, 'true');
    }

    protected async free(): Promise<void> {
        await (await this.space()).offerToFree();
    }
}
