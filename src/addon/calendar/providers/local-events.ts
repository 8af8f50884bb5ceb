import { Service } from '@angular/core';

import type { SQLiteDB, SQLiteDBRecord } from '@classes/sqlitedb';
import { CoreOfflineColumn, CoreOfflineTable, integer, json } from '@providers/sync/offline-table';
import { promiseWorks } from '@providers/utils/promises';

import { AddonCalendarEvent } from './records';

/** Tables of earlier versions, the latest first. */
const OLD_TABLES = ['addon_calendar_events_2', 'addon_calendar_events'];

const toRow = (event: AddonCalendarEvent) => ({ id: event.id, repeatid: event.repeatid ?? null, event });

/** Keeps copies of the events that people have seen, for when the site cannot be asked about one. */
@Service()
export class AddonCalendarLocalEventsProvider {
    private readonly table = new CoreOfflineTable(
        'addon_calendar_events_3',
        { id: integer, repeatid: integer as CoreOfflineColumn<number | null>, event: json<AddonCalendarEvent>() },
        ['id'],
        { name: 'AddonCalendarProvider', version: 3, migrate: (db, oldVersion) => this.migrate(db, oldVersion) },
    );

    async find(id: number, siteId?: string): Promise<AddonCalendarEvent | undefined> {
        const [row] = await this.table.getAll({ id }, siteId);

        return row?.event;
    }

    /** All events of the series that an event is one of, as far as they are known; the event itself if it is alone. */
    async findSeries(id: number, siteId?: string): Promise<AddonCalendarEvent[]> {
        const event = await this.find(id, siteId);
        const rows = event?.repeatid ? await this.table.getAll({ repeatid: event.repeatid }, siteId) : [];

        return event ? [event, ...rows.map((row) => row.event).filter((other) => other.id !== id)] : [];
    }

    /** The copies of some events, by their ids. */
    async findAll(events: readonly { id: number }[], db: SQLiteDB): Promise<Map<number, AddonCalendarEvent>> {
        const records = await db.getRecordsList(
            this.table.name,
            'id',
            events.map(({ id }) => id),
        );

        return new Map(records.map((record) => this.table.toRow(record)).map(({ id, event }) => [id, event]));
    }

    async keep(events: readonly AddonCalendarEvent[], db: SQLiteDB): Promise<void> {
        await db.insertRecords(
            this.table.name,
            events.map((event) => this.table.toRecord(toRow(event)) as SQLiteDBRecord),
        );
    }

    async getAll(siteId?: string): Promise<AddonCalendarEvent[]> {
        return (await this.table.getAll({}, siteId)).map(({ event }) => event);
    }

    async delete(ids: readonly number[], db: SQLiteDB): Promise<void> {
        await db.deleteRecordsList(this.table.name, 'id', ids);
    }

    /** What cannot be moved is read from the site again. */
    private async migrate(db: SQLiteDB, oldVersion: number): Promise<void> {
        if (oldVersion >= 3) {
            return;
        }
        try {
            const exists = await Promise.all(OLD_TABLES.map((name) => promiseWorks(db.tableExists(name))));
            const table = OLD_TABLES.find((_, index) => exists[index]);
            if (table) {
                const events = await db.getAllRecords<AddonCalendarEvent>(table);
                await this.keep(events, db);
                await db.dropTable(table);
            }
        } catch {
            // The old table stays, and harms nobody.
        }
    }
}
