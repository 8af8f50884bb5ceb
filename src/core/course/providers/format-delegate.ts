import { inject, Service } from '@angular/core';

import type { NavController, NavParams } from '@app/nav/nav-controller';
import { CoreDelegate, CoreDelegateHandler } from '@classes/delegate';
import { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import { CoreCourseFormatDefaultHandler } from './default-format';

/** Decides how courses of one format are opened and shown. */
export interface CoreCourseFormatHandler extends CoreDelegateHandler {
    /** Name of the format. */
    format: string;
    openCourse?(navCtrl: NavController | undefined, course: CoreCoursesAnyCourse, params?: NavParams): Promise<void>;
}

/** Knows the formats that the current site's courses may have. */
@Service()
export class CoreCourseFormatDelegate extends CoreDelegate<CoreCourseFormatHandler> {
    protected override readonly handlerNameProperty = 'format';
    protected override readonly featurePrefix = 'CoreCourseFormatDelegate_';
    protected override readonly defaultHandler = inject(CoreCourseFormatDefaultHandler);

    constructor() {
        super('CoreCourseFormatDelegate');
    }

    async openCourse(navCtrl: NavController | undefined, course: CoreCoursesAnyCourse, params?: NavParams): Promise<void> {
        await this.executeFunctionOnEnabled(course.format ?? '', 'openCourse', [navCtrl, course, params]);
    }
}
