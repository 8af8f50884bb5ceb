import { inject, Injector, Service, Type } from '@angular/core';

import { DeviceNetwork } from '@device/network';
import type { CorePageTarget } from '@navigation/pages';
import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesAnyCourse, CoreCoursesOptions } from '@core/courses/providers/records';
import { CoreEventsProvider } from '@providers/events';

import { CoreCourseProvider } from './course';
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

/** An entry of the course page's menu. The page that it opens gets the `course` too. */
export type CoreCourseOptionsMenuHandlerData = CorePageTarget & {
    icon: string;
    /** Key of a text, or the text. */
    title: string;
    class?: string;
};

export interface CoreCourseOptionsHandlerToDisplay<Data = CoreCourseOptionsHandlerData | CoreCourseOptionsMenuHandlerData> {
    data: Data;
    priority: number;
    prefetch?(course: CoreCoursesAnyCourse, siteId?: string): Promise<unknown>;
    /** The handler's name. */
    name: string;
}

/** The handlers that add something to one course, as a screen asked for them. */
export interface CourseHandlers {
    tabs: CoreCourseOptionsHandler[];
    menu: CoreCourseOptionsHandler[];
}

interface CourseState {
    access: CoreCourseAccess;
    navOptions?: CoreCoursesOptions;
    admOptions?: CoreCoursesOptions;
    /** Never fails. */
    handlers: Promise<CourseHandlers>;
    /** Known once the handlers have been asked. */
    enabled?: CourseHandlers;
}

/** Knows what features add to the page of a course. */
@Service()
export class CoreCourseOptionsDelegate extends CoreDelegate<CoreCourseOptionsHandler> {
    protected override readonly featurePrefix = 'CoreCourseOptionsDelegate_';

    private readonly courses = inject(CoreCoursesProvider);
    /** By account and course. */
    private readonly states = new Map<string, CourseState>();

    constructor() {
        super('CoreCourseOptionsDelegate');
        this.eventsProvider.on(CoreEventsProvider.LOGOUT, () => this.states.clear());
        // Members find more in a course than guests.
        this.eventsProvider.on(CoreCoursesProvider.EVENT_MY_COURSES_CHANGED, ({ added, removed }) =>
            [...added, ...removed].forEach((id) => this.clearCoursesHandlers(id)),
        );
        // What could not be found out was taken for a no.
        inject(DeviceNetwork)
            .onConnect()
            .subscribe(() => this.clearCoursesHandlers());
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
        return this.getListToDisplay(course, { refresh, isGuest, navOptions, admOptions }, ({ tabs }) =>
            tabs.map((handler) => ({ handler, data: async () => handler.getDisplayData?.(injector, course) })),
        );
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
        return this.getListToDisplay(course, { refresh, isGuest, navOptions, admOptions }, ({ menu }) =>
            menu.map((handler) => ({ handler, data: async () => handler.getMenuDisplayData?.(injector, course) })),
        );
    }

    /** Reads what the user may do in a course into its record, where the site tells. */
    async loadCourseOptions(course: CoreCoursesAnyCourse, refresh = false, siteId?: string): Promise<void> {
        if (!this.courses.canGetAdminAndNavOptions() || (course.navOptions && course.admOptions && !refresh)) {
            return;
        }
        const { navOptions, admOptions } = await this.courses.getCoursesAdminAndNavOptions([course.id], siteId);
        course.navOptions = navOptions[course.id];
        course.admOptions = admOptions[course.id];
    }

    /** Makes old what the tabs of a course depend on. */
    async invalidateCourseHandlers(courseId: number): Promise<void> {
        const state = this.states.get(this.getStateId(courseId));

        await Promise.all(
            state?.enabled?.tabs.map((handler) =>
                handler.invalidateEnabledForCourse?.(courseId, state.navOptions, state.admOptions),
            ) ?? [],
        );
    }

    /** Forgets what a course offers; of every course when none is given. */
    clearCoursesHandlers(courseId?: number): void {
        const ids = courseId === undefined ? [...this.states.keys()] : [this.getStateId(courseId)];
        for (const id of ids) {
            // While the handlers are still being asked, what they say will be new.
            if (this.states.get(id)?.enabled) {
                this.states.delete(id);
            }
        }
    }

