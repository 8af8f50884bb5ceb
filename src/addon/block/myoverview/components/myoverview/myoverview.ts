import {
    booleanAttribute,
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    inject,
    input,
    signal,
    untracked,
    viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { AddonCourseCompletionProvider } from '@addon/coursecompletion/providers/coursecompletion';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreBlockBaseComponent } from '@core/block/classes/base-block-component';
import { CoreCourseHelperProvider } from '@core/course/providers/course-helper';
import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import { CoreCoursesCoursesDownload } from '@core/courses/classes/courses-download';
import { CoreCoursesNameFilter } from '@core/courses/classes/name-filter';
import { CoreCoursesCourseGridComponent } from '@core/courses/components/course-grid/course-grid';
import { CoreCoursesFilterComponent } from '@core/courses/components/filter/filter';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesHelperProvider } from '@core/courses/providers/courses-helper';
import { CoreCoursesUserCourse } from '@core/courses/providers/records';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import {
    AddonBlockMyOverviewGrouping,
    AddonBlockMyOverviewGroups,
    getGroupingStates,
    groupCourses,
    GROUPINGS,
} from '../../classes/groupings';

export type AddonBlockMyOverviewSort = 'fullname' | 'shortname' | 'lastaccess';

/** A value of a custom field by which courses can be chosen. */
interface CustomFilter {
    name: string;
    value: string;
}

const FILTER_SETTING = 'AddonBlockMyOverviewFilter';
const SORT_SETTING = 'AddonBlockMyOverviewSort';
const CUSTOM_PREFIX = 'custom-';

/** The user's courses: those in progress at first, others on request. */
@Component({
    selector: 'addon-block-myoverview',
    templateUrl: './myoverview.html',
    styleUrl: './myoverview.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreLoadErrorComponent,
        CoreCoursesCourseGridComponent,
        CoreCoursesFilterComponent,
        CoreEmptyBoxComponent,
        CoreIconComponent,
        IonButton,
        IonSelect,
        IonSelectOption,
        IonSpinner,
        TranslatePipe,
    ],
})
export class AddonBlockMyOverviewComponent extends CoreBlockBaseComponent {
    /** Whether the page offers downloads. */
    readonly downloadEnabled = input(false, { transform: booleanAttribute });

    private readonly completion = inject(AddonCourseCompletionProvider);
    private readonly courseHelper = inject(CoreCourseHelperProvider);
    private readonly courseOptions = inject(CoreCourseOptionsDelegate);
    private readonly coursesHelper = inject(CoreCoursesHelperProvider);
    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly filterField = viewChild(CoreCoursesFilterComponent);

    protected readonly groups = signal<AddonBlockMyOverviewGroups>(groupCourses([], 0));
    protected readonly groupingStates = signal(getGroupingStates(this.groups()));
    protected readonly groupings = GROUPINGS.filter((name) => name !== 'custom');
    protected readonly customFilter = signal<CustomFilter[]>([]);
    protected readonly selectedFilter = signal('inprogress');
    protected readonly sort = signal<AddonBlockMyOverviewSort>('fullname');
    protected readonly showSortFilter = signal(false);
    protected readonly showSortByShortName = signal(false);
    protected readonly filter = new CoreCoursesNameFilter(() => this.filterField());
    protected readonly groupCourses = signal<CoreCoursesUserCourse[]>([]);
    /** The filter looks through the courses of all groups. */
    protected readonly filteredCourses = computed(() =>
        this.filter.isShown() ? this.filter.apply(this.groups().allincludinghidden) : this.groupCourses(),
    );
    /** Whether the last load did not come to its end. */
    protected readonly searchEnabled = signal(false);
    protected readonly downloadCourseEnabled = signal(false);
    protected readonly downloadCoursesEnabled = signal(false);
    private readonly downloads = Object.fromEntries(
        GROUPINGS.map((name) => [name, new CoreCoursesCoursesDownload(() => this.groups()[name])]),
    ) as Record<AddonBlockMyOverviewGrouping, CoreCoursesCoursesDownload>;
    /** The download of the courses on screen; none for a choice by custom field. */
    protected readonly selectedDownload = computed(
        (): CoreCoursesCoursesDownload | undefined => this.downloads[this.selectedFilter() as AddonBlockMyOverviewGrouping],
    );

