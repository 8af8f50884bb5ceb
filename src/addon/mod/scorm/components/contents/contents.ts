import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreFormatTextDirective } from '@directives/format-text';

import { AddonModScormTocEntry, getScoStatusIcon, isPlayable, isStatusIncomplete } from '../../classes/contents';

/** What is in a package, how far the user has come, and the way into each part. */
@Component({
    selector: 'addon-mod-scorm-contents',
    templateUrl: './contents.html',
    styleUrl: './contents.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, CoreIconComponent, IonItem, IonLabel, IonList, IonNote, TranslatePipe],
})
export class AddonModScormContentsComponent {
    readonly contents = input.required<readonly AddonModScormTocEntry[]>();
    /** Id of the object that plays. */
    readonly selected = input<number>();
    readonly canViewScores = input(false);
    /** Whether people can open what is in it now. */
    readonly canOpen = input(true);
    readonly moduleId = input<number>();
    readonly courseId = input<number>();
    readonly choose = output<AddonModScormTocEntry>();

    protected readonly entries = computed(() =>
        this.contents()
            .filter(({ isvisible }) => isvisible)
            .map((sco) => ({
                sco,
                image: getScoStatusIcon(sco),
                isPlayable: this.canOpen() && isPlayable(sco),
                isLocked: !!sco.launch && !sco.prereq,
                /** What came of it has to be said in words where no score does. */
                isOver: sco.scormtype === 'sco' && !isStatusIncomplete(sco.status),
            })),
    );
}
