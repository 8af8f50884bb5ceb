import { ChangeDetectionStrategy, Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { DeviceLocalStorage } from '@device/local-storage';
import { CoreAppProvider } from '@providers/app';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { readFlag } from '@singletons/flag';

/** Notes that the user wants to hear no more of it where nobody asked. */
const CLOSED = 'quenlark-notices-offered';

/** Says that the installed app tells nothing of what is new, as long as the user does not let it. Others never do. */
@Component({
    selector: 'core-notices-permission',
    template: `
        @switch (permission()) {
            @case ('denied') {
                <p class="core-quiet">{{ 'core.newsblocked' | translate }}</p>
            }
            @case ('default') {
                <p class="core-quiet">{{ 'core.newsnotallowed' | translate }}</p>
                <ion-button fill="outline" (click)="notifications.requestPermission()">{{
                    'core.allownotifications' | translate
                }}</ion-button>
                @if (offer()) {
                    <ion-button fill="clear" (click)="close()">{{ 'core.close' | translate }}</ion-button>
                }
            }
        }
    `,
    styles: `
        :host {
            display: block;
        }

        /* Rows of lists reach from edge to edge. */
        :host(.core-notices-offer) {
            padding: 0 var(--core-space-4) var(--core-space-2);
        }
    `,
    host: { '[class.core-notices-offer]': 'offer() && !!permission()' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonButton, TranslatePipe],
})
export class CoreNoticesPermissionComponent {
    /** Whether it stands where nobody looks for it, and goes for good when it is closed. */
    readonly offer = input(false, { transform: readFlag });

    protected readonly notifications = inject(CoreLocalNotificationsProvider);
    private readonly localStorage = inject(DeviceLocalStorage);
    private readonly isInstalled = inject(CoreAppProvider).isDesktop();
    private readonly isClosed = signal(!!this.localStorage.get(CLOSED));
    protected readonly permission = computed(() => {
        const permission = this.isInstalled && this.notifications.isAvailable() ? this.notifications.permission() : undefined;

        return this.offer() && (this.isClosed() || permission === 'denied') ? undefined : permission;
    });

    protected close(): void {
        this.isClosed.set(true);
        this.localStorage.set(CLOSED, 'true');
    }
}
