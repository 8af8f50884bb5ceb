import { ChangeDetectionStrategy, Component, computed, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreProgressBarComponent } from '@components/progress-bar/progress-bar';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';

import { findNextModule } from '../../classes/section-view';
import { CoreCourseModuleData, CoreCourseSection } from '../../providers/records';

/** Says how far the user is with a course, and leads to what is next. */
@Component({
    selector: 'core-course-summary',
    templateUrl: './summary.html',
    styleUrl: './summary.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, CoreIconComponent, CoreProgressBarComponent, TranslatePipe],
})
export class CoreCourseSummaryComponent {
    readonly course = input.required<CoreCoursesAnyCourse>();
    readonly sections = input<CoreCourseSection[]>([]);
    /** Per cent. */
    readonly progress = input<number | null>();
    /** Counts what the user did meanwhile. */
    readonly changes = input(0);

    protected readonly hasProgress = computed(
        () => typeof this.progress() === 'number' && this.course().completionusertracked !== false,
    );
    protected readonly next = computed(() => {
        this.changes();

        return this.opening() ?? (this.hasProgress() ? findNextModule(this.sections()) : undefined);
    });

    /** A file may take minutes to open, and its activity counts as done already. */
    private readonly opening = signal<CoreCourseModuleData | undefined>(undefined);

    private readonly getNav = injectOpeningNav();

    protected async open(event: Event): Promise<void> {
        const [nav, module] = [this.getNav(), this.next()];
        if (nav && module) {
            // A second tap may end at once, while the first still waits.
            const isFirst = !this.opening();
            this.opening.set(module);
            try {
                await module.handlerData?.action?.(event, nav, module, this.course().id);
            } finally {
                if (isFirst) {
                    this.opening.set(undefined);
                }
            }
        }
    }
}
