import { CoreError } from '@classes/error';

import { CoreH5PDependencyTree } from './dependencies';
import { CoreH5PLibraryData, libraryFromString, libraryToString } from './libraries';
import { escapeText, filterMarkup } from './markup-filter';
import { copyrightSemantics, CoreH5PSemanticsField, CoreH5PSemanticsOption, metadataSemantics } from './semantics';

type Params = Record<string, unknown>;
type Field = CoreH5PSemanticsField;

/** A content inside another one, or the whole. */
export interface CoreH5PLibraryValue {
    library: string;
    params: unknown;
    subContentId?: string;
    metadata?: unknown;
}

const COLOUR = String.raw`(?:#[a-f0-9]{6}|rgba?\([0-9, ]+\)) *;?$`;
const STYLES = {
    size: /^font-size: *[0-9.]+(?:em|px|%) *;?$/i,
    family: /^font-family:[-a-z0-9," ]+;?$/i,
    color: new RegExp(`^color: *${COLOUR}`, 'i'),
    background: new RegExp(`^background-color: *${COLOUR}`, 'i'),
    spacing: /^letter-spacing: *[0-9.]+(?:em|px|%) *;?$/i,
    height: /^line-height: *[0-9.]+(?:em|px|%|) *;?$/i,
};
const TEXT_ALIGN = /^text-align: *(?:center|left|right);?$/i;

/** What an allowed element brings along. */
const RELATED: Record<string, string[]> = {
    table: ['tr', 'td', 'th', 'colgroup', 'thead', 'tbody', 'tfoot'],
    b: ['strong'],
    i: ['em'],
    ul: ['li'],
    ol: ['li'],
    del: ['s'],
    strike: ['s'],
};

const SUB_CONTENT_ID = /^\{?[a-f0-9]{8}-[a-f0-9]{4}-[a-f0-9]{4}-[a-f0-9]{4}-[a-f0-9]{12}\}?$/;
/** An address that was relative to the folder of another content. */
const OTHER_CONTENT = /^(?:\.\.\/){1,2}(?:.*content\/)?(?:\d+|editor)\/(.+)$/;

const isRecord = (value: unknown): value is Params => !!value && typeof value === 'object';

function keep(value: Params, names: readonly string[]): void {
    Object.keys(value)
        .filter((name) => !names.includes(name))
        .forEach((name) => delete value[name]);
}

/**
 * Brings the parameters of a content into the form that its libraries describe, as the site does before it plays them, and finds all
 * libraries that it needs. Values are changed in place; what is left undefined does not belong there.
 */
export class CoreH5PContentValidator<Library extends CoreH5PLibraryData> {
    constructor(private readonly tree: CoreH5PDependencyTree<Library>) {}

    /** Nothing if the value names no library. Fails when the library is not there. */
    validateLibrary(value: CoreH5PLibraryValue, extraAttributes: readonly string[] = []): CoreH5PLibraryValue | undefined {
        if (!value.library) {
            return undefined;
        }
        const identifier = libraryFromString(value.library);
        if (!identifier) {
            throw new CoreError(`Not a library: ${value.library}`);
        }
        const library = this.tree.getLibrary(identifier);
        value.library = libraryToString(library);
        value.params = this.validateGroup(value.params, { type: 'group', fields: library.semantics || undefined }, false);
        if (isRecord(value.metadata)) {
            value.metadata = this.validateMetadata(value.metadata);
        }
        keep(value as unknown as Params, ['library', 'params', 'subContentId', 'metadata', ...extraAttributes]);
        if (value.subContentId !== undefined && !SUB_CONTENT_ID.test(value.subContentId)) {
            delete value.subContentId;
        }
        this.tree.add(library);

        return value;
    }

    /** A checked copy. */
    validateMetadata(metadata: object = {}): Params {
        const copy: Params = { ...structuredClone(metadata) };
        copy['license'] ||= 'U';

        return this.validateGroup(copy, { type: 'group', fields: metadataSemantics }, false) as Params;
    }

    /** `null` and nothing stand for a value that has to go. */
    validate(value: unknown, field: Field): unknown {
        switch (field.type) {
            case 'text':
                return this.validateText(value, field);
            case 'number':
                return this.validateNumber(value, field);
            case 'boolean':
                return value === true;
            case 'list':
                return this.validateList(value, field);
            case 'group':
                return this.validateGroup(value, field);
            case 'file':
                return this.validateFile(value, field);
            case 'image':
                return this.validateFile(value, field, ['width', 'height', 'originalImage']);
            case 'video':
                return this.validateSources(value, field, ['width', 'height', 'codecs', 'quality', 'bitrate']);
            case 'audio':
                return this.validateSources(value, field, []);
            case 'select':
                return this.validateSelect(value, field);
            case 'library':
                return this.validatePart(value as CoreH5PLibraryValue, field.extraAttributes);
            default:
                throw new CoreError(`Unknown type of field: ${field.type}`);
        }
    }

    /** A part whose library the site does not have either is left out. */
    private validatePart(value: CoreH5PLibraryValue, extraAttributes?: readonly string[]): unknown {
        const identifier = libraryFromString(value.library ?? '');

        return identifier && !this.tree.findLibrary(identifier) ? null : this.validateLibrary(value, extraAttributes);
    }

    private validateText(value: unknown, { tags, font, maxLength = Infinity }: Field): string {
        const text = typeof value === 'string' ? value : '';
        if (!tags) {
            return escapeText(text.slice(0, maxLength));
        }
        const allowed = ['div', 'span', 'p', 'br', ...tags, ...tags.flatMap((tag) => RELATED[tag] ?? [])];
        const names = Object.keys(STYLES) as (keyof typeof STYLES)[];
        const styles = [...names.filter((name) => font?.[name]).map((name) => STYLES[name]), TEXT_ALIGN];
        const filtered = filterMarkup(text, allowed, styles);

        // Not in the middle of a tag or an entity.
        return filtered.length > maxLength ? filtered.slice(0, maxLength).replace(/<[^>]*$|&[^;\s]*$/, '') : filtered;
    }

    private validateNumber(value: unknown, { min, max, step, decimals }: Field): number | string {
        let number = Number(value) || 0;
        number = Math.max(number, min ?? -Infinity);
        number = Math.min(number, max ?? Infinity);
        if (step) {
            const remainder = (number - (min ?? 0)) % step;
            const isWhole = Math.min(Math.abs(remainder), Math.abs(step) - Math.abs(remainder)) < Math.abs(step) * 1e-9;
            number -= isWhole ? 0 : remainder;
        }

        return decimals === undefined ? number : number.toFixed(decimals);
    }

    private validateSelect(value: unknown, { options = [], optional, multiple }: Field): unknown {
        const valueOf = (option: CoreH5PSemanticsOption) => (typeof option === 'string' ? option : option.value);
        const isGroup = (option: CoreH5PSemanticsOption) => typeof option === 'object' && option.type === 'optgroup';
        const offered = new Set(
            options
                .flatMap((option) =>
                    isGroup(option) ? ((option as { options?: CoreH5PSemanticsOption[] }).options ?? []) : option,
                )
                .map(valueOf)
                .filter(Boolean)
                .map(String),
        );
        const isOffered = (chosen: unknown) => !options.length || !!optional || offered.has(String(chosen));
        if (multiple) {
            return isRecord(value) ? Object.values(value).filter(isOffered).map(escapeText) : [];
        }
        const chosen: unknown = Array.isArray(value) ? value[0] : value;

        return escapeText(isOffered(chosen) ? chosen : valueOf(options[0]));
    }

    private validateList(value: unknown, { field, max = Infinity }: Field): unknown[] | null {
        if (!field || !isRecord(value)) {
            throw new CoreError('A list is not valid.');
        }
        const entries = Object.entries(value)
            .slice(0, max)
            .filter(([key]) => !Number.isNaN(parseInt(key, 10)))
            .map(([, entry]) => this.validate(entry, field))
            .filter((entry) => entry !== null && entry !== undefined);

        return entries.length ? entries : null;
    }

    /** A group of a single field is written as the value of that field, unless `canBeFlat` is false. */
    private validateGroup(value: unknown, { fields, optional, isSubContent }: Field, canBeFlat = true): unknown {
        if (!fields) {
            throw new CoreError('The library does not describe its parameters.');
        }
        if (fields.length === 1 && canBeFlat && isSubContent !== true) {
            return this.validate(value, fields[0]);
        }
        if (!isRecord(value)) {
            return value;
        }
        for (const [name, part] of Object.entries(value)) {
            const field = fields.find((one) => one.name === name);
            if (!field && isSubContent === true && name === 'subContentId') {
                continue;
            }
            const valid = field && this.validate(part, optional ? { ...field, optional } : field);
            if (valid === null || valid === undefined) {
                delete value[name];
            } else {
                value[name] = valid;
            }
        }

        return value;
    }

    private validateSources(value: unknown, field: Field, names: string[]): unknown {
        if (isRecord(value)) {
            Object.values(value).forEach((source) => this.validateFile(source, field, names));
        }

        return value;
    }

    private validateFile(value: unknown, { extraAttributes = [] }: Field, names: string[] = []): Params {
        if (!isRecord(value) || typeof value['path'] !== 'string') {
            throw new CoreError('A file has no path.');
        }
        const path = value['path'].replace(OTHER_CONTENT, '$1').replace(/#tmp$/, '');
        keep(value, ['path', 'mime', 'copyright', ...names, ...extraAttributes]);
        value['path'] = escapeText(path);
        for (const name of ['mime', 'codecs'].filter((one) => value[one])) {
            value[name] = escapeText(value[name]);
        }
        for (const name of ['width', 'height', 'bitrate'].filter((one) => one in value)) {
            value[name] = parseInt(String(value[name]), 10);
        }
        const quality = value['quality'];
        if (isRecord(quality) && 'level' in quality && 'label' in quality) {
            value['quality'] = { level: parseInt(String(quality['level'])), label: escapeText(quality['label']) };
        } else {
            delete value['quality'];
        }
        if (value['copyright'] !== undefined) {
            value['copyright'] = this.validateGroup(value['copyright'], copyrightSemantics);
        }

        return value;
    }
}
