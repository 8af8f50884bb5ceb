import { inject, Service } from '@angular/core';

import type { CorePage } from '@navigation/pages';
import type { InAppBrowserEvent } from '@device/in-app-browser';
import { makeSingleton } from '@singletons/core.singletons';

import type {
    CoreFilepoolComponentFileEventData,
    CoreFilepoolFileEventData,
    CoreFilepoolFileEventName,
} from './filepool/records';
import { CoreLoggerProvider } from './logger';
import type { CoreSiteInfo, CoreSitePublicConfig } from './site';
import type { CoreFormActionEventData } from './utils/dom-types';

/** What a listening operation returns. */
export interface CoreEventObserver {
    /** Stops listening. */
    off: () => void;
}

/** Data of an event that belongs to one account. */
export interface CoreEventSiteData {
    siteId: string;
}

export interface CoreEventSessionExpiredData extends CoreEventSiteData {
    /** The page to open after logging in again. */
    pageName?: string;
    params?: Record<string, unknown>;
}

export interface CoreEventUserDeletedData extends CoreEventSiteData {
    /** The parameters of the request that the site refused. */
    params: Record<string, unknown>;
}

export interface CoreEventPackageStatusChangedData extends CoreEventSiteData {
    component: string;
    componentId: string | number;
    status: string;
}

export interface CoreEventCourseStatusChangedData extends CoreEventSiteData {
    courseId: number;
    status: string;
}

export interface CoreEventSectionStatusChangedData extends CoreEventSiteData {
    sectionId: number;
    courseId?: number;
}

export interface CoreEventLoadPageMainMenuData {
    redirectPage: CorePage;
    redirectParams?: Record<string, unknown>;
}

export interface CoreEventSelectCourseTabData {
    /** Name of a course option handler; absent for the contents. */
    name?: string;
    sectionId?: number;
    sectionNumber?: number;
}

export interface CoreEventLateAnswerData extends CoreEventSiteData {
    /** Of the call. Absent when it is a stored copy that is not what the site has any more. */
    cacheId?: string;
    /** As the call had them. */
    cacheKey?: string;
    component?: string;
    componentId?: string | number;
    /** When the older answer that people were given was stored, in milliseconds, as far as it is known. */
    storedAt?: number;
}

/**
 * What events carry, by name. A feature adds its own beside the constants of their names, and whoever fires one or listens has the
 * data checked by the compiler:
 *
 *     declare module '@providers/events' {
 *         interface CoreEventsData {
 *             [AddonNotesProvider.ADDED]: CoreEventSiteData & { noteId: number };
 *         }
 *     }
 */
export interface CoreEventsData {
    session_expired: CoreEventSessionExpiredData;
    password_change_forced: CoreEventSiteData;
    user_not_fully_setup: CoreEventSiteData;
    site_policy_not_agreed: CoreEventSiteData;
    /** The user has done what the site had asked for before it tells anything. */
    user_admitted: CoreEventSiteData;
    login: CoreEventSiteData;
    logout: CoreEventSiteData;
    site_logged_out: CoreEventSiteData;
    language_changed: string;
    notification_sound_changed: CoreEventSiteData & { enabled: boolean };
    site_added: CoreEventSiteData & Partial<CoreSiteInfo>;
    site_updated: CoreEventSiteData & Partial<CoreSiteInfo>;
    /** Nothing when the account was not stored. */
    site_deleted: CoreEventSiteData | undefined;
    completion_module_viewed: { courseId: number };
    user_deleted: CoreEventUserDeletedData;
    package_status_changed: CoreEventPackageStatusChangedData;
    course_status_changed: CoreEventCourseStatusChangedData;
    section_status_changed: CoreEventSectionStatusChangedData;
    component_file_action: CoreFilepoolComponentFileEventData;
    site_plugin_loaded: CoreEventSiteData;
    site_plugins_loaded: CoreEventSiteData;
    site_plugins_course_restrict_updated: CoreEventSiteData;
    login_site_checked: { config?: CoreSitePublicConfig };
    login_site_unchecked: { siteId?: string } | undefined;
    inappbrowser_load_start: InAppBrowserEvent;
    inappbrowser_exit: InAppBrowserEvent;
    app_launched_url: string;
    file_shared: CoreEventSiteData & { name: string };
    keyboard_change: number;
    core_loading_changed: { loaded: boolean; uniqueId: string };
    orientation_change: undefined;
    /** The code of a page that was to be opened could not be fetched. */
    page_not_fetched: undefined;
    load_page_main_menu: CoreEventLoadPageMainMenuData;
    send_on_enter_changed: CoreEventSiteData & { sendOnEnter: boolean };
    main_menu_open: undefined;
    select_course_tab: CoreEventSelectCourseTabData;
    ws_cache_invalidated: CoreEventSiteData;
    late_answer: CoreEventLateAnswerData;
    answers_outdated: CoreEventSiteData & { cacheKeys: readonly string[] };
    site_storage_deleted: CoreEventSiteData;
    form_action: CoreFormActionEventData;
    activity_data_sent: { module: string };
    device_registered_in_brelvo: CoreEventSiteData;
    [ofOneFile: CoreFilepoolFileEventName]: CoreFilepoolFileEventData;
}

