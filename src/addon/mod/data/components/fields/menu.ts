import { ChangeDetectionStrategy, Component, computed, OnInit, Signal } from '@angular/core';
import { ReactiveFormsModule } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';

import { AddonModDataFieldPluginComponent } from '../../classes/field-component';
import { getOptions } from '../../classes/field-handler';

@Component({
    selector: 'addon-mod-data-field-menu',
    template: `
        <select
            [id]="elementId()"
            [formControl]="getControl()"
            [attr.aria-label]="field().name"
            [attr.aria-required]="isRequired()"
        >
            <option value="">{{ 'addon.mod_data.menuchoose' | translate }}</option>
            @for (option of options(); track $index) {
                <option [value]="option">{{ option }}</option>
            }
        </select>
        <core-input-errors [errorText]="error()" />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreInputErrorsComponent, ReactiveFormsModule, TranslatePipe],
})
export class AddonModDataFieldMenuComponent extends AddonModDataFieldPluginComponent implements OnInit {
    private chosen?: Signal<string | undefined>;

    /** What an entry has stays, also if it is no option any more. */
    protected readonly options = computed(() => {
        const options = getOptions(this.field());
        const chosen = this.chosen!();

        return !chosen || options.includes(chosen) ? options : [...options, chosen];
    });

    ngOnInit(): void {
        this.chosen = this.followControl();
    }
}
