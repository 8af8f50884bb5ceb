import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreSite, CoreSiteWSPreSets } from '@providers/site';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import { CoreWSError } from '@providers/ws/error';
import { CoreWSExternalWarning } from '@providers/ws/records';

import { stealthModulesSectionId } from '../../constants';
import { CoreCourse } from '../course';
import {
    CoreCourseModuleBasicInfo,
    CoreCourseModuleContent,
    CoreCourseModuleData,
    CoreCourseSection,
    SECTIONS_SHAPE,
} from '../records';

const ROOT_CACHE_KEY = 'bvCourse:';

/** How a module is to be read. */
export interface ModuleReadingOptions {
    /** Whether a stored answer of any age will do. */
    preferCache?: boolean;
    ignoreCache?: boolean;
    /** The type: one answer then holds all modules of the type in the course. */
    modName?: string;
}

/** Reads single modules, for `CoreCourseProvider`. */
@Service()
export class CoreCourseModuleReader {
    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    /** The contents of modules that are being read, by account, course and type. */
    private readonly readings = new Map<string, Promise<Map<number, CoreCourseModuleContent[]>>>();

    canRequestStealthModules(site: CoreSite): boolean {
        return site.isVersionGreaterEqualThan('3.6');
    }

    async getModule(
        moduleId: number,
        courseId: number | undefined,
        sectionId: number | undefined,
        options: ModuleReadingOptions,
        siteId: string,
    ): Promise<CoreCourseModuleData> {
        const site = await this.sites.getSite(siteId);
        let course = Number(courseId) || 0;
        const read = (patient: boolean) =>
            this.readSections(site, moduleId, course, options, this.canRequestStealthModules(site), patient);
        const find = (sections: CoreCourseSection[]) =>
            sections
                .filter(({ id }) => typeof sectionId !== 'number' || id === sectionId || id === stealthModulesSectionId)
                .flatMap((section) => section.modules ?? [])
                .find(({ id }) => id === Number(moduleId));
        let module: CoreCourseModuleData | undefined;
        try {
            course ||= (await this.getBasicInfo(moduleId, siteId)).course;
            module = find(await read(!!options.ignoreCache));
        } catch (error) {
            if (!course) {
                throw error;
            }
            const preSets = getCachePreSets(options.ignoreCache, options.preferCache);
            // The whole course may be stored where the module alone is not. One that is new in the course is worth waiting for.
            module = find(await CoreCourse.instance.getSections(course, false, false, preSets, siteId)) ?? find(await read(true));
        }
        if (!module) {
            throw new CoreError();
        }

        return Object.assign(module, { course });
    }

    /** The contents of a module in a list of many. A course may have hundreds of a type: what is read for one serves them all. */
    async getContentsInList(
        { id, modname, contents }: CoreCourseModuleData,
        courseId: number,
        siteId: string,
    ): Promise<CoreCourseModuleContent[]> {
        if (contents?.length) {
            return contents;
        }
        const key = `${siteId}/${courseId}/${modname}`;
        let reading = this.readings.get(key);
        if (!reading) {
            reading = this.readContentsOfType(modname, courseId, siteId).finally(() => this.readings.delete(key));
            this.readings.set(key, reading);
        }

        return (await reading).get(id) ?? [];
    }

    async getBasicInfo(moduleId: number, siteId?: string): Promise<CoreCourseModuleBasicInfo> {
        return this.readBasicInfo('core_course_get_course_module', { cmid: moduleId }, this.getModuleCacheKey(moduleId), siteId);
    }

    async getBasicInfoByInstance(instanceId: number, modName: string, siteId?: string): Promise<CoreCourseModuleBasicInfo> {
        return this.readBasicInfo(
            'core_course_get_course_module_by_instance',
            { instance: instanceId, module: modName },
            `${ROOT_CACHE_KEY}modulebyinstance:${modName}:${instanceId}`,
            siteId,
        );
    }

    async invalidate(moduleId: number, siteId?: string, modName?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        await Promise.all([
            site.invalidateWsCacheForKey(this.getModuleCacheKey(moduleId)),
            modName ? site.invalidateWsCacheForKey(this.getTypeCacheKey(modName)) : undefined,
        ]);
    }

    private async readContentsOfType(
        modName: string,
        courseId: number,
        siteId: string,
    ): Promise<Map<number, CoreCourseModuleContent[]>> {
        const site = await this.sites.getSite(siteId);
        const sections = await this.readSections(site, 0, courseId, { modName }, this.canRequestStealthModules(site));

        return new Map(sections.flatMap(({ modules = [] }) => modules.map(({ id, contents = [] }) => [id, contents] as const)));
    }

    /** Asks for as little as serves, and offline for less and less, until something is found that was asked for before. */
    private async readSections(
        site: CoreSite,
        moduleId: number,
        courseId: number,
        options: ModuleReadingOptions,
        includeStealth: boolean,
        patient = true,
    ): Promise<CoreCourseSection[]> {
        const { modName } = options;
        const requestOptions = [
            ...(includeStealth ? [{ name: 'includestealthmodules', value: 1 }] : []),
            modName ? { name: 'modname', value: modName } : { name: 'cmid', value: moduleId },
        ];
        const preSets: CoreSiteWSPreSets = {
            ...getCachePreSets(options.ignoreCache, options.preferCache),
            cacheKey: modName ? this.getTypeCacheKey(modName) : this.getModuleCacheKey(moduleId),
            updateFrequency: CoreSite.FREQUENCY_RARELY,
            patient,
        };

        try {
            return await site.read(
                'core_course_get_contents',
                { courseid: courseId, options: requestOptions },
                { ...preSets, shape: SECTIONS_SHAPE },
            );
        } catch (error) {
            if (options.ignoreCache || this.app.isOnline()) {
                throw error;
            }
            if (includeStealth) {
                return this.readSections(site, moduleId, courseId, { modName, preferCache: true }, false);
            }
            if (modName) {
                const canRequest = this.canRequestStealthModules(site);

                return this.readSections(site, moduleId, courseId, { preferCache: true }, canRequest);
            }

            throw error;
        }
    }

    private async readBasicInfo(
        method: string,
        params: object,
        cacheKey: string,
        siteId?: string,
    ): Promise<CoreCourseModuleBasicInfo> {
        const site = await this.sites.getSite(siteId);
        const { cm, warnings } = await site.read<{ cm?: CoreCourseModuleBasicInfo; warnings?: CoreWSExternalWarning[] }>(
            method,
            params,
            { cacheKey, updateFrequency: CoreSite.FREQUENCY_RARELY, shape: { 'cm?': { id: 0, course: 0, modname: '' } } },
        );
        if (warnings?.length) {
            throw new CoreWSError(warnings[0]);
        }
        if (!cm) {
            throw new CoreError();
        }

        return cm;
    }

    private getModuleCacheKey(moduleId: number): string {
        return `${ROOT_CACHE_KEY}module:${moduleId}`;
    }

    private getTypeCacheKey(modName: string): string {
        return `${ROOT_CACHE_KEY}modulesbytype:${modName}`;
    }
}
