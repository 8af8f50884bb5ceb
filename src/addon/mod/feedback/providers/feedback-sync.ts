import { inject, Service } from '@angular/core';

import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { askSite, CoreOutboxCandidates, CoreOutboxQuestion } from '@providers/sync/arrival';
import type { CoreSyncEditing, CoreSyncResult } from '@providers/sync/base-sync';
import type { CoreOutboxSending, CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { CoreWSError } from '@providers/ws';
import { makeSingleton } from '@singletons/core.singletons';

import { isSameAnswer, readFields } from '../classes/answers';
import { AddonModFeedbackProvider } from './feedback';
import { AddonModFeedbackHelperProvider } from './feedback-helper';
import { AddonModFeedbackOfflineProvider, AddonModFeedbackOfflineResponse } from './feedback-offline';
import type { AddonModFeedbackProcessPageReply, AddonModFeedbackWSAccessInfo, AddonModFeedbackWSValue } from './records';

/** Sends the pages of questionnaires, one after the other: what is asked on a page depends on those before it. */
@Service()
export class AddonModFeedbackSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_feedback_autom_synced';

    private readonly feedbacks = inject(AddonModFeedbackProvider);
    private readonly helper = inject(AddonModFeedbackHelperProvider);
    private readonly offline = inject(AddonModFeedbackOfflineProvider);

    readonly outbox = this.createActivityOutbox<AddonModFeedbackOfflineResponse, AddonModFeedbackProcessPageReply>({
        table: this.offline.pages,
        getItemId: ({ feedbackid }) => feedbackid,
        getActivityId: ({ feedbackid }) => feedbackid,
        compare: (one, other) => one.page - other.page,
        send: (row, sending) => this.send(row, sending),
        findOnSite: (row, options) => this.findCompleted(row, options),
        updateStored: (row, stored) => this.updateStored(row, stored),
        describe: async ({ feedbackid, responses }, siteId) => ({
            name: await this.getActivityName(feedbackid, siteId),
            text: await this.helper.describeAnswers(feedbackid, responses, siteId).catch(() => ''),
        }),
    });

    /** Counts what was sent: a time that was read before is not that of the latest. */
    private sent = 0;

    constructor() {
        super('AddonModFeedbackSyncProvider', AddonModFeedbackProvider.COMPONENT, 'feedback');
    }

    protected override async hasOtherWork(siteId: string): Promise<boolean> {
        return (await this.offline.drafts.getAll({}, siteId)).length > 0;
    }

    syncFeedback(feedbackId: number, siteId?: string): Promise<CoreSyncResult> {
        return this.syncActivity(feedbackId, siteId);
    }

    /** Sends a page while the user waits, after those before it. Gives what the site said; nothing if the page is sent later. */
    async submitPage(
        row: AddonModFeedbackOfflineResponse,
        siteId: string,
    ): Promise<AddonModFeedbackProcessPageReply | undefined> {
        const submission = await this.outbox.submit(row, siteId);

        return submission.sent ? submission.answer : undefined;
    }

    /**
     * Notes that what the site has now is known here, before the user goes on from it: what changes later without this device was
     * changed elsewhere. Never fails.
     */
    async noteSeen(feedbackId: number, siteId: string): Promise<void> {
        if (!(await this.offline.hasFeedbackOfflineData(feedbackId, siteId))) {
            await this.noteAttempt(feedbackId, siteId).catch(() => undefined);
        }
    }

    /**
     * Keeps answers that are complete from being handed in while the user changes them. Gives nothing if they are not: what is
     * incomplete may be sent at any time.
     */
    async startChanging(feedbackId: number, siteId: string): Promise<CoreSyncEditing | undefined> {
        const editing = this.startEditing(feedbackId, siteId);
        await this.waitUntilReady(editing, siteId);
        if (await this.feedbacks.isCompletedOffline(feedbackId, { siteId }).catch(() => false)) {
            return editing;
        }
        editing.end();

        return undefined;
    }

    private async noteAttempt(feedbackId: number, siteId: string): Promise<void> {
        const { sent } = this;
        const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;
        const timemodified = await this.feedbacks.getCurrentCompletedTimeModified(feedbackId, { siteId, readingStrategy });
        if (sent === this.sent) {
            await this.offline.knownAttempts.putIfRoom({ feedbackid: feedbackId, timemodified }, siteId);
        }
    }

    /** Sends a page, and notes that the site's copy changes by that. */
    async sendPage(
        { feedbackid, page, responses, goprevious }: AddonModFeedbackOfflineResponse,
        siteId: string,
    ): Promise<AddonModFeedbackProcessPageReply> {
        this.sent++;
        await this.offline.knownAttempts.putIfRoom({ feedbackid, timemodified: 0 }, siteId);
        const reply = await this.feedbacks.processPageOnline(feedbackid, page, responses, !!goprevious, siteId);
        void this.noteAttempt(feedbackid, siteId).catch(() => undefined);

        return reply;
    }

    private async send(
        row: AddonModFeedbackOfflineResponse,
        { fresh, isAwaited }: CoreOutboxSending<AddonModFeedbackOfflineResponse>,
    ): Promise<AddonModFeedbackProcessPageReply> {
        const { siteId } = fresh;
        const { feedbackid, page, goprevious } = row;
        try {
            if (!isAwaited) {
                await this.checkWanted(row, fresh);
            }

            const reply = await this.sendPage(row, siteId);
            if (!goprevious && !reply.completed && reply.jumpto === page) {
                if (!isAwaited) {
                    await this.keepIncomplete(row, siteId);
                }
                throw CoreWSError.refused(this.translate.instant('addon.mod_feedback.notaccepted'));
            }

            return reply;
        } catch (error) {
            if (await this.isRefusalOfWork(error, siteId)) {
                // The last page would hand all in without this one, and mostly for good.
                await this.offline.keepPagesFrom(feedbackid, page + 1, siteId);
            }
            throw error;
        }
    }

    /** Leaves a page to which a question has come on the site as far as it is answered, and has the user begin there next time. */
    private async keepIncomplete(row: AddonModFeedbackOfflineResponse, siteId: string): Promise<void> {
        const { feedbackid, page, responses } = row;
        await this.sendPage({ ...row, goprevious: 1 }, siteId);
        if (!(await this.offline.drafts.has({ feedbackid, page }, siteId))) {
            const answers = readFields(await this.feedbacks.getItems(feedbackid, { siteId }), [responses]);
            const draft = Object.fromEntries([...answers].map(([item, value]) => [item, { value, start: value }]));
            await this.offline.drafts.putIfRoom({ feedbackid, page, responses: draft }, siteId);
        }
    }

    /** Fails if the site has newer answers, or takes none any more. */
    private async checkWanted(
        { feedbackid, courseid, timemodified }: AddonModFeedbackOfflineResponse,
        fresh: CoreOutboxSending<AddonModFeedbackOfflineResponse>['fresh'],
    ): Promise<void> {
        const { siteId } = fresh;
        const feedback = await this.feedbacks.getFeedbackById(courseid, feedbackid, { siteId });
        const [completed, changed, known] = await Promise.all([
            feedback.multiple_submit ? 0 : this.feedbacks.getLastCompletedTime(feedbackid, fresh),
            this.feedbacks.getCurrentCompletedTimeModified(feedbackid, fresh),
            this.offline.knownAttempts.get({ feedbackid }, siteId).catch(() => undefined),
        ]);
        if (completed) {
            throw CoreWSError.refused(this.translate.instant('addon.mod_feedback.this_feedback_is_already_submitted'));
        }
        const isOwn = known && (!known.timemodified || known.timemodified >= changed);
        if (changed > timemodified && !isOwn && (await this.hasOtherAnswers(feedbackid, siteId))) {
            throw CoreWSError.refused(this.translate.instant('addon.mod_feedback.changedelsewhere'));
        }
    }

    /**
     * Whether the site has other answers than this device knows of. It also notes a change when a page arrives once more: a request
     * whose reply was given up may reach it long after the same page was sent again.
     */
    private async hasOtherAnswers(feedbackId: number, siteId: string): Promise<boolean> {
        const { OnlyCache, OnlyNetwork } = CoreSitesReadingStrategy;
        const read = async (readingStrategy: CoreSitesReadingStrategy) => {
            const values = await this.feedbacks.getCurrentValues(feedbackId, { siteId, readingStrategy });

            return new Map(values.map(({ item, value }) => [Number(item), value]));
        };
        const [items, known] = await Promise.all([
            this.feedbacks.getItems(feedbackId, { siteId }),
            read(OnlyCache).catch(() => undefined),
        ]);
        const found = await read(OnlyNetwork);

        // The site enters the time of an answer by itself.
        return (
            !known || items.some(({ id, typ }) => typ !== 'info' && !isSameAnswer(found.get(Number(id)), known.get(Number(id))))
        );
    }

    /**
     * Finds what the user handed in last, in case a page to which the site's answer got lost has ended the questionnaire. Other pages can
     * be sent again without harm. Replies name no answers, so those before are asked for, too, before a page is sent.
     */
    private async findCompleted(
        row: AddonModFeedbackOfflineResponse,
        { siteId, readingStrategy }: CoreOutboxQuestion,
    ): Promise<CoreOutboxCandidates<AddonModFeedbackProcessPageReply>> {
        const { feedbackid, courseid, responses, goprevious } = row;
        const userId = (await this.sitesProvider.getSite(siteId)).getUserId();
        const sent = { userId, facts: [true], texts: [] };
        const fresh = askSite(siteId);
        const isSent = readingStrategy === fresh.readingStrategy;
        const hasNone = async () =>
            isSent
                ? (await this.feedbacks.getCurrentCompletedTimeModified(feedbackid, fresh)) > 0
                : !(await this.feedbacks.getFeedbackById(courseid, feedbackid, { siteId })).multiple_submit;
        if (goprevious || (await hasNone())) {
            return { sent, found: [] };
        }
        const [id, time] = await Promise.all([
            this.feedbacks.getLastCompletedId(feedbackid, fresh),
            this.feedbacks.getLastCompletedTime(feedbackid, fresh),
        ]);
        const found = { userId, texts: [], answer: { jumpto: 0, completed: true } };
        if (isSent && !id && (await this.hasTakenUnnamed(row, siteId))) {
            return { sent, found: [{ ...found, id: Date.now(), time: undefined, facts: [true] }] };
        }
        const facts = [isSent && id > 0 && !!(await this.holds(feedbackid, responses, siteId))];

        return { sent, found: [{ ...found, id, time, facts }] };
    }

    /**
     * Whether a page has ended a questionnaire that people answer without a name, by what the site tells all the same: it may refuse to
     * say who has handed in what.
     */
    private async hasTakenUnnamed(
        { feedbackid, courseid, page, responses }: AddonModFeedbackOfflineResponse,
        siteId: string,
    ): Promise<boolean> {
        const fresh = askSite(siteId);
        const { isanonymous, cancomplete, isopen, cansubmit } = await this.feedbacks.getFeedbackAccessInformation(
            feedbackid,
            fresh,
        );
        if (!isanonymous) {
            return false;
        }
        if (!(await this.feedbacks.getFeedbackById(courseid, feedbackid, { siteId })).multiple_submit) {
            return (await this.holds(feedbackid, responses, siteId)) ?? (cancomplete && isopen && !cansubmit);
        }

        // The pages before it were there, so the user would go on from them.
        return page > 0 && !(await this.feedbacks.getResumePageOnSite(feedbackid, fresh));
    }

    /** Whether these answers are among those that the user handed in last; nothing if the site has none, or does not tell. */
    private async holds(
        feedbackid: number,
        responses: AddonModFeedbackOfflineResponse['responses'],
        siteId: string,
    ): Promise<boolean | undefined> {
        const [items, finished] = await Promise.all([
            this.feedbacks.getItems(feedbackid, { siteId }),
            this.feedbacks.getFinishedValues(feedbackid, askSite(siteId)).catch((error) => {
                if (this.isRefusal(error)) {
                    return [];
                }
                throw error;
            }),
        ]);
        if (!finished.length) {
            return undefined;
        }
        const values = new Map(finished.map(({ item, value }) => [Number(item), value]));

        return [...readFields(items, [responses])].every(([id, value]) => isSameAnswer(value, values.get(id)));
    }

    private async updateStored(
        { feedbackid, courseid, responses }: AddonModFeedbackOfflineResponse,
        { siteId, answer, change }: CoreOutboxStoredAnswers<AddonModFeedbackProcessPageReply>,
    ): Promise<void> {
        const [items, feedback] = await Promise.all([
            this.feedbacks.getItems(feedbackid, { siteId }),
            this.feedbacks.getFeedbackById(courseid, feedbackid, { siteId }),
        ]);
        const given = readFields(items, [responses]);
        const keys = this.feedbacks.getValueKeys(feedbackid);
        const isCompleted = !!answer?.completed;
        // Whoever answers again begins with what they handed in last.
        const stored = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyCache };
        const before = await this.feedbacks.getCurrentValues(feedbackid, stored).catch(() => []);
        const values = [
            ...before.filter(({ item }) => !given.has(Number(item))),
            ...[...given].map(([item, value]) => ({ item, value })),
        ].map(({ item, value }) => ({ item, value: this.textUtils.escapeHTML(value) }));

        change<{ responses: AddonModFeedbackWSValue[] }>(keys.unfinished, (known) => {
            known.responses = isCompleted ? [] : values;
        });
        change<{ gopage: number }>(this.feedbacks.getResumeKey(feedbackid), (known) => {
            known.gopage = isCompleted ? 0 : (answer?.jumpto ?? known.gopage);
        });
        if (isCompleted) {
            change<{ responses: AddonModFeedbackWSValue[] }>(keys.finished, (known) => void (known.responses = values));
            change<AddonModFeedbackWSAccessInfo>(this.feedbacks.getAccessKey(feedbackid), (known) => {
                known.cansubmit = feedback.multiple_submit;
            });
        }
    }
}

export class AddonModFeedbackSync extends makeSingleton(AddonModFeedbackSyncProvider) {}
