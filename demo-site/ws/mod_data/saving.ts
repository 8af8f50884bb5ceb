// Takes what an app sends of an entry, as strictly as sites do.
import type { Call } from '../../call.ts';
import { SiteError } from '../../errors.ts';
import type { Module } from '../../state.ts';
import { areaOf, type Entry, type Field, fieldId, fieldsOf } from './records.ts';

/**
 * One row of a submission. A field made of several parts comes as several rows with the same
 * fieldid and different subfields, which group() puts together again.
 */
export interface SentValue {
    fieldid: number;
    subfield?: string;
    /** JSON, or an empty text. */
    value: string;
}

interface Notification {
    fieldname: string;
    notification: string;
}

/**
 * The decoded parts of one field by subfield. Fields with a single value have it under the empty
 * name, which is also where a row without a subfield goes.
 */
type Values = Map<string, unknown>;

/**
 * An empty text is let through before parsing because JSON.parse('') throws, and an emptied input
 * is a normal thing to send.
 */
function decode(value: string): unknown {
    try {
        return value === '' ? '' : (JSON.parse(value) as unknown);
    } catch {
        throw new SiteError('invalidparameter', 'Invalid parameter value detected', {
            exception: 'invalid_parameter_exception',
            debuginfo: `data => ${value} is no JSON`,
        });
    }
}

/** The values of each field that was sent, by the field's place. */
function group(module: Module, sent: SentValue[]): Map<number, Values> {
    const groups = new Map<number, Values>();
    for (const { fieldid, subfield = '', value } of sent) {
        // The id is worked out anew for each position, so what counts from here on is the field's
        // place, the same number that keys entry.contents.
        const place = fieldsOf(module).findIndex((_field, index) => fieldId(module, index) === fieldid);
        if (place < 0) {
            throw new SiteError('fieldnotfound', 'This field does not exist in this database.');
        }
        // Rows of one field share a map, and a subfield that is sent twice keeps its last value.
        groups.set(place, (groups.get(place) ?? new Map<string, unknown>()).set(subfield, decode(value)));
    }

    return groups;
}

/**
 * Only undefined and null become empty. The number 0 becomes '0' and so counts as filled in, where
 * a plain truth test would take it for blank.
 */
const textOf = (value: unknown): string => (value === undefined || value === null ? '' : String(value));

/**
 * Whether a field holds nothing, by the rules of its type. It also takes undefined, for a field
 * that was not sent at all, so each case has to cope with missing values.
 */
const isBlank = (call: Call, { type }: Field, values: Values | undefined): boolean => {
    switch (type) {
        case 'checkbox':
        case 'multimenu':
            return !(values?.get('') as unknown[] | undefined)?.length;
        case 'file':
        case 'picture':
            return !call.draftFiles(Number(values?.get('file') ?? 0)).length;
        case 'latlong':
            // Blank only if both halves are. A single coordinate passes as filled in, so that
            // findFault() gets to complain about the missing one.
            return !textOf(values?.get('0')) && !textOf(values?.get('1'));
        case 'url':
            return !textOf(values?.get('0')).trim();
        case 'date':
            // The year alone decides; a month and a day without one make no date.
            return !values?.get('year');
        case 'textarea':
            // Markup and hard spaces are no text: '<p>&nbsp;</p>' is left with nothing and is
            // blank.
            return !textOf(values?.get(''))
                .replace(/<[^>]*>|&nbsp;/g, '')
                .trim();
        default:
            return textOf(values?.get('')) === '';
    }
};

/** Gives what is wrong with a value that is there. */
function findFault({ type, param1 = '' }: Field, values: Values): string | undefined {
    // Options stand one to a line, with either kind of line end. A \r that stayed behind would
    // keep every option but the last from matching.
    const options = param1.split(/\r?\n/);
    // Undefined for types that only use named subfields, such as latlong and url. textOf() turns
    // that into an empty text, so the checks of main pass over them.
    const main = values.get('');
    // True if exactly one of the two is there. They are compared as texts, so a latitude of 0
    // counts as given.
    if (type === 'latlong' && !!textOf(values.get('0')) !== !!textOf(values.get('1'))) {
        return 'Both latitude and longitude are required.';
    }
    if (type === 'number' && textOf(main) && Number.isNaN(Number(main))) {
        return 'This is not a number.';
    }
    if ((type === 'menu' || type === 'radiobutton') && textOf(main) && !options.includes(textOf(main))) {
        return 'This is not one of the options.';
    }
    if ((type === 'checkbox' || type === 'multimenu') && !(main as string[]).every((option) => options.includes(option))) {
        return 'This is not one of the options.';
    }

    // Whole words in any case: 'Spam' is refused, 'spammer' is not.
    return /\bspam\b/i.test(textOf(main)) ? 'This word is not allowed here.' : undefined;
}

