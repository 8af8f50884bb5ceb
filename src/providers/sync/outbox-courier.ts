import type { SQLiteDBStatement } from '@classes/sqlitedb';

import { askSite, isSameWork } from './arrival';
import type { CoreSyncBaseProvider } from './base-sync';
import type { CoreOutboxDescription, CoreOutboxOptions, CoreOutboxSending } from './outbox';
import { OutboxNote, OutboxRows, OutboxUploads } from './outbox-rows';
import { CoreEvents } from '../events';
import type { CoreStoredAnswerChange } from '../site';
import { CoreConcernedAnswers, CoreSiteChange } from '../site/concerned';
import { CoreSiteClock } from '../site-clock';
import { CoreSites, CoreSitesReadingStrategy } from '../sites';
import { CoreSync, CoreSyncProvider } from '../sync';
import type { CoreLoggerInstance } from '../logger';
import { describeError } from '../utils/secrets';
import { CoreTextUtils } from '../utils/text';
import { CoreWSError } from '../ws/error';
import { uploadsEnd } from '../ws/transfers';

/** Sites empty their draft areas after some days, so what was uploaded longer ago is uploaded again. */
const UPLOADS_LIFETIME = 24 * 60 * 60 * 1000;

/** How one try to send a parcel ended. */
export interface OutboxDelivery<Row, Answer> {
    taken: Row[];
    /** Whether an earlier version turned out to be on the site, in place of which a newer one waits. */
    hasSettled: boolean;
    /** With whether the site has an earlier version, and what the user is to be told, if anything. */
    refused: { row: Row; error: unknown; wasTaken: boolean; warning?: string }[];
    /** Why rows wait for another try. */
    failures: unknown[];
    /** Whether a row was changed while it was being sent, and waits again. */
    remains: boolean;
    answer?: Answer;
}

/** What became of a row of which the site was asked. */
export type OutboxFate =
    /** It is on the site, and has left its table. */
    | 'arrived'
    /** The site has an earlier version. This one waits. */
    | 'changed'
    /** The site has nothing of it. */
    | 'absent'
    /** The site could not be asked. */
    | 'unknown';

/** A row that is not in the table, and was sent without an answer. */
export type OutboxUnsure<Row> = Pick<OutboxNote<Row>, 'content' | 'newest' | 'departed'>;

/** What a row turned out to be on the site. */
interface OutboxArrival<Answer> {
    id?: number;
    answer?: Answer;
    /** Whether something is left to do. */
    isPart?: boolean;
}

/** Gives nothing for a row of which nobody is to be told. */
export type DescribeRow<Row extends object> = (row: Row, siteId: string) => Promise<CoreOutboxDescription | undefined>;

/** Whether the site may have a row, or has it, while it still stands in its table. */
const isUnsettled = ({ state }: Pick<OutboxNote<unknown>, 'state'>): boolean => state === 'sent' || state === 'taken';

/** Takes parcels of one account to the site, and notes what became of each row. */
export class OutboxCourier<Row extends object, Answer> {
    constructor(
        private readonly owner: CoreSyncBaseProvider,
        private readonly options: CoreOutboxOptions<Row, Answer>,
        private readonly rows: OutboxRows<Row>,
        private readonly siteId: string,
        private readonly logger: CoreLoggerInstance,
        /** What is sent without being stored always is. */
        private readonly isAwaited: (row: Row) => boolean = () => true,
    ) {}

    /** @param describe What to tell the user later about a row that the site refuses. */
    async deliver(parcel: Row[], describe: DescribeRow<Row>): Promise<OutboxDelivery<Row, Answer>> {
        const delivery: OutboxDelivery<Row, Answer> = { taken: [], hasSettled: false, refused: [], failures: [], remains: false };
        const notes = new Map<Row, OutboxNote<Row> | undefined>();

        for (const listed of parcel) {
            // The list may be old by now.
            const row = await this.rows.getCurrent(listed);
            const note = row && (await this.rows.getNote(row));

            if (row && !(note && isUnsettled(note) && (await this.settleArrived(note, delivery)))) {
                notes.set(row, note);
            }
        }

        const waiting = [...notes.keys()];
        if (waiting.length) {
            await this.send(waiting, notes, describe, delivery);
        }

        return delivery;
    }

