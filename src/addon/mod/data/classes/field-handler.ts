import type { Type } from '@angular/core';

import type { CoreAttachment } from '@core/fileuploader/providers/fileuploader';
import type { CoreDelegateHandler } from '@providers/delegate';
import type { CoreWSExternalFile } from '@providers/ws';

import type { AddonModDataEntryContent, AddonModDataField } from '../providers/records';
import type { AddonModDataFieldPluginComponent } from './field-component';

/** What a form holds, by the names of its controls. */
export type AddonModDataFormValues = Record<string, unknown>;

/** What is sent, or waits to be sent, of one field: by the part of the field, "" for its main value. */
export type AddonModDataSubfields = Record<string, unknown>;

/** The name of a field's control in forms, and of what is looked for in it. */
export const getControlName = ({ id }: Pick<AddonModDataField, 'id'>, suffix = ''): string => `f_${id}${suffix && `_${suffix}`}`;

/** Whether somebody filled this in. 0 is a value. */
export const isFilled = (value: unknown): boolean =>
    value !== undefined && value !== null && value !== '' && !(Array.isArray(value) && !value.length);

/** The lines of a parameter, which are the options of a field. */
export const getOptions = ({ param1 }: Pick<AddonModDataField, 'param1'>): string[] =>
    (param1 ?? '').split(/\r?\n/).filter(Boolean);

/** All that depends on the type of a field. This is how one behaves that holds one text. */
export abstract class AddonModDataFieldHandler implements CoreDelegateHandler {
    abstract readonly name: string;
    abstract readonly type: string;
    /** Whether people attach files to it. */
    readonly hasFiles: boolean = false;

    /** What shows it in forms, and in entries if its text is not all. */
    getComponent?(): Promise<Type<AddonModDataFieldPluginComponent>>;

    isEnabled(): boolean {
        return true;
    }

    /** Whether an entry shows more of it than a text. */
    needsComponent(_field: AddonModDataField, _content: AddonModDataEntryContent): boolean {
        return false;
    }

    getText(_field: AddonModDataField, content?: AddonModDataEntryContent): string {
        return content?.content ?? '';
    }

    /** A text with its paragraphs, as HTML, for those that have them. */
    getParagraphs?(content: AddonModDataEntryContent): string;

    /** What stands for it in an attribute, such as an address. */
    getAttribute(field: AddonModDataField, content?: AddonModDataEntryContent): string {
        return this.getText(field, content);
    }

    /** The file that people attached, of those that the site made of it. */
    getFile(content?: AddonModDataEntryContent): CoreWSExternalFile | undefined {
        return content?.files?.[0];
    }

    /** What the controls of an edit form hold at first. */
    getFormValues(field: AddonModDataField, content?: AddonModDataEntryContent): AddonModDataFormValues {
        return { [getControlName(field)]: content?.content ?? '' };
    }

    /** The same for a form that searches. */
    getSearchFormValues(field: AddonModDataField, search: AddonModDataFormValues): AddonModDataFormValues {
        const name = getControlName(field);

        return { [name]: search[name] ?? '' };
    }

    /** What such a form looks for in the field. */
    getFieldSearchData(field: AddonModDataField, inputData: AddonModDataFormValues): AddonModDataFormValues {
        const name = getControlName(field);
        const value = inputData[name];
        const wanted = typeof value === 'string' ? value.trim() : value;

        return isFilled(wanted) ? { [name]: wanted } : {};
    }

    /** What is sent of an edit form. Files are added by whoever stores them. */
    getFieldEditData(
        field: AddonModDataField,
        inputData: AddonModDataFormValues,
        _original?: AddonModDataEntryContent,
    ): AddonModDataSubfields {
        return { '': inputData[getControlName(field)] ?? '' };
    }

    /** Key of the text that says what is wrong with it. */
    getFieldsNotifications(field: AddonModDataField, values: AddonModDataSubfields): string | undefined {
        return isRequired(field) && !this.hasValue(values) ? 'addon.mod_data.errormustsupplyvalue' : undefined;
    }

    /** What the field has once its values have arrived. */
    overrideData(
        original: AddonModDataEntryContent,
        values: AddonModDataSubfields,
        _files: CoreAttachment[],
    ): AddonModDataEntryContent {
        return { ...original, content: toText(values['']) };
    }

    /** What an entry says in the field, besides files, in the same words before a site has stored it and after. */
    getTexts(content?: AddonModDataEntryContent): string[] {
        return [content?.content ?? ''];
    }

    /** Whether anything is filled in. */
    hasValue(values: AddonModDataSubfields): boolean {
        return isFilled(values['']);
    }
}

export const isRequired = ({ required }: AddonModDataField): boolean => !!Number(required);

/** Sites write 52.50 for 52.5. */
export const toNumberText = (text?: string | null): string =>
    text?.trim() && Number.isFinite(Number(text)) ? String(Number(text)) : (text ?? '');

export const toText = (value: unknown): string => (value === undefined || value === null ? '' : String(value));
