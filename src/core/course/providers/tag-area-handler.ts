import { inject, Service, Type } from '@angular/core';

import { CoreTagAreaHandler } from '@core/tag/providers/area-delegate';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import type { CoreCourseTagAreaItem } from '../components/tag-area/tag-area';

/** Lists the courses that carry a tag. */
@Service()
export class CoreCourseTagAreaHandler implements CoreTagAreaHandler<CoreCourseTagAreaItem> {
    name = 'CoreCourseTagAreaHandler';
    type = 'core/course';

    private readonly domUtils = inject(CoreDomUtilsProvider);

    isEnabled(): boolean {
        return true;
    }

    parseContent(content: string): CoreCourseTagAreaItem[] {
        const boxes = this.domUtils.convertToElement(content).querySelectorAll('div.coursebox');

        return [...boxes].flatMap((box) => {
            const courseId = parseInt(box.getAttribute('data-courseid') ?? '', 10);
            const course = box.querySelector('.coursename > a');
            const category = box.querySelector('.coursecat > a');

            return courseId > 0 && course
                ? [{ courseId, courseName: course.textContent.trim(), categoryName: category?.textContent.trim() ?? null }]
                : [];
        });
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/tag-area/tag-area')).CoreCourseTagAreaComponent;
    }
}
