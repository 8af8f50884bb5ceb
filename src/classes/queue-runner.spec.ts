import { AsyncVariable } from '@singletons/async-context';

import { CoreQueueRunner } from './queue-runner';

describe('CoreQueueRunner', () => {
    it('runs jobs in order, and goes on after a failure', async () => {
        const runner = new CoreQueueRunner();
        const events: string[] = [];
        const first = runner.run('a', async () => {
            events.push('a starts');
            await Promise.resolve();
            events.push('a ends');
            throw new Error('a');
        });
        const second = runner.run('b', () => {
            events.push('b starts');
            throw new Error('b');
        });
        const third = runner.run('c', () => 'c');

        expect(events).toEqual(['a starts']);
        await expect(first).rejects.toThrow('a');
        await expect(second).rejects.toThrow('b');
        await expect(third).resolves.toBe('c');
        expect(events).toEqual(['a starts', 'a ends', 'b starts']);
    });

    it('gives a repeated job the result of the first, unless told otherwise', async () => {
        const runner = new CoreQueueRunner();
        const fn = vi.fn(async (result: number) => result);

        expect(await Promise.all([runner.run('a', () => fn(1)), runner.run('a', () => fn(2))])).toEqual([1, 1]);
        expect(await Promise.all([3, 4, 5].map((number) => runner.run('a', () => fn(number), { allowRepeated: true })))).toEqual([
            3, 4, 5,
        ]);
        expect(fn).toHaveBeenCalledTimes(4);
    });

    it('fills every free place', async () => {
        const runner = new CoreQueueRunner(10);
        const jobs = Array.from({ length: 15 }, () => Promise.withResolvers<void>());
        let started = 0;
        const results = jobs.map((job, index) => runner.run(String(index), () => (started++, job.promise)));

        expect(started).toBe(10);
        jobs[7].resolve();
        await results[7];
        await Promise.resolve();
        expect(started).toBe(11);
        jobs.forEach((job) => job.resolve());
        await Promise.all(results);
        expect(started).toBe(15);
    });

    it('runs each job on behalf of those who asked for it', async () => {
        const runner = new CoreQueueRunner();
        const asking = new AsyncVariable<string>();
        const seen: unknown[] = [];
        const work = async () => {
            await Promise.resolve();
            seen.push(asking.get());
        };
        const jobs = ['one screen', undefined, 'another'].map((name, index) => {
            const run = () => runner.run(String(index), work);

            return name ? asking.run(name, run) : run();
        });
        await Promise.all(jobs);

        expect(seen).toEqual(['one screen', undefined, 'another']);
    });
});
