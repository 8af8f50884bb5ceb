import { DeviceFrameScripts } from '@device/frame-scripts';

/** A browser lets nobody into the pages of other sites. */
export class BrowserFrameScripts extends DeviceFrameScripts {
    isAvailable(): boolean {
        return false;
    }

    async addScript(): Promise<void> {}

    async setCookie(): Promise<void> {}
}
