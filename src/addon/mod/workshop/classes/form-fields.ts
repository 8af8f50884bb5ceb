import type { AddonModWorkshopFormEntry, AddonModWorkshopFormField } from '../providers/records';

const NAME = /^([^_]+)__[^_]*_(\d+)(?:__[^_]*_(\d+))?$/;

/** A form has no more criteria, nor a criterion more levels: a name from outside must not make a list of any length. */
const MOST = 1000;

/** Sorts the entries of a form by criterion: the list has a hole where a criterion is missing. */
export function parseFields(entries: readonly AddonModWorkshopFormEntry[]): AddonModWorkshopFormField[] {
    const fields: AddonModWorkshopFormField[] = [];
    const take = (list: AddonModWorkshopFormField[], place: number) => (list[place] ??= { number: place + 1 });

    for (const { name, value } of entries) {
        const [, member, place, subplace] = NAME.exec(String(name)) ?? [];
        if (!member || Number(place) >= MOST || Number(subplace ?? 0) >= MOST) {
            continue;
        }
        const field = take(fields, Number(place));
        (subplace === undefined ? field : take((field.fields ??= []), Number(subplace)))[member] = value;
    }

    return fields;
}
