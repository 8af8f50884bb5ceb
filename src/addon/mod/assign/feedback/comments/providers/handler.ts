import { inject, Service, signal } from '@angular/core';

import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { joinShownText } from '@providers/sites/read-original';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import type { CoreWSExternalFile } from '@providers/ws/records';

import type { AddonModAssignFeedbackHandler } from '../../../classes/feedback-handler';
import type { AddonModAssignInputData } from '../../../classes/submission-handler';
import { AddonModAssignProvider } from '../../../providers/assign';
import { AddonModAssignHelperProvider } from '../../../providers/assign-helper';
import type { AddonModAssignOfflineGradeEntry } from '../../../providers/assign-offline';
import { AddonModAssignGradeDrafts } from '../../../providers/grade-drafts';
import type {
    AddonModAssignAssign,
    AddonModAssignPlugin,
    AddonModAssignPluginData,
    AddonModAssignSubmission,
} from '../../../providers/records';
import { getStudentKey, isBlindMarking } from '../../../providers/statuses';

/** A comment as the site takes it. */
export interface AddonModAssignFeedbackComment {
    /** HTML, with placeholders for the addresses of the files in it. */
    text: string;
    format: number;
    /** The text with which the grader began, if that may lack languages. */
    shown?: string;
}

/** How the student stood when the grader began a comment. */
interface CommentGround {
    /** When the student had been graded last. */
    gradedDate?: number;
    /** When the work had been changed last. */
    workDate?: number;
}

/** A comment that the grader has not given yet. */
interface CommentDraft extends AddonModAssignFeedbackComment, CommentGround {}

/** The name of the editor, and of the comment in the data that goes with a grade. */
const FIELD = 'assignfeedbackcomments_editor';

/** Comments that graders write. They are drafts until the grade is given, and wait with it if it waits. */
@Service()
export class AddonModAssignFeedbackCommentsHandler implements AddonModAssignFeedbackHandler {
    readonly name = 'AddonModAssignFeedbackCommentsHandler';
    readonly type = 'comments';
    /** Counts what was written. The screen that shows a comment may have been drawn anew while that was changed. */
    readonly written = signal(0);

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly drafts = inject(AddonModAssignGradeDrafts);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    /** The comment in the data of a form, with placeholders for the addresses of its files. Nothing if the form has none. */
    static getTextFromInputData(
        textUtils: CoreTextUtilsProvider,
        { fileareas }: AddonModAssignPlugin,
        { [FIELD]: value }: AddonModAssignInputData,
    ): string | undefined {
        const text = (value as Partial<AddonModAssignFeedbackComment> | undefined)?.text || value;

        return typeof text === 'string' ? textUtils.restorePluginfileUrls(text, fileareas?.[0]?.files) : undefined;
    }

    isEnabled(): boolean {
        return true;
    }

    getComponent() {
        return import('../components/comments').then((m) => m.AddonModAssignFeedbackCommentsComponent);
    }

    getPluginFiles(
        _assign: AddonModAssignAssign,
        _submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
    ): CoreWSExternalFile[] {
        return this.assignments.getSubmissionPluginAttachments(plugin);
    }

    async hasDataChanged(
        assign: AddonModAssignAssign,
        _submission: AddonModAssignSubmission | undefined,
        plugin: AddonModAssignPlugin,
        inputData: AddonModAssignInputData,
        userId: number,
        draft?: AddonModAssignPluginData,
    ): Promise<boolean> {
        const text = AddonModAssignFeedbackCommentsHandler.getTextFromInputData(this.textUtils, plugin, inputData);
        const begun = draft ?? (await this.getWaiting(assign.id, getStudentKey(assign, userId)));
        const known = (begun?.['text'] as string | undefined) ?? (await this.getHidden(assign, userId));
        const initial = known ?? this.assignments.getSubmissionPluginText(plugin, true);

        // The form has line breaks of one kind only.
        return text !== undefined && text !== initial.replace(/\r\n?/g, '\n');
    }

    /** A comment without tags becomes a paragraph, with its line breaks. */
    async prepareFeedbackData(
        assignId: number,
        userId: number,
        _plugin: AddonModAssignPlugin,
        pluginData: AddonModAssignPluginData,
        siteId?: string,
    ): Promise<void> {
        const draft = await this.getDraft(assignId, userId, siteId);
        if (draft) {
            const { gradedDate: _, workDate: __, ...comment } = draft;
            pluginData[FIELD] = { ...comment, text: this.textUtils.formatHtmlLines(draft.text) };
        }
    }

