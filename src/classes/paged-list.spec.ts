import { CoreListPlace, CorePagedList } from './paged-list';

/** A list of numbers that a site gives three at a time, by pages or by places. */
describe.each([
    ['pages', ({ page }: CoreListPlace) => page * 3],
    ['places', ({ from }: CoreListPlace) => from],
])('A list that comes in parts, counted in %s', (_unit, getStart) => {
    let numbers: number[];
    let fails: boolean;
    const read = vi.fn(async (place: CoreListPlace) => {
        const start = getStart(place);
        const answer = { entries: numbers.slice(start, start + 3), canLoadMore: start + 3 < numbers.length };
        if (fails) {
            throw new Error();
        }

        return answer;
    });
    let list: CorePagedList<number>;
    const loadMore = () => new Promise<void>((resolve) => void list.loadMore(resolve));

    beforeEach(async () => {
        numbers = [1, 2, 3, 4, 5, 6, 7];
        fails = false;
        list = new CorePagedList(read, (number) => number);
        await list.load();
    });

    it('grows to its end, also after a failure', async () => {
        fails = true;
        await loadMore();
        expect([list.loadMoreError(), list.entries()]).toEqual([true, [1, 2, 3]]);
        fails = false;
        await loadMore();
        expect([list.loadMoreError(), list.canLoadMore()]).toEqual([false, true]);
        await loadMore();
        expect([list.canLoadMore(), list.entries()]).toEqual([false, numbers]);
    });

    it('shows no entry twice, keeps its length, and drops what is gone when its beginning is read anew', async () => {
        await loadMore();
        numbers = [0, 1, 3, 4, 5, 6, 7];
        await list.load();
        expect(list.entries()).toEqual([0, 1, 3, 4, 5, 6]);
        await loadMore();
        expect(list.entries()).toEqual(numbers);
        numbers = [6, 0, 1, 3, 4, 5, 7];
        await list.load();
        expect(list.entries()).toEqual(numbers);
    });

    it('goes back to its beginning for people who want it anew', async () => {
        await loadMore();
        list.startOver();
        await list.load();
        expect(list.entries()).toEqual([1, 2, 3]);
    });

    it('keeps its length after a failure to go back, but goes back with a load that overtakes', async () => {
        await loadMore();
        list.startOver();
        fails = true;
        await expect(list.load()).rejects.toThrow();
        fails = false;
        await list.load();
        expect(list.entries()).toEqual([1, 2, 3, 4, 5, 6]);

        list.startOver();
        const slow = Promise.withResolvers<{ entries: number[]; canLoadMore: boolean }>();
        read.mockImplementationOnce(() => slow.promise);
        const overtaken = list.load();
        await list.load();
        slow.resolve({ entries: [8], canLoadMore: false });
        await overtaken;
        expect(list.entries()).toEqual([1, 2, 3]);
    });

    it.each(['before', 'after'])('passes nothing over when an entry goes %s the site reads the next part', async (time) => {
        const remove = (gone: number) => {
            numbers = numbers.filter((number) => number !== gone);
            list.remove((number) => number === gone);
        };
        await loadMore();
        remove(2);
        await list.load();
        expect(list.entries()).toEqual([1, 3, 4, 5, 6]);

        const answer = Promise.withResolvers<void>();
        read.mockImplementationOnce(async (place) => {
            const start = getStart(place);
            const early = numbers.slice(start, start + 3);
            await answer.promise;

            return { entries: time === 'after' ? early : numbers.slice(start, start + 3), canLoadMore: false };
        });
        const loading = loadMore();
        remove(5);
        answer.resolve();
        await loading;
        while (list.canLoadMore()) {
            await loadMore();
        }
        expect(list.entries().toSorted()).toEqual([1, 3, 4, 6, 7]);
    });

    it('shows the beginning that was asked for last, or an earlier one until it comes', async () => {
        const [first, second] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
        const answer = (number: number, time: Promise<void>) => async () => {
            await time;

            return { entries: [number], canLoadMore: false };
        };
        read.mockImplementationOnce(answer(8, first.promise)).mockImplementationOnce(answer(9, second.promise));
        const loads = [list.load(), list.load()];
        first.resolve();
        await loads[0];
        expect(list.entries()).toEqual([8]);
        second.resolve();
        await loads[1];
        expect(list.entries()).toEqual([9]);
    });

    it('drops what comes for the list before', async () => {
        const late = loadMore();
        list.reset();
        await late;
        expect(list.entries()).toEqual([]);
        numbers = [8, 9];
        await list.load();
        expect([list.entries(), list.canLoadMore()]).toEqual([numbers, false]);
    });
});

it('A list that comes in parts passes nothing over when an entry is gone from the site too', async () => {
    let numbers = [1, 2, 3, 4];
    const list = new CorePagedList(
        async ({ from }) => ({ entries: numbers.slice(from, from + 2), canLoadMore: true }),
        (number) => number,
    );
    await list.load();
    numbers = [1, 3, 4];
    list.remove((number) => number === 2);
    await list.loadMore(() => undefined);
    expect(list.entries()).toEqual([1, 3, 4]);
});
