import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { markOnlyShown } from '@providers/sites/read-original';
import { askSite } from '@providers/sync/arrival';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';

import type { AddonModAssignInputData, AddonModAssignPluginSources } from '../classes/submission-handler';
import { AddonModAssignProvider } from './assign';
import { AddonModAssignHelperProvider } from './assign-helper';
import { AddonModAssignOfflineProvider } from './assign-offline';
import { AddonModAssignOriginalTexts } from './original-texts';
import type {
    AddonModAssignAssign,
    AddonModAssignPluginData,
    AddonModAssignSubmission,
    AddonModAssignSubmissionStatus,
} from './records';

/** For how long the site may be silent, in milliseconds: what is written into an older text may be lost. */
const PATIENCE = 10000;

/** Reads a submission for being edited, and saves what came of it. */
@Service()
export class AddonModAssignSubmissionEditor {
    private readonly app = inject(CoreAppProvider);
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly offline = inject(AddonModAssignOfflineProvider);
    private readonly originals = inject(AddonModAssignOriginalTexts);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    /** What forms have sent without storing it, and may have to send again. */
    private readonly sentAtOnce = new WeakSet<AddonModAssignSubmission>();

    /** Fails if the user may not edit it, or not without a connection. */
    async load(
        assign: AddonModAssignAssign,
        userId: number,
        isBlind: boolean,
        siteId: string,
    ): Promise<AddonModAssignSubmission> {
        const { lastattempt } = await this.readStatus(assign, userId, isBlind, siteId);
        if (lastattempt && !lastattempt.canedit) {
            const $a = this.translate.instant('addon.mod_assign.editsubmission');
            throw this.translate.instant('core.nopermissions', { $a });
        }
        const submission = this.assignments.getSubmissionObjectFromAttempt(assign, lastattempt);
        const plugins = this.helper.getSubmissionPlugins(assign, submission);

        return { ...this.helper.createEmptySubmission(), ...submission, plugins };
    }

    /**
     * Stores what the form holds, and sends it if there is a connection. Gives whether the site has it, or nothing if there was nothing
     * to save. Fails if it cannot be saved like this, or the site refuses it.
     */
    async save(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        inputData: AddonModAssignInputData,
        userId: number,
        siteId: string,
        draft?: CoreOutboxDraft,
    ): Promise<boolean | undefined> {
        const sources: AddonModAssignPluginSources = {};
        const prepare = (offline: boolean) =>
            this.helper.prepareSubmissionPluginData(assign, submission, inputData, offline, userId, siteId, sources);
        let data;
        try {
            data = await prepare(true);
        } catch (error) {
            // The device may be full, or a plug-in be made for sending only. What the user has to mend fails again.
            if (!this.app.isOnline() || (await this.isWaiting(assign.id, userId, siteId))) {
                throw error;
            }
            await this.saveAtOnce(assign, submission, await prepare(false), siteId);

            return true;
        }

        return Object.keys(data).length
            ? this.assignments.saveSubmission(
                  assign.id,
                  assign.course,
                  data,
                  true,
                  submission.timemodified,
                  !!assign.submissiondrafts,
                  userId,
                  siteId,
                  draft,
                  sources,
              )
            : undefined;
    }

    /** Fails if somebody else has changed the submission since the form was opened. */
    private async saveAtOnce(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        data: AddonModAssignPluginData,
        siteId: string,
    ): Promise<void> {
        const { lastattempt } = await this.assignments.getSubmissionStatus(assign.id, { ...askSite(siteId), cmId: assign.cmid });
        const { timemodified = 0 } = this.assignments.getSubmissionObjectFromAttempt(assign, lastattempt) ?? {};
        // After a break the newer version may be the student's own.
        if (timemodified !== submission.timemodified && !this.sentAtOnce.has(submission)) {
            throw CoreWSError.refused(this.translate.instant('addon.mod_assign.warningsubmissionmodified'));
        }
        this.sentAtOnce.add(submission);
        await this.assignments.saveSubmissionOnline(assign.id, data, siteId);
    }

    /** What editors need has not gone through filters. Only the site has that. */
    private async readStatus(
        assign: AddonModAssignAssign,
        userId: number,
        isBlind: boolean,
        siteId: string,
    ): Promise<AddonModAssignSubmissionStatus> {
        const site = await this.sites.getSite(siteId);
        const options = { userId, isBlind, cmId: assign.cmid, siteId };
        const fresh = { ...options, filter: false, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const reading = this.assignments.getSubmissionStatusWithRetry(assign, fresh);
        if (!(await site.outlasts(reading, PATIENCE)) && (await this.utils.promiseWorks(reading))) {
            return reading;
        }
        const stored = { ...options, readingStrategy: CoreSitesReadingStrategy.PreferCache };
        const status = await this.assignments.getSubmissionStatus(assign.id, stored);
        const submission = this.assignments.getSubmissionObjectFromAttempt(assign, status.lastattempt);

        if (submission && !(await this.originals.enter(assign, submission, siteId))) {
            submission.plugins?.forEach(markOnlyShown);
        }
        if (!(await this.helper.canEditSubmissionOffline(assign, submission))) {
            return reading;
        }

        return status;
    }

    private isWaiting(assignId: number, userId: number, siteId: string): Promise<boolean> {
        return this.offline.submissions.has({ assignid: assignId, userid: userId }, siteId);
    }
}
