import { ChangeDetectionStrategy, Component, computed } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';

import { AddonUserProfileFieldBaseComponent } from '@addon/userprofilefield/classes/field-component';
import { AddonUserProfileFieldTextValueComponent } from '@addon/userprofilefield/components/text-value';
import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CoreNamePipe } from '@pipes/name';

/** A profile field with a list to choose from. */
@Component({
    selector: 'addon-user-profile-field-menu',
    template: `
        @if (control && field(); as field) {
            <div class="core-field">
                <label [for]="modelName()" [core-mark-required]="field.required">{{ field.name | coreName }}</label>
                <select [id]="modelName()" [formControl]="control">
                    <option value="">{{ 'core.choosedots' | translate }}</option>
                    @for (option of options(); track $index) {
                        <option [value]="option">{{ option | coreName }}</option>
                    }
                </select>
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
        TranslatePipe,
    ],
})
export class AddonUserProfileFieldMenuComponent extends AddonUserProfileFieldBaseComponent {
    protected readonly options = computed(() => this.field()?.param1?.split(/\r\n|\r|\n/) ?? []);
}
