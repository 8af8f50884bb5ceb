/*
 * Renews the session of a stored account with nothing but a password, since the user name comes
 * from the stored site. On init the page picks the address to post to and reads the public config,
 * which sets the identity providers, the forgotten password option and the site events. `login`
 * sends the password to that address and hands the token to `goOn`, which stores it and enters the
 * app. `hasMoved`, settled on init, decides there whether the site is stored anew or only gets a
 * new token. Giving up ends in `cancel`, as do some failures; it logs out and shows the accounts.
 */
import {
    ChangeDetectionStrategy,
    Component,
    ElementRef,
    inject,
    input,
    OnDestroy,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { NavController } from '@navigation/nav-controller';
import { CoreScreen } from '@navigation/screen';
import type { CoreSite, CoreSiteIdentityProvider, CoreSitePublicConfig } from '@providers/site';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreShowPasswordComponent } from '@components/show-password/show-password';
import { CoreAutoFocusDirective } from '@directives/auto-focus';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSiteLoginErrorDetails, CoreSitesProvider, CoreSiteUserTokenResult } from '@providers/sites';
import { isPrivate } from '@providers/sites/identity';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreNamePipe } from '@pipes/name';

import { CoreLoginErrors } from '../../providers/login-errors';
import { CoreLoginNavigation } from '../../providers/navigation';
import { CoreLoginPasswords } from '../../providers/passwords';
import { CoreLoginQuestions } from '../../providers/questions';
import {
    getDisabledFeatures,
    getFixedSites,
    getLogoUrl,
    getValidIdentityProviders,
    isForgottenPasswordDisabled,
} from '../../providers/site-settings';
import { CoreLoginSignOn } from '../../providers/sign-on';

