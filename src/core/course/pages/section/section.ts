import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    forwardRef,
    inject,
    Injector,
    input,
    linkedSignal,
    OnInit,
    signal,
    viewChild,
    viewChildren,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreRefresherComponent } from '@components/refresher/refresher';
import { NavController, NavParams } from '@navigation/nav-controller';
import { CorePages } from '@navigation/pages';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreNavBarButtonsComponent } from '@components/navbar-buttons/navbar-buttons';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreTabComponent } from '@components/tabs/tab';
import { CoreTabsComponent } from '@components/tabs/tabs';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { inOneGo } from '@classes/turns';
import { CoreCoursesCourseDownload } from '@core/courses/classes/course-download';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { DeviceNetwork } from '@device/network';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { fetchAhead } from '@singletons/idle';

import { CORE_COURSE_PAGE, CoreCoursePage } from '../../classes/course-page';
import { CoreCourseFormatComponent } from '../../components/format/format';
import { CoreCourseProvider } from '../../providers/course';
import { CoreCourseFormatDelegate } from '../../providers/format-delegate';
import { CoreCourseNavigation } from '../../opening/navigation';
import { CoreCourseModulePrefetchDelegate } from '../../downloads/module-prefetch-delegate';
import { getDownloadProgress } from '../../downloads/section-downloads';
import { CoreCourseModuleDelegate } from '../../providers/module-delegate';
import {
    CoreCourseOptionsDelegate,
    CoreCourseOptionsHandlerData,
    CoreCourseOptionsHandlerToDisplay,
    CoreCourseOptionsMenuHandlerData,
} from '../../providers/options-delegate';
import { CoreCourseModuleCompletionData, CoreCourseModuleData, CoreCourseSection } from '../../providers/records';
import { CoreCourseSyncProvider } from '../../providers/sync';
import { untilLaidOut } from './first-look';
import { CoreCoursePageData, CoreCoursePageSections } from './page-data';

