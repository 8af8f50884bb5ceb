import { inject, Service } from '@angular/core';

import {
    CoreUserProfileField,
    CoreUserProfileFieldHandler,
    CoreUserProfileFieldHandlerData,
    CoreUserProfileFormValues,
    getControlName,
} from '@core/user/providers/profile-field-delegate';
import { CoreTextUtilsProvider } from '@providers/utils/text';

@Service()
export class AddonUserProfileFieldTextHandler implements CoreUserProfileFieldHandler {
    readonly name = 'AddonUserProfileFieldText';
    readonly type = 'text';

    private readonly textUtils = inject(CoreTextUtilsProvider);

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

        return Object.hasOwn(formValues, name)
            ? { type: this.type, name, value: this.textUtils.cleanTags(formValues[name]) }
            : undefined;
    }

    async getComponent() {
        return (await import('../components/text')).AddonUserProfileFieldTextComponent;
    }
}
