/*
 * Builds a signup form out of what the site says it needs, checks it and sends it to create an
 * account. Loading goes from the public config through the question of age to the signup settings,
 * each step relying on the one before. The settings add controls to the form and are published
 * last, so their presence means that the form is complete. Where the site wants an age first, that
 * answer decides whether the form opens. Requests carry the site's address, as there is no account
 * yet to speak for.
 */
import { ChangeDetectionStrategy, Component, ElementRef, inject, input, OnInit, signal, viewChild } from '@angular/core';
import { AbstractControl, FormControl, FormGroup, ReactiveFormsModule, ValidationErrors, Validators } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreScreen } from '@navigation/screen';
import type { CoreSitePublicConfig } from '@providers/site';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CoreRecaptchaComponent } from '@components/recaptcha/recaptcha';
import { CoreShowPasswordComponent } from '@components/show-password/show-password';
import { CoreConfigConstants } from '@configconstants';
import { CoreUserProfileFieldComponent } from '@core/user/components/profile-field/profile-field';
import { CoreUserProfileFieldDelegate } from '@core/user/providers/profile-field-delegate';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreLinkDirective } from '@directives/link';
import { CoreFeatures } from '@providers/features';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreIframeUtilsProvider } from '@providers/utils/iframe';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreCountry, CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSProvider } from '@providers/ws';
import { CoreNamePipe } from '@pipes/name';

import { CoreInputErrorsMessages } from '@components/input-errors/input-errors';
import { CoreLoginErrors } from '../../providers/login-errors';
import {
    CoreLoginProfileField,
    CoreLoginSignupCategory,
    formatProfileFieldsForSignup,
    isEmailSignupDisabled,
} from '../../providers/site-settings';
import { CoreLoginSignOn } from '../../providers/sign-on';

/**
 * The site's answer about its form. The optional parts switch things on: a policy adds a checkbox
 * and a captcha key makes an answer compulsory.
 */
interface SignupSettings {
    /**
     * Each name becomes a required control and picks its own error text.
     */
    namefields: string[];
    profilefields?: CoreLoginProfileField[];
    sitepolicy?: string;
    defaultcity?: string;
    country?: string;
    recaptchapublickey?: string;
    passwordpolicy?: string;
}

/**
 * A refusal arrives as success false with warnings, not as a rejected call, so create() has to
 * handle both.
 */
interface SignupResponse {
    success: boolean;
    warnings?: { message: string }[];
}

/** How an account is made here; the site offers other ways on its own pages. */
const METHOD = 'email';

