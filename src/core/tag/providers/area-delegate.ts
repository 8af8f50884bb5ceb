import { Injector, Service, Type } from '@angular/core';

import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';

/** Shows the things of one kind that carry a tag. */
export interface CoreTagAreaHandler<Item = unknown> extends CoreDelegateHandler {
    /** The kind: a component of the site and its type of item, such as "mod_forum/forum_posts". */
    type: string;
    /** Reads the items out of what the site rendered. */
    parseContent(content: string): Item[] | Promise<Item[]>;
    /** What lists them: a component with the input `items`. */
    getComponent(injector: Injector): Type<unknown> | Promise<Type<unknown>>;
}

/** Knows which kinds of tagged things the app can show. */
@Service()
export class CoreTagAreaDelegate extends CoreDelegate<CoreTagAreaHandler> {
    protected override readonly handlerNameProperty = 'type';

    constructor() {
        super('CoreTagAreaDelegate');
    }

    /** Key of the text that names a kind. */
    getDisplayNameKey(component: string, itemType: string): string {
        return `${component === 'core' ? 'core.tag' : `addon.${component}`}.tagarea_${itemType}`;
    }

    /** Nothing for a kind that the app cannot show. */
    async parseContent(component: string, itemType: string, content: string): Promise<unknown[] | undefined> {
        return this.executeFunctionOnEnabled(`${component}/${itemType}`, 'parseContent', [content]);
    }

    async getComponent(component: string, itemType: string, injector: Injector): Promise<Type<unknown> | undefined> {
        return this.executeFunctionOnEnabled(`${component}/${itemType}`, 'getComponent', [injector]);
    }
}
