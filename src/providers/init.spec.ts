import { TestBed } from '@angular/core/testing';

import { CoreInitDelegate } from './init';

describe('CoreInitDelegate', () => {
    let init: CoreInitDelegate;
    let started: string[];
    const settled = { resolve: () => undefined as void, reject: () => undefined as void };
    const register = (name: string, priority?: number, blocking?: boolean, load: () => unknown = () => undefined) =>
        init.registerProcess({ name, priority, blocking, load: () => (started.push(name), load()) });

    beforeEach(() => {
        vi.spyOn(console, 'log').mockReturnValue();
        vi.spyOn(console, 'debug').mockReturnValue();
        vi.spyOn(console, 'error').mockReturnValue();
        started = [];
        init = TestBed.inject(CoreInitDelegate);
    });

    afterEach(() => vi.restoreAllMocks());

    it('starts each process when the blocking ones before it have settled, however they end', async () => {
        register('default');
        register('default', 1000);
        register('after', 700);
        register('raises', 900, true, () => {
            throw new Error();
        });
        register('blocks', 800, true, () => new Promise<void>((_, reject) => (settled.reject = reject)));
        register('beside', 700, false, () => new Promise<void>((resolve) => (settled.resolve = resolve)));
        const ready = vi.fn();
        void init.ready().then(ready);

        init.executeInitProcesses();
        expect(started).toEqual([]);
        await vi.waitFor(() => expect(started).toEqual(['raises', 'blocks']));

        settled.reject();
        await vi.waitFor(() => expect(started).toEqual(['raises', 'blocks', 'after', 'beside', 'default']));
        expect([init.isReady(), ready.mock.calls.length]).toEqual([false, 0]);

        settled.resolve();
        await init.ready();
        expect(init.isReady()).toBe(true);
    });
});