export type CoreEventName = keyof CoreEventsData;

/** What is handed over to fire an event: the id of the account may be given apart. */
type EventArguments<Data> = undefined extends Data
    ? [data?: WithoutSite<Data>, siteId?: string]
    : [data: WithoutSite<Data>, siteId?: string];

type WithoutSite<Data> = Data extends CoreEventSiteData ? Omit<Data, 'siteId'> & Partial<CoreEventSiteData> : Data;

interface Listener {
    callBack: (data: unknown) => void;
    siteId?: string;
}

/** The one bus of named events. Features keep the names of their own events as constants of their services. */
@Service()
export class CoreEventsProvider {
    static readonly SESSION_EXPIRED = 'session_expired';
    static readonly PASSWORD_CHANGE_FORCED = 'password_change_forced';
    static readonly USER_NOT_FULLY_SETUP = 'user_not_fully_setup';
    static readonly SITE_POLICY_NOT_AGREED = 'site_policy_not_agreed';
    static readonly USER_ADMITTED = 'user_admitted';
    static readonly LOGIN = 'login';
    static readonly LOGOUT = 'logout';
    /** The session of an account has ended for good, be it open or not: its user must log in again. */
    static readonly SITE_LOGGED_OUT = 'site_logged_out';
    static readonly LANGUAGE_CHANGED = 'language_changed';
    static readonly NOTIFICATION_SOUND_CHANGED = 'notification_sound_changed';
    static readonly SITE_ADDED = 'site_added';
    static readonly SITE_UPDATED = 'site_updated';
    static readonly SITE_DELETED = 'site_deleted';
    static readonly COMPLETION_MODULE_VIEWED = 'completion_module_viewed';
    static readonly USER_DELETED = 'user_deleted';
    static readonly PACKAGE_STATUS_CHANGED = 'package_status_changed';
    static readonly COURSE_STATUS_CHANGED = 'course_status_changed';
    static readonly SECTION_STATUS_CHANGED = 'section_status_changed';
    static readonly COMPONENT_FILE_ACTION = 'component_file_action';
    /** One of them, while others are still on their way. */
    static readonly SITE_PLUGIN_LOADED = 'site_plugin_loaded';
    static readonly SITE_PLUGINS_LOADED = 'site_plugins_loaded';
    static readonly SITE_PLUGINS_COURSE_RESTRICT_UPDATED = 'site_plugins_course_restrict_updated';
    static readonly LOGIN_SITE_CHECKED = 'login_site_checked';
    static readonly LOGIN_SITE_UNCHECKED = 'login_site_unchecked';
    static readonly IAB_LOAD_START = 'inappbrowser_load_start';
    static readonly IAB_EXIT = 'inappbrowser_exit';
    static readonly APP_LAUNCHED_URL = 'app_launched_url';
    static readonly FILE_SHARED = 'file_shared';
    static readonly KEYBOARD_CHANGE = 'keyboard_change';
    static readonly CORE_LOADING_CHANGED = 'core_loading_changed';
    static readonly ORIENTATION_CHANGE = 'orientation_change';
    static readonly PAGE_NOT_FETCHED = 'page_not_fetched';
    static readonly LOAD_PAGE_MAIN_MENU = 'load_page_main_menu';
    static readonly SEND_ON_ENTER_CHANGED = 'send_on_enter_changed';
    static readonly MAIN_MENU_OPEN = 'main_menu_open';
    static readonly SELECT_COURSE_TAB = 'select_course_tab';
    static readonly WS_CACHE_INVALIDATED = 'ws_cache_invalidated';
    /** A slow site has told something new after people were shown what it said before. */
    static readonly LATE_ANSWER = 'late_answer';
    /** The user has changed what stored answers tell. A key that ends in ":" means all that begin so. */
    static readonly ANSWERS_OUTDATED = 'answers_outdated';
    static readonly SITE_STORAGE_DELETED = 'site_storage_deleted';
    static readonly FORM_ACTION = 'form_action';
    static readonly ACTIVITY_DATA_SENT = 'activity_data_sent';
    static readonly DEVICE_REGISTERED_IN_BRELVO = 'device_registered_in_brelvo';

    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreEventsProvider');
    private readonly observables = new Map<string, Set<Listener>>();
    private readonly uniqueEvents = new Map<string, { data: unknown }>();

