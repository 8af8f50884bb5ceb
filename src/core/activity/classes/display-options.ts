import { unserialize } from '@providers/utils/unserialize';

/** How a site shows a resource: what its record holds as serialised text. Empty if there is none, or it is spoilt. */
export function readDisplayOptions<Options extends object>(text: unknown): Partial<Options> {
    const options = typeof text === 'string' && text ? unserialize(text) : undefined;

    return options && typeof options === 'object' ? (options as Partial<Options>) : {};
}

/** Whether an option is on. Sites send numbers, texts and truth values. */
export const isOptionOn = (option: unknown): boolean => !!option && option !== '0';

/** Whether a part is shown that sites have to switch off. */
export const isShownByOption = (option: unknown): boolean => option === undefined || isOptionOn(option);
