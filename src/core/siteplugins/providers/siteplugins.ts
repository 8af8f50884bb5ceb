import { inject, Service } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreAppProvider } from '@providers/app';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreLangProvider } from '@providers/lang';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSite, CoreSiteRequestPreSets, CoreSiteWSPreSets } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type {
    CoreSitePluginsContent,
    CoreSitePluginsFlag,
    CoreSitePluginsHandlerRecord,
    CoreSitePluginsHandlerSchema,
    CoreSitePluginsPlugin,
    CoreSitePluginsRestrict,
} from './records';

type Arguments = Record<string, unknown>;

const CONTENT_METHOD = 'tool_mobile_get_content';

/** What the site sends. Its other data comes as a list. */
type ContentAnswer = Omit<CoreSitePluginsContent, 'otherdata'> & { otherdata?: { name: string; value?: string }[] };

/** What belongs to the module, or else the course, that a handler's functions are called for. */
export interface CoreSitePluginsDownload {
    component: string;
    args: Arguments;
    handlerSchema: CoreSitePluginsHandlerSchema;
    courseId: number;
    module?: CoreCourseModuleData;
    /** Whether the files go through the queue. */
    prefetch?: boolean;
    dirPath?: string;
    siteId?: string;
}

export type CoreSitePluginsWSPreSets = CoreSiteWSPreSets & Pick<CoreSiteRequestPreSets, 'isChange'>;

/** Talks with the plug-ins of a site, and knows what those of the current one have added to the app. */
@Service()
export class CoreSitePluginsProvider {
    /** Files of style sheets are stored under it. */
    static readonly COMPONENT = 'CoreSitePlugins';

    readonly ROOT_CACHE_KEY = 'CoreSitePlugins:';

    private readonly app = inject(CoreAppProvider);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly fileLists = inject(CoreFilepoolLists);
    private readonly lang = inject(CoreLangProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitePluginsProvider');
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    private readonly sitePlugins = new Map<string, CoreSitePluginsHandlerRecord>();

    // ---- Asking the site.

    isGetContentAvailable(site: CoreSite): boolean {
        return site.wsAvailable(CONTENT_METHOD);
    }

    /** Calls a method of a plug-in. */
    async getContent(
        component: string,
        method: string,
        args?: Arguments,
        preSets: CoreSiteWSPreSets = {},
        siteId?: string,
    ): Promise<CoreSitePluginsContent> {
        this.logger.debug(`Get content for component '${component}' and method '${method}'`);
        const site = await this.sites.getSite(siteId);
        const allArgs = await this.addDefaultArgs(args, site);
        const data = { component, method, args: this.utils.objectToArrayOfObjects(allArgs, 'name', 'value', true) };

        const answer = await site.read<ContentAnswer>(CONTENT_METHOD, data, {
            component,
            updateFrequency: CoreSite.FREQUENCY_OFTEN,
            // The arguments tell of the window, the language and the version too. What was seen serves whatever those are.
            getEmergencyCacheUsingCacheKey: true,
            ...preSets,
            cacheKey: this.getContentCacheKey(component, method, this.omitOwnUser(args, site)),
            shape: { 'templates?': [{ html: '' }], 'otherdata?': [{ name: '' }] },
        });

        return { ...answer, otherdata: this.readOtherData(answer.otherdata) };
    }

    /** The next `getContent` with the same arguments asks the site. */
    async invalidateContent(component: string, method: string, args?: Arguments, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getContentCacheKey(component, method, this.omitOwnUser(args, site)));
    }

    getContentCacheKey(component: string, method: string, args: Arguments = {}): string {
        return `${this.ROOT_CACHE_KEY}content:${component}:${method}:${this.utils.sortAndStringify(args)}`;
    }

    /** Calls any web service. Plug-ins have their own change something so, too. */
    async callWS<T = unknown>(method: string, data: object, preSets: CoreSitePluginsWSPreSets = {}, siteId?: string): Promise<T> {
        const site = await this.sites.getSite(siteId);
        // The caller may use one record for calls with other arguments.
        const complete = { ...preSets, cacheKey: preSets.cacheKey || this.getCallWSCacheKey(method, data) };

        return preSets.isChange ? site.write(method, data, complete) : site.read(method, data, complete);
    }

