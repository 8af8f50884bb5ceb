import { CoreCanceledError } from '@classes/canceled-error';

import { CoreOngoingSearch } from './ongoing-search';

describe('CoreOngoingSearch', () => {
    it('gives what was searched last, and nothing once the field was cleared', async () => {
        const search = new CoreOngoingSearch();
        const [slow, quick] = [Promise.withResolvers<string>(), Promise.withResolvers<string>()];
        const first = search.run(slow.promise);
        const second = search.run(quick.promise);
        slow.resolve('late');
        await expect(first).rejects.toBeInstanceOf(CoreCanceledError);
        expect(search.isRunning()).toBe(true);
        quick.resolve('wanted');
        await expect(second).resolves.toBe('wanted');
        expect(search.isRunning()).toBe(false);

        const failing = Promise.withResolvers<string>();
        const cleared = search.run(failing.promise);
        search.cancel();
        expect(search.isRunning()).toBe(false);
        failing.reject(new Error('No network'));
        await expect(cleared).rejects.toBeInstanceOf(CoreCanceledError);
        await expect(search.run(Promise.reject(new Error('No network')))).rejects.toThrow('No network');
        expect(search.isRunning()).toBe(false);
    });
});
