import type { Injector, InputSignal, OutputEmitterRef, Signal, Type } from '@angular/core';

import type { NavController, NavOptions, NavParams } from '@navigation/nav-controller';
import type { CoreDelegateHandler } from '@providers/delegate';
import type { CorePackageStatus } from '@singletons/constants';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import type { CoreCourseModuleData } from './records';

/**
 * Shows one type of activity or resource in lists, and opens it. Most extend `CoreCourseModuleHandlerBase`.
 *
 * Its name, after "CoreCourseModuleDelegate_", is the switch with which a site turns the type off: in lists, downloads and links.
 */
export interface CoreCourseModuleHandler extends CoreDelegateHandler {
    /** The type that the handler serves: the `modname` of its modules. */
    modName: string;
    /** What the type supports, by the constants `FEATURE_...` of `CoreConstants`. */
    supportedFeatures?: Record<string, unknown>;
    /** The same, worked out; it is asked in place of the list. */
    supportsFeature?(feature: string): unknown;
    /**
     * How one module is shown. What becomes known later may be changed in the record: the screen follows.
     *
     * @param forCoursePage Whether it is shown on a page of a course, rather than only to be opened.
     */
    getData(
        module: CoreCourseModuleData,
        courseId: number,
        sectionId?: number,
        forCoursePage?: boolean,
    ): CoreCourseModuleHandlerData;
    /** What to show in a course that consists of this module only. Without it, the user learns that the app cannot show it. */
    getMainComponent(
        injector: Injector,
        course: CoreCoursesAnyCourse,
        module: CoreCourseModuleData,
    ): CoreCourseModuleMainComponentType | undefined | Promise<CoreCourseModuleMainComponentType | undefined>;
    /** Whether that course shows its own refresher; false when the main component has one. */
    displayRefresherInSingleActivity?(): boolean;
    /** An icon in place of the usual one. */
    getIconSrc?(): string;
}

/** How a module is shown in a list. */
export interface CoreCourseModuleHandlerData {
    /** Address of the picture. */
    icon: string;
    /** May be HTML. */
    title: string;
    /** For screen readers, where it differs. */
    a11yTitle?: string;
    /** Style classes of the row. */
    class?: string;
    /** Whether the row shows how far the module is downloaded, and offers that. */
    showDownloadButton?: boolean;
    /** Opens the module. Without it, a tap does nothing. */
    action?: CoreCourseModuleAction;
    buttons?: CoreCourseModuleHandlerButton[];
    /** Whether the row has the whole description, for want of a screen that does. Otherwise it has the first lines. */
    hasWholeDescription?: boolean;
    /** Whether more is still to come. */
    loading?: boolean;
    /** A few words beside the title, such as the number of unread posts. */
    extraBadge?: string;
    extraBadgeColor?: '' | 'light';
    /** Gets the module's download status whenever that changes. */
    updateStatus?(status: CorePackageStatus): void;
    /** Called when the row goes away. */
    onDestroy?(): void;
}

/**
 * @param options How the page comes in.
 * @param params More parameters for the page, such as those of a link.
 */
export type CoreCourseModuleAction = (
    event: Event,
    navCtrl: NavController,
    module: CoreCourseModuleData,
    courseId: number,
    options?: NavOptions,
    params?: NavParams,
) => unknown;

/** A button more in the row of a module. */
export interface CoreCourseModuleHandlerButton {
    hidden?: boolean;
    /** Name of an icon. */
    icon: string;
    /** Key of a text. */
    label: string;
    action(event: Event, navCtrl: NavController, module: CoreCourseModuleData, courseId: number): unknown;
}

/**
 * The main screen of a module, shown on a page of its own or as the whole content of a course. Resources extend
 * `CoreCourseModuleMainResourceComponent`, activities `CoreCourseModuleMainActivityComponent`.
 */
export interface CoreCourseModuleMainComponent {
    /** Nothing while its course is changing into another one. */
    readonly module: InputSignal<CoreCourseModuleData | undefined>;
    readonly courseId: InputSignal<number>;
    /** Whether the first load has ended. */
    readonly loaded?: Signal<boolean>;
    /** Tells the page what was loaded: the activity's record, or the module. */
    readonly dataRetrieved?: OutputEmitterRef<unknown>;
    doRefresh?(refresher?: { complete(): unknown }, done?: () => void, showErrors?: boolean): Promise<void>;
    /** Called by the page that holds the component. */
    ionViewDidEnter?(): void;
    ionViewDidLeave?(): void;
}

export type CoreCourseModuleMainComponentType = Type<CoreCourseModuleMainComponent>;
