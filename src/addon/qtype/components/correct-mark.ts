import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';

/** Says beside an answer whether it was right: by its form and in words, not by colour alone. */
@Component({
    selector: 'addon-qtype-correct-mark',
    template: `
        @if (isCorrect() !== undefined) {
            <core-icon
                class="core-correct-icon"
                [name]="isCorrect() ? 'fa-check' : 'fa-remove'"
                [color]="isCorrect() ? 'success' : 'danger'"
                [label]="label() | translate"
            />
        }
    `,
    // Without a word to say it takes no room either.
    styles: ':host(:empty) { display: none; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, TranslatePipe],
})
export class AddonQtypeCorrectMarkComponent {
    /** 1, 0, or nothing where it is not known. */
    readonly isCorrect = input<0 | 1>();

    protected readonly label = computed(() => (this.isCorrect() ? 'core.question.correct' : 'core.question.incorrect'));
}
