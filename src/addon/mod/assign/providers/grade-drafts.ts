import { inject, Service } from '@angular/core';

import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreOfflineTable, integer, json, text } from '@providers/sync/offline-table';
import type { CoreOutboxDraft } from '@providers/sync/outbox';

import { AddonModAssignProvider } from './assign';
import type { AddonModAssignAssign } from './records';
import { getStudentKey, getSubmissionObjectFromAttempt, isBlindMarking } from './statuses';

/** The student, as `getStudentKey` gives it, and the part of the feedback that a draft is for. */
interface DraftKey {
    assignid: number;
    userid: number;
    part: string;
}

/** The part under which it is noted which version of a work was graded. */
export const WORK = 'work';

const createTable = (name: string) =>
    new CoreOfflineTable(name, { assignid: integer, userid: integer, part: text, data: json<unknown>() }, [
        'assignid',
        'userid',
        'part',
    ]);

/** Keeps what graders have begun for a student until the grade is given, also when the app is stopped. */
@Service()
export class AddonModAssignGradeDrafts {
    private readonly table = createTable('addon_mod_assign_grade_drafts');

    /** A grade that the site shows nobody yet, not even who gave it, and what went with it. These are no drafts: the site has them. */
    private readonly given = createTable('addon_mod_assign_given_feedback');

    private readonly assignments = inject(AddonModAssignProvider);

    /**
     * Forms that are open beside a grade, such as that of its comment. Each closes and keeps what it holds when it is called, and gives
     * whether it could.
     */
    readonly openForms = new Set<() => Promise<boolean>>();

    /** What a full device does not take. */
    private readonly unstored = new Map<string, unknown>();

    async get<T>(key: DraftKey, siteId: string): Promise<T | undefined> {
        const name = getName(key, siteId);
        const stored = this.table.get(key, siteId).then(
            ({ data }) => data,
            () => undefined,
        );

        return (this.unstored.has(name) ? this.unstored.get(name) : await stored) as T | undefined;
    }

    /** Whether anything was begun for a student. */
    async has(assignid: number, userid: number, siteId: string): Promise<boolean> {
        const start = getName({ assignid, userid, part: '' }, siteId);

        return [...this.unstored.keys()].some((name) => name.startsWith(start)) || this.table.has({ assignid, userid }, siteId);
    }

    /** Never fails. */
    async put(key: DraftKey, data: unknown, siteId: string): Promise<void> {
        const name = getName(key, siteId);
        this.unstored.set(name, data);
        try {
            await this.table.put({ ...key, data }, siteId);
            if (this.unstored.get(name) === data) {
                this.unstored.delete(name);
            }
        } catch {
            // It lasts as long as the app does.
        }
    }

    async hasAny(siteId: string): Promise<boolean> {
        return (await this.table.getAll({}, siteId)).length > 0;
    }

    /** Notes what the site has taken for an attempt. */
    async keepGiven(key: DraftKey, data: object, attempt: number, siteId: string): Promise<void> {
        await this.given.put({ ...key, data: { ...data, attempt } }, siteId);
    }

    /** When each work that was graded here had been changed last, by what `getStudentKey` gives. */
    async getGradedVersions(assignid: number, siteId: string): Promise<ReadonlyMap<number, number>> {
        const rows = await this.given.getAll({ assignid, part: WORK }, siteId);

        return new Map(rows.map(({ userid, data }) => [userid, (data as { version: number }).version]));
    }

    /** What was given here to the last attempt, if the site does not show graders what it has. */
    async getHidden<T>(assign: AddonModAssignAssign, userId: number, part: string, siteId: string): Promise<T | undefined> {
        const key = { assignid: assign.id, userid: getStudentKey(assign, userId), part };
        const given = await this.given.get(key, siteId).catch(() => undefined);
        if (!given) {
            return undefined;
        }
        const data = given.data as T & { attempt: number };
        const { feedback, lastattempt } = await this.assignments.getSubmissionStatus(assign.id, {
            userId,
            isBlind: isBlindMarking(assign),
            cmId: assign.cmid,
            siteId,
            readingStrategy: CoreSitesReadingStrategy.PreferCache,
        });
        const last = getSubmissionObjectFromAttempt(assign, lastattempt)?.attemptnumber ?? 0;

        return feedback?.grade || data.attempt !== last ? undefined : data;
    }

    /** Has what was begun, or given, go on under the ids that students have now. What came under these since stays. */
    async follow(assign: AddonModAssignAssign, siteId: string): Promise<void> {
        const tables = [this.table, this.given];
        const rows = await Promise.all(tables.map((table) => table.getAll({ assignid: assign.id }, siteId)));
        const isRevealed = !isBlindMarking(assign) && rows.flat().some(({ userid }) => userid < 0);
        const revealed = isRevealed ? await this.assignments.getRevealedUsers(assign.id, siteId) : undefined;
        for (const [table, { data, ...key }] of tables.flatMap((from, index) => rows[index].map((row) => [from, row] as const))) {
            const userid = revealed?.get(-key.userid) ?? key.userid;
            if (userid === key.userid) {
                continue;
            }
            if (await table.has({ ...key, userid }, siteId)) {
                await table.delete(key, siteId);
            } else {
                await table.replace(key, { ...key, userid, data }, siteId);
            }
        }
    }

    /** Leaves all that was begun for a student to who sends the grade: given once more, it would count for another attempt. */
    async handOver(assignid: number, userid: number, siteId: string): Promise<CoreOutboxDraft> {
        // A grade can be given also where nothing can be stored.
        const drafts = await this.table.getAll({ assignid, userid }, siteId).catch(() => []);

        return {
            removal: [[`DELETE FROM ${this.table.name} WHERE assignid = ? AND userid = ?`, [assignid, userid]]],
            restore: async () => void (await Promise.all(drafts.map(({ data, ...key }) => this.put(key, data, siteId)))),
        };
    }

    async discard(key: DraftKey, siteId: string): Promise<void> {
        this.unstored.delete(getName(key, siteId));
        await this.table.delete(key, siteId);
    }
}

const getName = ({ assignid, part, userid }: DraftKey, siteId: string) => [siteId, assignid, userid, part].join('#');
