import { Service, Type } from '@angular/core';

import {
    CoreUserProfileField,
    CoreUserProfileFieldHandler,
    CoreUserProfileFieldHandlerData,
    CoreUserProfileFormValues,
    getControlName,
} from '@core/user/providers/profile-field-delegate';

/** What the types of fields share: they differ in how a value is sent. */
@Service()
export abstract class AddonUserProfileFieldBaseHandler implements CoreUserProfileFieldHandler {
    abstract readonly name: string;
    abstract readonly type: string;
    /** Whether an empty value is sent too. */
    protected readonly sendsEmptyValue: boolean = false;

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
        const value = formValues[name];
        const isSent = this.sendsEmptyValue ? Object.hasOwn(formValues, name) : !!value;

        return isSent ? { type: this.type, name, value: this.encode(value) } : undefined;
    }

    abstract getComponent(): Promise<Type<unknown>>;

    /** The form in which the site takes a value. */
    protected encode(value: unknown): unknown {
        return value;
    }
}
