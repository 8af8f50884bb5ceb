import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

import { AddonCalendarProvider } from './calendar';
import { AddonCalendarOfflineProvider } from './calendar-offline';
import { AddonCalendarSyncProvider } from './calendar-sync';
import { AddonCalendarEventTimes } from './event-times';
import type { AddonCalendarEvent, AddonCalendarEventFormData } from './records';

/** What scripts of sites find in `AddonCalendarProvider` besides its own operations. */
@Service()
export class AddonCalendarProviderForScripts {
    private readonly calendar = inject(AddonCalendarProvider);
    private readonly offline = inject(AddonCalendarOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonCalendarSyncProvider);
    private readonly times = inject(AddonCalendarEventTimes);

    getEventById(id: number, siteId?: string): Promise<AddonCalendarEvent> {
        return this.calendar.getEvent(id, { siteId });
    }

    async formatEventTime(
        event: AddonCalendarEvent,
        format: string,
        useCommonWords = true,
        seenDay?: number,
        showTime?: boolean | number,
    ): Promise<string> {
        return this.times.describe(event, { format, useCommonWords, seenDay: showTime ? event.timestart * 1000 : seenDay });
    }

    /** Gives the event as the site has it, or as it waits. */
    async submitEvent(
        eventId: number | undefined,
        data: AddonCalendarEventFormData,
        _timeCreated?: number,
        _forceOffline?: boolean,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<{ sent: boolean; event: object }> {
        const row = await this.offline.createEvent(eventId, data, siteId);
        const submission = await this.sync.submitRow(row, siteId);

        return submission.sent ? { sent: true, event: submission.answer } : { sent: false, event: row };
    }
}