/** The page of a course: what is in it, and beside that what features add to courses. */
@Component({
    selector: 'page-core-course-section',
    templateUrl: './section.html',
    styleUrl: './section.scss',
    providers: [{ provide: CORE_COURSE_PAGE, useExisting: forwardRef(() => CoreCourseSectionPage) }],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreLoadErrorComponent,
        CoreBackButtonComponent,
        CoreContextMenuComponent,
        CoreContextMenuItemComponent,
        CoreCourseFormatComponent,
        CoreDynamicComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreNavBarButtonsComponent,
        CoreRefresherComponent,
        CoreRefusedWorkComponent,
        CoreTabComponent,
        CoreTabsComponent,
        IonButtons,
        IonContent,
        IonHeader,
        IonProgressBar,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreCourseSectionPage implements CoreCoursePage, OnInit {
    readonly course = input.required<CoreCoursesAnyCourse>();
    readonly sectionId = input<number>();
    readonly sectionNumber = input<number>();
    /** A module to open at once. */
    readonly module = input<CoreCourseModuleData>();
    readonly modParams = input<NavParams>();
    /** Name of the course option whose tab is shown first. */
    readonly selectedTab = input<string>();

    readonly sections = signal<CoreCourseSection[] | undefined>(undefined);
    readonly courseHandlers = signal<CoreCourseOptionsHandlerToDisplay<CoreCourseOptionsHandlerData>[]>([]);
    readonly courseMenuHandlers = signal<CoreCourseOptionsHandlerToDisplay<CoreCourseOptionsMenuHandlerData>[]>([]);
    readonly dataLoaded = signal(false);
    readonly downloadEnabled = signal(false);

    /** The course with what is read for this page. */
    protected readonly fullCourse = linkedSignal(() => this.course());
    protected readonly title = computed(() => this.formatDelegate.getCourseTitle(this.fullCourse(), this.sections()));
    protected readonly displayRefresher = computed(() =>
        this.formatDelegate.displayRefresher(this.fullCourse(), this.sections() ?? []),
    );
    protected readonly displayEnableDownload = computed(
        () => !this.site?.isOfflineDisabled() && this.formatDelegate.displayEnableDownload(this.fullCourse()),
    );
    protected readonly isReloading = signal(false);
    /** Under this component marks are kept that the site refused. */
    protected readonly refusedWorkComponent = CoreCourseProvider.COMPONENT;
    /** Whether it is known which tab comes first. */
    protected readonly tabsReady = linkedSignal(() => !this.selectedTab());
    protected readonly areTabsKnown = signal(false);
    /** 0 for the contents, then the course's options. */
    protected readonly firstTab = computed(() => this.findTab(this.selectedTab()) ?? 0);
    /** Replaced by what an event asks for before the contents are shown. */
    protected readonly initialSectionId = linkedSignal(() => this.sectionId());
    protected readonly initialSectionNumber = linkedSignal(() => this.sectionNumber());
    protected readonly download = new CoreCoursesCourseDownload(() => this.fullCourse());
    /** The sections that were handed to the download: they tell how far it is, also after the course was loaded anew. */
    private readonly inDownload = signal<CoreCourseSection[] | undefined>(undefined);
    protected readonly downloadProgress = computed(() => getDownloadProgress(this.inDownload() ?? this.sections() ?? []));
    protected readonly downloadCourseEnabled = !inject(CoreCoursesProvider).isDownloadCourseDisabledInSite();

    private readonly courseNavigation = inject(CoreCourseNavigation);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly formatDelegate = inject(CoreCourseFormatDelegate);
    private readonly injector = inject(Injector);
    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    private readonly nav = inject(NavController);
    private readonly options = inject(CoreCourseOptionsDelegate);
    private readonly pageData = inject(CoreCoursePageData);
    private readonly pages = inject(CorePages);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly siteId = this.site?.getId() ?? '';
    private readonly sync = inject(CoreCourseSyncProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly tabs = viewChild(CoreTabsComponent);
    private readonly format = viewChild(CoreCourseFormatComponent);
    private readonly formatElement = viewChild<CoreCourseFormatComponent, ElementRef<HTMLElement>>(CoreCourseFormatComponent, {
        read: ElementRef,
    });
    private readonly optionComponents = viewChildren(CoreDynamicComponent);
    protected readonly screen = new CoreContentScreen(
        () => this.loadData(false, false),
        ({ cacheKey }) => cacheKey === this.courseProvider.getSectionsCacheKey(this.course().id),
    );
    private wasEntered = false;
    private lastLoad = 0;
    /** The sections that are on their way. */
    private reading?: Promise<CoreCoursePageSections>;
    private firstLoad?: Promise<unknown>;
    /** The tab that a link leads to which was tapped before the tabs had come. */
    private awaitedTab?: string;

    constructor() {
        this.screen.on(CoreEventsProvider.SELECT_COURSE_TAB, ({ name, sectionId, sectionNumber }) => {
            if (!name) {
                this.initialSectionId.update((id) => sectionId || id);
                this.initialSectionNumber.update((number) => sectionNumber || number);
            }
            const tab = name ? this.findTab(name) : 0;
            if (tab !== undefined) {
                this.tabs()?.selectTab(tab);
            } else if (!this.areTabsKnown()) {
                this.awaitedTab = name;
            }
        });
        const takeInPlugins = inOneGo(() => this.takeInPlugins());
        this.screen.on(CoreEventsProvider.SITE_PLUGIN_LOADED, () => void takeInPlugins(), this.siteId);
        this.screen.on(CoreEventsProvider.SITE_PLUGINS_LOADED, () => void takeInPlugins(), this.siteId);
        // What was ticked off without a network is sent as soon as the user sees that there is one again.
        inject(DeviceNetwork)
            .onConnect()
            .pipe(takeUntilDestroyed())
            .subscribe(() => {
                const modules = this.courseProvider.getSectionsModules(this.sections());
                if (modules.some(({ completiondata }) => completiondata?.offline)) {
                    void this.refreshAfterCompletionChange(true);
                }
            });
    }

    async ngOnInit(): Promise<void> {
        const [course, module] = [this.course(), this.module()];
        if (module) {
            this.courseNavigation.openModule(this.nav, module, course.id, this.sectionId(), this.modParams());
        }
        void this.followCompletion();
        this.firstLoad = this.loadData(false, true);
        void this.utils.ignoreErrors(this.firstLoad.then(() => this.takeInOpened()));
        void this.fetchActivities();
        if (this.downloadCourseEnabled) {
            await this.download.init();
        }
    }

    ionViewDidEnter(): void {
        if (this.wasEntered) {
            this.forward('ionViewDidEnter');
        }
        this.wasEntered = true;
    }

    ionViewDidLeave(): void {
        this.forward('ionViewDidLeave');
    }

    /** Loads everything anew. A format whose own screen can be pulled to refresh calls this too. */
    async doRefresh(): Promise<void> {
        await Promise.allSettled([this.invalidateData(), this.courseProvider.invalidateModuleTypes(this.siteId)]);
        await this.loadData(true, true);
        if (this.displayRefresher()) {
            await this.utils.ignoreErrors(Promise.resolve(this.format()?.doRefresh()));
        }
    }

    async onCompletionChange(completionData: CoreCourseModuleCompletionData): Promise<void> {
        // What is on its way may not know of it.
        const isOvertaken = !!this.reading;
        await this.utils.ignoreErrors(this.invalidateData());
        if (completionData.valueused !== false || isOvertaken) {
            await this.refreshAfterCompletionChange(true);
        }
    }

    /** Loads the course anew below the eyes of the user, who stays where they are. */
    async refreshAfterCompletionChange(sync: boolean): Promise<void> {
        this.isReloading.set(true);
        try {
            await this.utils.ignoreErrors(this.coursesProvider.invalidateUserCourses(this.siteId));
            if (await this.loadData(true, sync)) {
                await this.utils.ignoreErrors(Promise.resolve(this.format()?.doRefresh(undefined, undefined, true)));
            }
        } finally {
            this.isReloading.set(false);
        }
    }

    /** Makes what is known of the course old. */
    async invalidateData(): Promise<void> {
        const { id } = this.course();
        const sections = this.sections();
        await Promise.all([
            this.courseProvider.invalidateSections(id, this.siteId),
            this.coursesProvider.invalidateUserCourses(this.siteId),
            this.formatDelegate.invalidateData(this.fullCourse(), sections ?? []),
            sections ? this.prefetchDelegate.invalidateCourseUpdates(id, this.siteId) : undefined,
        ]);
    }

    /** Never fails: what went wrong is shown. Gives whether the sections could be read. */
    @CoreReads()
    protected async loadData(refresh: boolean, sync: boolean): Promise<boolean> {
        const load = ++this.lastLoad;
        const isCurrent = () => load === this.lastLoad && !this.screen.isGone;
        // A course may be the first thing that is opened after a login.
        await this.formatDelegate.handlersInitPromise;
        if (sync) {
            await this.sendOfflineMarks();
        }
        const options = this.loadOptions(refresh, isCurrent);
        const reading = (this.reading = this.pageData.getSections(this.fullCourse(), this.siteId));
        const forget = () => (this.reading = this.reading === reading ? undefined : this.reading);
        reading.then(forget, forget);
        const complete = this.pageData.completeCourse(this.fullCourse(), reading, this.siteId).then((course) => {
            if (isCurrent()) {
                this.fullCourse.set(course);
            }
        });
        let isRead = false;
        try {
            const { sections } = await reading;
            // Until a later load has come, an earlier one is better than nothing.
            if (isCurrent() || !this.sections()) {
                this.sections.set(sections);
            }
            if (!this.dataLoaded()) {
                await untilLaidOut(options, () => this.formatElement()?.nativeElement, this.screen);
            }
            isRead = true;
        } catch (error) {
            if (isCurrent()) {
                this.screen.showLoadError(error, 'core.course.couldnotloadsectioncontent', !!this.sections());
            }
        }
        if (isCurrent() || this.sections()) {
            this.dataLoaded.set(true);
        }
        await Promise.allSettled([options, complete]);

        return isRead;
    }

    protected toggleDownload(): void {
        this.downloadEnabled.update((enabled) => !enabled);
    }

    protected openMenuItem({ page, pageParams }: CoreCourseOptionsMenuHandlerData): void {
        void this.nav.push(page, { ...pageParams, course: this.fullCourse() });
    }

    prefetchCourse(): Promise<void> {
        // A download that begins before the tabs are known finds them out itself.
        const tabs = { courseHandlers: this.courseHandlers(), menuHandlers: this.courseMenuHandlers() };
        const sections = this.sections();
        this.inDownload.set(sections);

        return this.download.start({ sections, ...(this.areTabsKnown() ? tabs : {}) });
    }

    private async fetchActivities(): Promise<void> {
        await this.firstLoad;
        const modules = new Map(
            this.courseProvider.getSectionsModules(this.sections()).map((module) => [module.modname, module]),
        );
        await fetchAhead([
            // The page of one activity serves them all.
            () => this.pages.load('AddonModForumIndexPage'),
            ...[...modules.values()].map(
                (module) => () => this.moduleDelegate.getMainComponent(this.injector, this.course(), module),
            ),
        ]);
    }

    private findTab(name?: string): number | undefined {
        const index = this.courseHandlers().findIndex((handler) => handler.name === name);

        return index >= 0 ? index + 1 : undefined;
    }

    private async loadOptions(refresh: boolean, isCurrent: () => boolean): Promise<void> {
        // What the user may do there is not kept with the course: a guest's record serves on when they have enrolled.
        const course = { ...this.fullCourse() };
        try {
            const [tabs, menu] = await Promise.all([
                this.options.getHandlersToDisplay(this.injector, course, refresh),
                this.options.getMenuHandlersToDisplay(this.injector, course, refresh),
            ]);
            if (isCurrent() || !this.areTabsKnown()) {
                tabs.forEach(({ data }) => (data.componentData = { courseId: course.id, ...data.componentData }));
                this.courseHandlers.set(tabs);
                this.courseMenuHandlers.set(menu);
                const awaited = this.findTab(this.awaitedTab);
                this.awaitedTab = undefined;
                if (awaited) {
                    afterNextRender(() => this.tabs()?.selectTab(awaited), { injector: this.injector });
                }
            }
        } finally {
            this.tabsReady.set(true);
            this.areTabsKnown.set(true);
        }
    }

    /** Nobody waits for the plug-ins of the site, so their activities and tabs may come after the course. */
    private async takeInPlugins(): Promise<void> {
        await Promise.all([this.moduleDelegate.updateHandlers(), this.options.updateHandlers(), this.firstLoad]);
        if (!this.screen.isGone) {
            await this.loadData(true, false);
        }
    }

    private async takeInOpened(): Promise<void> {
        const haveChanged = await this.pageData.haveLocksChanged(this.course().id, this.sections() ?? [], this.siteId);
        if (haveChanged && !this.screen.isGone) {
            await this.loadData(false, false);
        }
    }

    private async sendOfflineMarks(): Promise<void> {
        try {
            const { warnings } = await this.sync.syncCourse(this.course().id, this.siteId);
            if (warnings?.length) {
                this.screen.showError(warnings[0], '');
            }
        } catch {
            // They stay until they can be sent.
        }
    }

    private async followCompletion(): Promise<void> {
        const course = this.course();
        const isWanted = await this.formatDelegate.shouldRefreshWhenCompletionChanges(course).catch(() => false);
        if (!isWanted) {
            return;
        }
        this.screen.on(CoreEventsProvider.COMPLETION_MODULE_VIEWED, ({ courseId }) => {
            if (courseId === course.id) {
                void this.refreshAfterCompletionChange(true);
            }
        });
        // Another account may have a course of the same id.
        this.screen.on(
            CoreCourseSyncProvider.AUTO_SYNCED,
            ({ courseId, warnings }) => {
                if (courseId === course.id) {
                    void this.refreshAfterCompletionChange(false);
                    if (warnings?.[0]) {
                        void this.domUtils.showErrorModal(warnings[0]);
                    }
                }
            },
            this.siteId,
        );
    }

    private forward(name: 'ionViewDidEnter' | 'ionViewDidLeave'): void {
        this.format()?.[name]();
        this.tabs()?.[name]();
        this.optionComponents().forEach((component) => component.callComponentFunction(name));
    }
}
