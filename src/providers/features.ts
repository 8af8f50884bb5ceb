import { EnvironmentInjector, inject, InjectionToken, runInInjectionContext, Service, Type } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreConfigConstants } from '@configconstants';
import { DeviceAppWindow } from '@device/app-window';

import { CoreLoggerProvider } from './logger';
import { CoreDomUtilsProvider } from './utils/dom';
import { getDataFromForm, supportsInputKeyboard } from './utils/dom-elements';

/** Fetches the modules of all features. Without it there are none, as in tests of single services. */
export const CORE_FEATURES = new InjectionToken<() => Promise<readonly Type<unknown>[]>>('The features of the app');

/** How long to wait before features that could not be fetched are asked for again, in milliseconds. */
const RETRY_DELAY = 2000;
/** How often a server may answer without the features coming, until the user is told. */
const ANSWERED_TRIES = 5;

/**
 * Plugs the features into the app. Their code is not a part of the first load: whoever has no account yet sees the first screen
 * without it, and for everybody else it comes while the databases are being opened.
 */
@Service()
export class CoreFeatures {
    private readonly appWindow = inject(DeviceAppWindow);
    private readonly fetch = inject(CORE_FEATURES, { optional: true });
    private readonly injector = inject(EnvironmentInjector);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFeatures');
    private readonly completion = Promise.withResolvers<void>();
    private loading?: Promise<void>;

    /** Completes like `load`, but asks for nothing. */
    readonly loaded = this.completion.promise;

    /** Completes when every feature has plugged itself in: its handlers, its pages and the tables of accounts. Never fails. */
    load(): Promise<void> {
        return (this.loading ??= this.plugIn());
    }

    /**
     * For whoever could not fetch a part of the app. Once the server holds another build, those of this one are gone: people are asked
     * whether to load the app anew, since they may be writing. Gives whether that is so.
     */
    async offerServersBuild(): Promise<boolean> {
        if (!(await this.appWindow.hasUpdate())) {
            return false;
        }
        const translate = this.injector.get(TranslateService);
        this.injector
            .get(CoreDomUtilsProvider)
            .showConfirm(translate.instant('core.updaterequired'), undefined, translate.instant('core.updatenow'))
            .then(
                () => this.appWindow.reload(),
                () => undefined,
            );

        return true;
    }

    private async plugIn(): Promise<void> {
        for (const feature of await this.fetchFeatures()) {
            try {
                runInInjectionContext(this.injector, () => new feature());
            } catch (error) {
                this.logger.error(`The app goes on without ${feature.name}`, error);
            }
        }
        this.completion.resolve();
    }

    private async fetchFeatures(): Promise<readonly Type<unknown>[]> {
        for (let answered = 0; ;) {
            try {
                return (await this.fetch?.()) ?? [];
            } catch (error) {
                this.logger.error('The features could not be fetched', error);
                if ((await this.followServer()) && ++answered === ANSWERED_TRIES) {
                    await this.giveUp();
                }
                await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY));
            }
        }
    }

    /** Where the server holds a newer build by now, a page that is loaded afresh fits it. Gives whether it answers, and that is no help. */
    private async followServer(): Promise<boolean> {
        const answers = await fetch(document.baseURI, { cache: 'no-store' }).then(
            ({ ok }) => ok,
            () => false,
        );
        if (!answers || isWriting()) {
            return false;
        }

        return !(
            (await this.appWindow.hasUpdate()) && this.appWindow.reloadOnce('Features', CoreConfigConstants.compilationtime)
        );
    }

    /** What fails again and again does not mend itself, as in a browser that cannot run it. The user says when to try once more. */
    private async giveUp(): Promise<never> {
        const alert = await this.injector.get(CoreDomUtilsProvider).showErrorModal('core.unexpectederror', true);
        alert?.willDismiss.subscribe(() => this.appWindow.reload());

        return new Promise(() => undefined);
    }
}

/** Whether a fresh page would lose what somebody is just writing, perhaps in the field before this one. */
function isWriting(): boolean {
    const field = document.activeElement as HTMLInputElement | null;

    return supportsInputKeyboard(field) && (!field?.form || Object.values(getDataFromForm(field.form)).some(Boolean));
}
