import { ChangeDetectionStrategy, Component, inject, input, Signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreModalRef } from '@navigation/modals';

import { AddonModScormTocEntry } from '../../classes/contents';
import { AddonModScormContentsComponent } from '../../components/contents/contents';

/** What is in the package that plays. Closes with what the user chose. */
@Component({
    selector: 'page-addon-mod-scorm-toc',
    template: `
        <core-header closable [heading]="'addon.mod_scorm.toc' | translate" (closed)="modal.dismiss()" />
        <ion-content>
            @if (olderAttempt(); as attempt) {
                <p class="core-quiet">{{ 'addon.mod_scorm.dataattemptshown' | translate: { number: attempt } }}</p>
            }
            @if (notice(); as text) {
                <p class="core-quiet">{{ text | translate }}</p>
            }
            <addon-mod-scorm-contents
                [contents]="contents()()"
                [selected]="selected()"
                [canViewScores]="canViewScores()"
                [moduleId]="moduleId()"
                [courseId]="courseId()"
                (choose)="modal.dismiss($event)"
            />
        </ion-content>
    `,
    styles: `
        p {
            margin: var(--core-space-3) var(--core-space-4);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModScormContentsComponent, CoreHeaderComponent, IonContent, TranslatePipe],
})
export class AddonModScormTocPage {
    /** It changes while the package goes on. */
    readonly contents = input.required<Signal<readonly AddonModScormTocEntry[]>>();
    readonly selected = input<number>();
    /** Number of the attempt that is shown, if it is not the last. */
    readonly olderAttempt = input<number>();
    /** Key of a text that says that what is done does not count. */
    readonly notice = input('');
    readonly canViewScores = input(false);
    readonly moduleId = input<number>();
    readonly courseId = input<number>();

    readonly modal = inject<CoreModalRef<AddonModScormTocEntry>>(CoreModalRef);
}
