/** Reads an input that is on or off. Records of sites say 0 and 1, and templates write texts, or the name alone. */
export function flag(value: unknown): boolean {
    return value === '' || (!!value && value !== 'false' && value !== '0');
}

/** The same for an input that is on until somebody says otherwise. */
export function flagOnByDefault(value: unknown): boolean {
    return value === undefined || value === null || flag(value);
}
