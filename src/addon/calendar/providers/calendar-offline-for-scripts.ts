import { inject, Service } from '@angular/core';

import {
    type AddonCalendarOfflineDeletedEvent,
    type AddonCalendarOfflineEvent,
    AddonCalendarOfflineProvider,
} from './calendar-offline';
import type { AddonCalendarEventFormData } from './records';

/** What scripts of sites find in `AddonCalendarOfflineProvider` besides its own operations. */
@Service()
export class AddonCalendarOfflineProviderForScripts {
    private readonly offline = inject(AddonCalendarOfflineProvider);

    async saveEvent(
        eventId: number | undefined,
        data: AddonCalendarEventFormData,
        _timeCreated?: number,
        siteId?: string,
    ): Promise<AddonCalendarOfflineEvent> {
        const row = await this.offline.createEvent(eventId, data, siteId);
        await this.offline.events.put(row, siteId);

        return row;
    }

    markDeleted(eventId: number, name = '', deleteAll = false, siteId?: string): Promise<void> {
        return this.offline.deletions.put(this.offline.createDeletion(eventId, name, deleteAll), siteId);
    }

    getEvent(id: number, siteId?: string): Promise<AddonCalendarOfflineEvent> {
        return this.offline.events.get({ id }, siteId);
    }

    getDeletedEvent(id: number, siteId?: string): Promise<AddonCalendarOfflineDeletedEvent> {
        return this.offline.deletions.get({ id }, siteId);
    }

    getAllEditedEvents(siteId?: string): Promise<AddonCalendarOfflineEvent[]> {
        return this.offline.events.getAll({}, siteId);
    }

    async getAllEditedEventsIds(siteId?: string): Promise<number[]> {
        return (await this.getAllEditedEvents(siteId)).map(({ id }) => id);
    }

    async getAllDeletedEventsIds(siteId?: string): Promise<number[]> {
        return (await this.offline.deletions.getAll({}, siteId)).map(({ id }) => id);
    }

    /** Those that wait, each once. */
    async getAllEventsIds(siteId?: string): Promise<number[]> {
        const [deleted, edited] = await Promise.all([this.getAllDeletedEventsIds(siteId), this.getAllEditedEventsIds(siteId)]);

        return [...new Set([...deleted, ...edited])];
    }
}
