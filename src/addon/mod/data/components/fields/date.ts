import { ChangeDetectionStrategy, Component } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';

import { AddonModDataFieldPluginComponent } from '../../classes/field-component';

@Component({
    selector: 'addon-mod-data-field-date',
    template: `
        <input
            type="date"
            [id]="elementId()"
            [formControl]="getControl()"
            [attr.aria-label]="field().name"
            [attr.aria-required]="isRequired()"
            (input)="useDate()"
        />
        @if (isEdited()) {
            <core-input-errors [control]="getControl()" [errorText]="error()" />
        } @else {
            <label class="core-field-check">
                <input type="checkbox" [formControl]="getControl('z')" />
                {{ 'addon.mod_data.usedate' | translate }}
            </label>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreInputErrorsComponent, ReactiveFormsModule, TranslatePipe],
})
export class AddonModDataFieldDateComponent extends AddonModDataFieldPluginComponent {
    /** Whoever chooses a day in a search means it. */
    protected useDate(): void {
        if (this.mode() === 'search') {
            this.getControl('z').setValue(true);
        }
    }
}
