import { inject, Type } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreContentLinksModuleIndexHandler } from '@core/contentlinks/classes/module-index-handler';
import { CoreContentLinksModuleListHandler } from '@core/contentlinks/classes/module-list-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksDelegate, CoreContentLinksHandler } from '@core/contentlinks/providers/delegate';
import { CorePages } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';

import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseModulePrefetchHandler } from '@core/course/downloads/module-prefetch-handler';
import { CoreCourseNavigation } from '@core/course/opening/navigation';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseModuleHandlerData, CoreCourseModuleMainComponentType } from '@core/course/providers/module-handler';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreCourseActivitySyncBaseProvider } from './activity-sync-base';
import type { CoreCourseModuleIndexPage } from '../pages/module-index/module-index';
import { CoreCourseModuleHandlerBase } from './module-handler-base';

/** All that the app has to know of a type of activity or resource. */
export interface CoreCourseActivityType {
    /** The type's `modname`, such as "choice". */
    type: string;
    /**
     * Such as "AddonModChoice". By it a site switches the type off, in lists, downloads and links; its page has this name and
     * "IndexPage".
     */
    name: `AddonMod${string}`;
    /**
     * Loads the main component. It is shown on a page of its own, or as the whole of a course. `undefined` for a type that is no
     * more than its row.
     */
    component: (() => Promise<CoreCourseModuleMainComponentType>) | undefined;
    /** Whether this is something to read rather than to do. */
    isResource?: boolean;
    /** The constants `FEATURE_...` that the type supports, besides a description, completion by viewing, and backups. */
    features: string[];
    /** Whether a site has the type; asked of the current account if there is no id. All have it when absent. */
    isEnabled?(siteId?: string): boolean | Promise<boolean>;
    /** Adds to the row in lists, such as a badge: now, or later when an answer arrives. */
    fillRow?(row: CoreCourseModuleHandlerData, module: CoreCourseModuleData, courseId: number, forCoursePage?: boolean): void;
    /** Whether the main component brings a refresher of its own. */
    hasRefresher?: boolean;
    download: Type<CoreCourseModulePrefetchHandler>;
    /** Sends what users did offline; `undefined` if nothing is ever kept. */
    sync: Type<CoreCourseActivitySyncBaseProvider> | undefined;
    links: {
        /** The parameter of addresses that may hold the id of the activity in place of its course module's. */
        instanceIdParam?: string;
        /** Whether the activity is found in the list of all of its type, which suits types with little content. */
        useModNameToGetModule?: boolean;
        /** What the page is to know besides, from the parameters of the address. */
        getPageParams?(params: Record<string, string>): Record<string, unknown> | undefined;
        /** For other addresses than those of one activity and of the list of all in a course. */
        others?: Type<CoreContentLinksHandler>[];
    };
}

/** What the app supports of every type, and what it does not support unless the type says so. */
const USUAL_FEATURES = {
    [CoreConstants.FEATURE_MOD_INTRO]: true,
    [CoreConstants.FEATURE_COMPLETION_TRACKS_VIEWS]: true,
    [CoreConstants.FEATURE_BACKUP_BRELVO2]: true,
    [CoreConstants.FEATURE_SHOW_DESCRIPTION]: true,
    [CoreConstants.FEATURE_GROUPS]: false,
    [CoreConstants.FEATURE_GROUPINGS]: false,
    [CoreConstants.FEATURE_GRADE_HAS_GRADE]: false,
    [CoreConstants.FEATURE_GRADE_OUTCOMES]: false,
};

declare module '@navigation/pages' {
    interface CorePageLoaders {
        [name: `AddonMod${string}IndexPage`]: () => Promise<typeof CoreCourseModuleIndexPage>;
    }
}

