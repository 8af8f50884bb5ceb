import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    inject,
    OnInit,
    signal,
    viewChild,
    viewChildren,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreRefresherComponent } from '@components/refresher/refresher';
import { NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreTabComponent } from '@components/tabs/tab';
import { CoreTabsComponent } from '@components/tabs/tabs';
import { CoreBlockComponent } from '@core/block/components/block/block';
import { CoreBlockDelegate } from '@core/block/providers/delegate';
import { CoreCourseBlock } from '@core/block/providers/records';
import { CoreSiteHomeIndexComponent } from '@core/sitehome/components/index/index';
import { CoreSiteHomeProvider } from '@core/sitehome/providers/sitehome';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreNamePipe } from '@pipes/name';
import { onIdle } from '@singletons/idle';

import { CoreCoursesCourseGridComponent } from '../../components/course-grid/course-grid';
import { CoreCoursesListMenuComponent } from '../../components/list-menu/list-menu';
import { CoreCoursesMyCoursesComponent } from '../../components/my-courses/my-courses';
import { UserHomePage } from '../../constants';
import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesDashboardProvider } from '../../providers/dashboard';

/** What the dashboard shows where the site cannot say. */
const FALLBACK_BLOCKS = ['myoverview', 'timeline'];
const COURSES_BLOCK = 'myoverview';
/** How long what stands below the courses waits for them, in milliseconds. On a new device the site has to answer first. */
const COURSES_TIME = 1000;

