import { inject, Service } from '@angular/core';

import { DeviceInAppBrowser, isForPrograms } from '@device/in-app-browser';
import { NavController } from '@navigation/nav-controller';
import { CoreCustomURLs, CoreLinks } from '@providers/links';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { isCustomURL } from '@singletons/custom-url';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { findTextTarget } from '@singletons/html/references';
import { isSecondClick } from '@singletons/second-click';
import { CoreSiteAddress, readSiteAddress } from '@singletons/site-address';
import { CoreWindow } from '@providers/window';

/** "check" logs in when the address belongs to the current site, "yes" always, "no" never. */
export type CoreLinkAutoLogin = 'check' | 'yes' | 'no';

export interface CoreLinkOptions {
    /** Whether the app's own screens come first. */
    capture?: boolean;
    /** Whether the address opens over the app and not in the browser; the link itself can say so in `data-open-in`. */
    inApp?: boolean;
    autoLogin?: CoreLinkAutoLogin;
    navCtrl?: NavController;
}

/** Opens links where they belong: in a screen, in the page, as a file, or outside the app. */
@Service()
export class CoreLinkOpener {
    private readonly browser = inject(DeviceInAppBrowser);
    private readonly contentLinks = inject(CoreLinks);
    private readonly customUrls = inject(CoreCustomURLs);
    private readonly sites = inject(CoreSitesProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** The links for which it is being found out where they belong. */
    private readonly opening = new WeakSet<Element>();

    /**
     * Takes over a click on a link. Does nothing for a link without an address, or whose click was dealt with, nor for a second tap
     * while a slow site still keeps the first one waiting.
     */
    async click(event: Event, link: Element, options: CoreLinkOptions): Promise<void> {
        const href =
            link.getAttribute('href') ??
            link.getAttribute('xlink:href') ??
            getProperty(link) ??
            link.getAttribute('data-open-window');
        const opens = link.getAttribute('data-open-window');
        const address = opens && (!href || href.startsWith('#')) ? opens : href;
        if (event.defaultPrevented || typeof address !== 'string') {
            return;
        }
        if (!address.trim()) {
            // Browsers take it for the address of the page, and would load the app anew.
            event.preventDefault();

            return;
        }

        event.preventDefault();
        event.stopPropagation();
        if (!CoreHtmlCleaner.isSafeLink(address) || isSecondClick(event) || this.opening.has(link)) {
            return;
        }

        this.opening.add(link);
        try {
            const open = () => this.open(address, link, options);
            await (this.leadsElsewhere(address) ? this.browser.holdWindow(open) : open());
        } catch (error) {
            await this.dom.showErrorModal(error);
        } finally {
            this.opening.delete(link);
        }
    }

    /** Whether the browser will show it, as far as that can be told at once. */
    private leadsElsewhere(address: string): boolean {
        return this.urls.isHttpURL(address) && this.read(address)?.kind !== 'page';
    }

    private async open(href: string, link: Element, options: CoreLinkOptions): Promise<void> {
        const target = findTextTarget(link, this.textUtils.decodeURIComponent(this.findFragment(href, options.navCtrl)));
        if (target || href.startsWith('#')) {
            target?.scrollIntoView({ behavior: 'smooth' });

            return;
        }

        // What was put in its place may hold a key of the account.
        const original = link.getAttribute('data-original-href') ?? href;
        const isStored = this.urls.isLocalFileUrl(href);
        if (isStored || this.read(original)?.kind === 'file') {
            await CoreWindow.open(isStored ? href : original, undefined, { tapped: link });

            return;
        }
        if (options.capture && !isForPrograms(href)) {
            const handled = await this.utils.ignoreErrors(
                Promise.resolve().then(() => this.contentLinks.handleLink(original, undefined, options.navCtrl, true, true)),
                false,
            );
            if (handled) {
                return;
            }
        }

        if (isCustomURL(href)) {
            await this.customUrls.openCustomURL(href);
        } else {
            await this.openOutside(original, link.getAttribute('data-open-in'), options);
        }
    }

    private read(address: string): CoreSiteAddress | undefined {
        const site = this.sites.getCurrentSite();

        return site && readSiteAddress(address, site.getURL());
    }

    private async openOutside(url: string, openIn: string | null, options: CoreLinkOptions): Promise<void> {
        const site = this.sites.getCurrentSite();
        const inApp = openIn ? openIn === 'app' : !!options.inApp;
        const { autoLogin = 'check' } = options;
        const logsIn =
            this.urls.isHttpURL(url) && (autoLogin === 'yes' || (autoLogin === 'check' && this.read(url)?.kind === 'page'));

        if (site && logsIn) {
            await (inApp ? site.openInAppWithAutoLogin(url) : site.openInBrowserWithAutoLogin(url));
        } else if (inApp && this.urls.isHttpURL(url)) {
            this.utils.openInApp(url);
        } else {
            this.utils.openInBrowser(url);
        }
    }

    /** The place on the page that a link may lead to. Tables of contents also name it with the whole address of their activity. */
    private findFragment(href: string, navCtrl?: NavController): string {
        const [start, fragment = ''] = href.split('#', 2);
        const module = navCtrl?.active()?.params['module'] as { id: number; modname: string } | undefined;
        const address = module && this.read(start);
        const isHere =
            address?.kind === 'page' && address.url === `${address.siteUrl}/mod/${module!.modname}/view.php?id=${module!.id}`;

        return !start || isHere ? fragment : '';
    }
}

/** The address of a part of the toolkit, such as an item, which holds it in a property and has a link of its own inside. */
function getProperty(link: Element): string | undefined {
    const { href } = link as { href?: unknown };

    return typeof href === 'string' && href ? href : undefined;
}