    async invalidateCallWS(method: string, data: object, preSets: CoreSiteWSPreSets = {}): Promise<void> {
        const site = await this.sites.getSite();
        await site.invalidateWsCacheForKey(preSets.cacheKey || this.getCallWSCacheKey(method, data));
    }

    getCallWSCacheKey(method: string, data: object = {}): string {
        return `${this.ROOT_CACHE_KEY}ws:${method}:${this.utils.sortAndStringify(data)}`;
    }

    // ---- What scripts and templates get.

    createDataForJS(initResult?: CoreSitePluginsContent, contentResult?: CoreSitePluginsContent): Record<string, unknown> {
        const data: Record<string, unknown> = {};
        if (initResult) {
            Object.assign(data, initResult.jsResult, {
                INIT_TEMPLATES: this.getTemplatesById(initResult),
                INIT_OTHERDATA: initResult.otherdata,
            });
        }
        if (contentResult) {
            Object.assign(data, {
                CONTENT_TEMPLATES: this.getTemplatesById(contentResult),
                CONTENT_OTHERDATA: contentResult.otherdata,
            });
        }

        return data;
    }

    /** @param useOtherData The names of the entries to add; all of them for anything else than a list; none if absent. */
    loadOtherDataInArgs(args?: Arguments, otherData: Arguments = {}, useOtherData?: unknown): Arguments {
        const result = { ...this.utils.clone(args) };
        if (useOtherData === undefined) {
            return result;
        }
        for (const name of Array.isArray(useOtherData) ? useOtherData.map(String) : Object.keys(otherData)) {
            const value = Object.hasOwn(otherData, name) ? otherData[name] : undefined;
            result[name] = value && typeof value === 'object' ? JSON.stringify(value) : value;
        }

        return result;
    }

    // ---- Where handlers take part.

    /** @param restrictEnrolled Whether only courses count that the user is enrolled in; so it is if absent. */
    async isHandlerEnabledForCourse(
        courseId: number | undefined,
        restrictEnrolled?: CoreSitePluginsFlag | null,
        restrict?: CoreSitePluginsRestrict,
    ): Promise<boolean> {
        if (restrict?.courses && !restrict.courses.includes(courseId as number)) {
            return false;
        }

        return restrictEnrolled === undefined || restrictEnrolled
            ? this.utils.promiseWorks(this.courses.getUserCourse(courseId as number, true))
            : true;
    }

    isHandlerEnabledForUser(userId: number, restrictCurrent?: CoreSitePluginsFlag, restrict?: CoreSitePluginsRestrict): boolean {
        return (
            (!restrictCurrent || userId === this.sites.getCurrentSiteUserId()) &&
            (!restrict?.users || restrict.users.includes(userId))
        );
    }

    // ---- Downloads.

    /** Calls every function that a handler needs offline. They ask the site itself: an older answer would count as downloaded. */
    async prefetchFunctions(download: CoreSitePluginsDownload): Promise<void> {
        const site = await this.sites.getSite(download.siteId);
        await Promise.all(
            Object.entries(download.handlerSchema.offlinefunctions ?? {}).map(([name, params]) =>
                site.wsAvailable(name)
                    ? this.prefetchWS(name, params, download, site)
                    : this.prefetchContent(name, download, site.getId()),
            ),
        );
    }

    /** What to send for a parameter that is not among the arguments; nothing for what is not known. */
    getDownloadParam(
        _component: string,
        paramName: string,
        courseId: number,
        module?: CoreCourseModuleData,
    ): number | number[] | undefined {
        if (paramName === 'courseids') {
            return [courseId];
        }

        return module && paramName === `${module.modname}id` ? module.instance : undefined;
    }

    // ---- Handlers that take part.

