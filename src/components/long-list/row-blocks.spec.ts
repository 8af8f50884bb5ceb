import { type CoreRowBlock, groupRows } from './row-blocks';

describe('groupRows', () => {
    const group = (rows: readonly number[], before?: Array<CoreRowBlock<number>>) => groupRows(rows, (row) => row, before);
    const range = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => from + index);
    const findHome = (blocks: Array<CoreRowBlock<number>>, row: number) => blocks.find(({ rows }) => rows.includes(row))!.id;

    it('leaves each row in its block, whatever comes before, between and after', () => {
        const before = group(range(0, 40));
        const rows = [...range(-20, 0), ...range(0, 5), 4.5, ...range(5, 20).filter((row) => row !== 7), ...range(20, 60)];
        const after = group(rows, before);

        expect(after.flatMap((block) => block.rows)).toEqual(rows);
        expect(new Set(after.map(({ id }) => id)).size).toBe(after.length);
        for (const row of range(0, 40).filter((known) => known !== 7)) {
            expect(findHome(after, row)).toBe(findHome(before, row));
        }
        expect(Math.max(...after.map((block) => block.rows.length))).toBeLessThan(20);
        // Those that stay as they are need not be drawn anew.
        expect(after).toContain(before[1]);
    });

    it('keeps to the order of rows that changed places', () => {
        const before = group(range(0, 40));
        const moved = [39, ...range(20, 39), ...range(0, 20)];
        const after = group(moved, before);

        expect(after.flatMap((block) => block.rows)).toEqual(moved);
        expect(new Set(after.map(({ id }) => id)).size).toBe(after.length);
    });
});
