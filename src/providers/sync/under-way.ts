import { inject, Service, signal } from '@angular/core';

import { CoreAppProvider } from '../app';
import { CoreSitesProvider } from '../sites';

/** For how long work that has arrived still counts as being sent, in milliseconds: screens that show it are loading anew. */
const ARRIVAL_TIME = 10000;

/** Knows what is on its way to the sites, and says so wherever a screen shows work that its site does not have yet. */
@Service()
export class CoreWorkUnderWay {
    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    /** What each delivery holds, as keys. */
    private readonly deliveries = signal<readonly (readonly string[])[]>([]);

    /**
     * Notes a delivery. Gives the operation that ends it, which is told whether all of it has arrived.
     *
     * @param component Of the feature, under which its screens know it.
     * @param ids Those of the items, and of the activities that they belong to.
     */
    begin(component: string, ids: readonly (string | number)[], siteId: string): (hasArrived: boolean) => void {
        const keys = [this.getKey(component, '', siteId), ...ids.map((id) => this.getKey(component, id, siteId))];
        const end = (): void => this.deliveries.update((deliveries) => deliveries.filter((delivery) => delivery !== keys));
        this.deliveries.update((deliveries) => [...deliveries, keys]);

        return (hasArrived) => {
            if (hasArrived) {
                setTimeout(end, ARRIVAL_TIME);
            } else {
                end();
            }
        };
    }

    /**
     * The key of the text to show beside work that waits: that it is being sent, as long as it is. In a template, or in what that reads, it
     * changes by itself.
     *
     * @param text What to say otherwise.
     * @param id Of the item, or of its activity; any of the feature when absent.
     */
    tell<Text extends string>(
        text: Text,
        component: string,
        id: string | number = '',
        siteId = this.sites.getCurrentSiteId(),
    ): Text | 'core.sending' {
        const key = this.getKey(component, id, siteId);

        return this.deliveries().some((keys) => keys.includes(key)) && this.app.isOnline() ? 'core.sending' : text;
    }

    private getKey(component: string, id: string | number, siteId: string): string {
        return `${siteId}#${component}#${id}`;
    }
}
