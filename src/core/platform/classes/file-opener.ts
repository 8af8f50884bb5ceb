import { inject, Injectable, Injector } from '@angular/core';

import { DeviceFileOpener } from '@device/file-opener';
import { DeviceFiles } from '@device/files';
import { DeviceInformation } from '@device/information';
import { storedFilesBase } from '@device/stored-files';
import { CoreModals } from '@navigation/modals';
import { CoreAppProvider } from '@providers/app';

import { forgetsTaps, openWindow, releaseWindow } from './held-window';
import { isOnHomeScreen, shareFile } from './home-screen';
import { decodePath, encodePath, POOL_MARK } from './stored-path';

const isInstalled = window.matchMedia('not (display-mode: browser)').matches;

/** What browsers show by themselves. Other files they save. */
const SHOWN = /^(?:audio|image|text|video)\/(?!calendar|csv)|[/+](?:json|pdf|xml)$/;

/** Shows files in a window of the browser, and pages on a screen of the app: only there their scripts may run. */
@Injectable()
export class BrowserFileOpener extends DeviceFileOpener {
    private readonly files = inject(DeviceFiles);
    private readonly injector = inject(Injector);
    /** Safari on a Mac leaves the window that was held for a file empty if it saves that. */
    private readonly savesHere = forgetsTaps && !isInstalled && inject(DeviceInformation).system === 'mac';

    async open(path: string, mimeType?: string): Promise<boolean> {
        const base = storedFilesBase();
        // Callers hand over addresses whose escapes are decoded.
        const inner = path.startsWith(base) ? path.slice(base.length) : path;
        const find = (name: string) =>
            this.files.getFile(base, name).catch(() => this.files.getFile(base + encodePath(decodePath(name)), ''));
        let place = '';
        const entry = await find(inner).catch(() => {
            // What follows a hash sign is no part of the name then, but a page of a document.
            place = /#[^/]*$/.exec(inner)?.[0] ?? '';

            return find(inner.slice(0, inner.length - place.length));
        });
        const name = entry.name.replace(POOL_MARK, '');
        if (mimeType === 'text/html' || mimeType === 'application/xhtml+xml') {
            releaseWindow();
            const params = { title: name, url: entry.toURL() + place };
            const stack =
                this.injector.get(CoreModals).getTopStack() ?? this.injector.get(CoreAppProvider).getRootNavController();
            await stack.push('CoreViewerIframePage', params);

            return true;
        }
        if (isOnHomeScreen) {
            return shareFile(await entry.file(), mimeType);
        }
        if (this.savesHere && !SHOWN.test(mimeType ?? '')) {
            const href = URL.createObjectURL(await entry.file());
            Object.assign(document.createElement('a'), { href, download: name }).click();

            return true;
        }
        const url = entry.toURL() + place;
        if (!isInstalled || !SHOWN.test(mimeType ?? '')) {
            return !!openWindow(url);
        }
        // In a second window of the installed app it would get what people open with the app next. An empty page opens in the browser.
        const page = openWindow();
        page?.location.assign(url);

        return !!page;
    }

    async appIsInstalled(): Promise<boolean> {
        throw 'appIsInstalled not supported in browser or dekstop.';
    }

    async uninstall(): Promise<void> {
        throw 'uninstall not supported in browser or dekstop.';
    }
}
