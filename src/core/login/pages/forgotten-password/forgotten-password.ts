import { ChangeDetectionStrategy, Component, ElementRef, inject, input, OnInit, signal, viewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreAutoFocusDirective } from '@directives/auto-focus';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreAppProvider } from '@providers/app';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreLoginPasswordResetResponse, CoreLoginPasswords } from '../../providers/passwords';

const REFUSED = 'dataerror';
/** What a site answers if it has written to nobody, or does not want to say whether it has. */
const UNCERTAIN = [REFUSED, 'emailpasswordconfirmmaybesent'];

/** Asks a site to send the user a link for a new password. */
@Component({
    selector: 'page-core-login-forgotten-password',
    templateUrl: './forgotten-password.html',
    styleUrl: '../login.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreAutoFocusDirective,
        CoreBackButtonComponent,
        CoreFormatTextDirective,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonToolbar,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class CoreLoginForgottenPasswordPage implements OnInit {
    readonly siteUrl = input.required<string>();
    readonly username = input<string>();

    /** What the site said once it took the request. */
    protected readonly notice = signal('');
    protected readonly resetForm = new FormGroup({ account: new FormControl('', { nonNullable: true }) });

    private readonly nav = inject(NavController);
    private readonly page = inject(NAV_PAGE);
    private readonly app = inject(CoreAppProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly passwords = inject(CoreLoginPasswords);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('resetFormEl');

    ngOnInit(): void {
        this.resetForm.controls.account.setValue(this.username() ?? '');
    }

    async resetPassword(): Promise<void> {
        this.app.closeKeyboard();
        const account = this.resetForm.controls.account.value.trim();
        if (!account) {
            void this.domUtils.showErrorModal('core.login.nameoremailrequired', true);

            return;
        }

        const form = this.formElement();
        const modal = this.domUtils.showModalLoading('core.sending', true);
        try {
            const answer = await this.request(account);
            if (answer.status === REFUSED) {
                void this.domUtils.showErrorModalDefault(answer.warnings?.[0], 'core.login.nameoremailrequired', true);
            } else {
                this.domUtils.triggerFormSubmittedEvent(form, true);
                this.notice.set(answer.notice || this.translate.instant('core.login.resetrequested'));
            }
        } catch (error) {
            void this.domUtils.showErrorModal(error);
        } finally {
            void modal.dismiss();
        }
    }

    protected back(): void {
        void this.nav.leave(this.page);
    }

    private async request(account: string): Promise<CoreLoginPasswordResetResponse> {
        if (!account.includes('@')) {
            return this.passwords.requestPasswordReset(this.siteUrl(), account);
        }
        const answer = await this.passwords.requestPasswordReset(this.siteUrl(), undefined, account);
        if (!UNCERTAIN.includes(answer.status)) {
            return answer;
        }
        try {
            // Some schools have such usernames, which are nobody's address.
            const other = await this.passwords.requestPasswordReset(this.siteUrl(), account);

            return other.status === REFUSED ? answer : other;
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                return answer;
            }
            throw error;
        }
    }
}
