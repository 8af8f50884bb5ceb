/*
 * Shows a modal dialog that follows the state of CoreStoreAccess and holds no state of its own. An
 * effect opens it for 'elsewhere', 'taking' and 'failed', and closes it for the other states. The
 * button for taking over calls the service, whose state then turns to 'taking', and this puts a
 * spinner in the button's place. After a failure the user is offered a reload of the page instead.
 */
import { ChangeDetectionStrategy, Component, computed, effect, ElementRef, inject, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreStoreAccess } from '../../providers/store-access';

/** Covers the app while the stored data belong to another tab, and offers to take them over. */
@Component({
    selector: 'core-store-notice',
    template: `
        <dialog #dialog class="core-store-notice" aria-labelledby="core-store-notice-title" (cancel)="$event.preventDefault()">
            @switch (access.state()) {
                @case ('failed') {
                    <h1 id="core-store-notice-title">{{ 'core.emulator.cannotstore' | translate }}</h1>
                    <p>{{ 'core.emulator.cannotstoredetail' | translate }}</p>
                    <ion-button (click)="reload()">{{ 'core.emulator.tryagain' | translate }}</ion-button>
                }
                @default {
                    <h1 id="core-store-notice-title">{{ 'core.emulator.openelsewhere' | translate }}</h1>
                    <p>{{ 'core.emulator.openelsewheredetail' | translate }}</p>
                    @if (access.state() === 'taking') {
                        <p role="status"><ion-spinner aria-hidden="true" /> {{ 'core.emulator.takingover' | translate }}</p>
                    } @else {
                        <ion-button (click)="access.takeOver()">{{ 'core.emulator.usehere' | translate }}</ion-button>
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

    private readonly dialog = viewChild.required<ElementRef<HTMLDialogElement>>('dialog');
    /**
     * Stays true when the state goes from 'elsewhere' to 'taking', and a computed value that has
     * not changed does not run the effect again. The dialog thus stays open while its content
     * changes.
     */
    private readonly isShown = computed(() => ['elsewhere', 'taking', 'failed'].includes(this.access.state()));

    constructor() {
        // The dialog is read inside the effect because a required view query throws until the view
        // has been created, which is not yet so in the constructor.
        effect(() => {
            const dialog = this.dialog().nativeElement;
            if (this.isShown()) {
                // A modal dialog lies above all that the app has open, and keeps the keyboard out of it.
                dialog.showModal();
            } else if (dialog.open) {
                // Reached when the data come to this tab after the dialog was shown. If the state
                // goes from 'starting' straight to 'here', it was never open and is left alone.
                dialog.close();
            }
        });
    }

    /**
     * Builds the whole app anew, so the state begins at 'starting' again.
     */
    protected reload(): void {
        location.reload();
    }
}