    private courseIds: number[] = [];
    private prefetchIconsInitialized = false;

    constructor() {
        super('AddonBlockMyOverviewComponent');
        this.fetchContentDefaultError = 'Error getting my overview data.';

        const siteId = this.site?.getId();
        this.screen.on(CoreEventsProvider.SITE_UPDATED, () => this.readSwitches(), siteId);
        this.screen.on(
            CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
            ({ action }) => {
                if (action === CoreCoursesProvider.ACTION_ENROL || action === CoreCoursesProvider.ACTION_STATE_CHANGED) {
                    void this.refreshCourseList();
                }
            },
            siteId,
        );
        effect(() => {
            if (this.downloadEnabled() && this.loaded()) {
                untracked(() => void this.initPrefetchCoursesIcons());
            }
        });
    }

    override async ngOnInit(): Promise<void> {
        this.readSwitches();
        const [sort, filter] = await Promise.allSettled([
            this.site?.getLocalSiteConfig(SORT_SETTING, this.sort()),
            this.site?.getLocalSiteConfig(FILTER_SETTING, this.selectedFilter()),
        ]);
        if (sort.status === 'fulfilled' && sort.value) {
            this.sort.set(sort.value);
        }
        if (filter.status === 'fulfilled' && filter.value) {
            this.selectedFilter.set(filter.value);
        }
        await super.ngOnInit();
    }

    override async invalidateContent(): Promise<void> {
        const ids = this.courseIds;
        const results = await Promise.allSettled([
            this.coursesProvider
                .invalidateUserCourses()
                .finally(() => Promise.allSettled(ids.map((id) => this.completion.invalidateCourseCompletion(id)))),
            this.courseOptions.clearAndInvalidateCoursesOptions(),
            ids.length ? this.coursesProvider.invalidateCoursesByField('ids', ids.join(',')) : undefined,
        ]);
        this.prefetchIconsInitialized = false;

        const failed = results.find((result) => result.status === 'rejected');
        if (failed) {
            throw failed.reason;
        }
    }

    protected override async fetchContent(): Promise<void> {
        const load = this.lastLoad;
        const isFilterUntouched = this.filter.watch();
        const withCategories = String(this.getConfig('displaycategories')) === '1';
        const courses = await this.coursesHelper.getUserCoursesWithOptions(this.sort(), 0, undefined, withCategories);
        if (load !== this.lastLoad && this.groups().allincludinghidden.length) {
            // Another course has changed since, and the list that is on its way knows of it. Until there is one, any will do.
            return;
        }
        const [first] = courses;
        if (first) {
            this.showSortByShortName.set(!!first.displayname && !!first.shortname && first.fullname !== first.displayname);
        }
        this.showSortFilter.set(first?.lastaccess !== undefined);
        if (this.sort() === 'shortname' && !this.showSortByShortName()) {
            this.saveSort('fullname');
        }
        this.courseIds = courses.map(({ id }) => id);
        if (isFilterUntouched()) {
            this.filter.text.set('');
            this.filter.isShown.set(false);
        }
        this.screen.loadError.set('');
        await this.initCourseFilters(courses);
        void this.initPrefetchCoursesIcons();
    }

    /** Loads the courses again after one of them changed. */
    async refreshCourseList(): Promise<void> {
        this.events.trigger(CoreCoursesProvider.EVENT_MY_COURSES_REFRESHED);
        await this.coursesProvider.invalidateUserCourses().catch(() => undefined);
        await this.loadContent(true);
    }

