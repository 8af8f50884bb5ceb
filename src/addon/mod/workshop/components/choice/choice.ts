import { ChangeDetectionStrategy, Component, inject, input, output } from '@angular/core';

import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** What a reviewer may choose for a criterion. */
export interface AddonModWorkshopLevel {
    value: number;
    text: string;
}

/** One of several levels, of which a reviewer chooses the one that fits. */
@Component({
    selector: 'addon-mod-workshop-choice',
    template: `
        <fieldset class="core-field" [disabled]="!edit()">
            <legend [core-mark-required]="edit()">{{ label() }}</legend>
            @for (level of levels(); track level.value) {
                <label class="core-field-check" [class.addon-mod-workshop-chosen]="level.value === chosen()">
                    <input type="radio" [name]="name" [checked]="level.value === chosen()" (change)="choose.emit(level.value)" />
                    <core-format-text
                        [text]="level.text"
                        [filter]="filter()"
                        contextLevel="module"
                        [contextInstanceId]="moduleId()"
                        [courseId]="courseId()"
                    />
                </label>
            }
            <core-input-errors [errorText]="error()" />
        </fieldset>
    `,
    styles: `
        fieldset {
            min-width: 0;
            margin: 0;
            padding: 0;
            border: 0;
        }

        legend {
            padding: 0;
            font-size: 0.9375rem;
            font-weight: 600;
        }

        /* Browsers grey out what cannot be changed, but here it is what people came to read. */
        fieldset:disabled {
            label {
                color: var(--core-text-quiet);
            }

            input {
                appearance: none;
                border: 2px solid currentcolor;
                border-radius: 50%;
                opacity: 1;
            }

            .addon-mod-workshop-chosen {
                color: var(--ion-text-color);

                input {
                    border-width: 7px;
                }

                core-format-text {
                    font-weight: 650;
                }
            }
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, CoreInputErrorsComponent, CoreMarkRequiredComponent],
})
export class AddonModWorkshopChoiceComponent {
    readonly label = input.required<string>();
    readonly levels = input.required<AddonModWorkshopLevel[]>();
    readonly chosen = input<number>();
    readonly edit = input(false);
    readonly error = input<string>();
    readonly moduleId = input.required<number>();
    readonly courseId = input<number>();
    /** Whether the filters of the site are applied to the levels. */
    readonly filter = input(true);
    readonly choose = output<number>();

    protected readonly name = `addon-mod-workshop-choice-${inject(CoreUtilsProvider).getUniqueId('AddonModWorkshopChoice')}`;
}
