import { inject, Injector, SecurityContext, Service } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import type { AlertButton, ToastOptions } from '@ionic/angular';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom, ReplaySubject } from 'rxjs';

import { DeviceInAppBrowser } from '@device/in-app-browser';
import { CoreCanceledError } from '@classes/canceled-error';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { injectLazy } from '@singletons/lazy-service';

import { treatAnchors } from './dom-html';
import {
    CoreAlertClosed,
    CoreAlertHandle,
    CoreAlertOptions,
    CoreAlertTitle,
    CoreLoadingHandle,
    CoreToastHandle,
} from './dom-types';
import { CoreTextUtilsProvider } from './text';

/** Work that ends sooner shows no loading overlay. */
const LOADING_DELAY = 40;
/**
 * How often people who wait are told whether that is because the site is silent, in milliseconds. What is stored shows sooner, and
 * then there is nothing to tell.
 */
export const SILENCE_INTERVAL = 4000;

/** How long a silent site may cover the screen, in milliseconds, when something is being changed there: that may take minutes to arrive. */
const LONGEST_COVER = 30_000;

/** The role of the button that says yes. */
const CONFIRM = 'confirm';

/** What opens as a whole. */
const SURFACES = 'ion-alert, ion-action-sheet, ion-loading, ion-modal, ion-popover, ion-toast, .ion-page';

/**
 * Keeps what is on screen now from being clicked or sent: until a loading overlay covers it, a second tap would begin the same
 * work once more. What opens later works as ever. Gives the way to end it.
 */
function holdClicks(): () => void {
    const covered = new Set(document.querySelectorAll(SURFACES));
    const hold = (event: Event) => {
        const surface = event.target instanceof Element && event.target.closest(SURFACES);
        // Clicks made by code are part of the work.
        if (event.isTrusted && (!surface || covered.has(surface))) {
            event.preventDefault();
            event.stopImmediatePropagation();
        }
    };
    const types = ['click', 'submit'];
    types.forEach((type) => document.addEventListener(type, hold, true));

    return () => types.forEach((type) => document.removeEventListener(type, hold, true));
}

/** Draws the alerts, toasts and loading overlays behind `CoreDomUtilsProvider`. */
@Service()
export class CoreDialogs {
    private readonly alerts = injectLazy(() => import('@ionic/angular/alert-controller').then((m) => m.AlertController));
    private readonly toasts = injectLazy(() => import('@ionic/angular/toast-controller').then((m) => m.ToastController));
    private readonly overlays = injectLazy(() => import('@ionic/angular/loading-controller').then((m) => m.LoadingController));
    private readonly browser = inject(DeviceInAppBrowser);
    private readonly events = inject(CoreEventsProvider);
    private readonly sanitizer = inject(DomSanitizer);
    private readonly translate = inject(TranslateService);
    private readonly injector = inject(Injector);

    /** The alerts on screen, by title and message. */
    private readonly displayedAlerts = new Map<string, Promise<CoreAlertHandle>>();
    /** Those that wait for an answer. */
    private readonly questions = new WeakSet<CoreAlertHandle>();
    private loadings = 0;

    /** Whether a loading overlay tells already why something takes long. */
    isLoading(): boolean {
        return this.loadings > 0;
    }

    /** One that is on screen, or about to be. */
    getAlert(): Promise<CoreAlertHandle> | undefined {
        return this.displayedAlerts.values().next().value;
    }

    /** Has at hand what draws them: without a network that would come too late to ask or warn anybody. */
    async prepare(): Promise<void> {
        await Promise.all([this.alerts(), this.toasts(), this.overlays()]);
    }

    async showAlert(options: CoreAlertOptions, autocloseTime = 0): Promise<CoreAlertHandle> {
        const text = this.injector.get(CoreTextUtilsProvider);
        const isHtml = text.hasHTMLTags(options.message ?? '');
        const original = options.message ?? '';
        // A message that cannot be prepared is shown as it came (and cleaned like all), for it may tell of the very trouble.
        const message = isHtml ? await text.formatText(original).catch(() => original) : original;

        const key = `${this.titleToHtml(options.title)}#${message}`;
        const displayed = this.displayedAlerts.get(key);
        if (displayed) {
            return displayed;
        }

        const created = this.createAlert({ ...options, message }, isHtml, () => {
            if (this.displayedAlerts.get(key) === created) {
                this.displayedAlerts.delete(key);
            }
        });
        this.displayedAlerts.set(key, created);
        created.catch(() => this.displayedAlerts.delete(key));

        const alert = await created;
        void options.closeAfter?.then(() => alert.dismiss());
        if (autocloseTime > 0) {
            setTimeout(() => void this.closeByItself(alert, options.buttons), autocloseTime);
        }

        return alert;
    }

