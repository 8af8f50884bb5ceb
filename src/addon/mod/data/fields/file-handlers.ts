import { Service } from '@angular/core';

import type { CoreAttachment, CoreFileUploaderOfflineFiles } from '@core/fileuploader/providers/fileuploader';
import type { CoreWSExternalFile } from '@providers/ws';

import {
    AddonModDataFieldHandler,
    AddonModDataFormValues,
    AddonModDataSubfields,
    getControlName,
    toText,
} from '../classes/field-handler';
import type { AddonModDataEntryContent, AddonModDataField } from '../providers/records';

/** A file. Forms hold it beside their controls. */
@Service()
export class AddonModDataFieldFileHandler extends AddonModDataFieldHandler {
    readonly name: string = 'AddonModDataFieldFileHandler';
    readonly type: string = 'file';
    override readonly hasFiles = true;

    override async getComponent() {
        return (await import('../components/fields/file')).AddonModDataFieldFileComponent;
    }

    override needsComponent(_field: AddonModDataField, { files }: AddonModDataEntryContent): boolean {
        return !!files?.length;
    }

    override getText(): string {
        return '';
    }

    override getAttribute(_field: AddonModDataField, content?: AddonModDataEntryContent): string {
        return getFileAddress(this.getFile(content));
    }

    override getFormValues(_field: AddonModDataField, _content?: AddonModDataEntryContent): AddonModDataFormValues {
        return {};
    }

    override getFieldEditData(_field: AddonModDataField, _inputData: AddonModDataFormValues): AddonModDataSubfields {
        return {};
    }

    override overrideData(
        original: AddonModDataEntryContent,
        _values: AddonModDataSubfields,
        files: CoreAttachment[],
    ): AddonModDataEntryContent {
        const [file] = files as CoreWSExternalFile[];

        return {
            ...original,
            content: file?.filename ?? (file as { name?: string } | undefined)?.name ?? '',
            files: file ? [file] : [],
        };
    }

    override getTexts(_content?: AddonModDataEntryContent): string[] {
        return [];
    }

    override hasValue({ file }: AddonModDataSubfields): boolean {
        const { online = [], offline = 0 } = (file ?? {}) as Partial<CoreFileUploaderOfflineFiles>;

        return online.length + offline > 0;
    }
}

/** A picture with a text for those who cannot see it. Sites add a small copy for lists. */
@Service()
export class AddonModDataFieldPictureHandler extends AddonModDataFieldFileHandler {
    override readonly name = 'AddonModDataFieldPictureHandler';
    override readonly type = 'picture';

    override getFile(content?: AddonModDataEntryContent, isSmall = false): CoreWSExternalFile | undefined {
        const find = (name: string) => content?.files?.find((file) => getFileName(file) === name);
        const name = content?.content ?? '';

        return (isSmall ? find(`thumb_${name}`) : undefined) ?? find(name);
    }

    override getFormValues(field: AddonModDataField, content?: AddonModDataEntryContent): AddonModDataFormValues {
        return { [getControlName(field, 'alttext')]: content?.content1 ?? '' };
    }

    override getFieldEditData(field: AddonModDataField, inputData: AddonModDataFormValues): AddonModDataSubfields {
        return { alttext: toText(inputData[getControlName(field, 'alttext')]) };
    }

    override overrideData(
        original: AddonModDataEntryContent,
        values: AddonModDataSubfields,
        files: CoreAttachment[],
    ): AddonModDataEntryContent {
        return { ...super.overrideData(original, values, files), content1: toText(values['alttext']) };
    }

    override getTexts(content?: AddonModDataEntryContent): string[] {
        return [content?.content1 ?? ''];
    }
}

/** Files that wait on the device have another name for their name. */
const getFileName = (file: CoreWSExternalFile): string | undefined => file.filename ?? (file as { name?: string }).name;

export function getFileAddress(file?: CoreWSExternalFile | { toURL(): string }): string {
    return file ? ('toURL' in file ? file.toURL() : (file.fileurl ?? '')) : '';
}
