import { computed, Directive, inject, input, OnInit } from '@angular/core';
import { FormControl, FormGroup, ValidatorFn, Validators } from '@angular/forms';

import { CoreUserProfileField, getControlName } from '@core/user/providers/profile-field-delegate';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** What the components of all types share: the control that joins the form, and the inputs that the host gives. */
@Directive()
export abstract class AddonUserProfileFieldBaseComponent implements OnInit {
    readonly field = input<CoreUserProfileField>();
    readonly edit = input(false);
    readonly disabled = input(false);
    readonly form = input<FormGroup>();
    readonly contextLevel = input<string>();
    readonly contextInstanceId = input<number>();
    readonly courseId = input<number>();

    protected readonly modelName = computed(() => getControlName(this.field() ?? {}));
    protected control?: FormControl;

    protected readonly utils = inject(CoreUtilsProvider);

    ngOnInit(): void {
        const field = this.field();
        const form = this.form();
        if (!field?.shortname || !this.edit() || !form) {
            return;
        }

        const isRequired = this.utils.isTrueOrOne(field.required) && !this.disabled();
        this.control = new FormControl(
            { value: this.getInitialValue(field), disabled: this.disabled() },
            isRequired ? this.getRequiredValidator() : null,
        );
        form.addControl(this.modelName(), this.control);
    }

    protected getInitialValue(field: CoreUserProfileField): unknown {
        return field.defaultdata ?? '';
    }

    protected getRequiredValidator(): ValidatorFn {
        return Validators.required;
    }
}
