import { inject, Service } from '@angular/core';
import dayjs from 'dayjs';

import type { CoreCoursesCategory } from '@core/courses/providers/records';
import { CoreSitesProvider } from '@providers/sites';

import { AddonCalendarProvider } from './calendar';
import { AddonCalendarHelperProvider, EVENT_ICONS, getEmptyMonth } from './calendar-helper';
import type {
    AddonCalendarEvent,
    AddonCalendarEventType,
    AddonCalendarFilter,
    AddonCalendarMonth,
    AddonCalendarShownEvent,
} from './records';

/** An event as scripts show it. */
interface AddonCalendarFormattedEvent extends AddonCalendarShownEvent {
    eventIcon?: string;
    formattedType?: AddonCalendarEventType;
}

/** What scripts of sites find in `AddonCalendarHelperProvider` besides its own operations. */
@Service()
export class AddonCalendarHelperProviderForScripts {
    private readonly calendar = inject(AddonCalendarProvider);
    private readonly helper = inject(AddonCalendarHelperProvider);
    private readonly sites = inject(CoreSitesProvider);

    /** Whether the user may create events. Never fails. */
    canEditEvents(courseId?: number, siteId?: string): Promise<boolean> {
        return this.calendar.canCreateEvents(courseId, siteId);
    }

    /** Adds to an event what screens show of it. */
    formatEventData(event: AddonCalendarEvent): void {
        const formatted = this.helper.formatEvent(event);
        Object.assign(event, formatted, {
            eventIcon: formatted.moduleIcon ?? EVENT_ICONS[formatted.type],
            formattedType: formatted.type,
        });
    }

    getFilteredEvents(
        events: AddonCalendarFormattedEvent[],
        filter: AddonCalendarFilter,
        categories: Record<number, CoreCoursesCategory>,
    ): AddonCalendarFormattedEvent[] {
        const byId = new Map(Object.values(categories).map((category) => [category.id, category]));

        return this.helper.filterEvents(events, filter, byId);
    }

    /** The days of a month without events. */
    async getOfflineMonthWeeks(year: number, month: number, siteId?: string): Promise<AddonCalendarMonth> {
        return getEmptyMonth(dayjs(new Date(year, month - 1, 1)), await this.helper.getFirstDayOfWeek(siteId));
    }

    /** Has all views read their events anew. */
    refreshAfterChangeEvents(_changes: unknown, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        return this.calendar.invalidateAllEvents(siteId);
    }

    refreshAfterChangeEvent(_event: AddonCalendarEvent, _repeated?: number, siteId?: string): Promise<void> {
        return this.refreshAfterChangeEvents([], siteId);
    }
}
