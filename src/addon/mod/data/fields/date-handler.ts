import { inject, Service } from '@angular/core';

import { CoreTimeUtilsProvider } from '@providers/utils/time';

import {
    AddonModDataFieldHandler,
    AddonModDataFormValues,
    AddonModDataSubfields,
    getControlName,
    toText,
} from '../classes/field-handler';
import type { AddonModDataEntryContent, AddonModDataField } from '../providers/records';

/**
 * A day. Sites store it as a time in Greenwich, so that is where it is read: elsewhere it would be the day before. In forms it is a
 * text like "2025-03-09".
 */
@Service()
export class AddonModDataFieldDateHandler extends AddonModDataFieldHandler {
    readonly name = 'AddonModDataFieldDateHandler';
    readonly type = 'date';

    private readonly time = inject(CoreTimeUtilsProvider);

    override async getComponent() {
        return (await import('../components/fields/date')).AddonModDataFieldDateComponent;
    }

    override getText(_field: AddonModDataField, content?: AddonModDataEntryContent): string {
        const day = readDay(content);

        return day ? this.time.userDate(new Date(`${day}T12:00`).getTime(), 'core.strftimedate') : '';
    }

    /** A new entry is about today. */
    override getFormValues(field: AddonModDataField, content?: AddonModDataEntryContent): AddonModDataFormValues {
        return { [getControlName(field)]: content ? readDay(content) : this.getToday() };
    }

    override getSearchFormValues(field: AddonModDataField, search: AddonModDataFormValues): AddonModDataFormValues {
        const [year, month, day] = ['y', 'm', 'd'].map((part) => toText(search[getControlName(field, part)]));

        return {
            [getControlName(field)]: year ? joinDay(year, month, day) : this.getToday(),
            [getControlName(field, 'z')]: !!search[getControlName(field, 'z')],
        };
    }

    override getFieldSearchData(field: AddonModDataField, inputData: AddonModDataFormValues): AddonModDataFormValues {
        const isUsed = getControlName(field, 'z');
        const parts = splitDay(inputData[getControlName(field)]);
        if (!inputData[isUsed] || !parts) {
            return {};
        }
        const [year, month, day] = parts;

        return {
            [isUsed]: 1,
            [getControlName(field, 'd')]: day,
            [getControlName(field, 'm')]: month,
            [getControlName(field, 'y')]: year,
        };
    }

    override getFieldEditData(field: AddonModDataField, inputData: AddonModDataFormValues): AddonModDataSubfields {
        const [year, month, day] = splitDay(inputData[getControlName(field)]) ?? ['', '', ''];

        return { day, month, year };
    }

    override overrideData(original: AddonModDataEntryContent, values: AddonModDataSubfields): AddonModDataEntryContent {
        const { year, month, day } = values;

        return {
            ...original,
            content: year ? String(Date.parse(`${joinDay(toText(year), toText(month), toText(day))}T00:00Z`) / 1000) : '',
        };
    }

    /** Sites may store the day at any hour. */
    override getTexts(content?: AddonModDataEntryContent): string[] {
        return [readDay(content)];
    }

    override hasValue({ year }: AddonModDataSubfields): boolean {
        return !!year;
    }

    private getToday(): string {
        return this.time.toDatetimeFormat().slice(0, 10);
    }
}

/** 0 is a day too: the first one that sites can store as a number. */
function readDay(content?: AddonModDataEntryContent): string {
    const seconds = parseInt(content?.content ?? '', 10);
    const date = new Date(seconds * 1000);

    return Number.isNaN(date.getTime()) ? '' : date.toISOString().slice(0, 10);
}

const joinDay = (year: string, month: string, day: string): string =>
    [year.padStart(4, '0'), month.padStart(2, '0'), day.padStart(2, '0')].join('-');

function splitDay(day: unknown): number[] | undefined {
    const parts = /^(\d{4})-(\d\d)-(\d\d)$/.exec(toText(day));

    return parts?.slice(1).map(Number);
}
