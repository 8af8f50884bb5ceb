import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { type CoreQuestionMark, marks } from '@core/question/classes/correctness';

const NAMES = new Map<number | undefined, CoreQuestionMark['name']>([
    [0, 'incorrect'],
    [0.5, 'partiallycorrect'],
    [1, 'correct'],
]);

/** Says beside an answer whether it was right: by its form and in words, not by colour alone. */
@Component({
    selector: 'addon-qtype-correct-mark',
    template: `
        @if (mark(); as mark) {
            <core-icon
                class="core-correct-icon"
                [name]="mark.icon"
                [color]="mark.color"
                [label]="'core.question.' + mark.name | translate"
            />
        }
    `,
    // Without a word to say it takes no room either.
    styles: ':host(:empty) { display: none; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, TranslatePipe],
})
export class AddonQtypeCorrectMarkComponent {
    /** 1, 0, 0.5 for something in between, or nothing where it is not known. */
    readonly isCorrect = input<0 | 0.5 | 1>();

    protected readonly mark = computed(() => marks.find(({ name }) => name === NAMES.get(this.isCorrect())));
}
