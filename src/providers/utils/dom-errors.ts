import { CoreHtmlCleaner } from '@singletons/html-cleaner';

import { maskSecrets } from './secrets';
import { CoreTextUtilsProvider } from './text';

/** What an error may carry for those who look for its cause. */
export interface CoreErrorDebugFields {
    debuginfo?: string;
    backtrace?: string;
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
export function writeErrorAsJson(error: object): string {
    try {
        const json = JSON.stringify(error);

        return json === '{}' && error instanceof Error ? error.name : json;
    } catch {
        return String(error);
    }
}
