import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreSite, CoreSiteWSPreSets } from '@providers/site';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import { CoreWSError } from '@providers/ws/error';
import { CoreWSExternalWarning } from '@providers/ws/records';

import { CompletionTracking, stealthModulesSectionId } from '../../constants';
import { CoreCourse, CoreCourseProvider } from '../course';
import {
    CoreCourseModuleBasicInfo,
    CoreCourseModuleContent,
    CoreCourseModuleData,
    CoreCourseSection,
    SECTIONS_SHAPE,
} from '../records';

const ROOT_CACHE_KEY = 'bvCourse:';
/** So begin the keys of all that was told of modules without their course. */
const MODULES_KEY_START = `${ROOT_CACHE_KEY}module`;

interface BasicInfoAnswer {
    cm?: CoreCourseModuleBasicInfo;
    warnings?: CoreWSExternalWarning[];
}

/** How a module is to be read. */
export interface ModuleReadingOptions {
    /** Whether a stored answer of any age will do. */
    preferCache?: boolean;
    ignoreCache?: boolean;
    /** The type: one answer then holds all modules of the type in the course. */
    modName?: string;
    /** Whether the record that a course shows will do, which lacks the contents. */
    mayLackContents?: boolean;
}

/** Reads single modules, for `CoreCourseProvider`. */
@Service()
export class CoreCourseModuleReader {
    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    /** The contents of modules that are being read, by account, course and type. */
    private readonly readings = new Map<string, Promise<Map<number, CoreCourseModuleContent[]>>>();
    /** Modules that the user could open when they were last read by themselves, by account. */
    private readonly opened = new Set<string>();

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
        const course = Number(courseId) || (await this.getBasicInfo(moduleId, siteId)).course;
        const read = async (ignoreCache = options.ignoreCache) => {
            const how = { ...options, ignoreCache, preferCache: options.preferCache && !ignoreCache };
            const sections = await this.readSections(site, moduleId, course, how, this.canRequestStealthModules(site));

            return sections
                .filter(({ id }) => typeof sectionId !== 'number' || id === sectionId || id === stealthModulesSectionId)
                .flatMap((section) => section.modules ?? [])
                .find(({ id }) => id === Number(moduleId));
        };
        // What is stored may be older than the module.
        const module = (await read()) ?? (options.ignoreCache ? undefined : await read(true));
        if (!module) {
            throw new CoreError();
        }
        this.opened[module.uservisible ? 'add' : 'delete'](`${siteId}/${module.id}`);

        if (module.completiondata) {
            // Sites tell that beside it. Whoever views the module needs it to know what is old by that.
            module.completiondata.tracking ??= module.completion ?? CompletionTracking.none;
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
        const read = (ignoreCache: boolean) => {
            const key = `${siteId}/${courseId}/${modname}/${ignoreCache}`;
            let reading = this.readings.get(key);
            if (!reading) {
                reading = this.readContentsOfType(modname, courseId, ignoreCache, siteId).finally(() =>
                    this.readings.delete(key),
                );
                this.readings.set(key, reading);
            }

            return reading;
        };

        // What is stored may be older than the module.
        return (await read(false)).get(id) ?? (await read(true).catch(() => undefined))?.get(id) ?? [];
    }

    /** @param withGrade Whether it must say how the module is graded, which the contents of a course do not. */
    async getBasicInfo(moduleId: number, siteId?: string, withGrade = false): Promise<CoreCourseModuleBasicInfo> {
        return this.readBasicInfo(
            'core_course_get_course_module',
            { cmid: moduleId },
            this.getModuleCacheKey(moduleId),
            siteId,
            withGrade ? undefined : (site) => this.findInfo(site, moduleId),
        );
    }

    async getBasicInfoByInstance(instanceId: number, modName: string, siteId?: string): Promise<CoreCourseModuleBasicInfo> {
        return this.readBasicInfo(
            'core_course_get_course_module_by_instance',
            { instance: instanceId, module: modName },
            `${ROOT_CACHE_KEY}modulebyinstance:${modName}:${instanceId}`,
            siteId,
            async () => {
                const cm = await this.findStoredInfo(instanceId, modName, siteId);

                return cm && { cm };
            },
        );
    }

    /**
     * What is stored of a module, which the site may not tell of any more.
     *
     * @param modName Its type, if the id is the one that it has among those; else that is the id of the module.
     */
    async findStoredInfo(
        moduleOrInstanceId: number,
        modName: string | undefined,
        siteId?: string,
    ): Promise<CoreCourseModuleBasicInfo | undefined> {
        const site = await this.sites.getSite(siteId);

        return (await this.findInfo(site, moduleOrInstanceId, modName))?.cm;
    }

    /** A course may have hundreds of closed modules, each with texts that ask this. So nothing is looked up on the device. */
    wasOpen(moduleId: number, siteId: string): boolean {
        return this.opened.has(`${siteId}/${moduleId}`);
    }

    async invalidate(moduleId: number, siteId?: string, modName?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        await Promise.all([
            site.invalidateWsCacheForKey(this.getModuleCacheKey(moduleId)),
            modName ? site.invalidateWsCacheForKey(this.getTypeCacheKey(modName)) : undefined,
        ]);
    }

