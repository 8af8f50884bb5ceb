import { findPattern } from './patterns';

describe('A pattern that somebody else wrote', () => {
    /** Answers as the real one, which the emulated browser lacks, unless the pattern has no end. */
    class PatternWorker {
        static running = 0;
        onmessage?: (event: { data: unknown }) => void;

        constructor() {
            PatternWorker.running++;
        }

        postMessage([source, flags, texts]: [string, string, string[]]): void {
            queueMicrotask(() => {
                this.onmessage?.({ data: 'begun' });
                if (source !== '(a+)+$') {
                    this.onmessage?.({ data: texts.some((text) => new RegExp(source, flags).test(text)) });
                }
            });
        }

        terminate(): void {
            PatternWorker.running--;
        }
    }

    beforeEach(() => {
        vi.stubGlobal('Worker', PatternWorker);
        vi.useFakeTimers();
    });
    afterEach(() => {
        vi.useRealTimers();
        vi.unstubAllGlobals();
    });

    it('is found or not, and given up when it comes to no end', async () => {
        await expect(findPattern(/t.de/i, ['ebb', 'TIDE'])).resolves.toBe(true);
        await expect(findPattern(/tide/, ['ebb', 'TIDE'])).resolves.toBe(false);
        const endless = findPattern(/(a+)+$/, [`${'a'.repeat(50)}b`]);
        await vi.advanceTimersByTimeAsync(10_000);
        await expect(endless).resolves.toBeUndefined();
        expect(PatternWorker.running).toBe(0);
    });
});
