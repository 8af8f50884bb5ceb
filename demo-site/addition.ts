/** What programs read, and not people. */
const untold = /^(javascript|lang.*|.*(type|url|class|shortname|component|format|timezone|action|icon|key|status|state))$/i;

/**
 * An answer in which all that people wrote, names and texts, ends in something more. Values for programs have no spaces and begin small,
 * or are addresses and records.
 */
export function withAddition(answer: unknown, addition: string, field = ''): unknown {
    if (Array.isArray(answer)) {
        return answer.map((entry) => withAddition(entry, addition, field));
    }
    if (typeof answer === 'object' && answer !== null) {
        return Object.fromEntries(Object.entries(answer).map(([name, entry]) => [name, withAddition(entry, addition, name)]));
    }
    const isWritten =
        typeof answer === 'string' &&
        !untold.test(field) &&
        /[a-z]/.test(answer) &&
        (/^\s*<\w/.test(answer) || (/^\p{Lu}|\s/u.test(answer) && !/^[[{]|^\w+:\/\/|^[\w+]+\/\w+$/.test(answer)));

    return isWritten ? `${answer} ${addition}` : answer;
}
