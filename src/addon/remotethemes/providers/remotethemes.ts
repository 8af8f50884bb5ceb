import { inject, Service } from '@angular/core';
import SparkMD5 from 'spark-md5';

import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolTexts } from '@providers/filepool/texts';
import { CoreLoggerProvider } from '@providers/logger';
import type { CoreSitePublicConfig } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { completeUrlsInCSS, convertLengths } from '@providers/utils/dom-html';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreWSProvider } from '@providers/ws';
import { CoreConstants } from '@singletons/constants';
import { keepTrying } from '@singletons/fetch-once';

interface StyleEntry {
    element: HTMLStyleElement;
    /** Of the styles last written; empty before that. */
    hash: string;
}

/** The key of the sheet that a site gives its login screens. */
const TMP_SITE_ID = 'tmpsite';
/** Sheets may serve older apps too. What this one is to use follows the mark. */
const SEPARATOR_35 = /\/\*\*? *3\.5(?:\.0)? *styles? *\*\//gi;
/** How often a sheet that did not come is asked for again. */
const TRIES = 6;
/** How long the start waits for the sheet of the account in use, in milliseconds. */
const START_PATIENCE = 1000;

/** Applies the style sheets that sites give the app: each to the screens of its own account, and nowhere else. */
@Service()
export class AddonRemoteThemesProvider {
    static readonly COMPONENT = 'bvaRemoteStyles';

    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly fileTexts = inject(CoreFilepoolTexts);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonRemoteThemesProvider');
    private readonly sites = inject(CoreSitesProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly ws = inject(CoreWSProvider);

    private readonly stylesEls = new Map<string, StyleEntry>();
    private lastTmpStyles = 0;

    // ---- Sheets of accounts.

    /** Prepares the sheet of the account that the app is about to open, so that its first screen has it. */
    async preloadCurrentSite(): Promise<void> {
        const siteId = await this.sites.getStoredCurrentSiteId();
        const patience = new Promise<void>((resolve) => setTimeout(resolve, START_PATIENCE));
        await Promise.race([this.addSite(siteId), patience]);
    }

    async preloadSites(): Promise<void> {
        const siteIds = await this.sites.getSitesIds();
        await Promise.all(siteIds.map((siteId) => this.addSite(siteId)));
    }

    /** Never fails. */
    async addSite(siteId: string | undefined): Promise<void> {
        if (!siteId || this.stylesEls.has(siteId)) {
            return;
        }
        this.initSiteStyleElement(siteId);
        try {
            await this.load(siteId);
        } catch (error) {
            this.logger.error('Error loading site after site init', error);
            // Nobody else asks for it as long as the app is open.
            void keepTrying(
                () => this.load(siteId),
                (_, tries) => tries === TRIES || !this.stylesEls.has(siteId),
            ).catch(() => undefined);
        }
    }

    /** Brings an account's element up to date with the sheet of its site. */
    async load(siteId: string): Promise<void> {
        const entry = this.stylesEls.get(siteId);
        if (!entry) {
            return;
        }
        this.logger.debug('Load site', siteId);
        const sheet = await this.get(siteId);
        if (!sheet) {
            return;
        }

        this.write(siteId, entry, sheet.styles);
        if (sheet.fileUrl) {
            // The files that it refers to come later, and serve offline too.
            void this.keepReferences(siteId, entry, { fileUrl: sheet.fileUrl, styles: sheet.styles });
            void this.renew(siteId, sheet.fileUrl);
        }
    }

    /** A site may change its sheet and leave it where it was. */
    private async renew(siteId: string, fileUrl: string): Promise<void> {
        if (await this.filepool.hasChangedByUrl(siteId, fileUrl, false).catch(() => false)) {
            await this.load(siteId).catch(() => undefined);
        }
    }

    /** The sheet of an account: without styles when the site has withdrawn it, nothing when the site knows no such thing. */
    async get(siteId: string): Promise<{ fileUrl?: string; styles: string } | undefined> {
        const site = await this.sites.getSite(siteId);
        const fileUrl = site.getInfo()?.mobilecssurl;
        if (fileUrl === undefined) {
            return undefined;
        }
        if (!fileUrl) {
            void this.filepool.removeFilesByComponent(siteId, AddonRemoteThemesProvider.COMPONENT, 1).catch(() => undefined);

            return { styles: '' };
        }

        this.logger.debug('Loading styles from: ', fileUrl);
        const text = this.files.isAvailable()
            ? await this.files.readFile(await this.downloadFileAndRemoveOld(siteId, fileUrl))
            : await this.ws.getText(fileUrl);

        return { fileUrl, styles: this.completeUrls(this.get35Styles(text), fileUrl) };
    }

    /** Gives the local address of the sheet. The one before it goes when the site names another. */
    async downloadFileAndRemoveOld(siteId: string, url: string): Promise<string> {
        const state = await this.filepool.getFileStateByUrl({ siteId, url }).catch(() => undefined);
        if (state === CoreConstants.NOT_DOWNLOADED) {
            await this.filepool.removeFilesByComponent(siteId, AddonRemoteThemesProvider.COMPONENT, 1);
        }

        return this.filepool.download({ siteId, url, component: AddonRemoteThemesProvider.COMPONENT, componentId: 1 });
    }

    /** Lets the sheet of the current account count, and no other. */
    enable(siteId: string): void {
        void this.addSite(siteId);
        this.applyStates();
    }

    /** Takes all accounts' sheets out of force, until the next login. */
    clear(): void {
        this.applyStates();
    }

    removeSite(siteId: string): void {
        this.stylesEls.get(siteId)?.element.remove();
        this.stylesEls.delete(siteId);
    }

    /** Cuts away what is meant for older apps. */
    get35Styles(sheet: string): string {
        const [, ...parts] = sheet.split(SEPARATOR_35);

        return parts.length ? parts.join('') : sheet;
    }

    // ---- The sheet of a site that somebody is logging in to.

    async loadTmpStylesForSiteConfig(config?: CoreSitePublicConfig): Promise<void> {
        await this.loadTmpStyles(config?.mobilecssurl);
    }

    async loadTmpStyles(url: string | undefined): Promise<void> {
        if (!url) {
            return;
        }
        const load = ++this.lastTmpStyles;
        const styles = this.completeUrls(this.get35Styles(await this.ws.getText(url)), url);
        // The user may have left that login meanwhile.
        if (load === this.lastTmpStyles) {
            this.write(TMP_SITE_ID, this.initSiteStyleElement(TMP_SITE_ID), styles);
        }
    }

    unloadTmpStyles(): void {
        this.lastTmpStyles++;
        this.removeSite(TMP_SITE_ID);
    }

    private initSiteStyleElement(key: string): StyleEntry {
        const existing = this.stylesEls.get(key);
        if (existing) {
            return existing;
        }
        const element = document.createElement('style');
        element.id = `mobilecssurl-${key}`;
        document.head.append(element);
        const entry = { element, hash: '' };
        this.stylesEls.set(key, entry);
        this.applyStates();

        return entry;
    }

    private write(key: string, entry: StyleEntry, styles: string): void {
        const hash = styles && SparkMD5.hash(styles);
        if (hash === entry.hash || this.stylesEls.get(key) !== entry) {
            return;
        }
        entry.element.textContent = convertLengths(styles);
        entry.hash = hash;
        // A sheet that is written counts from then on, whoever is logged in now.
        this.applyStates();
    }

    private async keepReferences(
        siteId: string,
        entry: StyleEntry,
        { fileUrl, styles }: { fileUrl: string; styles: string },
    ): Promise<void> {
        const { hash } = entry;
        try {
            const kept = await this.fileTexts.treatCSSCode(siteId, fileUrl, styles, AddonRemoteThemesProvider.COMPONENT, 2);
            if (entry.hash === hash) {
                this.write(siteId, entry, kept);
            }
        } catch {
            // They are shown from the site.
        }
    }

    /** Styles inside the app's page would look for files beside the app. Those kept on the device have whole addresses. */
    private completeUrls(styles: string, sheetUrl: string): string {
        return completeUrlsInCSS(styles, sheetUrl, (url) => this.urls.isLocalFileUrl(url));
    }

    private applyStates(): void {
        const current = this.sites.getCurrentSiteId();
        for (const [key, { element, hash }] of this.stylesEls) {
            const isOff = key !== TMP_SITE_ID && key !== current;
            const wasOff = element.hasAttribute('disabled');
            element.disabled = isOff;
            element.toggleAttribute('disabled', isOff);
            if (wasOff && !isOff && hash) {
                this.app.resetStatusBarColor();
            }
        }
    }
}
