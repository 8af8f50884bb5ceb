import { Service, signal } from '@angular/core';

import type { CorePageTarget } from '@navigation/pages';
import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';
import { CoreEventsProvider } from '@providers/events';

/** An entry of the main menu: a tab, or a row of the More page where no tab is left for it. */
export interface CoreMainMenuHandler extends CoreDelegateHandler {
    /** Higher comes first. */
    priority?: number;
    /** Asked whenever the menu is built. A handler may return the same record each time and change its badge later. */
    getDisplayData(): CoreMainMenuHandlerData;
}

export type CoreMainMenuHandlerData = CorePageTarget & {
    icon: string;
    /** Key of the entry's text. */
    title: string;
    class?: string;
    showBadge?: boolean;
    badge?: string;
    /** Whether the badge is still being counted. */
    loading?: boolean;
    /** Whether the entry never becomes a tab. */
    onlyInMore?: boolean;
};

/** An entry as the delegate publishes it. */
export type CoreMainMenuHandlerToDisplay = CoreMainMenuHandlerData & { name: string; priority: number };

@Service()
export class CoreMainMenuDelegate extends CoreDelegate<CoreMainMenuHandler> {
    protected override readonly featurePrefix = 'CoreMainMenuDelegate_';

    private readonly siteHandlers = signal<readonly CoreMainMenuHandlerToDisplay[]>([]);
    private readonly loaded = signal(false);

    constructor() {
        super('CoreMainMenuDelegate');

        this.eventsProvider.on(CoreEventsProvider.LOGOUT, () => this.clearSiteHandlers());
    }

    /** The entries enabled for the current site, highest priority first. Read in a template or effect it follows all changes. */
    getHandlers(): readonly CoreMainMenuHandlerToDisplay[] {
        return this.siteHandlers();
    }

    /** Whether the entries of the current site are known. */
    areHandlersLoaded(): boolean {
        return this.loaded();
    }

    clearSiteHandlers(): void {
        this.loaded.set(false);
        this.siteHandlers.set([]);
    }

    /** Publishes the list again, for a handler whose badge changed. */
    override updateData(): void {
        const entries = Object.values(this.enabledHandlers).map((handler) =>
            Object.assign(handler.getDisplayData(), { name: handler.name, priority: handler.priority ?? 0 }),
        );

        this.siteHandlers.set(entries.sort((a, b) => b.priority - a.priority));
        this.loaded.set(true);
    }
}
