import { inject, Injector, Service, Type } from '@angular/core';

import type { NavController, NavParams } from '@navigation/nav-controller';
import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import { CoreCourseFormatDefaultHandler } from './default-format';
import type { CoreCourseSection } from './records';

/** A component that takes the place of a part of the course page. */
export type CoreCourseFormatReplacement = Type<unknown> | undefined;

/** From when to when a section is on, in seconds; the end no longer belongs to it. */
export interface CoreCourseSectionDates {
    start: number;
    end: number;
}

/**
 * Decides how courses of one format are opened and shown. What a handler leaves out is as in a course without a format of its own.
 *
 * The lists of sections are those of the course page: they may begin with the entry that stands for all sections.
 */
export interface CoreCourseFormatHandler extends CoreDelegateHandler {
    /** Name of the format. */
    format: string;
    /** @param sections Once they are known. */
    getCourseTitle?(course: CoreCoursesAnyCourse, sections?: CoreCourseSection[]): string;
    /** Whether all sections can be shown at once. */
    canViewAllSections?(course: CoreCoursesAnyCourse): boolean;
    displayBlocks?(course: CoreCoursesAnyCourse): boolean;
    /** Whether the page offers to download sections and activities. */
    displayEnableDownload?(course: CoreCoursesAnyCourse): boolean;
    displaySectionSelector?(course: CoreCoursesAnyCourse): boolean;
    /** Whether the page can be pulled to refresh. If not, the format's own component can, and asks the page to refresh. */
    displayRefresher?(course: CoreCoursesAnyCourse, sections: CoreCourseSection[]): boolean;
    /** The section to show first. */
    getCurrentSection?(
        course: CoreCoursesAnyCourse,
        sections: CoreCourseSection[],
    ): CoreCourseSection | Promise<CoreCourseSection>;
    /** @param startDate When the course starts, in seconds. */
    getSectionDates?(section: CoreCourseSection, startDate: number): CoreCourseSectionDates;
    /** Makes old what the format stored to show the course. */
    invalidateData?(course: CoreCoursesAnyCourse, sections: CoreCourseSection[]): Promise<unknown>;
    /** Downloads what the format shows besides the sections, for a course that is downloaded. */
    prefetch?(course: CoreCoursesAnyCourse, siteId: string): Promise<unknown>;
    /** @param navCtrl The stack to open it on; the main menu without one. */
    openCourse?(navCtrl: NavController | undefined, course: CoreCoursesAnyCourse, params?: NavParams): Promise<void>;
    /** Whether the page is loaded anew when an activity was completed. */
    shouldRefreshWhenCompletionChanges?(course: CoreCoursesAnyCourse): boolean | Promise<boolean>;
    /** Takes the place of all that the page shows of the course. */
    getCourseFormatComponent?: CoreCourseFormatReplacementGetter;
    getCourseSummaryComponent?: CoreCourseFormatReplacementGetter;
    getSectionSelectorComponent?: CoreCourseFormatReplacementGetter;
    getSingleSectionComponent?: CoreCourseFormatReplacementGetter;
    getAllSectionsComponent?: CoreCourseFormatReplacementGetter;
}

export type CoreCourseFormatReplacementGetter = (
    injector: Injector,
    course: CoreCoursesAnyCourse,
) => CoreCourseFormatReplacement | Promise<CoreCourseFormatReplacement>;

/** Knows the formats that the current site's courses may have. */
@Service()
export class CoreCourseFormatDelegate extends CoreDelegate<CoreCourseFormatHandler> {
    protected override readonly handlerNameProperty = 'format';
    protected override readonly featurePrefix = 'CoreCourseFormatDelegate_';
    protected override readonly defaultHandler: CoreCourseFormatHandler = inject(CoreCourseFormatDefaultHandler);

    constructor() {
        super('CoreCoursesCourseFormatDelegate');
    }

    getCourseTitle(course: CoreCoursesAnyCourse, sections?: CoreCourseSection[]): string {
        return this.executeFunctionOnEnabled(course.format ?? '', 'getCourseTitle', [course, sections]) ?? '';
    }

