import { inject, Service } from '@angular/core';

import { unlessRefused } from '@core/course/downloads/lost-requests';
import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { inParts } from '@providers/utils/promises';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import type { CoreWSExternalFile } from '@providers/ws/records';
import { CoreWSError } from '@providers/ws';
import { CoreConstants } from '@singletons/constants';

import { AddonModQuizAccessRuleDelegate } from './access-rules-delegate';
import { AddonModQuizAttemptDownload } from './attempt-download';
import { AddonModQuizDownloadStatus } from './download-status';
import { AddonModQuizProvider } from './quiz';
import { AddonModQuizHelperProvider, AddonModQuizPreflight } from './quiz-helper';
import { AddonModQuizSyncProvider, AddonModQuizSyncResult } from './quiz-sync';
import type { AddonModQuizPreflightData, AddonModQuizQuizWSData } from './records';

/** How many attempts are read at the same time. Each page of one is a request. */
const ATTEMPTS_AT_ONCE = 2;

/** Downloads quizzes that can be taken offline, with an attempt to go on with: a new one, if there is none. */
@Service()
export class AddonModQuizPrefetchHandler extends CoreCourseActivityDownload<AddonModQuizQuizWSData> {
    override readonly updatesNames = /^configuration$|^.*files$|^grades$|^gradeitems$|^questions$|^attempts$/;