    /**
     * Sends a row that is not in the table. Fails with whatever keeps it from the site.
     *
     * @param unsure Given if something was sent in its place before without an answer. Whoever tries again must not say it twice.
     * @param note Takes what is to be given as `unsure` next time.
     */
    async deliverUnstored(
        row: Row,
        unsure: OutboxUnsure<Row> | undefined,
        note: (unsure?: OutboxUnsure<Row>) => void,
    ): Promise<Answer> {
        const arrived = unsure && (await this.findArrived({ ...unsure, content: row }));
        const answer =
            arrived && !arrived.isPart ? (arrived.answer as Answer) : await this.sendUnstored(row, unsure, !!arrived, note);
        note();
        try {
            await this.enterTaken(row, await this.readBack(row, answer), async (statements) => {
                await this.rows.run([...statements, ...this.makeClaim(row, answer)]);
            });
            await this.options.cleanUp?.(row, this.siteId);
        } catch (error) {
            // The site has it, which is what counts.
            this.logger.error(`Cannot enter a row of ${this.options.table.name}`, describeError(error));
        }

        return answer;
    }

    private async sendUnstored(
        row: Row,
        unsure: OutboxUnsure<Row> | undefined,
        wasTaken: boolean,
        note: (unsure?: OutboxUnsure<Row>) => void,
    ): Promise<Answer> {
        const refusals: unknown[] = [];
        const sent: OutboxUnsure<Row> = { content: row, newest: await this.findNewest(row), departed: null };
        const sending = this.createSending([row], {
            wasTaken: wasTaken || (!!unsure && (await this.isReached(unsure.content))),
            once: (_name, step) => step(),
            refuse: (_row, error) => refusals.push(error),
        });
        let answer: Answer;
        try {
            const site = await CoreSites.instance.getSite(this.siteId);
            answer = await site.watchChanges(
                async () => void (sent.departed ??= this.getTime()),
                () => this.options.send(row, sending),
            );
        } catch (error) {
            if (this.owner.isRefusal(error)) {
                note();
                throw error;
            }
            if (sent.departed === null) {
                throw error;
            }
            note(sent);
            const arrived = await this.findArrived(sent).catch(() => undefined);
            if (!arrived || arrived.isPart) {
                throw error;
            }
            answer = arrived.answer as Answer;
        }
        if (refusals.length) {
            note();
            throw refusals[0];
        }

        return answer;
    }

    /**
     * Removes what belongs to rows that went when the app was stopped too early.
     *
     * @param isBeingEdited Whether a new row may be in the making, whose files are there before the row is.
     */
    async cleanUpLeftovers(isBeingEdited: (row: Row) => boolean): Promise<void> {
        for (const row of await this.rows.getLeftovers()) {
            if (isBeingEdited(row)) {
                continue;
            }

            if (await this.rows.getCurrent(row)) {
                // A new row has the same key, and may have taken over what belonged to the old one.
                await this.rows.forget(row).catch(() => undefined);
            } else {
                await this.cleanUp(row);
            }
        }
    }

    /**
     * Finds out what became of a row before it is changed or given up.
     *
     * @param isWanted Whether somebody still waits to hear it. If not, the row stays as it is.
     */
    async settle(row: Row, isWanted = (): boolean => true): Promise<OutboxFate> {
        const note = await this.rows.getNote(row);
        if (!note || !isUnsettled(note)) {
            return note?.state === 'changed' && note.wasTaken ? 'changed' : 'absent';
        }
        try {
            const arrived = await this.findArrived(note);
            if (!isWanted()) {
                return 'unknown';
            }
            const answer = arrived && (await this.readBack(note.content, arrived.answer));
            if (!arrived || arrived.isPart) {
                return note.wasTaken || arrived ? 'changed' : 'absent';
            }

            return (await this.removeTaken(note.content, answer, arrived.id)) ? 'arrived' : 'changed';
        } catch (error) {
            this.logger.debug(`Cannot ask for a row of ${this.options.table.name}`, describeError(error));

            return 'unknown';
        }
    }

    /** Gives up a row that waits. Gives whether it was there. */
    async withdraw(row: Row): Promise<boolean> {
        const isGone = await this.rows.remove(row, {});
        if (isGone) {
            await this.cleanUp(row, true);
        }

        return isGone;
    }

    /**
     * Finds out what became of a row that was being sent when the connection, or the app, broke off.
     *
     * @return Whether nothing is left to send.
     */
    private async settleArrived(note: OutboxNote<Row>, delivery: OutboxDelivery<Row, Answer>): Promise<boolean> {
        const arrived = await this.findArrived(note);
        if (!arrived) {
            return false;
        }
        if (arrived.isPart) {
            note.wasTaken = true;

            return false;
        }

        const answer = await this.readBack(note.content, arrived.answer);
        const isGone = await this.removeTaken(note.content, answer, arrived.id);
        if (isGone) {
            delivery.taken.push(note.content);
            delivery.answer = answer;
        } else {
            Object.assign(note, { state: 'changed', wasTaken: true, answer: answer ?? note.answer });
            delivery.hasSettled = true;
        }

        return isGone;
    }

