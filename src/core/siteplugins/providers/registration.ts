import { EnvironmentInjector, inject, runInInjectionContext, Service } from '@angular/core';

import type { CoreDelegateHandler } from '@providers/delegate';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreSitePluginsCourseRestrictHandler } from '../classes/handlers/course-restrict-handler';
import { CORE_SITE_PLUGINS_KINDS } from '../classes/handlers/kinds';
import { isScriptMistake } from '../classes/script-mistake';
import { CoreSitePluginsHandlerOrigin, CoreSitePluginsKind, CoreSitePluginsKindsProvider } from './kinds';
import type { CoreSitePluginsContent, CoreSitePluginsHandlerRecord } from './records';
import { CoreSitePluginsProvider } from './siteplugins';

type CourseRestrictEntry = CoreSitePluginsHandlerRecord & { handler: CoreSitePluginsCourseRestrictHandler };

/** Plugs the handlers of plug-ins into the delegates that they name. */
@Service()
export class CoreSitePluginsRegistration {
    private readonly injector = inject(EnvironmentInjector);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitePluginsHelperProvider');
    private readonly sitePlugins = inject(CoreSitePluginsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly kinds = inject(CoreSitePluginsKindsProvider)
        .load()
        .then((kinds) => new Map(Object.entries({ ...CORE_SITE_PLUGINS_KINDS, ...kinds })));

    private readonly courseRestrictHandlers = new Map<string, CourseRestrictEntry>();

    getCourseRestrictHandlers(): CourseRestrictEntry[] {
        return [...this.courseRestrictHandlers.values()];
    }

    /**
     * Gives whether the handler takes part.
     *
     * @param callMethod Calls a method of the plug-in, and runs its script.
     */
    async register(
        name: string,
        record: CoreSitePluginsHandlerRecord,
        callMethod: (method: string) => Promise<CoreSitePluginsContent>,
    ): Promise<boolean> {
        const { plugin, handlerSchema: schema, initResult } = record;
        const kind = (await this.kinds).get(schema.delegate ?? '');
        if (!kind) {
            return false;
        }
        if (kind.needs && !schema[kind.needs]) {
            this.logger.warn(`Ignore site plugin because it doesn't provide ${kind.needs}`, plugin.component, record.handlerName);

            return false;
        }
        this.logger.debug(`Register site plugin in ${schema.delegate}`, plugin.component, record.handlerName);

        const component = schema.brelvocomponent || plugin.component;
        const origin: CoreSitePluginsHandlerOrigin = {
            name,
            key: kind.prefix ? component.replace(kind.prefix, '') : component,
            title: this.sitePlugins.getPrefixedString(plugin.addon, schema.displaydata?.title || 'pluginname'),
            plugin,
            schema,
            initResult,
        };
        if (kind.needs === 'method') {
            return this.registerWithMethod(kind, origin, record, callMethod);
        }

        const handler = await this.plugIn(kind, origin, record);
        if (initResult.restrict?.courses && handler instanceof CoreSitePluginsCourseRestrictHandler) {
            this.courseRestrictHandlers.set(name, { ...record, handler });
        }

        return true;
    }

    /** What the method gives is kept, so that the handler's screens need no request. What a site or an author does wrong only costs this handler. */
    private async registerWithMethod(
        kind: CoreSitePluginsKind,
        origin: CoreSitePluginsHandlerOrigin,
        record: CoreSitePluginsHandlerRecord,
        callMethod: (method: string) => Promise<CoreSitePluginsContent>,
    ): Promise<boolean> {
        const { plugin, schema } = origin;
        try {
            const content = await callMethod(schema.method!);
            schema.methodTemplates = content.templates;
            schema.methodJSResult = content.jsResult;
            schema.methodOtherdata = content.otherdata;
            await this.plugIn(kind, { ...origin, content }, record);

            return true;
        } catch (error) {
            this.logger.error('Error executing main method', plugin.component, schema.method, error);
            if (!this.utils.isWebServiceError(error) && !isScriptMistake(error)) {
                // The connection was gone, and the plug-in is asked once more.
                throw error;
            }

            return false;
        }
    }

    /** Gives nothing if the delegate has a handler for the key already: that one stays. */
    private async plugIn(
        kind: CoreSitePluginsKind,
        origin: CoreSitePluginsHandlerOrigin,
        record: CoreSitePluginsHandlerRecord,
    ): Promise<CoreDelegateHandler | undefined> {
        const handler = runInInjectionContext(this.injector, () => kind.createHandler(origin));
        if (origin.content?.jsResult) {
            replaceOperations(handler, origin.content.jsResult, kind, (error) =>
                this.logger.error('Error evaluating javascript', origin.plugin.component, error),
            );
        }

        // Its screens may ask for that as soon as it takes part.
        this.sitePlugins.setSitePluginHandler(origin.name, record);

        return (await this.injector.get(kind.delegate).admitHandler(handler)) ? handler : undefined;
    }
}

/**
 * Lets functions of a script take the place of operations that the handler has, or could have.
 *
 * @param report Told of mistakes in them. The handler's own operation then serves, so that nobody loses an attempt to a typing error.
 */
function replaceOperations(
    handler: object,
    script: object,
    { optional = [], getScriptArguments }: CoreSitePluginsKind,
    report: (error: unknown) => void,
): void {
    const names = new Set<string>(optional);
    for (let type = Object.getPrototypeOf(handler); type !== Object.prototype; type = Object.getPrototypeOf(type)) {
        Object.getOwnPropertyNames(type).forEach((name) => names.add(name));
    }
    names.delete('constructor');
    const operations = handler as Record<string, unknown>;
    for (const name of names) {
        const replacement = (script as Record<string, unknown>)[name];
        if (typeof replacement !== 'function') {
            continue;
        }
        const original = operations[name];
        operations[name] = (...params: unknown[]) => {
            try {
                return replacement.apply(handler, getScriptArguments?.(name, params) ?? params);
            } catch (error) {
                if (!isScriptMistake(error)) {
                    throw error;
                }
                report(error);

                return typeof original === 'function' ? original.apply(handler, params) : undefined;
            }
        };
    }
}
