import { ChangeDetectionStrategy, Component, computed, ElementRef, inject, viewChildren } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreQuestionBaseComponent } from '@core/question/classes/question-component';
import { CoreQuestionTextComponent } from '@core/question/components/text';
import type { CoreQuestionRecord } from '@core/question/providers/records';

import { AddonQtypePlacesBoard } from '../../classes/board';
import { AddonQtypeDragTextLayout, readDragText } from '../../classes/drag-layouts';
import { AddonQtypeHomesComponent } from './homes';
import { AddonQtypePieceComponent } from './piece';

/** A text with gaps, and words to put into them. */
@Component({
    selector: 'addon-qtype-ddwtos',
    template: `
        @if (layout(); as layout) {
            <core-question-text [text]="layout.text" [context]="context()" (afterRender)="fillGaps()" />
            <div hidden>
                @for (place of layout.places; track $index) {
                    <button
                        #place
                        addon-qtype-piece
                        [item]="board()!.itemAt($index)"
                        [group]="place.group"
                        [hasGroups]="board()!.hasGroups()"
                        [place]="'core.question.placeno' | translate: { $a: $index + 1 }"
                        [context]="context()"
                        [isHeld]="board()!.held()?.from === $index"
                        [disabled]="layout.readOnly"
                        (click)="board()!.tapPlace($index)"
                    ></button>
                }
            </div>
            <addon-qtype-homes [board]="board()!" [readOnly]="layout.readOnly" [context]="context()" />
        }
    `,
    styles: `
        :host {
            display: block;
        }

        button {
            min-width: min(var(--place-width), max(100%, 6em));
            min-height: var(--place-height);
            margin-block: 2px;
            vertical-align: middle;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonQtypeHomesComponent, AddonQtypePieceComponent, CoreQuestionTextComponent, TranslatePipe],
})
export class AddonQtypeDdwtosComponent extends CoreQuestionBaseComponent<AddonQtypeDragTextLayout> {
    protected readonly board = computed(() => {
        const layout = this.layout();

        return layout && new AddonQtypePlacesBoard(layout.items, layout.places);
    });

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly places = viewChildren<string, ElementRef<HTMLElement>>('place', { read: ElementRef });

    protected override read(question: CoreQuestionRecord): AddonQtypeDragTextLayout {
        return readDragText(question);
    }

    /** The gaps stand in the midst of a text that the site wrote. */
    protected fillGaps(): void {
        const gaps = this.element.querySelectorAll('core-question-text span.drop');
        this.places().forEach(({ nativeElement }, index) => gaps[index]?.replaceChildren(nativeElement));
    }
}