/** Asks the user of an account whose session has ended for the password, and leads back to where they were. */
@Component({
    selector: 'page-core-login-reconnect',
    templateUrl: './reconnect.html',
    styleUrls: ['../login.scss', './reconnect.scss'],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreExternalContentDirective,
        CoreNamePipe,
        CoreAutoFocusDirective,
        CoreBackButtonComponent,
        CoreShowPasswordComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonToolbar,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class CoreLoginReconnectPage implements OnInit, OnDestroy {
    /** The address that, with the user name, tells which account it is. */
    readonly infoSiteUrl = input.required<string>();
    /**
     * The stored account to renew. `goOn` compares the new token with it, because the login may
     * turn out to be for another account.
     */
    readonly siteId = input.required<string>();
    /** Where the site is now. It may have moved, and what is posted to its old address gets lost. */
    readonly siteUrl = input<string>();
    /**
     * A config the caller already has. It is applied before anything is fetched, and stays in use
     * when the fetch fails.
     */
    readonly siteConfig = input<CoreSitePublicConfig>();

    /**
     * Undefined until the stored site has been read, so whoever needs the address falls back to
     * `infoSiteUrl`.
     */
    protected readonly site = signal<{ fullname?: string; avatar?: string; name: string; url: string } | undefined>(undefined);
    protected readonly logoUrl = signal<string | undefined>(undefined);
    protected readonly showSiteAvatar = signal(false);
    protected readonly identityProviders = signal<CoreSiteIdentityProvider[]>([]);
    protected readonly showForgottenPassword = signal(true);
    protected readonly credForm = new FormGroup({
        password: new FormControl('', { nonNullable: true, validators: Validators.required }),
    });

    private readonly nav = inject(NavController);
    private readonly screen = new CoreScreen();
    private readonly app = inject(CoreAppProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly navigation = inject(CoreLoginNavigation);
    private readonly loginErrors = inject(CoreLoginErrors);
    private readonly passwords = inject(CoreLoginPasswords);
    private readonly questions = inject(CoreLoginQuestions);
    private readonly router = inject(CoreRouter);
    private readonly signOn = inject(CoreLoginSignOn);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('reconnectForm');

    /**
     * Read once, when the page is created. Field initialisers run from top to bottom, so this has
     * to stay below `sites`.
     */
    protected readonly isLoggedOut = !!this.sites.getCurrentSite()?.isLoggedOut();

    private username = '';
    private hasMoved = false;
    private config?: CoreSitePublicConfig;
    private eventThrown = false;
    private viewLeft = false;

    async ngOnInit(): Promise<void> {
        this.getDataFromConfig(this.siteConfig());
        const site = await this.sites.getSite(this.siteId()).catch(() => undefined);
        if (!site) {
            return this.cancel();
        }

        const info = site.getInfo();
        this.username = info?.username ?? '';
        const known = [this.infoSiteUrl(), site.getURL()];
        // In order of preference: where the site is now, then the two known addresses. Without
        // `siteUrl` the list is `infoSiteUrl`, `infoSiteUrl`, `getURL()`. The first one that
        // passes `isPrivate` wins, and if none does, the first of all.
        const addresses = [this.siteUrl() ?? known[0], ...known];
        // An old address, be it only without "www.", loses what is posted. No password goes unencrypted where it did not before.
        const address = addresses.find(isPrivate) ?? addresses[0];
        // One differing address is enough. If both known ones are A and `siteUrl` is B, and B is
        // chosen, this is true; if all three are A, it is false.
        this.hasMoved = known.some((url) => url !== address);
        this.site.set({
            fullname: info?.fullname,
            avatar: info?.userpictureurl,
            name: site.getSiteName(),
            url: address,
        });
        // A picture from the theme's image script is only a placeholder. Without info or picture
        // the chain stops early and gives undefined, which the `!!` test in the next line makes up
        // for.
        const isDefaultPicture = info?.userpictureurl?.startsWith(`${info.siteurl}/theme/image.php`);
        this.showSiteAvatar.set(!!info?.userpictureurl && !isDefaultPicture && !getFixedSites()?.length);
        await this.readConfig(site);
    }

    ionViewWillEnter(): void {
        // Coming back from a page that stood above makes this one count as present again, which
        // `goOn` relies on before it leads on.
        this.viewLeft = false;
    }

    ionViewDidLeave(): void {
        this.leave();
    }

    ngOnDestroy(): void {
        this.leave();
    }

    async login(event?: Event): Promise<void> {
        event?.preventDefault();
        event?.stopPropagation();
        this.app.closeKeyboard();

        const password = this.credForm.controls.password.value;
        // Gives the key of the first problem, or false. An empty password is reported even when
        // the device is offline too.
        const problem = (!password && 'core.login.passwordrequired') || (!this.app.isOnline() && 'core.networkerrormsg');
        if (problem) {
            void this.domUtils.showErrorModal(problem, true);

            return;
        }

        const siteUrl = this.site()?.url ?? this.infoSiteUrl();
        const modal = this.domUtils.showModalLoading();
        try {
            const answer = await this.sites.getUserToken(siteUrl, this.username, password);
            // Awaited inside the `try`, so a failure to check or store the token is treated like a
            // refused password.
            await this.goOn(answer, siteUrl, password);
        } catch (error) {
            this.loginErrors.treatUserTokenError(siteUrl, error, this.username, password);
            const { loggedout, errorcode } = error as CoreSiteLoginErrorDetails;
            // Only a session that is gone ends the attempt. A forced password change empties the
            // field, and after any other error the password stays there for another try.
            if (loggedout) {
                await this.cancel();
            } else if (errorcode === 'forcepasswordchangenotice') {
                this.credForm.reset();
            }
        } finally {
            void modal.dismiss();
        }
    }

    protected async leaveAccount(): Promise<void> {
        if (await this.navigation.canLeaveAccount()) {
            await this.cancel();
        }
    }

    /** Leaves the account. */
    async cancel(): Promise<void> {
        // A failed logout is ignored, so that the user still gets to the accounts.
        await this.sites.logout().catch(() => undefined);
        // That leads to the accounts already.
        await this.nav.settled();
        if (this.nav.active()?.name !== 'CoreLoginSitesPage') {
            await this.nav.setRoot('CoreLoginSitesPage');
        }
    }

    protected forgottenPassword(): void {
        void this.passwords.forgottenPasswordClicked(
            this.nav,
            this.site()?.url ?? this.infoSiteUrl(),
            this.username,
            this.config,
        );
    }

    protected async oauthClicked(provider: CoreSiteIdentityProvider): Promise<void> {
        const siteUrl = this.site()?.url ?? this.infoSiteUrl();
        const isOpen = await this.signOn.openBrowserForOAuthLogin(
            siteUrl,
            provider,
            this.config?.launchurl,
            this.router.getPlace(),
        );
        if (!isOpen) {
            void this.domUtils.showErrorModal('core.unexpectederror', true);
        }
    }

    /** Stores the new session, and opens the page that was wanted. */
    private async goOn({ token, privateToken }: CoreSiteUserTokenResult, siteUrl: string, password: string): Promise<void> {
        // Three cases follow. An own token at an unchanged address just replaces the old one. An
        // own token after a move stores the site under the new address, passing on the account's
        // id and OAuth id. A token of another account is stored without either id, so it does not
        // take this account's place.
        const isOwn = await this.sites.isTokenOf(this.siteId(), siteUrl, token);
        if (!isOwn || this.hasMoved) {
            const oauthId = isOwn ? (await this.sites.getSite(this.siteId())).getOAuthId() : undefined;
            await this.sites.newSite(siteUrl, token, privateToken, true, oauthId, isOwn ? this.siteId() : undefined);
        } else {
            await this.sites.updateSiteToken(this.infoSiteUrl(), this.username, token, privateToken);
        }
        // For another account the wanted page is not this page's concern any more: the app is
        // entered, and the user is told who is logged in.
        if (!isOwn) {
            await this.router.enter();
            this.questions.tellWhoIsLoggedIn();

            return;
        }
        this.domUtils.triggerFormSubmittedEvent(this.formElement(), true);

        // The new token is stored by now, so failures are handled here instead of in `login`: the
        // user gets a message and is logged out.
        try {
            // After a move `newSite` has done the storing, and `infoSiteUrl` may still be the old
            // address, so nothing is looked up by it.
            if (!this.hasMoved) {
                // The site may offer other functions than before.
                await this.sites.updateSiteInfoByUrl(this.infoSiteUrl(), this.username);
            }
            this.credForm.reset();
            // Waiting comes before the test of `viewLeft`, since a page still on its way in may
            // not have set it yet.
            await this.nav.settled();
            // The site may want something more, for which a page stands above this one already. That leads on.
            if (!this.viewLeft) {
                await this.router.enter();
            }
        } catch (error) {
            if ((error as CoreSiteLoginErrorDetails).loggedout) {
                this.loginErrors.treatUserTokenError(siteUrl, error, this.username, password);
            } else {
                void this.domUtils.showErrorModalDefault(error, 'core.login.errorupdatesite', true);
            }
            await this.cancel();
        }
    }

    private async readConfig(site: CoreSite): Promise<void> {
        // Without an answer the page goes on with the config it was given, if any.
        const config = await site.getPublicConfig().catch(() => undefined);
        // Whoever has left may be in another account, which must not be left for this one.
        if (!config || this.screen.isGone) {
            return;
        }

        try {
            await this.sites.checkApplication(config, this.siteId());
        } catch {
            // That leads to the accounts.
            return;
        }
        this.logoUrl.set(getLogoUrl(config));
        this.getDataFromConfig(config);
    }

    /**
     * Runs up to twice, for the config given and for the one fetched. The later one replaces the
     * providers and the password option, but the event goes out once, with the first config.
     */
    private getDataFromConfig(config?: CoreSitePublicConfig): void {
        if (!config) {
            return;
        }

        this.config = config;
        this.identityProviders.set(getValidIdentityProviders(config, getDisabledFeatures(config)));
        this.showForgottenPassword.set(!isForgottenPasswordDisabled(config));
        // Once the view has been left, `leave` has already run, and no "unchecked" event would
        // follow this one.
        if (!this.eventThrown && !this.viewLeft) {
            this.eventThrown = true;
            this.events.trigger(CoreEventsProvider.LOGIN_SITE_CHECKED, { config });
        }
    }

    private leave(): void {
        // Leaving the view and destroying the page both lead here. The flag lets only the first of
        // them send the event, and only if a "checked" event went out before.
        if (!this.viewLeft) {
            this.viewLeft = true;
            if (this.eventThrown) {
                this.events.trigger(CoreEventsProvider.LOGIN_SITE_UNCHECKED, { siteId: this.siteId() });
            }
        }
    }
}
