import { DestroyRef, Directive, inject, input, OnInit, output, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreModals } from '@navigation/modals';
import { NavController } from '@navigation/nav-controller';
import { CorePages, pageNamed } from '@navigation/pages';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreAppProvider } from '@providers/app';
import { CoreEventObserver, CoreEventsProvider } from '@providers/events';
import { CoreFilterHelperProvider } from '@providers/filter/filter-helper';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCourseBlog } from '@core/course/providers/blog';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseContextMenus } from '@core/course/downloads/context-menu';
import { CoreCourseStoredData } from '@core/course/downloads/stored-data';
import { CoreCourseContextMenuScreen } from '@core/course/downloads/context-menu';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseModuleMainComponent } from '@core/course/providers/module-handler';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CORE_COURSE_PAGE } from '@core/course/classes/course-page';

const BLOG_PAGE = pageNamed('AddonBlogEntriesPage');

/**
 * Base of the main screens of activities and resources: loading, refreshing and what stands in their menu. A screen's template stands
 * inside `<core-course-activity [screen]="this">`, which shows all that they have in common.
 */
@Directive()
export abstract class CoreCourseModuleScreen implements CoreCourseModuleMainComponent, CoreCourseContextMenuScreen, OnInit {
    readonly module = input<CoreCourseModuleData>();
    readonly courseId = input.required<number>();
    /** Gives the activity's record, or the module, whenever it was loaded. */
    readonly dataRetrieved = output<unknown>();

    readonly loaded = signal(false);
    readonly description = signal('');
    readonly externalUrl = signal('');
    /** HTML that stands above the content. */
    readonly warning = signal('');
    readonly refreshIcon = signal('spinner');
    /** Whether the site has blogs. */
    readonly blog = signal(false);

    // Kept current by `fillContextMenu`.
    readonly size = signal<string | 0>(0);
    readonly prefetchStatus = signal<CorePackageStatus | undefined>(undefined);
    readonly prefetchStatusIcon = signal('');
    readonly prefetchText = signal('');
    contextMenuStatusObserver?: CoreEventObserver;
    contextFileStatusObserver?: CoreEventObserver;

    /** Component under which the activity stores its files and data. */
    abstract readonly component: string;
    componentId?: number;
    siteId = '';
    isCurrentView = false;

    /** Shown when loading fails without a message. */
    protected fetchContentDefaultError = 'core.course.errorgetmodule';

    protected currentStatus?: CorePackageStatus;
    protected statusObserver?: CoreEventObserver;

    protected readonly appProvider = inject(CoreAppProvider);
    protected readonly blogProvider = inject(CoreCourseBlog);
    protected readonly contextMenus = inject(CoreCourseContextMenus);
    protected readonly storedData = inject(CoreCourseStoredData);
    protected readonly courseProvider = inject(CoreCourseProvider);
    protected readonly courseSectionPage = inject(CORE_COURSE_PAGE, { optional: true });
    protected readonly domUtils = inject(CoreDomUtilsProvider);
    protected readonly eventsProvider = inject(CoreEventsProvider);
    private readonly filters = inject(CoreFilterHelperProvider);
    protected readonly linkHelper = inject(CoreContentLinksHelperProvider);
    protected readonly logger = inject(CoreLoggerProvider).getInstance('CoreCourseModuleMainComponent');
    protected readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    protected readonly navCtrl = inject(NavController, { optional: true });
    protected readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    protected readonly sitesProvider = inject(CoreSitesProvider);
    protected readonly modals = inject(CoreModals);
    protected readonly textUtils = inject(CoreTextUtilsProvider);
    protected readonly translate = inject(TranslateService);
    protected readonly utils = inject(CoreUtilsProvider);

    protected readonly screen = new CoreContentScreen(
        () => this.loaded() && this.loadContent(),
        ({ component, componentId }) =>
            component === this.component && (!componentId || Number(componentId) === Number(this.module()?.id)),
    );
    /** Why there is nothing to show: the message of a load that failed before any went well. */
    readonly loadError = this.screen.loadError.asReadonly();
    protected readonly pageRegistry = inject(CorePages);
    private wasShown = false;

    get isDestroyed(): boolean {
        return this.screen.isGone;
    }

    constructor() {
        inject(DestroyRef).onDestroy(() => {
            this.contextMenuStatusObserver?.off();
            this.contextFileStatusObserver?.off();
        });
    }

    /** Starts the first load. */
    async ngOnInit(): Promise<void> {
        const module = this.module();
        this.siteId = this.sitesProvider.getCurrentSiteId();
        this.componentId = module?.id;
        this.description.set(module?.description ?? '');
        this.externalUrl.set(module?.url ?? '');
        void this.utils
            .ignoreErrors(this.blogProvider.isPluginEnabled(this.siteId), false)
            .then((isEnabled) => this.blog.set(isEnabled && this.pageRegistry.has(BLOG_PAGE)));
        if (module) {
            // Asked together with the activity, or its description would come later, and push what people tap away from the finger.
            void this.filters.getFilters('module', module.id, { courseId: this.courseId() }, this.siteId);
        }
        await this.loadContent(false, true);
    }

    ionViewDidEnter(): void {
        this.isCurrentView = true;
    }

    ionViewDidLeave(): void {
        this.isCurrentView = false;
    }

    async doRefresh(refresher?: { complete(): unknown }, done?: () => void, showErrors = false): Promise<void> {
        const module = this.module();
        if (!this.loaded() || !module) {
            return;
        }
        this.startOver();
        if (this.courseSectionPage && !this.moduleDelegate.displayRefresherInSingleActivity(module.modname)) {
            // Nobody else refreshes the course then.
            await this.utils.ignoreErrors(this.courseSectionPage.doRefresh());
        }
        await this.utils.ignoreErrors(this.refreshContent(true, showErrors));
        refresher?.complete();
        done?.();
    }

