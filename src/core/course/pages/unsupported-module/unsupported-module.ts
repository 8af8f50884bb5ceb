import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreFormatTextDirective } from '@directives/format-text';

import { CoreCourseUnsupportedModuleComponent } from '../../components/unsupported-module/unsupported-module';
import { CoreCourseModuleData } from '../../providers/records';

/** In place of an activity that the app cannot show. */
@Component({
    selector: 'page-core-course-unsupported-module',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>
                    <core-format-text
                        [text]="module().name"
                        contextLevel="module"
                        [contextInstanceId]="module().id"
                        [courseId]="courseId()"
                    />
                </ion-title>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <core-course-unsupported-module [module]="module()" [courseId]="courseId()" />
        </ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreCourseUnsupportedModuleComponent,
        CoreFormatTextDirective,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
    ],
})
export class CoreCourseUnsupportedModulePage {
    readonly module = input.required<CoreCourseModuleData>();
    readonly courseId = input<number>();
}
