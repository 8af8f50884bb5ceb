import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component } from '@angular/core';

import { CoreQuestionCalculatedLayout, readCalculated } from '@core/question/classes/layouts';
import { CoreQuestionBaseComponent } from '@core/question/classes/question-component';
import { CoreQuestionTextComponent } from '@core/question/components/text';
import type { CoreQuestionRecord } from '@core/question/providers/records';

import { AddonQtypeAnswerInputComponent } from './answer-input';
import { AddonQtypeSelectComponent } from './select';

@Component({
    selector: 'addon-qtype-calculated',
    template: `
        @if (layout(); as layout) {
            <core-question-text [text]="layout.text" [context]="context()" />
            <div class="addon-qtype-calculated">
                @if (layout.selectFirst || layout.optionsFirst) {
                    <ng-container *ngTemplateOutlet="units" />
                }
                @if (!layout.input.isInline) {
                    <addon-qtype-answer-input [input]="layout.input" />
                }
                @if (!layout.selectFirst && !layout.optionsFirst) {
                    <ng-container *ngTemplateOutlet="units" />
                }
            </div>
            <ng-template #units>
                @if (layout.select) {
                    <addon-qtype-select [select]="layout.select" />
                }
                @for (option of layout.options; track option.id) {
                    <label class="core-field-check">
                        <input
                            type="radio"
                            [name]="option.name"
                            [value]="option.value"
                            [checked]="option.value === layout.unit"
                            [disabled]="option.disabled"
                        />
                        <core-question-text [text]="option.text" [context]="context()" />
                    </label>
                }
            </ng-template>
        }
    `,
    styleUrl: './qtype.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonQtypeAnswerInputComponent, AddonQtypeSelectComponent, CoreQuestionTextComponent, NgTemplateOutlet],
})
export class AddonQtypeCalculatedComponent extends CoreQuestionBaseComponent<CoreQuestionCalculatedLayout> {
    protected override read(question: CoreQuestionRecord): CoreQuestionCalculatedLayout {
        return readCalculated(question);
    }
}
