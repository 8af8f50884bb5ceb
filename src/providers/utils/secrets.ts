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

/** Addresses of a site's files end before a blank, a double quote or a tag. Names of files may hold an apostrophe. */
const KEY_IN_PATH = /\/tokenpluginfile\.php\/[^/?#\s"'<>]+/g;
const FILE_WITH_PARAMETERS = /(?:\/webservice)?\/pluginfile\.php([^\s"<>]*)/g;
const KEYS = /([?&])(?:amp;)?(?:token|offline)=\w*/g;

/**
 * Films of Vimeo play on a page of the site, which takes the token of whoever watches. Without a limit to its address, a text could be
 * written that keeps the app busy for ever.
 */
const FILM =
    /https?:\/\/[^\s"'<>?\\]{1,300}\/media\/player\/vimeo\/wsplayer\.php\?video=(\d+)&(?:amp;)?token=\w*(?:&(?:amp;)?\w+=\w*)*/g;

/** A text as others may read it: its addresses of files and films are those for everybody, without the key of whoever copied them. */
export function withoutFileKeys(text: string): string {
    if (text.includes('/wsplayer.php')) {
        text = text.replace(FILM, 'https://player.vimeo.com/video/$1');
    }
    if (!text.includes('pluginfile.php')) {
        return text;
    }

    return text.replace(KEY_IN_PATH, '/pluginfile.php').replace(FILE_WITH_PARAMETERS, (address, rest: string) => {
        const kept = rest.replace(KEYS, (_key, joint: string) => (joint === '?' ? '?' : ''));

        return kept === rest
            ? address
            : `/pluginfile.php${kept.replace(/\?(?:&(?:amp;)?(?=\w+=)|(?![\w%]))/, (found) => (found.length > 1 ? '?' : ''))}`;
    });
}