    /** Makes old what is known of modules by their type. */
    async invalidateTypes(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(this.getTypeCacheKey(''));
    }

    private async readContentsOfType(
        modName: string,
        courseId: number,
        ignoreCache: boolean,
        siteId: string,
    ): Promise<Map<number, CoreCourseModuleContent[]>> {
        const site = await this.sites.getSite(siteId);
        const sections = await this.readSections(
            site,
            0,
            courseId,
            { modName, ignoreCache },
            this.canRequestStealthModules(site),
        );

        return new Map(sections.flatMap(({ modules = [] }) => modules.map(({ id, contents = [] }) => [id, contents] as const)));
    }

    /** Asks for as little as serves, and offline for less and less, until something is found that was asked for before. */
    private async readSections(
        site: CoreSite,
        moduleId: number,
        courseId: number,
        options: ModuleReadingOptions,
        includeStealth: boolean,
    ): Promise<CoreCourseSection[]> {
        const { modName, mayLackContents } = options;
        const requestOptions = [
            ...(includeStealth ? [{ name: 'includestealthmodules', value: 1 }] : []),
            modName ? { name: 'modname', value: modName } : { name: 'cmid', value: moduleId },
        ];
        const preSets: CoreSiteWSPreSets = {
            ...getCachePreSets(options.ignoreCache, options.preferCache),
            cacheKey: modName ? this.getTypeCacheKey(modName) : this.getModuleCacheKey(moduleId),
            component: CoreCourseProvider.COMPONENT,
            updateFrequency: CoreSite.FREQUENCY_RARELY,
        };

        try {
            return await site.read(
                'core_course_get_contents',
                { courseid: courseId, options: requestOptions },
                {
                    ...preSets,
                    shape: SECTIONS_SHAPE,
                    ...(moduleId && { standIn: () => this.findSectionsOf(site, moduleId, courseId, mayLackContents) }),
                },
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

    /** @param search By which id, and how, to find the module in the courses that were read, when the site cannot be asked. */
    private async readBasicInfo(
        method: string,
        params: object,
        cacheKey: string,
        siteId: string | undefined,
        standIn: ((site: CoreSite) => Promise<BasicInfoAnswer | undefined>) | undefined,
    ): Promise<CoreCourseModuleBasicInfo> {
        const site = await this.sites.getSite(siteId);
        const { cm, warnings } = await site.read<BasicInfoAnswer>(method, params, {
            cacheKey,
            updateFrequency: CoreSite.FREQUENCY_RARELY,
            shape: { 'cm?': { id: 0, course: 0, modname: '' } },
            ...(standIn && { standIn: () => standIn(site) }),
        });
        if (warnings?.length) {
            throw new CoreWSError(warnings[0]);
        }
        if (!cm) {
            throw new CoreError();
        }

        return cm;
    }

    /** The sections of a course, as far as they were read with this module; or those that were read for it, or for its type. */
    private async findSectionsOf(
        site: CoreSite,
        moduleId: number,
        courseId: number,
        mayLackContents = false,
    ): Promise<CoreCourseSection[] | undefined> {
        const key = CoreCourse.instance.getSectionsCacheKey(courseId);
        const isMeant = ({ id }: CoreCourseModuleData) => Number(id) === Number(moduleId);
        // Many activities have none. Where no module has any, they were not asked for.
        const hasContents = ({ contents }: CoreCourseModuleData) => mayLackContents || !!contents?.length;
        const pick = (answer: CoreCourseSection[] | BasicInfoAnswer) =>
            Array.isArray(answer) && [isMeant, hasContents].every((is) => answer.some(({ modules }) => modules.some(is)))
                ? answer
                : undefined;

        return (
            (await site.findStored(key, String(moduleId), (sections: CoreCourseSection[], cacheKey) =>
                cacheKey === key ? pick(sections) : undefined,
            )) ?? site.findStored(MODULES_KEY_START, String(moduleId), pick)
        );
    }

    /** What was told of a module, with its course or by itself. */
    private async findInfo(site: CoreSite, id: number, modName?: string): Promise<BasicInfoAnswer | undefined> {
        const isMeant = (module: Pick<CoreCourseModuleBasicInfo, 'id' | 'instance' | 'modname'>) =>
            modName ? module.modname === modName && Number(module.instance) === Number(id) : Number(module.id) === Number(id);
        const keyStart = CoreCourse.instance.getSectionsCacheKey('');
        const inCourse = await site.findStored(keyStart, String(id), (sections: CoreCourseSection[], cacheKey) => {
            const section = sections.find(({ modules }) => modules.some(isMeant));
            const module = section?.modules.find(isMeant);

            return (
                section && module && { cm: { ...module, course: Number(cacheKey.slice(keyStart.length)), section: section.id } }
            );
        });

        return (
            inCourse ??
            site.findStored(MODULES_KEY_START, String(id), (answer: BasicInfoAnswer) =>
                answer.cm && isMeant(answer.cm) ? answer : undefined,
            )
        );
    }

    private getModuleCacheKey(moduleId: number): string {
        return `${ROOT_CACHE_KEY}module:${moduleId}`;
    }

    private getTypeCacheKey(modName: string): string {
        return `${ROOT_CACHE_KEY}modulesbytype:${modName}`;
    }
}
