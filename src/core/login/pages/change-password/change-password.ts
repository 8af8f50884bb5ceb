/*
 * Holds the user at a site that demands a new password, with help, the site's page, a retry and a
 * logout to choose from. Its one piece of state is a flag that goes up when the site's page is
 * opened and down again on a retry or a logout. The password itself never passes through this
 * class.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreLoginNavigation } from '../../providers/navigation';
import { CoreLoginSession } from '../../providers/session';
import { getLogoutLabel } from '../../providers/site-settings';

/** Stands before a site that wants a new password first. It is changed on the site's own page. */
@Component({
    selector: 'page-core-change-password',
    templateUrl: './change-password.html',
    styleUrl: '../login.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreIconComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreLoginChangePasswordPage {
    /** Whether the site's page was opened. */
    protected readonly changingPassword = signal(false);

    private readonly sites = inject(CoreSitesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly navigation = inject(CoreLoginNavigation);
    private readonly session = inject(CoreLoginSession);

    /**
     * Worked out once, while the page is being created, so sites has to be injected above it.
     */
    protected readonly logoutLabel = getLogoutLabel(this.sites.getCurrentSite());

    showHelp(): void {
        void this.domUtils.showAlertTranslated('core.help', 'core.login.changepasswordhelp');
    }

    openChangePasswordPage(): void {
        void this.session.openInAppForEdit(this.sites.getCurrentSiteId(), '/login/change_password.php', undefined, true);
        // Set without waiting for the opening to finish, so the view changes at once.
        this.changingPassword.set(true);
    }

    login(): void {
        // Nothing here checks that the password was really changed; goOn is simply started and the
        // flag falls back.
        void this.session.goOn();
        this.changingPassword.set(false);
    }

    async logout(): Promise<void> {
        // A refusal leaves everything as it was, the flag included.
        if (await this.navigation.canLeaveAccount()) {
            this.changingPassword.set(false);
            await this.sites.logout();
        }
    }
}