    /** Sorts and groups the courses, and shows the selected group. */
    initCourseFilters(courses: CoreCoursesUserCourse[]): Promise<void> {
        if (this.showSortFilter()) {
            this.coursesHelper.sortCourses(courses, this.sort());
        }
        const hasConfigs = Object.keys(this.block().configs ?? {}).length > 0;
        const groups = groupCourses(courses, this.timeUtils.timestamp());
        const states = getGroupingStates(groups, hasConfigs ? (name) => this.getConfig(name) : undefined);
        this.groups.set(groups);
        this.groupingStates.set(states);
        this.customFilter.set(states.states.custom === 'shown' ? this.readCustomFilter() : []);

        return this.setCourseFilter(states.hasChoice ? this.selectedFilter() : 'all');
    }

    async setCourseFilter(filter: string): Promise<void> {
        this.selectedFilter.set(filter);
        const { states } = this.groupingStates();
        const custom = filter.startsWith(CUSTOM_PREFIX) && this.customFilter()[Number(filter.slice(CUSTOM_PREFIX.length))];
        if (custom) {
            return this.showCustomFilter(filter, custom);
        }

        const isShown = (name: string) => states[name as AddonBlockMyOverviewGrouping] === 'shown';
        const shown = isShown(filter) ? filter : GROUPINGS.find(isShown);
        this.selectedFilter.set(shown ?? filter);
        if (shown) {
            this.groupCourses.set(this.groups()[shown as AddonBlockMyOverviewGrouping]);
        } else {
            this.groupCourses.set([]);
        }
        // Nobody waits any more for the courses of a custom field.
        this.loaded.set(true);
        void this.site?.setLocalSiteConfig(FILTER_SETTING, this.selectedFilter()).catch(() => undefined);
    }

    switchSort(sort: AddonBlockMyOverviewSort): void {
        this.saveSort(sort);
        void this.initCourseFilters([...this.groups().allincludinghidden]);
    }

    async initPrefetchCoursesIcons(): Promise<void> {
        if (this.prefetchIconsInitialized || !this.downloadEnabled()) {
            return;
        }
        this.prefetchIconsInitialized = true;
        await Promise.all(Object.values(this.downloads).map((download) => download.init()));
    }

    protected override showLoadError(error: unknown): void {
        this.screen.showLoadError(error, this.fetchContentDefaultError, this.groups().allincludinghidden.length > 0);
    }

    private async showCustomFilter(filter: string, { value }: CustomFilter): Promise<void> {
        // Meanwhile the user may choose others.
        const isChosen = () => this.selectedFilter() === filter;
        this.loaded.set(false);
        try {
            const courses = await this.coursesProvider.getEnrolledCoursesByCustomField(
                String(this.getConfig('customfiltergrouping')),
                value,
            );
            const ids = new Set(courses.map(({ id }) => id));
            if (isChosen()) {
                this.groupCourses.set(this.groups().allincludinghidden.filter(({ id }) => ids.has(id)));
            }
        } catch (error) {
            if (isChosen()) {
                this.screen.showError(error, this.fetchContentDefaultError);
            }
        } finally {
            if (isChosen()) {
                this.loaded.set(true);
            }
        }
    }

    private saveSort(sort: AddonBlockMyOverviewSort): void {
        this.sort.set(sort);
        void this.site?.setLocalSiteConfig(SORT_SETTING, sort).catch(() => undefined);
    }

    private readCustomFilter(): CustomFilter[] {
        const exported = this.getConfig('customfieldsexport');
        const entries = typeof exported === 'string' ? this.textUtils.parseJSON<unknown>(exported, []) : exported;

        return Array.isArray(entries) ? entries : [];
    }

    private readSwitches(): void {
        this.searchEnabled.set(!this.coursesProvider.isSearchCoursesDisabledInSite());
        this.downloadCourseEnabled.set(!this.coursesProvider.isDownloadCourseDisabledInSite());
        this.downloadCoursesEnabled.set(!this.coursesProvider.isDownloadCoursesDisabledInSite());
    }
}
