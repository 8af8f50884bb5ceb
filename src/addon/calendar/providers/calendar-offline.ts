import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import { CoreOfflineColumn, CoreOfflineRow, CoreOfflineTable, integer, json, text } from '@providers/sync/offline-table';

import { AddonCalendarDuration, AddonCalendarEventFormData, AddonCalendarEventType, AddonCalendarTexts } from './records';

export type AddonCalendarOfflineEvent = CoreOfflineRow<AddonCalendarOfflineProvider['events']>;
export type AddonCalendarOfflineDeletedEvent = CoreOfflineRow<AddonCalendarOfflineProvider['deletions']>;

const integerOrNull: CoreOfflineColumn<number | null> = integer as CoreOfflineColumn<number | null>;

const EVENTS_TABLE = 'addon_calendar_offline_events';

/** Keeps what people do to events until the site knows of it. */
@Service()
export class AddonCalendarOfflineProvider {
    private readonly sites = inject(CoreSitesProvider);
    private lastTime = 0;

    readonly events = new CoreOfflineTable(
        EVENTS_TABLE,
        {
            /** Of an event that the site does not have, the negative of the time when it was made, in milliseconds. */
            id: integer,
            name: text,
            /** Seconds. */
            timestart: integer,
            eventtype: text as CoreOfflineColumn<AddonCalendarEventType>,
            categoryid: integerOrNull,
            courseid: integerOrNull,
            groupcourseid: integerOrNull,
            groupid: integerOrNull,
            /** HTML. */
            description: text,
            location: text,
            duration: integer as CoreOfflineColumn<AddonCalendarDuration>,
            /** Seconds. */
            timedurationuntil: integerOrNull,
            timedurationminutes: integerOrNull,
            /** How many events a new series has. */
            repeats: integerOrNull,
            /** The series that a changed event is one of, and 1 if all of it changes. */
            repeatid: integerOrNull,
            repeateditall: integer,
            filtered: json<AddonCalendarTexts | null>(),
            shown: json<AddonCalendarEventFormData | null>(),
            userid: integer,
            /**
             * When it was saved, in milliseconds. A change of a whole series keeps its place when it is corrected: it would move the
             * dates that were moved after it once more.
             */
            timecreated: integer,
        },
        ['id'],
    );

    readonly deletions = new CoreOfflineTable(
        'addon_calendar_offline_deletions',
        {
            id: integer,
            name: text,
            /** 1 if all events of the series are to go. */
            repeat: integer,
            /** Milliseconds. */
            timemodified: integer,
        },
        ['id'],
    );

    /** @param eventId Nothing for a new event. */
    async createEvent(
        eventId: number | undefined,
        data: AddonCalendarEventFormData,
        siteId?: string,
    ): Promise<AddonCalendarOfflineEvent> {
        const site = await this.sites.getSite(siteId);
        // No two events may have the same.
        const now = (this.lastTime = Math.max(Date.now(), this.lastTime + 1));
        const isOfAll = eventId && data.repeateditall;
        const [corrected] = isOfAll ? await this.events.getAll({ id: eventId, repeateditall: 1 }, siteId) : [];

        return {
            id: eventId || -now,
            name: data.name,
            timestart: data.timestart,
            eventtype: data.eventtype,
            categoryid: data.categoryid || null,
            courseid: data.courseid || null,
            groupcourseid: data.groupcourseid || null,
            groupid: data.groupid || null,
            description: data.description,
            location: data.location,
            duration: data.duration,
            timedurationuntil: data.timedurationuntil ?? null,
            timedurationminutes: data.timedurationminutes ?? null,
            repeats: data.repeats ?? null,
            repeatid: data.repeatid ?? null,
            repeateditall: Number(!!data.repeateditall),
            filtered: data.filtered ?? null,
            shown: data.shown ?? null,
            userid: site.getUserId(),
            timecreated: corrected?.timecreated ?? now,
        };
    }

    /** The form's values that made a row. */
    toFormData(row: AddonCalendarOfflineEvent): AddonCalendarEventFormData {
        return {
            name: row.name,
            timestart: row.timestart,
            eventtype: row.eventtype,
            categoryid: row.categoryid ?? undefined,
            courseid: row.courseid ?? undefined,
            groupcourseid: row.groupcourseid ?? undefined,
            groupid: row.groupid ?? undefined,
            description: row.description,
            location: row.location,
            duration: row.duration,
            timedurationuntil: row.timedurationuntil ?? undefined,
            timedurationminutes: row.timedurationminutes ?? undefined,
            repeats: row.repeats ?? undefined,
            repeatid: row.repeatid ?? undefined,
            repeateditall: row.repeateditall === 1,
            filtered: row.filtered ?? undefined,
            shown: row.shown ?? undefined,
        };
    }

    /**
     * The texts of a changed event as they are to be: those that the user left alone are as people wrote them, with all their languages.
     *
     * @param written The texts before the change.
     */
    getTexts(
        { filtered, name, description, location }: AddonCalendarOfflineEvent,
        written: AddonCalendarTexts,
    ): AddonCalendarTexts {
        return {
            name: name === filtered?.name ? written.name : name,
            description: description === filtered?.description ? written.description : description,
            location: location === filtered?.location ? written.location : location,
        };
    }

    createDeletion(id: number, name: string, deleteAll: boolean): AddonCalendarOfflineDeletedEvent {
        return { id, name, repeat: Number(deleteAll), timemodified: Date.now() };
    }

    async hasOfflineData(siteId?: string): Promise<boolean> {
        const rows = await Promise.all([this.events.getAll({}, siteId), this.deletions.getAll({}, siteId)]);

        return rows.some(({ length }) => length > 0);
    }

    /** Takes back what was made or changed offline. */
    deleteEvent(id: number, siteId?: string): Promise<void> {
        return this.events.delete({ id }, siteId);
    }
}
