import { Service, Type } from '@angular/core';

import { CoreDelegate } from '@providers/delegate';

import type { AddonModDataFieldPluginComponent } from '../classes/field-component';
import { AddonModDataFieldHandler } from '../classes/field-handler';
import { writeSubfields } from './data-offline';
import type { AddonModDataEntryContent, AddonModDataField, AddonModDataSubfieldValue } from './records';

/** Serves fields of types that the app does not know: nothing of them is shown, searched or changed. */
class AddonModDataDefaultFieldHandler extends AddonModDataFieldHandler {
    readonly name = 'AddonModDataDefaultFieldHandler';
    readonly type = 'default';

    override getText = () => '';
    override getFormValues = () => ({});
    override getSearchFormValues = () => ({});
    override getFieldSearchData = () => ({});
    override getFieldEditData = () => ({});
    override getFieldsNotifications = () => undefined;
    override getTexts = () => [];
}

/** The types of fields that databases are made of. */
@Service()
export class AddonModDataFieldsDelegate extends CoreDelegate<AddonModDataFieldHandler> {
    protected override readonly handlerNameProperty = 'type';
    protected override readonly defaultHandler = new AddonModDataDefaultFieldHandler();

    constructor() {
        super('AddonModDataFieldsDelegate');
    }

    getFieldHandler({ type }: Pick<AddonModDataField, 'type'>): AddonModDataFieldHandler {
        // No site can switch one off.
        return this.getHandler(type, false) ?? this.defaultHandler;
    }

    /** What an entry of the site has of a field, as a form would send it again. */
    readStored(field: AddonModDataField, content?: AddonModDataEntryContent): AddonModDataSubfieldValue[] {
        const handler = this.getFieldHandler(field);
        const known = content ?? { fieldid: field.id };

        return writeSubfields(field.id, handler.getFieldEditData(field, handler.getFormValues(field, known), known));
    }

    /** What shows each of these types. */
    async getComponents(fields: AddonModDataField[]): Promise<Map<string, Type<AddonModDataFieldPluginComponent>>> {
        const types = [...new Set(fields.map(({ type }) => type))];
        const load = async (type: string) => [type, await this.getFieldHandler({ type }).getComponent?.()] as const;
        const components = await Promise.all(types.map(load));

        return new Map(components.filter((entry): entry is [string, Type<AddonModDataFieldPluginComponent>] => !!entry[1]));
    }
}
