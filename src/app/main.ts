import './early-start';

import {
    ApplicationConfig,
    EnvironmentInjector,
    ErrorHandler,
    inject,
    provideAppInitializer,
    provideZonelessChangeDetection,
    runInInjectionContext,
} from '@angular/core';
import { bootstrapApplication, EVENT_MANAGER_PLUGINS } from '@angular/platform-browser';
import { provideTranslateCompiler, provideTranslateLoader, provideTranslateService, TranslateService } from '@ngx-translate/core';

import { provideCoreHttpClient } from '@classes/interceptor';
import { corePageTransition } from '@classes/page-transition';
import { browserDeviceServices, browserStart } from '@core/platform/device-services';
import { CorePlatformModule } from '@core/platform/platform.module';
import { CoreLoginModule } from '@core/login/login.module';
import { CoreDrawnEntries } from '@navigation/drawn-entries';
import { CoreErrorHandler } from '@navigation/drawn-pages';
import { CORE_FEATURES } from '@providers/features';
import { CoreLangCompiler } from '@providers/lang-plurals';
import { CoreLangLoader } from '@providers/lang-tables';
import { nextStep } from '@singletons/idle';

import { BrelvoMobileApp } from './app.component';
import { AppModule } from './app.module';
import { askedFromBelow } from './asked-from-below';
import { provideToolkit } from './toolkit';

const config: ApplicationConfig = {
    providers: [
        provideAppInitializer(async () => {
            const injector = inject(EnvironmentInjector);
            await nextStep();
            // It takes in all texts, for whoever asks for it first.
            injector.get(TranslateService);
            for (const part of [CorePlatformModule, CoreLoginModule, AppModule]) {
                await nextStep();
                runInInjectionContext(injector, () => new part());
            }
            await nextStep();
        }),
        provideZonelessChangeDetection(),
        { provide: ErrorHandler, useExisting: CoreErrorHandler },
        { provide: EVENT_MANAGER_PLUGINS, useExisting: CoreDrawnEntries, multi: true },
        provideCoreHttpClient(),
        provideToolkit({
            useSetInputAPI: true,
            navAnimation: corePageTransition,
            // Its own animations are out of reach of the style sheet that stops all others.
            animated: !window.matchMedia('(prefers-reduced-motion: reduce)').matches,
            innerHTMLTemplatesEnabled: false,
        }),
        provideTranslateService({
            fallbackLang: 'en',
            loader: provideTranslateLoader(CoreLangLoader),
            compiler: provideTranslateCompiler(CoreLangCompiler),
        }),
        ...browserDeviceServices,
        browserStart,
        askedFromBelow,
        { provide: CORE_FEATURES, useValue: () => import('./account-screens').then((m) => m.allFeatures) },
    ],
};

/** Nobody asks for it: it has the builder divide the first load there. */
export const firstHalf = () => import('./first-half');

nextStep()
    .then(() => bootstrapApplication(BrelvoMobileApp, config))
    .catch((error) => console.error(error));
