import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModalRef } from '@navigation/modals';
import { CoreIconComponent } from '@components/icon/icon';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import { CoreCourseSectionListComponent } from '../../components/section-list/section-list';
import { CoreCourseSection } from '../../providers/records';

/** Lets the user choose one of a course's sections, and closes with it. */
@Component({
    selector: 'page-core-course-section-selector',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>{{ 'core.course.sections' | translate }}</ion-title>
                <ion-buttons slot="end">
                    <ion-button (click)="closeModal()" [attr.aria-label]="'core.close' | translate">
                        <core-icon slot="icon-only" name="close" />
                    </ion-button>
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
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
    imports: [
        CoreCourseSectionListComponent,
        CoreIconComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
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
