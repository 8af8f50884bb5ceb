import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreFormatTextDirective } from '@directives/format-text';

import { CoreCourseUnsupportedModuleComponent } from '../../components/unsupported-module/unsupported-module';
import { CoreCourseModuleData } from '../../providers/records';

/** In place of an activity that the app cannot show. */
@Component({
    selector: 'page-core-course-unsupported-module',
    template: `
        <core-header>
            <core-format-text
                pageTitle
                [text]="module().name"
                contextLevel="module"
                [contextInstanceId]="module().id"
                [courseId]="courseId()"
            />
        </core-header>
        <ion-content>
            <core-course-unsupported-module [module]="module()" [courseId]="courseId()" />
        </ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseUnsupportedModuleComponent, CoreFormatTextDirective, CoreHeaderComponent, IonContent],
})
export class CoreCourseUnsupportedModulePage {
    readonly module = input.required<CoreCourseModuleData>();
    readonly courseId = input<number>();
}
