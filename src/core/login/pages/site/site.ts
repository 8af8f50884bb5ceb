import {
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule, ValidationErrors, ValidatorFn } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreModals } from '@navigation/modals';
import { NavController } from '@navigation/nav-controller';
import { CoreScreen } from '@navigation/screen';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreConfigConstants } from '@configconstants';
import { CoreAutoFocusDirective } from '@directives/auto-focus';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreAppProvider } from '@providers/app';
import { CoreConfigProvider } from '@providers/config';
import { CoreSiteCheckResult, CoreSiteLoginError, CoreSitesProvider } from '@providers/sites';
import type { CoreCustomURLSchemesHandleError } from '../../providers/urlschemes';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { promiseWorks } from '@providers/utils/promises';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { foldLetters } from '@providers/utils/text-functions';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { isCustomURL } from '@singletons/custom-url';
import { injectLazy } from '@singletons/lazy-service';
import { CoreUrl } from '@singletons/url';

import type { CoreDemoSite } from '../../../../config/types';
import { CoreLoginErrors } from '../../providers/login-errors';
import { CoreLoginNavigation } from '../../providers/navigation';
import { getFixedSites, getSeveralFixedSites } from '../../providers/site-settings';
import { ONBOARDING_DONE } from '../../constants';
import { CoreLoginSignOn } from '../../providers/sign-on';
import { CoreLoginQR } from '../../providers/qr-login';
import { CoreLoginSiteFinderSettings, CoreLoginSiteInfo, CoreLoginSiteInfoExtended, extendSiteInfo } from './site-info';

/** How long typing must pause before the site finder is asked, in milliseconds. */
const SEARCH_DELAY = 1000;
const MIN_SEARCH_LENGTH = 3;
const WARNING_TIME = 4000;
/** The address that examples show; somebody always types it. */
const EXAMPLE_SITE = /^(https?:\/\/)?campus\.example\.edu/;
/** Up to so many sites stand as buttons. */
const MAX_BUTTONS = 3;

interface FoundSite {
    check: CoreSiteCheckResult;
    /** The page on it whose address was typed. */
    urlToOpen?: string;
}

