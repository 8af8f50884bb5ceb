import { inject, Service } from '@angular/core';
import { Dayjs } from 'dayjs';

import { CoreSitesProvider } from '@providers/sites';

import { AddonCalendarProvider, AddonCalendarReadOptions } from './calendar';
import { sortEvents } from './calendar-helper';
import { AddonCalendarEvent, AddonCalendarMonth } from './records';

const isOn = ({ timestart, timeduration }: AddonCalendarEvent, day: Dayjs): boolean => {
    const [start, end] = [day.unix(), day.add(1, 'day').unix()];

    return timestart < end && (timestart >= start || timestart + (timeduration || 0) > start);
};

/** Whether an event lies wholly beside a day. One that ends as the day begins may be told with either. */
const isBeside = ({ timestart, timeduration }: AddonCalendarEvent, day: Dayjs): boolean =>
    timestart >= day.add(1, 'day').unix() || timestart + (timeduration || 0) < day.unix();

function collect(day: Dayjs, events: AddonCalendarEvent[]): AddonCalendarEvent[] {
    const found = new Map(events.filter((event) => isOn(event, day)).map((event) => [event.id, event]));

    return sortEvents([...found.values()]);
}

/**
 * Tells which events take place on the days of this device. Sites count days by the time zone in the user's profile, which is another
 * one for those who travel, while all times in the app are those of the device.
 */
@Service()
export class AddonCalendarDeviceDays {
    private readonly calendar = inject(AddonCalendarProvider);
    private readonly sites = inject(CoreSitesProvider);
    /** Accounts whose days are others on the site. Only events that lie beside the day with which they came tell. */
    private readonly abroad = new Set<string>();

    async getMonth(month: Dayjs, options: AddonCalendarReadOptions = {}): Promise<AddonCalendarMonth> {
        const read = (shown: Dayjs) => this.calendar.getMonthlyEvents(shown.year(), shown.month() + 1, options);
        const answer = await read(month);
        const days = answer.weeks.flatMap((week) => week.days);
        const isAbroad = this.learn(
            days.some(({ mday, events }) => events.some((event) => isBeside(event, month.date(mday)))),
            options.siteId,
        );
        if (isAbroad) {
            // What is early on the first day here may be late on the last day of the month before there.
            const others = await this.readNeighbours((step) => read(month.add(step, 'month')));
            const all = [answer, ...others].flatMap(({ weeks }) =>
                weeks.flatMap((week) => week.days.flatMap(({ events }) => events)),
            );
            days.forEach((day) => (day.events = collect(month.date(day.mday), all)));
        }

        return answer;
    }

    async getDay(day: Dayjs, options: AddonCalendarReadOptions = {}): Promise<AddonCalendarEvent[]> {
        const read = (shown: Dayjs) => this.calendar.getDayEvents(shown.year(), shown.month() + 1, shown.date(), options);
        const events = await read(day);
        const isAbroad = this.learn(
            events.some((event) => isBeside(event, day)),
            options.siteId,
        );

        return isAbroad
            ? collect(day, [...events, ...(await this.readNeighbours((step) => read(day.add(step, 'day')))).flat()])
            : events;
    }

    async invalidateMonth(month: Dayjs, siteId: string): Promise<void> {
        const months = this.withNeighbours(siteId, (step) => month.add(step, 'month'));
        const keys = months.map((shown) => this.calendar.getMonthCacheKey(shown.year(), shown.month() + 1));
        await this.calendar.invalidateKeys(keys, siteId);
    }

    async invalidateDay(day: Dayjs, siteId: string): Promise<void> {
        const days = this.withNeighbours(siteId, (step) => day.add(step, 'day'));
        const keys = days.map((shown) => this.calendar.getDayCacheKey(shown.year(), shown.month() + 1, shown.date()));
        await this.calendar.invalidateKeys(keys, siteId);
    }

    private learn(isAbroad: boolean, siteId = this.sites.getCurrentSiteId()): boolean {
        if (isAbroad) {
            this.abroad.add(siteId);
        }

        return this.abroad.has(siteId);
    }

    /** Those that cannot be read matter less than what was asked for. */
    private async readNeighbours<T>(read: (step: number) => Promise<T>): Promise<T[]> {
        const answers = await Promise.allSettled([read(-1), read(1)]);

        return answers.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []));
    }

    private withNeighbours(siteId: string, get: (step: number) => Dayjs): Dayjs[] {
        return (this.abroad.has(siteId) ? [0, -1, 1] : [0]).map(get);
    }
}
