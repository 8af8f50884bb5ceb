import { Service } from '@angular/core';

import {
    CoreUserProfileField,
    CoreUserProfileFieldHandler,
    CoreUserProfileFieldHandlerData,
    CoreUserProfileFormValues,
    getControlName,
} from '@core/user/providers/profile-field-delegate';

@Service()
export class AddonUserProfileFieldMenuHandler implements CoreUserProfileFieldHandler {
    readonly name = 'AddonUserProfileFieldMenu';
    readonly type = 'menu';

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

        return formValues[name] ? { type: this.type, name, value: formValues[name] } : undefined;
    }

    async getComponent() {
        return (await import('../components/menu')).AddonUserProfileFieldMenuComponent;
    }
}
