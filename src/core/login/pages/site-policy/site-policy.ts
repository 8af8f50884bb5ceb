import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { NavController } from '@navigation/nav-controller';
import { CoreContentScreen } from '@navigation/screen';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreLinkDirective } from '@directives/link';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreLoginNavigation } from '../../providers/navigation';
import { CoreLoginSession } from '../../providers/session';

/** Asks the user to agree to the site's policy, without which the site cannot be used. */
@Component({
    selector: 'page-core-login-site-policy',
    templateUrl: './site-policy.html',
    styleUrls: ['../login.scss', './site-policy.scss'],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreIframeComponent,
        CoreLinkDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreLoginSitePolicyPage implements OnInit {
    /** The current account when absent. */
    readonly siteId = input<string>();

    protected readonly sitePolicy = signal('');
    protected readonly showInline = signal(false);
    protected readonly policyLoaded = signal(false);

    /** Whoever reads the policy is left in peace. */
    protected readonly screen = new CoreContentScreen(() => undefined);

    private readonly nav = inject(NavController);
    private readonly sites = inject(CoreSitesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly navigation = inject(CoreLoginNavigation);
    private readonly session = inject(CoreLoginSession);
    private readonly translate = inject(TranslateService);
    private readonly currentSite = this.sites.getCurrentSite();
    private isDecided = false;

    async ngOnInit(): Promise<void> {
        const isCurrent = this.sites.isCurrentSite(this.siteId() ?? this.currentSite?.getId());
        if (isCurrent && this.currentSite?.wsAvailable('core_user_agree_site_policy')) {
            await this.fetchSitePolicy();
        } else {
            await this.cancel();
        }
    }

    async fetchSitePolicy(): Promise<void> {
        try {
            const policy = await this.session.getSitePolicy(this.currentSite?.getId());
            this.sitePolicy.set(policy);
            const mimetype = await this.utils.getMimeTypeFromUrl(policy).catch(() => undefined);
            const extension = mimetype && this.mimetypes.getExtension(mimetype, policy);
            this.showInline.set(extension === 'html' || extension === 'htm');
            this.screen.loadError.set('');
        } catch (error) {
            // Whoever did not want to wait may be in another account by now.
            if (this.sites.getCurrentSite() !== this.currentSite) {
                return;
            }
            if (!error) {
                void this.domUtils.showErrorModal('core.login.errorgetpolicy', true);

                return this.cancel();
            }
            // Below this page there may be something that the user is writing.
            this.screen.showLoadError(error, 'core.login.errorgetpolicy');
        }
        this.policyLoaded.set(true);
    }

    async accept(): Promise<void> {
        const modal = this.domUtils.showModalLoading('core.sending', true);
        try {
            await this.session.acceptSitePolicy(this.currentSite?.getId());
            this.isDecided = true;
            // Whoever did not want to wait may be in another account by now.
            if (this.sites.getCurrentSite() === this.currentSite) {
                await this.session.goOn();
            }
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.login.erroracceptpolicy', true);
        } finally {
            void modal.dismiss();
        }
    }

    /** Without the policy the site refuses everything, and whoever went back would find its pages empty. */
    async ionViewCanLeave(isCovered: boolean): Promise<boolean> {
        // As long as it stands alone only the app itself leaves it, on its way into the site. When the session ends, the login covers it.
        if (isCovered || this.isDecided || !this.nav.canGoBack() || this.sites.getCurrentSite() !== this.currentSite) {
            return true;
        }
        const [message, leave, stay] = ['policyneeded', 'policyleave', 'policystay'].map((key) =>
            this.translate.instant(`core.login.${key}`),
        );
        void this.domUtils.showAlertWithOptions({
            message,
            buttons: [
                { text: leave, handler: () => void this.leave() },
                { text: stay, role: 'cancel' },
            ],
        });

        return false;
    }

    protected async leave(): Promise<void> {
        // The question may still be open when somebody else is there.
        if (this.sites.getCurrentSite() === this.currentSite && (await this.navigation.canLeaveAccount())) {
            await this.cancel();
        }
    }

    async cancel(): Promise<void> {
        this.isDecided = true;
        await this.sites.logout().catch(() => undefined);
        // That leads to the accounts already.
        await this.nav.settled();
        if (this.nav.active()?.name !== 'CoreLoginSitesPage') {
            await this.nav.setRoot('CoreLoginSitesPage');
        }
    }
}