    private readonly attempts = inject(AddonModQuizAttemptDownload);
    private readonly downloadStatus = inject(AddonModQuizDownloadStatus);
    private readonly helper = inject(AddonModQuizHelperProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly rules = inject(AddonModQuizAccessRuleDelegate);
    private readonly syncService = inject(AddonModQuizSyncProvider);
    private readonly texts = inject(CoreTextUtilsProvider);

    /** Those whose attempt was handed in just before the download: nobody asked for the next one. */
    private readonly justFinished = new WeakSet<CoreCourseModuleData>();
    /** Those whose open attempt is on the device, whatever becomes of the rest. */
    private readonly withAttempt = new WeakSet<CoreCourseModuleData>();

    constructor() {
        super(inject(AddonModQuizProvider).records);
    }

    /**
     * Only quizzes that can be taken offline, as long as there is an attempt to take or go on with. What is read to find that out
     * does not count as stored of a quiz, so it comes without the module's id; as do the files below.
     */
    async isDownloadable({ id }: CoreCourseModuleData, courseId: number, siteId?: string): Promise<boolean> {
        const site = await this.sitesProvider.getSite(siteId);
        if (site.isOfflineDisabled()) {
            return false;
        }
        const quiz = await this.quizzes.getQuiz(courseId, id, { siteId });
        if (!this.quizzes.isQuizOffline(quiz) || quiz.hasquestions === 0) {
            return false;
        }
        const attempts = await this.quizzes.getUserAttempts(quiz.id, { siteId });

        return !quiz.attempts || quiz.attempts > attempts.length || !!this.quizzes.getOpenAttempt(attempts);
    }

    override async invalidateModule(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<void> {
        await Promise.all([
            super.invalidateModule(module, courseId, siteId),
            this.records.invalidateAnswers(Number(module.instance), siteId),
        ]);
    }

    /** Gives none if they cannot be found out. */
    override async getFiles(
        module: CoreCourseModuleData,
        courseId: number,
        _single?: boolean,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreWSExternalFile[]> {
        try {
            const options = { siteId };
            const quiz = await this.quizzes.getQuiz(courseId, module.id, options);
            const attempts = await this.quizzes.getUserAttempts(quiz.id, options);

            return [
                ...this.getIntroFilesFromInstance(module, quiz),
                ...(await this.attempts.getAttemptsFeedbackFiles(quiz, attempts, options)),
            ];
        } catch {
            return [];
        }
    }

    async sync(module: CoreCourseModuleData, _courseId: number, siteId?: string): Promise<AddonModQuizSyncResult | undefined> {
        const result = await this.syncService.syncActivity(Number(module.instance), siteId).catch(() => undefined);
        if (result?.attemptFinished) {
            this.justFinished.add(module);
        } else {
            this.justFinished.delete(module);
        }

        return result;
    }

    override async prefetch(
        module: CoreCourseModuleData,
        courseId?: number,
        single?: boolean,
        dirPath?: string,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<unknown> {
        if (this.justFinished.delete(module)) {
            return undefined;
        }
        this.withAttempt.delete(module);
        try {
            await super.prefetch(module, courseId, single, dirPath, siteId);
        } catch (error) {
            if (this.withAttempt.has(module) && !this.domUtils.isCanceledError(error)) {
                // Only earlier ones are missing, so nobody has to wait for a connection.
                await this.packages.storePackageStatus(siteId, CoreConstants.OUTDATED, this.component, module.id);
            }
            throw error;
        }

        return this.downloadStatus.setStatusAfterPrefetch(Number(module.instance), { cmId: module.id, siteId });
    }

    /** Brings a copy up to date after attempts were sent. */
    override download(module: CoreCourseModuleData, courseId: number, _dirPath?: string, siteId?: string): Promise<unknown> {
        return this.prefetchPackage(module, courseId, false, (...args) => this.downloadActivity(...args, true), siteId);
    }

    protected async downloadAnswers(
        quiz: AddonModQuizQuizWSData,
        options: CoreCourseDownloadOptions,
        module: CoreCourseModuleData,
        description: Promise<void>,
    ): Promise<CoreWSExternalFile[]> {
        const { cmId, isUpdate, single, siteId } = options;
        const [accessInfo, newAttemptAccess, before] = await Promise.all([
            this.quizzes.getQuizAccessInformation(quiz.id, options),
            this.quizzes.getAttemptAccessInformation(quiz.id, 0, options),
            this.quizzes.getUserAttempts(quiz.id, options),
            this.quizzes.getQuizRequiredQtypes(quiz.id, options),
        ]);
        const preflightData: AddonModQuizPreflightData = {};
        const open = this.quizzes.getOpenAttempt(before);
        const obstacles = [...accessInfo.preventaccessreasons, ...newAttemptAccess.preventnewattemptreasons];
        if (!open && single && obstacles.length) {
            throw CoreWSError.refused(this.texts.buildMessage(obstacles));
        }
        // Who downloads a whole course has not asked for another try, which may be the last, or count instead.
        const isFree = !quiz.attempts && Number(quiz.grademethod) === AddonModQuizProvider.GRADEHIGHEST;
        const mayBegin = single || (!isUpdate && (!before.length || isFree) && !obstacles.length);
        if (!open && single) {
            // Large pictures take their time, and a clock runs as soon as the attempt has begun. Who has left meanwhile can still say no.
            await description.catch((error) => {
                // The questions can be answered without a picture that does not come.
                if (this.domUtils.isCanceledError(error)) {
                    throw error;
                }
            });
        }
        const isPlayable =
            (open || mayBegin) && (await this.passRules({ quiz, accessInfo, attempt: open, preflightData }, options));
        const isStarted = isPlayable && !open;

        const [attempts] = await Promise.all([
            isStarted ? this.quizzes.getUserAttempts(quiz.id, options) : before,
            isStarted && this.quizzes.getAttemptAccessInformation(quiz.id, 0, options),
            // The new attempt is no change that happened since the download.
            isStarted && this.utils.ignoreErrors(this.packages.updatePackageDownloadTime(siteId, this.component, cmId)),
            this.readResult(quiz, options),
        ]);
        // People are about to answer it, and what comes after it may get lost.
        const current = this.quizzes.getOpenAttempt(attempts);
        if (current && isPlayable) {
            await this.attempts.prefetchAttempt(quiz, current, preflightData, options);
            this.withAttempt.add(module);
        }
        if (!isUpdate) {
            // Who opens the quiz now would be told to synchronise it first.
            await this.utils.ignoreErrors(this.noteSynchronised(quiz.id, siteId));
        }
        // Calls that are made together fail together, and there may be an old attempt that the site cannot show.
        const files = await this.attempts.getAttemptsFeedbackFiles(quiz, attempts, options);
        await inParts(
            attempts.filter((attempt) => attempt !== current),
            (attempt) => this.attempts.prefetchAttempt(quiz, attempt, {}, options),
            ATTEMPTS_AT_ONCE,
        );

        return files;
    }

    /** How the user stands, and the attempts to look back at. */
    protected override async readOverview(quiz: AddonModQuizQuizWSData, options: CoreCourseDownloadOptions): Promise<void> {
        const [attempts] = await Promise.all([
            this.quizzes.getUserAttempts(quiz.id, options),
            this.quizzes.getQuizAccessInformation(quiz.id, options),
            this.quizzes.getAttemptAccessInformation(quiz.id, 0, options),
            this.quizzes.getQuizRequiredQtypes(quiz.id, options),
            this.readResult(quiz, options),
        ]);
        const finished = attempts.filter(({ state }) => this.quizzes.isAttemptFinished(state));
        await Promise.all([
            this.attempts.getAttemptsFeedbackFiles(quiz, finished, options),
            inParts(finished, (attempt) => this.attempts.prefetchAttempt(quiz, attempt, {}, options), ATTEMPTS_AT_ONCE),
        ]);
    }

    private async readResult(quiz: AddonModQuizQuizWSData, options: CoreCourseDownloadOptions): Promise<void> {
        await Promise.all([
            this.quizzes.getCombinedReviewOptions(quiz.id, options),
            unlessRefused(this.downloadGrade(quiz, options.courseId, options)),
            this.downloadBestGrade(quiz, options),
        ]);
    }

    /**
     * Starts an attempt or goes on with one. Gives whether there is one now: none is started while nobody is there to be asked what
     * the rules want to know, such as whether the clock may begin to run. Nor does a course stay behind because a password has changed.
     */
    private async passRules(preflight: AddonModQuizPreflight, { single, siteId }: CoreCourseDownloadOptions): Promise<boolean> {
        const { accessInfo, attempt, quiz } = preflight;
        const rules = accessInfo?.activerulenames;
        if (!single && (await this.rules.isPreflightCheckRequired(rules, quiz, attempt, true, siteId))) {
            return false;
        }
        try {
            await this.helper.getAndCheckPreflightData({ ...preflight, prefetch: true, title: 'core.download', siteId });

            return true;
        } catch (error) {
            if (single || !this.utils.isWebServiceError(error)) {
                throw error;
            }

            return false;
        }
    }

    /** Where the gradebook tells none, this one counts, which need not be that of an attempt. */
    private async downloadBestGrade({ id }: AddonModQuizQuizWSData, options: CoreCourseDownloadOptions): Promise<void> {
        const { grade, hasgrade } = await this.quizzes.getUserBestGrade(id, options);
        if (hasgrade && grade !== undefined) {
            await unlessRefused(this.quizzes.getFeedbackForGrade(id, grade, options));
        }
    }

    private async downloadGrade(
        { id }: AddonModQuizQuizWSData,
        courseId: number,
        options: CoreCourseDownloadOptions,
    ): Promise<void> {
        const { graderaw } = await this.quizzes.getGradeFromGradebook(courseId, options.cmId, true, options.siteId);
        if (typeof graderaw === 'number') {
            await this.quizzes.getFeedbackForGrade(id, graderaw, options);
        }
    }

    /** A quiz of which nothing waits is as new as its download. */
    private async noteSynchronised(quizId: number, siteId: string): Promise<void> {
        if (!(await this.syncService.hasDataToSync(quizId, siteId))) {
            await this.syncService.setSyncTime(quizId, siteId);
        }
    }
}
