import { inject } from '@angular/core';

import { CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModForumData } from './records';

/** What a site knows of forums. It answers their records as a plain list, with a name of its own for the course module. */
export class AddonModForumRecords extends CoreCourseActivityRecords<AddonModForumData> {
    private readonly siteRegistry = inject(CoreSitesProvider);

    constructor(component: string) {
        super({ type: 'forum', component, method: 'mod_forum_get_forums_by_courses', list: '' });
    }

    override async getAll(courseId: number, options: CoreActivityWSOptions = {}): Promise<AddonModForumData[]> {
        const site = await this.siteRegistry.getSite(options.siteId);
        const forums = await site.read<AddonModForumData[]>(
            'mod_forum_get_forums_by_courses',
            { courseids: [courseId] },
            {
                cacheKey: this.getCourseKey(courseId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                component: this.component,
                shape: [{ id: 0, cmid: 0, type: '' }],
                ...this.siteRegistry.getReadingStrategyPreSets(options.readingStrategy),
            },
        );

        return forums.map((forum) => ({ ...forum, coursemodule: forum.cmid }));
    }
}