    /**
     * Asks the site for a row that was sent to it. Something new is there only if it is the same to the letter, was made since the row left,
     * and is no other row: what was never proven goes again. Fails when the site cannot be asked.
     */
    private async findArrived({
        state,
        content,
        newest,
        departed,
        leftAt,
        wasTaken = false,
        answer,
    }: OutboxUnsure<Row> & Partial<OutboxNote<Row>>): Promise<OutboxArrival<Answer> | undefined> {
        if (state === 'taken') {
            return { answer: answer as Answer };
        }
        if (this.hasEarlier(answer)) {
            // It corrects what the site has, and does so again without harm.
            return undefined;
        }
        const { findOnSite, hasArrived } = this.options;
        const { siteId } = this;
        try {
            const candidates = await findOnSite?.(content, { ...askSite(siteId), since: departed ?? 0 });
            if (candidates) {
                const found = candidates.found.filter(
                    (entry) =>
                        entry.id > (newest ?? 0) &&
                        (entry.time ?? Infinity) >= (departed ?? 0) &&
                        isSameWork(candidates.sent, entry),
                );

                const entry = await this.rows.claimFirst(
                    content,
                    found.sort((a, b) => a.id - b.id),
                );
                if (!entry && state === 'sent' && this.rows.mayArrive(content, leftAt ?? 0)) {
                    // People are told in general words then that it waits.
                    throw CoreWSError.notReached('');
                }

                return entry;
            }
            const isReached = await hasArrived?.(content, siteId, wasTaken);

            return isReached ? { isPart: isReached === 'partly' } : undefined;
        } catch (error) {
            if (!this.owner.isRefusal(error)) {
                throw error;
            }

            // Its place may be gone. Whether the row is still wanted shows when it is sent.
            return undefined;
        }
    }

    /** Whether a row has brought about its state. What it is corrected to must not count as a change of somebody else's then. */
    private async isReached(row: Row): Promise<boolean> {
        try {
            return !!(await this.options.hasArrived?.(row, this.siteId, false));
        } catch (error) {
            if (!this.owner.isRefusal(error)) {
                throw error;
            }

            return false;
        }
    }

    private hasEarlier(answer: unknown): boolean {
        return !!this.options.amend && answer !== undefined && answer !== null;
    }

    /** The newest that is known to stand in the row's place before it is sent. The device may know less than there is. */
    private async findNewest(row: Row): Promise<number | null> {
        const options = { siteId: this.siteId, readingStrategy: CoreSitesReadingStrategy.OnlyCache };
        const known = await this.options.findOnSite?.(row, options).catch(() => undefined);

        return known ? Math.max(0, ...known.found.map(({ id }) => id)) : null;
    }

    /** A second that is over on the site, or that is its present one. */
    private getTime(): number {
        return CoreSiteClock.instance.getEarliestSecond(this.siteId);
    }

    private async send(
        waiting: Row[],
        earlier: Map<Row, OutboxNote<Row> | undefined>,
        describe: DescribeRow<Row>,
        delivery: OutboxDelivery<Row, Answer>,
    ): Promise<void> {
        const refusals = new Map<Row, unknown>();
        const [first] = waiting;
        const notes: OutboxNote<Row>[] = [];
        for (const row of waiting) {
            notes.push(await this.prepare(row, earlier.get(row)));
        }
        const [note] = notes;

        const sending = this.createSending(waiting, {
            wasTaken: notes.some(({ wasTaken }) => wasTaken),
            once: async <T>(name: string, step: () => Promise<T>): Promise<T> => {
                if (!note.uploads[name]) {
                    note.uploads[name] = { value: await step(), time: Date.now() };
                    await this.rows.setNote(note);
                }

                return note.uploads[name].value as T;
            },
            refuse: (row, error) => refusals.set(row, error),
        });

        try {
            const answer = await this.take(first, notes, sending);
            if (this.options.readBack) {
                await this.rows.setNote(Object.assign(note, { state: 'taken', answer } as const));
            }
            delivery.answer = await this.readBack(first, answer);
        } catch (error) {
            if (!(await this.owner.isRefusalOfWork(error, this.siteId))) {
                this.logger.error(`Cannot send a row of ${this.options.table.name}`, describeError(error));
                delivery.failures.push(error);

                return;
            }
            if (waiting.length > 1) {
                // One of them may be to blame. The others must not go down with it.
                for (const row of waiting) {
                    await this.send([row], earlier, describe, delivery);
                }

                return;
            }
            refusals.set(first, error);
        }

        for (const [index, row] of waiting.entries()) {
            if (refusals.has(row)) {
                await this.drop(notes[index], refusals.get(row), describe, delivery);
            } else {
                delivery.taken.push(row);
                delivery.remains = !(await this.removeTaken(row, delivery.answer)) || delivery.remains;
            }
        }
    }

