import type { CoreWSExternalFile } from '@providers/ws/records';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';

import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '../classes/activity-records';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreCourseActivityPrefetchHandlerBase } from './activity-prefetch-handler-base';

/** Hand these on to every read of a download: whose it is, of which module, and that only the site itself will do. */
export type CoreCourseDownloadOptions = Required<CoreActivityWSOptions> & {
    courseId: number;
    /** Whether the user downloads this activity by itself, and can be asked. */
    single?: boolean;
    /** Whether the app only brings a copy up to date. */
    isUpdate?: boolean;
};

/**
 * Base of the downloads of activities that have a record: it gets that and the files of the description. An activity adds what its
 * screen reads besides. Name, type and synchronisation come from where the activity is registered.
 */
export abstract class CoreCourseActivityDownload<
    Activity extends CoreCourseActivityRecord,
> extends CoreCourseActivityPrefetchHandlerBase {
    /** Kinds of changes on the site after which a downloaded copy is outdated. */
    abstract override readonly updatesNames: RegExp;

    protected constructor(protected readonly records: CoreCourseActivityRecords<Activity>) {
        super();
        this.component = records.component;
    }

    /**
     * Reads what the screen will ask for, so that it is stored, and gives the files that it shows.
     *
     * @param description Completes when the files of the description are there, and fails if one does not come.
     */
    protected abstract downloadAnswers(
        activity: Activity,
        options: CoreCourseDownloadOptions,
        module: CoreCourseModuleData,
        description: Promise<void>,
    ): Promise<CoreWSExternalFile[] | void>;

    override prefetch(
        module: CoreCourseModuleData,
        courseId?: number,
        single?: boolean,
        _dirPath?: string,
        siteId?: string,
    ): Promise<unknown> {
        return this.prefetchPackage(module, courseId, single, (...args) => this.downloadActivity(...args), siteId);
    }

    async prefetchOverview(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<void> {
        const readingStrategy = CoreSitesReadingStrategy.PreferNetwork;
        const options = { cmId: module.id, courseId, single: false, isUpdate: true, siteId, readingStrategy };
        const activity = await this.records.get(courseId, module.id, options);
        await Promise.all([
            this.queueFiles(module, this.getIntroFilesFromInstance(module, activity), siteId),
            this.readOverview(activity, options),
        ]);
    }

    /** Reads what the first screen shows of an activity that cannot be downloaded now. */
    protected async readOverview(_activity: Activity, _options: CoreCourseDownloadOptions): Promise<unknown> {
        return undefined;
    }

    override async getIntroFiles(
        module: CoreCourseModuleData,
        courseId: number,
        _ignoreCache?: boolean,
        siteId?: string,
    ): Promise<CoreWSExternalFile[]> {
        const activity = await this.records.get(courseId, module.id, { siteId }).catch(() => undefined);

        return this.getIntroFilesFromInstance(module, activity);
    }

    /** What of it cannot be found out is left out. */
    override async getFiles(
        module: CoreCourseModuleData,
        courseId: number,
        single?: boolean,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreWSExternalFile[]> {
        const [introFiles, files] = await Promise.all([
            super.getFiles(module, courseId, single, siteId),
            this.records
                .get(courseId, module.id, { siteId })
                .then((activity) => this.listFiles(activity, { cmId: module.id, siteId }))
                .catch(() => []),
        ]);

        return [...introFiles, ...files];
    }

    override async getDownloadSize(
        module: CoreCourseModuleData,
        courseId: number,
        single?: boolean,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreFileSizeSum> {
        const { size, total } = await super.getDownloadSize(module, courseId, single, siteId);
        const hasMore = await this.records
            .get(courseId, module.id, { siteId })
            .then((activity) => this.hasMoreFiles(activity, { cmId: module.id, siteId }))
            .catch(() => true);

        return { size, total: total && !hasMore };
    }

    /**
     * The files that people have put into the activity, for those who want to know how large a download is. They wait for it before
     * they can go on, and a course has many activities: no more than the beginning of a long list is read.
     */
    protected async listFiles(_activity: Activity, _options: CoreActivityWSOptions): Promise<CoreWSExternalFile[]> {
        return [];
    }

    /** Whether there may be files that `listFiles` left out. */
    protected async hasMoreFiles(_activity: Activity, _options: CoreActivityWSOptions): Promise<boolean> {
        return false;
    }

    invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidateContent(moduleId, courseId, siteId);
    }

    /** Makes old what tells whether a downloaded copy is. */
    invalidateModule(_module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    /** What is kept with the download, for comparing later. */
    protected getExtra(_activity: Activity): string | undefined {
        return undefined;
    }

    protected async downloadActivity(
        module: CoreCourseModuleData,
        courseId: number,
        single: boolean,
        siteId: string,
        isUpdate = false,
    ): Promise<string | void> {
        const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;
        const options = { cmId: module.id, courseId, single, isUpdate, siteId, readingStrategy };
        const activity = await this.records.get(courseId, module.id, options);

        const description = this.queueFiles(module, this.getIntroFilesFromInstance(module, activity), siteId);
        // A picture that does not come keeps nothing else away.
        void this.utils.ignoreErrors(description);
        const files = await this.downloadAnswers(activity, options, module, description);
        await this.utils.allPromises([description, files && this.queueFiles(module, files, siteId)]);

        return this.getExtra(activity);
    }

    private queueFiles({ id }: CoreCourseModuleData, files: CoreWSExternalFile[], siteId: string): Promise<void> {
        return this.fileLists.downloadOrPrefetchFiles({
            siteId,
            files,
            prefetch: true,
            component: this.component,
            componentId: id,
        });
    }
}