/** Lets somebody without an account make one on a site that confirms it by e-mail. */
@Component({
    selector: 'page-core-login-email-signup',
    templateUrl: './email-signup.html',
    styleUrls: ['../login.scss', './email-signup.scss'],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreBackButtonComponent,
        CoreFormatTextDirective,
        CoreInputErrorsComponent,
        CoreLinkDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreMarkRequiredComponent,
        CoreRecaptchaComponent,
        CoreShowPasswordComponent,
        CoreUserProfileFieldComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonToolbar,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class CoreLoginEmailSignupPage implements OnInit {
    readonly siteUrl = input.required<string>();
    /** A link of the site to open once the new user is in. */
    readonly urlToOpen = input<string>();

    /**
     * Turns true after the first attempt even if it failed; loadError tells the two apart.
     */
    protected readonly settingsLoaded = signal(false);
    /** Why there is no form; empty once there is one. */
    protected readonly loadError = signal('');
    protected readonly siteConfig = signal<CoreSitePublicConfig | undefined>(undefined);
    protected readonly siteName = signal<string | undefined>(undefined);
    /**
     * Filled as soon as the config is in, so the site's own page can be offered even when a later
     * step fails.
     */
    protected readonly signupUrl = signal('');
    /**
     * Set at the very end of loading. create() refuses to send anything while it is undefined.
     */
    protected readonly settings = signal<SignupSettings | undefined>(undefined);
    protected readonly categories = signal<CoreLoginSignupCategory[]>([]);
    protected readonly countries = signal<CoreCountry[]>([]);
    /** Whether the user must first say how old they are. Unset until the site has told. */
    protected readonly ageDigitalConsentVerification = signal<boolean | undefined>(undefined);
    /**
     * Goes up when the site calls the user a minor, and nothing in this class takes it down again.
     */
    protected readonly isMinor = signal(false);
    /** Whether there is a way to fill in everything that the site wants to know. */
    protected readonly allRequiredSupported = signal(true);

    /**
     * Emptied by putting in a new object, because a signal does not notice a property that changes
     * inside the old one.
     */
    protected readonly captcha = signal({ recaptcharesponse: '' });
    /**
     * Age is kept as text, as typed, and turned into a number only when it is sent.
     */
    protected readonly ageVerificationForm = new FormGroup({
        age: new FormControl('', { nonNullable: true, validators: Validators.required }),
        country: new FormControl('', { nonNullable: true, validators: Validators.required }),
    });
    /** The site decides about further fields. */
    protected readonly signupForm: FormGroup = new FormGroup({
        username: new FormControl('', { nonNullable: true, validators: Validators.required }),
        password: new FormControl('', { nonNullable: true, validators: Validators.required }),
        email: new FormControl('', { nonNullable: true, validators: [Validators.required, Validators.email] }),
        email2: new FormControl('', {
            nonNullable: true,
            validators: [Validators.required, Validators.email, repeats('email')],
        }),
    });

    private readonly nav = inject(NavController);
    private readonly page = inject(NAV_PAGE);
    private readonly screen = new CoreScreen();
    private readonly iframes = inject(CoreIframeUtilsProvider);
    private readonly features = inject(CoreFeatures);
    private readonly sites = inject(CoreSitesProvider);
    private readonly ws = inject(CoreWSProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly loginErrors = inject(CoreLoginErrors);
    private readonly signOn = inject(CoreLoginSignOn);
    private readonly profileFields = inject(CoreUserProfileFieldDelegate);
    private readonly content = viewChild.required(IonContent);
    private readonly ageFormElement = viewChild<ElementRef<HTMLFormElement>>('ageForm');
    private readonly signupFormElement = viewChild<ElementRef<HTMLFormElement>>('signupFormEl');

    /**
     * These texts are fetched during creation, so loginErrors has to be injected above them.
     */
    protected readonly usernameErrors = this.loginErrors.getErrorMessages('core.login.usernamerequired');
    protected readonly passwordErrors = this.loginErrors.getErrorMessages('core.login.passwordrequired');
    protected readonly emailErrors = this.loginErrors.getErrorMessages('core.login.missingemail');
    protected readonly email2Errors = this.loginErrors.getErrorMessages(
        'core.login.missingemail',
        undefined,
        'core.login.emailnotmatch',
    );
    protected readonly policyErrors = this.loginErrors.getErrorMessages('core.login.policyagree');
    protected readonly namefieldsErrors = signal<Record<string, CoreInputErrorsMessages>>({});

    constructor() {
        const { email, email2 } = this.signupForm.controls;
        // Angular validates a control when its own value changes. Without this, two equal
        // addresses would still count as equal after the first one was edited.
        email.valueChanges.subscribe(() => email2.updateValueAndValidity());
    }

    async ngOnInit(): Promise<void> {
        await this.fetchData();
        // Reached after a failed load too, since fetchData turns errors into state.
        this.settingsLoaded.set(true);
    }

    /**
     * Asks the site whether this age counts as a minor in this country. The answer either stops
     * the user or opens the form with the country carried over.
     */
    async verifyAge(event?: Event): Promise<void> {
        event?.preventDefault();
        event?.stopPropagation();
        if (!this.ageVerificationForm.valid) {
            void this.domUtils.showErrorModal('core.errorinvalidform', true);

            return;
        }

        const { age, country } = this.ageVerificationForm.getRawValue();
        const form = this.ageFormElement();
        const modal = this.domUtils.showModalLoading('core.sending', true);
        try {
            // Only leading whole digits count: "16" and "16.5" are both sent as 16.
            const { status } = await this.call<{ status: boolean }>('core_auth_is_minor', { age: parseInt(age, 10), country });
            // The form was submitted whatever the verdict, so this comes before the branch.
            this.domUtils.triggerFormSubmittedEvent(form, true);
            if (status) {
                // The consent flag stays true here, so the age question is not marked as done.
                this.isMinor.set(true);
            } else {
                // The control exists only once completeFormGroup has run, hence the optional call.
                this.signupForm.get('country')?.setValue(country);
                this.ageDigitalConsentVerification.set(false);
            }
        } catch {
            // Neither flag has changed at this point, so the user can simply try again.
            void this.domUtils.showErrorModal('core.login.errorverifyage', true);
        } finally {
            void modal.dismiss();
        }
    }

    /**
     * Sends the form once everything is valid. The page closes only on success; a refusal or an
     * error leaves it open with the typed values in place.
     */
    async create(event?: Event): Promise<void> {
        event?.preventDefault();
        event?.stopPropagation();

        const settings = this.settings();
        // The captcha is not a control of the form, so the form's validity says nothing about it.
        // Without a key this is false.
        const isCaptchaMissing = !!settings?.recaptchapublickey && !this.captcha().recaptcharesponse;
        if (!settings || !this.signupForm.valid || isCaptchaMissing) {
            this.showFormErrors();

            return;
        }

        const form = this.signupFormElement();
        const modal = this.domUtils.showModalLoading('core.sending', true);
        try {
            // Inside the try, because collecting the data can fail as well, for instance while the
            // redirect is prepared.
            const data = await this.getSignupData(settings);
            const { success, warnings } = await this.call<SignupResponse>('auth_email_signup_user', data);
            if (success) {
                this.domUtils.triggerFormSubmittedEvent(form, true);
                // Takes the address from the data that was sent, which is trimmed, and not from
                // the field.
                const message = this.translate.instant('core.login.emailconfirmsent', { $a: data['email'] });
                void this.domUtils.showAlert(this.translate.instant('core.success'), message);
                await this.nav.leave(this.page);
            } else {
                // An answer counts once.
                this.captcha.set({ recaptcharesponse: '' });
                // Only the first warning is used. With none, the message is undefined and the
                // general text for an account that was not added is the fallback.
                const [warning] = warnings ?? [];
                const isWrongCaptcha = warning?.message === 'incorrect-captcha-sol';
                const key = isWrongCaptcha ? 'core.login.recaptchaincorrect' : 'core.login.usernotaddederror';
                // The captcha warning is a code and not a sentence, so it is dropped in favour of
                // the translated text.
                void this.domUtils.showErrorModalDefault(isWrongCaptcha ? undefined : warning?.message, key, true);
            }
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.login.usernotaddederror', true);
        } finally {
            void modal.dismiss();
        }
    }

    protected openInBrowser(): void {
        this.utils.openInBrowser(this.signupUrl());
    }

    /**
     * Loads everything the form depends on, and can be run again after a failure, as success
     * clears the error.
     */
    protected async fetchData(): Promise<void> {
        try {
            const config = await this.screen.ask(() => this.sites.getSitePublicConfig(this.siteUrl()));
            this.signupUrl.set(this.textUtils.concatenatePaths(config.httpswwwroot, 'login/signup.php'));
            // A site without this kind of signup has nothing to show, so the page says so and
            // leaves before asking for settings.
            if (!this.treatSiteConfig(config)) {
                const method = this.translate.instant('core.login.auth_email');
                void this.domUtils.showErrorModal(this.translate.instant('core.login.signupplugindisabled', { $a: method }));
                await this.nav.leave(this.page);

                return;
            }
            // Undefined means that the config did not say; true or false is taken as it stands and
            // saves the request.
            if (this.ageDigitalConsentVerification() === undefined) {
                const answer = await this.call<{ status: boolean }>(
                    'core_auth_is_age_digital_consent_verification_enabled',
                ).catch(() => undefined);
                // A failed request gives undefined, which becomes false here, so the user goes on
                // without the age question.
                this.ageDigitalConsentVerification.set(!!answer?.status);
            }
            await this.getSignupSettings();
            this.loadError.set('');
        } catch (error) {
            // An unsupported required field has its own signal, so loadError stays as it was in
            // that case.
            if (this.allRequiredSupported()) {
                // The error's own message is used only if it has one; otherwise the general text
                // takes its place.
                const own = this.textUtils.getErrorMessageFromError(error) && this.domUtils.getErrorMessage(error);
                this.loadError.set(own || this.translate.instant('core.errorloadingcontent'));
            }
        }
    }

    /**
     * Returns whether signup by this method is open. On false no signal has been touched, so the
     * caller can leave without tidying up.
     */
    private treatSiteConfig(config?: CoreSitePublicConfig): boolean {
        if (config?.registerauth !== METHOD || isEmailSignupDisabled(config)) {
            return false;
        }

        this.siteConfig.set(config);
        this.siteName.set(CoreConfigConstants.sitename || config.sitename);
        // May be undefined, which is what makes fetchData ask separately.
        this.ageDigitalConsentVerification.set(config.agedigitalconsentverification);
        this.ageVerificationForm.controls.country.setValue(config.country ?? '');

        return true;
    }

    /**
     * Rejects if the form could not be completed by the user, and otherwise prepares lists, texts
     * and controls before it publishes the settings.
     */
    private async getSignupSettings(): Promise<void> {
        // The fields of profiles are features, which may not be there yet.
        const [settings] = await Promise.all([this.call<SignupSettings>('auth_email_get_signup_settings'), this.features.load()]);
        // A site gives the answer to its security question to its own pages only.
        const isCaptchaOutOfReach = !!settings.recaptchapublickey && !this.iframes.hearsFrame(this.siteUrl());
        if (isCaptchaOutOfReach || this.profileFields.hasRequiredUnsupportedField(settings.profilefields)) {
            // Must be set before the throw, because the catch in fetchData reads it to decide
            // whether to show a load error.
            this.allRequiredSupported.set(false);
            throw this.translate.instant('core.login.signuprequiredfieldnotsupported');
        }

        this.categories.set(formatProfileFieldsForSignup(settings.profilefields));
        // An answer from an earlier load is not carried over.
        this.captcha.set({ recaptcharesponse: '' });
        const ageCountry = this.ageVerificationForm.controls.country;
        // The country of the public config comes first: with "FR" there and "ES" in the settings
        // it stays "FR", and with an empty one it becomes "ES".
        ageCountry.setValue(ageCountry.value || settings.country || '');
        // The key is made from the field's name, so firstname looks for
        // core.login.missingfirstname.
        this.namefieldsErrors.set(
            Object.fromEntries(
                settings.namefields.map((name) => [name, this.loginErrors.getErrorMessages(`core.login.missing${name}`)]),
            ),
        );
        // Awaited before any control is added, so a failure here leaves the form without its
        // further fields and without settings.
        this.countries.set(await this.utils.getCountryListSorted());
        this.completeFormGroup(settings);
        // Last on purpose: create() takes this as the sign that the controls above are in place.
        this.settings.set(settings);
    }

    /**
     * Adds the fields that depend on the site. Angular's addControl keeps a control that already
     * exists, so a second load does not wipe what the user has typed.
     */
    private completeFormGroup(settings: SignupSettings): void {
        const add = (name: string, value: unknown, required = false) =>
            this.signupForm.addControl(name, new FormControl(value, required ? Validators.required : null));
        // City and country start from the site's defaults and may stay empty; only the name fields
        // are required.
        add('city', settings.defaultcity ?? '');
        add('country', settings.country ?? '');
        settings.namefields.forEach((name) => add(name, '', true));
        if (settings.sitepolicy) {
            // Validators.required would do for text, but a checkbox that was never ticked holds
            // false, and requiredTrue accepts nothing but true. Without a policy there is no such
            // control to block the form.
            this.signupForm.addControl('policyagreed', new FormControl(false, Validators.requiredTrue));
        }
    }

    /**
     * Turns the form into the arguments of the signup call. It waits for the redirect and the
     * profile fields, so it can reject.
     */
    private async getSignupData(settings: SignupSettings): Promise<Record<string, unknown>> {
        const values = this.signupForm.value as Record<string, string>;
        // A field that the site did not ask for is undefined here and becomes an empty string.
        const clean = (value?: string) => this.textUtils.cleanTags(value ?? '');
        const launchUrl = this.siteConfig()?.launchurl;

        // Name and e-mail lose the spaces around them and the name goes to lower case, so " Ana "
        // is sent as "ana"; the password stays as typed. Spreading undefined or an empty string
        // adds nothing, so without a launch address there is no redirect key at all, and the
        // captcha answer works the same way.
        return {
            username: values['username'].trim().toLowerCase(),
            password: values['password'],
            firstname: clean(values['firstname']),
            lastname: clean(values['lastname']),
            email: values['email'].trim(),
            city: clean(values['city']),
            country: values['country'],
            // The page that confirms the address then leads back into the app.
            ...(launchUrl && {
                redirect: await this.signOn.prepareForSSOLogin(
                    this.siteUrl(),
                    this.sites.determineService(this.siteUrl()),
                    launchUrl,
                    { url: this.urlToOpen() },
                ),
            }),
            ...(settings.recaptchapublickey && { recaptcharesponse: this.captcha().recaptcharesponse }),
            customprofilefields: await this.profileFields.getDataForFields(settings.profilefields, true, METHOD, values),
        };
    }

    /** Also says what is wrong with fields that the user has not come to. */
    private showFormErrors(): void {
        // The whole form is marked, as errors of untouched fields would otherwise have no sign
        // that they are due.
        Object.values(this.signupForm.controls).forEach((control: AbstractControl) => control.markAsDirty());
        // The modal is the fallback for when scrolling reports no faulty input.
        if (!this.domUtils.scrollToInputError(this.content())) {
            void this.domUtils.showErrorModal('core.errorinvalidform', true);
        }
    }

    /**
     * The address comes from the page's input and not from a current site, since nobody is logged
     * in to this one.
     */
    private call<T>(method: string, data: object = {}): Promise<T> {
        return this.ws.callAjax<T>(method, data, { siteUrl: this.siteUrl() });
    }
}

/** Tells when a field does not repeat what another one says. */
function repeats(name: string) {
    // An empty field passes, because the required validator already covers it. Spaces at either
    // end are ignored but upper and lower case are not, so "Ana" and "ana" differ.
    return (control: AbstractControl<string>): ValidationErrors | null =>
        control.value && control.value.trim() !== control.parent?.get(name)?.value.trim() ? { pattern: true } : null;
}
