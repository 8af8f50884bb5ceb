import { inject, Service } from '@angular/core';

import type { SQLiteDBStatement } from '@classes/sqlitedb';
import { CoreSitesProvider } from '@providers/sites';
import { CoreOfflineColumn, CoreOfflineRow, CoreOfflineTable, integer, text } from '@providers/sync/offline-table';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import type { AddonModScormAttemptData, AddonModScormDataEntry, AddonModScormRecord } from './records';

const textOrNull: CoreOfflineColumn<string | null> = { type: 'TEXT' };

export type AddonModScormOfflineAttemptRecord = CoreOfflineRow<AddonModScormOfflineProvider['attempts']>;
export type AddonModScormTrackRecord = CoreOfflineRow<AddonModScormOfflineProvider['tracks']>;

/** A value that an object of a package has reported. */
export interface AddonModScormTrack extends AddonModScormDataEntry {
    scoid: number;
}

/** Sites store what has a dot in its name, and work out the rest. */
export const isReported = (element: string): boolean => element.includes('.');

/**
 * Keeps what is done in packages until the site has it. An attempt that is played has a row here from the start, with what the site
 * knows of it, and loses it once the site has all. So nothing has to change when the connection does, or when the app ends.
 */
@Service()
export class AddonModScormOfflineProvider {
    readonly attempts = new CoreOfflineTable(
        'addon_mod_scorm_attempts',
        {
            scormid: integer,
            attempt: integer,
            courseid: integer,
            timecreated: integer,
            timemodified: integer,
            /** Where the package lies whose window may have closed with something still to tell; empty if none has. */
            played: text,
            /** When the last change was made that this device has, by the count of the player. */
            changed: integer,
            /** Why the site takes nothing of it; empty as long as it did not say so. */
            refusal: text,
        },
        ['scormid', 'attempt'],
        { name: 'AddonModScormOfflineProvider', version: 1 },
    );
    readonly tracks = new CoreOfflineTable(
        'addon_mod_scorm_tracks',
        {
            scormid: integer,
            attempt: integer,
            scoid: integer,
            element: text,
            value: text,
            timemodified: integer,
            /** 1 if the site has this value. */
            synced: integer,
            /** What the site had when this device heard of it last. */
            snapshot: textOrNull,
            /** What was sent since then. Nobody knows whether it arrived. */
            sending: textOrNull,
        },
        ['scormid', 'attempt', 'scoid', 'element'],
    );

    private readonly sites = inject(CoreSitesProvider);
    private readonly time = inject(CoreTimeUtilsProvider);

