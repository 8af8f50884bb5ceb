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
