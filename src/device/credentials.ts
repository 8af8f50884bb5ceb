/** Keeps secrets (tokens, access keys) unreadable for whoever gets hold of the app's stored data. */
export abstract class DeviceCredentials {
    /** The text to store in place of a secret. */
    abstract protect(secret: string): Promise<string>;

    /** The secret behind a stored text. One that was stored in the clear comes back as it is. */
    abstract reveal(stored: string): Promise<string>;
}
