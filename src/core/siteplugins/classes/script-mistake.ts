const MISTAKES = [TypeError, ReferenceError, RangeError];

/** Whether a script failed by a mistake of its author. Scripts also fail on purpose, to refuse something. */
export function isScriptMistake(error: unknown): boolean {
    return MISTAKES.some((mistake) => error instanceof mistake);
}