/** Where the user names the site to add: by its address, by searching or choosing it, or by a QR code. */
@Component({
    selector: 'page-core-login-site',
    templateUrl: './site.html',
    styleUrls: ['../login.scss', './site.scss'],
    host: { '(pointerdown)': 'isBegun = true', '(input)': 'isBegun = true' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreAutoFocusDirective,
        CoreBackButtonComponent,
        CoreIconComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonItem,
        IonLabel,
        IonList,
        IonSpinner,
        IonToolbar,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class CoreLoginSitePage implements OnInit {
    /** Whether the user can type at once. */
    readonly showKeyboard = input(false);

    protected readonly siteSelector = signal<'sitefinder' | 'list' | 'buttons'>('sitefinder');
    protected readonly fixedSites = signal<CoreLoginSiteInfoExtended[]>([]);
    protected readonly filter = signal('');
    protected readonly filteredSites = computed(() => {
        const filter = foldLetters(this.filter().trim());

        return this.fixedSites().filter(({ title, noProtocolUrl, location }) =>
            [title, noProtocolUrl, location].some((text) => foldLetters(text).includes(filter)),
        );
    });
    protected readonly sites = signal<CoreLoginSiteInfoExtended[]>([]);
    protected readonly hasSites = signal(false);
    protected readonly loadingSites = signal(false);

    private readonly nav = inject(NavController);
    private readonly app = inject(CoreAppProvider);
    private readonly config = inject(CoreConfigProvider);
    private readonly modals = inject(CoreModals);
    private readonly sitesProvider = inject(CoreSitesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly urlSchemes = injectLazy(() =>
        import('../../providers/urlschemes').then((m) => m.CoreCustomURLSchemesProvider),
    );
    private readonly questions = injectLazy(() => import('../../providers/questions').then((m) => m.CoreLoginQuestions));
    private readonly navigation = inject(CoreLoginNavigation);
    private readonly loginErrors = inject(CoreLoginErrors);
    private readonly router = inject(CoreRouter);
    private readonly signOn = inject(CoreLoginSignOn);
    private readonly qr = inject(CoreLoginQR);
    private readonly screen = new CoreScreen();
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('siteFormEl');

    protected readonly showScanQR = this.utils.canScanQR() && (CoreConfigConstants.displayqronsitescreen ?? true);
    protected readonly siteForm = new FormGroup({
        siteUrl: new FormControl('', { nonNullable: true, validators: this.brelvoUrlValidator() }),
    });

    /** Whether the user has touched anything here. */
    protected isBegun = false;

    private readonly finderSettings: CoreLoginSiteFinderSettings = {
        displaysitename: true,
        displayimage: true,
        displayalias: true,
        displaycity: true,
        displaycountry: true,
        displayurl: true,
        ...CoreConfigConstants.sitefindersettings,
    };
    private readonly searchFnc = this.utils.debounce((search: string) => this.findSites(search), SEARCH_DELAY);
    private lastSearch = 0;
    /** Somebody else may have written it. With what the user has agreed to, if there was anything to ask. */
    private scanned?: { url: string; agreedUrl?: string };

    ngOnInit(): void {
        if (getSeveralFixedSites().length) {
            this.offerFixedSites();
        } else if (CoreConfigConstants.enableonboarding && !this.app.isIOS() && !this.app.isMac()) {
            void this.welcome();
        }
    }

    brelvoUrlValidator(): ValidatorFn {
        return ({ value }): ValidationErrors | null => {
            const text = String(value ?? '').trim();
            const isValid =
                (text.length >= MIN_SEARCH_LENGTH && CoreUrl.isValidBrelvoUrl(text)) ||
                !!this.sitesProvider.getDemoSiteData(text);

            return isValid ? null : { siteUrl: { value } };
        };
    }

    protected searchSite(text: string): void {
        if (CoreConfigConstants.sitedirectory) {
            // What is still being looked for is no longer what is typed.
            this.lastSearch++;
            this.loadingSites.set(text.trim().length >= MIN_SEARCH_LENGTH);
            this.searchFnc(text);
        }
    }

    async connect(event: Event | undefined, url: string, foundSite?: CoreLoginSiteInfo): Promise<void> {
        event?.preventDefault();
        event?.stopPropagation();
        this.app.closeKeyboard();

        const address = url.trim();
        if (!address) {
            void this.domUtils.showErrorModal('core.login.siteurlrequired', true);
        } else if (!this.app.isOnline()) {
            void this.domUtils.showErrorModal('core.networkerrormsg', true);
        } else if (EXAMPLE_SITE.test(address)) {
            void this.showLoginIssue(undefined, this.translate.instant('core.login.errorexampleurl'));
        } else {
            const demoSite = this.sitesProvider.getDemoSiteData(address);
            const modal = this.domUtils.showModalLoading();
            try {
                await (demoSite ? this.loginDemoSite(demoSite) : this.checkAndLogin(address, foundSite));
            } finally {
                void modal.dismiss();
            }
        }
    }

    protected async showInstructionsAndScanQR(): Promise<void> {
        if (await this.qr.explain()) {
            await this.scanQR();
        }
    }

    async scanQR(): Promise<void> {
        const text = await this.qr.scan();
        if (!text) {
            return;
        }

        if (isCustomURL(text)) {
            const urlSchemes = await this.urlSchemes();
            try {
                await urlSchemes.handleCustomURL(text);
            } catch (error) {
                const failure = error as CoreCustomURLSchemesHandleError;
                const isRefused = this.domUtils.isCanceledError(failure.error);
                if (!isRefused && failure.data?.isAuthenticationURL && failure.data.siteUrl) {
                    await this.treatErrorInAuthenticationCustomURL(failure, failure.data.siteUrl);
                } else {
                    urlSchemes.treatHandleCustomURLError(failure);
                }
            }
        } else if (!this.qr.refuseOtherScheme(text)) {
            await this.connectToScanned(text);
        }
    }

    protected showHelp(): void {
        void this.modals.open('CoreLoginSiteHelpPage');
    }

    protected showOnboarding(): void {
        void this.modals.open('CoreLoginSiteOnboardingPage');
    }

    private offerFixedSites(): void {
        const { multisitesdisplay } = CoreConfigConstants;
        const sites = getFixedSites() as CoreLoginSiteInfo[];
        this.finderSettings.displayurl &&= multisitesdisplay !== 'listnourl';
        this.finderSettings.displayimage &&= sites.some(({ imageurl }) => !!imageurl);

        const automatic = sites.length > MAX_BUTTONS ? 'list' : 'buttons';
        const chosen = multisitesdisplay === 'listnourl' ? 'list' : multisitesdisplay;
        this.siteSelector.set(chosen === 'list' || chosen === 'buttons' ? chosen : automatic);
        this.fixedSites.set(this.extendCoreLoginSiteInfo(sites));
        this.siteForm.controls.siteUrl.setValue(sites[0].url);
    }

    private extendCoreLoginSiteInfo(sites: CoreLoginSiteInfo[]): CoreLoginSiteInfoExtended[] {
        return sites.map((site) => extendSiteInfo(site, this.finderSettings, (code) => this.utils.getCountryName(code)));
    }

    private async welcome(): Promise<void> {
        const isKnown = await this.config.get<number | boolean>(ONBOARDING_DONE, false);
        // Who has an account has long begun, and may be on the way into it.
        if (isKnown || (await this.sitesProvider.hasSites())) {
            return;
        }
        await this.modals.prepare();
        // With a slow network it comes late. Whoever has begun by then, or was led on by a link, needs no introduction.
        if (!this.isBegun && this.screen.isOnScreen()) {
            await this.modals.open('CoreLoginSiteOnboardingPage');
            // By then the toolkit has given the focus back to what had it before.
            setTimeout(() => this.formElement()?.nativeElement.querySelector('input')?.focus());
        }
    }

    private async findSites(search: string): Promise<void> {
        const number = ++this.lastSearch;
        const text = search.trim();
        const sites = text.length >= MIN_SEARCH_LENGTH ? await this.sitesProvider.findSites(text).catch(() => []) : undefined;
        if (number !== this.lastSearch) {
            // What was typed since then is searched already.
            return;
        }

        if (sites) {
            this.sites.set(this.extendCoreLoginSiteInfo(sites));
        }
        this.hasSites.set(!!sites?.length);
        this.loadingSites.set(false);
    }

    private async loginDemoSite({ url, username, password }: CoreDemoSite): Promise<void> {
        try {
            const { siteUrl, token, privateToken } = await this.sitesProvider.getUserToken(url, username, password);
            await this.sitesProvider.newSite(siteUrl, token, privateToken);
            this.domUtils.triggerFormSubmittedEvent(this.formElement(), true);
            await this.router.enter();
        } catch (error) {
            this.loginErrors.treatUserTokenError(url, error, username, password);
            if ((error as { loggedout?: boolean }).loggedout) {
                await this.nav.setRoot('CoreLoginSitesPage');
            }
        }
    }

    private async checkAndLogin(address: string, foundSite?: CoreLoginSiteInfo): Promise<void> {
        let found: FoundSite;
        try {
            found = await this.checkSite(address);
        } catch (error) {
            void this.showLoginIssue(address, error);

            return;
        }
        const isAgreed =
            address !== this.scanned?.url ||
            (await promiseWorks((await this.questions()).confirmSite(found.check.siteUrl, this.scanned.agreedUrl)));
        if (isAgreed) {
            await this.login(found, foundSite);
        }
    }

    /** Somebody who copied the address of a page wants to get there, on the site that it is on. */
    private async checkSite(address: string): Promise<FoundSite> {
        try {
            return { check: await this.sitesProvider.checkSite(address) };
        } catch (error) {
            const checks = CoreUrl.guessSites(address)
                .filter((guess) => guess !== address)
                .map(async (guess): Promise<FoundSite> => {
                    const check = await this.sitesProvider.checkSite(guess);
                    const typed = CoreUrl.removeProtocol(address);
                    const page = typed.startsWith(guess) ? typed.slice(guess.length) : '';

                    return { check, urlToOpen: page && check.siteUrl + page };
                });
            const found = (await Promise.allSettled(checks)).find((result) => result.status === 'fulfilled');
            if (!found) {
                throw error;
            }

            return found.value;
        }
    }

    private async login({ check, urlToOpen }: FoundSite, foundSite?: CoreLoginSiteInfo): Promise<void> {
        const { siteUrl, code, service, config, warning } = check;
        try {
            await this.sitesProvider.checkApplication(config);
        } catch {
            // It has told the user.
            return;
        }

        this.domUtils.triggerFormSubmittedEvent(this.formElement(), true);
        if (warning) {
            void this.domUtils.showErrorModal(warning, true, WARNING_TIME);
        }
        if (this.signOn.isSSOLoginNeeded(code)) {
            void this.signOn.confirmAndOpenBrowserForSSOLogin(siteUrl, code, service, config?.launchurl, { url: urlToOpen });
        } else {
            await this.nav.push('CoreLoginCredentialsPage', {
                siteUrl,
                siteConfig: config,
                urlToOpen,
                ...(foundSite && { siteName: foundSite.name, logoUrl: foundSite.imageurl }),
            });
        }
    }

    private async showLoginIssue(url: string | undefined, error: unknown): Promise<void> {
        const trouble = this.translate.instant('core.cannotconnecttrouble');
        const text = this.domUtils.getErrorMessage(error) ?? '';
        const isFound = this.sites().some((site) => site.url === url);
        // Many type the address of their school's homepage.
        const advice = isFound ? '' : this.translate.instant('core.cannotconnectverify');
        const reason =
            (error as CoreSiteLoginError).reason ?? (isFound ? '' : this.translate.instant('core.login.sitemaybedown'));
        const message = text === trouble ? [text, advice, reason].filter(Boolean).join(' ') : text;
        const link = url && this.urlUtils.buildLink(this.urlUtils.isAbsoluteURL(url) ? url : `https://${url}`, url);

        await this.domUtils.showAlertWithOptions({
            title: this.translate.instant('core.login.cannotconnect'),
            message: `<p>${message}</p>${link ? `<p class="padding">${link}</p>` : ''}`,
            buttons: [
                { text: this.translate.instant('core.needhelp'), handler: () => this.showHelp() },
                { text: this.translate.instant('core.tryagain'), role: 'cancel' },
            ],
        });
    }

    private async connectToScanned(text: string): Promise<void> {
        if (!(await this.navigation.isSiteUrlAllowed(text).catch(() => false))) {
            void this.domUtils.showErrorModal('core.errorurlschemeinvalidsite', true);

            return;
        }
        const url = text.trim();
        // A page of a site that the device knows, or of another one in a folder there: only that other one says so.
        const isKnown = (await this.sitesProvider.getSiteIdsFromUrl(this.urlUtils.formatURL(url))).length > 0;
        if (isKnown || (await promiseWorks((await this.questions()).confirmSite(url)))) {
            this.scanned = { url, agreedUrl: isKnown ? undefined : url };
            this.siteForm.controls.siteUrl.setValue(url);
            await this.connect(undefined, url);
        }
    }

    /** A code whose login has run out still names the site, where the user can log in with a password. */
    private async treatErrorInAuthenticationCustomURL(failure: CoreCustomURLSchemesHandleError, siteUrl: string): Promise<void> {
        const modal = this.domUtils.showModalLoading();
        this.siteForm.controls.siteUrl.setValue(siteUrl);
        try {
            const check = await this.sitesProvider.checkSite(siteUrl);
            await (await this.questions()).confirmSite(check.siteUrl, siteUrl);
            await this.sitesProvider.checkApplication(check.config);
            if (!this.signOn.isSSOLoginNeeded(check.code)) {
                await this.nav.push('CoreLoginCredentialsPage', { siteUrl: check.siteUrl, siteConfig: check.config });
            }
        } catch {
            // What went wrong first is told below.
        } finally {
            void modal.dismiss();
        }

        const hint = `<br><br>${this.translate.instant('core.login.youcanstillconnectwithcredentials')}`;
        (await this.urlSchemes()).treatHandleCustomURLError({
            error: this.textUtils.addTextToError(failure.error, hint),
            data: failure.data,
        });
    }
}