    /** Notes a row before anything is done to send it, with what is known of earlier tries. */
    private async prepare(row: Row, earlier: OutboxNote<Row> | undefined): Promise<OutboxNote<Row>> {
        // An earlier sending may still arrive.
        const sent = earlier?.state === 'sent' && JSON.stringify(earlier.content) === JSON.stringify(row) ? earlier : undefined;
        const note: OutboxNote<Row> = {
            state: sent ? 'sent' : 'changed',
            wasTaken: !!earlier?.wasTaken,
            content: row,
            uploads: this.getUploads(earlier, row),
            newest: sent ? sent.newest : await this.findNewest(row),
            departed: sent ? sent.departed : null,
            leftAt: sent ? sent.leftAt : null,
            // What is gone has nothing to do with a new row of the same key.
            answer: earlier?.state === 'gone' ? undefined : earlier?.answer,
        };
        await this.rows.setNote(note);

        return note;
    }

    /** Has the site take a row: as a change of what it has of it, if that is what the feature makes of it. */
    private async take(row: Row, notes: OutboxNote<Row>[], sending: CoreOutboxSending<Row>): Promise<Answer> {
        const { amend, send } = this.options;
        const [note] = notes;
        if (amend && this.hasEarlier(note.answer)) {
            const answer = await this.noteDeparture(notes, () => amend(row, note.answer as Answer, sending));
            if (answer !== 'deleted') {
                return answer;
            }
            Object.assign(note, { state: 'changed', wasTaken: false, departed: null, answer: undefined });
            await this.rows.setNote(note);
        }

        return this.noteDeparture(notes, () => send(row, sending));
    }

    /** Reads what a row has changed on the site, and gives what is known of it then. Fails while that cannot be had. */
    private async readBack(row: Row, answer?: Answer): Promise<Answer | undefined> {
        try {
            return (await this.options.readBack?.(row, this.siteId, answer)) ?? answer;
        } catch (error) {
            if (!(await this.owner.isRefusalOfWork(error, this.siteId))) {
                throw error;
            }

            return answer;
        }
    }

    /** Notes, before the first request leaves that changes something, that the site may have the rows from then on. */
    private async noteDeparture<T>(notes: OutboxNote<Row>[], work: () => Promise<T>): Promise<T> {
        const site = await CoreSites.instance.getSite(this.siteId);
        let noting: Promise<void> | undefined;
        const noteAll = async () => {
            for (const note of notes) {
                if (note.state !== 'sent') {
                    Object.assign(note, { state: 'sent', departed: this.getTime() });
                }
                note.leftAt = Date.now() / 1000;
                this.rows.noteDeparture(note.content);
                await this.rows.setNote(note);
            }
        };
        const leave = async () => {
            // Whoever has begun to change the row means something else by now. A request of another row has an end of its own.
            uploadsEnd.get()?.throwIfAborted();
            await (noting ??= noteAll());
        };
        try {
            return await site.watchChanges(leave, work);
        } finally {
            // The request may be that of another row, and must not leave a note of this one after it has gone.
            await noting?.catch(() => undefined);
            notes.forEach(({ content }) => this.rows.noteEnd(content));
        }
    }

    /** What was uploaded for a row whose content has not changed since. */
    private getUploads(note: OutboxNote<Row> | undefined, row: Row): OutboxUploads {
        const { getContent = (whole: Row): unknown => whole } = this.options;
        if (!note || JSON.stringify(getContent(note.content)) !== JSON.stringify(getContent(row))) {
            return {};
        }

        const isFresh = (time: number) => Math.abs(Date.now() - time) < UPLOADS_LIFETIME;

        return Object.fromEntries(Object.entries(note.uploads).filter(([, { time }]) => isFresh(time)));
    }

