import { inject, Service, Signal, signal, WritableSignal } from '@angular/core';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesOptions } from '@core/courses/providers/records';
import type { NavController } from '@navigation/nav-controller';
import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';
import { CoreEventsProvider } from '@providers/events';

import type { CoreUserProfile } from './records';

export type CoreUserProfileHandlerType = 'communication' | 'newpage' | 'action';

/** Adds an entry to the profile of users: something to write to them, to do, or a page about them. */
export interface CoreUserProfileHandler extends CoreDelegateHandler {
    /** Higher comes first; 0 if absent. */
    priority?: number;
    /** A page of its own if absent. */
    type?: CoreUserProfileHandlerType;
    /**
     * @param navOptions What the current user may see in the course, if known.
     * @param admOptions What the current user may administer there, if known.
     */
    isEnabledForUser(
        user: CoreUserProfile,
        courseId?: number,
        navOptions?: CoreCoursesOptions,
        admOptions?: CoreCoursesOptions,
    ): boolean | Promise<boolean>;
    getDisplayData(user: CoreUserProfile, courseId?: number): CoreUserProfileHandlerData;
}

export interface CoreUserProfileHandlerData {
    icon?: string;
    /** Key of the entry's text. */
    title?: string;
    class?: string;
    /** Whether the handler is busy. */
    spinner?: boolean;
    hidden?: boolean;
    action?(event: Event, navCtrl: NavController, user: CoreUserProfile, courseId?: number): void;
}

export interface CoreUserProfileHandlerToDisplay {
    name: string;
    data: CoreUserProfileHandlerData;
    priority: number;
    type: CoreUserProfileHandlerType;
}

export interface CoreUserUpdateHandlerData {
    /** The handler's name. */
    handler: string;
    userId: number;
    /** What changes. */
    data: CoreUserProfileHandlerData;
}

declare module '@providers/events' {
    interface CoreEventsData {
        [CoreUserDelegate.UPDATE_HANDLER_EVENT]: CoreUserUpdateHandlerData;
    }
}

/** The entries of one user's profile. */
interface UserEntries {
    loaded: boolean;
    handlers: CoreUserProfileHandlerToDisplay[];
    published: WritableSignal<readonly CoreUserProfileHandlerToDisplay[]>;
}

/** Knows what features add to the profile of users. */
@Service()
export class CoreUserDelegate extends CoreDelegate<CoreUserProfileHandler> {
    static readonly TYPE_COMMUNICATION = 'communication';
    static readonly TYPE_NEW_PAGE = 'newpage';
    static readonly TYPE_ACTION = 'action';
    static readonly UPDATE_HANDLER_EVENT = 'CoreUserDelegate_update_handler_event';

    protected override readonly featurePrefix = 'CoreUserDelegate_';

    private readonly courses = inject(CoreCoursesProvider);
    /** By user id, for the current account: the same id is somebody else on another site. */
    private readonly users = new Map<number, UserEntries>();

    constructor() {
        super('CoreUserDelegate');
        this.eventsProvider.on(CoreEventsProvider.LOGOUT, () => this.users.clear());
        this.eventsProvider.on(CoreUserDelegate.UPDATE_HANDLER_EVENT, (data) => this.updateEntry(data));
    }

    /** The entries for a user, highest priority first. The list changes while handlers are asked and when they change theirs. */
    getProfileHandlersFor(user: CoreUserProfile, courseId?: number): Signal<readonly CoreUserProfileHandlerToDisplay[]> {
        const userId = Number(user.id);
        const entries = this.users.get(userId) ?? { loaded: false, handlers: [], published: signal([]) };
        this.users.set(userId, entries);
        void this.loadEntries(entries, user, courseId);

        return entries.published.asReadonly();
    }

    /** Whether the entries for a user have been known once. */
    areHandlersLoaded(userId: number): boolean {
        return !!this.users.get(Number(userId))?.loaded;
    }

    clearUserHandlers(userId: number): void {
        const entries = this.users.get(Number(userId));
        if (entries) {
            entries.loaded = false;
            entries.handlers = [];
            entries.published.set([]);
        }
    }

    private async loadEntries(entries: UserEntries, user: CoreUserProfile, courseId?: number): Promise<void> {
        const handlers: CoreUserProfileHandlerToDisplay[] = (entries.handlers = []);
        let isLate = false;
        const publish = () => {
            // A later request for the same user, or a logout, may have taken over.
            if (entries.handlers === handlers) {
                handlers.sort((a, b) => b.priority - a.priority);
                entries.loaded = true;
                entries.published.set([...handlers]);
            }
        };
        try {
            await this.handlersInitPromise;
            const { navOptions, admOptions } = await this.getOptions(courseId);
            const asking = Promise.allSettled(
                Object.values(this.enabledHandlers).map(async (handler) => {
                    if (await handler.isEnabledForUser(user, courseId, navOptions, admOptions)) {
                        const { name, priority = 0, type = CoreUserDelegate.TYPE_NEW_PAGE } = handler;
                        handlers.push({ name, data: handler.getDisplayData(user, courseId), priority, type });
                        if (isLate) {
                            publish();
                        }
                    }
                }),
            );
            // What one handler asks a silent site, and nobody has stored, keeps back no other.
            isLate = !!(await this.sitesProvider.getCurrentSite()?.outlasts(asking));
        } catch (error) {
            this.logger.warn('Cannot read what the user may do in the course', error);
        }
        publish();
    }

    private async getOptions(
        courseId = this.sitesProvider.getCurrentSiteHomeId(),
    ): Promise<{ navOptions?: CoreCoursesOptions; admOptions?: CoreCoursesOptions }> {
        if (!this.courses.canGetAdminAndNavOptions()) {
            return {};
        }
        const courses = await this.courses.getUserCourses(true);
        const { navOptions, admOptions } = await this.courses.getCoursesAdminAndNavOptions(courses.map(({ id }) => id));

        return { navOptions: navOptions[courseId], admOptions: admOptions[courseId] };
    }

    private updateEntry({ handler, userId, data }: CoreUserUpdateHandlerData): void {
        const entries = this.users.get(Number(userId));
        const change = (entry: CoreUserProfileHandlerToDisplay) => {
            if (entry.name === handler) {
                entry.data = { ...entry.data, ...data };
            }
        };
        // While the handlers are asked anew, those of the last time are on screen.
        entries?.handlers.forEach(change);
        entries?.published.update((published) => {
            published.forEach(change);

            return [...published];
        });
    }
}
