import { inject, Service } from '@angular/core';

import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { DeviceInAppBrowser } from '@device/in-app-browser';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreWindow } from '@providers/window';
import { CoreConstants } from '@singletons/constants';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { readSiteAddress } from '@singletons/site-address';

import { AddonModUrlProvider } from './url';

/** Opens the addresses that links lead to. */
@Service()
export class AddonModUrlHelperProvider {
    private readonly browser = inject(DeviceInAppBrowser);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly urls = inject(AddonModUrlProvider);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);

    /** The address that a link leads to, with all that the site adds to it; empty if there is none. */
    async getAddress(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<string> {
        await this.courseProvider.loadModuleContents(module, courseId, undefined, false, false, siteId, 'url');

        return module.contents?.[0]?.fileurl ?? '';
    }

    /** Whether a tap on the link leads there at once, without a screen that says where. */
    async opensDirectly(module: CoreCourseModuleData, address: string, courseId: number, siteId: string): Promise<boolean> {
        // A link may lead to a link that leads back.
        if (!CoreHtmlCleaner.isSafeLink(address) || /\/mod\/url\/view\.php/.test(address)) {
            return false;
        }
        if (this.urlUtils.isHttpURL(address) && (await this.links.canHandleLink(address, courseId, undefined, true))) {
            return true;
        }
        const record = await this.urls.records.get(courseId, module.id, { siteId }).catch(() => undefined);

        return [CoreConstants.RESOURCELIB_DISPLAY_OPEN, CoreConstants.RESOURCELIB_DISPLAY_POPUP].includes(
            this.urls.getFinalDisplayType(record) as never,
        );
    }

    /**
     * Opens an address: in the app if that has a screen for it, or else in the browser. What fails is shown.
     *
     * @param tapped What leads there. A file may have to come first.
     */
    async open(address: string, tapped?: Element): Promise<void> {
        const kind = readSiteAddress(address, this.sites.getCurrentSite()?.getURL())?.kind;
        const open = () => this.openAddress(address, kind === 'file', tapped);
        // The app has screens for its own site.
        await (kind === 'page' ? open() : this.browser.holdWindow(open));
    }

    private async openAddress(address: string, isFile: boolean, tapped?: Element): Promise<void> {
        // A file may take minutes, and what was tapped shows that.
        const loading = isFile ? undefined : this.domUtils.showModalLoading();
        try {
            await CoreWindow.open(address, undefined, { tapped });
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.course.errorgetmodule', true);
        } finally {
            void loading?.dismiss();
        }
    }

    /** Tells the site that a link was followed, which may complete it. Never fails. */
    async logView({ instance, name, completiondata }: CoreCourseModuleData, courseId: number, siteId: string): Promise<void> {
        try {
            await this.urls.logView(Number(instance), name, siteId);
            this.courseProvider.checkModuleCompletion(courseId, completiondata, siteId);
        } catch {
            // The user is on the way already.
        }
    }
}
