import { ChangeDetectionStrategy, Component, computed } from '@angular/core';
import { ReactiveFormsModule, Validators } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';

import { AddonUserProfileFieldBaseComponent } from '@addon/userprofilefield/classes/field-component';
import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import type { CoreUserProfileField } from '@core/user/providers/profile-field-delegate';
import { CoreNamePipe } from '@pipes/name';

/** A profile field to tick. */
@Component({
    selector: 'addon-user-profile-field-checkbox',
    template: `
        @if (control && field(); as field) {
            <div class="core-field">
                <label class="core-field-check">
                    <input type="checkbox" [formControl]="control" />
                    <span [core-mark-required]="field.required">{{ field.name | coreName }}</span>
                </label>
                <core-input-errors [control]="control" />
            </div>
        } @else if (!edit() && field()?.name) {
            <h2>{{ field()?.name | coreName }}</h2>
            @if (value(); as value) {
                <p>{{ (value === '0' ? 'core.no' : 'core.yes') | translate }}</p>
            }
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreNamePipe, CoreInputErrorsComponent, CoreMarkRequiredComponent, ReactiveFormsModule, TranslatePipe],
})
export class AddonUserProfileFieldCheckboxComponent extends AddonUserProfileFieldBaseComponent {
    /** Sites may send a number. */
    protected readonly value = computed(() => String(this.field()?.value ?? ''));

    protected override getInitialValue({ defaultdata }: CoreUserProfileField): boolean {
        return this.utils.isTrueOrOne(defaultdata);
    }

    protected override getRequiredValidator() {
        return Validators.requiredTrue;
    }
}
