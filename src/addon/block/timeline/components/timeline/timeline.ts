import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreLoads } from '@classes/loads';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreBlockBaseComponent } from '@core/block/classes/base-block-component';
import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import { CoreCoursesCourseCardComponent } from '@core/courses/components/course-card/course-card';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesHelperProvider } from '@core/courses/providers/courses-helper';
import type { CoreCoursesUserCourse } from '@core/courses/providers/records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { AddonBlockTimelineSpan } from '../../classes/days';
import { AddonBlockTimelinePages } from '../../classes/pages';
import { AddonBlockTimelineProvider } from '../../providers/timeline';
import { AddonBlockTimelineEventsComponent } from '../events/events';

type View = 'sortbydates' | 'sortbycourses';

const FILTER_SETTING = 'AddonBlockTimelineFilter';
const SORT_SETTING = 'AddonBlockTimelineSort';

const SPANS: Record<string, AddonBlockTimelineSpan> = {
    all: { from: -AddonBlockTimelineProvider.DAYS_BACK },
    overdue: { from: -AddonBlockTimelineProvider.DAYS_BACK, to: 0 },
    next7days: { from: 0, to: 7 },
    next30days: { from: 0, to: 30 },
    next3months: { from: 0, to: 90 },
    next6months: { from: 0, to: 180 },
};

/** What the user has to do, by date or by course. */
@Component({
    selector: 'addon-block-timeline',
    templateUrl: './timeline.html',
    styleUrls: ['./timeline.scss', '../../../classes/choices.scss'],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonBlockTimelineEventsComponent,
        CoreCoursesCourseCardComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        IonSelect,
        IonSelectOption,
        TranslatePipe,
    ],
})
export class AddonBlockTimelineComponent extends CoreBlockBaseComponent {
    protected readonly filters = Object.keys(SPANS);
    protected readonly filter = signal('next30days');
    protected readonly span = computed(() => SPANS[Object.hasOwn(SPANS, this.filter()) ? this.filter() : 'all']);
    protected readonly sort = signal<View>('sortbydates');

    private readonly coursesHelper = inject(CoreCoursesHelperProvider);
    private readonly courseOptions = inject(CoreCourseOptionsDelegate);
    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly timeline = inject(AddonBlockTimelineProvider);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    protected readonly byDate = new AddonBlockTimelinePages((after) => this.timeline.getActionEventsByTimesort(after));
    protected readonly byCourse = signal<{ course: CoreCoursesUserCourse; pages: AddonBlockTimelinePages }[]>([]);
    /** The views that there is something to see of, if only that nothing is due. */
    protected readonly loadedViews = signal<ReadonlySet<View>>(new Set());
    private readonly loads = { sortbydates: new CoreLoads(), sortbycourses: new CoreLoads() };

    constructor() {
        super('AddonBlockTimelineComponent');
        this.fetchContentDefaultError = 'Error getting timeline data.';
    }

    override async ngOnInit(): Promise<void> {
        const [filter, sort] = await Promise.all([
            this.recall(FILTER_SETTING, this.filter()),
            this.recall(SORT_SETTING, this.sort()),
        ]);
        this.filter.set(filter);
        this.sort.set(sort);
        await super.ngOnInit();
    }

    override async invalidateContent(): Promise<void> {
        const ids = this.byCourse().map(({ course }) => course.id);
        await this.utils.allPromises([
            this.timeline.invalidateActionEventsByTimesort(),
            this.timeline.invalidateActionEventsByCourses(),
            this.coursesProvider.invalidateUserCourses(),
            this.courseOptions.clearAndInvalidateCoursesOptions(),
            ids.length ? this.coursesProvider.invalidateCoursesByField('ids', ids.join(',')) : Promise.resolve(),
        ]);
    }

    /** Shows what is due within another span, of what is known already. */
    protected switchFilter(filter: string): void {
        this.filter.set(filter);
        this.save(FILTER_SETTING, filter);
    }

    protected async switchSort(sort: View): Promise<void> {
        this.sort.set(sort);
        this.screen.loadError.set('');
        this.save(SORT_SETTING, sort);
        if (!this.loadedViews().has(sort)) {
            await this.loadContent();
        }
    }

    protected async loadMore(pages: AddonBlockTimelinePages): Promise<void> {
        try {
            await pages.loadMore();
        } catch (error) {
            this.screen.showError(error, this.fetchContentDefaultError);
        }
    }

    protected override async fetchContent(refresh = false): Promise<void> {
        const view = this.sort();
        if (refresh) {
            // The other view is read anew once somebody wants to see it.
            this.loadedViews.update((views) => new Set([...views].filter((other) => other === view)));
        }
        const load = this.loads[view].begin();
        const show = await (view === 'sortbydates' ? this.fetchByDate(refresh) : this.fetchByCourses(refresh));
        if (this.loads[view].show(load)) {
            show();
            this.loadedViews.update((views) => new Set([...views, view]));
            this.screen.loadError.set('');
        }
    }

    protected override showLoadError(error: unknown): void {
        this.screen.showLoadError(error, this.fetchContentDefaultError, this.loadedViews().has(this.sort()));
    }

    private async fetchByDate(startsOver: boolean): Promise<() => void> {
        const page = await this.timeline.getActionEventsByTimesort();

        return () => (startsOver ? this.byDate.restart(page) : this.byDate.renew(page));
    }

    private async fetchByCourses(startsOver: boolean): Promise<() => void> {
        const now = this.timeUtils.timestamp();
        const courses = (await this.coursesHelper.getUserCoursesWithOptions()).filter(
            ({ startdate = 0, enddate }) => startdate <= now && (!enddate || enddate >= now),
        );
        const events = courses.length ? await this.timeline.getActionEventsByCourses(courses.map(({ id }) => id)) : undefined;

        return () =>
            this.byCourse.set(
                courses.map((course) => {
                    const shown = startsOver ? undefined : this.byCourse().find((entry) => entry.course.id === course.id)?.pages;
                    const pages =
                        shown ?? new AddonBlockTimelinePages((after) => this.timeline.getActionEventsByCourse(course.id, after));
                    pages.renew(events?.[course.id]);

                    return { course, pages };
                }),
            );
    }

    private async recall<T extends string>(name: string, byDefault: T): Promise<T> {
        try {
            return (await this.site?.getLocalSiteConfig(name, byDefault)) || byDefault;
        } catch {
            return byDefault;
        }
    }

    private save(name: string, value: string): void {
        this.site?.setLocalSiteConfig(name, value).catch(() => undefined);
    }
}
