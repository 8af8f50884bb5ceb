import { inject, Injector, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom, merge, takeUntil } from 'rxjs';

import { DeviceFileOpener } from '@device/file-opener';
import {
    DeviceInAppBrowser,
    FormField,
    InAppBrowserEvent,
    InAppBrowserOptions,
    InAppBrowserWindow,
} from '@device/in-app-browser';
import { CoreModals } from '@navigation/modals';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSiteAccounts } from '@providers/sites/accounts';
import { CoreWSProvider } from '@providers/ws';
import { readSiteAddress } from '@singletons/site-address';

import { CoreDialogs } from './dom-dialogs';
import { maskSecrets } from './secrets';
import { CoreMimetypeUtilsProvider } from './mimetype';
import { decodeUriPart } from './text-functions';
import { CoreUrlUtilsProvider } from './url';

/** How many started addresses of a window are remembered. */
const REMEMBERED_STARTS = 10;

/** Opens files and addresses outside the app's own page. Reached through `CoreUtilsProvider`. */
@Service()
export class CoreOpener {
    /** The window that was opened last. */
    iabInstance?: InAppBrowserWindow;

    private readonly browser = inject(DeviceInAppBrowser);
    private readonly app = inject(CoreAppProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly injector = inject(Injector);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreUtilsProvider');

    /**
     * Opens a file of the device with whatever can show it. Fails with a translated text.
     *
     * @param isWaiting Whether the user still waits for it, should something else have to be answered first.
     */
    async openFile(path: string, isWaiting = (): boolean => true): Promise<void> {
        const devicePath = this.injector.get(CoreFileProvider).unconvertFileSrc(path);
        const extension = this.mimetypes.getFileExtension(devicePath);
        const mimetype = extension && this.mimetypes.getMimeType(extension);

        if (mimetype === 'text/html' && this.app.isAndroid()) {
            // The system's browser would not load what the page embeds.
            this.openInApp(devicePath);

            return;
        }

        const decodedPath = decodeUriPart(devicePath);
        const open = () => this.injector.get(DeviceFileOpener).open(decodedPath, mimetype || undefined);
        try {
            if (!(await this.browser.holdWindow(open))) {
                await this.askInTurn(open, isWaiting);
            }
        } catch (error) {
            this.logger.error(`Error opening file ${decodedPath} with mimetype ${mimetype}`);
            this.logger.error('Error: ', JSON.stringify(error));

            const hasExtension = !!extension && !/[/\\]/.test(extension);
            throw this.translate.instant(hasExtension ? 'core.erroropenfilenoapp' : 'core.erroropenfilenoextension');
        }
    }

    /** Opens an address in a window over the app; what happens there is told to the app's events. */
    openInApp(url: string, options: InAppBrowserOptions = {}): InAppBrowserWindow | undefined {
        if (!url) {
            return undefined;
        }

        const hidesLocation = this.app.isIOS() && !options['location'] && url.startsWith('file://');
        const opened = this.browser.open(url, {
            enableViewPortScale: 'yes',
            allowInlineMediaPlayback: 'yes',
            ...(hidesLocation ? { location: 'no' } : {}),
            ...options,
            usewkwebview: 'yes',
        });
        this.iabInstance = opened;
        this.relayEvents(opened);
        void this.askIfRefused(opened.show(), () => opened.show()).then((shown) => shown || opened.close());

        return opened;
    }

    closeInAppBrowser(closeAll = false): void {
        this.iabInstance?.close();
        if (closeAll) {
            this.browser.closeAll();
        }
    }

    openInBrowser(url: string): void {
        void this.askIfRefused(this.browser.openInSystem(url), () => this.browser.openInSystem(url));
    }

    /** Posts a form to an address, whose answer shows in the system's browser. Gives whether it opened. */
    postInBrowser(url: string, fields: readonly FormField[]): Promise<boolean> {
        return this.askIfRefused(this.browser.postInSystem(url, fields), () => this.browser.postInSystem(url, fields));
    }

    /** Shows a file of a site without downloading it first. Fails with a translated text. */
    async openOnlineFile(url: string): Promise<void> {
        const site = this.injector.get(CoreSitesProvider).getCurrentSite();
        const address = readSiteAddress(url, site?.getURL());
        if (!this.app.isAndroid() && (!site || address?.kind !== 'file')) {
            this.openInApp(url);

            return;
        }

        const mimetype = await this.getMimeTypeFromUrl(url).catch(() => undefined);
        if (!this.app.isAndroid()) {
            // A window shows its address, which people share. So none is given one with a key of the account.
            if (/^(?:audio|video)\//.test(mimetype ?? '')) {
                this.browser.releaseWindow();
                void this.play(url, () => site!.openInAppWithAutoLogin(address!.url));
            } else {
                await site!.openInAppWithAutoLogin(address!.url);
            }

            return;
        }
        if (!mimetype) {
            throw this.translate.instant('core.erroropenfilenoextension');
        }
        try {
            await this.injector.get(DeviceFileOpener).open(this.injector.get(CoreSiteAccounts).makeHarmless(url), mimetype);
        } catch (error) {
            this.logger.error(`Error opening online file ${maskSecrets(url)} with mimetype ${mimetype}`);
            this.logger.error('Error: ', maskSecrets(JSON.stringify(error)));

            throw this.translate.instant('core.erroropenfilenoapp');
        }
    }

    private async play(url: string, openUnplayable: () => Promise<unknown>): Promise<void> {
        const title = decodeUriPart(this.injector.get(CoreUrlUtilsProvider).getLastFileWithoutParams(url));

        if (await this.injector.get(CoreModals).open('CoreViewerFilmPage', { url, title })) {
            await openUnplayable();
        }
    }

    /** The type of a remote file: what its server says, else what its name says. Fails when neither tells. */
    async getMimeTypeFromUrl(url: string): Promise<string> {
        const remote = await this.injector
            .get(CoreWSProvider)
            .getRemoteFileMimeType(url)
            .catch(() => '');
        const extension = remote ? undefined : this.mimetypes.guessExtensionFromUrl(url);
        const mimetype = remote || (extension && this.mimetypes.getMimeType(extension));
        if (!mimetype) {
            throw new Error(`The type of ${maskSecrets(url)} is not known.`);
        }

        return mimetype;
    }

    /** Whether fetching the address ends at another one. Never fails. */
    async checkRedirect(url: string): Promise<boolean> {
        try {
            const signal = AbortSignal.timeout(this.injector.get(CoreWSProvider).getRequestTimeout());
            const response = await fetch(url, { redirect: 'follow', signal });
            void response.body?.cancel();

            return response.redirected;
        } catch {
            return false;
        }
    }

    private relayEvents(opened: InAppBrowserWindow): void {
        const started: string[] = [];
        const exit = opened.on('exit');
        const tell = (name: 'inappbrowser_load_start' | 'inappbrowser_exit', event: InAppBrowserEvent) =>
            this.events.trigger(name, event);

        merge(opened.on('loadstart'), opened.on('loadstop'))
            .pipe(takeUntil(exit))
            .subscribe((event) => {
                if (event.type === 'loadstart') {
                    started.push(event.url);
                    started.splice(0, started.length - REMEMBERED_STARTS);
                    tell(CoreEventsProvider.IAB_LOAD_START, event);
                } else if (this.app.isAndroid() && !started.includes(event.url)) {
                    // Addresses of other schemes stop there without having started.
                    tell(CoreEventsProvider.IAB_LOAD_START, event);
                }
            });
        exit.subscribe((event) => tell(CoreEventsProvider.IAB_EXIT, event));
    }

    /** Files come when they come: while people are asked about something else, or, in the same words, about another file. */
    private async askInTurn(open: () => Promise<boolean>, isWaiting: () => boolean): Promise<void> {
        for (let shown; (shown = this.injector.get(CoreDialogs).getAlert());) {
            await firstValueFrom((await shown).didDismiss);
        }
        if (isWaiting()) {
            await this.askIfRefused(false, open);
        }
    }

    /** Browsers open no window long after a tap. Then a question gives them a tap that is new. */
    private async askIfRefused(isOpen: boolean, open: () => boolean | Promise<boolean>): Promise<boolean> {
        if (isOpen) {
            return true;
        }

        const answer = await this.injector
            .get(CoreDialogs)
            .ask(
                { message: this.translate.instant('core.confirmopenwindow'), cssClass: 'core-nohead' },
                this.translate.instant('core.open'),
            );

        return !!answer && open();
    }
}
