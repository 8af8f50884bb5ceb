import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreModalRef } from '@navigation/modals';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import { CoreCourseSectionListComponent } from '../../components/section-list/section-list';
import { CoreCourseSection } from '../../providers/records';

/** Lets the user choose one of a course's sections, and closes with it. */
@Component({
    selector: 'page-core-course-section-selector',
    template: `
        <core-header closable [heading]="'core.course.sections' | translate" (closed)="closeModal()" />
        <ion-content>
            <core-course-section-list
                id="core-course-section-selector"
                role="menu"
                aria-labelledby="core-course-section-button"
                menu
                [course]="course()"
                [sections]="sections()"
                [selected]="selected()"
                (chosen)="selectSection($event)"
            />
        </ion-content>
    `,
    styles: `
        core-course-section-list {
            padding: var(--core-space-2);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseSectionListComponent, CoreHeaderComponent, IonContent, TranslatePipe],
})
export class CoreCourseSectionSelectorPage {
    readonly course = input<CoreCoursesAnyCourse>();
    readonly sections = input<CoreCourseSection[]>([]);
    readonly selected = input<CoreCourseSection>();

    readonly modal = inject<CoreModalRef<CoreCourseSection>>(CoreModalRef);

    selectSection(section: CoreCourseSection): void {
        if (section.uservisible !== false) {
            void this.modal.dismiss(section);
        }
    }

    closeModal(): void {
        void this.modal.dismiss();
    }
}
