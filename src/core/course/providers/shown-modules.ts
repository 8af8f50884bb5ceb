import { inject, Service } from '@angular/core';

import { trackSection } from '../downloads/section-downloads';
import { CoreCourseProvider } from './course';
import { CoreCourseModuleDelegate } from './module-delegate';
import { CoreCourseOfflineProvider } from './offline';
import type { CoreCourseModuleCompletionData, CoreCourseModuleData, CoreCourseSection } from './records';

/** What screens show of the modules of a course besides their records. */
@Service()
export class CoreCourseShownModules {
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    private readonly offline = inject(CoreCourseOfflineProvider);

    /** Puts the marks that wait to be sent over what the site says. */
    async loadOfflineCompletion(courseId: number, sections: CoreCourseSection[], siteId?: string): Promise<void> {
        const entries = await this.offline.getCourseManualCompletions(courseId, siteId);
        const marks = new Map(entries.map((entry) => [entry.cmid, entry]));
        if (!marks.size) {
            return;
        }

        for (const { id, completiondata } of this.courseProvider.getSectionsModules(sections)) {
            const mark = marks.get(id);
            if (mark && completiondata && mark.timecompleted >= completiondata.timecompleted * 1000) {
                Object.assign(completiondata, { state: mark.completed, offline: true });
            }
        }
    }

    /**
     * Gives each module what it is shown with. Gives whether any section has something to show.
     *
     * @param completionStatus For old sites, which do not send it with the modules.
     */
    addHandlerData(
        sections: CoreCourseSection[],
        courseId: number,
        completionStatus: Record<number, CoreCourseModuleCompletionData> = {},
        courseName?: string,
        forCoursePage = false,
    ): boolean {
        const shown = sections.filter((section) => section && this.hasContent(section) && section.modules);
        for (const section of shown) {
            trackSection(section);
            for (const module of section.modules) {
                this.addCompletion(module, courseId, courseName, completionStatus[module.id]);
                module.isStealth = module.visibleoncoursepage === 0 || (!!module.visible && section.visible === 0);
                module.handlerData = this.moduleDelegate.getModuleDataFor(
                    module.modname,
                    module,
                    courseId,
                    section.id,
                    forCoursePage,
                );
            }
        }

        return shown.length > 0;
    }

    hasContent(section: CoreCourseSection): boolean {
        return !section.hiddenbynumsections && !!(section.availabilityinfo || section.summary || section.modules?.length);
    }

    private addCompletion(
        module: CoreCourseModuleData,
        courseId: number,
        courseName?: string,
        status?: CoreCourseModuleCompletionData,
    ): void {
        if (module.completiondata && module.completion) {
            const { id: cmid, completion: tracking } = module;
            Object.assign(module.completiondata, { courseId, courseName, tracking, cmid });
        } else if (status) {
            module.completiondata = Object.assign(status, { courseId, courseName });
        } else {
            return;
        }
        module.completionstatus = module.completiondata;
    }
}
