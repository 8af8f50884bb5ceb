import { DeviceIncomingFile, DeviceIncomingFiles } from '@device/incoming-files';

import { isInstalled } from './installed';

interface LaunchQueue {
    setConsumer(consumer: (launch: { files?: readonly DeviceIncomingFile[] }) => void): void;
}

/** An installed app can be chosen in the system's "Open with" and, on some systems, where people share files. */
export class BrowserIncomingFiles extends DeviceIncomingFiles {
    private readonly isInstalled = isInstalled();

    isAvailable(): boolean {
        return this.isInstalled;
    }

    async listen(receive: (files: readonly DeviceIncomingFile[]) => Promise<void>): Promise<void> {
        const { forgetShared, takeShared } = await import('./shared-cache');
        if (!this.isInstalled) {
            // Any page could send files to a tab in the way in which the system sends them to the installed app.
            return forgetShared().catch(() => undefined);
        }

        const { launchQueue } = window as { launchQueue?: LaunchQueue };
        launchQueue?.setConsumer(({ files = [] }) => void receive(files));
        await takeShared(receive);
    }
}