    canViewAllSections(course: CoreCoursesAnyCourse): boolean {
        return this.executeFunctionOnEnabled(course.format ?? '', 'canViewAllSections', [course]) ?? true;
    }

    displayBlocks(course: CoreCoursesAnyCourse): boolean {
        return this.executeFunctionOnEnabled(course.format ?? '', 'displayBlocks', [course]) ?? true;
    }

    displayEnableDownload(course: CoreCoursesAnyCourse): boolean {
        return this.executeFunctionOnEnabled(course.format ?? '', 'displayEnableDownload', [course]) ?? true;
    }

    displaySectionSelector(course: CoreCoursesAnyCourse): boolean {
        return this.executeFunctionOnEnabled(course.format ?? '', 'displaySectionSelector', [course]) ?? true;
    }

    displayRefresher(course: CoreCoursesAnyCourse, sections: CoreCourseSection[]): boolean {
        return this.executeFunctionOnEnabled(course.format ?? '', 'displayRefresher', [course, sections]) ?? true;
    }

    /** Never fails: without an answer it is the first entry of the list. */
    async getCurrentSection(course: CoreCoursesAnyCourse, sections: CoreCourseSection[]): Promise<CoreCourseSection> {
        try {
            const section = await this.executeFunctionOnEnabled(course.format ?? '', 'getCurrentSection', [course, sections]);

            return section ?? sections[0];
        } catch (error) {
            this.logger.error('The current section could not be found out', error);

            return sections[0];
        }
    }

    /** Nothing for a format whose sections have no dates. */
    getSectionDates(
        course: CoreCoursesAnyCourse,
        section: CoreCourseSection,
        startDate: number,
    ): CoreCourseSectionDates | undefined {
        return this.executeFunctionOnEnabled(course.format ?? '', 'getSectionDates', [section, startDate]);
    }

    async invalidateData(course: CoreCoursesAnyCourse, sections: CoreCourseSection[]): Promise<void> {
        await this.executeFunctionOnEnabled(course.format ?? '', 'invalidateData', [course, sections]);
    }

    async prefetch(course: CoreCoursesAnyCourse, siteId: string): Promise<void> {
        await this.executeFunctionOnEnabled(course.format ?? '', 'prefetch', [course, siteId]);
    }

    async openCourse(navCtrl: NavController | undefined, course: CoreCoursesAnyCourse, params?: NavParams): Promise<void> {
        await this.executeFunctionOnEnabled(course.format ?? '', 'openCourse', [navCtrl, course, params]);
    }

    async shouldRefreshWhenCompletionChanges(course: CoreCoursesAnyCourse): Promise<boolean> {
        return (await this.executeFunctionOnEnabled(course.format ?? '', 'shouldRefreshWhenCompletionChanges', [course])) ?? true;
    }

    async getCourseFormatComponent(injector: Injector, course: CoreCoursesAnyCourse): Promise<CoreCourseFormatReplacement> {
        return this.executeFunctionOnEnabled(course.format ?? '', 'getCourseFormatComponent', [injector, course]);
    }

    async getCourseSummaryComponent(injector: Injector, course: CoreCoursesAnyCourse): Promise<CoreCourseFormatReplacement> {
        return this.executeFunctionOnEnabled(course.format ?? '', 'getCourseSummaryComponent', [injector, course]);
    }

    async getSectionSelectorComponent(injector: Injector, course: CoreCoursesAnyCourse): Promise<CoreCourseFormatReplacement> {
        return this.executeFunctionOnEnabled(course.format ?? '', 'getSectionSelectorComponent', [injector, course]);
    }

    async getSingleSectionComponent(injector: Injector, course: CoreCoursesAnyCourse): Promise<CoreCourseFormatReplacement> {
        return this.executeFunctionOnEnabled(course.format ?? '', 'getSingleSectionComponent', [injector, course]);
    }

    async getAllSectionsComponent(injector: Injector, course: CoreCoursesAnyCourse): Promise<CoreCourseFormatReplacement> {
        return this.executeFunctionOnEnabled(course.format ?? '', 'getAllSectionsComponent', [injector, course]);
    }
}
