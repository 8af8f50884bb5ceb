import type { AddonMessagesDiscussionMessage } from '../providers/records';
import { AddonMessagesTimeline } from './timeline';

describe('AddonMessagesTimeline', () => {
    const day = new Date(2026, 11, 1, 12).getTime();
    const message = (id: number, useridfrom = 3): AddonMessagesDiscussionMessage => ({
        id,
        useridfrom,
        text: `<p>${id}</p>`,
        timecreated: day + id * 1000,
    });
    const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => message(from + index));
    const getIds = (timeline: AddonMessagesTimeline) => timeline.messages().map(({ id, text }) => id ?? text);

    it('takes away only what is missing where it was looked for', () => {
        const timeline = new AddonMessagesTimeline();
        timeline.showNewest({ messages: range(6, 10), canLoadMore: true });
        timeline.showOlder(range(1, 6));
        const rows = timeline.rows();

        expect(timeline.showNewest({ messages: range(6, 10).reverse(), canLoadMore: true })).toBe(false);
        expect(timeline.rows()).toBe(rows);

        const left = range(6, 11).filter(({ id }) => id !== 8);
        timeline.showNewest({ messages: left, canLoadMore: true });
        expect(getIds(timeline)).toEqual([1, 2, 3, 4, 5, 6, 7, 9, 10, 11]);
        // What did not change is not drawn anew.
        expect(timeline.rows()[0]).toBe(rows[0]);

        // Nobody knows what lies between these and those before them.
        expect(timeline.showNewest({ messages: range(80, 82), canLoadMore: true })).toBe(true);
        expect(getIds(timeline)).toEqual([80, 81, 82]);
        timeline.showNewest({ messages: [], canLoadMore: false });
        expect(getIds(timeline)).toEqual([]);
    });

    it('shows what is written once, in one place, until the site has it', () => {
        const timeline = new AddonMessagesTimeline();
        timeline.showNewest({ messages: [message(1)], canLoadMore: false });
        // Both within a moment, however busy the machine is.
        const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
        const first = timeline.startSending('ok', 2);
        const second = timeline.startSending('ok', 2);
        clock.mockRestore();
        const toRow = (timecreated: number) => ({ text: 'ok', useridfrom: 2, conversationid: 5, timecreated, pending: true });
        const rows = [toRow(first.timecreated), toRow(first.timecreated + 1)];
        timeline.showWaiting(rows);
        expect(getIds(timeline)).toEqual([1, 'ok', 'ok']);

        timeline.endSending(first, { ...message(2, 2), text: '<p>ok</p>' });
        timeline.endSending(second, rows[1]);
        timeline.showWaiting([rows[1]]);
        expect(timeline.messages().map(({ key }) => key)).toEqual(['site-1', first.key, second.key]);
        expect(timeline.messages().map(({ sending }) => !!sending)).toEqual([false, false, false]);

        timeline.remove(timeline.messages()[2]);
        expect(getIds(timeline)).toEqual([1, 2]);
    });

    it('begins each day and each writer anew', () => {
        const timeline = new AddonMessagesTimeline();
        const nextDay = { ...message(4, 2), timecreated: day + 24 * 3600 * 1000 };
        timeline.showNewest({ messages: [message(1), message(2), message(3, 2), nextDay], canLoadMore: false });
        const flags = timeline.rows().map((row) => [row.showDate, row.showUserData, row.showTail].map(Number).join(''));
        expect(flags).toEqual(['110', '001', '011', '111']);
    });
});
