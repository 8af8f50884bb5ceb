import { inject, Service, Type } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { FormGroup } from '@angular/forms';

import type { CoreAttachment } from '@core/fileuploader/providers/fileuploader';
import { CoreTagProvider } from '@core/tag/providers/tag';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { AddonModDataEntryTemplate, AddonModDataTemplateHtml, AddonModDataTemplatePart } from '../classes/entry-template';
import type { AddonModDataFieldMode } from '../classes/field-component';
import { AddonModDataActionComponent } from '../components/action/action';
import { AddonModDataAuthorNameComponent } from '../components/author-name/author-name';
import { AddonModDataFieldsDelegate } from './fields-delegate';
import type {
    AddonModDataAccessInfo,
    AddonModDataDatabase,
    AddonModDataEntry,
    AddonModDataField,
    AddonModDataTemplateKind,
} from './records';

type Parts<Entry> = Record<string, AddonModDataTemplatePart<Entry>>;

/** What the entries of a page have in common. */
export interface AddonModDataEntryContext {
    database: AddonModDataDatabase;
    fields: AddonModDataField[];
    access: AddonModDataAccessInfo;
    courseId: number;
    open?: (entry: AddonModDataEntry) => void;
}

/** What the fields of a form share. */
export interface AddonModDataFormContext {
    database: AddonModDataDatabase;
    fields: AddonModDataField[];
    form: FormGroup;
    /** The entry that is edited; 0 for a new one. */
    entryId: number;
    /** By the id of the field. */
    getFiles(fieldId: number): CoreAttachment[];
    getError(fieldId: number): string | undefined;
}

export const getMarker = (field: AddonModDataField): string => `[[${field.name}]]`;

