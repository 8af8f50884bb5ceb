import { inject, Service } from '@angular/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { AddonModFeedbackProvider } from './feedback';
import { AddonModFeedbackSync } from './feedback-sync';
import type { AddonModFeedbackWSAccessInfo, AddonModFeedbackWSFeedback, AddonModFeedbackWSItem } from './records';

/** Downloads questionnaires: for who answers them the questions, for who asked them the answers. */
@Service()
export class AddonModFeedbackPrefetchHandler extends CoreCourseActivityDownload<AddonModFeedbackWSFeedback> {
    override readonly updatesNames = /^configuration$|^.*files$|^attemptsfinished|^attemptsunfinished$/;

    private readonly feedbacks = inject(AddonModFeedbackProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly sites = inject(CoreSitesProvider);

    constructor() {
        super(inject(AddonModFeedbackProvider).records);
    }

    /** Only one that is open. */
    async isDownloadable(
        module: CoreCourseModuleData,
        courseId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<boolean> {
        const readingStrategy = CoreSitesReadingStrategy.PreferCache;
        const { id, timeopen, timeclose } = await this.feedbacks.getFeedback(courseId, module.id, { siteId, readingStrategy });
        const now = CoreSiteClock.instance.getLastSecond(siteId, timeopen, timeclose);
        if (timeopen > now || (timeclose && timeclose < now)) {
            return false;
        }

        return (await this.feedbacks.getFeedbackAccessInformation(id, { cmId: module.id, siteId })).isopen;
    }

    override async getFiles(
        module: CoreCourseModuleData,
        courseId: number,
        _single?: boolean,
        siteId?: string,
    ): Promise<CoreWSExternalFile[]> {
        const feedback = await this.feedbacks.getFeedback(courseId, module.id, { siteId });
        const items = await this.feedbacks.getItems(feedback.id, { siteId }).catch(() => []);

        return [
            ...(feedback.pageaftersubmitfiles ?? []),
            ...this.getIntroFilesFromInstance(module, feedback),
            ...getFilesOf(items),
        ];
    }

    protected async downloadAnswers(
        { id, coursemodule, pageaftersubmitfiles = [] }: AddonModFeedbackWSFeedback,
        options: CoreCourseDownloadOptions,
    ): Promise<CoreWSExternalFile[]> {
        const items = this.feedbacks.getItems(id, options);
        items.catch(() => undefined);
        const access = await this.feedbacks.getFeedbackAccessInformation(id, options);
        const isAsked = access.cancomplete && access.cansubmit && !access.isempty;

        await Promise.all([
            this.downloadAnswersOfAll(id, coursemodule, access, options),
            // The site need not be told that somebody begins: what they answered last time is there without that.
            isAsked && this.feedbacks.getCurrentValues(id, options),
            isAsked && this.feedbacks.getResumePage(id, options),
            isAsked && AddonModFeedbackSync.instance.noteSeen(id, options.siteId),
        ]);

        return [...pageaftersubmitfiles, ...getFilesOf(await items)];
    }

    protected override async readOverview(
        { id, coursemodule }: AddonModFeedbackWSFeedback,
        options: CoreCourseDownloadOptions,
    ): Promise<void> {
        const access = await this.feedbacks.getFeedbackAccessInformation(id, options);
        await this.downloadAnswersOfAll(id, coursemodule, access, options);
    }

    /** Who has answered may see what all answers come to, but not who gave them. */
    private async downloadAnswersOfAll(
        id: number,
        moduleId: number,
        { canedititems, canviewanalysis, canviewreports, isanonymous }: AddonModFeedbackWSAccessInfo,
        options: CoreCourseDownloadOptions,
    ): Promise<void> {
        const seesReports = canedititems || canviewreports;
        if (!seesReports && !canviewanalysis) {
            return;
        }
        const { groups } = await this.groups.getActivityGroupInfo(moduleId, false, undefined, options.siteId, true);
        const groupIds = new Set([0, ...groups.map((group) => group.id)]);

        await Promise.all(
            [...groupIds].flatMap((groupId) => {
                const ofGroup = { ...options, groupId };

                return [
                    this.feedbacks.getAnalysis(id, ofGroup),
                    seesReports && this.feedbacks.getAllResponsesAnalysis(id, ofGroup),
                    seesReports && !isanonymous && this.feedbacks.getAllNonRespondents(id, ofGroup),
                ];
            }),
        );
    }
}

function getFilesOf(items: AddonModFeedbackWSItem[]): CoreWSExternalFile[] {
    return items.flatMap(({ itemfiles = [] }) => itemfiles.map((file) => ({ ...file, fileurl: file.fileurl ?? file.url })));
}
