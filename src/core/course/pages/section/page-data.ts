import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreAppProvider } from '@providers/app';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { addToProgress, countDone } from '../../classes/section-view';
import { CoreCourseProvider } from '../../providers/course';
import { CoreCourseFormatDelegate } from '../../providers/format-delegate';
import { CoreCourseShownModules } from '../../providers/shown-modules';
import { CoreCourseSection } from '../../providers/records';

/** From this version on the sections of a course say how far the user is with each activity. */
const COMPLETION_IN_SECTIONS = '3.6';

/** The sections, and what the site does not know of them yet. */
export interface CoreCoursePageSections {
    sections: CoreCourseSection[];
    /** How many more activities are done than the site knows; below 0 if there are fewer. */
    doneOffline: number;
}

/** What the user may not open, and what would open it. */
const findLocked = (sections: CoreCourseSection[]): string =>
    sections
        .flatMap((section) => [section, ...section.modules])
        .filter(({ uservisible }) => uservisible === false)
        .map(({ id, availabilityinfo = '' }) => id + availabilityinfo)
        .join();

/** Reads what the page of a course shows. */
@Service()
export class CoreCoursePageData {
    private readonly app = inject(CoreAppProvider);
    private readonly shownModules = inject(CoreCourseShownModules);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly formatDelegate = inject(CoreCourseFormatDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    /** The sections with all that their rows need; the entry for all of them comes first where the format has one. */
    async getSections(course: CoreCoursesAnyCourse, siteId: string): Promise<CoreCoursePageSections> {
        const [sections, completion] = await Promise.all([
            this.courseProvider.getSections(course.id, false, true, undefined, siteId),
            this.getCompletion(course, siteId),
        ]);
        this.shownModules.addHandlerData(sections, course.id, completion, course.fullname, true);
        const modules = this.courseProvider.getSectionsModules(sections);
        const doneOnSite = countDone(modules);
        await this.utils.ignoreErrors(this.shownModules.loadOfflineCompletion(course.id, sections, siteId));
        sections.forEach((section) => (section.hasContent = this.shownModules.hasContent(section)));

        if (this.formatDelegate.canViewAllSections(course)) {
            sections.unshift({
                id: CoreCourseProvider.ALL_SECTIONS_ID,
                name: this.translate.instant('core.course.allsections'),
                modules: [],
            });
        }

        return { sections, doneOffline: countDone(modules) - doneOnSite };
    }

    /**
     * Whether other things are locked by now, or until another time. Locks open by the clock, so where there are any, the site is asked
     * after minutes, not hours.
     */
    async haveLocksChanged(courseId: number, shown: CoreCourseSection[], siteId: string): Promise<boolean> {
        const locked = findLocked(shown);
        if (!locked || !this.app.isOnline()) {
            return false;
        }
        const updateFrequency = CoreSite.FREQUENCY_USUALLY;

        return findLocked(await this.courseProvider.getSections(courseId, false, true, { updateFrequency }, siteId)) !== locked;
    }

    /** What the lists from which courses are opened leave out, or may have old. */
    async completeCourse(
        course: CoreCoursesAnyCourse,
        reading: Promise<CoreCoursePageSections>,
        siteId: string,
    ): Promise<CoreCoursesAnyCourse> {
        const [read, own, catalogued] = await Promise.all([
            this.utils.ignoreErrors(reading),
            this.utils.ignoreErrors(this.coursesProvider.getUserCourse(course.id, false, siteId)),
            this.coursesProvider.isGetCoursesByFieldAvailable()
                ? this.utils.ignoreErrors(this.coursesProvider.getCourseByField('id', course.id, siteId))
                : undefined,
        ]);
        const options = catalogued?.courseformatoptions ?? course.courseformatoptions;

        if (read && typeof own?.progress === 'number') {
            // The site counts only the marks that have reached it.
            own.progress = addToProgress(own.progress, read.doneOffline, this.courseProvider.getSectionsModules(read.sections));
        }

        return {
            ...course,
            ...catalogued,
            ...own,
            ...(Array.isArray(options)
                ? { courseformatoptions: Object.fromEntries(options.map(({ name, value }) => [name, value])) as never }
                : {}),
        };
    }

    /** How far the user is, where the sections do not say it. */
    private async getCompletion(course: CoreCoursesAnyCourse, siteId: string) {
        const site = await this.sites.getSite(siteId);
        if (!course.enablecompletion || site.isVersionGreaterEqualThan(COMPLETION_IN_SECTIONS)) {
            return undefined;
        }

        return this.utils.ignoreErrors(
            // What waits on the device is added later, for all sites.
            this.courseProvider.getActivitiesCompletionStatus(course.id, siteId, undefined, false, false, false),
        );
    }
}
