import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** Says in a bar which course the grades are of. */
@Component({
    selector: 'core-grades-title',
    template: `
        @if (name()) {
            <core-format-text [text]="name()" contextLevel="course" [contextInstanceId]="courseId()" />
        } @else {
            {{ 'core.grades.grades' | translate }}
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, TranslatePipe],
})
export class CoreGradesTitleComponent implements OnInit {
    readonly courseId = input.required<number>();

    protected readonly name = signal('');

    private readonly courses = inject(CoreCoursesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async ngOnInit(): Promise<void> {
        const course = await this.utils.ignoreErrors(this.courses.getUserCourse(Number(this.courseId()), true));
        this.name.set(course?.displayname || course?.fullname || '');
    }
}
