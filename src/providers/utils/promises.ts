import { CoreTimeoutError } from '@classes/error';

/** One step of an ordered run. */
export interface CoreOrderedPromiseData {
    /** Starts the work. */
    func: (...params: never[]) => unknown;
    /** What `func` is called on. */
    context?: unknown;
    params?: unknown[];
    /** Whether the steps after this one wait for it. */
    blocking?: boolean;
}

export function promiseWorks(promise: Promise<unknown>): Promise<boolean> {
    return promise.then(
        () => true,
        () => false,
    );
}

/** Cuts a list into parts of the same size; the last one may be smaller. */
export function toParts<Item>(list: readonly Item[], size: number): Item[][] {
    return Array.from({ length: Math.ceil(list.length / size) }, (_, part) => list.slice(part * size, (part + 1) * size));
}

/**
 * Does the same with everything in a list, a few at a time: requests that are all made at once wait for each other until they time out,
 * and so does what people wait for meanwhile.
 */
export async function inParts<Item, Result>(
    list: readonly Item[],
    work: (item: Item) => Promise<Result>,
    size = 20,
): Promise<Result[]> {
    const results: Result[] = [];
    for (const part of toParts(list, size)) {
        results.push(...(await Promise.all(part.map(work))));
    }

    return results;
}

/** Reads a list that comes in pages, from page 0. The first one tells how many there are, so that the others can come a few at a time. */
export async function readPages<Answer>(
    read: (page: number) => Promise<Answer>,
    countPages: (first: Answer) => number,
): Promise<Answer[]> {
    const first = await read(0);
    const others = Array.from({ length: Math.max(0, countPages(first) - 1) }, (_, index) => index + 1);

    return [first, ...(await inParts(others, read, 4))];
}

/** Waits for all of them, and only then fails if any failed: with the error that came last. */
export async function allPromises(promises: readonly unknown[] | null | undefined): Promise<void> {
    const errors: unknown[] = [];
    await Promise.all(
        (promises ?? []).map(async (promise) => {
            try {
                await promise;
            } catch (error) {
                errors.push(error);
            }
        }),
    );

    if (errors.length) {
        throw errors.at(-1);
    }
}

/**
 * Starts each step when the last blocking one before it has ended, whether well or not. A step that succeeds after a failed
 * blocking one still counts as failed, so that a caller who looks at one step knows about those that it stood on.
 */
export function executeOrderedPromises(
    steps: readonly CoreOrderedPromiseData[],
    logThrown: (error: unknown) => void,
): Promise<void> {
    let gate: Promise<void> = Promise.resolve();

    const run = async (step: CoreOrderedPromiseData, before: Promise<void>) => {
        await before.catch(() => undefined);

        let work: unknown;
        try {
            work = step.func.apply(step.context, (step.params ?? []) as never[]);
        } catch (error) {
            logThrown(error);
        }
        await work;
        await before;
    };

    const promises = steps.map((step) => {
        const promise = run(step, gate);
        if (step.blocking) {
            gate = promise;
        }

        return promise;
    });

    return allPromises(promises);
}

/** Fails with a timeout error when the promise takes longer. That does not stop the work behind it. */
export async function timeoutPromise<T>(promise: Promise<T>, time: number): Promise<T> {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const timeout = new Promise<never>((_resolve, reject) => {
        timer = setTimeout(() => reject(new CoreTimeoutError(`Not finished after ${time} ms.`)), time);
    });

    try {
        return await Promise.race([promise, timeout]);
    } finally {
        clearTimeout(timer);
    }
}

/** The sites on which a test succeeds; without `checkAll`, the first one speaks for all. */
export async function filterEnabledSites<P extends unknown[]>(
    siteIds: string[],
    isEnabledFn: (siteId: string, ...params: P) => boolean | Promise<boolean>,
    checkAll: boolean,
    params: P,
): Promise<string[]> {
    const enabled: string[] = [];
    await Promise.all(
        siteIds.slice(0, checkAll ? undefined : 1).map(async (siteId) => {
            try {
                if (await isEnabledFn(siteId, ...params)) {
                    enabled.push(siteId);
                }
            } catch {
                // A site that cannot answer does not have it.
            }
        }),
    );

    return checkAll || !enabled.length ? enabled : siteIds;
}
