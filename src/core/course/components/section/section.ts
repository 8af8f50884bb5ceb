import {
    booleanAttribute,
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    input,
    output,
    signal,
    untracked,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreDownloadRefreshComponent } from '@components/download-refresh/download-refresh';
import { CoreIconComponent } from '@components/icon/icon';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';

import { CoreCourseModuleCompletionData, CoreCourseSection } from '../../providers/records';
import { CoreCourseModuleComponent } from '../module/module';

/** What fills the tallest screen. The other rows follow while the user looks at these. */
const FIRST_ROWS = 30;
const NEXT_ROWS = 60;

/** One section of a course with its activities. */
@Component({
    selector: 'core-course-section',
    templateUrl: './section.html',
    styleUrl: './section.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseModuleComponent, CoreDownloadRefreshComponent, CoreFormatTextDirective, CoreIconComponent, TranslatePipe],
})
export class CoreCourseSectionComponent {
    readonly course = input.required<CoreCoursesAnyCourse>();
    readonly section = input.required<CoreCourseSection>();
    /** Whether the page offers downloads. */
    readonly downloadEnabled = input(false, { transform: booleanAttribute });
    /** A module whose row must be there at once. */
    readonly moduleId = input<number>();
    readonly completionChanged = output<CoreCourseModuleCompletionData>();
    readonly prefetch = output<void>();

    protected readonly rows = computed(() => this.section().modules?.slice(0, this.limit()) ?? []);
    protected readonly downloaded = computed(() => {
        const { total = 0, count = 0 } = this.section();

        return total > 0 ? `${count} / ${total}` : '';
    });

    private readonly limit = signal(FIRST_ROWS);

    constructor() {
        effect((onCleanup) => {
            const modules = this.section().modules ?? [];
            const needed = modules.findIndex(({ id }) => id === this.moduleId()) + 1;
            if (needed > untracked(this.limit)) {
                this.limit.set(needed);
            }
            if (modules.length > this.limit()) {
                const timer = setTimeout(() => this.limit.update((limit) => limit + NEXT_ROWS), 50);
                onCleanup(() => clearTimeout(timer));
            }
        });
    }
}
