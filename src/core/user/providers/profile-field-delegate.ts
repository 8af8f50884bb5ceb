import { ComponentRef, Injector, Service, Type } from '@angular/core';

import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';

/** A custom field of user profiles: its definition in a site's sign-up settings, or a user's value of it. */
export interface CoreUserProfileField {
    /** Records have their type here or in `datatype`. */
    type?: string;
    datatype?: string;
    shortname?: string;
    name?: string;
    value?: string;
    defaultdata?: string;
    required?: number | boolean;
    locked?: number | boolean;
    /** Settings whose meaning depends on the type. */
    param1?: string;
    param2?: string;
    param3?: string;
}

/** The value of one field as it is sent to the site. */
export interface CoreUserProfileFieldHandlerData {
    type: string;
    /** "profile_field_" and the field's short name. */
    name: string;
    value: unknown;
}

export type CoreUserProfileFormValues = Record<string, unknown>;

/** What shows a field: a class, or a component that exists already, as scripts of sites may give. */
export type CoreUserProfileFieldComponentType = Type<unknown> | ComponentRef<unknown>;

/** Shows and reads the profile fields of one type. */
export interface CoreUserProfileFieldHandler extends CoreDelegateHandler {
    /** The type that it serves. */
    type: string;
    getComponent(
        injector: Injector,
    ): CoreUserProfileFieldComponentType | undefined | Promise<CoreUserProfileFieldComponentType | undefined>;
    /** Gives nothing when there is no value to send. Without this function the value is sent as it is in the form. */
    getData?(
        field: CoreUserProfileField,
        signup: boolean,
        registerAuth: string,
        formValues: CoreUserProfileFormValues,
    ): CoreUserProfileFieldHandlerData | undefined | Promise<CoreUserProfileFieldHandlerData | undefined>;
}

/** Knows the types of custom profile fields. During the sign-up no site is current, so all of them serve. */
@Service()
export class CoreUserProfileFieldDelegate extends CoreDelegate<CoreUserProfileFieldHandler> {
    protected override readonly handlerNameProperty = 'type';

    constructor() {
        super('CoreUserProfileFieldDelegate');
    }

    async getComponent(
        injector: Injector,
        field: CoreUserProfileField,
        signup = false,
    ): Promise<CoreUserProfileFieldComponentType | undefined> {
        const type = getType(field);
        try {
            return await (signup
                ? this.executeFunction(type, 'getComponent', [injector])
                : this.executeFunctionOnEnabled(type, 'getComponent', [injector]));
        } catch (error) {
            this.logger.error('Error getting component for field', type, error);

            return undefined;
        }
    }

    async getDataForField(
        field: CoreUserProfileField,
        signup: boolean,
        registerAuth: string,
        formValues: CoreUserProfileFormValues,
    ): Promise<CoreUserProfileFieldHandlerData | undefined> {
        const type = getType(field);
        const handler = this.getHandler(type, !signup);
        if (handler?.getData) {
            return handler.getData(field, signup, registerAuth, formValues);
        }

        const name = getControlName(field);
        if (!handler || !field.shortname || !Object.hasOwn(formValues, name)) {
            return Promise.reject();
        }

        return { type, name, value: formValues[name] };
    }

    /** Never fails: a field without a value is left out. */
    async getDataForFields(
        fields: readonly CoreUserProfileField[] | undefined,
        signup = false,
        registerAuth = '',
        formValues: CoreUserProfileFormValues = {},
    ): Promise<CoreUserProfileFieldHandlerData[]> {
        const results = await Promise.all(
            (fields ?? []).map((field) => this.getDataForField(field, signup, registerAuth, formValues).catch(() => undefined)),
        );

        return results.filter((data) => !!data);
    }

    /** Whether a field's value can be shown on the current site. */
    canShow(field: CoreUserProfileField): boolean {
        return this.hasHandler(getType(field), true);
    }

    /** Whether a value is required that nothing here can ask for. */
    hasRequiredUnsupportedField(fields?: readonly CoreUserProfileField[]): boolean {
        return !!fields?.some((field) => !!field.required && !this.hasHandler(getType(field)));
    }
}

/** The name of a field's control in a form, and of its value on the site. */
export function getControlName({ shortname }: CoreUserProfileField): string {
    return `profile_field_${shortname}`;
}

function getType({ type, datatype }: CoreUserProfileField): string {
    return type || datatype || '';
}
