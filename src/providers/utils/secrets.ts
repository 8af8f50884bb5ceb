/**
 * Values after the word token, and keys in the addresses of files. What follows a blank may be a sentence ("Invalid token: log in
 * again"), unless it stands in quotes or looks like a key.
 */
const SECRETS = /token"?(?:[=:|]|\s*[=:|]\s*(?="|[0-9a-f]{16}))"?(\w+)|tokenpluginfile\.php\/(\w+)/gi;

/** Shorter values are masked where they stand only: elsewhere they are likely to be part of a word. */
const MIN_UNMISTAKABLE = 8;

/**
 * The text without the tokens and keys in it, which open a site's files and functions to whoever holds them. Logs are handed on,
 * and texts of errors end up in screenshots.
 */
export function maskSecrets(text: string): string {
    const secrets = new Set<string>();
    const masked = text.replace(SECRETS, (found, token?: string, key?: string) => {
        const secret = (token ?? key)!;
        if (secret.length >= MIN_UNMISTAKABLE) {
            secrets.add(secret);
        }

        return `${found.slice(0, found.length - secret.length)}secret`;
    });

    return [...secrets].reduce((result, secret) => result.replaceAll(secret, 'secret'), masked);
}

/** A failure as it may be logged; it may carry the address that failed. */
export function describeError(error: unknown): string {
    if (error instanceof Error) {
        const { code, http_status: status } = error as { code?: unknown; http_status?: unknown };

        return maskSecrets(
            [error.name, code, status, error.message].filter((part) => part !== undefined && part !== '').join(' '),
        );
    }

    return maskSecrets(typeof error === 'string' ? error : (JSON.stringify(error) ?? String(error)));
}
