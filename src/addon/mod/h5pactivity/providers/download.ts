import { inject, Service } from '@angular/core';

import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { unlessRefused } from '@core/course/downloads/lost-requests';
import { decodeDisplayOptions } from '@core/h5p/classes/display-options';
import { CoreH5PProvider } from '@core/h5p/providers/h5p';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWSExternalFile } from '@providers/ws';

import { AddonModH5PActivityData, AddonModH5PActivityProvider } from './h5pactivity';

/** Downloads interactive content, with what the user has reached in it. */
@Service()
export class AddonModH5PActivityPrefetchHandler extends CoreCourseActivityDownload<AddonModH5PActivityData> {
    override readonly updatesNames = /^configuration$|^.*files$|^tracks$|^usertracks$/;

    private readonly activities = inject(AddonModH5PActivityProvider);
    private readonly h5p = inject(CoreH5PProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly users = inject(CoreUserProvider);

    constructor() {
        super(inject(AddonModH5PActivityProvider).records);
    }

    async isDownloadable(_module: CoreCourseModuleData, _courseId: number, siteId?: string): Promise<boolean> {
        return this.h5p.canDownload(await this.sites.getSite(siteId));
    }

    override async getFiles(
        module: CoreCourseModuleData,
        courseId: number,
        _single?: boolean,
        siteId?: string,
    ): Promise<CoreWSExternalFile[]> {
        const activity = await this.records.get(courseId, module.id, { siteId });
        const displayOptions = decodeDisplayOptions(activity.displayoptions);

        return [
            await this.activities.getDeployedFile(activity, { displayOptions, siteId }),
            ...this.getIntroFilesFromInstance(module, activity),
        ];
    }

    protected async downloadAnswers(
        activity: AddonModH5PActivityData,
        options: CoreCourseDownloadOptions,
    ): Promise<CoreWSExternalFile[]> {
        const { siteId, courseId, single } = options;
        const displayOptions = decodeDisplayOptions(activity.displayoptions);
        const reading = this.activities.getDeployedFile(activity, { displayOptions, ignoreCache: true, siteId });
        const [file] = await Promise.all([
            // One that the site has lost nobody can get, and the course should come all the same.
            single ? reading : unlessRefused(reading),
            this.downloadAttempts(activity.id, options),
            this.users.prefetchProfiles([(await this.sites.getSite(siteId)).getUserId()], courseId, siteId),
        ]);

        return file ? [file] : [];
    }

    private async downloadAttempts(id: number, options: CoreCourseDownloadOptions): Promise<void> {
        const { canreviewattempts } = await this.activities.getAccessInformation(id, options);
        if (!canreviewattempts) {
            // Some sites do not let learners see them.
            await unlessRefused(this.activities.getAllAttemptsResults(id, options));
        }
    }
}
