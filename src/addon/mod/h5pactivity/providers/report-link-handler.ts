import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { courseIdOf, modulePagePattern } from '@core/contentlinks/classes/module-pattern';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import type { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { AddonModH5PActivityProvider } from './h5pactivity';

/** Opens the links to what somebody has reached in interactive content. */
@Service()
export class AddonModH5PActivityReportLinkHandler extends CoreContentLinksHandlerBase {
    override readonly name = 'AddonModH5PActivityReportLinkHandler';
    override readonly featureName = 'CoreCourseModuleDelegate_AddonModH5PActivity';
    override readonly pattern = modulePagePattern('h5pactivity', 'report', 'a');

    private readonly activities = inject(AddonModH5PActivityProvider);
    private readonly courses = inject(CoreCourseProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly dom = inject(CoreDomUtilsProvider);

    override isEnabled(siteId: string): Promise<boolean> {
        return this.activities.isPluginEnabled(siteId);
    }

    override getActions(
        _siteIds: string[],
        _url: string,
        params: Record<string, string>,
        knownCourseId?: number,
    ): CoreContentLinksAction[] {
        const { a, attemptid, userid } = params;
        const h5pActivityId = Number(a);

        return [
            {
                action: async (siteId, navCtrl) => {
                    try {
                        const courseId = courseIdOf(params, knownCourseId) || (await this.getCourseId(h5pActivityId, siteId));
                        const [page, more] = attemptid
                            ? (['AddonModH5PActivityAttemptResultsPage', { attemptId: Number(attemptid) }] as const)
                            : (['AddonModH5PActivityUserAttemptsPage', { userId: Number(userid) || undefined }] as const);
                        await this.links.goInSite(navCtrl, page, { courseId, h5pActivityId, ...more }, siteId);
                    } catch (error) {
                        void this.dom.showErrorModalDefault(error, 'Error processing link.');
                    }
                },
            },
        ];
    }

    private async getCourseId(id: number, siteId?: string): Promise<number> {
        const loading = await this.dom.showModalLoading();
        try {
            return (await this.courses.getModuleBasicInfoByInstance(id, 'h5pactivity', siteId)).course;
        } finally {
            loading.dismiss();
        }
    }
}
