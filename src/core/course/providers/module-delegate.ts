import { inject, Injector, Service } from '@angular/core';

import { CoreDelegate } from '@providers/delegate';
import { trackProperties } from '@classes/tracked-record';
import { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import { CoreCourseProvider } from './course';
import { CoreCourseModuleDefaultHandler } from './module-default-handler';
import { CoreCourseModuleHandler, CoreCourseModuleHandlerData, CoreCourseModuleMainComponentType } from './module-handler';
import { CoreCourseModuleData } from './records';

export * from './module-handler';

/** What handlers may change in their records after they gave them. */
const CHANGING_DATA = ['icon', 'title', 'a11yTitle', 'showDownloadButton', 'loading', 'extraBadge', 'extraBadgeColor'] as const;

/** Knows how each type of activity and resource is shown and opened on the current site. */
@Service()
export class CoreCourseModuleDelegate extends CoreDelegate<CoreCourseModuleHandler> {
    protected override readonly handlerNameProperty = 'modName';
    protected override readonly featurePrefix = 'CoreCourseModuleDelegate_';
    protected override readonly defaultHandler: CoreCourseModuleHandler = inject(CoreCourseModuleDefaultHandler);

    private readonly courseProvider = inject(CoreCourseProvider);

    constructor() {
        super('CoreCourseModuleDelegate');
    }

    /** How a module is shown. Screens may bind to the record: they follow what its handler changes in it later. */
    getModuleDataFor(
        modname: string,
        module: CoreCourseModuleData,
        courseId: number,
        sectionId?: number,
        forCoursePage?: boolean,
    ): CoreCourseModuleHandlerData {
        const data = this.askForData(this.getHandler(modname, true), module, courseId, sectionId, forCoursePage);
        data.buttons?.forEach((button) => trackProperties(button, ['hidden']));

        return trackProperties(data, CHANGING_DATA);
    }

    /** Nothing for a module that the app cannot show. */
    async getMainComponent(
        injector: Injector,
        course: CoreCoursesAnyCourse,
        module: CoreCourseModuleData,
    ): Promise<CoreCourseModuleMainComponentType | undefined> {
        return this.getHandler(module.modname, true)?.getMainComponent(injector, course, module);
    }

    /** What a type says of one of the features `FEATURE_...` of `CoreConstants`. */
    supportsFeature<T>(modname: string, feature: string, defaultValue: T): T {
        const handler = this.getHandler(modname, true);
        const answer = handler?.supportsFeature ? handler.supportsFeature(feature) : handler?.supportedFeatures?.[feature];

        return (answer as T | undefined) ?? defaultValue;
    }

    /** Whether a course that consists of one module shows its own refresher. */
    displayRefresherInSingleActivity(modname: string): boolean {
        return this.getHandler(modname, true)?.displayRefresherInSingleActivity?.() ?? true;
    }

    /** @param modicon Address of the site's icon. */
    getModuleIconSrc(modname: string, modicon?: string): string {
        return this.getHandler(modname, true)?.getIconSrc?.() || this.courseProvider.getModuleIconSrc(modname, modicon);
    }

    /** Whether the site has turned the type off. */
    isModuleDisabledInSite(modname: string): boolean {
        const handler = this.getHandler(modname);
        const site = this.sitesProvider.getCurrentSite();

        return !!handler && !!site && this.isFeatureDisabled(handler, site);
    }

    /** One module that its handler cannot cope with must not take the whole course page with it. */
    private askForData(
        handler: CoreCourseModuleHandler | undefined,
        ...args: Parameters<CoreCourseModuleHandler['getData']>
    ): CoreCourseModuleHandlerData {
        try {
            return (handler ?? this.defaultHandler).getData(...args);
        } catch (error) {
            this.logger.error(`Handler '${handler?.name}' cannot show module ${args[0].id}`, error);

            return this.defaultHandler.getData(...args);
        }
    }
}
