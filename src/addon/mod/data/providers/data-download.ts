/*
 * Reads ahead what a database needs on the device, as steps that the base class defines or calls
 * for. A full download first gathers the entries of every group along with fields and access
 * information, then asks for ratings and comments of the first entries, and hands back the files
 * that the entries name. The overview step makes the same reads without any entries. Only the
 * entries are used further here; the other reads are made for their effect, and their results are
 * dropped.
 */
import { inject, Service } from '@angular/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { inParts } from '@providers/utils/promises';
import type { CoreWSExternalFile } from '@providers/ws';

import { AddonModDataProvider } from './data';
import type { AddonModDataDatabase, AddonModDataEntry } from './records';

/** Of how many entries ratings and comments come along: those that stand first, as each takes a request or two. */
const DETAILED = 500;

/** Downloads databases with all their entries. */
@Service()
export class AddonModDataPrefetchHandler extends CoreCourseActivityDownload<AddonModDataDatabase> {
    /**
     * The last alternative has no end anchor, so any name that begins with "ratings" matches, and
     * the second takes any name that ends in "files". The others must match in full.
     */
    override readonly updatesNames = /^configuration$|^.*files$|^entries$|^gradeitems$|^outcomes$|^comments$|^ratings/;

    private readonly comments = inject(CoreCommentsProvider);
    private readonly courses = inject(CoreCourseProvider);
    private readonly databases = inject(AddonModDataProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly sites = inject(CoreSitesProvider);

    constructor() {
        // Injected a second time because fields such as `databases` are not set until `super`
        // returns.
        super(inject(AddonModDataProvider).records);
    }

    /** A database that is closed for the user has nothing to download. */
    async isDownloadable(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<boolean> {
        const readingStrategy = CoreSitesReadingStrategy.PreferCache;
        const { id, timeavailablefrom, timeavailableto } = await this.records.get(courseId, module.id, {
            readingStrategy,
            siteId,
        });
        const { timeavailable } = await this.databases.getDatabaseAccessInformation(id, { cmId: module.id, siteId });
        const now = CoreSiteClock.instance.getLastSecond(siteId, timeavailablefrom, timeavailableto);

        // What the site says comes first; the dates count only if it does not report the database
        // as available. A date of 0 sets no limit, and both limits are inclusive: with 0 and 1000,
        // second 1000 still passes and 1001 does not.
        return timeavailable || !((timeavailablefrom && now < timeavailablefrom) || (timeavailableto && now > timeavailableto));
    }

    protected async downloadAnswers(
        database: AddonModDataDatabase,
        options: CoreCourseDownloadOptions,
    ): Promise<CoreWSExternalFile[]> {
        const { id, coursemodule } = database;
        const { siteId } = options;
        const { groups } = await this.groups.getActivityGroupInfo(coursemodule, true, undefined, siteId, true);
        // Without groups, a single 0 keeps the reads per group running once instead of not at all.
        const groupIds = groups.length ? groups.map((group) => group.id) : [0];
        // Only the first result is taken, so `readEntries` has to stay first in the list. One
        // failing read fails the whole download.
        const [entries] = await Promise.all([
            this.readEntries(id, groupIds, options),
            this.databases.getFields(id, options),
            ...groupIds.map((groupId) => this.databases.getDatabaseAccessInformation(id, { groupId, ...options })),
            this.courses.getModuleBasicInfoByInstance(id, 'data', siteId),
        ]);
        // Has to wait for the entries, as it asks by their ids.
        await this.downloadDetails(database, entries, options);

        return this.getFilesOf(entries);
    }

    protected override async listFiles(
        { id }: AddonModDataDatabase,
        options: CoreActivityWSOptions,
    ): Promise<CoreWSExternalFile[]> {
        return this.getFilesOf((await this.databases.getEntries(id, options)).entries);
    }

    /**
     * Makes the same request as `listFiles`, so the answer is about that very list: 25 entries of
     * a total of 60 give true.
     */
    protected override async hasMoreFiles({ id }: AddonModDataDatabase, options: CoreActivityWSOptions): Promise<boolean> {
        const { entries, totalcount } = await this.databases.getEntries(id, options);

        return entries.length < totalcount;
    }

    private getFilesOf(entries: AddonModDataEntry[]): CoreWSExternalFile[] {
        return entries.flatMap(({ contents }) =>
            Object.values(contents).flatMap(({ content, files = [] }) => this.fileTexts.getFilesOfText(content ?? '', files)),
        );
    }

    /** Some are for several groups. */
    private async readEntries(id: number, groupIds: number[], options: CoreActivityWSOptions): Promise<AddonModDataEntry[]> {
        // The group comes after the spread, so it wins over one in the options.
        const lists = await Promise.all(groupIds.map((groupId) => this.databases.fetchAllEntries(id, { ...options, groupId })));

        // A repeated id keeps its first place but takes the last object read: lists with 5, 7 and
        // 7, 9 give 5, 7, 9. The order matters, since `downloadDetails` cuts the list by position.
        return [...new Map(lists.flat().map((entry) => [entry.id, entry])).values()];
    }

    protected override async readOverview(
        { id, coursemodule }: AddonModDataDatabase,
        options: CoreCourseDownloadOptions,
    ): Promise<void> {
        const { groups } = await this.groups.getActivityGroupInfo(coursemodule, true, undefined, options.siteId, true);
        await Promise.all([
            this.databases.getFields(id, options),
            ...(groups.length ? groups.map((group) => group.id) : [0]).map((groupId) =>
                this.databases.getDatabaseAccessInformation(id, { groupId, ...options }),
            ),
        ]);
    }

    /** Contents came with the lists, so only what those lack is read of each entry. */
    private async downloadDetails(
        { id, assessed, comments, coursemodule }: AddonModDataDatabase,
        entries: AddonModDataEntry[],
        options: CoreCourseDownloadOptions,
    ): Promise<void> {
        const site = await this.sites.getSite(options.siteId);
        const hasComments = comments && !this.comments.areCommentsDisabledInSite(site);
        // Of 620 entries, the last 120 go without details; a shorter list is taken whole.
        const detailed = entries.slice(0, DETAILED).map((entry) => entry.id);
        // A part that does not apply leaves a falsy value here, which `Promise.all` accepts as
        // already done.
        await Promise.all([
            assessed && inParts(detailed, (entryId) => this.databases.getEntry(id, entryId, options)),
            hasComments &&
                inParts(detailed, (entryId) =>
                    this.comments.getComments('module', coursemodule, 'mod_data', entryId, 'database_entry', 0, options.siteId),
                ),
        ]);
    }
}
