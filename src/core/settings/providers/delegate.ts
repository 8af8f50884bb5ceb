import { Service, signal } from '@angular/core';

import type { CorePage, CorePageParams } from '@navigation/pages';
import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';
import { CoreEventsProvider } from '@providers/events';

/** Adds an entry to the preferences of the current account. */
export interface CoreSettingsHandler extends CoreDelegateHandler {
    /** Higher comes first. */
    priority?: number;
    getDisplayData(): CoreSettingsHandlerData;
}

type SettingsTarget<Page extends CorePage = CorePage> = Page extends unknown
    ? { page: Page; params?: CorePageParams<Page> }
    : never;

/** An entry, and the page that it opens. */
export type CoreSettingsHandlerData = SettingsTarget & {
    icon: string;
    /** Key of the entry's text. */
    title: string;
    class?: string;
};

/** What people can set for the account that they are logged in to: features add their preferences here. */
@Service()
export class CoreSettingsDelegate extends CoreDelegate<CoreSettingsHandler> {
    private readonly siteHandlers = signal<readonly CoreSettingsHandlerData[]>([]);

    constructor() {
        super('CoreSettingsDelegate');

        this.eventsProvider.on(CoreEventsProvider.LOGOUT, () => this.clearSiteHandlers());
    }

    /** The entries for the current account, highest priority first. Read in a template or effect it follows all changes. */
    getHandlers(): readonly CoreSettingsHandlerData[] {
        return this.siteHandlers();
    }

    clearSiteHandlers(): void {
        this.siteHandlers.set([]);
    }

    protected override updateData(): void {
        const handlers = Object.values(this.enabledHandlers).sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0));
        this.siteHandlers.set(handlers.map((handler) => handler.getDisplayData()));
    }
}
