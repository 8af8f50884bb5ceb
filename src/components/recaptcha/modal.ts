import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModalRef } from '@navigation/modals';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreIframeComponent } from '@components/iframe/iframe';

import type { CoreRecaptchaResult } from './recaptcha';

/** What the site's page may call in its own window. */
interface RecaptchaWindow extends Window {
    recaptchacallback?: (value: string) => void;
    recaptchaexpiredcallback?: () => void;
}

interface RecaptchaMessage {
    environment?: string;
    context?: string;
    action?: string;
    value?: unknown;
}

/** Shows the page of the site that asks the user to prove to be a person. Closes once that is done. */
@Component({
    selector: 'core-recaptcha-modal',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>{{ 'core.login.security_question' | translate }}</ion-title>
                <ion-buttons slot="end">
                    <ion-button (click)="closeModal()" [attr.aria-label]="'core.close' | translate">
                        <core-icon slot="icon-only" name="close" />
                    </ion-button>
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <core-iframe [src]="src()" (loaded)="frameLoaded($event)" />
        </ion-content>
    `,
    host: { '(window:message)': 'onMessage($event)' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreIconComponent,
        CoreIframeComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreRecaptchaModalComponent {
    readonly src = input.required<string>();

    readonly modal = inject<CoreModalRef<CoreRecaptchaResult>>(CoreModalRef);
    private frame?: HTMLIFrameElement;
    private result: CoreRecaptchaResult = { expired: false, value: '' };

    closeModal(): void {
        void this.modal.dismiss(this.result);
    }

    protected frameLoaded(frame: HTMLIFrameElement): void {
        this.frame = frame;
        try {
            const page = frame.contentWindow as RecaptchaWindow;
            page.recaptchacallback = (value) => this.answered(value);
            page.recaptchaexpiredcallback = () => this.expired();
        } catch {
            // The page is of another origin, and sends messages.
        }
    }

    protected onMessage({ source, data }: MessageEvent<RecaptchaMessage | undefined>): void {
        const isMeant = data?.environment === 'brelvoapp' && data.context === 'recaptcha';
        if (!isMeant || !this.frame || source !== this.frame.contentWindow) {
            return;
        }

        if (data.action === 'callback') {
            this.answered(String(data.value ?? ''));
        } else if (data.action === 'expired') {
            this.expired();
        }
    }

    private answered(value: string): void {
        this.result = { expired: false, value };
        this.closeModal();
    }

    /** The user can answer again in the open page. */
    private expired(): void {
        this.result = { expired: true, value: '' };
    }
}
