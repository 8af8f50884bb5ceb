import { Service } from '@angular/core';

import {
    CoreUserProfileField,
    CoreUserProfileFieldHandler,
    CoreUserProfileFieldHandlerData,
    CoreUserProfileFormValues,
    getControlName,
} from '@core/user/providers/profile-field-delegate';

@Service()
export class AddonUserProfileFieldCheckboxHandler implements CoreUserProfileFieldHandler {
    readonly name = 'AddonUserProfileFieldCheckbox';
    readonly type = 'checkbox';

    isEnabled(): boolean {
        return true;
    }

    getData(
        field: CoreUserProfileField,
        _signup: boolean,
        _registerAuth: string,
        formValues: CoreUserProfileFormValues,
    ): CoreUserProfileFieldHandlerData | undefined {
        const name = getControlName(field);

        return Object.hasOwn(formValues, name) ? { type: this.type, name, value: formValues[name] ? 1 : 0 } : undefined;
    }

    async getComponent() {
        return (await import('../components/checkbox')).AddonUserProfileFieldCheckboxComponent;
    }
}
