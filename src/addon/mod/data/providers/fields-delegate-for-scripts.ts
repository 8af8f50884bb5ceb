import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { AddonModDataFormValues } from '../classes/field-handler';
import { readSubfields } from './data-offline';
import { AddonModDataFieldsDelegate } from './fields-delegate';
import type { AddonModDataField, AddonModDataSubfieldValue } from './records';

/** What scripts of sites find in `AddonModDataFieldsDelegate` besides its own operations. */
@Service()
export class AddonModDataFieldsDelegateForScripts {
    private readonly fields = inject(AddonModDataFieldsDelegate);
    private readonly translate = inject(TranslateService);

    isPluginSupported(pluginType: string): boolean {
        return this.fields.hasHandler(pluginType);
    }

    /** Whether people attach files to the field. */
    hasFiles(field: AddonModDataField): boolean {
        return this.fields.getFieldHandler(field).hasFiles;
    }

    /** What a search looks for in the field, or false: for `advSearch`, once each value is JSON. */
    getFieldSearchData(field: AddonModDataField, inputData: AddonModDataFormValues): { name: string; value: unknown }[] | false {
        const wanted = Object.entries(this.fields.getFieldHandler(field).getFieldSearchData(field, inputData));

        return wanted.length > 0 && wanted.map(([name, value]) => ({ name, value }));
    }

    /** What is wrong with the values of the field, or false. */
    getFieldsNotifications(field: AddonModDataField, inputData: AddonModDataSubfieldValue[] = []): string | false {
        const key = this.fields.getFieldHandler(field).getFieldsNotifications(field, readSubfields(inputData, field.id) ?? {});

        return !!key && (this.translate.instant(key) as string);
    }
}
