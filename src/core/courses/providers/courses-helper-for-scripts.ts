import { inject, Injector, Service } from '@angular/core';
import { PopoverController } from '@ionic/angular/popover-controller';

import type { CoreCoursesChoice } from './courses-helper';
import type { CoreCoursesUserCourse } from './records';

/** What scripts of sites find in `CoreCoursesHelperProvider` besides its own operations. */
@Service()
export class CoreCoursesHelperProviderForScripts {
    private readonly injector = inject(Injector);

    /** Lets the user pick a course, where the tap was. Never fails. */
    async selectCourse(event: Event, courses: CoreCoursesUserCourse[], courseId?: number): Promise<CoreCoursesChoice> {
        try {
            const { CoreCoursePickerMenuPopoverComponent } =
                await import('@components/course-picker-menu-popover/course-picker-menu-popover');
            const popover = await this.injector.get(PopoverController).create({
                component: CoreCoursePickerMenuPopoverComponent,
                componentProps: { courses, courseId },
                event,
            });
            await popover.present();
            const { data } = await popover.onDidDismiss<CoreCoursesUserCourse>();

            return data ? { courseId: data.id, categoryId: data.category } : {};
        } catch {
            return {};
        }
    }
}
