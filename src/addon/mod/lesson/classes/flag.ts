/** Whether a flag of a site is set. Sites send booleans, or 0 and 1, also as texts. */
export const isSet = (flag: unknown): boolean => Number(flag ?? 0) !== 0;
