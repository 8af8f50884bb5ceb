import { toParts } from '../utils/promises';
import { CoreWSPreSetsSplitRequest } from './records';

/** Joins the lists of two answers that stand under the same name. What is no list stays as it came first. */
function joinAnswers(accumulated: unknown, next: unknown): unknown {
    if (Array.isArray(accumulated) && Array.isArray(next)) {
        return [...accumulated, ...next];
    }
    if (typeof accumulated !== 'object' || typeof next !== 'object' || !accumulated || !next) {
        return accumulated;
    }

    const joined: Record<string, unknown> = { ...next, ...accumulated };
    for (const [name, value] of Object.entries(next)) {
        if (Array.isArray(value) && Array.isArray(joined[name]) && name in accumulated) {
            joined[name] = [...(joined[name] as unknown[]), ...value];
        }
    }

    return joined;
}

/** Sends a list that is too long for one request in slices, all at once, and merges the answers in the order of the slices. */
export async function sendSplit<T>(
    data: Record<string, unknown>,
    { param, maxLength, combineCallback }: CoreWSPreSetsSplitRequest,
    send: (data: Record<string, unknown>) => Promise<unknown>,
): Promise<T> {
    const list = data[param];
    if (!Array.isArray(list)) {
        return (await send(data)) as T;
    }

    const combine = combineCallback ?? joinAnswers;
    const answers = await Promise.all(toParts(list, maxLength).map((part) => send({ ...data, [param]: part })));

    return answers.slice(1).reduce((accumulated, next) => combine(accumulated, next), answers[0]) as T;
}
