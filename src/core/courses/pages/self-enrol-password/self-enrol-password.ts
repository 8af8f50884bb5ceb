import { ChangeDetectionStrategy, Component, ElementRef, inject, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModalRef } from '@navigation/modals';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreShowPasswordComponent } from '@components/show-password/show-password';
import { CoreAutoFocusDirective } from '@directives/auto-focus';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** Asks for the enrolment key of a course. The modal closes with what was typed. */
@Component({
    selector: 'page-core-courses-self-enrol-password',
    templateUrl: './self-enrol-password.html',
    styleUrl: './self-enrol-password.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreAutoFocusDirective, CoreHeaderComponent, CoreShowPasswordComponent, IonButton, IonContent, TranslatePipe],
})
export class CoreCoursesSelfEnrolPasswordPage {
    protected readonly password = signal('');

    private readonly domUtils = inject(CoreDomUtilsProvider);
    readonly modal = inject<CoreModalRef<string>>(CoreModalRef);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly form = viewChild.required<ElementRef<HTMLFormElement>>('form');

    close(): void {
        this.domUtils.triggerFormCancelledEvent(this.form(), this.siteId);
        void this.modal.dismiss();
    }

    submitPassword(event: Event, password: string): void {
        event.preventDefault();
        event.stopPropagation();
        if (password) {
            this.domUtils.triggerFormSubmittedEvent(this.form(), false, this.siteId);
            void this.modal.dismiss(password);
        }
    }
}
