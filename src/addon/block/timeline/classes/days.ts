import type { AddonBlockTimelineEvent } from '../providers/timeline';

/** A span of days, counted from today; the last one is outside. Without an end it goes on for ever. */
export interface AddonBlockTimelineSpan {
    from: number;
    to?: number;
}

/** What is due on one day. */
export interface AddonBlockTimelineDay {
    /** The local midnight with which it begins, in seconds. */
    dayTimestamp: number;
    isOverdue: boolean;
    isToday: boolean;
    events: AddonBlockTimelineEvent[];
}

/** The local midnight with which a day begins, in seconds. Days are counted, since not all are equally long. */
export function getMidnight(days: number, time: number): number {
    const date = new Date(time);
    date.setHours(0, 0, 0, 0);
    date.setDate(date.getDate() + days);

    return date.getTime() / 1000;
}

/** The events within a span, by day. */
export function groupByDay(
    events: readonly AddonBlockTimelineEvent[],
    { from, to }: AddonBlockTimelineSpan,
    now: number,
): AddonBlockTimelineDay[] {
    const [start, end, today] = [getMidnight(from, now), to === undefined ? Infinity : getMidnight(to, now), getMidnight(0, now)];
    const shown = events.filter(({ timesort }) => timesort >= start && timesort < end);

    return [...Map.groupBy(shown, ({ timesort }) => getMidnight(0, timesort * 1000))]
        .sort(([one], [other]) => one - other)
        .map(([day, ofDay]) => ({ dayTimestamp: day, isOverdue: day < today, isToday: day === today, events: ofDay }));
}
