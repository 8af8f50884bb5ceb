import { inject, Service, ViewContainerRef } from '@angular/core';

import { isOnlinePlayer } from '@core/h5p/classes/display-options';
import { CoreFilterDefaultHandler } from '@providers/filter/default-filter';
import { CoreFilterRecord, CoreFilterTextOptions } from '@providers/filter/records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { whenInPage } from '@singletons/in-page';
import { readSiteAddress } from '@singletons/site-address';

/** On what waits for a player. */
const PLACE = 'core-h5p-tmp-placeholder';

/** Puts the app's player of interactive content into texts, in place of the frames that the site puts there. */
@Service()
export class AddonFilterDisplayH5PHandler extends CoreFilterDefaultHandler {
    override name = 'AddonFilterDisplayH5PHandler';
    override filterName = 'displayh5p';
    readonly needsMarks = true;

    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    override filter(text: string): string {
        if (!text.includes('h5p-iframe')) {
            return text;
        }
        const element = this.textUtils.convertToElement(text);
        for (const frame of element.querySelectorAll('iframe.h5p-iframe')) {
            if (!this.isPlayer(frame.getAttribute('src') ?? '')) {
                continue;
            }
            const placeholder = element.ownerDocument.createElement('div');
            placeholder.className = PLACE;
            placeholder.setAttribute('data-player-src', frame.getAttribute('src') ?? '');
            frame.replaceWith(placeholder);
        }

        return element.innerHTML;
    }

    /** Pages of the site are framed like others, unless it is the player. */
    private isPlayer(url: string): boolean {
        const siteUrl = this.sites.getCurrentSite()?.getURL() ?? '';

        return readSiteAddress(url, siteUrl)?.kind === 'elsewhere' || isOnlinePlayer(url, siteUrl);
    }

    override async handleHtml(
        container: HTMLElement,
        _filter: CoreFilterRecord,
        _options: CoreFilterTextOptions,
        viewContainerRef: ViewContainerRef,
        component?: string,
        componentId?: string | number,
    ): Promise<void> {
        if (!container.querySelector(`div.${PLACE}`)) {
            return;
        }
        const { CoreH5PPlayerComponent } = await import('@core/h5p/components/h5p-player/h5p-player');
        await whenInPage(container);
        for (const placeholder of container.querySelectorAll<HTMLElement>(`div.${PLACE}`)) {
            if (!this.isPlayer(placeholder.dataset['playerSrc'] ?? '')) {
                // Somebody wrote it by hand.
                placeholder.remove();
                continue;
            }
            const player = viewContainerRef.createComponent(CoreH5PPlayerComponent);
            player.setInput('src', placeholder.dataset['playerSrc'] ?? '');
            player.setInput('component', component);
            player.setInput('componentId', componentId);
            // The place stays, so that the player stays in it when the text around it changes.
            placeholder.classList.remove(PLACE);
            placeholder.append(player.location.nativeElement as HTMLElement);
        }
    }
}
