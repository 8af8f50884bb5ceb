import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreProgressBarComponent } from '@components/progress-bar/progress-bar';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';
import { readFlag } from '@singletons/flag';

import { isListed, loadSectionsProgress } from '../../classes/section-view';
import { CoreCourseSection } from '../../providers/records';

/** The sections of a course to choose from. */
@Component({
    selector: 'core-course-section-list',
    templateUrl: './section-list.html',
    styleUrl: './section-list.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, CoreIconComponent, CoreProgressBarComponent, TranslatePipe],
})
export class CoreCourseSectionListComponent {
    readonly course = input<CoreCoursesAnyCourse>();
    readonly sections = input<CoreCourseSection[]>([]);
    readonly selected = input<CoreCourseSection>();
    /** Whether it is the content of a menu, and not a part of the page. */
    readonly menu = input(false, { transform: readFlag });
    /** Counts what the user did meanwhile: progress is worked out anew when it changes. */
    readonly changes = input(0);
    readonly chosen = output<CoreCourseSection>();

    protected readonly rows = computed(() => {
        this.changes();
        loadSectionsProgress(this.course(), this.sections());

        return this.sections()
            .filter(isListed)
            .map((section) => ({
                section,
                title: section.formattedName || section.name,
                progress: section.progress ?? -1,
                isAvailable: section.uservisible !== false,
                isDimmed: section.visible === 0 || section.uservisible === false,
                note:
                    section.visible !== 0
                        ? undefined
                        : section.uservisible === false
                          ? 'core.notavailable'
                          : 'core.course.hiddenfromstudents',
            }));
    });

    protected choose(section: CoreCourseSection): void {
        if (section.uservisible !== false) {
            this.chosen.emit(section);
        }
    }
}
