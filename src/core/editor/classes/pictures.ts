import { inject, Injectable } from '@angular/core';

import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUrlUtilsProvider } from '@providers/utils/url';

import { getAwaitedPictures, getSiteAddress, putAside } from './editable-text';

/** Shows the pictures of a text that is being edited from their stored copies. The text goes on holding the site's addresses. */
@Injectable()
export class CoreEditorPictures {
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly asked = new WeakSet<Element>();

    /** Takes out the addresses that only the app can read. */
    prepare<T extends ParentNode>(text: T): T {
        const site = this.site;
        for (const image of site ? text.querySelectorAll('img') : []) {
            const url = image.getAttribute('src') ?? '';
            if (this.urls.isDownloadableUrl(url) && (site!.canDownloadFiles() || !this.urls.isPluginFileUrl(url))) {
                putAside(image, 'src');
            }
        }

        return text;
    }

    show(area: Element, component?: string, componentId?: number): void {
        for (const image of getAwaitedPictures(area)) {
            if (!this.asked.has(image)) {
                this.asked.add(image);
                const url = getSiteAddress(image);
                // Kept for offline use also if the site does not tell its size, as where texts are read.
                this.filepool.getSrc({ siteId: this.site!.getId(), url, component, componentId }, { downloadUnknown: true }).then(
                    (src) => image.setAttribute('src', src),
                    () => image.setAttribute('src', url),
                );
            }
        }
    }
}
