import { Service } from '@angular/core';

import type { NavController, NavParams } from '@app/nav/nav-controller';
import { CoreConstants } from '@core/constants';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreCoursePrefetchCourseData, CoreCoursePrefetchCoursesData, CoreCourseStatusIconAndTitle } from './records';

/** Opens and downloads courses and what is in them. */
@Service()
export class CoreCourseHelperProvider {
    getCourse(_courseId: number, _siteId?: string): Promise<{ enrolled: boolean; course: CoreCoursesAnyCourse }> {
        throw new Error('Not built yet.');
    }

    async openCourse(
        navCtrl: NavController | undefined,
        course: CoreCoursesAnyCourse,
        params?: NavParams,
        _siteId?: string,
    ): Promise<void> {
        await navCtrl?.push('CoreCourseSectionPage', { course, ...params });
    }

    getAndOpenCourse(
        _navCtrl: NavController | undefined,
        _courseId: number,
        _params?: NavParams,
        _siteId?: string,
    ): Promise<void> {
        throw new Error('Not built yet.');
    }

    navigateToModule(
        _moduleId: number,
        _siteId?: string,
        _courseId?: number,
        _sectionId?: number,
        _modName?: string,
        _modParams?: Record<string, unknown>,
        _navCtrl?: NavController,
    ): Promise<void> {
        throw new Error('Not built yet.');
    }

    navigateToModuleByInstance(
        _instanceId: number,
        _modName: string,
        _siteId?: string,
        _courseId?: number,
        _sectionId?: number,
        _useModNameToGetModule?: boolean,
        _modParams?: Record<string, unknown>,
        _navCtrl?: NavController,
    ): Promise<void> {
        throw new Error('Not built yet.');
    }

    getCourseStatusIconAndTitleFromStatus(status: string): CoreCourseStatusIconAndTitle {
        switch (status) {
            case CoreConstants.DOWNLOADED:
                return { icon: 'refresh', title: 'core.course.refreshcourse' };
            case CoreConstants.DOWNLOADING:
                return { icon: 'spinner', title: 'core.downloading' };
            default:
                return { icon: 'cloud-download', title: 'core.course.downloadcourse' };
        }
    }

    getCourseStatusIconAndTitle(_courseId: number, _siteId?: string): Promise<CoreCourseStatusIconAndTitle> {
        throw new Error('Not built yet.');
    }

    getCourseDownloadPromise(_courseId: number, _siteId?: string): Promise<void> | undefined {
        throw new Error('Not built yet.');
    }

    confirmAndPrefetchCourse(_data: CoreCoursePrefetchCourseData, _course: CoreCoursesAnyCourse): Promise<boolean> {
        throw new Error('Not built yet.');
    }

    /** Asks, and downloads the courses. The record follows how far that is. */
    prefetchCourses(_courses: CoreCoursesAnyCourse[], _prefetch: CoreCoursePrefetchCoursesData): Promise<void> {
        throw new Error('Not built yet.');
    }

    /** Sets the icon for a list of courses: none for fewer than `minCourses`. */
    initPrefetchCoursesIcons(
        courses: CoreCoursesAnyCourse[],
        prefetch: CoreCoursePrefetchCoursesData,
        minCourses = 2,
    ): Promise<CoreCoursePrefetchCoursesData> {
        prefetch.icon = courses.length < minCourses ? '' : 'cloud-download';

        return Promise.resolve(prefetch);
    }

    deleteCourseFiles(_courseId: number): Promise<void> {
        throw new Error('Not built yet.');
    }
}

export class CoreCourseHelper extends makeSingleton(CoreCourseHelperProvider) {}