/** Plugs a type of activity into the app. Called once, by the constructor of its module. */
export function registerActivity(activity: CoreCourseActivityType): void {
    const { name, type: modName, component, download, sync, links } = activity;
    const contentLinks = inject(CoreContentLinksDelegate);

    if (component) {
        inject(CorePages).register({
            [`${name}IndexPage`]: () => import('../pages/module-index/module-index').then((m) => m.CoreCourseModuleIndexPage),
        });
        contentLinks.registerHandler(new ActivityListLinkHandler(activity));
    }
    inject(CoreCourseModuleDelegate).registerHandler(new ActivityHandler(activity));

    const downloads = Object.assign(inject(download), { name, modName });
    if (activity.isEnabled) {
        // What a site does not let people see, it does not let them download.
        const isDownloadEnabled = downloads.isEnabled.bind(downloads);
        downloads.isEnabled = async () => !!(await activity.isEnabled!()) && isDownloadEnabled();
    }
    inject(CoreCourseModulePrefetchDelegate).registerHandler(downloads);

    if (sync) {
        const service = inject(sync);
        downloads.sync ??= async ({ instance }, _courseId, siteId) => service.syncActivity(Number(instance), siteId);
    }

    contentLinks.registerHandler(new ActivityLinkHandler(activity));
    for (const handler of links.others ?? []) {
        contentLinks.registerHandler(inject(handler));
    }
}

class ActivityHandler extends CoreCourseModuleHandlerBase {
    readonly name: string;
    readonly modName: string;
    protected readonly page: `AddonMod${string}IndexPage`;

    constructor(private readonly activity: CoreCourseActivityType) {
        super();
        this.name = activity.name;
        this.modName = activity.type;
        this.page = `${activity.name}IndexPage`;
        this.supportedFeatures = {
            ...USUAL_FEATURES,
            // Nobody looks at a row alone.
            [CoreConstants.FEATURE_COMPLETION_TRACKS_VIEWS]: !!activity.component,
            ...(activity.isResource && { [CoreConstants.FEATURE_MOD_ARCHETYPE]: CoreConstants.MOD_ARCHETYPE_RESOURCE }),
            ...Object.fromEntries(activity.features.map((feature) => [feature, true])),
        };
    }

    override isEnabled(): boolean | Promise<boolean> {
        return this.activity.isEnabled?.() ?? true;
    }

    override getData(module: CoreCourseModuleData, courseId: number, _sectionId?: number, forCoursePage?: boolean) {
        const row = super.getData(module);
        if (!this.activity.component) {
            delete row.action;
            row.showDownloadButton = false;
        }
        this.activity.fillRow?.(row, module, courseId, forCoursePage);

        return row;
    }

    async getMainComponent(): Promise<CoreCourseModuleMainComponentType | undefined> {
        return this.activity.component?.();
    }

    displayRefresherInSingleActivity(): boolean {
        return !this.activity.hasRefresher;
    }
}

class ActivityLinkHandler extends CoreContentLinksModuleIndexHandler {
    constructor(private readonly activity: CoreCourseActivityType) {
        super(inject(CoreCourseNavigation), activity.name, activity.type, activity.links.instanceIdParam);
        this.name = `${activity.name}LinkHandler`;
        this.useModNameToGetModule = !!activity.links.useModNameToGetModule;
    }

    override async isEnabled(siteId: string): Promise<boolean> {
        return this.activity.isEnabled?.(siteId) ?? true;
    }

    override getPageParams(_url: string, params: Record<string, string>): Record<string, unknown> | undefined {
        return this.activity.links.getPageParams?.(params);
    }
}

class ActivityListLinkHandler extends CoreContentLinksModuleListHandler {
    constructor(private readonly activity: CoreCourseActivityType) {
        super(inject(CoreContentLinksHelperProvider), inject(TranslateService), activity.name, activity.type);
        this.name = `${activity.name}ListLinkHandler`;
    }

    override async isEnabled(siteId: string): Promise<boolean> {
        return this.activity.isEnabled?.(siteId) ?? true;
    }
}
