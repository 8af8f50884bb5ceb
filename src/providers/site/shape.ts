/**
 * What an answer must hold to be of use, told by an example of it: `{ pages: [{ id: 0, name: '' }] }` asks for a list of pages, each
 * with a number and a text. What is left out may be anything. `'name?': ''` allows that it is missing, but nothing else than a text.
 */
export type CoreAnswerShape<T> = T extends readonly (infer Item)[]
    ? readonly [] | readonly [CoreAnswerShape<Item>]
    : T extends string
      ? ''
      : T extends number
        ? 0
        : T extends object
          ? { readonly [Name in keyof T & string as Name | `${Name}?`]?: CoreAnswerShape<NonNullable<T[Name]>> }
          : never;

/** Whether an answer can be used by whoever gave the example. */
export function hasShape(answer: unknown, shape: unknown): boolean {
    if (typeof shape === 'number') {
        // Some sites send numbers as texts.
        return answer !== null && answer !== '' && typeof answer !== 'object' && Number.isFinite(Number(answer));
    }
    if (Array.isArray(shape)) {
        return Array.isArray(answer) && (!shape.length || answer.every((item) => hasShape(item, shape[0])));
    }
    if (!shape || typeof shape !== 'object') {
        return typeof answer === typeof shape;
    }

    return (
        typeof answer === 'object' &&
        answer !== null &&
        Object.entries(shape).every(([name, part]) => {
            const isOptional = name.endsWith('?');
            const value = (answer as Record<string, unknown>)[isOptional ? name.slice(0, -1) : name];

            return (isOptional && (value ?? undefined) === undefined) || hasShape(value, part);
        })
    );
}
