/*
 * Decides whether one entry fits a search. With no items, the text is looked for in both columns
 * of every field; with items, the text is ignored, and the author's name and each field that is
 * asked for must fit. Items are decoded into a map by name, from which each field picks its own.
 */
import type { Call } from '../../call.ts';
import type { Module } from '../../state.ts';
import { type Entry, fieldId, fieldsOf } from './records.ts';

export interface SearchItem {
    name: string;
    /** JSON. */
    value: string;
}

const includes = (text: string | undefined, part: unknown): boolean =>
    !!text && text.toLowerCase().includes(String(part).toLowerCase());

/** Whether an entry is what somebody looks for: a text in any of its fields, or all that is asked of single ones. */
export function matches(call: Call, module: Module, entry: Entry, search: string, items: SearchItem[]): boolean {
    if (!items.length) {
        return !search || [...entry.contents.values()].some((columns) => columns.some((column) => includes(column, search)));
    }
    const wanted = new Map(items.map(({ name, value }) => [name, JSON.parse(value) as unknown]));
    const author = call.site.users.get(entry.user)!;
    // A name that is not asked for does not hold anybody back.
    const isBy = (['firstname', 'lastname'] as const).every(
        (name) => !wanted.has(name) || includes(author[name], wanted.get(name)),
    );

    return (
        isBy &&
        fieldsOf(module).every(({ type }, place) => {
            const name = `f_${fieldId(module, place)}`;
            const [content = '', content1 = ''] = entry.contents.get(place) ?? [];
            if (type === 'date') {
                // A date counts only if its _z item is set; otherwise year, month and day are
                // ignored.
                if (!wanted.get(`${name}_z`)) {
                    return true;
                }
                const [year, month, day] = ['y', 'm', 'd'].map((part) => Number(wanted.get(`${name}_${part}`)));

                return content !== '' && Number(content) === Date.UTC(year, month - 1, day) / 1000;
            }
            const value = wanted.get(name);
            if (value === undefined) {
                return true;
            }
            if (Array.isArray(value)) {
                const chosen = content.split('##');
                const has = (option: unknown) => chosen.includes(String(option));

                // For 'Spring##Summer', asking for Spring and Winter fits, unless _allreq demands
                // both.
                return wanted.get(`${name}_allreq`) ? value.every(has) : value.some(has);
            }

            return type === 'menu' || type === 'radiobutton'
                ? content === value
                : includes(content, value) || (type === 'latlong' && includes(content1, value));
        })
    );
}
