import { NavController } from '@navigation/nav-controller';
import { CoreFileHelper } from './file-helper';
import { CoreFileTapsFacade } from './file-taps';
import { CoreLinksFacade } from './links';
import { CoreSites } from './sites';
import { CoreDomUtils } from './utils/dom';
import { CoreUrlUtils } from './utils/url';
import { CoreUtils } from './utils/utils';

import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { CoreSiteFileAddress, readSiteAddress } from '@singletons/site-address';

export interface CoreWindowOpenOptions {
    /** Where to open screens if a link handler takes the address. */
    navCtrl?: NavController;
    /** What leads there. A file may have to come first. */
    tapped?: Element;
}

/** Opens addresses without letting them replace the app. */
export class CoreWindow {
    /** Fails only when a file cannot be opened. With the name "_system" the address never opens in the app. */
    static async open(url: string, name?: string, options: CoreWindowOpenOptions = {}): Promise<void> {
        if (!url || !CoreHtmlCleaner.isSafeLink(url)) {
            return;
        }

        const site = CoreSites.instance.getCurrentSite();
        const address = site && readSiteAddress(url, site.getURL());
        if (CoreUrlUtils.instance.isLocalFileUrl(url)) {
            await CoreWindow.openFile(url);
        } else if (site && address?.kind === 'file') {
            await (site.canDownloadFiles()
                ? CoreWindow.openSiteFile(address, options.tapped)
                : site.openInBrowserWithAutoLogin(address.url));
        } else if (name === '_system' || !(await CoreWindow.openInSite(url, options.navCtrl))) {
            if (site) {
                await site.openInBrowserWithAutoLoginIfSameSite(url);
            } else {
                CoreUtils.instance.openInBrowser(url);
            }
        }
    }

    private static async openFile(url: string): Promise<void> {
        const filename = url.split('#')[0].split('/').at(-1);
        if (!CoreFileHelper.instance.isOpenableInApp({ filename })) {
            try {
                await CoreFileHelper.instance.showConfirmOpenUnsupportedFile();
            } catch {
                return;
            }
        }

        await CoreUtils.instance.openFile(url);
    }

    /** From the device if it is there, and never at its address on the site: a page would act there in the user's name. */
    private static async openSiteFile({ url, names }: CoreSiteFileAddress, tapped?: Element): Promise<void> {
        await CoreFileTapsFacade.instance.openFile({ fileurl: url, filename: names.at(-1) }, tapped);
    }

    /** Gives false when the app has nothing to open the address with. */
    private static async openInSite(url: string, navCtrl?: NavController): Promise<boolean> {
        try {
            return await CoreLinksFacade.instance.handleLink(url, undefined, navCtrl, true, true);
        } catch {
            return false;
        }
    }
}

/** As the browser's own function for opening windows, which would let a page replace the app. */
export function openWindowSafely(url?: string | URL, name?: string): null {
    CoreWindow.open(String(url ?? ''), name).catch((error) => CoreDomUtils.instance.showErrorModal(error));

    return null;
}
