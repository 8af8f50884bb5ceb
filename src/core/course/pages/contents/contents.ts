import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModalRef } from '@navigation/modals';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreFormatTextDirective } from '@directives/format-text';

import { CoreCourseContentsEntry } from '@core/activity/classes/table-of-contents';

/** The table of contents of something to read. Closes with the id of the entry that the user chose. */
@Component({
    selector: 'page-core-course-contents',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>{{ 'addon.mod_book.toc' | translate }}</ion-title>
                <ion-buttons slot="end">
                    <ion-button (click)="modal.dismiss()" [attr.aria-label]="'core.close' | translate">
                        <core-icon slot="icon-only" name="close" />
                    </ion-button>
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <ion-list>
                @for (entry of entries(); track $index) {
                    <ion-item
                        [button]="!!entry.id"
                        [detail]="false"
                        [class.core-contents-hidden]="entry.isHidden"
                        [attr.aria-current]="entry.id === selected() ? 'true' : null"
                        [color]="entry.id === selected() ? 'light' : undefined"
                        (click)="entry.id && modal.dismiss(entry.id)"
                    >
                        <ion-label class="ion-text-wrap" [style.--depth]="entry.depth">
                            {{ entry.mark }}
                            <core-format-text
                                [text]="entry.title"
                                contextLevel="module"
                                [contextInstanceId]="moduleId()"
                                [courseId]="courseId()"
                            />
                        </ion-label>
                    </ion-item>
                }
            </ion-list>
        </ion-content>
    `,
    styles: `
        ion-label {
            padding-inline-start: calc(min(var(--depth, 0), 4) * var(--core-space-6));
        }

        .core-contents-hidden {
            opacity: 0.6;
        }

        core-format-text {
            display: inline;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreFormatTextDirective,
        CoreIconComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonItem,
        IonLabel,
        IonList,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreCourseContentsPage {
    readonly entries = input<CoreCourseContentsEntry[]>([]);
    readonly selected = input<string>();
    readonly moduleId = input<number>();
    readonly courseId = input<number>();

    readonly modal = inject<CoreModalRef<string>>(CoreModalRef);
}
