import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreModalRef } from '@navigation/modals';
import { CoreFormatTextDirective } from '@directives/format-text';

import { CoreCourseContentsEntry } from '@core/activity/classes/table-of-contents';

/** The table of contents of something to read. Closes with the id of the entry that the user chose. */
@Component({
    selector: 'page-core-course-contents',
    template: `
        <core-header closable [heading]="'addon.mod_book.toc' | translate" (closed)="modal.dismiss()" />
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
    imports: [CoreFormatTextDirective, CoreHeaderComponent, IonContent, IonItem, IonLabel, IonList, TranslatePipe],
})
export class CoreCourseContentsPage {
    readonly entries = input<CoreCourseContentsEntry[]>([]);
    readonly selected = input<string>();
    readonly moduleId = input<number>();
    readonly courseId = input<number>();

    readonly modal = inject<CoreModalRef<string>>(CoreModalRef);
}
