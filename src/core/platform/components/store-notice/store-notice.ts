import { ChangeDetectionStrategy, Component, computed, effect, ElementRef, inject, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreStoreAccess } from '../../providers/store-access';
import { CoreStoreHealth } from '../../providers/store-health';

/**
 * Covers the app while the stored data belong to another tab, and offers to take them over. So it does when they cannot be opened,
 * or were damaged.
 */
@Component({
    selector: 'core-store-notice',
    template: `
        <dialog #dialog class="core-store-notice" aria-labelledby="core-store-notice-title" (cancel)="$event.preventDefault()">
            @switch (notice()) {
                @case ('failed') {
                    <h1 id="core-store-notice-title">{{ 'core.platform.cannotopen' | translate }}</h1>
                    <p>{{ 'core.platform.cannotopendetail' | translate }}</p>
                    <ion-button (click)="reload()">{{ 'core.platform.tryagain' | translate }}</ion-button>
                }
                @case ('rescued') {
                    <h1 id="core-store-notice-title">{{ 'core.platform.damaged' | translate }}</h1>
                    <p>{{ 'core.platform.damageddetail' | translate }}</p>
                    <ion-button (click)="goOn()">{{ 'core.platform.continue' | translate }}</ion-button>
                }
                @case ('elsewhere') {
                    <h1 id="core-store-notice-title">{{ 'core.platform.openelsewhere' | translate }}</h1>
                    <p role="status">
                        {{
                            (access.state() === 'asleep' ? 'core.platform.cannotopendetail' : 'core.platform.openelsewheredetail')
                                | translate
                        }}
                    </p>
                    @if (access.state() === 'taking') {
                        <p role="status"><ion-spinner aria-hidden="true" /> {{ 'core.platform.takingover' | translate }}</p>
                    } @else {
                        <ion-button (click)="access.takeOver()">{{ 'core.platform.usehere' | translate }}</ion-button>
                    }
                }
            }
        </dialog>
    `,
    styleUrl: './store-notice.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonButton, IonSpinner, TranslatePipe],
})
export class CoreStoreNoticeComponent {
    protected readonly access = inject(CoreStoreAccess);
    private readonly health = inject(CoreStoreHealth);

    private readonly dialog = viewChild.required<ElementRef<HTMLDialogElement>>('dialog');
    protected readonly notice = computed(() => {
        switch (this.access.state()) {
            case 'failed':
                return 'failed';
            case 'elsewhere':
            case 'taking':
            case 'asleep':
                return 'elsewhere';
            default:
                return this.health.rescue() ? 'rescued' : undefined;
        }
    });

    constructor() {
        effect(() => {
            const dialog = this.dialog().nativeElement;
            if (!this.notice()) {
                dialog.close();
            } else if (!dialog.open) {
                // A modal dialog lies above all that the app has open, and keeps the keyboard out of it.
                dialog.showModal();
            }
        });
    }

    protected reload(): void {
        location.reload();
    }

    protected goOn(): void {
        if (this.health.rescue()?.needsRestart) {
            location.reload();
        } else {
            this.health.rescue.set(undefined);
        }
    }
}