/** Turns what teachers designed, or the default look, into templates that the app can fill. */
@Service()
export class AddonModDataTemplates {
    private readonly fields = inject(AddonModDataFieldsDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly tags = inject(CoreTagProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);

    /** For the list of entries, or a single one. */
    async forEntries(
        mode: 'list' | 'show',
        context: AddonModDataEntryContext,
    ): Promise<AddonModDataEntryTemplate<AddonModDataEntry>> {
        const { database, fields } = context;
        const components = await this.fields.getComponents(fields);
        const parts: Parts<AddonModDataEntry> = Object.fromEntries(
            fields.map((field) => [getMarker(field), this.createFieldPart(mode, field, context, components.get(field.type))]),
        );
        const kind = mode === 'list' ? 'listtemplate' : 'singletemplate';
        const create = (html: AddonModDataTemplateHtml) =>
            new AddonModDataEntryTemplate(html, { ...this.createActionParts(mode, context), ...parts });
        const around = (part: 'header' | 'footer') => (mode === 'list' ? (database[`listtemplate${part}`] ?? '') : '');

        return this.choose(create, [around('header'), database[kind] ?? '', around('footer')], kind, fields);
    }

    /** For the form in which an entry is written. */
    async forEdit(context: AddonModDataFormContext): Promise<AddonModDataEntryTemplate<object>> {
        const note = this.createNote('addon.mod_data.edittagsnotsupported');

        return this.forForm('edit', 'addtemplate', context, { '##tags##': note });
    }

    /** For the form in which people look for entries. */
    async forSearch(context: AddonModDataFormContext): Promise<AddonModDataEntryTemplate<object>> {
        const createName = (name: string, label: string): AddonModDataTemplatePart<object> => ({
            component: AddonModDataAuthorNameComponent,
            inputs: () => ({ control: context.form.get(name), label }),
        });

        return this.forForm('search', 'asearchtemplate', context, {
            '##tags##': this.createNote('addon.mod_data.searchbytagsnotsupported'),
            '##firstname##': createName('firstname', 'addon.mod_data.authorfirstname'),
            '##lastname##': createName('lastname', 'addon.mod_data.authorlastname'),
        });
    }

    private async forForm(
        mode: 'edit' | 'search',
        kind: AddonModDataTemplateKind,
        { database, fields, form, entryId, getFiles, getError }: AddonModDataFormContext,
        others: Parts<object>,
    ): Promise<AddonModDataEntryTemplate<object>> {
        const components = await this.fields.getComponents(fields);
        const parts: Parts<object> = { ...others };
        for (const field of fields) {
            const component = components.get(field.type);
            parts[getMarker(field)] ??= {
                component,
                inputs: () =>
                    component
                        ? { mode, field, database, form, entryId, files: getFiles(field.id), error: getError(field.id) }
                        : undefined,
            };
            parts[`[[${field.name}#id]]`] ??= { text: () => `field_${field.id}` };
        }

        return this.choose((html) => new AddonModDataEntryTemplate(html, parts), ['', database[kind] ?? '', ''], kind, fields);
    }

    /** A template that swallows its own entries is as good as none. */
    private choose<Entry>(
        create: (html: AddonModDataTemplateHtml) => AddonModDataEntryTemplate<Entry>,
        [header, entry, footer]: AddonModDataTemplateHtml,
        kind: AddonModDataTemplateKind,
        fields: AddonModDataField[],
    ): AddonModDataEntryTemplate<Entry> {
        const defaultEntry = this.getDefaultTemplate(kind, fields);
        const template = create([header, entry.trim() ? entry : defaultEntry, footer]);

        return template.createPage() ? template : create(['', defaultEntry, '']);
    }

    private getDefaultTemplate(kind: AddonModDataTemplateKind, fields: AddonModDataField[]): string {
        const escape = (text: string) => this.textUtils.escapeHTML(text);
        const isForm = kind === 'addtemplate' || kind === 'asearchtemplate';
        const createRow = (name: string, value: string, id = '') => {
            const heading = `<bdi>${escape(name)}</bdi>`;

            return `<tr><th>${isForm ? `<label for="${id}">${heading}</label>` : heading}</th><td>${value}</td></tr>`;
        };
        const rows = fields.map((field) => createRow(field.name, escape(getMarker(field)), escape(`[[${field.name}#id]]`)));
        const buttons = `${kind === 'listtemplate' ? '##more## ' : ''}##edit## ##delete## ##approve## ##disapprove##`;
        if (kind === 'asearchtemplate') {
            rows.push(
                createRow(this.translate.instant('addon.mod_data.authorfirstname'), '##firstname##'),
                createRow(this.translate.instant('addon.mod_data.authorlastname'), '##lastname##'),
            );
        }

        return (
            `<div class="addon-mod-data-default${isForm ? ' addon-mod-data-default-form' : ''}"><table><tbody>${rows.join('')}</tbody></table>` +
            (isForm
                ? ''
                : `<div class="addon-mod-data-foot"><span>##user## ##timeadded## ##approvalstatus##</span><span>${buttons}</span></div>`) +
            '</div>'
        );
    }

    private createFieldPart(
        mode: AddonModDataFieldMode,
        field: AddonModDataField,
        { database, open }: AddonModDataEntryContext,
        component?: Type<unknown>,
    ): AddonModDataTemplatePart<AddonModDataEntry> {
        const handler = this.fields.getFieldHandler(field);

        return {
            text: ({ contents }) => handler.getText(field, contents[field.id]),
            attribute: ({ contents }) => handler.getAttribute(field, contents[field.id]),
            component,
            inputs: (entry) => {
                const value = entry.contents[field.id];

                return value && handler.needsComponent(field, value)
                    ? { mode, field, database, value, entryId: entry.id, open: () => open?.(entry) }
                    : undefined;
            },
        };
    }

    private createActionParts(
        mode: 'list' | 'show',
        { database, access, courseId, open }: AddonModDataEntryContext,
    ): Parts<AddonModDataEntry> {
        const create = (
            action: string,
            isEnabled: (entry: AddonModDataEntry) => unknown = () => true,
            text = (_entry: AddonModDataEntry) => '',
        ): AddonModDataTemplatePart<AddonModDataEntry> => ({
            text,
            component: AddonModDataActionComponent,
            inputs: (entry) => (isEnabled(entry) ? { action, entry, database, courseId, open: () => open?.(entry) } : undefined),
        });
        // The site approves by itself what people add who may approve.
        const canApprove = ({ id, deleted }: AddonModDataEntry) => database.approval && access.canapprove && !deleted && id > 0;
        const sayTime = (time: number) => this.time.userDate(time * 1000, 'core.strftimedatetimeshort');
        const hasTags = this.tags.areTagsAvailableInSite();
        const siteUrl = this.sites.getCurrentSite()?.getURL() ?? '';

        return {
            '##more##': create('more', () => mode === 'list'),
            '##moreurl##': { text: ({ id }) => `${siteUrl}/mod/data/view.php?d=${database.id}&rid=${id}` },
            '##user##': create('user', undefined, ({ fullname = '' }) => fullname),
            '##userpicture##': create('userpicture'),
            '##timeadded##': { text: ({ timecreated }) => sayTime(timecreated) },
            '##timemodified##': { text: ({ timemodified }) => sayTime(timemodified) },
            '##tags##': create('tags', ({ tags }) => hasTags && tags?.length),
            '##edit##': create('edit', ({ canmanageentry, deleted }) => canmanageentry && !deleted),
            '##delete##': create('delete', ({ canmanageentry }) => canmanageentry),
            '##approve##': create('approve', (entry) => canApprove(entry) && !entry.approved),
            '##disapprove##': create('disapprove', (entry) => canApprove(entry) && entry.approved),
            '##approvalstatus##': {
                text: ({ approved }) =>
                    database.approval
                        ? this.translate.instant(approved ? 'addon.mod_data.approved' : 'addon.mod_data.notapproved')
                        : '',
            },
            '##comments##': create('comments', ({ id }) => database.comments && id > 0),
            '##delcheck##': {},
            '##export##': {},
        };
    }

    private createNote(key: string): AddonModDataTemplatePart<object> {
        return { text: () => (this.tags.areTagsAvailableInSite() ? this.translate.instant(key) : '') };
    }
}
