import { inject } from '@angular/core';

import { CoreCourseDownloads } from '@core/course/downloads/course-downloads';
import { CoreScreen } from '@navigation/screen';

import type { CoreCoursesAnyCourse } from '../providers/records';
import { CoreCoursesPrefetchCoursesData } from './prefetch-data';

/** What a screen needs to show and start the download of a list of courses. To be made while its component is constructed. */
export class CoreCoursesCoursesDownload {
    readonly data = new CoreCoursesPrefetchCoursesData();

    private readonly courseDownloads = inject(CoreCourseDownloads);
    private readonly screen = new CoreScreen();

    constructor(private readonly getCourses: () => CoreCoursesAnyCourse[]) {}

    /** Works out with which icon the download is offered, if at all. */
    async init(): Promise<void> {
        await this.courseDownloads.initIcons(this.getCourses(), this.data);
    }

    /** Never fails: what went wrong is shown. */
    async start(): Promise<void> {
        const { icon } = this.data;
        try {
            await this.courseDownloads.prefetchSeveral(this.getCourses(), this.data);
        } catch (error) {
            this.screen.showError(error, 'core.course.errordownloadingcourse');
            this.data.icon = icon;
        } finally {
            this.data.badge = '';
        }
    }
}
