import { ChangeDetectionStrategy, Component, computed, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreQuestionBaseComponent } from '@core/question/classes/question-component';
import { CoreQuestionTextComponent } from '@core/question/components/text';
import type { CoreQuestionRecord } from '@core/question/providers/records';

import type { CorePictureSize } from '@singletons/picture-size';
import { AddonQtypePlacesBoard } from '../../classes/board';
import { AddonQtypeDragPictureLayout, readDragPicture } from '../../classes/drag-layouts';
import { AddonQtypeHomesComponent } from './homes';
import { AddonQtypePictureComponent } from './picture';
import { AddonQtypePieceComponent } from './piece';

/** A picture with places, and words or small pictures to put there. */
@Component({
    selector: 'addon-qtype-ddimageortext',
    template: `
        @if (layout(); as layout) {
            <core-question-text [text]="layout.text" [context]="context()" />
            <addon-qtype-picture [src]="layout.picture" [context]="context()" [(size)]="size">
                @for (place of layout.places; track $index) {
                    <!-- Its title, for those who point at it, is read out as a part of its name already. -->
                    <button
                        addon-qtype-piece
                        [item]="board()!.itemAt($index)"
                        [group]="place.group"
                        [hasGroups]="board()!.hasGroups()"
                        [place]="place.label || ('core.question.placeno' | translate: { $a: $index + 1 })"
                        [context]="context()"
                        [isHeld]="board()!.held()?.from === $index"
                        [disabled]="layout.readOnly"
                        [style.--left]="(100 * place.x) / (size()?.width ?? 1) + '%'"
                        [style.--top]="(100 * place.y) / (size()?.height ?? 1) + '%'"
                        [title]="place.label"
                        aria-description=""
                        (click)="board()!.tapPlace($index)"
                    ></button>
                }
            </addon-qtype-picture>
            <addon-qtype-homes [board]="board()!" [readOnly]="layout.readOnly" [context]="context()" />
        }
    `,
    styleUrl: './picture-places.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonQtypeHomesComponent,
        AddonQtypePictureComponent,
        AddonQtypePieceComponent,
        CoreQuestionTextComponent,
        TranslatePipe,
    ],
    host: { '[style.--picture-width]': 'size()?.width' },
})
export class AddonQtypeDdImageOrTextComponent extends CoreQuestionBaseComponent<AddonQtypeDragPictureLayout> {
    protected readonly size = signal<CorePictureSize | undefined>(undefined);
    protected readonly board = computed(() => {
        const layout = this.layout();

        return layout && new AddonQtypePlacesBoard(layout.items, layout.places);
    });

    protected override read(question: CoreQuestionRecord): AddonQtypeDragPictureLayout {
        return readDragPicture(question);
    }
}
