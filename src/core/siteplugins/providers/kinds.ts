import { Service, Type } from '@angular/core';

import type { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';

import type { CoreSitePluginsContent, CoreSitePluginsHandlerSchema, CoreSitePluginsPlugin } from './records';

/** What a handler of a plug-in is made of. */
export interface CoreSitePluginsHandlerOrigin {
    /** Unique in the site, and the same at every login. */
    name: string;
    /** What the handler serves in its delegate: a type of activity, of block ... */
    key: string;
    /** Key of its title. */
    title: string;
    plugin: CoreSitePluginsPlugin;
    schema: CoreSitePluginsHandlerSchema;
    initResult: CoreSitePluginsContent;
    /** What its method said, for kinds that need that from the start. */
    content?: CoreSitePluginsContent;
}

/** How what a site says of a handler becomes one of the app, for one delegate. */
export interface CoreSitePluginsKind {
    delegate: Type<CoreDelegate>;
    /** What stands before the key in the name of the component. */
    prefix?: string;
    /** What the site has to tell. A method is called before the handler is made, and its script may replace operations of it. */
    needs?: 'displaydata' | 'method';
    /** Called in an injection context. */
    createHandler(origin: CoreSitePluginsHandlerOrigin): CoreDelegateHandler;
    /** Operations that handlers may lack, and a script may add. */
    optional?: readonly string[];
    /** Gives the arguments of an operation in the order that scripts know. */
    getScriptArguments?(operation: string, params: unknown[]): unknown[];
}

export type CoreSitePluginsKinds = Record<string, CoreSitePluginsKind>;

/** Collects the kinds of handlers that features let plug-ins add, by the names of their delegates. */
@Service()
export class CoreSitePluginsKindsProvider {
    private readonly loaders: (() => Promise<CoreSitePluginsKinds>)[] = [];

    /** @param load Is called only for sites that have plug-ins. */
    register(load: () => Promise<CoreSitePluginsKinds>): void {
        this.loaders.push(load);
    }

    async load(): Promise<CoreSitePluginsKinds> {
        const kinds = await Promise.all(this.loaders.map((load) => load()));

        return Object.assign({}, ...kinds);
    }
}
