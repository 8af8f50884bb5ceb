import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreError } from '@classes/error';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { makeSingleton } from '@singletons/core.singletons';

export interface AddonModLtiLti extends CoreCourseActivityRecord {
    /** Whether the description stands above the button. */
    showdescriptionlaunch?: boolean | number;
    /** Address of the tool's own icon; the secure one comes first. */
    icon?: string;
    secureicon?: string;
}

/** What a tool is told at its launch. */
export interface AddonModLtiParam {
    name: string;
    value?: string | number | null;
}

export interface AddonModLtiLaunchData {
    /** The address of the tool. */
    endpoint: string;
    parameters: AddonModLtiParam[];
}

/** Knows the tools from elsewhere that courses lead to. */
@Service()
export class AddonModLtiProvider {
    static readonly COMPONENT = 'bvaModLti';

    readonly records = new CoreCourseActivityRecords<AddonModLtiLti>({
        type: 'lti',
        component: AddonModLtiProvider.COMPONENT,
        method: 'mod_lti_get_ltis_by_courses',
        list: 'ltis',
    });

    private readonly sites = inject(CoreSitesProvider);

    /** Good for one launch: a tool refuses what it has seen before. So it is never stored. */
    async getLtiLaunchData(id: number, siteId?: string): Promise<AddonModLtiLaunchData> {
        const site = await this.sites.getSite(siteId);
        const { endpoint, parameters } = await site.write<Partial<AddonModLtiLaunchData>>(
            'mod_lti_get_tool_launch_data',
            { toolid: id },
            { isUrgent: true },
        );
        if (!endpoint) {
            throw new CoreError();
        }

        return { endpoint, parameters: parameters ?? [] };
    }

    /** Whether a site wants its tools in the browser of the system. */
    isOpenInAppBrowserDisabledInSite(site?: CoreSite): boolean {
        const asked = site ?? this.sites.getCurrentSite();

        return asked?.isFeatureDisabled('CoreCourseModuleDelegate_AddonModLti:openInAppBrowser') ?? false;
    }

    logView(id: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_lti_view_lti', { ltiid: id }, id, name, siteId);
    }
}

export class AddonModLti extends makeSingleton(AddonModLtiProvider) {}
