import type { DeviceDatabases } from '@device/databases';
import type { CoreLoggerInstance } from '@providers/logger';

import { AddonModQuizKeptAnswers } from './kept-answers';

it('another tab of the browser gets the data once a photo is stored, and what comes after it has the attempt is dropped', async () => {
    const running: Promise<unknown>[] = [];
    let turn = Promise.resolve();
    const databases = {
        keepDuring: async <T>(work: () => Promise<T>) => {
            await turn;
            const result = work();
            running.push(result);

            return result;
        },
    } as DeviceDatabases;
    const copying = Promise.withResolvers<void>();
    const stored: string[] = [];
    let state = 'photo';
    const page = {
        findUnkept: () => [{ slot: 1, state }],
        prepare: async () => {
            const prepared = state;
            await copying.promise;

            return async () => void stored.push(prepared);
        },
        forget: async () => undefined,
    };
    const answers = new AddonModQuizKeptAnswers(page, databases, { warn: vi.fn() } as unknown as CoreLoggerInstance);

    void answers.update();
    await turn;
    const release = Promise.allSettled(running);
    copying.resolve();
    await release;
    expect(stored).toEqual(['photo']);

    const back = Promise.withResolvers<void>();
    turn = back.promise;
    state = 'older';
    const late = answers.update();
    answers.giveUp();
    back.resolve();
    await late;
    expect(stored).toEqual(['photo']);
});