/** What is wrong with what was sent, as answers tell it. */
interface Faults {
    generalnotifications: string[];
    fieldnotifications: Notification[];
}

/** Takes the values into an entry, unless something is wrong: then nothing changes. */
export function save(call: Call, module: Module, entry: Entry, sent: SentValue[]): Faults | undefined {
    // Unknown fields and broken JSON throw here, before the entry is touched.
    const groups = group(module, sent);
    const notifications: Notification[] = [];
    const fields = fieldsOf(module);
    // Also of an entry that has more: nobody looks at what was left out.
    const isEmpty = ![...groups].some(([place, values]) => !isBlank(call, fields[place], values));
    // Goes through the fields of the database, not through what was sent, so that a required field
    // that is missing from a new entry is noticed too.
    for (const [place, field] of fields.entries()) {
        const values = groups.get(place);
        // For a required field that is blank, it matters how it came to be so. Left out of a new
        // entry, it is a fault; left out of an update, it keeps its old content; sent as blank, it
        // is a fault either way.
        const hasNone = isBlank(call, field, values);
        // What an update leaves out stays as it is.
        const notification =
            field.required && hasNone && (values || !entry.contents.has(place))
                ? 'You must supply a value here.'
                : values && !hasNone && findFault(field, values);
        if (notification) {
            notifications.push({ fieldname: field.name, notification });
        }
    }
    if (isEmpty || notifications.length) {
        return {
            generalnotifications: isEmpty ? ['You did not fill out any fields.'] : [],
            fieldnotifications: notifications,
        };
    }
    // Runs only once all fields have passed, which is what keeps a refused entry unchanged. Fields
    // that were not sent are not visited.
    groups.forEach((values, place) => enter(call, module, entry, place, values));

    return undefined;
}

/**
 * Writes one field in the form in which it is stored. It checks nothing itself and counts on
 * save() having done so.
 */
function enter(call: Call, module: Module, entry: Entry, place: number, values: Values): void {
    const { type, param3 } = fieldsOf(module)[place];
    const area = areaOf(module, entry.id, place);
    // Replaces both columns at once: whoever leaves out content1 clears it.
    const set = (content: string, content1?: string) => entry.contents.set(place, [content, content1]);
    const main = values.get('');
    switch (type) {
        case 'checkbox':
        case 'multimenu':
            // The stored form of several choices, such as 'Spring##Summer'. matches() splits at
            // the same mark.
            set((main as string[]).join('##'));
            break;
        case 'latlong':
            set(textOf(values.get('0')), textOf(values.get('1')));
            break;
        case 'date': {
            // Months are sent from 1, while Date.UTC counts them from 0. The result is in
            // milliseconds and is stored in seconds: 2 January 1970 becomes '86400'.
            const [year, month, day] = ['year', 'month', 'day'].map((name) => Number(values.get(name)));
            set(year ? String(Date.UTC(year, month - 1, day) / 1000) : '');
            break;
        }
        case 'url':
            // The second column is not taken from what was sent, so the old one is handed on;
            // set() would drop it otherwise.
            set(textOf(values.get('0')), entry.contents.get(place)?.[1]);
            break;
        case 'file':
        case 'picture': {
            const [file] = call.takeDraft(Number(values.get('file') ?? 0), area, Number(param3));
            // The copy keeps the area and the content of the picture and differs in its name only.
            // fillSchool() names its thumbnails in the same way.
            if (file && type === 'picture') {
                call.site.addFile({ ...file, filename: `thumb_${file.filename}` });
            }
            // Without a file the name is stored as an empty text, so the place still exists in the
            // entry.
            set(file?.filename ?? '', type === 'picture' ? textOf(values.get('alttext')) : undefined);
            break;
        }
        case 'textarea':
            // Moves the files that belong to the text into the field's area. Their names are not
            // needed here, as the text is stored just as it was sent.
            call.takeDraft(Number(values.get('itemid') ?? 0), area);
            set(textOf(main), textOf(values.get('content1')));
            break;
        default:
            set(textOf(main));
    }
}
