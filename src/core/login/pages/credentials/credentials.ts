/*
 * Takes a name and password for one site, trades them for a token, stores the new account and
 * enters the app. What the site allows comes from its public config, which may arrive as an input,
 * from a site check or from a later request, and is spread over the signals in one place. With a
 * fixed site address the check runs as the page opens; otherwise it runs at login only when the
 * browser is needed. Listeners hear when a site's login appears and when it goes, and flags keep
 * those two events in step with the view.
 */
import {
    ChangeDetectionStrategy,
    Component,
    DestroyRef,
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
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { NavController } from '@navigation/nav-controller';
import type { CoreSiteIdentityProvider, CoreSitePublicConfig } from '@providers/site';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreShowPasswordComponent } from '@components/show-password/show-password';
import { CoreConfigConstants } from '@configconstants';
import { CoreAutoFocusDirective } from '@directives/auto-focus';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreAppProvider } from '@providers/app';
import { CoreFeatures } from '@providers/features';
import { CoreEventsProvider } from '@providers/events';
import { CoreSiteLoginErrorDetails, CoreSitesProvider } from '@providers/sites';
import { CoreCustomURLSchemesHandleError, CoreCustomURLSchemesProvider } from '../../providers/urlschemes';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreNamePipe } from '@pipes/name';
import { keepTrying } from '@singletons/fetch-once';

import { CoreLoginErrors } from '../../providers/login-errors';
import { CoreLoginPasswords } from '../../providers/passwords';
import {
    getDisabledFeatures,
    getFixedSiteUrl,
    getLogoUrl,
    getValidIdentityProviders,
    isEmailSignupDisabled,
    isForgottenPasswordDisabled,
} from '../../providers/site-settings';
import { CoreLoginSignOn } from '../../providers/sign-on';
import { CoreLoginQR } from '../../providers/qr-login';

/**
 * Passed only with the warning of a check that succeeded; the other messages of this class are
 * shown without a time.
 */
const WARNING_TIME = 4000;

