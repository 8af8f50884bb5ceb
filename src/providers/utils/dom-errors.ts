import { CoreHtmlCleaner } from '@singletons/html-cleaner';

import { CoreTextUtilsProvider } from './text';

/** What an error may carry for those who look for its cause. */
export interface CoreErrorDebugFields {
    debuginfo?: string;
    backtrace?: string;
}

/** Values after the word token, and keys in the addresses of files. */
const SECRETS = /token"?\s*[=:|]\s*"?(\w+)|tokenpluginfile\.php\/(\w+)/gi;

/** Shorter values are masked where they stand only: elsewhere they are likely to be part of a word. */
const MIN_UNMISTAKABLE = 8;

/** The text without the tokens and keys in it: texts of errors are shown, and end up in screenshots. */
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

/** What is added to a message for those who look for the cause of an error. */
export function getDebugHtml(error: unknown, text: CoreTextUtilsProvider): string {
    const { debuginfo, backtrace } = (typeof error === 'object' && error ? error : {}) as CoreErrorDebugFields;
    const escape = (value: string) => text.escapeHTML(maskSecrets(String(value)), false);

    return (
        (debuginfo ? `<br><br>${escape(debuginfo)}` : '') +
        (backtrace ? `<br><br>${text.replaceNewLines(escape(backtrace), '<br>')}` : '')
    );
}

/**
 * The text of an error, ready for an alert. Sites write some of their texts with entities; what comes out when they are read may
 * be HTML, by intention or by attack.
 */
export function toErrorHtml(message: string, debugHtml: string, text: CoreTextUtilsProvider): string {
    const decoded = text.decodeHTML(maskSecrets(message));
    if (!text.hasHTMLTags(decoded)) {
        return debugHtml ? text.escapeHTML(decoded) + debugHtml : decoded;
    }

    const cleaned = CoreHtmlCleaner.clean(decoded, { rich: false }) + debugHtml;
    const plain = text.decodeHTMLEntities(cleaned);

    // Without any tags left it is shown as a text, which has no entities.
    return text.hasHTMLTags(cleaned) || text.hasHTMLTags(plain) ? cleaned : plain;
}

/** The JSON of an error without any message; of an error object at least its name. */
export function describeError(error: object): string {
    try {
        const json = JSON.stringify(error);

        return json === '{}' && error instanceof Error ? error.name : json;
    } catch {
        return String(error);
    }
}
