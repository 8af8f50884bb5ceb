import { inject, Service } from '@angular/core';

import { CoreConstants } from '@singletons/constants';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { CoreCourseFormatHandler, CoreCourseSectionDates } from '../../../providers/format-delegate';
import type { CoreCourseSection } from '../../../providers/records';

/** When the clocks change between the start of the course and a week, this keeps the week from starting the day before. */
const CLOCK_CHANGE_MARGIN = 7200;

/** Courses with a section for each week. They open in the week of today. */
@Service()
export class CoreCourseFormatWeeksHandler implements CoreCourseFormatHandler {
    name = 'CoreCourseFormatWeeks';
    format = 'weeks';

    private readonly timeUtils = inject(CoreTimeUtilsProvider);

    isEnabled(): boolean {
        return true;
    }

    getCurrentSection({ startdate, enddate }: CoreCoursesAnyCourse, sections: CoreCourseSection[]): CoreCourseSection {
        const now = this.timeUtils.timestamp();
        if (!startdate || now < startdate || (enddate && now > enddate)) {
            return sections[0];
        }
        const current = sections.find((section) => {
            const { start, end } = this.getSectionDates(section, startdate);

            return !!section.section && section.section > 0 && start <= now && now < end;
        });

        return current ?? sections[0];
    }

    getSectionDates({ section = 0 }: CoreCourseSection, startDate: number): CoreCourseSectionDates {
        const start = startDate + CLOCK_CHANGE_MARGIN + (section - 1) * CoreConstants.SECONDS_WEEK;

        return { start, end: start + CoreConstants.SECONDS_WEEK };
    }
}
