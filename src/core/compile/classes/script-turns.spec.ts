import { followCallbacks, watchTurns } from './script-turns';

describe('followCallbacks', () => {
    const earlier = vi.fn();
    const target = new EventTarget();
    const watcher = vi.fn();
    let stop: () => void;

    beforeAll(() => {
        target.addEventListener('before', earlier);
        followCallbacks();
    });

    beforeEach(() => {
        watcher.mockReset();
        stop = watchTurns(watcher);
    });

    afterEach(() => stop());

    it('leaves listeners what they are', () => {
        const calls: unknown[] = [];
        const listener = function (this: unknown, { type }: Event) {
            calls.push([type, this === target]);
        };
        const object = {
            name: 'object',
            handleEvent: vi.fn(function (this: { name: string }) {
                calls.push(this.name);
            }),
        };
        const send = (...types: string[]) => {
            calls.length = 0;
            types.forEach((type) => target.dispatchEvent(new Event(type)));

            return calls;
        };
        target.addEventListener('a', listener);
        target.addEventListener('a', listener);
        target.addEventListener('b', listener, { once: true });
        target.addEventListener('c', object);
        watcher.mockClear();
        expect(send('a', 'b', 'b', 'c')).toEqual([['a', true], ['b', true], 'object']);
        expect(watcher).toHaveBeenCalledTimes(3);

        target.addEventListener('a', listener, true);
        target.removeEventListener('a', listener);
        expect(send('a')).toHaveLength(1);
        target.removeEventListener('a', listener, { capture: true });
        target.removeEventListener('c', object);
        target.removeEventListener('before', earlier);
        expect(send('a', 'c', 'before')).toEqual([]);
        expect(earlier).not.toHaveBeenCalled();

        const end = new AbortController();
        target.addEventListener('a', listener, { signal: end.signal });
        end.abort();
        expect(send('a')).toEqual([]);
        expect(() => target.addEventListener('a', null)).not.toThrow();
    });

    it('leaves handlers that are properties what they are', () => {
        const button = document.createElement('button');
        const handler = vi.fn(function (this: unknown) {
            return this === button;
        });
        button.onclick = handler;
        expect(button.onclick).toBe(handler);
        watcher.mockClear();
        button.click();
        expect(handler).toHaveReturnedWith(true);
        expect(watcher).toHaveBeenCalled();
        button.onclick = null;
        button.click();
        expect(button.onclick).toBeNull();
        expect(handler).toHaveBeenCalledTimes(1);
    });

    it('leaves promises and timers what they are', async () => {
        class Own<T> extends Promise<T> {}
        const own = Own.resolve(1).then((value) => value + 1);
        expect(own).toBeInstanceOf(Own);
        expect(await own).toBe(2);
        await expect(
            Promise.reject(new Error('no'))
                .then(() => 1)
                .finally(() => 2),
        ).rejects.toThrow('no');

        const value = await new Promise((resolve) => setTimeout((...args: unknown[]) => resolve(args), 0, 'a', 'b'));
        expect(value).toEqual(['a', 'b']);
        clearTimeout(setTimeout(() => watcher('cleared'), 0));
        await new Promise((resolve) => setTimeout(resolve, 5));
        expect(watcher).not.toHaveBeenCalledWith('cleared');

        vi.useFakeTimers();
        const callback = vi.fn();
        setTimeout(callback, 1e6);
        vi.advanceTimersByTime(1e6);
        expect(callback).toHaveBeenCalled();
    });
});
