export type PatternQuestion = [source: string, flags: string, texts: readonly string[]];

/** What a pattern may take: this many ticks of so many milliseconds. Ticks, since a page that is busy itself hears nothing meanwhile. */
const TICKS = 30;
const TICK = 100;

/**
 * Whether a pattern that somebody else wrote is in one of the texts. Such a pattern may look for years ("(a+)+$"), and nothing can
 * stop it in the page, so it is tried in a worker. Gives nothing if it comes to no end: then it must not be used in the page either.
 */
export async function findPattern({ source, flags }: RegExp, texts: readonly string[]): Promise<boolean | undefined> {
    if (!texts.length || typeof Worker === 'undefined') {
        return texts.some((text) => new RegExp(source, flags).test(text));
    }
    const worker = new Worker(new URL('./patterns.worker', import.meta.url), { type: 'module' });
    let clock: ReturnType<typeof setInterval> | undefined;
    try {
        return await new Promise<boolean | undefined>((resolve, reject) => {
            let ticks = 0;
            worker.onmessage = ({ data }: MessageEvent<boolean | 'begun'>) => {
                if (data === 'begun') {
                    clock = setInterval(() => ++ticks > TICKS && resolve(undefined), TICK);
                } else {
                    resolve(data);
                }
            };
            worker.onerror = ({ message }) => reject(new Error(message || 'A pattern could not be tried.'));
            worker.postMessage([source, flags, texts] satisfies PatternQuestion);
        });
    } finally {
        clearInterval(clock);
        worker.terminate();
    }
}
