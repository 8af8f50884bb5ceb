import { inject, Service } from '@angular/core';

import type { CoreCourseActivityReadOptions } from '@core/activity/classes/activity-records';
import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import type { CoreFileDescription } from '@core/fileuploader/providers/fileuploader';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { mergeShownText } from '@providers/sites/read-original';
import { askSite, CoreOutboxQuestion, isSameValue, isSameWriting } from '@providers/sync/arrival';
import type { CoreSyncResult } from '@providers/sync/base-sync';
import type { CoreOutboxSending, CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { findChanges } from '@providers/utils/changes';
import { getLastSecond } from '@providers/utils/time';
import { CoreWSError } from '@providers/ws';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { parseFields } from '../classes/form-fields';
import { toPoints } from '../classes/work';
import { OverallFeedback, SubmissionType } from '../constants';
import type {
    AddonModWorkshopAssessment,
    AddonModWorkshopInputData,
    AddonModWorkshopPhase,
    AddonModWorkshopSubmission,
} from './records';
import { AddonModWorkshopRefusedFindings } from './refused-findings';
import { AddonModWorkshopProvider } from './workshop';
import {
    AddonModWorkshopOfflineAssessment,
    type AddonModWorkshopOfflineAssessmentEvaluation as AssessmentEvaluation,
    AddonModWorkshopOfflineProvider,
    AddonModWorkshopOfflineSubmission,
    type AddonModWorkshopOfflineSubmissionEvaluation as SubmissionEvaluation,
    type AddonModWorkshopShownEvaluation,
} from './workshop-offline';

declare module '@providers/events' {
    interface CoreEventsData {
        addon_mod_workshop_autom_synced: CoreEventSiteData & CoreSyncResult & { activityId: string; workshopId: number };
    }
}

/** What is on the site after something was sent: the record as it is there now, if it could be read. */
interface Taken<T> {
    id: number;
    record?: T;
}

/** Whether these may be the same files: the site may call them otherwise. */
function areAsLong(...lists: [readonly CoreWSExternalFile[] | undefined, readonly CoreFileDescription[]]): boolean {
    const [found, sent] = lists.map((files = []) => files.map(({ filesize }) => Number(filesize)).sort((a, b) => a - b));

    return found.join() === sent.join();
}

/** What a teacher made of a work or an assessment, as the site has it. */
interface Evaluation<Choice extends string> extends AddonModWorkshopShownEvaluation<Record<Choice, number>> {
    /** When what it is about was changed: that need not change with it. */
    timemodified: number;
}

type EvaluationRow<Choice extends string> = Pick<SubmissionEvaluation, 'feedbacktext' | 'shown' | 'sitemodified'> &
    Record<Choice, number>;

const getChoices = <Choice extends string>(row: Record<Choice, number>, choices: Record<Choice, number>) =>
    Object.fromEntries((Object.keys(choices) as Choice[]).map((name) => [name, row[name]])) as Record<Choice, number>;

/** Whether an evaluation is on the site. A correction of its text may be no more than a space. */
function isThere<Choice extends string>(row: EvaluationRow<Choice>, { text, choices }: Evaluation<Choice>): false | 'partly' {
    const isSame = (name: Choice) => Math.abs(choices[name] - row[name]) < 0.0001;

    return (Object.keys(choices) as Choice[]).every(isSame) && isSameWriting(row.feedbacktext, text) && 'partly';
}

/** Sends what people did in workshops. What has changed on the site meanwhile stays as it is there, and the user gets theirs back. */
@Service()
export class AddonModWorkshopSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_workshop_autom_synced';

    private readonly findings = inject(AddonModWorkshopRefusedFindings);
    private readonly offline = inject(AddonModWorkshopOfflineProvider);
    private readonly workshops = inject(AddonModWorkshopProvider);

    readonly submissions = this.createActivityOutbox<AddonModWorkshopOfflineSubmission, Taken<AddonModWorkshopSubmission>>({
        table: this.offline.submissions,
        files: this.offline.submissionFiles,
        getItemId: ({ submissionid }) => `submission${submissionid}`,
        getPlaceId: ({ submissionid, workshopid }) => (submissionid < 0 ? `new${workshopid}` : submissionid),
        getActivityId: ({ workshopid }) => workshopid,
        getDraft: ({ action, submissionid }) => (action === 'add' ? { id: submissionid } : undefined),
        // What is deleted needs no changes any more.
        compare: (a, b) => Number(b.action === 'delete') - Number(a.action === 'delete'),
        send: (row, sending) => this.sendSubmission(row, sending),
        hasArrived: (row, siteId, wasTaken) => this.hasSubmissionArrived(row, siteId, wasTaken),
        readBack: (row, siteId, answer) => this.readSubmission(row, siteId, answer),
        updateStored: (row, stored) => this.enterSubmission(row, stored),
        describe: async (row, siteId) => ({
            name: await this.getActivityName(row.workshopid, siteId),
            text: row.action === 'delete' ? '' : `<p><strong>${this.textUtils.escapeHTML(row.title)}</strong></p>${row.content}`,
        }),
    });

    readonly assessments = this.createActivityOutbox<AddonModWorkshopOfflineAssessment, Taken<AddonModWorkshopAssessment>>({
        table: this.offline.assessments,
        files: this.offline.assessmentFiles,
        getItemId: ({ assessmentid }) => `assessment${assessmentid}`,
        getActivityId: ({ workshopid }) => workshopid,
        send: (row, sending) => this.sendAssessment(row, sending),
        hasArrived: (row, siteId) => this.hasAssessmentArrived(row, siteId),
        readBack: (row, siteId) => this.readAssessment(row, siteId),
        updateStored: (row, stored) => this.enterAssessment(row, stored),
        describe: async (row, siteId) => ({
            name: await this.getActivityName(row.workshopid, siteId),
            text: await this.findings.describeAssessment(row, siteId),
        }),
    });

    readonly submissionEvaluations = this.createActivityOutbox({
        table: this.offline.submissionEvaluations,
        getItemId: ({ submissionid }) => `evaluation${submissionid}`,
        getActivityId: ({ workshopid }) => workshopid,
        hasArrived: async (row, siteId) => isThere(row, await this.readSubmissionEvaluation(row, askSite(siteId))),
        readBack: async ({ workshopid, submissionid }, siteId) => {
            await this.readTaken((options) => this.workshops.getSubmission(workshopid, submissionid, options), siteId);
        },
        send: async (row, sending) => {
            const read = (options: CoreOutboxQuestion) => this.readSubmissionEvaluation(row, options);
            const { text, published, gradeover } = await this.mergeEvaluation('submission', row, read, sending);
            await this.workshops.evaluateSubmissionOnline(row.submissionid, text, !!published, gradeover, sending.siteId);
        },
        describe: async (row, siteId) => ({
            name: await this.getActivityName(row.workshopid, siteId),
            text: await this.findings.describeSubmissionEvaluation(row, siteId),
        }),
    });

    readonly assessmentEvaluations = this.createActivityOutbox({
        table: this.offline.assessmentEvaluations,
        getItemId: ({ assessmentid }) => `assessmentevaluation${assessmentid}`,
        getActivityId: ({ workshopid }) => workshopid,
        hasArrived: async (row, siteId) => isThere(row, await this.readAssessmentEvaluation(row, askSite(siteId))),
        readBack: async ({ workshopid, assessmentid }, siteId) => {
            await this.readTaken((options) => this.workshops.getAssessment(workshopid, assessmentid, options), siteId);
        },
        send: async (row, sending) => {
            const read = (options: CoreOutboxQuestion) => this.readAssessmentEvaluation(row, options);
            const { text, weight, gradinggradeover } = await this.mergeEvaluation('assessment', row, read, sending);
            await this.workshops.evaluateAssessmentOnline(row.assessmentid, text, weight, gradinggradeover, sending.siteId);
        },
        describe: async (row, siteId) => ({
            name: await this.getActivityName(row.workshopid, siteId),
            text: await this.findings.describeAssessmentEvaluation(row, siteId),
        }),
    });

    constructor() {
        super('AddonModWorkshopSyncProvider', AddonModWorkshopProvider.COMPONENT, 'workshop');
    }

    // Works.

    private async sendSubmission(
        row: AddonModWorkshopOfflineSubmission,
        sending: CoreOutboxSending<AddonModWorkshopOfflineSubmission>,
    ): Promise<Taken<AddonModWorkshopSubmission>> {
        const { workshopid, submissionid, action, courseid, sitemodified } = row;
        const { siteId, fresh, wasTaken } = sending;
        const read = () => this.workshops.getSubmission(workshopid, submissionid, fresh);
        if (action === 'delete') {
            await this.deleteUnlessGone(
                async () => {
                    await this.checkUnchanged('submission', read, sitemodified);
                    await this.workshops.deleteSubmissionOnline(submissionid, siteId);
                },
                () => this.hasSubmissionArrived(row, siteId, false),
            );

            return { id: submissionid };
        }

        const known =
            action === 'add'
                ? await this.findOwn(workshopid, askSite(siteId))
                : await this.checkUnchanged('submission', read, wasTaken ? undefined : sitemodified);
        if (action === 'add' && known && !wasTaken) {
            throw CoreWSError.refused(this.translate.instant('addon.mod_workshop.warningsubmissionexists'));
        }
        const content = await this.mergeText(
            'submission',
            row.content,
            wasTaken ? null : row.shown,
            (original) => this.workshops.getSubmission(workshopid, submissionid, original).then((found) => found.content),
            siteId,
        );
        const { submissiontypefile, nattachments, maxbytes } = await this.workshops.getWorkshopById(courseid, workshopid, fresh);
        const takesFiles = submissiontypefile !== SubmissionType.disabled;
        const limits = { most: takesFiles ? nattachments || undefined : 0, size: maxbytes };
        const writing = [
            row.title,
            this.textUtils.restorePluginfileUrls(content, known?.contentfiles),
            takesFiles || row.files.offline ? await this.offline.submissionFiles.upload(row, sending, limits) : 0,
            siteId,
        ] as const;
        const id = known
            ? await this.workshops.updateSubmissionOnline(known.id, ...writing)
            : await this.workshops.addSubmissionOnline(workshopid, ...writing);

        return { id };
    }

    /** Only the site knows the addresses of new files. */
    private async readSubmission(
        { workshopid, submissionid, action }: AddonModWorkshopOfflineSubmission,
        siteId: string,
        answer?: Taken<AddonModWorkshopSubmission>,
    ): Promise<Taken<AddonModWorkshopSubmission> | undefined> {
        const fresh = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const id = answer?.id ?? (action === 'add' ? (await this.findOwn(workshopid, fresh))?.id : submissionid);
        if (action === 'delete' || !id) {
            return answer;
        }

        return { id, record: await this.readTaken((options) => this.workshops.getSubmission(workshopid, id, options), siteId) };
    }

    private async hasSubmissionArrived(
        row: AddonModWorkshopOfflineSubmission,
        siteId: string,
        wasTaken: boolean,
    ): Promise<boolean | 'partly'> {
        const { workshopid, submissionid, action, title, content, sitemodified } = row;
        const fresh = askSite(siteId);
        if (action === 'delete') {
            try {
                await this.workshops.getSubmission(workshopid, submissionid, fresh);

                return false;
            } catch (error) {
                if (await this.isRefusalOfWork(error, siteId)) {
                    return true;
                }
                throw error;
            }
        }
        const known =
            action === 'add'
                ? await this.findOwn(workshopid, askSite(siteId))
                : await this.workshops.getSubmission(workshopid, submissionid, fresh);

        const isThere =
            !!known &&
            known.timemodified !== sitemodified &&
            isSameWriting(title, known.title) &&
            isSameWriting(content, known.content) &&
            areAsLong(known.attachmentfiles, await this.offline.submissionFiles.describe(row));

        // A correction may be no more than a space, or another file of the same name.
        return isThere && (action === 'update' || wasTaken) ? 'partly' : isThere;
    }

    private async findOwn(workshopId: number, options: CoreOutboxQuestion): Promise<AddonModWorkshopSubmission | undefined> {
        const userId = (await this.sitesProvider.getSite(options.siteId)).getUserId();
        const submissions = await this.workshops.getSubmissions(workshopId, options);

        return submissions.find(({ authorid }) => Number(authorid) === userId);
    }

    private async enterSubmission(
        row: AddonModWorkshopOfflineSubmission,
        { siteId, answer, change }: CoreOutboxStoredAnswers<Taken<AddonModWorkshopSubmission>>,
    ): Promise<void> {
        const { workshopid, submissionid, action, content } = row;
        const title = this.textUtils.escapeHTML(row.title);
        const { records } = this.workshops;
        const id = answer?.id ?? submissionid;
        if (id < 0) {
            return;
        }
        if (action === 'delete') {
            await this.dropChanges(workshopid, submissionid, siteId);
        }
        const userId = (await this.sitesProvider.getSite(siteId)).getUserId();
        const getNew = (old?: AddonModWorkshopSubmission): AddonModWorkshopSubmission =>
            answer?.record ?? { ...old, id, workshopid, authorid: userId, title, content, timemodified: getLastSecond() };

        change<{ submissions: AddonModWorkshopSubmission[] }>(
            records.getAnswerKey(workshopid, 'mod_workshop_get_submissions'),
            ({ submissions }) => {
                const place = submissions.findIndex((other) => other.id === id);
                const isDeleted = action === 'delete';
                submissions.splice(
                    place < 0 ? submissions.length : place,
                    place < 0 ? 0 : 1,
                    ...(isDeleted ? [] : [getNew(submissions[place])]),
                );
            },
        );
        // Mostly it was read again since.
        if (answer && !answer.record && action !== 'delete') {
            change<{ submission: AddonModWorkshopSubmission }>(
                records.getAnswerKey(this.workshops.about(workshopid, 'submission', id), 'mod_workshop_get_submission'),
                (stored) => void (stored.submission = getNew(stored.submission)),
            );
        }
        change<{ userplan: { phases: AddonModWorkshopPhase[] } }>(
            records.getAnswerKey(workshopid, 'mod_workshop_get_user_plan'),
            ({ userplan }) =>
                userplan.phases
                    .flatMap(({ tasks }) => tasks)
                    .filter(({ code }) => code === 'submit')
                    .forEach((task) => (task.completed = action === 'delete' ? null : '1')),
        );
    }

    /** Nobody needs to hear that changes of a work came too late when they deleted it themselves. */
    private async dropChanges(workshopid: number, submissionid: number, siteId: string): Promise<void> {
        const rows = await this.offline.submissions.getAll({ workshopid, submissionid, action: 'update' }, siteId);
        for (const row of rows) {
            await this.offline.submissions.delete({ workshopid, submissionid, action: row.action }, siteId);
            await this.offline.submissionFiles.remove(row, siteId);
        }
    }

    // Assessments.

    private async sendAssessment(
        row: AddonModWorkshopOfflineAssessment,
        sending: CoreOutboxSending<AddonModWorkshopOfflineAssessment>,
    ): Promise<Taken<AddonModWorkshopAssessment>> {
        const { workshopid, assessmentid, courseid, inputdata, sitemodified } = row;
        const { siteId, fresh, wasTaken } = sending;
        const read = () => this.workshops.getAssessment(workshopid, assessmentid, fresh);
        const known = await this.checkUnchanged('assessment', read, wasTaken ? undefined : sitemodified);
        const feedback = await this.mergeText(
            'assessment',
            String(inputdata.feedbackauthor),
            wasTaken ? null : row.shown,
            (original) => this.workshops.getAssessment(workshopid, assessmentid, original).then((found) => found.feedbackauthor),
            siteId,
        );
        const workshop = await this.workshops.getWorkshopById(courseid, workshopid, fresh);
        const takesFeedback = workshop.overallfeedbackmode !== OverallFeedback.disabled;
        const limits = { most: takesFeedback ? workshop.overallfeedbackfiles : 0, size: workshop.overallfeedbackmaxbytes };
        const data = {
            ...inputdata,
            ...(await this.readGradeIds(row, fresh)),
            feedbackauthor: this.textUtils.restorePluginfileUrls(feedback, known.feedbackcontentfiles),
            feedbackauthorattachmentsid: await this.offline.assessmentFiles.upload(row, sending, limits),
        };
        await this.workshops.updateAssessmentOnline(assessmentid, data, siteId);

        return { id: assessmentid };
    }

    private async readAssessment(
        { workshopid, assessmentid }: AddonModWorkshopOfflineAssessment,
        siteId: string,
    ): Promise<Taken<AddonModWorkshopAssessment>> {
        const fresh = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const [record] = await Promise.all([
            this.readTaken((options) => this.workshops.getAssessment(workshopid, assessmentid, options), siteId),
            this.workshops.getAssessmentForm(workshopid, assessmentid, fresh),
        ]);

        return { id: assessmentid, record };
    }

    /** The site has made records of the findings that it took, and wants these changed rather than new ones. */
    private async readGradeIds(
        { workshopid, assessmentid, inputdata }: AddonModWorkshopOfflineAssessment,
        fresh: CoreOutboxSending<AddonModWorkshopOfflineAssessment>['fresh'],
    ): Promise<AddonModWorkshopInputData> {
        const { current } = await this.workshops.getAssessmentForm(workshopid, assessmentid, fresh);
        const ids = current.flatMap((field) => [[`gradeid__idx_${field.number - 1}`, Number(field['gradeid']) || 0] as const]);

        return Object.fromEntries(ids.filter(([name]) => name in inputdata));
    }

    private async hasAssessmentArrived(row: AddonModWorkshopOfflineAssessment, siteId: string): Promise<false | 'partly'> {
        const { workshopid, assessmentid, inputdata, sitemodified } = row;
        const fresh = askSite(siteId);
        const [assessment, { current }] = await Promise.all([
            this.workshops.getAssessment(workshopid, assessmentid, fresh),
            this.workshops.getAssessmentForm(workshopid, assessmentid, fresh),
        ]);
        const sent = parseFields(this.utils.objectToArrayOfObjects(inputdata, 'name', 'value'));

        const isThere =
            assessment.timemodified !== sitemodified &&
            isSameWriting(String(inputdata.feedbackauthor), assessment.feedbackauthor ?? '') &&
            areAsLong(assessment.feedbackattachmentfiles, await this.offline.assessmentFiles.describe(row)) &&
            sent.every((field, index) =>
                ['grade', 'chosenlevelid', 'peercomment'].every((name) => {
                    const [mine, theirs] = [field, current[index]].map((values) => String(values?.[name] ?? ''));

                    return isSameValue(mine, theirs) || (name === 'peercomment' && isSameWriting(mine, theirs));
                }),
            );

        return isThere && 'partly';
    }

    private enterAssessment(
        { workshopid, assessmentid, inputdata }: AddonModWorkshopOfflineAssessment,
        { answer, change }: CoreOutboxStoredAnswers<Taken<AddonModWorkshopAssessment>>,
    ): void {
        const { records } = this.workshops;
        const enter = (assessment: AddonModWorkshopAssessment) => {
            const sent = { feedbackauthor: String(inputdata.feedbackauthor), timemodified: getLastSecond() };
            Object.assign(assessment, answer?.record ?? sent);
        };
        change<{ assessments: AddonModWorkshopAssessment[] }>(
            records.getAnswerKey(workshopid, 'mod_workshop_get_reviewer_assessments'),
            ({ assessments }) => assessments.filter(({ id }) => id === assessmentid).forEach(enter),
        );
        const about = this.workshops.about(workshopid, 'assessment', assessmentid);
        // Mostly it was read again since.
        if (answer && !answer.record) {
            change<{ assessment: AddonModWorkshopAssessment }>(
                records.getAnswerKey(about, 'mod_workshop_get_assessment'),
                ({ assessment }) => enter(assessment),
            );
        }
    }

    // Evaluations. The time of what they are about need not change with them.

    async readSubmissionEvaluation(
        { workshopid, submissionid, courseid }: Pick<SubmissionEvaluation, 'workshopid' | 'submissionid' | 'courseid'>,
        options: CoreCourseActivityReadOptions & { siteId: string },
    ): Promise<Evaluation<'published' | 'gradeover'>> {
        const { grade } = await this.workshops.getWorkshopById(courseid, workshopid, { siteId: options.siteId });
        const found = await this.workshops.getSubmission(workshopid, submissionid, options);

        return {
            timemodified: Number(found.timemodified),
            text: found.feedbackauthor ?? '',
            choices: { published: Number(!!found.published), gradeover: toPoints(found.gradeover, grade, 5) ?? -1 },
        };
    }

    async readAssessmentEvaluation(
        { workshopid, assessmentid, courseid }: Pick<AssessmentEvaluation, 'workshopid' | 'assessmentid' | 'courseid'>,
        options: CoreCourseActivityReadOptions & { siteId: string },
    ): Promise<Evaluation<'weight' | 'gradinggradeover'>> {
        const { gradinggrade } = await this.workshops.getWorkshopById(courseid, workshopid, { siteId: options.siteId });
        const found = await this.workshops.getAssessment(workshopid, assessmentid, options);
        const gradinggradeover = toPoints(found.gradinggradeover, gradinggrade, 5) ?? -1;

        return {
            timemodified: Number(found.timemodified),
            text: found.feedbackreviewer ?? '',
            choices: { weight: Number(found.weight ?? 1), gradinggradeover },
        };
    }

    /** What the site has now, with what the teacher has changed. Fails if somebody else has changed the same. */
    private async mergeEvaluation<Choice extends string>(
        what: 'submission' | 'assessment',
        row: EvaluationRow<Choice>,
        read: (options: CoreOutboxQuestion) => Promise<Evaluation<Choice>>,
        { siteId, fresh, wasTaken }: CoreOutboxSending<unknown>,
    ): Promise<Record<Choice, number> & { text: string }> {
        const { choices } = await this.checkUnchanged(what, () => read(fresh), wasTaken ? undefined : row.sitemodified);
        const written = getChoices(row, choices);
        const shown = wasTaken ? null : row.shown;
        const isWhole = shown !== null && typeof shown === 'object';
        const { merged, isOvertaken } = isWhole
            ? findChanges(shown.choices as typeof written, written, choices)
            : { merged: written, isOvertaken: false };
        if (isOvertaken) {
            throw CoreWSError.refused(this.translate.instant(`addon.mod_workshop.warning${what}modified`));
        }
        const readText = (options: CoreOutboxQuestion) => read(options).then(({ text }) => text);

        return { ...merged, text: await this.mergeText(what, row.feedbacktext, isWhole ? shown.text : shown, readText, siteId) };
    }

    /**
     * Reads what the site has now, for the time without a connection: as it is shown, and as it was written, since people write on.
     * Gives the first.
     */
    private async readTaken<T>(read: (options: CoreOutboxQuestion) => Promise<T>, siteId: string): Promise<T> {
        const { OnlyNetwork, Original } = CoreSitesReadingStrategy;
        const [shown] = await Promise.all([OnlyNetwork, Original].map((readingStrategy) => read({ siteId, readingStrategy })));

        return shown;
    }

    /**
     * Fails if something is not on the site any more, or has changed there since the user saw it.
     *
     * @param sitemodified When it was changed last, as far as the user knows; nothing if the change may be the user's own.
     */
    private async checkUnchanged<T extends { timemodified: number }>(
        what: 'submission' | 'assessment',
        read: () => Promise<T>,
        sitemodified: number | undefined,
    ): Promise<T> {
        const warning = `addon.mod_workshop.warning${what}modified`;
        try {
            const found = await read();
            if (sitemodified === undefined || Number(found.timemodified) === sitemodified) {
                return found;
            }
        } catch (error) {
            if (!this.isRefusal(error)) {
                throw error;
            }
        }
        throw CoreWSError.refused(this.translate.instant(warning));
    }

    /** Fails if the site has more of a text, such as other languages, than the form could show when it was opened. */
    private async mergeText(
        what: 'submission' | 'assessment',
        written: string,
        shown: string | null | undefined,
        read: (options: { siteId: string; readingStrategy: CoreSitesReadingStrategy }) => Promise<string | null | undefined>,
        siteId: string,
    ): Promise<string> {
        if (typeof shown !== 'string') {
            return written;
        }
        const original = await read({ siteId, readingStrategy: CoreSitesReadingStrategy.Original });
        const merged = mergeShownText(written, shown, original ?? '');
        if (merged === undefined) {
            throw CoreWSError.refused(this.translate.instant(`addon.mod_workshop.warning${what}modified`));
        }

        return merged;
    }
}
