const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one ?? '') === JSON.stringify(other ?? '');

/** What came of a form that changes something on the site. */
export interface CoreFormChanges<T extends object> {
    /** The fields that somebody has changed, and no others. */
    changes: Partial<T>;
    /** What the site has now, with these changes. */
    merged: T;
    /** Whether the site has something else in one of these fields than the form showed, which would be lost. */
    isOvertaken: boolean;
}

/**
 * Finds out what is to be sent, so that whatever nobody touched stays as it is on the site.
 *
 * @param shown With what the form was filled.
 * @param written What it holds now.
 * @param current What the site has now, read like `shown`; a field that is missing there is as it was shown.
 */
export function findChanges<T extends object>(shown: T, written: T, current: Partial<T> = shown): CoreFormChanges<T> {
    const names = (Object.keys(written) as (keyof T)[]).filter((name) => !isSame(written[name], shown[name]));
    const isLost = (name: keyof T) =>
        name in current && !isSame(current[name], shown[name]) && !isSame(current[name], written[name]);
    const changes = Object.fromEntries(names.map((name) => [name, written[name]])) as Partial<T>;

    return { changes, merged: { ...shown, ...current, ...changes }, isOvertaken: names.some(isLost) };
}
