import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModalRef } from '@navigation/modals';
import { CoreHeaderComponent } from '@components/header/header';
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
        <core-header closable [heading]="'core.login.security_question' | translate" (closed)="closeModal()" />
        <ion-content>
            <core-iframe [src]="src()" (loaded)="frameLoaded($event)" />
        </ion-content>
    `,
    host: { '(window:message)': 'onMessage($event)' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreHeaderComponent, CoreIframeComponent, IonContent, TranslatePipe],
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
