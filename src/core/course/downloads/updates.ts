import { inject } from '@angular/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreError } from '@classes/error';
import { CoreSiteSchema } from '@classes/schemas';
import type { CoreSite, CoreSiteWSPreSets } from '@providers/site';
import { CoreConstants } from '@singletons/constants';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreSitesProvider } from '@providers/sites';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSExternalWarning } from '@providers/ws/records';

import { CoreCourseProvider } from '../providers/course';
import type { CoreCourseModulePrefetchDelegate } from './module-prefetch-delegate';
import { CoreCourseModuleData, CoreCourseModuleUpdates, CoreCourseUpdates } from '../providers/records';

const CHECK_FUNCTION = 'core_course_check_updates';
const CHECK_UPDATES_TABLE = 'check_updates_times';
/** How many modules one request asks about. */
const MODULES_PER_REQUEST = 10;

const schema: CoreSiteSchema = {
    name: 'CoreCourseModulePrefetchDelegate',
    version: 1,
    tables: [
        {
            name: CHECK_UPDATES_TABLE,
            columns: [
                { name: 'courseId', type: 'INTEGER', primaryKey: true },
                { name: 'time', type: 'INTEGER', notNull: true },
            ],
        },
    ],
};

/** A question about one module: whether it changed after a time, in seconds. */
interface ModuleToCheck {
    contextlevel: 'module';
    id: number;
    since: number;
}

interface CheckUpdatesResponse {
    instances?: CoreCourseModuleUpdates[];
    warnings?: CoreWSExternalWarning[];
}

const UPDATES_SHAPE = { 'instances?': [{ id: 0, 'updates?': [{ name: '' }] }], 'warnings?': [] } as const;

/** Asks sites which downloaded modules have changed. */
export class CoreCourseModuleUpdatesCheck {
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly fileHelper = inject(CoreFileHelperProvider);
    private readonly packages = inject(CoreFilepoolPackages);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly running = new Map<string, Promise<CoreCourseUpdates>>();

    constructor(private readonly delegate: CoreCourseModulePrefetchDelegate) {
        void this.sites.registerSiteSchema(schema);
    }

