import { inject, Injector, runInInjectionContext, Service } from '@angular/core';
import dayjs from 'dayjs';

import { CoreEditorBegunChanges } from '@core/editor/providers/begun-changes';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { askSite, CoreOutboxCandidates, CoreOutboxQuestion, isSameWriting } from '@providers/sync/arrival';
import { CoreSyncBaseProvider, CoreSyncBlockedError, CoreSyncResult } from '@providers/sync/base-sync';
import type { CoreOutboxDraft, CoreOutboxSubmission, CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { findChanges } from '@providers/utils/changes';
import { restoreKnownUrls } from '@providers/utils/site-text';
import { CoreWSError } from '@providers/ws';

import { AddonCalendarEventForm } from '../classes/event-form';
import { AddonCalendarProvider, AddonCalendarReadOptions } from './calendar';
import { AddonCalendarHelperProvider, getSeconds } from './calendar-helper';
import { AddonCalendarOfflineDeletedEvent, AddonCalendarOfflineEvent, AddonCalendarOfflineProvider } from './calendar-offline';
import { AddonCalendarLocalEventsProvider } from './local-events';
import { AddonCalendarDuration, AddonCalendarEvent, AddonCalendarEventFormData } from './records';
import { AddonCalendarRemindersProvider } from './reminders';
import { AddonCalendarStoredEvents } from './stored-events';

/** For whom an event is, and when. */
type Audience = Pick<AddonCalendarEvent, 'eventtype' | 'courseid' | 'groupid' | 'categoryid' | 'timestart'>;

export interface AddonCalendarSyncResult extends CoreSyncResult {
    /** What was created or changed, as the site has it. */
    events: AddonCalendarEvent[];
    /** Ids of what was deleted. */
    deleted: number[];
    /** All of these as far as they are known, with how many of their series changed. Scripts of sites hand it to the calendar's helper. */
    toinvalidate: { event: AddonCalendarEvent; repeated: number }[];
}

declare module '@providers/events' {
    interface CoreEventsData {
        [AddonCalendarSyncProvider.AUTO_SYNCED]: CoreEventSiteData &
            Pick<AddonCalendarSyncResult, 'warnings' | 'events' | 'deleted'>;
        [AddonCalendarSyncProvider.MANUAL_SYNCED]: CoreEventSiteData & AddonCalendarSyncResult & { source: string };
    }
}

/** Takes to the site what people do to events, at once or as soon as there is a connection. */
@Service()
export class AddonCalendarSyncProvider extends CoreSyncBaseProvider<AddonCalendarSyncResult> {
    /** All changes of an account go in one synchronisation. */
    static readonly SYNC_ID = 'calendar';
    /** What a synchronisation did that nobody asked for, and one for which a screen asked. The app's own screens follow every change. */
    static readonly AUTO_SYNCED = 'addon_calendar_autom_synced';
    static readonly MANUAL_SYNCED = 'addon_calendar_manual_synced';

    private readonly begunChanges = inject(CoreEditorBegunChanges);
    private readonly calendar = inject(AddonCalendarProvider);
    private readonly eventBus = inject(CoreEventsProvider);
    private readonly injector = inject(Injector);
    private readonly helper = inject(AddonCalendarHelperProvider);
    private readonly localEvents = inject(AddonCalendarLocalEventsProvider);
    private readonly offline = inject(AddonCalendarOfflineProvider);
    private readonly reminders = inject(AddonCalendarRemindersProvider);
    private readonly storedEvents = inject(AddonCalendarStoredEvents);

    private readonly common = {
        getLabel: (): string => this.translate.instant('addon.calendar.calendarevent'),
        getItemId: ({ id }: { id: number }) => id,
        getActivityId: () => AddonCalendarSyncProvider.SYNC_ID,
        event: AddonCalendarProvider.CHANGED_EVENT,
        cleanUp: async ({ id }: { id: number }, siteId: string, isGivenUp?: boolean) => {
            if (id < 0) {
                const place = {
                    component: AddonCalendarProvider.COMPONENT,
                    itemId: id,
                    activityId: AddonCalendarSyncProvider.SYNC_ID,
                };
                await this.begunChanges.keep({ eventid: id }, place, siteId, isGivenUp);
            }
            await this.reminders.followWaiting(id, siteId);
            // One change may move a whole series, to days that nobody here knows.
            await this.calendar.invalidateAllEvents(siteId);
        },
    } as const;

    private readonly events = this.createOutbox<AddonCalendarOfflineEvent, AddonCalendarEvent>({
        ...this.common,
        table: this.offline.events,
        getPlaceId: ({ id }) => Math.max(id, 0),
        send: async (row, { fresh, wasTaken, once }) => {
            // Noted, since the line may break off between the two.
            const isOwn = await once('series', () => this.sendEarlier(row, fresh.siteId));

            return this.sendEvent(row, Math.max(row.id, 0), fresh, wasTaken || isOwn);
        },
        amend: (row, earlier, { fresh }) =>
            row.id > 0 ? this.sendEvent(row, row.id, fresh, true) : this.amendNewEvent(row, earlier, fresh),
        findOnSite: (row, options) => this.findEvents(row, options),
        hasArrived: (row, siteId) => this.isChanged(row, siteId),
        updateStored: (row, stored) => this.enterEvent(row, stored),
        describe: (row) => {
            const times = new Set([row.timestart, row.timestart + getSeconds(row)]);
            const span = [...times].map((time) => this.timeUtils.userDate(time * 1000)).join(' » ');
            const lines = [span, row.location].filter(Boolean).map((line) => `<p>${this.textUtils.escapeHTML(line)}</p>`);

            return { name: this.textUtils.escapeHTML(row.name), text: `${lines.join('')}${row.description}` };
        },
    });

    private readonly deletions = this.createOutbox<AddonCalendarOfflineDeletedEvent>({
        ...this.common,
        table: this.offline.deletions,
        send: async (row, { siteId }) => {
            if (!row.repeat) {
                // The others of its series are still to be changed with it.
                await this.sendFirst(await this.offline.events.getAll({ id: row.id, repeateditall: 1 }, siteId), siteId);
            }
            await this.deleteUnlessGone(
                () => this.calendar.deleteEventOnline(row.id, row.repeat === 1, siteId),
                () => this.isDeleted(row, siteId),
            );
        },
        hasArrived: (row, siteId) => this.isDeleted(row, siteId),
        updateStored: (row, stored) => this.enterDeletion(row, stored),
        describe: ({ name }) => ({ name }),
    });

    constructor() {
        super('AddonCalendarSyncProvider', AddonCalendarProvider.COMPONENT);
    }

    /**
     * Creates or changes an event, now or later. Gives whether the site has it; fails when the site refuses it.
     *
     * @param eventId Nothing for a new event.
     */
    async submitEvent(
        eventId: number | undefined,
        data: AddonCalendarEventFormData,
        siteId: string,
        draft?: CoreOutboxDraft,
    ): Promise<boolean> {
        return (await this.submitRow(await this.offline.createEvent(eventId, data, siteId), siteId, draft)).sent;
    }

    async submitRow(
        row: AddonCalendarOfflineEvent,
        siteId: string,
        draft?: CoreOutboxDraft,
    ): Promise<CoreOutboxSubmission<AddonCalendarEvent>> {
        try {
            return await this.events.submit(row, siteId, undefined, draft);
        } finally {
            await this.announceChange(row.id, siteId);
        }
    }

    /** Deletes an event, or all of its series, now or later. Gives whether the site has done it. */
    async deleteEvent({ id, name }: AddonCalendarEvent, deleteAll: boolean, siteId: string): Promise<boolean> {
        try {
            return (await this.deletions.submit(this.offline.createDeletion(id, name, deleteAll), siteId)).sent;
        } finally {
            await this.announceChange(id, siteId);
        }
    }

    /**
     * Takes back a deletion, also that of the series that an event is one of. Gives whether the event is still there: the site may have
     * done it already.
     */
    async undoDelete(id: number, siteId: string): Promise<boolean> {
        const row = await this.findDeletion(id, siteId);
        const editing = this.startEditing(row?.id ?? id, siteId);
        try {
            return (!!row && (await this.deletions.withdraw(row, siteId))) || !(await this.isGone(id, siteId));
        } finally {
            editing.end();
            await this.announceChange(id, siteId);
        }
    }

    private async findDeletion(id: number, siteId: string): Promise<AddonCalendarOfflineDeletedEvent | undefined> {
        const [rows, series] = await Promise.all([
            this.offline.deletions.getAll({}, siteId),
            this.localEvents.findSeries(id, siteId),
        ]);
        const ids = new Set(series.map((event) => event.id));

        return rows.find((row) => row.id === id) ?? rows.find((row) => row.repeat && ids.has(row.id));
    }

    /** Takes back what was made or changed offline. Gives whether the site has nothing of it. */
    async discard(id: number, siteId: string): Promise<boolean> {
        const [row] = await this.offline.events.getAll({ id }, siteId);
        try {
            return !!row && (await this.events.withdraw(row, siteId));
        } finally {
            await this.announceChange(id, siteId);
        }
    }

    /** Sends all that waits in an account. Screens hear of what changed, also when some of it has to go on waiting. */
    syncEvents(siteId = this.sitesProvider.getCurrentSiteId()): Promise<AddonCalendarSyncResult> {
        return this.runSync(AddonCalendarSyncProvider.SYNC_ID, this.common.getLabel(), () => this.sendAll(siteId), siteId);
    }

    override async syncWaiting(siteId: string): Promise<void> {
        const { updated, warnings, events, deleted } = await this.syncEvents(siteId);
        if (updated) {
            this.eventBus.trigger(AddonCalendarSyncProvider.AUTO_SYNCED, { warnings, events, deleted }, siteId);
        }
    }

    private async sendAll(siteId: string): Promise<AddonCalendarSyncResult> {
        const toDelete = await this.offline.deletions.getAll({}, siteId);
        const copies = await Promise.all(toDelete.map(({ id }) => this.localEvents.find(id, siteId)));
        const deletions = await this.deletions.sendRows(toDelete, siteId);
        // What is to be deleted need not be changed before.
        const { deleted } = await this.helper.getWaiting(siteId);
        const rows = await this.offline.events.getAll({}, siteId);
        const events = await this.events.sendRows(
            rows.filter(({ id }) => !deleted.has(id)),
            siteId,
        );

        const updated = deletions.updated || events.updated;
        if (updated) {
            this.announce(siteId);
        }
        const [failure] = [...deletions.failures, ...events.failures];
        if (failure) {
            throw failure;
        }

        return {
            updated,
            warnings: [...deletions.warnings, ...events.warnings],
            remains: deletions.remains || events.remains,
            events: events.taken.flatMap(({ answer }) => answer ?? []),
            deleted: deletions.taken.map(({ row }) => row.id),
            toinvalidate: [
                ...deletions.taken.map(({ row }) => ({
                    event: copies.find((copy) => copy?.id === row.id),
                    isSeries: row.repeat,
                })),
                ...events.taken.map(({ row, answer }) => ({ event: answer, isSeries: row.repeats || row.repeateditall })),
            ].flatMap(({ event, isSeries }) => (event ? [{ event, repeated: (isSeries && event.eventcount) || 1 }] : [])),
        };
    }

    /** Of an event that the user changed on this device. */
    async announceChange(id: number, siteId: string): Promise<void> {
        await this.utils.ignoreErrors(this.reminders.followWaiting(id, siteId));
        this.announce(siteId);
    }

    private announce(siteId: string): void {
        this.eventBus.trigger(AddonCalendarProvider.CHANGED_EVENT, {}, siteId);
    }

    /**
     * Sends what was changed of a series before a row, so that this one begins with what came of it. Gives whether that may have changed
     * the same event.
     */
    private async sendEarlier({ repeatid, timecreated }: AddonCalendarOfflineEvent, siteId: string): Promise<boolean> {
        const series = repeatid ? await this.offline.events.getAll({ repeatid }, siteId) : [];
        const earlier = series.filter((other) => other.timecreated < timecreated);
        await this.sendFirst(earlier, siteId);

        return earlier.some(({ repeateditall }) => repeateditall);
    }

    /** Sends changes on which others wait. Fails if any of them has to go on waiting. */
    private async sendFirst(rows: AddonCalendarOfflineEvent[], siteId: string): Promise<void> {
        const { failures, blocked } = await this.events.sendRows(rows, siteId);
        if (failures.length || blocked.length) {
            throw (
                failures[0] ??
                new CoreSyncBlockedError(this.translate.instant('core.errorsyncblocked', { $a: this.common.getLabel() }))
            );
        }
    }

    /** Makes what was written later of an event, or of a whole series, that has just come to the site. */
    private async amendNewEvent(
        row: AddonCalendarOfflineEvent,
        { id, repeatid, eventcount }: AddonCalendarEvent,
        fresh: AddonCalendarReadOptions & { siteId: string },
    ): Promise<AddonCalendarEvent | 'deleted'> {
        if ((row.repeats ?? 1) === (eventcount ?? 1)) {
            return this.sendEvent({ ...row, repeatid: repeatid ?? null, repeateditall: 1 }, id, fresh);
        }
        // Sites make no series longer or shorter.
        await this.deleteUnlessGone(
            () => this.calendar.deleteEventOnline(id, !!repeatid, fresh.siteId),
            () => this.isGone(id, fresh.siteId),
        );

        return 'deleted';
    }

    private async sendEvent(
        row: AddonCalendarOfflineEvent,
        id: number,
        fresh: AddonCalendarReadOptions & { siteId: string },
        wasTaken?: boolean,
    ): Promise<AddonCalendarEvent> {
        const data = this.offline.toFormData(row);
        if (id > 0 && row.shown) {
            return this.calendar.submitEventOnline(
                id,
                await this.mergeChanges(id, data, row.shown, fresh, wasTaken),
                fresh.siteId,
            );
        }
        if (row.filtered) {
            const event = await this.calendar.getEvent(id, { ...fresh, filter: false });
            Object.assign(data, this.offline.getTexts(row, this.helper.getTexts(event)));
            data.description = await this.restoreUrls(id, data.description, fresh.siteId);
        }

        return this.calendar.submitEventOnline(id, data, fresh.siteId);
    }

    /** The event as the site has it now, with what the user has changed. Fails if somebody else has changed the same. */
    private async mergeChanges(
        id: number,
        { shown: _, ...written }: AddonCalendarEventFormData,
        shown: AddonCalendarEventFormData,
        fresh: AddonCalendarReadOptions & { siteId: string },
        wasTaken?: boolean,
    ): Promise<AddonCalendarEventFormData> {
        const event = await this.calendar.getEvent(id, { ...fresh, filter: false });
        const current = this.readForm(event);
        const { changes, merged, isOvertaken } = findChanges(shown, written, current);
        if (isOvertaken && !wasTaken) {
            throw CoreWSError.refused(this.translate.instant('core.course.warningmanualcompletionmodified'));
        }
        const isGone = (name: string) => name in shown && written[name as keyof typeof written] === undefined;
        const data = Object.fromEntries(
            Object.entries(merged).filter(([name]) => !isGone(name)),
        ) as unknown as AddonCalendarEventFormData;
        // A form knows no seconds.
        if (!('timestart' in changes)) {
            data.timestart = event.timestart;
        }
        if (!('timedurationuntil' in changes) && data.timedurationuntil) {
            data.timedurationuntil = event.timestart + event.timeduration;
        }
        data.description = await this.restoreUrls(id, data.description, fresh.siteId);

        return data;
    }

    /** Gives files the addresses back that the site keeps. */
    private async restoreUrls(id: number, written: string, siteId: string): Promise<string> {
        if (!written.includes('pluginfile.php/')) {
            return written;
        }
        const options = { siteId, filter: false, readingStrategy: CoreSitesReadingStrategy.Original };
        const { description } = await this.calendar.getEvent(id, options);

        return restoreKnownUrls(written, description ?? '');
    }

    /** What the form would begin with. */
    readForm(event: AddonCalendarEvent): AddonCalendarEventFormData {
        const form = runInInjectionContext(this.injector, () => new AddonCalendarEventForm());
        form.fillWithEvent(event, this.helper.getTexts(event), this.helper.getEventType(event));
        const { shown: _, ...data } = form.getData();

        return data;
    }

    private async findEvents(
        row: AddonCalendarOfflineEvent,
        options: CoreOutboxQuestion,
    ): Promise<CoreOutboxCandidates<AddonCalendarEvent> | undefined> {
        if (row.id > 0) {
            return undefined;
        }
        // The site may count its days by another time zone.
        const days = [-1, 0, 1].map((offset) => dayjs(row.timestart * 1000).add(offset, 'day'));
        const lists = await Promise.all(
            days.map((day) => this.calendar.getDayEvents(day.year(), day.month() + 1, day.date(), options)),
        );
        const facts = ({ eventtype, courseid, groupid, categoryid, timestart }: Audience) => {
            const audiences: Record<string, number | null | undefined> = {
                course: courseid,
                group: groupid,
                category: categoryid,
            };

            return [eventtype, audiences[eventtype] ?? 0, timestart];
        };

        return {
            sent: {
                userId: row.userid,
                facts: [...facts(row), getSeconds(row)],
                texts: [row.name, row.description, row.location],
            },
            found: lists.flat().map((event) => ({
                id: event.id,
                // Sites tell only when it was changed last.
                time: Number(event.timemodified),
                userId: event.userid ?? 0,
                facts: [...facts({ ...event, courseid: event.courseid ?? event.course?.id }), event.timeduration],
                texts: [event.name, event.description ?? '', event.location ?? ''],
                answer: event,
            })),
        };
    }

    /** Whether what the site has of an event may be what was sent: then nobody else has changed it, and it goes again. */
    private async isChanged(row: AddonCalendarOfflineEvent, siteId: string): Promise<false | 'partly'> {
        if (row.id < 0) {
            return false;
        }
        const current = this.readForm(await this.calendar.getEvent(row.id, askSite(siteId)));
        const { shown, ...data } = this.offline.toFormData(row);
        const seconds = getSeconds(row);
        const written: AddonCalendarEventFormData = {
            ...data,
            ...this.offline.getTexts(row, current),
            // Sites tell an event's end, however its length was given, and not for which of a series a change was.
            duration: seconds ? AddonCalendarDuration.until : AddonCalendarDuration.none,
            timedurationuntil: seconds ? row.timestart + seconds : undefined,
            timedurationminutes: undefined,
            repeateditall: current.repeateditall,
            filtered: undefined,
        };
        const { changes } = findChanges((shown ?? {}) as AddonCalendarEventFormData, written);

        const isOwn = (Object.keys(changes) as (keyof typeof changes)[]).every((name) =>
            isSameWriting(String(written[name] ?? ''), String(current[name] ?? '')),
        );

        return isOwn && 'partly';
    }

    /** Whether the site has nothing left of what was to be deleted. */
    private async isDeleted({ id, repeat }: AddonCalendarOfflineDeletedEvent, siteId: string): Promise<boolean> {
        const series = repeat ? await this.localEvents.findSeries(id, siteId) : [];
        const ids = new Set([id, ...series.map((event) => event.id)]);
        const gone = await Promise.all([...ids].map((each) => this.isGone(each, siteId)));

        return gone.every(Boolean);
    }

    private async isGone(id: number, siteId: string): Promise<boolean> {
        try {
            await this.calendar.getEvent(id, { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork });

            return false;
        } catch (error) {
            if (!(await this.isRefusalOfWork(error, siteId))) {
                throw error;
            }

            return true;
        }
    }

    private async enterEvent(row: AddonCalendarOfflineEvent, stored: CoreOutboxStoredAnswers<AddonCalendarEvent>): Promise<void> {
        const { siteId, answer } = stored;
        if (!answer) {
            return;
        }
        const before = await this.localEvents.find(answer.id, siteId);
        const others = row.repeateditall ? (await this.localEvents.findSeries(answer.id, siteId)).slice(1) : [];
        const shift = answer.timestart - (before ?? answer).timestart;
        const changes = [
            { id: answer.id, before, after: answer },
            ...others.map((other) => {
                const { id, timestart } = other;

                return { id, before: other, after: { ...answer, id, timestart: timestart + shift } };
            }),
        ];
        for (const change of changes) {
            await this.storedEvents.enter(change, stored);
            stored.change<{ event?: AddonCalendarEvent }>(this.calendar.getEventCacheKey(change.id, false), ({ event }) => {
                if (event) {
                    const texts = this.offline.getTexts(row, this.helper.getTexts(event));
                    const [name, location] = [texts.name, texts.location].map((text) => this.textUtils.escapeHTML(text));
                    Object.assign(event, change.after, texts, { name, location });
                }
            });
        }
        await this.reminders.followEvents(
            changes.map(({ after }) => after),
            siteId,
        );
    }

    private async enterDeletion(row: AddonCalendarOfflineDeletedEvent, stored: CoreOutboxStoredAnswers): Promise<void> {
        const { siteId } = stored;
        const series = await this.localEvents.findSeries(row.id, siteId);
        const gone = row.repeat ? series : series.slice(0, 1);
        // A change made before the deletion would be refused.
        await Promise.all([row, ...gone].map(({ id }) => this.offline.deleteEvent(id, siteId)));
        await Promise.all(gone.map((before) => this.storedEvents.enter({ id: before.id, before }, stored)));
        await this.reminders.forgetEvents(gone, siteId);
    }
}
