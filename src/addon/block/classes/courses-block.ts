import { Directive, effect, inject, input, signal, untracked } from '@angular/core';

import { AddonCourseCompletionProvider } from '@addon/coursecompletion/providers/coursecompletion';
import { CoreBlockBaseComponent } from '@core/block/classes/base-block-component';
import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import type { CoreCoursesCoursesDownload } from '@core/courses/classes/courses-download';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesHelperProvider } from '@core/courses/providers/courses-helper';
import type { CoreCoursesMyCoursesUpdatedData, CoreCoursesUserCourse } from '@core/courses/providers/records';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { readFlag } from '@singletons/flag';

/** What blocks have in common that list courses of the user, and offer to download them. */
@Directive()
export abstract class AddonBlockCoursesComponent extends CoreBlockBaseComponent {
    /** Whether the page offers downloads. */
    readonly downloadEnabled = input(false, { transform: readFlag });

    protected readonly coursesHelper = inject(CoreCoursesHelperProvider);
    protected readonly coursesProvider = inject(CoreCoursesProvider);
    protected readonly site = inject(CoreSitesProvider).getCurrentSite();
    protected readonly downloadCourseEnabled = signal(false);
    protected readonly downloadCoursesEnabled = signal(false);
    /** Those that the block offers: of all courses in it, or of each group. */
    protected abstract readonly downloads: readonly CoreCoursesCoursesDownload[];

    private readonly completion = inject(AddonCourseCompletionProvider);
    private readonly courseOptions = inject(CoreCourseOptionsDelegate);
    private readonly events = inject(CoreEventsProvider);
    private courseIds: number[] = [];
    private prefetchIconsInitialized = false;

    protected constructor(loggerName: string) {
        super(loggerName);
        const siteId = this.site?.getId();
        this.screen.on(CoreEventsProvider.SITE_UPDATED, () => this.readSwitches(), siteId);
        this.screen.on(
            CoreCoursesProvider.EVENT_MY_COURSES_UPDATED,
            (data) => {
                if (this.shouldRefreshOnUpdatedEvent(data)) {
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

    override ngOnInit(): void | Promise<void> {
        this.readSwitches();

        return super.ngOnInit();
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

    /** Loads the courses again after one of them changed. */
    async refreshCourseList(): Promise<void> {
        this.events.trigger(CoreCoursesProvider.EVENT_MY_COURSES_REFRESHED);
        await this.coursesProvider.invalidateUserCourses().catch(() => undefined);
        await this.loadContent(true);
    }

    async initPrefetchCoursesIcons(): Promise<void> {
        if (this.prefetchIconsInitialized || !this.downloadEnabled()) {
            return;
        }
        this.prefetchIconsInitialized = true;
        await Promise.all(this.downloads.map((download) => download.init()));
    }

    /** Whether the list is another one after what happened to a course. */
    protected abstract shouldRefreshOnUpdatedEvent(data: CoreCoursesMyCoursesUpdatedData): boolean;

    /**
     * Gives nothing for a list that is not to be shown: another course has changed since, and the list that is on its way knows of
     * it. Until there is any, each will do.
     */
    protected async getCourses(
        hasAny: () => boolean,
        sort: string,
        slice?: number,
        filter?: string,
    ): Promise<CoreCoursesUserCourse[] | undefined> {
        const load = this.lastLoad;
        const withCategories = String(this.getConfig('displaycategories')) === '1';
        const courses = await this.coursesHelper.getUserCoursesWithOptions(sort, slice, filter, withCategories);
        if (load !== this.lastLoad && hasAny()) {
            return undefined;
        }
        this.courseIds = courses.map(({ id }) => id);
        this.screen.loadError.set('');

        return courses;
    }

    protected readSwitches(): void {
        this.downloadCourseEnabled.set(!this.coursesProvider.isDownloadCourseDisabledInSite());
        this.downloadCoursesEnabled.set(!this.coursesProvider.isDownloadCoursesDisabledInSite());
    }
}
