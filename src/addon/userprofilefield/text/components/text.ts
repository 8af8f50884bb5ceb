import { ChangeDetectionStrategy, Component, computed } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';

import { AddonUserProfileFieldBaseComponent } from '@addon/userprofilefield/classes/field-component';
import { AddonUserProfileFieldTextValueComponent } from '@addon/userprofilefield/components/text-value';
import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CoreNamePipe } from '@pipes/name';

/** A profile field of one line. */
@Component({
    selector: 'addon-user-profile-field-text',
    template: `
        @if (control && field(); as field) {
            <div class="core-field">
                <label [for]="modelName()" [core-mark-required]="field.required">{{ field.name | coreName }}</label>
                <input
                    [id]="modelName()"
                    [type]="inputType()"
                    [formControl]="control"
                    [name]="modelName()"
                    [attr.maxlength]="maxlength()"
                />
                <core-input-errors [control]="control" />
            </div>
        } @else if (!edit() && field()?.name) {
            <addon-user-profile-field-text-value [of]="this" />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        AddonUserProfileFieldTextValueComponent,
        CoreInputErrorsComponent,
        CoreMarkRequiredComponent,
        ReactiveFormsModule,
    ],
})
export class AddonUserProfileFieldTextComponent extends AddonUserProfileFieldBaseComponent {
    protected readonly maxlength = computed(() => parseInt(this.field()?.param2 ?? '', 10) || null);
    protected readonly inputType = computed(() => (this.utils.isTrueOrOne(this.field()?.param3) ? 'password' : 'text'));
}