    /** Lets what a course offers be found out anew; of every course when none is given. */
    async clearAndInvalidateCoursesOptions(courseId?: number): Promise<void> {
        const siteId = this.sitesProvider.getCurrentSiteId();
        this.eventsProvider.trigger(CoreCoursesProvider.EVENT_MY_COURSES_REFRESHED);

        const courseIds = courseId === undefined ? [...this.states.keys()].map((id) => Number(id.split('#')[1])) : [courseId];
        const invalidations = [
            ...courseIds.map((id) => this.invalidateCourseHandlers(id)),
            ...(courseId === undefined
                ? [this.courses.invalidateUserNavigationOptions(siteId), this.courses.invalidateUserAdministrationOptions(siteId)]
                : [this.courses.invalidateCoursesAdminAndNavOptions([courseId], siteId)]),
        ];
        this.clearCoursesHandlers(courseId);

        await Promise.all(invalidations);
    }

    /** What the handlers say of a course. They are asked once, until that is cleared or the course is seen in another way. */
    async findHandlers(
        { id, navOptions, admOptions }: Pick<CoreCoursesAnyCourse, 'id' | 'navOptions' | 'admOptions'>,
        refresh: boolean,
        access: CoreCourseAccess,
        siteId: string,
    ): Promise<CourseHandlers> {
        const stateId = this.getStateId(id, siteId);
        const known = this.states.get(stateId);
        if (known && known.access.type === access.type && !(refresh && known.enabled)) {
            return known.handlers;
        }

        const state: CourseState = {
            access,
            navOptions,
            admOptions,
            handlers: this.askHandlers(id, access, navOptions, admOptions),
        };
        this.states.set(stateId, state);
        state.enabled = await state.handlers;
        if (!this.sitesProvider.isCurrentSite(siteId)) {
            // Some may have answered for the account that is current now.
            this.states.delete(stateId);
        }

        return state.enabled;
    }

    protected override updateData(): void {
        // Handlers may have come or gone.
        this.clearCoursesHandlers();
    }

    private async getListToDisplay<Data>(
        course: CoreCoursesAnyCourse,
        {
            refresh = false,
            isGuest = false,
            navOptions,
            admOptions,
        }: { refresh?: boolean; isGuest?: boolean; navOptions?: CoreCoursesOptions; admOptions?: CoreCoursesOptions },
        choose: (handlers: CourseHandlers) => { handler: CoreCourseOptionsHandler; data(): Promise<Data | undefined> }[],
    ): Promise<CoreCourseOptionsHandlerToDisplay<Data>[]> {
        const siteId = this.sitesProvider.getCurrentSiteId();
        course.id = Number(course.id);
        course.navOptions = navOptions ?? course.navOptions;
        course.admOptions = admOptions ?? course.admOptions;
        await this.loadCourseOptions(course, refresh, siteId);

        const access = { type: isGuest ? CoreCourseProvider.ACCESS_GUEST : CoreCourseProvider.ACCESS_DEFAULT };
        const shown = await Promise.all(
            choose(await this.findHandlers(course, refresh, access, siteId)).map(async ({ handler, data }) => {
                const shownData = await data().catch((error) => {
                    this.logger.error('Error getting data for handler', handler.name, error);
                });

                return shownData
                    ? [
                          {
                              data: shownData,
                              priority: handler.priority ?? 0,
                              prefetch: handler.prefetch?.bind(handler),
                              name: handler.name,
                          },
                      ]
                    : [];
            }),
        );

        return shown.flat().sort((a, b) => b.priority - a.priority);
    }

    private async askHandlers(
        courseId: number,
        access: CoreCourseAccess,
        navOptions?: CoreCoursesOptions,
        admOptions?: CoreCoursesOptions,
    ): Promise<CourseHandlers> {
        // A course may be the first thing that is opened after a login.
        await this.handlersInitPromise;

        const handlers = Object.values(this.enabledHandlers);
        const answers = await Promise.all(
            handlers.map(async (handler) => {
                try {
                    return await handler.isEnabledForCourse(courseId, access, navOptions, admOptions);
                } catch {
                    return false;
                }
            }),
        );
        const enabled = handlers.filter((_, index) => answers[index]);

        return {
            tabs: enabled.filter(({ isMenuHandler }) => !isMenuHandler),
            menu: enabled.filter(({ isMenuHandler }) => isMenuHandler),
        };
    }

    private getStateId(courseId: number, siteId = this.sitesProvider.getCurrentSiteId()): string {
        return `${siteId}#${courseId}`;
    }
}