    /** The same at every login. A site can switch the handler off by it. */
    getHandlerUniqueName({ component, addon }: CoreSitePluginsPlugin, handlerName: string): string {
        // Names of components and add-ons hold no points, so no two handlers share a name.
        return `sitePlugin_${component}.${addon}.${handlerName}`;
    }

    /** What stands before the identifiers of an add-on's texts. */
    getPrefixForStrings(addon: string): string {
        return `plugin.${addon}.`;
    }

    getPrefixedString(addon: string, identifier: string): string {
        return this.getPrefixForStrings(addon) + identifier;
    }

    setSitePluginHandler(uniqueName: string, record: CoreSitePluginsHandlerRecord): void {
        this.sitePlugins.set(uniqueName, record);
    }

    getSitePluginHandler(uniqueName: string | undefined): CoreSitePluginsHandlerRecord | undefined {
        return uniqueName === undefined ? undefined : this.sitePlugins.get(uniqueName);
    }

    /** Who names the account's own user asks for the same as who names nobody: downloads do the one, screens the other. */
    private omitOwnUser(args: Arguments = {}, site: CoreSite): Arguments {
        const { userid, ...others } = args;

        return !userid || userid === site.getUserId() ? others : args;
    }

    private async addDefaultArgs(args: Arguments | undefined, site: CoreSite): Promise<Arguments> {
        return {
            ...this.utils.clone(args),
            userid: args?.['userid'] || site.getUserId(),
            appid: CoreConfigConstants.app_id,
            appversioncode: CoreConfigConstants.versioncode,
            appversionname: CoreConfigConstants.versionname,
            applang: await this.lang.getCurrentLanguage(),
            appcustomurlscheme: CoreConfigConstants.customurlscheme,
            appisdesktop: this.app.isDesktop(),
            appismobile: this.app.isMobile(),
            appiswide: this.app.isWide(),
            appplatform: this.getPlatform(),
        };
    }

    private getPlatform(): string {
        if (this.app.isMobile()) {
            return this.app.isIOS() ? 'ios' : 'android';
        }
        if (this.app.isDesktop()) {
            return this.app.isMac() ? 'mac' : this.app.isLinux() ? 'linux' : 'windows';
        }

        return 'browser';
    }

    /** Records and lists travel as JSON. What only looks like it stays a text. */
    private readOtherData(list: ContentAnswer['otherdata'] = []): Arguments {
        return Object.fromEntries(
            list.map(({ name, value = null }) => [
                name,
                value && /^[{[]/.test(value) ? this.textUtils.parseJSON(value, value) : value,
            ]),
        );
    }

    private getTemplatesById({ templates }: CoreSitePluginsContent): Record<string, string> {
        return this.utils.objectToKeyValueMap(templates, 'id', 'html');
    }

    private async prefetchWS(name: string, names: unknown, download: CoreSitePluginsDownload, site: CoreSite): Promise<void> {
        const { component, args, courseId, module } = download;
        const wanted = Array.isArray(names) && names.length ? names.map(String) : Object.keys(args);
        const params = wanted
            .map((param) => [
                param,
                Object.hasOwn(args, param) ? args[param] : this.getDownloadParam(component, param, courseId, module),
            ])
            .filter(([, value]) => value !== undefined);

        await this.callWS(
            name,
            Object.fromEntries(params),
            {
                ...this.sites.getReadingStrategyPreSets(CoreSitesReadingStrategy.OnlyNetwork),
                cacheKey: this.getCallWSCacheKey(name, args),
                component,
            },
            site.getId(),
        );
    }

    private async prefetchContent(method: string, download: CoreSitePluginsDownload, siteId: string): Promise<void> {
        const { component, args, module, prefetch = false, dirPath } = download;
        const preSets = {
            ...this.sites.getReadingStrategyPreSets(CoreSitesReadingStrategy.OnlyNetwork),
            component,
            ...(module && { componentId: module.id }),
        };
        const { files } = await this.getContent(component, method, args, preSets, siteId);
        if (files?.length) {
            await this.fileLists.downloadOrPrefetchFiles({
                siteId,
                files,
                prefetch,
                component,
                componentId: module?.id,
                dirPath,
            });
        }
    }
}
