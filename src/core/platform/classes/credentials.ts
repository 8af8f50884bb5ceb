import { DeviceCredentials } from '@device/credentials';

/** A browser has no storage that other scripts of the same page could not read too, so secrets stay as they are. */
export class BrowserCredentials extends DeviceCredentials {
    async protect(secret: string): Promise<string> {
        return secret;
    }

    async reveal(stored: string): Promise<string> {
        return stored;
    }
}
