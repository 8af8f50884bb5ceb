import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreSiteSilence } from './silence';

const SITE = 'https://school.example';

describe('A site that is reachable but silent', () => {
    let silence: CoreSiteSilence;
    let questions: PromiseWithResolvers<unknown>[];
    const ask = (isUrgent = false) => {
        const answer = silence.ask(SITE, isUrgent, () => {
            questions.push(Promise.withResolvers());

            return questions.at(-1)!.promise;
        });
        answer.catch(() => undefined);

        return answer;
    };
    /** How long people wait for an answer, in milliseconds. */
    const measure = async (answer: Promise<unknown>) => {
        const start = performance.now();
        let time: number | undefined;
        void silence.outlasts(SITE, answer).then((isSilent) => (time = isSilent ? performance.now() - start : -1));
        await vi.advanceTimersByTimeAsync(10000);

        return time;
    };

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'performance'] });
        silence = TestBed.inject(CoreSiteSilence);
        questions = [];
    });

    afterEach(() => vi.useRealTimers());

    it('is waited for only once, until it answers anything', async () => {
        const ended = vi.fn();
        silence.ended.subscribe(ended);
        const start = performance.now();
        const slow = ask();
        expect(await measure(slow)).toBe(2500);
        expect(await measure(ask())).toBe(300);
        expect(silence.hasLost(SITE, start)).toBe(false);

        questions[0].resolve('Hello');
        await slow;
        expect(ended).toHaveBeenCalledExactlyOnceWith(SITE);
        expect(silence.isSilent(SITE)).toBe(false);
        expect(silence.hasLost(SITE, start)).toBe(true);
        expect(silence.hasLost(SITE, performance.now())).toBe(false);
        expect(await measure(slow)).toBe(-1);
    });

    it('returns with its first answer too where requests failed at once, which is no silence that has ended', async () => {
        const [ended, returned] = [vi.fn(), vi.fn()];
        silence.ended.subscribe(ended);
        silence.returned.subscribe(returned);
        const noLine = { http_status: 0 };
        for (const [outcomes, times] of [
            [[noLine, 'Hello', 'Hello'], 1],
            [[noLine, noLine, noLine, { errorcode: 'nopermission' }], 1],
            [['Hello', { errorcode: 'nopermission' }, 'Hello'], 0],
        ] as const) {
            returned.mockClear();
            for (const outcome of outcomes) {
                await vi.advanceTimersByTimeAsync(3000);
                const answer = ask();
                questions.at(-1)![typeof outcome === 'string' ? 'resolve' : 'reject'](outcome);
                await answer.catch(() => undefined);
                expect(silence.isSilent(SITE)).toBe(false);
            }
            expect(returned, JSON.stringify(outcomes)).toHaveBeenCalledTimes(times);
        }
        // One request that always fails would have screens ask again and again.
        expect(ended).not.toHaveBeenCalled();

        await measure(ask());
        questions.at(-1)!.resolve('Hello');
        await vi.advanceTimersByTimeAsync(0);
        expect([ended.mock.calls.length, returned.mock.calls.length]).toEqual([1, 1]);
    });

    it('is known to be silent while somebody has more patience with it', async () => {
        const outlasted = silence.outlasts(SITE, ask(true), 10000);
        await vi.advanceTimersByTimeAsync(2500);
        expect(silence.isSilent(SITE)).toBe(true);
        const isLost = vi.fn();
        void outlasted.then(isLost);
        await vi.advanceTimersByTimeAsync(7400);
        expect(isLost).not.toHaveBeenCalled();
        await vi.advanceTimersByTimeAsync(100);
        expect(isLost).toHaveBeenCalledExactlyOnceWith(true);
    });

    it('is not taken for silent while it answers others, or refuses', async () => {
        const slow = ask();
        for (const content of ['Hello', { errorcode: 'nopermission' }]) {
            setTimeout(() => {
                void ask();
                questions.at(-1)![typeof content === 'string' ? 'resolve' : 'reject'](content);
            }, 2400);
        }
        expect(await measure(slow)).toBe(4900);
    });

    it('is not taken for silent while a large file arrives, which nobody waits for any longer because of that', async () => {
        const download = new Promise(() => undefined);
        setTimeout(() => silence.noteFilePiece(SITE), 1000);
        expect(await measure(download)).toBe(2500);
        expect(silence.isSilent(SITE)).toBe(false);
        expect(await measure(download)).toBe(2500);
        expect(silence.isSilent(SITE)).toBe(true);
    });

    it('gets three changes at a time, and the others once one has ended, or it answers, or if later is too late', async () => {
        await measure(ask());
        const sent: PromiseWithResolvers<string>[] = [];
        const send = () => {
            sent.push(Promise.withResolvers());

            return sent.at(-1)!.promise;
        };
        const changes = Array.from({ length: 5 }, () => silence.change(SITE, false, send));
        const withdrawn = silence.change(SITE, false, send, Promise.reject(new Error('Withdrawn')));
        await expect(withdrawn).rejects.toThrow('Withdrawn');
        expect(sent).toHaveLength(3);
        sent[1].resolve('Done');
        await expect(changes[1]).resolves.toBe('Done');
        await vi.advanceTimersByTimeAsync(0);
        expect(sent).toHaveLength(4);
        questions[0].resolve('Hello');
        await vi.advanceTimersByTimeAsync(0);
        expect(sent).toHaveLength(5);

        await measure(ask());
        void silence.change(SITE, true, send);
        expect(sent).toHaveLength(6);
    });

    it('gets one question at a time for which nobody waits, and all when it is back', async () => {
        await measure(ask());
        questions = [];
        for (let count = 0; count < 5; count++) {
            void ask();
        }
        void ask(true);
        await vi.advanceTimersByTimeAsync(0);
        expect(questions).toHaveLength(2);
        // Who wants what was asked for earlier has nothing to wait for.
        expect(silence.isSilentStill(SITE, performance.now() - 300)).toBe(true);
        expect(silence.isSilentStill(SITE, performance.now())).toBe(false);
        await vi.advanceTimersByTimeAsync(300);
        expect(silence.isSilentStill(SITE, performance.now())).toBe(true);
        // The answer to the first may have been lost while the site was away.
        await vi.advanceTimersByTimeAsync(7700);
        expect(questions).toHaveLength(3);
        expect(silence.isSilentStill(SITE, performance.now())).toBe(false);

        questions[1].resolve('Hello');
        await vi.advanceTimersByTimeAsync(0);
        expect(questions).toHaveLength(6);
    });
});
