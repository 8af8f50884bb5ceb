import { Service } from '@angular/core';

import { readTypedNumber } from '@providers/utils/text-functions';

import {
    AddonModDataFieldHandler,
    AddonModDataFormValues,
    AddonModDataSubfields,
    getControlName,
    isFilled,
    toNumberText,
    toText,
} from '../classes/field-handler';
import type { AddonModDataEntryContent, AddonModDataField } from '../providers/records';

/** The place that an entry names. The equator and Greenwich are places too. */
export function readPlace(content?: AddonModDataEntryContent): { north: number; east: number } | undefined {
    const [north, east] = [content?.content, content?.content1].map((text) => parseFloat(text ?? ''));

    return Number.isNaN(north) && Number.isNaN(east) ? undefined : { north: north || 0, east: east || 0 };
}

/** A place on earth: its latitude and longitude in degrees. */
@Service()
export class AddonModDataFieldLatlongHandler extends AddonModDataFieldHandler {
    readonly name = 'AddonModDataFieldLatlongHandler';
    readonly type = 'latlong';

    override async getComponent() {
        return (await import('../components/fields/latlong')).AddonModDataFieldLatlongComponent;
    }

    override needsComponent(_field: AddonModDataField, content: AddonModDataEntryContent): boolean {
        return !!readPlace(content);
    }

    override getText(_field: AddonModDataField, content?: AddonModDataEntryContent): string {
        const place = readPlace(content);

        return place ? `${formatDegrees(place.north, '°N', '°S')} ${formatDegrees(place.east, '°E', '°W')}` : '';
    }

    override getFormValues(field: AddonModDataField, content?: AddonModDataEntryContent): AddonModDataFormValues {
        const read = (text?: string | null) => (Number.isNaN(parseFloat(text ?? '')) ? '' : text);

        return {
            [getControlName(field, '0')]: read(content?.content),
            [getControlName(field, '1')]: read(content?.content1),
        };
    }

    override getFieldEditData(field: AddonModDataField, inputData: AddonModDataFormValues): AddonModDataSubfields {
        const read = (part: string) => readTypedNumber(toText(inputData[getControlName(field, part)]));

        return { '0': read('0'), '1': read('1') };
    }

    override getFieldsNotifications(field: AddonModDataField, values: AddonModDataSubfields): string | undefined {
        return isFilled(values['0']) === isFilled(values['1'])
            ? super.getFieldsNotifications(field, values)
            : 'addon.mod_data.latlongboth';
    }

    override overrideData(original: AddonModDataEntryContent, values: AddonModDataSubfields): AddonModDataEntryContent {
        return { ...original, content: toText(values['0']), content1: toText(values['1']) };
    }

    override getTexts(content?: AddonModDataEntryContent): string[] {
        return [content?.content, content?.content1].map(toNumberText);
    }

    override hasValue(values: AddonModDataSubfields): boolean {
        return isFilled(values['0']);
    }
}

/** With four decimals, which is ten metres. */
function formatDegrees(degrees: number, positive: string, negative: string): string {
    return Math.abs(degrees).toFixed(4) + (degrees < 0 ? negative : positive);
}
