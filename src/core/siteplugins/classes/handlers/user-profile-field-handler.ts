import { Type } from '@angular/core';

import {
    CoreUserProfileField,
    CoreUserProfileFieldHandler,
    CoreUserProfileFieldHandlerData,
    CoreUserProfileFormValues,
    getControlName,
} from '@core/user/providers/profile-field-delegate';

import { CoreSitePluginsBaseHandler } from './base-handler';

/** A type of custom profile fields. */
export class CoreSitePluginsUserProfileFieldHandler extends CoreSitePluginsBaseHandler implements CoreUserProfileFieldHandler {
    readonly type = this.origin.key;

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../components/user-profile-field/user-profile-field')).CoreSitePluginsUserProfileFieldComponent;
    }

    getData(
        field: CoreUserProfileField,
        _signup: boolean,
        _registerAuth: string,
        formValues: CoreUserProfileFormValues,
    ): CoreUserProfileFieldHandlerData {
        const name = getControlName(field);

        return { type: field.type || field.datatype || '', name, value: formValues[name] };
    }
}
