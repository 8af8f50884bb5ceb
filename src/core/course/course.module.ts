import { inject, NgModule, Type } from '@angular/core';
import { Platform } from '@ionic/angular/platform';

import { CorePages } from '@navigation/pages';
import { CoreTagAreaDelegate } from '@core/tag/providers/area-delegate';
import { CoreAppProvider } from '@providers/app';
import { CoreCronDelegate } from '@providers/cron';
import { CoreEventsProvider } from '@providers/events';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCourseProvider } from './providers/course';
import { CoreCourseFormatDelegate } from './providers/format-delegate';
import { CoreCourseLogCronHandler } from './providers/log-cron-handler';
import { CoreCourseLogHelperProvider } from './providers/log-helper';
import { CoreCourseModuleDelegate } from './providers/module-delegate';
import { CoreCourseModulePrefetchDelegate } from './downloads/module-prefetch-delegate';
import { CoreCourseModulesTagAreaHandler } from './providers/modules-tag-area-handler';
import { CoreCourseOfflineProvider } from './providers/offline';
import { CoreCourseOptionsDelegate } from './providers/options-delegate';
import { CoreCourseSyncProvider } from './providers/sync';
import { CoreCourseTagAreaHandler } from './providers/tag-area-handler';

const PAGES = {
    CoreCourseSectionPage: () => import('./pages/section/section').then((m) => m.CoreCourseSectionPage),
    CoreCourseContentsPage: () => import('./pages/contents/contents').then((m) => m.CoreCourseContentsPage),
    CoreCourseSectionSelectorPage: () =>
        import('./pages/section-selector/section-selector').then((m) => m.CoreCourseSectionSelectorPage),
    CoreCourseListModTypePage: () => import('./pages/list-mod-type/list-mod-type').then((m) => m.CoreCourseListModTypePage),
    CoreCourseUnsupportedModulePage: () =>
        import('./pages/unsupported-module/unsupported-module').then((m) => m.CoreCourseUnsupportedModulePage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_COURSE_PROVIDERS = [
    CoreCourseProvider,
    CoreCourseLogHelperProvider,
    CoreCourseFormatDelegate,
    CoreCourseModuleDelegate,
    CoreCourseModulePrefetchDelegate,
    CoreCourseOptionsDelegate,
    CoreCourseOfflineProvider,
    CoreCourseSyncProvider,
] as const;

/** How long the start of a session is left alone, in milliseconds. */
const LOG_DELAY = 1000;

@NgModule()
export class CoreCourseModule {
    constructor() {
        const cron = inject(CoreCronDelegate);
        const logHandler = inject(CoreCourseLogCronHandler);
        const utils = inject(CoreUtilsProvider);

        inject(CorePages).register(PAGES);
        // They listen to events and declare tables, so they are there before the first account is opened.
        CORE_COURSE_PROVIDERS.forEach((service) => inject(service as Type<unknown>));
        if (CoreAppProvider.isAutomated()) {
            Object.assign(window, {
                courseProvider: inject(CoreCourseProvider),
                courseLogHelper: inject(CoreCourseLogHelperProvider),
            });
        }
        cron.register(logHandler);

        const tagAreas = inject(CoreTagAreaDelegate);
        tagAreas.registerHandler(inject(CoreCourseTagAreaHandler));
        tagAreas.registerHandler(inject(CoreCourseModulesTagAreaHandler));

        // Without a site, or with a session that has ended, there is nothing to log.
        const logSoon = () =>
            setTimeout(() => void utils.ignoreErrors(cron.forceCronHandlerExecution(logHandler.name)), LOG_DELAY);
        inject(Platform).resume.subscribe(logSoon);
        inject(CoreEventsProvider).on(CoreEventsProvider.LOGIN, logSoon);
    }
}
