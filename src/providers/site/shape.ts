/**
 * What an answer must hold to be of use, told by an example of it: `{ pages: [{ id: 0, name: '' }] }` asks for a list of pages, each
 * with a number and a text. What is left out may be anything. `'name?': ''` allows that it is missing, but nothing else than a text.
 * `'pages!': [...]` wants every record of the list, as of questions to be answered; otherwise odd ones are left out.
 */
export type CoreAnswerShape<T> = T extends readonly (infer Item)[]
    ? readonly [] | readonly [CoreAnswerShape<Item>]
    : T extends string
      ? ''
      : T extends number
        ? 0
        : T extends object
          ? { readonly [Name in keyof T & string as Name | `${Name}?` | `${Name}!`]?: CoreAnswerShape<NonNullable<T[Name]>> }
          : never;

/** Turns what is null into what is missing, at any depth: sites tell both ways that there is nothing. */
export function dropNulls(answer: unknown): void {
    if (typeof answer !== 'object' || answer === null) {
        return;
    }
    for (const [name, value] of Object.entries(answer)) {
        if (value === null && !Array.isArray(answer)) {
            // Deleting a field would make long lists slow.
            (answer as Record<string, unknown>)[name] = undefined;
        } else {
            dropNulls(value);
        }
    }
}

/**
 * Whether an answer can be used by whoever gave the example. Of a list, records that cannot are taken out, unless that is all of them.
 *
 * @param leftOut Gets the records that were taken out. Without it, none may be.
 */
export function fitToShape(answer: unknown, shape: unknown, leftOut?: unknown[]): boolean {
    if (typeof shape === 'number') {
        // Some sites send numbers as texts.
        return answer !== null && answer !== '' && typeof answer !== 'object' && Number.isFinite(Number(answer));
    }
    if (Array.isArray(shape)) {
        return Array.isArray(answer) && (!shape.length || fitList(answer, shape[0], leftOut));
    }
    if (!shape || typeof shape !== 'object') {
        return typeof answer === typeof shape;
    }

    return (
        typeof answer === 'object' &&
        answer !== null &&
        Object.entries(shape).every(([name, part]) => {
            const isOptional = name.endsWith('?');
            const isWhole = name.endsWith('!');
            const value = (answer as Record<string, unknown>)[isOptional || isWhole ? name.slice(0, -1) : name];

            return (isOptional && (value ?? undefined) === undefined) || fitToShape(value, part, isWhole ? undefined : leftOut);
        })
    );
}

function fitList(list: unknown[], shape: unknown, leftOut?: unknown[]): boolean {
    const odd = new Set(list.filter((item) => !fitToShape(item, shape, leftOut)));
    if (odd.size) {
        const good = list.filter((item) => !odd.has(item));
        if (!good.length || !leftOut) {
            return false;
        }
        leftOut.push(...odd);
        list.splice(0, list.length, ...good);
    }

    return true;
}
