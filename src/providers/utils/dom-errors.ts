import { CoreHtmlCleaner } from '@singletons/html/cleaner';

import { maskSecrets } from './secrets';
import { CoreTextUtilsProvider } from './text';

/** Nobody reads more of an error, and a browser takes long to lay it out, in characters. */
const MAX_LENGTH = 10_000;

/** What an error may carry for those who look for its cause. */
export interface CoreErrorDebugFields {
    debuginfo?: string;
    backtrace?: string;
}

/** What is added to a message for those who look for the cause of an error. */
export function getDebugHtml(error: unknown, text: CoreTextUtilsProvider): string {
    const { debuginfo, backtrace } = (typeof error === 'object' && error ? error : {}) as CoreErrorDebugFields;
    const escape = (value: string) => text.escapeHTML(maskSecrets(String(value).slice(0, MAX_LENGTH)), false);

    return (
        (debuginfo ? `<br><br>${escape(debuginfo)}` : '') +
        (backtrace ? `<br><br>${text.replaceNewLines(escape(backtrace), '<br>')}` : '')
    );
}

/**
 * The text of an error, ready for an alert. Sites write some of their texts with entities, and some as HTML. Marks that are
 * escaped are a part of what is said, such as the name of a course that people are told about.
 */
export function toErrorHtml(message: string, debugHtml: string, text: CoreTextUtilsProvider): string {
    const masked = maskSecrets(message.length > MAX_LENGTH ? `${message.slice(0, MAX_LENGTH)}…` : message);
    if (!text.hasHTMLTags(masked)) {
        const plain = text.decodeHTML(masked);

        return debugHtml ? text.escapeHTML(plain) + debugHtml : text.toAlertText(plain);
    }

    const cleaned = CoreHtmlCleaner.clean(masked, { rich: false }) + debugHtml;

    return text.hasHTMLTags(cleaned) ? cleaned : text.toAlertText(text.decodeHTMLEntities(cleaned));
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
