import { computed, DestroyRef, inject, signal } from '@angular/core';

import { CoreScreen } from '@navigation/screen';
import { CoreConstants } from '@singletons/constants';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseDownloads, CoreCourseParts } from '@core/course/downloads/course-downloads';
import { CoreEventObserver, CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';

import { CoreCoursesAnyCourse } from '../providers/records';
import { CoreCoursesSharedListener } from '../providers/shared-listener';
import { CoreCoursesPrefetchCourseData } from './prefetch-data';

/** What a screen needs to show and start the download of one course. To be made while its component is constructed. */
export class CoreCoursesCourseDownload {
    readonly data = new CoreCoursesPrefetchCourseData();
    readonly status = signal<string>(CoreConstants.NOT_DOWNLOADED);
    /** Whether the course is being downloaded, or measured before that. */
    readonly isRunning = computed(() => this.data.title === 'core.downloading');

    private readonly courseDownloads = inject(CoreCourseDownloads);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly listener = inject(CoreCoursesSharedListener);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private observer?: CoreEventObserver;
    private statusFound?: Promise<void>;
    private readonly screen = new CoreScreen();

    constructor(private readonly getCourse: () => CoreCoursesAnyCourse) {
        inject(DestroyRef).onDestroy(() => this.observer?.off());
    }

    /** Finds out how things stand, and follows them from then on. Never fails. */
    async init(): Promise<void> {
        if (this.statusFound || this.screen.isGone) {
            return;
        }
        try {
            await this.findStatus();
            await this.courseDownloads.getRunning(this.getCourse().id, this.siteId);
        } catch (error) {
            this.showError(error);
        }
    }

    /** What the screen has loaded of the course need not be loaded again, and shows how far it is. */
    async start(loaded: Partial<CoreCourseParts> = {}): Promise<void> {
        try {
            // The user may be quicker than that.
            await this.findStatus();
            if (!this.isRunning()) {
                await this.courseDownloads.confirmAndPrefetch(this.data, this.getCourse(), loaded);
            }
        } catch (error) {
            this.showError(error);
        }
    }

    private findStatus(): Promise<void> {
        return (this.statusFound ??= this.followStatus(this.getCourse().id));
    }

    private async followStatus(courseId: number): Promise<void> {
        this.observer = this.listener.on(
            CoreEventsProvider.COURSE_STATUS_CHANGED,
            (data) => {
                if (data.courseId === courseId || data.courseId === CoreCourseProvider.ALL_COURSES_CLEARED) {
                    this.updateStatus(data.status);
                }
            },
            this.siteId,
        );
        this.updateStatus(await this.courseProvider.getCourseStatus(courseId, this.siteId));
        if (this.isRunning() && !this.courseDownloads.getRunning(courseId, this.siteId)) {
            // The app was closed in the middle of it.
            await this.courseProvider.setCoursePreviousStatus(courseId, this.siteId);
        }
    }

    private updateStatus(status: string): void {
        const { icon, title } = this.courseDownloads.getIconAndTitle(status);
        this.status.set(status);
        this.data.prefetchCourseIcon = icon;
        this.data.title = title;
    }

    private showError(error: unknown): void {
        this.screen.showError(error, 'core.course.errordownloadingcourse');
    }
}
