import { Service } from '@angular/core';

import type { NavController } from '@app/nav/nav-controller';
import type { CoreSite, CoreSiteWSPreSets } from '@classes/site';
import type { CoreCourseBlock } from '@core/block/providers/records';
import { CoreConstants } from '@core/constants';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreCourseSection } from './records';

/** Reads courses, and remembers what of them is on the device. */
@Service()
export class CoreCourseProvider {
    /** Stands for every course in an event. */
    static readonly ALL_COURSES_CLEARED = -1;

    getSections(
        _courseId: number,
        _excludeModules?: boolean,
        _excludeContents?: boolean,
        _preSets?: CoreSiteWSPreSets,
        _siteId?: string,
        _includeStealthModules?: boolean,
    ): Promise<CoreCourseSection[]> {
        throw new Error('Not built yet.');
    }

    invalidateSections(_courseId: number, _siteId?: string, _userId?: number): Promise<void> {
        throw new Error('Not built yet.');
    }

    canGetCourseBlocks(_site?: CoreSite): boolean {
        return false;
    }

    getCourseBlocks(_courseId: number, _siteId?: string): Promise<CoreCourseBlock[]> {
        throw new Error('Not built yet.');
    }

    invalidateCourseBlocks(_courseId: number, _siteId?: string): Promise<void> {
        throw new Error('Not built yet.');
    }

    getCourseStatus(_courseId: number, _siteId?: string): Promise<string> {
        return Promise.resolve(CoreConstants.NOT_DOWNLOADED);
    }

    setCoursePreviousStatus(_courseId: number, _siteId?: string): Promise<string> {
        throw new Error('Not built yet.');
    }

    logView(_courseId: number, _sectionNumber?: number, _siteId?: string, _name?: string): Promise<void> {
        throw new Error('Not built yet.');
    }

    currentViewIsCourse(_navCtrl: NavController | undefined, _courseId: number): boolean {
        throw new Error('Not built yet.');
    }

    selectCourseTab(_name?: string, _params?: Record<string, unknown>): void {
        throw new Error('Not built yet.');
    }
}

export class CoreCourse extends makeSingleton(CoreCourseProvider) {}
