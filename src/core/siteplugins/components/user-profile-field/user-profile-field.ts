import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import type { FormGroup } from '@angular/forms';

import { CoreCompileHtmlComponent } from '@core/compile/components/compile-html/compile-html';
import { CoreUserProfileField, CoreUserProfileFieldDelegate } from '@core/user/providers/profile-field-delegate';
import { readFlag } from '@singletons/flag';

import { COMPILE_INIT_TEMPLATE, CoreSitePluginsCompileInitComponent } from '../../classes/compile-init-component';

/** A profile field whose type a plug-in brings. */
@Component({
    selector: 'core-site-plugins-user-profile-field',
    template: COMPILE_INIT_TEMPLATE,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCompileHtmlComponent],
})
export class CoreSitePluginsUserProfileFieldComponent extends CoreSitePluginsCompileInitComponent {
    readonly field = input<CoreUserProfileField>();
    readonly edit = input(false, { transform: readFlag });
    readonly disabled = input(false, { transform: readFlag });
    /** Gets the field's control. */
    readonly form = input<FormGroup>();
    readonly signup = input(false, { transform: readFlag });
    /** How the user signs up, such as "email". */
    readonly registerAuth = input<string>();

    protected readonly inputs = computed(() => ({
        field: this.field(),
        signup: this.signup(),
        edit: this.edit(),
        disabled: this.disabled(),
        form: this.form(),
        registerAuth: this.registerAuth(),
    }));
    protected readonly handlerName = computed(() => {
        const field = this.field();

        return field && this.fields.getHandlerName(field.type || field.datatype || '');
    });

    private readonly fields = inject(CoreUserProfileFieldDelegate);
}
