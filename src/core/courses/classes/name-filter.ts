import { signal } from '@angular/core';

import { CoreTextUtils } from '@providers/utils/text';
import { foldLetters } from '@providers/utils/text-functions';

import type { CoreCoursesFilterComponent } from '../components/filter/filter';
import type { CoreCoursesUserCourse } from '../providers/records';

/** Lets the user filter a list of courses by their names. */
export class CoreCoursesNameFilter {
    readonly text = signal('');
    readonly isShown = signal(false);

    /** @param focusDelay How long whatever opened the field keeps the focus for itself, in milliseconds. */
    constructor(
        private readonly getField: () => CoreCoursesFilterComponent | undefined,
        private readonly focusDelay = 0,
    ) {}

    toggle(): void {
        this.text.set('');
        this.isShown.update((isShown) => !isShown);
        if (this.isShown()) {
            setTimeout(() => this.getField()?.focus(), this.focusDelay);
        }
    }

    /** Gives what tells later whether the user has left the filter alone since. A list that comes late leaves what they do. */
    watch(): () => boolean {
        const [text, isShown] = [this.text(), this.isShown()];

        return () => this.text() === text && this.isShown() === isShown;
    }

    apply(courses: CoreCoursesUserCourse[]): CoreCoursesUserCourse[] {
        const text = foldLetters(this.text().trim());
        const field = courses[0]?.displayname === undefined ? 'fullname' : 'displayname';

        return text
            ? courses.filter((course) => foldLetters(CoreTextUtils.instance.readName(course[field])).includes(text))
            : courses;
    }
}