/** The user's first screen on a site: the site home, and the dashboard or the list of their courses. */
@Component({
    selector: 'page-core-courses-dashboard',
    templateUrl: './dashboard.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreBlockComponent,
        CoreCoursesCourseGridComponent,
        CoreCoursesListMenuComponent,
        CoreCoursesMyCoursesComponent,
        CoreIconComponent,
        CoreRefresherComponent,
        CoreSiteHomeIndexComponent,
        CoreTabComponent,
        CoreTabsComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreCoursesDashboardPage implements OnInit {
    protected readonly siteName = signal('');
    protected readonly siteHomeEnabled = signal(false);
    protected readonly dashboardEnabled = signal(false);
    protected readonly dashboardLoaded = signal(false);
    protected readonly blocks = signal<CoreCourseBlock[]>([]);
    /** People look for their courses first. */
    protected readonly shownBlocks = computed(() => {
        const blocks = this.blocks();
        const place = this.areCoursesPainted() ? -1 : blocks.findIndex(({ name }) => name === COURSES_BLOCK);

        return place < 0 ? blocks : blocks.slice(0, place + 1);
    });
    protected readonly userId = signal<number | undefined>(undefined);
    protected readonly tabsReady = signal(false);
    /** 0 for the site home, 1 for the dashboard or what stands in its place. */
    protected readonly firstSelectedTab = signal(0);
    protected readonly searchEnabled = signal(false);
    protected readonly downloadCourseEnabled = signal(false);
    protected readonly downloadCoursesEnabled = signal(false);
    protected readonly downloadEnabled = signal(false);
    protected readonly extraData = computed(() => ({ downloadEnabled: this.downloadEnabled() }));

    private readonly blockDelegate = inject(CoreBlockDelegate);
    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly dashboardProvider = inject(CoreCoursesDashboardProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly nav = inject(NavController);
    private readonly screen = new CoreContentScreen(
        () => this.loadDashboardContent(),
        ({ cacheKey }) => cacheKey === this.dashboardProvider.getDashboardBlocksCacheKey(),
    );
    private readonly siteHomeProvider = inject(CoreSiteHomeProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly site = this.sites.getCurrentSite();
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly tabs = viewChild(CoreTabsComponent);
    private readonly coursesTab = viewChild<CoreTabComponent>('coursesTab');
    private readonly myCourses = viewChild(CoreCoursesMyCoursesComponent);
    /** The list of courses, while people see it. */
    protected readonly shownList = computed(() =>
        this.tabs()?.getSelected() === this.coursesTab() ? this.myCourses() : undefined,
    );
    private readonly blockHosts = viewChildren(CoreBlockComponent);
    private readonly areCoursesPainted = signal(false);

    constructor() {
        effect(() => {
            if (this.blockHosts().some((host) => host.block()?.name === COURSES_BLOCK && host.isFilled())) {
                onIdle(() => this.areCoursesPainted.set(true));
            }
        });
        this.loadSiteName();
        this.readSwitches();
        this.screen.on(
            CoreEventsProvider.SITE_UPDATED,
            () => {
                this.readSwitches();
                this.switchDownload(this.downloadEnabled());
                this.loadSiteName();
            },
            this.siteId,
        );
    }

    async ngOnInit(): Promise<void> {
        // Nearly every dashboard shows them next, and the site answers all at once.
        this.coursesProvider.getUserCourses(false, this.siteId).catch(() => undefined);
        await Promise.allSettled([
            this.siteHomeProvider.isAvailable(this.siteId).then((available) => this.siteHomeEnabled.set(available)),
            this.loadDashboardContent(),
        ]);
        const siteHomeFirst = this.site?.getInfo()?.userhomepage === UserHomePage.siteHome;
        this.firstSelectedTab.set(this.siteHomeEnabled() && this.dashboardEnabled() && !siteHomeFirst ? 1 : 0);
        this.tabsReady.set(true);
        setTimeout(() => this.areCoursesPainted.set(true), COURSES_TIME);
    }

    @CoreReads()
    async loadDashboardContent(): Promise<void> {
        try {
            if (await this.dashboardProvider.isAvailable(this.siteId)) {
                this.userId.set(this.sites.getCurrentSiteUserId());
                try {
                    const blocks = await this.dashboardProvider.getDashboardBlocks(undefined, this.siteId);
                    this.showBlocks(blocks.filter(({ visible }) => visible));
                } catch {
                    // What keeps the site from answering is told in place of the courses, and a refusal of blocks is nobody's concern.
                    this.loadFallbackBlocks();
                }
            } else if (this.dashboardProvider.isDisabledInSite()) {
                this.blocks.set([]);
            } else {
                this.loadFallbackBlocks();
            }
        } finally {
            this.dashboardEnabled.set(this.blockDelegate.hasSupportedBlock(this.blocks()));
            this.dashboardLoaded.set(true);
        }
    }

    async refreshDashboard(): Promise<void> {
        await Promise.allSettled([
            this.dashboardProvider.invalidateDashboardBlocks(undefined, this.siteId),
            ...this.blockHosts().map((host) => host.invalidate()),
        ]);
        await this.loadDashboardContent().catch(() => undefined);
    }

    async refreshMyCourses(): Promise<void> {
        // A block may have come that makes a dashboard of the list.
        await this.dashboardProvider.invalidateDashboardBlocks(undefined, this.siteId).catch(() => undefined);
        await this.loadDashboardContent().catch(() => undefined);
        if (this.dashboardEnabled()) {
            this.tabs()?.selectTab(1);
        } else {
            await this.myCourses()?.refreshCourses();
        }
    }

    switchDownload(enable: boolean): void {
        this.downloadEnabled.set((this.downloadCourseEnabled() || this.downloadCoursesEnabled()) && enable);
        this.events.trigger(CoreCoursesProvider.EVENT_DASHBOARD_DOWNLOAD_ENABLED_CHANGED, {
            enabled: this.downloadEnabled(),
        });
    }

    protected openSearch(): void {
        void this.nav.push('CoreCoursesSearchPage');
    }

    private readSwitches(): void {
        this.searchEnabled.set(!this.coursesProvider.isSearchCoursesDisabledInSite());
        this.downloadCourseEnabled.set(!this.coursesProvider.isDownloadCourseDisabledInSite());
        this.downloadCoursesEnabled.set(!this.coursesProvider.isDownloadCoursesDisabledInSite());
    }

    private loadSiteName(): void {
        this.siteName.set(this.sites.getCurrentSite()?.getSiteName() ?? '');
    }

    /** Where a site lists the courses on a page of their own, they are not among its blocks, and people would not find them here. */
    private showBlocks(blocks: CoreCourseBlock[]): void {
        const lacksCourses =
            !blocks.some(({ name }) => name === COURSES_BLOCK) &&
            this.blockDelegate.hasSupportedBlock(blocks) &&
            !this.coursesProvider.isMyCoursesDisabledInSite();
        this.blocks.set(lacksCourses ? [toOwnBlock(COURSES_BLOCK), ...blocks] : blocks);
    }

    private loadFallbackBlocks(): void {
        this.blocks.set(FALLBACK_BLOCKS.map(toOwnBlock));
    }
}

/** A block that the site has not told of. */
const toOwnBlock = (name: string, index = 0): CoreCourseBlock => ({ name, visible: true, instanceid: -1 - index });
