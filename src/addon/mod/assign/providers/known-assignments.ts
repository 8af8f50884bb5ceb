import { inject } from '@angular/core';

import { CoreCourseActivityRecordOptions, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreSitesProvider } from '@providers/sites';

import type { AddonModAssignAssign } from './records';

const GET_ASSIGNMENTS = 'mod_assign_get_assignments';

interface Answer {
    courses: { assignments: AddonModAssignAssign[] }[];
}

/** What a site knows of assignments. It answers their records by courses, with a name of its own for the course module. */
export class AddonModKnownAssignments extends CoreCourseActivityRecords<AddonModAssignAssign> {
    private readonly siteRegistry = inject(CoreSitesProvider);

    constructor(component: string) {
        super({ type: 'assign', component, method: GET_ASSIGNMENTS, list: '' });
    }

    override async getAll(courseId: number, options: CoreCourseActivityRecordOptions = {}): Promise<AddonModAssignAssign[]> {
        const site = await this.siteRegistry.getSite(options.siteId);
        const read = (more: object) =>
            site.read<Answer>(
                GET_ASSIGNMENTS,
                { courseids: [courseId], ...more },
                {
                    ...this.getCoursePreSets(courseId, options),
                    shape: { courses: [{ assignments: [{ id: 0, cmid: 0 }] }] },
                },
            );
        // Older sites do not know the parameter, and older answers were stored without it.
        const { courses } = await read({ includenotenrolledcourses: 1 }).catch(() => read({}));

        return (courses[0]?.assignments ?? []).map((assign) => ({
            ...assign,
            coursemodule: assign.cmid,
            configs: assign.configs ?? [],
        }));
    }

    override get(courseId: number, moduleId: number, options?: CoreCourseActivityRecordOptions): Promise<AddonModAssignAssign> {
        return this.find(courseId, 'cmid', moduleId, options);
    }
}
