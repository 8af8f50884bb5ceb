import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreCourseActivityRecordOptions } from '@core/activity/classes/activity-records';
import { CoreCourseModuleHandlerData } from '@core/course/providers/module-handler';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreEventsProvider } from '@providers/events';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesReadingStrategy } from '@providers/sites/records';

import { AddonModForumEvents } from './events';
import { AddonModForumProvider } from './forum';

/** Says in the row of a forum how many posts the user has not read. */
@Service()
export class AddonModForumUnreadBadge {
    private readonly events = inject(CoreEventsProvider);
    private readonly forums = inject(AddonModForumProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);

    /** Fills the badge, and keeps it current until the row goes away. */
    fill(row: CoreCourseModuleHandlerData, { id, afterlink }: CoreCourseModuleData, courseId: number): void {
        const siteId = this.sites.getCurrentSiteId();
        if (typeof afterlink === 'string') {
            this.show(row, Number(/>(\d+)[^<]+/.exec(afterlink)?.[1]));
        } else {
            // The page of a course is drawn often, and the forum itself asks for the same.
            void this.update(row, courseId, id, { siteId, updateFrequency: CoreSite.FREQUENCY_USUALLY });
        }

        const observer = this.events.on(
            AddonModForumEvents.MARK_READ,
            (data) => {
                if (Number(data.courseId) === Number(courseId) && Number(data.moduleId) === Number(id)) {
                    void this.update(row, courseId, id, { siteId, readingStrategy: CoreSitesReadingStrategy.PreferNetwork });
                }
            },
            siteId,
        );
        const { onDestroy } = row;
        row.onDestroy = () => {
            onDestroy?.();
            observer.off();
        };
    }

    private async update(
        row: CoreCourseModuleHandlerData,
        courseId: number,
        cmId: number,
        options: CoreCourseActivityRecordOptions,
    ): Promise<void> {
        // The other forums of the course come in the same answer.
        const forum = await this.forums.records.get(courseId, cmId, options).catch(() => undefined);
        this.show(row, forum?.istracked === false ? 0 : Number(forum?.unreadpostscount));
    }

    private show(row: CoreCourseModuleHandlerData, count: number): void {
        row.extraBadge = count ? this.translate.instant('addon.mod_forum.unreadpostsnumber', { $a: count }) : '';
        row.extraBadgeColor = '';
    }
}
