import { ChangeDetectionStrategy, Component, computed, OnInit, Signal } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreFormatTextDirective } from '@directives/format-text';

import { AddonModDataFieldPluginComponent } from '../../classes/field-component';
import { getOptions } from '../../classes/field-handler';

@Component({
    selector: 'addon-mod-data-field-checkbox',
    template: `
        @if (isForm()) {
            <div
                class="addon-mod-data-options"
                role="group"
                tabindex="-1"
                [id]="elementId()"
                [attr.aria-label]="field().name + (isRequired() ? ' ' + ('core.required' | translate) : '')"
            >
                @for (option of options(); track $index) {
                    <label class="core-field-check">
                        <input type="checkbox" [checked]="chosen!().includes(option)" (change)="toggle(option)" />
                        <span dir="auto">{{ option }}</span>
                    </label>
                }
            </div>
            @if (isEdited()) {
                <core-input-errors [errorText]="error()" />
            } @else {
                <label class="core-field-check">
                    <input type="checkbox" [formControl]="getControl('allreq')" />
                    {{ 'addon.mod_data.selectedrequired' | translate }}
                </label>
            }
        } @else {
            <core-format-text [text]="text()" [filter]="false" />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, CoreInputErrorsComponent, ReactiveFormsModule, TranslatePipe],
})
export class AddonModDataFieldCheckboxComponent extends AddonModDataFieldPluginComponent implements OnInit {
    protected readonly options = computed(() => [...new Set(getOptions(this.field()))]);
    protected readonly text = computed(() => (this.value()?.content ?? '').replaceAll('##', '<br>'));
    protected chosen?: Signal<readonly string[]>;

    ngOnInit(): void {
        if (this.isForm()) {
            this.chosen = this.followControl();
        }
    }

    protected toggle(option: string): void {
        const control = this.getControl();
        const chosen = this.chosen!();
        control.setValue(chosen.includes(option) ? chosen.filter((other) => other !== option) : [...chosen, option]);
        control.markAsDirty();
    }
}
