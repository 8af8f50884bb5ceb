import { ChangeDetectionStrategy, Component, computed, inject, input, signal } from '@angular/core';

import { CoreFormatTextDirective, isShownAtOnce } from '@directives/format-text';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { CoreCoursesAnyCourse } from '../../providers/records';

/** The name of a course: as it came at first, and formatted once the filters of the course are known. */
@Component({
    selector: 'core-courses-course-name',
    template: `
        @if (!isFormatted()) {
            {{ plainName() }}
        }
        <core-format-text
            [text]="name()"
            contextLevel="course"
            [contextInstanceId]="course().id"
            (afterRender)="isFormatted.set(true)"
        />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective],
})
export class CoreCoursesCourseNameComponent {
    readonly course = input.required<CoreCoursesAnyCourse>();

    protected readonly isFormatted = signal(false);
    protected readonly name = computed(() => this.course().displayname || this.course().fullname || '');
    protected readonly plainName = computed(() =>
        isShownAtOnce(this.name().trim()) ? '' : this.textUtils.readName(this.name()),
    );

    private readonly textUtils = inject(CoreTextUtilsProvider);
}
