import { inject, Service } from '@angular/core';

import type { CoreAttachment } from '@core/fileuploader/providers/fileuploader';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';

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

/** One line of text. */
@Service()
export class AddonModDataFieldTextHandler extends AddonModDataFieldHandler {
    readonly name: string = 'AddonModDataFieldTextHandler';
    readonly type: string = 'text';

    override async getComponent() {
        return (await import('../components/fields/text')).AddonModDataFieldTextComponent;
    }
}

@Service()
export class AddonModDataFieldNumberHandler extends AddonModDataFieldTextHandler {
    override readonly name = 'AddonModDataFieldNumberHandler';
    override readonly type = 'number';

    private readonly utils = inject(CoreUtilsProvider);

    override getFormValues(field: AddonModDataField, content?: AddonModDataEntryContent): AddonModDataFormValues {
        const number = parseFloat(content?.content ?? '');

        return { [getControlName(field)]: Number.isNaN(number) ? '' : this.utils.formatFloat(number) };
    }

    override getSearchFormValues(field: AddonModDataField, search: AddonModDataFormValues): AddonModDataFormValues {
        return this.getFormValues(field, { fieldid: field.id, content: toText(search[getControlName(field)]) });
    }

    override getFieldSearchData(field: AddonModDataField, inputData: AddonModDataFormValues): AddonModDataFormValues {
        const number = this.read(field, inputData);

        return isFilled(number) ? { [getControlName(field)]: number } : {};
    }

    override getFieldEditData(field: AddonModDataField, inputData: AddonModDataFormValues): AddonModDataSubfields {
        return { '': this.read(field, inputData) };
    }

    override getFieldsNotifications(field: AddonModDataField, values: AddonModDataSubfields): string | undefined {
        return isFilled(values['']) && !Number.isFinite(Number(values['']))
            ? 'core.numberneeded'
            : super.getFieldsNotifications(field, values);
    }

    override getTexts(content?: AddonModDataEntryContent): string[] {
        return [toNumberText(content?.content)];
    }

    /** What is no number stays as it was typed, to be mended. */
    private read(field: AddonModDataField, inputData: AddonModDataFormValues): number | string {
        const typed = toText(inputData[getControlName(field)]);
        const number = this.utils.unformatFloat(typed, true);

        return number === false ? typed : number;
    }
}

/** The address that somebody typed, most often without its beginning; nothing for any other text. */
export function readAddress(text?: string | null): string | undefined {
    const typed = (text ?? '').trim();
    const hasHost = /^[^\s/?#:@]+\.[^\s/?#:@.\d]{2,}(:\d+)?([/?#]\S*)?$/.test(typed);
    const address = hasHost ? `https://${typed}` : typed;

    return /^https?:\/\//i.test(address) && CoreHtmlCleaner.isSafeLink(address) ? address : undefined;
}

/** The address of a page. What people typed may be no address, or a harmful one: then it is a text. */
@Service()
export class AddonModDataFieldUrlHandler extends AddonModDataFieldTextHandler {
    override readonly name = 'AddonModDataFieldUrlHandler';
    override readonly type = 'url';

    override needsComponent({ param1 }: AddonModDataField, { content }: AddonModDataEntryContent): boolean {
        return parseInt(param1 ?? '', 10) === 1 && !!readAddress(content);
    }

    override getAttribute(_field: AddonModDataField, content?: AddonModDataEntryContent): string {
        return readAddress(content?.content) ?? content?.content ?? '';
    }

    override getFieldEditData(field: AddonModDataField, inputData: AddonModDataFormValues): AddonModDataSubfields {
        return { '0': toText(inputData[getControlName(field)]).trim() };
    }

    override overrideData(original: AddonModDataEntryContent, values: AddonModDataSubfields): AddonModDataEntryContent {
        return { ...original, content: toText(values['0']) };
    }

    /** Sites put a beginning before an address that has none. */
    override getTexts(content?: AddonModDataEntryContent): string[] {
        return [toText(content?.content).replace(/^https?:\/\//i, '')];
    }

    override hasValue(values: AddonModDataSubfields): boolean {
        return isFilled(values['0']);
    }
}

/** The others are kinds of plain text, whose source people edit. */
export const HTML_FORMAT = 1;

const readFormat = (value: unknown): number => (isFilled(value) ? Number(value) : HTML_FORMAT);

/** A long text with its pictures. They stay as they are: the app adds none. */
@Service()
export class AddonModDataFieldTextareaHandler extends AddonModDataFieldHandler {
    readonly name = 'AddonModDataFieldTextareaHandler';
    readonly type = 'textarea';

    private readonly text = inject(CoreTextUtilsProvider);

    override async getComponent() {
        return (await import('../components/fields/textarea')).AddonModDataFieldTextareaComponent;
    }

    override needsComponent(_field: AddonModDataField, { content }: AddonModDataEntryContent): boolean {
        return !!content;
    }

    override getText(_field: AddonModDataField, content?: AddonModDataEntryContent): string {
        return this.text.toLine(content?.content ?? '');
    }

    override getParagraphs({ content, content1 }: AddonModDataEntryContent): string {
        return readFormat(content1) === HTML_FORMAT ? (content ?? '') : this.text.escapeHTML(content);
    }

    override getFormValues(field: AddonModDataField, content?: AddonModDataEntryContent): AddonModDataFormValues {
        const text = content?.content ?? '';
        const format = readFormat(content?.content1);

        return {
            [getControlName(field)]: format === HTML_FORMAT ? this.text.replacePluginfileUrls(text, content?.files) : text,
            [getControlName(field, 'format')]: format,
        };
    }

    override getFieldEditData(
        field: AddonModDataField,
        inputData: AddonModDataFormValues,
        original?: AddonModDataEntryContent,
    ): AddonModDataSubfields {
        const files = original?.files ?? [];
        const format = readFormat(inputData[getControlName(field, 'format')]);
        const written = toText(inputData[getControlName(field)]);
        const text = this.text.restorePluginfileUrls(written, files);
        const isHtml = format === HTML_FORMAT;
        const html = isHtml ? this.text.formatChangedLines(text, original?.content ?? '') : text;

        return {
            '': (isHtml ? this.text.htmlIsBlank(html) : !html.trim()) ? '' : html,
            content1: format,
            itemid: { online: files.map(({ filename, filepath, fileurl }) => ({ filename, filepath, fileurl })), offline: 0 },
        };
    }

    override overrideData(
        original: AddonModDataEntryContent,
        values: AddonModDataSubfields,
        files: CoreAttachment[],
    ): AddonModDataEntryContent {
        return { ...super.overrideData(original, values, files), content1: toText(values['content1'] ?? original.content1) };
    }

    override hasValue(values: AddonModDataSubfields): boolean {
        return !this.text.htmlIsBlank(toText(values['']));
    }
}
