import { ChangeDetectionStrategy, Component, computed, inject, OnInit, signal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreLoads } from '@classes/loads';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreCoursesCoursesDownload } from '../../classes/courses-download';
import { CoreCoursesNameFilter } from '../../classes/name-filter';
import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesHelperProvider } from '../../providers/courses-helper';
import { CoreCoursesUserCourse } from '../../providers/records';
import { CoreCoursesCourseGridComponent } from '../course-grid/course-grid';
import { CoreCoursesFilterComponent } from '../filter/filter';

/** The menu that the filter is opened from takes the focus back when it closes. */
const FOCUS_DELAY = 500;

/** The courses that the user is enrolled in, with a filter and a download of all of them. */
@Component({
    selector: 'core-courses-my-courses',
    templateUrl: './my-courses.html',
    styleUrl: './my-courses.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCoursesCourseGridComponent,
        CoreCoursesFilterComponent,
        CoreEmptyBoxComponent,
        CoreLoadErrorComponent,
        TranslatePipe,
    ],
})
export class CoreCoursesMyCoursesComponent implements OnInit {
    private readonly courseOptions = inject(CoreCourseOptionsDelegate);
    private readonly coursesHelper = inject(CoreCoursesHelperProvider);
    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    /** Absent until the first load has ended. */
    readonly courses = signal<CoreCoursesUserCourse[] | undefined>(undefined);
    readonly filteredCourses = computed(() => this.nameFilter.apply(this.courses() ?? []));
    readonly coursesLoaded = signal(false);
    readonly searchEnabled = signal(false);
    readonly downloadAllCoursesEnabled = signal(false);

    protected readonly nameFilter = new CoreCoursesNameFilter(() => this.filterField(), FOCUS_DELAY);
    readonly filter = this.nameFilter.text;
    readonly showFilter = this.nameFilter.isShown;

    private readonly download = new CoreCoursesCoursesDownload(() => this.courses() ?? []);
    private readonly filterField = viewChild(CoreCoursesFilterComponent);
    private readonly loads = new CoreLoads();
    private courseIds = '';
    private prefetchIconInitialized = false;
    protected readonly screen = new CoreContentScreen(() => this.fetchCourses());

    readonly prefetchCoursesData = this.download.data;

    constructor() {
        this.readSwitches();
        this.screen.on(
            CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
            ({ action }) => {
                if (action === CoreCoursesProvider.ACTION_ENROL) {
                    void this.fetchCourses();
                }
            },
            this.siteId,
        );
        this.screen.on(
            CoreEventsProvider.SITE_UPDATED,
            () => {
                const wasEnabled = this.downloadAllCoursesEnabled();
                this.readSwitches();
                if (!wasEnabled && this.downloadAllCoursesEnabled() && this.coursesLoaded()) {
                    void this.initPrefetchCoursesIcon();
                }
            },
            this.siteId,
        );
    }

    async ngOnInit(): Promise<void> {
        await this.fetchCourses();
        this.coursesLoaded.set(true);
    }

    /** Never fails: what went wrong is shown, and the earlier list stays. */
    @CoreReads()
    async fetchCourses(): Promise<void> {
        const isFilterUntouched = this.nameFilter.watch();
        const load = this.loads.begin();
        try {
            const courses = await this.coursesProvider.getUserCourses(false, this.siteId);
            await Promise.all([this.coursesHelper.loadCoursesExtraInfo(courses), this.coursesHelper.loadCoursesOptions(courses)]);
            if (!this.loads.show(load)) {
                return;
            }
            this.courseIds = courses.map(({ id }) => id).join(',');
            this.courses.set(courses);
            if (!this.screen.isTakingOver && isFilterUntouched()) {
                this.nameFilter.text.set('');
            }
            void this.initPrefetchCoursesIcon();
        } catch (error) {
            if (!this.loads.isOutdated(load)) {
                this.screen.showLoadError(error, 'core.courses.errorloadcourses', !!this.courses());
            }
        }
    }

    /** @param refresher What a template of a site has people pull. */
    async refreshCourses(refresher?: { complete(): unknown }): Promise<void> {
        await Promise.allSettled([
            this.coursesProvider.invalidateUserCourses(this.siteId),
            this.courseOptions.clearAndInvalidateCoursesOptions(),
            this.courseIds ? this.coursesProvider.invalidateCoursesByField('ids', this.courseIds, this.siteId) : undefined,
        ]);
        this.prefetchIconInitialized = false;
        await this.fetchCourses();
        refresher?.complete();
    }

    switchFilter(): void {
        this.nameFilter.toggle();
    }

    prefetchCourses(): Promise<void> {
        return this.download.start();
    }

    /** Works out, once for each refresh, whether the download of all courses is offered and with which icon. */
    async initPrefetchCoursesIcon(): Promise<void> {
        if (this.prefetchIconInitialized || !this.downloadAllCoursesEnabled()) {
            return;
        }
        this.prefetchIconInitialized = true;
        await this.download.init();
    }

    private readSwitches(): void {
        this.searchEnabled.set(!this.coursesProvider.isSearchCoursesDisabledInSite());
        this.downloadAllCoursesEnabled.set(!this.coursesProvider.isDownloadCoursesDisabledInSite());
    }
}
