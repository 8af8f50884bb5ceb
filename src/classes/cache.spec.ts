import { CoreCache } from './cache';

describe('CoreCache', () => {
    beforeEach(() => vi.useFakeTimers({ now: 1000000 }));
    afterEach(() => vi.useRealTimers());

    it('gives values for five minutes, and older ones on demand', () => {
        const cache = new CoreCache();

        expect(cache.setValue(5, 'status', null)).toBeNull();
        vi.advanceTimersByTime(300000);
        expect(cache.getValue('5', 'status')).toBeNull();
        vi.advanceTimersByTime(1);
        expect(cache.getValue(5, 'status')).toBeUndefined();
        expect(cache.getValue(5, 'status', true)).toBeNull();
    });

    it('forgets what is invalidated or cleared', () => {
        const cache = new CoreCache();
        cache.setValue('a', 'x', 1);
        cache.setValue('b', 'x', 2);

        cache.invalidate('a');
        expect([cache.getValue('a', 'x'), cache.getValue('a', 'x', true), cache.getValue('b', 'x')]).toEqual([undefined, 1, 2]);

        cache.clear();
        expect(cache.getValue('b', 'x', true)).toBeUndefined();
    });
});