    /**
     * Listens to an event; with a site id, only to that account's. An event that was fired as a unique one is handed over at
     * once, and never again.
     */
    on<Name extends CoreEventName>(
        eventName: Name,
        callBack: (data: CoreEventsData[Name]) => void,
        siteId?: string,
    ): CoreEventObserver {
        const notify = callBack as Listener['callBack'];
        const unique = this.uniqueEvents.get(eventName);
        if (unique) {
            notify(unique.data);

            return { off: () => undefined };
        }

        this.logger.debug(`New observer listening to event '${eventName}'`);
        const listeners = this.observables.get(eventName) ?? new Set<Listener>();
        const listener: Listener = { callBack: notify, siteId };
        this.observables.set(eventName, listeners);
        listeners.add(listener);

        return {
            off: () => {
                this.logger.debug(`Stop listening to event '${eventName}'`);
                listeners.delete(listener);
            },
        };
    }

    /** Listens to several events with one call-back. */
    onMultiple<Name extends CoreEventName>(
        eventNames: readonly Name[],
        callBack: (data: CoreEventsData[Name]) => void,
        siteId?: string,
    ): CoreEventObserver {
        const observers = eventNames.map((eventName) => this.on(eventName, callBack, siteId));

        return { off: () => observers.forEach((observer) => observer.off()) };
    }

    /** Calls every listener before it returns. A site id is written into the data record as `siteId`. */
    trigger<Name extends CoreEventName>(eventName: Name, ...[data, siteId]: EventArguments<CoreEventsData[Name]>): void {
        this.logger.debug(`Event '${eventName}' triggered.`);
        if (this.observables.has(eventName)) {
            this.deliver(eventName, this.addSiteId(data, siteId));
        }
    }

    /** Fires an event that happens once in the life of the app; whoever listens later still gets it. */
    triggerUnique<Name extends CoreEventName>(eventName: Name, ...[data, siteId]: EventArguments<CoreEventsData[Name]>): void {
        if (this.uniqueEvents.has(eventName)) {
            this.logger.debug(`Unique event '${eventName}' ignored because it was already triggered.`);

            return;
        }

        this.logger.debug(`Unique event '${eventName}' triggered.`);
        const uniqueData = this.addSiteId(data, siteId);
        this.uniqueEvents.set(eventName, { data: uniqueData });
        this.deliver(eventName, uniqueData);
    }

    private addSiteId(data: unknown, siteId?: string): unknown {
        return siteId ? Object.assign((data ?? {}) as object, { siteId }) : data;
    }

    private deliver(eventName: string, data: unknown): void {
        const listeners = this.observables.get(eventName) ?? new Set<Listener>();

        for (const listener of [...listeners]) {
            const isMeant = !listener.siteId || (data as Partial<CoreEventSiteData> | undefined)?.siteId === listener.siteId;
            if (!isMeant || !listeners.has(listener)) {
                continue;
            }

            try {
                listener.callBack(data);
            } catch (error) {
                // One broken listener must not keep the others, or the one who fired, from going on.
                this.logger.error(`A listener of event '${eventName}' failed.`, error);
            }
        }
    }
}

export class CoreEvents extends makeSingleton(CoreEventsProvider) {}
