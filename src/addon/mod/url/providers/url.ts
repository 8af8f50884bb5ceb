import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreConstants } from '@singletons/constants';
import { readSiteAddress } from '@singletons/site-address';

export interface AddonModUrlUrl extends CoreCourseActivityRecord {
    /** As its author typed it. The address to open stands in the module's contents. */
    externalurl?: string;
    /** How the site shows it: one of the constants `RESOURCELIB_DISPLAY_...`. */
    display?: number | string;
    displayoptions?: string;
}

const { RESOURCELIB_DISPLAY_AUTO, RESOURCELIB_DISPLAY_EMBED, RESOURCELIB_DISPLAY_DOWNLOAD, RESOURCELIB_DISPLAY_OPEN } =
    CoreConstants;

/** What is not shown in the app unless the site says so. */
const DOWNLOADED_TYPES = ['application/zip', 'application/x-tar', 'application/g-zip', 'application/pdf', 'text/html'];

/** Reads links that stand in a course as activities of their own. */
@Service()
export class AddonModUrlProvider {
    static readonly COMPONENT = 'bvaModUrl';

    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly sites = inject(CoreSitesProvider);
    readonly records = new CoreCourseActivityRecords<AddonModUrlUrl>({
        type: 'url',
        component: AddonModUrlProvider.COMPONENT,
        method: 'mod_url_get_urls_by_courses',
        list: 'urls',
    });

    /** How the app shows a link: one of the constants `RESOURCELIB_DISPLAY_...`; -1 if nothing is known of it. */
    getFinalDisplayType(url: Partial<AddonModUrlUrl> | undefined): number {
        if (!url) {
            return -1;
        }
        const { externalurl: address = '' } = url;
        const display = Number(url.display ?? RESOURCELIB_DISPLAY_AUTO);
        const extension = this.mimetypes.guessExtensionFromLink(address);
        if (display === RESOURCELIB_DISPLAY_EMBED && extension === 'pdf') {
            return RESOURCELIB_DISPLAY_DOWNLOAD;
        }
        if (display !== RESOURCELIB_DISPLAY_AUTO) {
            return display;
        }

        const isScript = address.includes('.php');
        if (isScript && readSiteAddress(address, this.sites.getCurrentSite()?.getURL())?.kind === 'page') {
            return RESOURCELIB_DISPLAY_OPEN;
        }
        const isPage = isScript || address.endsWith('/') || /^[^/]*\/\/[^/]*$/.test(address);
        if (isPage || DOWNLOADED_TYPES.includes(this.mimetypes.getMimeType(extension) ?? '')) {
            return RESOURCELIB_DISPLAY_DOWNLOAD;
        }

        return this.mimetypes.canBeEmbedded(extension) ? RESOURCELIB_DISPLAY_EMBED : RESOURCELIB_DISPLAY_OPEN;
    }

    /** The icon of the file that an address leads to; empty if it leads to a page, or to something unknown. */
    guessIcon(address = ''): string {
        const [path] = address.split(/[?#]/);
        if (path.split('/').length <= 3 || path.endsWith('/') || path.endsWith('.php')) {
            return '';
        }
        const icon = this.mimetypes.getFileIcon(path);

        return ['unknown', 'html'].some((type) => icon === this.mimetypes.getFileIconForType(type)) ? '' : icon;
    }

    /** @param id Of the link, not of its course module. */
    logView(id: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_url_view_url', { urlid: id }, id, name, siteId);
    }
}
