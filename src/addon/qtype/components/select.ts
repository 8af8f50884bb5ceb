import { ChangeDetectionStrategy, Component, input } from '@angular/core';

import type { CoreQuestionSelect } from '@core/question/classes/layouts';

/** A list of the site to choose from. Phones open their own chooser for it. */
@Component({
    selector: 'addon-qtype-select',
    template: `
        <select
            [name]="select().name"
            [disabled]="select().disabled"
            [attr.aria-labelledby]="labelledBy()"
            [attr.aria-label]="labelledBy() ? null : select().accessibilityLabel"
        >
            @for (option of select().options; track option.value) {
                <option [value]="option.value" [selected]="option.value === select().selected">{{ option.label }}</option>
            }
        </select>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    host: { class: 'core-field' },
})
export class AddonQtypeSelectComponent {
    readonly select = input.required<CoreQuestionSelect>();
    readonly labelledBy = input<string>();
}
