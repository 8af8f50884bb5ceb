import { inject, Injectable } from '@angular/core';

import { DeviceFileOpener } from '@device/file-opener';
import { DeviceFiles } from '@device/files';
import { storedFilesBase } from '@device/stored-files';

import { openEmptyWindow } from './held-window';
import { isOnHomeScreen, shareFile } from './home-screen';
import { decodePath, encodePath } from './stored-path';

/** Shows files in a window of the browser. */
@Injectable()
export class BrowserFileOpener extends DeviceFileOpener {
    private readonly files = inject(DeviceFiles);

    async open(path: string, mimeType?: string): Promise<boolean> {
        const base = storedFilesBase();
        // Callers hand over addresses whose escapes are decoded.
        const inner = path.startsWith(base) ? path.slice(base.length) : path;
        const entry = await this.files
            .getFile(base, inner)
            .catch(() => this.files.getFile(base + encodePath(decodePath(inner)), ''));
        if (isOnHomeScreen) {
            return shareFile(await entry.file(), mimeType);
        }
        const page = openEmptyWindow();
        if (page) {
            page.location.href = entry.toURL();
        }

        return !!page;
    }

    async appIsInstalled(): Promise<boolean> {
        throw 'appIsInstalled not supported in browser or dekstop.';
    }

    async uninstall(): Promise<void> {
        throw 'uninstall not supported in browser or dekstop.';
    }
}
