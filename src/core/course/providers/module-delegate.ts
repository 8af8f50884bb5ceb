import { inject, Injector, Service } from '@angular/core';

import { CoreDelegate } from '@providers/delegate';
import { trackProperties } from '@classes/tracked-record';
import { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreCourseProvider } from './course';
import { CoreCourseModuleDefaultHandler } from './module-default-handler';
import {
    CoreCourseModuleAction,
    CoreCourseModuleHandler,
    CoreCourseModuleHandlerData,
    CoreCourseModuleMainComponentType,
} from './module-handler';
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
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly plugins = inject(CoreSitePluginsLoading);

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
        const handler = this.getHandler(modname, true);
        const data = this.askForData(handler, module, courseId, sectionId, forCoursePage);
        if (!handler && data.action && !this.hasHandler(modname)) {
            data.action = this.openWithPlugin(modname, data.action);
        }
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

    /** A type that nobody knew when the list was drawn may belong to a plug-in of the site that has come since, or is on its way. */
    private openWithPlugin(modname: string, openOtherwise: CoreCourseModuleAction): CoreCourseModuleAction {
        return (event, navCtrl, module, courseId, ...others) => {
            event.preventDefault();
            event.stopPropagation();
            const open = () => {
                const { action } = this.hasHandler(modname, true) ? this.getModuleDataFor(modname, module, courseId) : {};

                return (action ?? openOtherwise)(event, navCtrl, module, courseId, ...others);
            };
            const mayCome = !this.hasHandler(modname, true) && this.plugins.mayBringMore(this.sitesProvider.getCurrentSiteId());

            return mayCome ? this.waitForPlugin(modname).then((isWanted) => isWanted && open()) : open();
        };
    }

    /** Gives whether the user has not gone back meanwhile. */
    private async waitForPlugin(modname: string): Promise<boolean> {
        const modal = this.domUtils.showModalLoading();
        try {
            await modal.orCancel(this.plugins.waitFor(`mod_${modname}`));

            return true;
        } catch (error) {
            return !this.domUtils.isCanceledError(error);
        } finally {
            void modal.dismiss();
        }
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
