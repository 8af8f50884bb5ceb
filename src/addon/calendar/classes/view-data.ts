import { inject, signal } from '@angular/core';

import { CoreCoursesCategory } from '@core/courses/providers/records';

import { AddonCalendarProvider } from '../providers/calendar';
import { AddonCalendarHelperProvider, AddonCalendarSpan, AddonCalendarWaiting } from '../providers/calendar-helper';
import { AddonCalendarEvent, AddonCalendarFilter, AddonCalendarShownEvent } from '../providers/records';

/** What every view of the calendar needs beside the events of the site. To be made in a field. */
export class AddonCalendarViewData {
    /** Mostly nothing waits, and then nothing has to be drawn again. */
    private readonly waiting = signal<AddonCalendarWaiting>(
        { events: [], deleted: new Set() },
        { equal: (a, b) => ![a, b].some(({ events, deleted }) => events.length || deleted.size) },
    );
    readonly timeFormat = signal('');

    private readonly categories = signal<ReadonlyMap<number, CoreCoursesCategory>>(new Map());
    private readonly calendar = inject(AddonCalendarProvider);
    private readonly helper = inject(AddonCalendarHelperProvider);

    constructor(private readonly siteId: string) {}

    async load(): Promise<void> {
        // Only filters ask for them, so nobody waits.
        void this.helper.getCategories(this.siteId).then((categories) => this.categories.set(categories));
        // What the user did is on the device, and shows while the site is still asked how to write times.
        await Promise.all([
            this.helper.getWaiting(this.siteId).then((waiting) => this.waiting.set(waiting)),
            this.calendar.getCalendarTimeFormat(this.siteId).then((timeFormat) => this.timeFormat.set(timeFormat)),
        ]);
    }

    /** What the user wants to see of a span, with what they have changed. Follows both when read in a template. */
    getShown(
        events: readonly AddonCalendarEvent[],
        span: AddonCalendarSpan,
        filter: AddonCalendarFilter,
    ): AddonCalendarShownEvent[] {
        const shown = this.helper.mergeEvents(events, this.waiting(), span);

        return filter.filtered ? this.helper.filterEvents(shown, filter, this.categories()) : shown;
    }

    /** Whether the user has changed anything in a span that waits to be sent: also what they moved out of it. */
    hasWaiting(events: readonly AddonCalendarEvent[], span: AddonCalendarSpan): boolean {
        const waiting = this.waiting();
        const ids = new Set([...waiting.deleted, ...waiting.events.map(({ id }) => id)]);

        return events.some(({ id }) => ids.has(id)) || this.helper.mergeEvents([], waiting, span).length > 0;
    }
}
