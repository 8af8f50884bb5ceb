import { inject, Service } from '@angular/core';
import dayjs, { Dayjs } from 'dayjs';

import { CoreOutboxStoredAnswers } from '@providers/sync/outbox';

import { AddonCalendarProvider } from './calendar';
import { sortEvents } from './calendar-helper';
import { AddonCalendarChange, AddonCalendarEvent, AddonCalendarMonth } from './records';

/** No event that people make lasts longer; a wrong end must not keep the device busy. */
const MAX_DAYS = 366;

function getDays(event: AddonCalendarEvent | undefined): Dayjs[] {
    const days: Dayjs[] = [];
    if (event) {
        const end = (event.timestart + (event.timeduration || 0)) * 1000;
        let day = dayjs(event.timestart * 1000).startOf('day');
        do {
            days.push(day);
            day = day.add(1, 'day');
            // What ends at midnight does not reach into the next day.
        } while (day.valueOf() < end && days.length < MAX_DAYS);
    }

    return days;
}

const toKey = (day: Dayjs) => day.format('YYYY-MM-DD');

/** Enters changes of events into what the device keeps of the site's answers. */
@Service()
export class AddonCalendarStoredEvents {
    private readonly calendar = inject(AddonCalendarProvider);

    /** Changes every day and month on which an event was before, or is now. All of them are old from then on. */
    async enter({ id, before, after }: AddonCalendarChange, { siteId, change }: CoreOutboxStoredAnswers): Promise<void> {
        const lookAhead = await this.calendar.getCalendarLookAhead(siteId);
        const current = new Set(getDays(after).map(toKey));
        const update = (events: AddonCalendarEvent[], isThere: boolean) => {
            const others = events.filter((event) => event.id !== id);
            events.splice(0, events.length, ...(after && isThere ? sortEvents([...others, after]) : others));
        };

        const days = new Map([...getDays(before), ...getDays(after)].map((day) => [toKey(day), day]));
        for (const [key, day] of days) {
            const cacheKey = this.calendar.getDayCacheKey(day.year(), day.month() + 1, day.date());
            change<{ events: AddonCalendarEvent[] }>(cacheKey, ({ events }) => update(events, current.has(key)));
        }

        const months = new Map([...days.values()].map((day) => [day.format('YYYY-MM'), day]));
        for (const [month, first] of months) {
            change<AddonCalendarMonth>(this.calendar.getMonthCacheKey(first.year(), first.month() + 1), ({ weeks }) => {
                for (const { mday, events } of weeks.flatMap((week) => week.days)) {
                    update(events, current.has(`${month}-${String(mday).padStart(2, '0')}`));
                }
            });
        }

        change<{ events: AddonCalendarEvent[] }>(this.calendar.getUpcomingCacheKey(), ({ events }) => {
            const isComing =
                !!after &&
                after.timestart + after.timeduration > dayjs().unix() &&
                after.timestart < dayjs().add(lookAhead, 'day').unix();
            update(events, isComing);
        });
        change<{ event?: AddonCalendarEvent }>(this.calendar.getEventCacheKey(id), (answer) => {
            answer.event = after ?? answer.event;
        });
    }
}