    /** A comment that waits with its grade counts as one: the next grade takes the place of that one, and must bring it along. */
    async getDraft(
        assignId: number,
        userId: number,
        siteId?: string,
    ): Promise<(CommentDraft & AddonModAssignPluginData) | undefined> {
        const draft = (await this.getUngiven(assignId, userId, siteId)) ?? (await this.getWaiting(assignId, userId, siteId));

        return draft && { ...draft };
    }

    /** The comment that the grader wrote, and has not given with a grade. */
    getUngiven(assignId: number, userId: number, siteId = this.sites.getCurrentSiteId()): Promise<CommentDraft | undefined> {
        return this.drafts.get(this.getKey(assignId, userId), siteId);
    }

    /** Notes a comment that the site has taken with a grade, for the time in which it shows graders none. */
    async keepGiven(
        { assignid, plugindata }: AddonModAssignOfflineGradeEntry,
        userid: number,
        attempt: number,
        siteId: string,
    ): Promise<void> {
        const comment = plugindata[FIELD] as AddonModAssignFeedbackComment | undefined;
        if (comment) {
            await this.drafts.keepGiven(this.getKey(assignid, userid), { text: comment.text }, attempt, siteId);
        }
    }

    /** The comment that was given here to the last attempt, if the site does not show graders what it has. */
    async getHidden(
        assign: AddonModAssignAssign,
        userId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<string | undefined> {
        return (await this.drafts.getHidden<{ text: string }>(assign, userId, this.type, siteId))?.text;
    }

    async saveDraft(
        assignId: number,
        userId: number,
        _plugin: AddonModAssignPlugin,
        data: AddonModAssignPluginData,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        await this.drafts.put(this.getKey(assignId, userId), data, siteId);
        this.written.update((count) => count + 1);
    }

    /** Notes what the grader knows by now of how the student stands. */
    async changeGround(assignId: number, userId: number, ground: CommentGround, siteId: string): Promise<void> {
        const comment = await this.getUngiven(assignId, userId, siteId);
        if (comment) {
            await this.drafts.put(this.getKey(assignId, userId), { ...comment, ...ground }, siteId);
        }
    }

    async discardDraft(assignId: number, userId: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        await this.drafts.discard(this.getKey(assignId, userId), siteId);
    }

    /**
     * Keeps a comment that the site has refused. The grader has been told, and may replace what the site has now, but not languages that
     * the editor did not show.
     */
    async keepRefused(
        assign: AddonModAssignAssign,
        userId: number,
        pluginData: AddonModAssignPluginData,
        ground: CommentGround,
        siteId: string,
    ): Promise<void> {
        const comment = pluginData[FIELD] as AddonModAssignFeedbackComment | undefined;
        if (comment) {
            const kept = await this.joinOriginal(comment, assign, userId, siteId).catch(() => comment);
            await this.drafts.put(this.getKey(assign.id, getStudentKey(assign, userId)), { ...kept, ...ground }, siteId);
            this.written.update((count) => count + 1);
        }
    }

    private async joinOriginal(
        { shown, ...comment }: AddonModAssignFeedbackComment,
        assign: AddonModAssignAssign,
        userId: number,
        siteId: string,
    ): Promise<AddonModAssignFeedbackComment> {
        if (shown === undefined) {
            return comment;
        }
        const { feedback } = await this.assignments.getSubmissionStatus(assign.id, {
            userId,
            isBlind: isBlindMarking(assign),
            cmId: assign.cmid,
            siteId,
            readingStrategy: CoreSitesReadingStrategy.Original,
        });
        const plugin = feedback?.plugins?.find(({ type }) => type === this.type);
        const original = plugin ? this.assignments.getSubmissionPluginText(plugin, true) : '';

        return { ...comment, text: joinShownText(comment.text, shown, original) };
    }

    private async getWaiting(
        assignId: number,
        studentKey: number,
        siteId?: string,
    ): Promise<AddonModAssignFeedbackComment | undefined> {
        const grade = (await this.helper.getWaitingGrades(assignId, siteId)).get(studentKey);

        return grade?.plugindata[FIELD] as AddonModAssignFeedbackComment | undefined;
    }

    private getKey(assignid: number, userid: number) {
        return { assignid, userid, part: this.type };
    }
}