    private async drop(
        { content: row, wasTaken }: OutboxNote<Row>,
        error: unknown,
        describe: DescribeRow<Row>,
        delivery: OutboxDelivery<Row, Answer>,
    ): Promise<void> {
        // A name that cannot be found must not keep the user from being told.
        const description = await describe(row, this.siteId).catch((): CoreOutboxDescription => ({ name: '' }));
        const reason = CoreTextUtils.instance.getErrorMessageFromError(error);
        const notice = description && {
            component: this.owner.itemComponent,
            itemid: String(description.itemId ?? this.options.getItemId(row)),
            activityid: String((this.options.getActivityId ?? this.options.getItemId)(row)),
            warning:
                description.getWarning?.(reason) ??
                this.owner.getOfflineDataDeletedWarning(this.options.getLabel(), description.name, reason),
            text: description.text ?? '',
            time: Date.now(),
        };

        if (await this.rows.remove(row, { notice })) {
            delivery.refused.push({ row, error, wasTaken, warning: notice?.warning });
            // While the user waits, the form still shows the files of the row, to be changed and sent again. They go with the leftovers.
            if (notice) {
                if (description.folder) {
                    await description.gatherFiles?.();
                    await CoreSync.instance.keepRefusedFiles(notice, description.folder, this.siteId);
                }
                await this.cleanUp(row);
                CoreEvents.instance.trigger(CoreSyncProvider.REFUSED_WORK, { component: notice.component }, this.siteId);
            }
        } else {
            delivery.remains = true;
        }
    }

    private createSending(
        rows: Row[],
        more: Pick<CoreOutboxSending<Row>, 'wasTaken' | 'once' | 'refuse'>,
    ): CoreOutboxSending<Row> {
        const { siteId } = this;
        const fresh = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };

        return { siteId, rows, fresh, isAwaited: rows.some(this.isAwaited), ...more };
    }

    private removeTaken(row: Row, answer?: Answer, id?: number): Promise<boolean> {
        const claim = this.makeClaim(row, answer, id);

        return this.finish(
            row,
            this.enterTaken(row, answer, (statements) =>
                this.rows.remove(row, undefined, [...statements, ...claim], this.options.amend && answer),
            ),
        );
    }

    /** Notes what on the site a row is, so that the same words of another are not taken for there. */
    private makeClaim(row: Row, answer: Answer | undefined, id = this.getEntryId(row, answer)): SQLiteDBStatement[] {
        return this.options.findOnSite && id ? this.rows.makeClaim(row, id) : [];
    }

    private getEntryId(row: Row, answer: Answer | undefined): number {
        const { getEntryId } = this.options;
        if (getEntryId) {
            return answer === undefined ? 0 : Number(getEntryId(answer, row));
        }

        return Number((answer as { id?: unknown } | undefined)?.id ?? answer) || 0;
    }

    /** Finds out what a row changes in the stored answers, and has that written. */
    private async enterTaken<T>(
        row: Row,
        answer: Answer | undefined,
        write: (statements: readonly SQLiteDBStatement[]) => Promise<T>,
    ): Promise<T> {
        const { getChange, updateStored } = this.options;
        if (!updateStored && !getChange) {
            return write([]);
        }
        const changes: CoreStoredAnswerChange[] = [];
        const change = <Stored>(cacheKey: string, changeAnswer: (answer: Stored) => void): void =>
            void changes.push({ cacheKey, change: changeAnswer as CoreStoredAnswerChange['change'] });
        let concerned: CoreSiteChange | undefined;
        try {
            concerned = await getChange?.(row, this.siteId);
            await updateStored?.(row, { siteId: this.siteId, answer, change });
        } catch (error) {
            // The site has the row, so it must go.
            this.logger.error(`Cannot tell what a row of ${this.options.table.name} changes`, describeError(error));
        }
        const site = await CoreSites.instance.getSite(this.siteId);

        const answers = CoreConcernedAnswers.instance;
        const result = await site.enterChanges(changes, write, concerned && answers.getCacheKeys(concerned));
        if (concerned) {
            answers.announce(concerned, this.siteId);
        }

        return result;
    }

    private async finish(row: Row, removal: Promise<boolean>): Promise<boolean> {
        const isGone = await removal;
        if (isGone) {
            await this.cleanUp(row);
        }

        return isGone;
    }

    private async cleanUp(row: Row, isGivenUp = false): Promise<void> {
        try {
            await this.options.cleanUp?.(row, this.siteId, isGivenUp);
            await this.rows.forget(row);
        } catch {
            // The note stays, so it is tried again.
        }
    }
}