/** Where the user types name and password for one site. */
@Component({
    selector: 'page-core-login-credentials',
    templateUrl: './credentials.html',
    styleUrls: ['../login.scss', './credentials.scss'],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreAutoFocusDirective,
        CoreBackButtonComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreShowPasswordComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonSpinner,
        IonToolbar,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class CoreLoginCredentialsPage implements OnInit, OnDestroy {
    /**
     * Only the starting value: ngOnInit copies it to checkedUrl, and everything afterwards reads
     * that signal.
     */
    readonly siteUrl = input.required<string>();
    readonly siteName = input<string>();
    readonly logoUrl = input<string>();
    /**
     * When it is missing, ngOnInit starts completeConfig to ask the site for it.
     */
    readonly siteConfig = input<CoreSitePublicConfig>();
    /** An address of the site to open once the user is in. */
    readonly urlToOpen = input<string>();
    readonly username = input<string>();

    /** The address as the last check found it. */
    protected readonly checkedUrl = signal('');
    /**
     * Undefined until some source has delivered one. completeConfig looks at this to see whether
     * its own answer is still wanted.
     */
    protected readonly config = signal<CoreSitePublicConfig | undefined>(undefined);
    protected readonly shownName = signal<string | undefined>(undefined);
    protected readonly shownLogo = signal<string | undefined>(undefined);
    /**
     * False while checkSite runs, and true again however the check ends.
     */
    protected readonly pageLoaded = signal(false);
    /**
     * While this is true, login() does not send the typed password but checks the site again,
     * which can offer the browser.
     */
    protected readonly isBrowserSSO = signal(false);
    protected readonly authInstructions = signal<string | undefined>(undefined);
    protected readonly identityProviders = signal<CoreSiteIdentityProvider[]>([]);
    protected readonly canSignup = signal(false);
    protected readonly showForgottenPassword = signal(true);

    private readonly nav = inject(NavController);
    private readonly app = inject(CoreAppProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly features = inject(CoreFeatures);
    private readonly sites = inject(CoreSitesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly urlSchemes = inject(CoreCustomURLSchemesProvider);
    private readonly loginErrors = inject(CoreLoginErrors);
    private readonly passwords = inject(CoreLoginPasswords);
    private readonly router = inject(CoreRouter);
    private readonly signOn = inject(CoreLoginSignOn);
    private readonly qr = inject(CoreLoginQR);
    private readonly destroyRef = inject(DestroyRef);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('credentialsForm');

    /**
     * Must stand above showScanQR, whose initial value reads it.
     */
    protected readonly isFixedUrlSet = !!getFixedSiteUrl();
    /**
     * Only a missing setting falls back to the fixed address. With a fixed address, undefined
     * gives true but an explicit false stays false; a device that cannot scan gets false in either
     * case.
     */
    protected readonly showScanQR =
        this.utils.canScanQR() && (CoreConfigConstants.displayqroncredentialscreen ?? this.isFixedUrlSet);
    /**
     * The control names double as the name attributes that readFields looks for in the template.
     * Being non-nullable, the controls go back to an empty string on reset, not to null.
     */
    protected readonly credForm = new FormGroup({
        username: new FormControl('', { nonNullable: true, validators: Validators.required }),
        password: new FormControl('', { nonNullable: true, validators: Validators.required }),
    });

    /**
     * Whether login() may go on without a check. A failed check does not clear it.
     */
    private siteChecked = false;
    /**
     * Keeps LOGIN_SITE_CHECKED to one announcement per page from treatSiteConfig, and tells
     * leave() whether there is something to take back.
     */
    private eventThrown = false;
    /**
     * Lets work that ends late see that the user has gone, and keeps leave() from running twice
     * for one departure.
     */
    private viewLeft = false;
    /** The account that this page has made. */
    private siteId?: string;

    ngOnInit(): void {
        this.checkedUrl.set(this.siteUrl());
        this.shownName.set(this.siteName());
        this.shownLogo.set(CoreConfigConstants.forceLoginLogo ? undefined : this.logoUrl());
        this.credForm.controls.username.setValue(this.username() ?? '');

        // Comes after the inputs have been copied, since a config replaces the name and logo taken
        // from them.
        this.treatSiteConfig(this.siteConfig());
        if (this.isFixedUrlSet) {
            void this.checkSite();
        } else {
            // Without a fixed address no check is made here, and the form can be used at once.
            this.siteChecked = true;
            this.pageLoaded.set(true);
        }
        // Runs beside a check that may be in progress; whichever delivers a config first is kept
        // by completeConfig.
        if (!this.siteConfig()) {
            void this.completeConfig();
        }
    }

    ionViewWillEnter(): void {
        // Both flags are needed: on the first entry viewLeft is still false, and the announcement
        // is left to treatSiteConfig.
        if (this.viewLeft && this.eventThrown) {
            // Back from a page above this one.
            this.events.trigger(CoreEventsProvider.LOGIN_SITE_CHECKED, { config: this.config() });
        }
        this.viewLeft = false;
    }

    /**
     * Leaving the view and destroying the page both end in leave(), which acts on the first of
     * them only.
     */
    ionViewDidLeave(): void {
        this.leave();
    }

    ngOnDestroy(): void {
        this.leave();
    }

    /**
     * Checks the site if need be, validates by hand, then gets a token, creates the site and
     * enters the app in that order. Each step needs the result of the one before, and a failure in
     * any of them lands in the same catch.
     */
    async login(event?: Event): Promise<void> {
        event?.preventDefault();
        event?.stopPropagation();
        this.app.closeKeyboard();
        // Has to come before the values are read below, or a password filled in by the browser
        // could count as empty.
        this.readFields();

        if (!this.siteChecked || this.isBrowserSSO()) {
            // checkSite reports failures itself and does not pass them on, so the flags are read
            // again afterwards to learn how it went.
            await this.checkSite();
            if (!this.siteChecked || this.isBrowserSSO()) {
                // The check has said why, or has offered the login in the browser.
                return;
            }
        }

        // The password goes on exactly as typed, without trimming.
        const { username, password } = this.credForm.getRawValue();
        const problem =
            (!username && 'core.login.usernamerequired') ||
            (!password && 'core.login.passwordrequired') ||
            (!this.app.isOnline() && 'core.networkerrormsg');
        // The first reason in the chain wins: with no username and no connection, the user is told
        // about the username only.
        if (problem) {
            void this.domUtils.showErrorModal(problem, true);

            return;
        }

        const modal = this.domUtils.showModalLoading();
        // Kept for the whole attempt, so that an error is treated for the same address the
        // password was sent to.
        const siteUrl = this.checkedUrl();
        // Fetched before the waiting starts, because the view may be gone by the time finally
        // needs the element.
        const form = this.formElement();
        try {
            const answer = await this.sites.getUserToken(siteUrl, username, password);
            // Set only once the account exists. leave() sends it along, so listeners can tell a
            // successful login from a user who walked away.
            this.siteId = await this.sites.newSite(answer.siteUrl, answer.token, answer.privateToken);
            await this.router.enter({ url: this.urlToOpen() });
            // Not earlier: the form is on screen until then, and emptied it looks as if the login had failed.
            this.credForm.reset();
        } catch (error) {
            this.loginErrors.treatUserTokenError(siteUrl, error, username, password);
            const { loggedout, errorcode } = error as CoreSiteLoginErrorDetails;
            // This wins over the error code: the page is replaced, so there is no field left to
            // empty.
            if (loggedout) {
                await this.nav.setRoot('CoreLoginSitesPage');
            } else if (errorcode === 'forcepasswordchangenotice') {
                // The username stays, as only the password has to be typed anew.
                this.credForm.controls.password.reset();
            }
        } finally {
            // Runs after success and failure alike, so the loading modal cannot stay behind.
            void modal.dismiss();
            this.domUtils.triggerFormSubmittedEvent(form, true);
        }
    }

    /** "Next" on an iPhone's keyboard would send the form. */
    protected goToPassword(event: Event, password: HTMLInputElement): void {
        // With a password already there the event goes through untouched and the form is sent.
        if (!password.value) {
            event.preventDefault();
            password.focus();
        }
    }

    protected forgottenPassword(): void {
        void this.passwords.forgottenPasswordClicked(
            this.nav,
            this.checkedUrl(),
            this.credForm.controls.username.value,
            this.config(),
        );
    }

    /**
     * Hands over the checked address, which may differ from the one the page was opened with, and
     * keeps the link to open afterwards.
     */
    protected signup(): void {
        void this.nav.push('CoreLoginEmailSignupPage', { siteUrl: this.checkedUrl(), urlToOpen: this.urlToOpen() });
    }

    protected async oauthClicked(provider: CoreSiteIdentityProvider): Promise<void> {
        const destination = { url: this.urlToOpen() };
        // A false answer means that no browser was opened, and this is the only place that tells
        // the user.
        if (!(await this.signOn.openBrowserForOAuthLogin(this.checkedUrl(), provider, this.config()?.launchurl, destination))) {
            void this.domUtils.showErrorModal('core.unexpectederror', true);
        }
    }

    protected async showInstructionsAndScanQR(): Promise<void> {
        if (await this.qr.explain()) {
            await this.scanQR();
        }
    }

    async scanQR(): Promise<void> {
        const text = await this.qr.scan();
        // No text ends the scan without a message.
        if (!text) {
            return;
        }

        // Three outcomes: the app's own links are handled, other text is offered to
        // refuseOtherScheme, and the general error appears only if that returns false.
        if (this.urlSchemes.isCustomURL(text)) {
            await this.urlSchemes
                .handleCustomURL(text)
                .catch((error: CoreCustomURLSchemesHandleError) => this.urlSchemes.treatHandleCustomURLError(error));
        } else if (!this.qr.refuseOtherScheme(text)) {
            void this.domUtils.showErrorModal('core.login.errorqrnoscheme', true);
        }
    }

    /**
     * Asks the site about itself and stores the answer in the signals. Callers get no result and
     * no rejection, so they must look at siteChecked and isBrowserSSO.
     */
    private async checkSite(): Promise<void> {
        this.pageLoaded.set(false);
        const siteUrl = this.checkedUrl();
        try {
            const check = await this.sites.checkSite(siteUrl, siteUrl.startsWith('http://') ? 'http://' : undefined);
            this.siteChecked = true;
            // The check may settle on another address, and the token request, signup and forgotten
            // password all use this one.
            this.checkedUrl.set(check.siteUrl);
            this.treatSiteConfig(check.config);
            this.isBrowserSSO.set(this.signOn.isSSOLoginNeeded(check.code));
            // The answer is stored even if the user has left, but nothing may pop up over another
            // page. The finally block still runs.
            if (this.viewLeft) {
                return;
            }
            if (check.warning) {
                void this.domUtils.showErrorModal(check.warning, true, WARNING_TIME);
            }
            // A sign-on already under way must not be joined by a second one.
            if (this.isBrowserSSO() && !this.app.isSSOAuthenticationOngoing()) {
                // Not awaited, so the page counts as loaded while the question is on screen.
                void this.signOn.confirmAndOpenBrowserForSSOLogin(
                    check.siteUrl,
                    check.code,
                    check.service,
                    check.config?.launchurl,
                    { url: this.urlToOpen() },
                );
            }
        } catch (error) {
            if (!this.viewLeft) {
                void this.domUtils.showErrorModal(error);
            }
        } finally {
            this.pageLoaded.set(true);
        }
    }

    /** A site that failed for a moment when it was checked has a name all the same, and may let people create an account. */
    private async completeConfig(): Promise<void> {
        try {
            const config = await keepTrying(
                () => this.sites.getSitePublicConfig(this.checkedUrl()),
                // Older sites have none.
                (error) => this.destroyRef.destroyed || this.utils.isWebServiceError(error),
            );
            // checkSite may have brought a config while this one was on its way; that one stays,
            // and a destroyed page is left alone.
            if (!this.config() && !this.destroyRef.destroyed) {
                this.treatSiteConfig(config);
                // There is no check code on this path, so the login type stands in for it; a
                // missing type counts as 0.
                this.isBrowserSSO.set(this.signOn.isSSOLoginNeeded(Number(config.typeoflogin ?? 0)));
            }
        } catch {
            // Then people log in without.
        }
    }

    /**
     * The one place where a config becomes visible state. It is called with inputs, check results
     * and late answers, so it has to cope with repeated calls and with none at all.
     */
    private treatSiteConfig(config?: CoreSitePublicConfig): void {
        this.config.set(config);
        // Name, logo and the forgotten password link keep their values here, so what the inputs
        // supplied stays on screen.
        if (!config) {
            this.authInstructions.set(undefined);
            this.canSignup.set(false);
            this.identityProviders.set([]);

            return;
        }

        // Worked out once and shared by the three questions below.
        const disabledFeatures = getDisabledFeatures(config);
        // A name set in the app's constants beats the site's own; an empty one does not count.
        this.shownName.set(CoreConfigConstants.sitename || config.sitename);
        this.shownLogo.set(getLogoUrl(config));
        this.authInstructions.set(config.authinstructions || this.translate.instant('core.login.loginsteps'));
        this.identityProviders.set(getValidIdentityProviders(config, disabledFeatures));
        this.canSignup.set(config.registerauth === 'email' && !isEmailSignupDisabled(config, disabledFeatures));
        this.showForgottenPassword.set(!isForgottenPasswordDisabled(config, disabledFeatures));

        if (!this.eventThrown && !this.viewLeft) {
            // Raised before the wait below, so a second config that arrives meanwhile does not
            // queue another event.
            this.eventThrown = true;
            // This may be the first screen, which does not wait for those who want to know.
            void this.features.loaded.then(
                () => this.viewLeft || this.events.trigger(CoreEventsProvider.LOGIN_SITE_CHECKED, { config }),
            );
        }
    }

    /** The site's own styles go when its login goes, unless the user is now in. */
    private leave(): void {
        // Both callers may come for the same departure; ionViewWillEnter lowers the flag again
        // when the user returns.
        if (!this.viewLeft) {
            this.viewLeft = true;
            if (this.eventThrown) {
                this.events.trigger(CoreEventsProvider.LOGIN_SITE_UNCHECKED, { siteId: this.siteId });
            }
        }
    }

    /** A browser that fills in a saved password may tell only one of the fields. */
    private readFields(): void {
        for (const [name, control] of Object.entries(this.credForm.controls)) {
            const field = this.formElement()?.nativeElement.querySelector<HTMLInputElement>(`input[name="${name}"]`);
            // Only differing values are written, so controls that are up to date emit no change. A
            // field that is not in the view is skipped.
            if (field && field.value !== control.value) {
                control.setValue(field.value);
            }
        }
    }
}
