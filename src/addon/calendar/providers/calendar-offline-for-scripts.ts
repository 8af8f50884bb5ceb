import { inject, Service } from '@angular/core';

import {
    type AddonCalendarOfflineDeletedEvent,
    type AddonCalendarOfflineEvent,
    AddonCalendarOfflineProvider,
} from './calendar-offline';
import type { AddonCalendarEventFormData } from './records';

/** An event as scripts fill it in. */
export interface AddonCalendarScriptFormData extends Omit<AddonCalendarEventFormData, 'description'> {
    description?: string | { text: string; format?: number };
    /** Whether `repeats` counts. */
    repeat?: boolean | number;
}

export const readScriptForm = ({
    description = '',
    repeat,
    ...data
}: AddonCalendarScriptFormData): AddonCalendarEventFormData => ({
    ...data,
    location: data.location ?? '',
    description: typeof description === 'string' ? description : description.text,
    repeats: (repeat ?? data.repeats) ? data.repeats : undefined,
});

/** What scripts of sites find in `AddonCalendarOfflineProvider` besides its own operations. */
@Service()
export class AddonCalendarOfflineProviderForScripts {
    private readonly offline = inject(AddonCalendarOfflineProvider);

    async saveEvent(
        eventId: number | undefined,
        data: AddonCalendarScriptFormData,
        _timeCreated?: number,
        siteId?: string,
    ): Promise<AddonCalendarOfflineEvent> {
        const row = await this.offline.createEvent(eventId, readScriptForm(data), siteId);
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

    /** Takes back a deletion that the site has not heard of. */
    unmarkDeleted(id: number, siteId?: string): Promise<void> {
        return this.offline.deletions.delete({ id }, siteId);
    }
}