    async isAvailable(siteId: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).wsAvailable(CHECK_FUNCTION);
    }

    /** What changed in a list of modules of one course. */
    getOfModules(modules: CoreCourseModuleData[], courseId: number, siteId: string): Promise<CoreCourseUpdates> {
        const ids = modules.map(({ id }) => id).join();

        return this.share(`${siteId}/${courseId}#${ids}`, () => this.checkModules(modules, courseId, siteId));
    }

    /** @param mustAsk Whether to fail unless the site itself answers, however slow it is. */
    getOfCourse(courseId: number, siteId: string, mustAsk = false): Promise<CoreCourseUpdates> {
        // Each section of a course page asks, and all at once.
        return this.share(`${siteId}/${courseId}/${mustAsk}`, async () => {
            await this.checkAvailable(siteId);
            const sections = await this.courseProvider.getSections(courseId, false, true, { omitExpires: true }, siteId);
            const modules = this.courseProvider.getSectionsModules(sections);

            return mustAsk ? this.checkModules(modules, courseId, siteId, true) : this.getOfModules(modules, courseId, siteId);
        });
    }

    async getOfModule(
        module: CoreCourseModuleData,
        courseId: number,
        ignoreCache: boolean,
        siteId: string,
    ): Promise<Partial<CoreCourseModuleUpdates>> {
        const site = await this.sites.getSite(siteId);
        const { status, downloadTime } = await this.delegate
            .getModuleStatusAndDownloadTime(module, courseId, siteId)
            // It never was downloaded.
            .catch(() => ({ status: CoreConstants.NOT_DOWNLOADED, downloadTime: 0 }));
        if (
            !this.fileHelper.isStateDownloaded(status) ||
            !(await this.delegate.canModuleUseCheckUpdates(module, courseId, siteId))
        ) {
            return {};
        }

        const tocheck: ModuleToCheck[] = [{ contextlevel: 'module', id: module.id, since: downloadTime || 0 }];
        const { instances } = await site.read<CheckUpdatesResponse>(
            CHECK_FUNCTION,
            { courseid: courseId, tocheck },
            {
                cacheKey: `${this.getCacheKey(courseId)}:${module.id}`,
                shape: UPDATES_SHAPE,
                patient: false,
                ...getCachePreSets(ignoreCache),
            },
        );
        if (!instances?.length) {
            throw new CoreError();
        }

        return instances[0];
    }

    async invalidate(courseId: number, siteId: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCacheKey(courseId));
    }

    private async checkModules(
        modules: CoreCourseModuleData[],
        courseId: number,
        siteId: string,
        mustAsk = false,
    ): Promise<CoreCourseUpdates> {
        await this.checkAvailable(siteId);
        const { toCheck, cannotUse } = await this.createToCheckList(modules, courseId, siteId);
        const updates: CoreCourseUpdates = Object.fromEntries(cannotUse.map(({ id }) => [id, false]));
        if (!toCheck.length) {
            return updates;
        }

        const site = await this.sites.getSite(siteId);
        const preSets: CoreSiteWSPreSets = {
            cacheKey: this.getCacheKey(courseId),
            emergencyCache: false,
            uniqueCacheKey: true,
            splitRequest: { param: 'tocheck', maxLength: MODULES_PER_REQUEST },
        };
        const read = async (readPreSets: CoreSiteWSPreSets): Promise<CheckUpdatesResponse> => {
            const response = await site.read<CheckUpdatesResponse>(
                CHECK_FUNCTION,
                { courseid: courseId, tocheck: toCheck },
                { ...readPreSets, shape: UPDATES_SHAPE },
            );
            if (!response.instances) {
                throw new CoreError();
            }

            return response;
        };

        try {
            const response = await read({ ...preSets, ...(mustAsk ? getCachePreSets(true) : { patient: false }) });
            void this.utils.ignoreErrors(this.storeCheckTime(site, courseId));

            return this.addResponse(toCheck, response, updates);
        } catch (error) {
            if (mustAsk) {
                throw error;
            }
            const time = await this.getCheckTime(site, courseId);
            if (time === undefined) {
                return updates;
            }
            const response = await read({ ...preSets, getCacheUsingCacheKey: true, omitExpires: true, forceOffline: true });

            return this.addResponse(toCheck, response, updates, time);
        }
    }

    /** Only what is downloaded is asked about, and what the site's answer can be relied on for. */
    private async createToCheckList(
        modules: CoreCourseModuleData[],
        courseId: number,
        siteId: string,
    ): Promise<{ toCheck: ModuleToCheck[]; cannotUse: CoreCourseModuleData[] }> {
        const toCheck: ModuleToCheck[] = [];
        const cannotUse: CoreCourseModuleData[] = [];
        await Promise.allSettled(
            modules.map(async (module) => {
                const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
                // The site would be asked of each activity whether it can be downloaded.
                if (!handler || !(await this.isStored(handler.component, module.id, siteId))) {
                    return;
                }
                const { status, downloadTime } = await this.delegate.getModuleStatusAndDownloadTime(module, courseId, siteId);
                if (status !== CoreConstants.DOWNLOADED) {
                    return;
                }
                if (await this.delegate.canModuleUseCheckUpdates(module, courseId, siteId)) {
                    toCheck.push({ contextlevel: 'module', id: module.id, since: downloadTime || 0 });
                } else {
                    cannotUse.push(module);
                }
            }),
        );

        return { toCheck: toCheck.sort((one, other) => one.id - other.id), cannotUse };
    }

    private async isStored(component: string, moduleId: number, siteId: string): Promise<boolean> {
        return (await this.packages.getPackageStatus(siteId, component, moduleId)) === CoreConstants.DOWNLOADED;
    }

    /** @param previousTime When a stored answer was given, in seconds. It knows nothing of what was downloaded after that. */
    private addResponse(
        toCheck: ModuleToCheck[],
        { instances, warnings }: CheckUpdatesResponse,
        updates: CoreCourseUpdates,
        previousTime?: number,
    ): CoreCourseUpdates {
        for (const instance of instances ?? []) {
            updates[instance.id] = instance;
        }
        for (const { warningcode, itemid } of warnings ?? []) {
            if (warningcode === 'missingcallback' && itemid !== undefined) {
                updates[itemid] = false;
            }
        }
        if (previousTime !== undefined) {
            for (const { id } of toCheck.filter(({ since }) => since > previousTime)) {
                delete updates[id];
            }
        }

        return updates;
    }

    private async storeCheckTime(site: CoreSite, courseId: number): Promise<void> {
        await site
            .getDb()
            .insertRecord(CHECK_UPDATES_TABLE, { courseId, time: CoreSiteClock.instance.getPastSecond(site.getId()) });
    }

    private async getCheckTime(site: CoreSite, courseId: number): Promise<number | undefined> {
        const entry = await this.utils.ignoreErrors(site.getDb().getRecord<{ time: number }>(CHECK_UPDATES_TABLE, { courseId }));

        return entry?.time;
    }

    private async checkAvailable(siteId: string): Promise<void> {
        if (!(await this.isAvailable(siteId))) {
            throw new CoreError();
        }
    }

    private share(key: string, check: () => Promise<CoreCourseUpdates>): Promise<CoreCourseUpdates> {
        let running = this.running.get(key);
        if (!running) {
            running = check().finally(() => this.running.delete(key));
            this.running.set(key, running);
        }

        return running;
    }

    private getCacheKey(courseId: number): string {
        return `${CoreCourseProvider.ROOT_CACHE_KEY}courseUpdates:${courseId}`;
    }
}
