import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import {
    IonButtons,
    IonContent,
    IonHeader,
    IonItem,
    IonItemDivider,
    IonItemGroup,
    IonLabel,
    IonTitle,
    IonToolbar,
} from '@ionic/angular';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreCourseProvider } from '../../providers/course';
import { CoreCourseSection } from '../../providers/records';

/** The page of a course: its sections, and what is in them. */
@Component({
    selector: 'page-core-course-section',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>
                    <core-format-text
                        [text]="course().displayname || course().fullname"
                        contextLevel="course"
                        [contextInstanceId]="course().id"
                    />
                </ion-title>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <core-loading [hideUntil]="loaded()">
                @for (section of sections(); track section.id) {
                    <ion-item-group>
                        <ion-item-divider>
                            <ion-label>
                                <core-format-text [text]="section.name" contextLevel="course" [contextInstanceId]="course().id" />
                            </ion-label>
                        </ion-item-divider>
                        @for (module of section.modules; track module.id) {
                            <ion-item>
                                <ion-label>
                                    <core-format-text
                                        [text]="module.name"
                                        contextLevel="module"
                                        [contextInstanceId]="module.id"
                                    />
                                </ion-label>
                            </ion-item>
                        }
                    </ion-item-group>
                }
            </core-loading>
        </ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        IonButtons,
        IonContent,
        IonHeader,
        IonItem,
        IonItemDivider,
        IonItemGroup,
        IonLabel,
        IonTitle,
        IonToolbar,
    ],
})
export class CoreCourseSectionPage implements OnInit {
    readonly course = input.required<CoreCoursesAnyCourse>();

    protected readonly loaded = signal(false);
    protected readonly sections = signal<CoreCourseSection[]>([]);

    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    async ngOnInit(): Promise<void> {
        try {
            this.sections.set(await this.courseProvider.getSections(this.course().id, false, true, undefined, this.siteId));
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.errorloadingcontent', true);
        } finally {
            this.loaded.set(true);
        }
    }
}
