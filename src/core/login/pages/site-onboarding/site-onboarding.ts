/*
 * Walks through the welcome in steps inside a modal, with one signal holding the current step.
 * Skipping and going to the web both store that the welcome is done before or while the modal
 * closes. Each handler stops its event, so that nothing further up reacts to the same tap.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModalRef } from '@navigation/modals';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreConfigProvider } from '@providers/config';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { ONBOARDING_DONE } from '../../constants';
import { GETTING_STARTED_URL } from '../../constants';

/** Greets people who open the app for the first time. */
@Component({
    selector: 'page-core-login-site-onboarding',
    templateUrl: './site-onboarding.html',
    styleUrls: ['../login.scss', './site-onboarding.scss'],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonButton, IonButtons, IonContent, IonHeader, IonToolbar, TranslatePipe],
})
export class CoreLoginSiteOnboardingPage {
    /**
     * Counts from 0. `next` knows no upper limit, so the last step is not guarded here.
     */
    protected readonly step = signal(0);

    private readonly modal = inject(CoreModalRef);
    private readonly config = inject(CoreConfigProvider);
    private readonly utils = inject(CoreUtilsProvider);

    protected next(event: Event): void {
        event.stopPropagation();
        this.step.update((step) => step + 1);
    }

    protected previous(event: Event): void {
        event.stopPropagation();
        // Going back from step 2 shows step 1. From step 0 it closes the modal without storing
        // anything, so the welcome does not count as done.
        if (this.step() === 0) {
            void this.modal.dismiss();
        } else {
            this.step.update((step) => step - 1);
        }
    }

    protected async skip(event: Event): Promise<void> {
        event.stopPropagation();
        // Saving swallows its own failure, so the modal closes in either case.
        await this.saveOnboardingDone();
        void this.modal.dismiss();
    }

    /** Leads teachers without a site to where they can get one. */
    protected gotoWeb(event: Event): void {
        event.stopPropagation();
        // Not waited for, so the browser opens at once, whatever becomes of the saving.
        void this.saveOnboardingDone();
        this.utils.openInBrowser(GETTING_STARTED_URL);
        void this.modal.dismiss();
    }

    private async saveOnboardingDone(): Promise<void> {
        // If this fails, the welcome is shown once more.
        await this.config.set(ONBOARDING_DONE, 1).catch(() => undefined);
    }
}
