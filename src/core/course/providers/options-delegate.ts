import { Injector, Service, Type } from '@angular/core';

import type { NavParams } from '@app/nav/nav-controller';
import { CoreDelegate, CoreDelegateHandler } from '@classes/delegate';
import { CoreCoursesAnyCourse, CoreCoursesOptions } from '@core/courses/providers/records';

import { CoreCourseAccess } from './records';

/** Adds a tab to the page of a course, or an entry to its menu. */
export interface CoreCourseOptionsHandler extends CoreDelegateHandler {
    /** Higher comes first; 0 if absent. */
    priority?: number;
    /** Whether this is an entry of the menu. */
    isMenuHandler?: boolean;
    /**
     * @param navOptions What the user may see in the course, if known.
     * @param admOptions What the user may administer there, if known.
     */
    isEnabledForCourse(
        courseId: number,
        accessData: CoreCourseAccess,
        navOptions?: CoreCoursesOptions,
        admOptions?: CoreCoursesOptions,
    ): boolean | Promise<boolean>;
    /** For a tab. */
    getDisplayData?(
        injector: Injector,
        course: CoreCoursesAnyCourse,
    ): CoreCourseOptionsHandlerData | Promise<CoreCourseOptionsHandlerData>;
    /** For an entry of the menu. */
    getMenuDisplayData?(
        injector: Injector,
        course: CoreCoursesAnyCourse,
    ): CoreCourseOptionsMenuHandlerData | Promise<CoreCourseOptionsMenuHandlerData>;
    /** Makes old what `isEnabledForCourse` depends on. */
    invalidateEnabledForCourse?(
        courseId: number,
        navOptions?: CoreCoursesOptions,
        admOptions?: CoreCoursesOptions,
    ): Promise<unknown>;
    /** Fetches what is needed without a network, when the course is downloaded. */
    prefetch?(course: CoreCoursesAnyCourse, siteId?: string): Promise<unknown>;
}

/** A tab of the course page. */
export interface CoreCourseOptionsHandlerData {
    /** Key of a text, or the text. */
    title: string;
    /** Style class of the tab. */
    class?: string;
    component: Type<unknown>;
    /** Inputs of the component, besides the course's. */
    componentData?: Record<string, unknown>;
}

/** An entry of the course page's menu. */
export interface CoreCourseOptionsMenuHandlerData {
    icon: string;
    /** Key of a text, or the text. */
    title: string;
    /** Name of the page to open. */
    page: string;
    pageParams?: NavParams;
    class?: string;
}

export interface CoreCourseOptionsHandlerToDisplay<Data = CoreCourseOptionsHandlerData | CoreCourseOptionsMenuHandlerData> {
    data: Data;
    priority: number;
    prefetch?(course: CoreCoursesAnyCourse, siteId?: string): Promise<unknown>;
    /** The handler's name. */
    name: string;
}

function notBuilt(..._args: unknown[]): never {
    throw new Error('Not built yet.');
}

/** Knows what features add to the page of a course. */
@Service()
export class CoreCourseOptionsDelegate extends CoreDelegate<CoreCourseOptionsHandler> {
    protected override readonly featurePrefix = 'CoreCourseOptionsDelegate_';

    constructor() {
        super('CoreCourseOptionsDelegate');
    }

    /** The tabs of a course, in their order. */
    getHandlersToDisplay(
        injector: Injector,
        course: CoreCoursesAnyCourse,
        refresh?: boolean,
        isGuest?: boolean,
        navOptions?: CoreCoursesOptions,
        admOptions?: CoreCoursesOptions,
    ): Promise<CoreCourseOptionsHandlerToDisplay<CoreCourseOptionsHandlerData>[]> {
        return notBuilt(injector, course, refresh, isGuest, navOptions, admOptions);
    }

    /** The entries of a course's menu, in their order. */
    getMenuHandlersToDisplay(
        injector: Injector,
        course: CoreCoursesAnyCourse,
        refresh?: boolean,
        isGuest?: boolean,
        navOptions?: CoreCoursesOptions,
        admOptions?: CoreCoursesOptions,
    ): Promise<CoreCourseOptionsHandlerToDisplay<CoreCourseOptionsMenuHandlerData>[]> {
        return notBuilt(injector, course, refresh, isGuest, navOptions, admOptions);
    }

    /** Forgets what a course offers; of every course when none is given. */
    clearCoursesHandlers(courseId?: number): void {
        notBuilt(courseId);
    }

    /** Lets what a course offers be found out anew; of every course when none is given. */
    clearAndInvalidateCoursesOptions(_courseId?: number): Promise<void> {
        return Promise.resolve();
    }
}
