import { Service } from '@angular/core';

import {
    AddonModDataFieldHandler,
    AddonModDataFormValues,
    AddonModDataSubfields,
    getControlName,
    getOptions,
    isFilled,
} from '../classes/field-handler';
import type { AddonModDataEntryContent, AddonModDataField } from '../providers/records';

/** Stands between the options that an entry has. */
const SEPARATOR = '##';

/** One of some options. */
@Service()
export class AddonModDataFieldMenuHandler extends AddonModDataFieldHandler {
    readonly name: string = 'AddonModDataFieldMenuHandler';
    readonly type: string = 'menu';

    override async getComponent() {
        return (await import('../components/fields/menu')).AddonModDataFieldMenuComponent;
    }

    /** Nobody typed it: blanks around an option are a part of it. */
    override getFieldSearchData(field: AddonModDataField, inputData: AddonModDataFormValues): AddonModDataFormValues {
        const name = getControlName(field);

        return isFilled(inputData[name]) ? { [name]: inputData[name] } : {};
    }
}

@Service()
export class AddonModDataFieldRadiobuttonHandler extends AddonModDataFieldMenuHandler {
    override readonly name = 'AddonModDataFieldRadiobuttonHandler';
    override readonly type = 'radiobutton';
}

/** Any number of some options. */
@Service()
export class AddonModDataFieldCheckboxHandler extends AddonModDataFieldHandler {
    readonly name: string = 'AddonModDataFieldCheckboxHandler';
    readonly type: string = 'checkbox';

    override async getComponent() {
        return (await import('../components/fields/checkbox')).AddonModDataFieldCheckboxComponent;
    }

    override needsComponent(_field: AddonModDataField, { content }: AddonModDataEntryContent): boolean {
        return /##|[<&]/.test(content ?? '');
    }

    override getText(_field: AddonModDataField, content?: AddonModDataEntryContent): string {
        return (content?.content ?? '').split(SEPARATOR).join(' ');
    }

    override getFormValues(field: AddonModDataField, content?: AddonModDataEntryContent): AddonModDataFormValues {
        const options = new Set(getOptions(field));
        const chosen = (content?.content ?? '').split(SEPARATOR);

        return { [getControlName(field)]: chosen.filter((option) => options.has(option)) };
    }

    override getSearchFormValues(field: AddonModDataField, search: AddonModDataFormValues): AddonModDataFormValues {
        const [name, all] = [getControlName(field), getControlName(field, 'allreq')];

        return { [name]: search[name] ?? [], [all]: !!search[all] };
    }

    override getFieldSearchData(field: AddonModDataField, inputData: AddonModDataFormValues): AddonModDataFormValues {
        const all = getControlName(field, 'allreq');
        const chosen = super.getFieldSearchData(field, inputData);

        return { ...chosen, ...(Object.keys(chosen).length && inputData[all] ? { [all]: true } : {}) };
    }

    override getFieldEditData(field: AddonModDataField, inputData: AddonModDataFormValues): AddonModDataSubfields {
        return { '': inputData[getControlName(field)] ?? [] };
    }

    override overrideData(original: AddonModDataEntryContent, values: AddonModDataSubfields): AddonModDataEntryContent {
        const chosen = isFilled(values['']) ? (values[''] as string[]) : [];

        return { ...original, content: chosen.join(SEPARATOR) };
    }
}

@Service()
export class AddonModDataFieldMultimenuHandler extends AddonModDataFieldCheckboxHandler {
    override readonly name = 'AddonModDataFieldMultimenuHandler';
    override readonly type = 'multimenu';
}
