import { ChangeDetectionStrategy, Component, computed, effect, input, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreDownloadRefreshComponent } from '@components/download-refresh/download-refresh';
import { CoreIconComponent } from '@components/icon/icon';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreHasContentPipe } from '@pipes/has-content';
import { toParts } from '@providers/utils/promises';
import { readFlag } from '@singletons/flag';
import { onIdle } from '@singletons/idle';

import { CoreCourseModuleCompletionData, CoreCourseSection } from '../../providers/records';
import { CoreCourseModuleComponent } from '../module/module';

/** Rows are made, laid out and left out of sight in groups of this size. */
const GROUP_SIZE = 12;
/** What fills a screen. The other groups follow while the user looks at these. */
const FIRST_GROUPS = 2;
const ROW_HEIGHT = 60;

/** One section of a course with its activities. */
@Component({
    selector: 'core-course-section',
    templateUrl: './section.html',
    styleUrl: './section.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreHasContentPipe,
        CoreCourseModuleComponent,
        CoreDownloadRefreshComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        TranslatePipe,
    ],
})
export class CoreCourseSectionComponent {
    readonly course = input.required<CoreCoursesAnyCourse>();
    readonly section = input.required<CoreCourseSection>();
    /** Whether the page offers downloads. */
    readonly downloadEnabled = input(false, { transform: readFlag });
    /** A module whose row must be there at once. */
    readonly moduleId = input<number>();
    readonly completionChanged = output<CoreCourseModuleCompletionData>();
    readonly prefetch = output<void>();

    protected readonly groups = computed(() => this.allGroups().slice(0, this.limit()));
    /** The place of the rows that are still to come, so that nothing below them moves. */
    protected readonly remainingHeight = computed(
        () =>
            this.allGroups()
                .slice(this.limit())
                .reduce((count, { modules }) => count + modules.length, 0) * ROW_HEIGHT,
    );
    protected readonly downloaded = computed(() => {
        const { total = 0, count = 0 } = this.section();

        return total > 0 ? `${count} / ${total}` : '';
    });

    private readonly limit = signal(FIRST_GROUPS);
    private readonly allGroups = computed(() => {
        const modules = this.section().modules ?? [];

        return toParts(modules, GROUP_SIZE).map((group) => ({ modules: group, size: `auto ${group.length * ROW_HEIGHT}px` }));
    });

    constructor() {
        effect((onCleanup) => {
            const groups = this.allGroups();
            const limit = this.limit();
            const needed = groups.findIndex(({ modules }) => modules.some(({ id }) => id === this.moduleId())) + 1;
            if (needed > limit) {
                this.limit.set(needed);
            } else if (groups.length > limit) {
                onCleanup(onIdle(() => this.limit.set(limit + 1)));
            }
        });
    }
}
