import { ChangeDetectionStrategy, Component, computed, inject, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreCoursesCoursesDownload } from '@core/courses/classes/courses-download';
import { CoreCoursesNameFilter } from '@core/courses/classes/name-filter';
import { CoreCoursesCourseGridComponent } from '@core/courses/components/course-grid/course-grid';
import { CoreCoursesFilterComponent } from '@core/courses/components/filter/filter';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesMyCoursesUpdatedData, CoreCoursesUserCourse } from '@core/courses/providers/records';
import { CoreNamePipe } from '@pipes/name';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { AddonBlockCoursesHeaderComponent } from '../../../components/courses-header/courses-header';
import { AddonBlockCoursesComponent } from '../../../classes/courses-block';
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
    styleUrls: ['./myoverview.scss', '../../../classes/choices.scss'],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreLoadErrorComponent,
        CoreCoursesCourseGridComponent,
        CoreCoursesFilterComponent,
        CoreEmptyBoxComponent,
        AddonBlockCoursesHeaderComponent,
        CoreIconComponent,
        IonButton,
        IonSelect,
        IonSelectOption,
        TranslatePipe,
    ],
})
export class AddonBlockMyOverviewComponent extends AddonBlockCoursesComponent {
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
    protected readonly searchEnabled = signal(false);
    private readonly groupDownloads = Object.fromEntries(
        GROUPINGS.map((name) => [name, new CoreCoursesCoursesDownload(() => this.groups()[name])]),
    ) as Record<AddonBlockMyOverviewGrouping, CoreCoursesCoursesDownload>;
    protected readonly downloads = Object.values(this.groupDownloads);
    /** The download of the courses on screen; none for a choice by custom field. */
    protected readonly selectedDownload = computed(
        (): CoreCoursesCoursesDownload | undefined => this.groupDownloads[this.selectedFilter() as AddonBlockMyOverviewGrouping],
    );

    constructor() {
        super('AddonBlockMyOverviewComponent');
        this.fetchContentDefaultError = 'Error getting my overview data.';
    }

    override async ngOnInit(): Promise<void> {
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

    protected override async fetchContent(): Promise<void> {
        const isFilterUntouched = this.filter.watch();
        const courses = await this.getCourses(() => this.groups().allincludinghidden.length > 0, this.sort());
        if (!courses) {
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
        if (!this.screen.isTakingOver && isFilterUntouched()) {
            this.filter.text.set('');
            this.filter.isShown.set(false);
        }
        await this.initCourseFilters(courses);
        void this.initPrefetchCoursesIcons();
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

        const isShown = (name: string) => name !== 'custom' && states[name as AddonBlockMyOverviewGrouping] === 'shown';
        const shown = isShown(filter) ? filter : GROUPINGS.find(isShown);
        if (!shown && this.customFilter().length) {
            return this.setCourseFilter(`${CUSTOM_PREFIX}0`);
        }
        this.selectedFilter.set(shown ?? filter);
        this.groupCourses.set(this.groups()[(shown ?? 'all') as AddonBlockMyOverviewGrouping]);
        // Nobody waits any more for the courses of a custom field.
        this.loaded.set(true);
        void this.site?.setLocalSiteConfig(FILTER_SETTING, this.selectedFilter()).catch(() => undefined);
    }

    switchSort(sort: AddonBlockMyOverviewSort): void {
        this.saveSort(sort);
        void this.initCourseFilters([...this.groups().allincludinghidden]);
    }

    protected shouldRefreshOnUpdatedEvent({ action }: CoreCoursesMyCoursesUpdatedData): boolean {
        return action === CoreCoursesProvider.ACTION_ENROL || action === CoreCoursesProvider.ACTION_STATE_CHANGED;
    }

    protected override showLoadError(error: unknown): void {
        this.screen.showLoadError(error, this.fetchContentDefaultError, this.groups().allincludinghidden.length > 0);
    }

    private async showCustomFilter(filter: string, { value }: CustomFilter): Promise<void> {
        // Meanwhile the user may choose others.
        const isChosen = () => this.selectedFilter() === filter;
        if (!this.screen.isTakingOver) {
            this.loaded.set(false);
        }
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

    protected override readSwitches(): void {
        super.readSwitches();
        this.searchEnabled.set(!this.coursesProvider.isSearchCoursesDisabledInSite());
    }
}