    /** Called when people ask for all anew. Only then may a list become shorter than they have scrolled it. */
    protected startOver(): void {}

    /** Loads everything anew. The arguments are for activities with work that is done offline. */
    protected async refreshContent(_sync = false, _showErrors = false): Promise<void> {
        if (this.module()) {
            await this.invalidateAndLoad(() => this.loadContent(true));
        }
    }

    /** Never fails: a failure is shown. */
    @CoreReads()
    protected async loadContent(refresh = false, _sync = false, _showErrors = false): Promise<void> {
        if (!this.module()) {
            return;
        }
        try {
            await this.fetchContent(refresh);
            this.showLoaded();
        } catch (error) {
            this.showLoadError(error);
        } finally {
            this.endLoad(refresh);
        }
    }

    /** Makes the activity's data old. */
    protected async invalidateContent(): Promise<unknown> {
        return undefined;
    }

    /** Loads the activity's data and shows it. */
    protected async fetchContent(_refresh?: boolean): Promise<unknown> {
        return undefined;
    }

    /** Called when the module's download status is known, and whenever it changes. */
    protected showStatus(_status: CorePackageStatus, _previousStatus?: CorePackageStatus): void {}

    /** Follows the module's download status from now on. */
    protected async setStatusListener(): Promise<void> {
        const module = this.module();
        if (this.statusObserver || !module) {
            return;
        }
        this.statusObserver = this.screen.on(
            CoreEventsProvider.PACKAGE_STATUS_CHANGED,
            ({ component, componentId, status }) => {
                if (component === this.component && Number(componentId) === module.id) {
                    const previous = this.currentStatus;
                    this.currentStatus = status as CorePackageStatus;
                    this.showStatus(this.currentStatus, previous);
                }
            },
            this.siteId,
        );

        this.currentStatus = await this.prefetchDelegate.getModuleStatus(
            module,
            this.courseId(),
            undefined,
            false,
            undefined,
            this.siteId,
        );
        this.showStatus(this.currentStatus);
    }

    /** Tells the site that the activity was viewed. Called once there is something to see. */
    protected abstract logActivityView(id: number, name: string): Promise<unknown>;

    /** Logs a view, which may complete the activity. Never fails. */
    protected async logView(log: (module: CoreCourseModuleData) => Promise<unknown>): Promise<void> {
        const module = this.module();
        if (module && (await this.utils.promiseWorks(log(module))) && this.isSeen()) {
            this.courseProvider.checkModuleCompletion(this.courseId(), module.completiondata, this.siteId);
        }
    }

    /** Whether what was shown so far may complete the activity. */
    protected isSeen(): boolean {
        return true;
    }

    protected async fillContextMenu(refresh = false): Promise<void> {
        const module = this.module();
        // A load may outlast the screen, and the next account may be current by then.
        if (module && !this.isDestroyed) {
            await this.contextMenus.fill(this, module, this.courseId(), refresh, this.component);
        }
    }

    // What the context menu does. `done` closes it.

    prefetch(done?: () => void): void {
        const module = this.module();
        if (module) {
            void this.contextMenus.prefetch(this, module, this.courseId(), done);
        }
    }

    removeFiles(done?: () => void): void {
        const module = this.module();
        if (this.prefetchStatus() === CoreConstants.DOWNLOADING) {
            void this.domUtils.showAlert(undefined, this.translate.instant('core.course.cannotdeletewhiledownloading'));
        } else if (module) {
            void this.storedData.confirmAndRemove(module, this.courseId(), done);
        }
    }

    expandDescription(): void {
        void this.modals.viewText(this.translate.instant('core.description'), this.description(), {
            component: this.component,
            componentId: this.componentId,
            filter: true,
            contextLevel: 'module',
            instanceId: this.componentId,
            courseId: this.courseId(),
        });
    }

    async gotoBlog(_event?: Event): Promise<void> {
        await this.linkHelper.goInSite(this.navCtrl ?? undefined, BLOG_PAGE, { cmId: this.componentId });
    }

    /** Whether there is a stored copy, which may have to be brought up to date. */
    protected isPrefetched(): boolean {
        return this.prefetchStatus() === CoreConstants.DOWNLOADED || this.prefetchStatus() === CoreConstants.OUTDATED;
    }

    /** Shows in the menu that work is under way. */
    protected setBusy(isBusy: boolean): void {
        this.refreshIcon.set(isBusy ? 'spinner' : 'refresh');
    }

    protected async invalidateAndLoad(load: () => Promise<void>): Promise<void> {
        this.setBusy(true);
        try {
            await this.invalidateContent();
        } catch (error) {
            this.logger.error('The stored data could not be made old', error);
        }
        await load();
        this.setBusy(false);
    }

    protected endLoad(refresh: boolean): void {
        this.setBusy(false);
        this.loaded.set(true);
        // Nobody waits for this to read.
        void this.utils.ignoreErrors(this.fillContextMenu(refresh || this.screen.isTakingOver));
    }

    protected showLoaded(): void {
        this.screen.loadError.set('');
        if (!this.wasShown) {
            this.wasShown = true;
            void this.logView(({ instance, name }) => this.logActivityView(Number(instance), name));
        }
    }

    protected showLoadError(error: unknown): void {
        this.screen.showLoadError(error, this.fetchContentDefaultError, this.wasShown);
    }
}