    /**
     * Shows a question and resolves with the values of its inputs; undefined for a decline, however it was made. Nobody else answers
     * it: it closes with the account.
     */
    async ask(options: CoreAlertOptions, okText?: string, cancelText?: string): Promise<{ values: unknown } | undefined> {
        const shown = this.showAlert({
            ...options,
            buttons: [
                { text: cancelText || this.translate.instant('core.cancel'), role: 'cancel' },
                { text: okText || this.translate.instant('core.ok'), role: CONFIRM },
            ],
        });
        const account = this.events.on(CoreEventsProvider.LOGOUT, () => void shown.then((alert) => alert.dismiss()));
        try {
            const alert = await shown;
            // Whoever taps twice wants it done once.
            if (this.questions.has(alert)) {
                return undefined;
            }
            this.questions.add(alert);
            const { data, role } = await firstValueFrom(alert.willDismiss);

            return role === CONFIRM ? { values: data } : undefined;
        } finally {
            account.off();
        }
    }

    /** Shows an alert whose message is text and nothing else. */
    async showPlainAlert(message: string, buttons: AlertButton[]): Promise<CoreAlertHandle> {
        return this.createAlert({ message, buttons, cssClass: 'core-nohead' }, this.hasHtml(message));
    }

    showToast(message: string, duration: number, cssClass: string, dismissOnPageChange: boolean): CoreToastHandle {
        const options: ToastOptions = {
            message: this.hasHtml(message) ? this.injector.get(CoreTextUtilsProvider).toLine(message) : message,
            duration,
            position: 'bottom',
            positionAnchor: findVisible('.core-ion-tabs-bar[aria-orientation="horizontal"]'),
            cssClass: splitClasses(cssClass),
        };
        const toast = this.toasts().then((toasts) => toasts.create(options));
        const dismiss = async () => {
            document.removeEventListener('ionViewWillLeave', dismiss, true);
            await (await toast).dismiss();
        };
        if (dismissOnPageChange) {
            document.addEventListener('ionViewWillLeave', dismiss, true);
        }
        void toast.then(async (element) => {
            await element.present();
            await element.onDidDismiss();
            document.removeEventListener('ionViewWillLeave', dismiss, true);
        });

        return { dismiss };
    }

    showLoading(message: string): CoreLoadingHandle {
        let text = message;
        let dismissed = false;
        let overlay: HTMLIonLoadingElement | undefined;
        let question: Promise<CoreAlertHandle> | undefined;
        let mayCancel = false;
        let isLeft = false;
        const canceled = Promise.withResolvers<never>();
        canceled.promise.catch(() => undefined);

        const present = async () => {
            const element = await (await this.overlays()).create({ message: text, keyboardClose: false });
            if (dismissed) {
                element.remove();

                return;
            }
            overlay = element;
            element.message = text;
            await element.present();
        };
        const timer = setTimeout(() => void present(), LOADING_DELAY);
        const sites = this.injector.get(CoreSitesProvider);
        const start = performance.now();
        const watch = setInterval(() => {
            const isSilent = sites.getCurrentSite()?.isSilent();
            if (isSilent && (mayCancel || performance.now() - start > LONGEST_COVER)) {
                question ??= this.offerToLeave(mayCancel, () => {
                    document.addEventListener('ionViewWillLeave', () => (isLeft = true), { capture: true, once: true });
                    release();
                    canceled.reject(new CoreCanceledError());
                });
                void overlay?.dismiss().catch(() => undefined);
            } else if (overlay) {
                overlay.message = isSilent ? this.translate.instant('core.sitesilent') : text;
            }
        }, SILENCE_INTERVAL);
        const release = holdClicks();
        this.loadings++;

        return {
            get isLeft() {
                return isLeft;
            },
            dismiss: async () => {
                clearTimeout(timer);
                clearInterval(watch);
                release();
                if (!dismissed) {
                    dismissed = true;
                    this.loadings--;
                    await Promise.allSettled([overlay?.dismiss(), question?.then((alert) => alert.dismiss())]);
                }
            },
            orCancel: (work) => {
                mayCancel = true;

                return Promise.race([work, canceled.promise]);
            },
            setText: (newText) => {
                text = newText;
                if (overlay) {
                    overlay.message = newText;
                }
            },
        };
    }

