/** The words for a status in conditions. */
const STATUSES: Record<string, string> = {
    passed: 'passed',
    completed: 'completed',
    failed: 'failed',
    incomplete: 'incomplete',
    browsed: 'browsed',
    'not attempted': 'notattempted',
    p: 'passed',
    c: 'completed',
    f: 'failed',
    i: 'incomplete',
    b: 'browsed',
    n: 'notattempted',
};

export const isDone = (status?: string): boolean => status === 'completed' || status === 'passed';

/**
 * Whether an object can be played: a text such as `S1&(S2|~S3)`, `S1="passed"` or `2*{S1, S2, S3}` says which others must come first.
 * Fails when it makes no sense. The text comes from the package, and is never run.
 *
 * @param statuses By the names of the objects.
 */
export function evalPrerequisites(text: string, statuses: ReadonlyMap<string, string>): boolean {
    const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"' };
    const tokens = text
        .replace(/&(amp|lt|gt|quot);/gi, (_entity, name: string) => entities[name.toLowerCase()])
        .split(/([&|()~])|\t/)
        .map((token) => token?.trim())
        .filter(Boolean);
    if (!tokens.length) {
        return false;
    }

    const either = (): boolean => {
        let result = both();
        while (tokens[0] === '|') {
            tokens.shift();
            result = both() || result;
        }

        return result;
    };
    const both = (): boolean => {
        let result = one();
        while (tokens[0] === '&') {
            tokens.shift();
            result = one() && result;
        }

        return result;
    };
    const one = (): boolean => {
        const token = tokens.shift();
        if (token === '~') {
            return !one();
        }
        if (token === '(') {
            const result = either();
            if (tokens.shift() !== ')') {
                throw new Error('A parenthesis is not closed.');
            }

            return result;
        }
        if (!token || /^[&|)]$/.test(token)) {
            throw new Error('A condition is missing.');
        }

        return isMet(token, statuses);
    };
    const result = either();
    if (tokens.length) {
        throw new Error('Conditions stand side by side.');
    }

    return result;
}

function isMet(condition: string, statuses: ReadonlyMap<string, string>): boolean {
    const [, count, names] = /^(\d+)\s*\*\s*\{([^}]+)\}$/.exec(condition) ?? [];
    if (names) {
        return names.split(',').filter((name) => isDone(statuses.get(name.trim()))).length >= Number(count);
    }
    const [, name, operator, word] = /^(.+)(<>|=)(.+)$/s.exec(condition) ?? [];
    if (operator) {
        const status = word.replace(/["']/g, '').trim();
        const known = statuses.get(name.trim());

        return known !== undefined && (known === (STATUSES[status] ?? status)) === (operator === '=');
    }

    return isDone(statuses.get(condition));
}
