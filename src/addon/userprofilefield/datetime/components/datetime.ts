import { ChangeDetectionStrategy, Component, computed } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';

import { AddonUserProfileFieldBaseComponent } from '@addon/userprofilefield/classes/field-component';
import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import type { CoreUserProfileField } from '@core/user/providers/profile-field-delegate';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreNamePipe } from '@pipes/name';

/** A profile field for a day, or for a day and a time. */
@Component({
    selector: 'addon-user-profile-field-datetime',
    template: `
        @if (control && field(); as field) {
            <div class="core-field">
                <label [for]="modelName()" [core-mark-required]="field.required">{{ field.name | coreName }}</label>
                <input
                    [id]="modelName()"
                    [type]="hasTime() ? 'datetime-local' : 'date'"
                    [formControl]="control"
                    [attr.min]="min()"
                    [attr.max]="max()"
                />
                <core-input-errors [control]="control" />
            </div>
        } @else if (!edit() && field()?.name) {
            <h2>{{ field()?.name | coreName }}</h2>
            @if (time(); as time) {
                <p>{{ time | coreFormatDate }}</p>
            }
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreNamePipe, CoreFormatDatePipe, CoreInputErrorsComponent, CoreMarkRequiredComponent, ReactiveFormsModule],
})
export class AddonUserProfileFieldDatetimeComponent extends AddonUserProfileFieldBaseComponent {
    protected readonly hasTime = computed(() => this.utils.isTrueOrOne(this.field()?.param3));
    protected readonly min = computed(() => this.getBound(this.field()?.param1, '-01-01', 'T00:00'));
    protected readonly max = computed(() => this.getBound(this.field()?.param2, '-12-31', 'T23:59'));
    /** In milliseconds; 0 without a value. */
    protected readonly time = computed(() => Number(this.field()?.value) * 1000 || 0);

    /** Such an input shows nothing but dates, and would hand on what it does not show. */
    protected override getInitialValue({ defaultdata }: CoreUserProfileField): string {
        const [, day, time = '00:00'] = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d))?/.exec(String(defaultdata ?? '')) ?? [];

        return day ? day + (this.hasTime() ? `T${time}` : '') : '';
    }

    private getBound(year: string | undefined, day: string, time: string): string | null {
        const number = parseInt(year ?? '', 10);

        return number > 0 ? String(number).padStart(4, '0') + day + (this.hasTime() ? time : '') : null;
    }
}
