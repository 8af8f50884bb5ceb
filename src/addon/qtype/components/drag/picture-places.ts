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

/** In pixels of the picture. No place is lower, so places whose heights differ by less stand in a row. */
const LINE = 28;
/** How many of them a word may take that is broken on a narrow screen. */
const MOST_LINES = 5;

/** A picture with places, and words or small pictures to put there. */
@Component({
    selector: 'addon-qtype-ddimageortext',
    template: `
        @if (layout(); as layout) {
            <core-question-text [text]="layout.text" [context]="context()" />
            <addon-qtype-picture [src]="layout.picture" [context]="context()" [(size)]="size">
                @for (place of places(); track $index) {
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
                        [style.--room]="place.room && 'calc(' + place.room + ' * var(--picture-pixel))'"
                        [class.is-beside]="place.room"
                        [class.is-above]="place.isAbove"
                        [value]="$index"
                        aria-description=""
                        (click)="tap($event)"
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

    /** With the room that all of a group have in a row, if they stand in one, and whether there is another place below. */
    protected readonly places = computed(() => {
        const places = this.layout()?.places ?? [];

        return places.map((place) => {
            const row = places.filter(({ y }) => Math.abs(y - place.y) < LINE);
            const room = Math.min(
                ...row
                    .filter(({ group }) => group === place.group)
                    .flatMap(({ x }) => row.map((other) => other.x - x))
                    .filter((distance) => distance > LINE),
            );
            const isAbove = places.some(
                ({ x, y }) => Math.abs(x - place.x) < room && y - place.y >= LINE && y - place.y < MOST_LINES * LINE,
            );

            return { ...place, room: Number.isFinite(room) ? room : undefined, isAbove };
        });
    });

    protected override read(question: CoreQuestionRecord): AddonQtypeDragPictureLayout {
        return readDragPicture(question);
    }

    /** Where places stand close together, what fingers may hit of one lies over others: the nearest is meant. */
    protected tap({ clientX, clientY, currentTarget, detail }: MouseEvent): void {
        const distance = (place: Element) => {
            const { top, bottom } = place.getBoundingClientRect();

            return Math.max(top - clientY, 0, clientY - bottom);
        };
        // Whoever uses the keyboard points at no place.
        const [nearest = currentTarget] = (detail ? document.elementsFromPoint(clientX, clientY) : [])
            .filter((element) => element.matches('addon-qtype-picture button'))
            .sort((one, other) => distance(one) - distance(other));
        this.board()!.tapPlace(Number((nearest as HTMLButtonElement).value));
    }
}
