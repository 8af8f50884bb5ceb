import { inject, Service } from '@angular/core';

import { CoreCompileProvider } from '@core/compile/providers/compile';
import { CoreEventsProvider } from '@providers/events';
import { CoreLangProvider } from '@providers/lang';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreSitePluginsLoading } from './loading';
import type { CoreSitePluginsContent, CoreSitePluginsHandlerSchema, CoreSitePluginsPlugin } from './records';
import { CoreSitePluginsRegistration } from './registration';
import { CoreSitePluginsProvider } from './siteplugins';
import { CoreSitePluginsStyles } from './styles';

/** With this value a script keeps its handler out of the app. */
const HANDLER_DISABLED = 'core_site_plugins_helper_handler_disabled';

/** Loads the plug-ins of the account that somebody has just logged in to. */
@Service()
export class CoreSitePluginsLoader {
    private readonly compile = inject(CoreCompileProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly lang = inject(CoreLangProvider);
    private readonly loading = inject(CoreSitePluginsLoading);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitePluginsHelperProvider');
    private readonly registration = inject(CoreSitePluginsRegistration);
    private readonly sitePlugins = inject(CoreSitePluginsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly styles = inject(CoreSitePluginsStyles);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    /** The handlers that take part, and stay when the plug-ins of the account are loaded once more. */
    private readonly registered = new Set<string>();
    /** What init methods have given. Their scripts must not run twice, also where no handler came of them. */
    private readonly begun = new Map<string, CoreSitePluginsContent>();

    /** Completes when all have ended; fails if one did. Each one's own promise can be asked for as soon as this returns. */
    loadSitePlugins(plugins: CoreSitePluginsPlugin[]): Promise<void> {
        const siteId = this.sites.getCurrentSiteId();
        let missing = plugins.length;
        const announce = () => {
            if (--missing && this.sites.isCurrentSite(siteId)) {
                this.events.trigger(CoreEventsProvider.SITE_PLUGIN_LOADED, {}, siteId);
            }
        };

        return this.utils.allPromises(
            plugins.map((plugin) => {
                const loaded = this.loadSitePlugin(plugin);
                this.loading.registerSitePluginPromise(plugin.component, loaded);
                loaded.then(announce, announce);

                return loaded;
            }),
        );
    }

    loadSitePlugin(plugin: CoreSitePluginsPlugin): Promise<void> {
        this.logger.debug('Load site plugin:', plugin.component, plugin.addon);
        this.loading.hasSitePluginsLoaded = true;
        this.loadLangStrings(plugin);

        return this.utils.allPromises(
            Object.entries(plugin.parsedHandlers ?? {}).map(([name, schema]) => {
                const registered = this.registerHandler(plugin, name, schema);
                if (schema.brelvocomponent) {
                    this.loading.registerSitePluginPromise(schema.brelvocomponent, registered);
                }

                return registered;
            }),
        );
    }

    loadLangStrings(plugin: CoreSitePluginsPlugin): void {
        plugin.parsedLang = plugin.lang
            ? this.textUtils.parseJSON<typeof plugin.parsedLang>(plugin.lang, null, (error) =>
                  this.logger.error('Error parsing site plugin lang', error),
              )
            : null;
        const prefix = this.sitePlugins.getPrefixForStrings(plugin.addon);
        for (const [lang, strings] of Object.entries(plugin.parsedLang ?? {})) {
            // One that sends anything else must not keep the other plug-ins out.
            const texts = Object.entries(strings ?? {}).filter(([, text]) => typeof text === 'string');
            this.lang.addSitePluginsStrings(lang, Object.fromEntries(texts), prefix);
        }
    }

    /** Gives the handlers that are for some courses only the chance to take part in those that the user has joined. */
    async reloadCourseRestrictHandlers(): Promise<void> {
        const siteId = this.sites.getCurrentSiteId();
        const entries = this.registration.getCourseRestrictHandlers();
        if (!entries.length) {
            return;
        }
        await Promise.all(
            entries.map(async ({ plugin, handlerSchema, handler }) => {
                handler.updatingInit();
                try {
                    handler.setInitResult(await this.executeHandlerInit(plugin, handlerSchema));
                } catch (error) {
                    this.logger.error('Error reloading course restrict handler', error, plugin.component);
                    handler.setInitResult(handler.initResult);
                }
            }),
        );
        this.events.trigger(CoreEventsProvider.SITE_PLUGINS_COURSE_RESTRICT_UPDATED, {}, siteId);
    }

    private async registerHandler(
        plugin: CoreSitePluginsPlugin,
        handlerName: string,
        handlerSchema: CoreSitePluginsHandlerSchema,
    ): Promise<void> {
        const siteId = this.sites.getCurrentSiteId();
        const name = this.sitePlugins.getHandlerUniqueName(plugin, handlerName);
        if (this.registered.has(name)) {
            return;
        }
        const styles = this.styles
            .download(name, handlerSchema, siteId)
            .catch((error) => void this.logger.error('Error getting styles for plugin', handlerName, error));
        try {
            const initResult = this.begun.get(name) ?? (await this.executeHandlerInit(plugin, handlerSchema));
            this.begun.set(name, initResult);
            if (initResult.disabled) {
                this.logger.warn('Handler disabled by init function', plugin.component, handlerName);

                return;
            }
            const sheet = await styles;
            if (sheet?.code) {
                this.styles.load(name, sheet, siteId);
            }
            const record = { plugin, handlerName, handlerSchema, initResult };
            if (await this.registration.register(name, record, (method) => this.executeMethodAndJS(plugin, method))) {
                this.registered.add(name);
            }
        } catch (error) {
            this.logger.error('Error executing init method', handlerSchema.init, error);
            throw error;
        }
    }

    private async executeHandlerInit(
        plugin: CoreSitePluginsPlugin,
        { init }: CoreSitePluginsHandlerSchema,
    ): Promise<CoreSitePluginsContent> {
        return init ? this.executeMethodAndJS(plugin, init, true) : { templates: [], otherdata: {} };
    }

    /** Calls a method of a plug-in, and runs the script that it gives. */
    private async executeMethodAndJS(
        plugin: CoreSitePluginsPlugin,
        method: string,
        isInit = false,
    ): Promise<CoreSitePluginsContent> {
        const siteId = this.sites.getCurrentSiteId();
        // Alone, or all plug-ins would wait for the slowest of them.
        const preSets = { getFromCache: false, deleteCacheIfWSError: isInit, skipQueue: true };
        const content = await this.sitePlugins.getContent(plugin.component, method, {}, preSets, siteId);
        if (!content.javascript || !this.sites.isCurrentSite(siteId)) {
            return content;
        }

        await this.compile.load();
        const data = { HANDLER_DISABLED };
        this.compile.injectLibraries(data);
        Object.assign(data, this.sitePlugins.createDataForJS(content));
        content.jsResult = this.compile.executeJavascript(data, content.javascript);
        if (content.jsResult === HANDLER_DISABLED) {
            content.disabled = true;
        }

        return content;
    }
}