    /** Takes an attempt into the store, if it is not there, with what the site knows of it. */
    async createNewAttempt(
        scorm: Pick<AddonModScormRecord, 'id' | 'course'>,
        attempt: number,
        data: AddonModScormAttemptData = {},
        siteId?: string,
        played = '',
    ): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        const now = this.time.timestamp();
        if (await this.attempts.has({ scormid: scorm.id, attempt }, siteId)) {
            return;
        }
        await db.executeBatch([
            db.getSqlInsertQuery(this.attempts.name, {
                scormid: scorm.id,
                attempt,
                courseid: scorm.course,
                timecreated: now,
                timemodified: now,
                played,
                changed: 0,
                refusal: '',
            }),
            ...this.getSnapshotQueries(scorm.id, attempt, data),
        ]);
    }

    getAttempts(scormid: number, siteId?: string): Promise<AddonModScormOfflineAttemptRecord[]> {
        return this.attempts
            .getAll({ scormid }, siteId)
            .then((attempts) => attempts.sort((one, other) => one.attempt - other.attempt));
    }

    getAllAttempts(siteId?: string): Promise<AddonModScormOfflineAttemptRecord[]> {
        return this.attempts.getAll({}, siteId);
    }

    getTracks(scormid: number, attempt: number, siteId?: string): Promise<AddonModScormTrackRecord[]> {
        return this.tracks.getAll({ scormid, attempt }, siteId);
    }

    /** The objects of which the site lacks something. */
    async getWaitingScos(scormid: number, attempt: number, siteId?: string): Promise<number[]> {
        const tracks = await this.tracks.getAll({ scormid, attempt, synced: 0 }, siteId);

        return [...new Set(tracks.map(({ scoid }) => scoid))];
    }

    async updateAttempt(
        { scormid, attempt }: Pick<AddonModScormOfflineAttemptRecord, 'scormid' | 'attempt'>,
        change: Partial<Pick<AddonModScormOfflineAttemptRecord, 'played' | 'refusal'>>,
        siteId?: string,
    ): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.updateRecords(this.attempts.name, { ...change, timemodified: this.time.timestamp() }, { scormid, attempt });
    }

    /** Stores what a package has reported: all of it or nothing. */
    async saveTracks(
        { id, forcecompleted }: Pick<AddonModScormRecord, 'id' | 'forcecompleted'>,
        attempt: number,
        tracks: readonly AddonModScormTrack[],
        siteId?: string,
        changed = 0,
    ): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        const saved = forcecompleted ? completeScored(tracks, await this.getTracks(id, attempt, siteId)) : tracks;
        const { name } = this.tracks;
        await db.executeBatch([
            [
                `UPDATE ${this.attempts.name} SET changed = max(changed, ?) WHERE scormid = ? AND attempt = ?`,
                [changed, id, attempt],
            ],
            ...saved.map(({ scoid, element, value }): SQLiteDBStatement => [
                `INSERT INTO ${name} (scormid, attempt, scoid, element, value, timemodified, synced) VALUES (?, ?, ?, ?, ?, ?, 0) ` +
                    'ON CONFLICT (scormid, attempt, scoid, element) DO ' +
                    // An object starts once.
                    (element === 'x.start.time'
                        ? 'NOTHING'
                        : 'UPDATE SET value = excluded.value, timemodified = excluded.timemodified, ' +
                          'synced = (snapshot IS excluded.value AND sending IS NULL)'),
                [id, attempt, scoid, element, value, this.time.timestamp()],
            ]),
        ]);
    }

    /**
     * Stores what was left in the player when windows closed. It may be of several attempts, and a copy that is older than what this
     * device has.
     */
    async saveLastWords(
        scormid: number,
        tracks: readonly (AddonModScormTrack & { attempt: number })[],
        changed: number,
        siteId?: string,
    ): Promise<void> {
        const left = Map.groupBy(tracks, ({ attempt }) => attempt);
        for (const row of await this.getAttempts(scormid, siteId)) {
            if (left.has(row.attempt) && changed > row.changed) {
                await this.saveTracks({ id: scormid }, row.attempt, left.get(row.attempt)!, siteId, changed);
            }
        }
    }

    /** Notes that what waits of an object is sent now, and gives it. */
    async noteSending(scormid: number, attempt: number, scoid: number, siteId?: string): Promise<AddonModScormDataEntry[]> {
        const db = await this.sites.getSiteDb(siteId);
        const object = { scormid, attempt, scoid };
        await db.execute(
            `UPDATE ${this.tracks.name} SET sending = value WHERE scormid = ? AND attempt = ? AND scoid = ? AND synced = 0`,
            [scormid, attempt, scoid],
        );
        const tracks = await this.tracks.getAll(object, siteId);

        return tracks.flatMap(({ element, sending }) => (sending === null ? [] : [{ element, value: sending }]));
    }

    /** Notes that the site has taken what was being sent, or refused it. What has changed since then goes on waiting. */
    async noteSent(scormid: number, attempt: number, scoid: number, wasTaken: boolean, siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        const taken = wasTaken ? 'snapshot = sending, synced = (value IS sending), ' : '';
        await db.execute(
            `UPDATE ${this.tracks.name} SET ${taken}sending = NULL ` +
                'WHERE scormid = ? AND attempt = ? AND scoid = ? AND sending IS NOT NULL',
            [scormid, attempt, scoid],
        );
    }

    /** Notes what the site has of an attempt, while nothing is on its way. What waits to be sent stays as it is. */
    async setAttemptSnapshot(scormid: number, attempt: number, data: AddonModScormAttemptData, siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.executeBatch([
            [`UPDATE ${this.tracks.name} SET sending = NULL WHERE scormid = ? AND attempt = ?`, [scormid, attempt]],
            ...this.getSnapshotQueries(scormid, attempt, data),
        ]);
    }

    /**
     * Gives attempts other numbers, all at once, since one may take the number of another. To the site they are new then, so all of
     * them is sent.
     *
     * @param numbers The new ones by the old ones.
     */
    async changeAttemptNumbers(scormid: number, numbers: ReadonlyMap<number, number>, siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        const tables = [this.attempts.name, this.tracks.name];
        const move = (from: number, to: number): SQLiteDBStatement[] =>
            tables.map((table) => [`UPDATE ${table} SET attempt = ? WHERE scormid = ? AND attempt = ?`, [to, scormid, from]]);
        await db.executeBatch([
            ...[...numbers].flatMap(([from, to]) => move(from, -to)),
            ...[...numbers.values()].flatMap((to): SQLiteDBStatement[] => [
                [
                    `UPDATE ${this.tracks.name} SET synced = 0, snapshot = NULL, sending = NULL WHERE scormid = ? AND attempt = ?`,
                    [scormid, -to],
                ],
                ...move(-to, to),
            ]),
        ]);
    }

    async deleteAttempt(scormid: number, attempt: number, siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.executeBatch(
            [this.tracks.name, this.attempts.name].map((table) => [
                `DELETE FROM ${table} WHERE scormid = ? AND attempt = ?`,
                [scormid, attempt],
            ]),
        );
    }

    private getSnapshotQueries(scormid: number, attempt: number, data: AddonModScormAttemptData): SQLiteDBStatement[] {
        const now = this.time.timestamp();

        return Object.values(data).flatMap(({ scoid, userdata }) =>
            Object.entries(userdata)
                .filter(([element]) => isReported(element))
                .map(([element, value]): SQLiteDBStatement => [
                    `INSERT INTO ${this.tracks.name} (scormid, attempt, scoid, element, value, timemodified, synced, snapshot) ` +
                        'VALUES (?1, ?2, ?3, ?4, ?5, ?6, 1, ?5) ON CONFLICT (scormid, attempt, scoid, element) DO UPDATE SET ' +
                        'value = CASE WHEN synced THEN excluded.value ELSE value END, snapshot = excluded.value, ' +
                        'synced = (synced OR value IS excluded.value)',
                    [scormid, attempt, scoid, element, String(value ?? ''), now],
                ]),
        );
    }
}

/** A site may count an object as completed once it has a score, whatever the object says. */
function completeScored(
    tracks: readonly AddonModScormTrack[],
    known: readonly AddonModScormTrackRecord[],
): readonly AddonModScormTrack[] {
    const find = (scoid: number, element: string) =>
        [...known, ...tracks].findLast((track) => track.scoid === scoid && track.element === element)?.value;
    const completed = [...new Set(tracks.map(({ scoid }) => scoid))].filter(
        (scoid) => find(scoid, 'cmi.core.lesson_status') === 'incomplete' && find(scoid, 'cmi.core.score.raw'),
    );

    return [...tracks, ...completed.map((scoid) => ({ scoid, element: 'cmi.core.lesson_status', value: 'completed' }))];
}