    /**
     * @param isCancelled Whether nothing comes of what is awaited then. What changes something goes on.
     * @param leave Called however the alert is closed.
     */
    private async offerToLeave(isCancelled: boolean, leave: () => void): Promise<CoreAlertHandle> {
        const buttons = [{ text: this.translate.instant(isCancelled ? 'core.cancel' : 'core.ok') as string, role: 'cancel' }];
        const alert = await this.showPlainAlert(this.translate.instant('core.sitesilent'), buttons);
        alert.willDismiss.subscribe(leave);

        return alert;
    }

    private async createAlert(options: CoreAlertOptions, isHtml: boolean, onClosing?: () => void): Promise<CoreAlertHandle> {
        const title = typeof options.title === 'string' ? options.title : undefined;
        this.browser.releaseWindow();
        const alerts = await this.alerts();
        const element = await alerts.create({
            // A title that is a picture still needs a text, by which the dialog is named.
            header: title ?? (options.title ? this.translate.instant('core.error') : undefined),
            message: options.message ?? '',
            buttons: options.buttons ?? [],
            inputs: (options.inputs ?? []).map((input) => ({
                ...input,
                attributes: { 'aria-label': input.label ?? input.placeholder, ...input.attributes },
            })),
            cssClass: splitClasses(options.cssClass),
            // Where there is no title, the question itself is the dialog's name.
            ...(title?.trim() || (options.title && title === undefined)
                ? {}
                : {
                      htmlAttributes: {
                          'aria-label': this.injector.get(CoreTextUtilsProvider).toLine(options.message ?? ''),
                      },
                  }),
        });

        const willDismiss = new ReplaySubject<CoreAlertClosed>(1);
        const didDismiss = new ReplaySubject<CoreAlertClosed>(1);
        void element.onWillDismiss<{ values?: unknown }>().then(({ data, role }) => {
            onClosing?.();
            willDismiss.next({ data: data?.values, role });
            willDismiss.complete();
        });
        void element.onDidDismiss<{ values?: unknown }>().then(({ data, role }) => {
            didDismiss.next({ data: data?.values, role });
            didDismiss.complete();
        });

        if (options.title && title === undefined) {
            fill(element.querySelector('.alert-title'), this.titleToHtml(options.title));
        }
        if (isHtml) {
            const content = CoreHtmlCleaner.cleanToFragment(options.message!, { rich: false });
            treatAnchors(content, (url) => this.browser.openInSystem(url));
            element.querySelector('.alert-message')?.replaceChildren(content);
        }
        void element.present().then(() => focusInput(element));

        return { element, willDismiss, didDismiss, dismiss: (data, role) => element.dismiss({ values: data }, role) };
    }

    private async closeByItself(alert: CoreAlertHandle, buttons: CoreAlertOptions['buttons']): Promise<void> {
        if (await alert.dismiss()) {
            const cancel = buttons?.find(
                (button): button is AlertButton => typeof button !== 'string' && button.role === 'cancel' && !!button.handler,
            );
            void cancel?.handler?.(null);
        }
    }

    private hasHtml(message: string): boolean {
        return this.injector.get(CoreTextUtilsProvider).hasHTMLTags(message);
    }

    private titleToHtml(title: CoreAlertTitle | undefined): string {
        return typeof title === 'string' ? title : (this.sanitizer.sanitize(SecurityContext.HTML, title ?? null) ?? '');
    }
}

function splitClasses(cssClass = ''): string[] {
    return cssClass.split(/\s+/).filter(Boolean);
}

function findVisible(selector: string): HTMLElement | undefined {
    return [...document.querySelectorAll<HTMLElement>(selector)].find((element) => element.offsetHeight > 0);
}

/** Puts HTML of the app's own into an element. */
function fill(element: Element | null, html: string): void {
    if (element) {
        element.innerHTML = html;
    }
}

/** Whoever is asked for a text can type at once, and answer with the Enter key. */
function focusInput(element: HTMLElement): void {
    const inputs = element.querySelectorAll<HTMLInputElement>('input.alert-input');
    inputs[0]?.focus();
    inputs.forEach((input) =>
        input.addEventListener('keydown', (event) => {
            if (event.key === 'Enter') {
                event.preventDefault();
                element.querySelector<HTMLElement>('.alert-button:last-child')?.click();
            }
        }),
    );
}
