import { fetchOnce, keepTrying } from './fetch-once';

describe('What is fetched once', () => {
    afterEach(() => vi.useRealTimers());

    it('is kept if it came, and asked for again if it did not', async () => {
        const fetch = vi.fn().mockRejectedValueOnce(new Error('gone')).mockResolvedValue('here');
        const get = fetchOnce<string>(fetch);
        const first = get();

        expect(get()).toBe(first);
        await expect(first).rejects.toThrow('gone');
        await expect(get()).resolves.toBe('here');
        await expect(get()).resolves.toBe('here');
        expect(fetch).toHaveBeenCalledTimes(2);
    });

    it('comes in the end, unless another try would be in vain', async () => {
        vi.useFakeTimers();
        const fetch = vi.fn().mockRejectedValueOnce(new Error('gone')).mockRejectedValueOnce(new Error('gone'));
        const coming = keepTrying<string>(fetch.mockResolvedValueOnce('here'));
        await vi.advanceTimersByTimeAsync(2000);
        await expect(coming).resolves.toBe('here');

        const refusal = new Error('refused');
        fetch.mockClear().mockRejectedValue(refusal);
        await expect(keepTrying(fetch, (error) => error === refusal)).rejects.toBe(refusal);
        expect(fetch).toHaveBeenCalledTimes(1);
    });
});
