import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreAnyError, CoreErrorRecord } from '@classes/error';
import { DatabaseError } from '@device/databases';
import { DeviceFileError } from '@device/files';
import { CoreLangProvider } from '@providers/lang';
import { makeSingleton } from '@singletons/core.singletons';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { replaceTags } from '@singletons/html/tags';

import { convertToElement } from './dom-html';
import { DISABLED_FEATURES_COMPAT_REGEXPS } from './feature-names';
import * as siteText from './site-text';
import { concatenatePaths, decodeUriPart, escapeForRegex, roundToDecimals, writeNumber } from './text-functions';

export type { CoreDraftfileUrls, CoreTextFile } from './site-text';

const SIZE_UNITS = ['core.sizeb', 'core.sizekb', 'core.sizemb', 'core.sizegb', 'core.sizetb'];

/** Tags that part words; all others may stand inside one. */
const BLOCK_TAGS = new Set(
    (
        'address article aside blockquote br details dialog dd div dl dt fieldset figcaption figure footer form ' +
        'h1 h2 h3 h4 h5 h6 header hgroup hr li main nav ol p pre section table ul'
    ).split(' '),
);

const BLOCK_EDGE = /<\/?(?:br|p|div|li|h\d|t[dh]|d[dt]|pre|blockquote)\b/gi;

const ENTITIES: readonly (readonly [entity: string, character: string])[] = [
    ['&amp;', '&'],
    ['&lt;', '<'],
    ['&gt;', '>'],
    ['&quot;', '"'],
    ['&#039;', "'"],
];

/** Everything about texts: sizes, HTML, paths, messages, and the conventions of texts that sites send. */
@Service()
export class CoreTextUtilsProvider {
    readonly DISABLED_FEATURES_COMPAT_REGEXPS = DISABLED_FEATURES_COMPAT_REGEXPS;

    private readonly translate = inject(TranslateService);
    private readonly lang = inject(CoreLangProvider);

    // Messages and errors.

    /** Appends to the error's message, and returns the error. */
    addTextToError<T>(error: T, text: string): T {
        if (typeof error === 'string') {
            return `${error}${text}` as T;
        }

        const field = findMessageField(error, (value) => typeof value === 'string');
        if (field) {
            (error as Record<string, unknown>)[field] += text;
        }

        return error;
    }

    /** The message of an error; an empty text when it has none. */
    getErrorMessageFromError(error: unknown): string {
        if (typeof error === 'string') {
            return error;
        }
        if (error instanceof DeviceFileError && error.code === DeviceFileError.QUOTA_EXCEEDED) {
            return this.translate.instant('core.errordevicefull');
        }
        if (error instanceof DatabaseError) {
            // What the engine says helps only those who read the log.
            return this.translate.instant(error.fault === 'full' ? 'core.errordevicefull' : 'core.errordatabase');
        }

        if ((error as CoreErrorRecord | undefined)?.exception === 'dml_missing_record_exception') {
            // The site names the table of its database.
            return this.translate.instant('core.errornotfound');
        }

        const field = findMessageField(error, (value) => !!value && typeof value === 'string');

        return field ? String((error as Record<string, unknown>)[field]) : '';
    }

    /** One HTML text for a dialog, with a paragraph for each message. */
    buildMessage(messages: readonly CoreAnyError[]): string {
        const texts = messages.map((message) => this.getErrorMessageFromError(message)).filter(Boolean);

        return texts.length > 1 ? texts.map((text) => `<p>${text}</p>`).join('') : (texts[0] ?? '');
    }

    /** Joins messages in the way of the current language. */
    buildSeveralParagraphsMessage(messages: readonly CoreAnyError[]): string {
        return messages
            .filter(Boolean)
            .map((message) => this.getErrorMessageFromError(message))
            .reduce((p1, p2, index) => (index ? this.translate.instant('core.twoparagraphs', { p1, p2 }) : p2), '');
    }

    // Plain texts.

    /** A readable size, such as "1.5 MB". */
    bytesToSize(bytes: number | null | undefined, precision = 2): string {
        if (bytes === undefined || bytes === null || bytes < 0) {
            return this.translate.instant('core.notapplicable');
        }

        let size = bytes;
        let step = 0;
        while (size >= 1024 && step < SIZE_UNITS.length - 1) {
            size /= 1024;
            step++;
        }
        if (step) {
            size = roundToDecimals(size, precision < 0 ? 2 : precision);
        }

        return this.translate.instant('core.humanreadablesize', {
            size: writeNumber(size, this.translate.instant('core.decsep')),
            unit: this.translate.instant(SIZE_UNITS[step]),
        });
    }

    concatenatePaths(leftPath: string | null | undefined, rightPath: string | null | undefined): string {
        return concatenatePaths(leftPath, rightPath);
    }

    removeEndingSlash(text: string | null | undefined): string {
        return (text ?? '').replace(/\/$/, '');
    }

    decodeURI(text: string): string {
        try {
            return decodeURI(text);
        } catch {
            return text;
        }
    }

    decodeURIComponent(text: string): string {
        return decodeUriPart(text);
    }

    escapeForRegex(text: string): string {
        return escapeForRegex(text);
    }

    /**
     * Reads JSON without ever failing.
     *
     * @param defaultValue What to return for a text that is no JSON.
     * @param logErrorFn Called with the reason in that case.
     */
    parseJSON<T>(json: string | null | undefined, defaultValue: T, logErrorFn?: (error: unknown) => void): T;
    parseJSON<T = unknown>(
        json: string | null | undefined,
        defaultValue?: undefined,
        logErrorFn?: (error: unknown) => void,
    ): T | undefined;
    parseJSON<T>(json: string | null | undefined, defaultValue?: T, logErrorFn?: (error: unknown) => void): T | undefined {
        try {
            return JSON.parse(json ?? '') as T;
        } catch (error) {
            logErrorFn?.(error);

            return defaultValue;
        }
    }

    /** Makes one name for a file out of any text: it never names another folder. */
    removeSpecialCharactersForFiles(text: string): string {
        return text.replace(/[#:/?\\*|"<>\u0000-\u001f]+/g, '_').replace(/^\.{1,2}$/, '_');
    }

    replaceNewLines(text: string, newValue: string): string {
        return text.replace(/\r\n|\r|\n/g, () => newValue);
    }

    roundToDecimals(value: number, decimals = 2): number {
        return roundToDecimals(value, decimals);
    }

    /** The same for what is shown as it is. */
    shortenPlainText(text: string, length: number): string {
        if (text.length <= length) {
            return text;
        }

        // Never half a character.
        const start = text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
        const lastSpace = start.lastIndexOf(' ');

        return `${lastSpace > 0 ? start.slice(0, lastSpace) : start}…`;
    }

    twoDigits(value: number): string {
        return String(value).padStart(2, '0');
    }

    ucFirst(text: string): string {
        return text.charAt(0).toUpperCase() + text.slice(1);
    }

    /** Whether the text holds characters of four bytes, which some sites cannot store. */
    hasUnicode(text: string): boolean {
        return /[\uD800-\uDFFF]/.test(text);
    }

    /** Whether any text in the parameters of a request holds such characters. */
    hasUnicodeData(data: object): boolean {
        return Object.values(data).some((value: unknown) =>
            typeof value === 'string'
                ? this.hasUnicode(value)
                : !!value && typeof value === 'object' && this.hasUnicodeData(value),
        );
    }

    stripUnicode(text: string): string {
        return text.replace(/[\uD800-\uDFFF]/g, '');
    }

    // HTML.

    /** The text without its tags; line breaks stay as tags, or become spaces. */
    cleanTags(text: string, singleLine?: boolean): string;
    cleanTags<T>(text: T, singleLine?: boolean): T;
    cleanTags(text: unknown, singleLine = false): unknown {
        if (typeof text !== 'string' || !text) {
            return text;
        }

        return this.replaceNewLines(this.decodeHTMLEntities(replaceTags(text)), singleLine ? ' ' : '<br>');
    }

    /** What a text says, on one line: where a paragraph, a cell or the like begins or ends, there is a space. */
    toLine(html: string): string {
        return this.cleanTags(html.replace(BLOCK_EDGE, ' $&'), true).replace(/\s+/g, ' ').trim();
    }

    /** A name as people read it: in one language, without tags and entities. For where no filter of the site is at hand. */
    readName(name: string | null | undefined): string {
        const language = this.translate.getCurrentLang() ?? this.lang.getDefaultLanguage();

        return this.cleanTags(siteText.keepOneLanguage(name ?? '', language), true);
    }

    /** A detached element that holds the parsed HTML. Nothing in it loads or runs while it is detached. */
    convertToElement(html: string): HTMLElement {
        return convertToElement(html);
    }

    countWords(text: string | null | undefined): number {
        if (!text || typeof text !== 'string') {
            return 0;
        }

        const plainText = text
            .replace(/<script\b[^<>]*>(?:(?!<script\b).)*?<\/script\s*>/gis, '')
            .replace(/<(?:\/\s*)?([a-z0-9]+)[^<>]*>/gi, (_tag, name: string) => (BLOCK_TAGS.has(name) ? ' ' : ''));

        return this.decodeHTMLEntities(plainText).replaceAll('_', ' ').match(/\S+/g)?.length ?? 0;
    }

    /** Decodes what `escapeHTML` escapes, and hard spaces. */
    decodeHTML(text: unknown): string {
        return [...ENTITIES, ['&nbsp;', ' '] as const].reduce(
            (decoded, [entity, character]) => decoded.replaceAll(entity, character),
            toText(text),
        );
    }

    /** Decodes all entities. */
    decodeHTMLEntities(text: string): string {
        if (!text.includes('&')) {
            return text;
        }

        // Tags stay: only entities are to be read.
        return this.convertToElement(text.replaceAll('<', '&lt;')).textContent;
    }

    /**
     * Makes a text safe to stand in HTML, also in an attribute.
     *
     * @param doubleEncode Whether entities that the text already holds are escaped too.
     */
    escapeHTML(text: unknown, doubleEncode = true): string {
        const [ampersand, ...others] = ENTITIES;
        const ampersands = doubleEncode ? /&/g : /&(?!(?:amp|lt|gt|quot|#039);)/g;

        return others.reduce(
            (escaped, [entity, character]) => escaped.replaceAll(character, entity),
            toText(text).replace(ampersands, ampersand[0]),
        );
    }

    /** Makes HTML of a text that may be plain. */
    formatHtmlLines(text: string): string {
        const html = text.includes('<p>') ? text : `<p>${text}</p>`;

        return this.hasHTMLTags(text) ? html : this.replaceNewLines(html, '<br>');
    }

    /** The same for a form that began with a text: what nobody has touched stays as it is. */
    formatChangedLines(text: string | null, shown: string): string {
        return text === null || text === shown ? (text ?? '') : this.formatHtmlLines(text);
    }

    /** Prepares a text of the app or of a site for display as HTML. */
    async formatText(text: string): Promise<string> {
        return CoreHtmlCleaner.clean(await this.treatMultilangTags(text));
    }

    /** What a dialog is to say word for word: it takes what holds tags for HTML, as names may. */
    toAlertText(plain: string): string {
        return this.hasHTMLTags(plain) ? `<span>${this.escapeHTML(plain)}</span>` : plain;
    }

    hasHTMLTags(text: string): boolean {
        // An address such as <ann@example.org> is none.
        return /<\/?[a-z][a-z0-9:-]*(?:[\s/][^>]*)?>/i.test(text.slice(0, text.lastIndexOf('>') + 1));
    }

    /** Marks each occurrence of the search text, in what people read of the HTML. */
    highlightText(text: string, searchText: string): string {
        if (!text || !searchText) {
            return text || '';
        }

        const searched = this.escapeHTML(searchText);
        // Tags and entities are matched to be passed over whole. Behind the last ">" there are no tags to look for.
        const end = text.lastIndexOf('>') + 1;
        const mark = (html: string, passedOver: string) =>
            html.replace(new RegExp(`(${escapeForRegex(searched)})|${passedOver}`, 'gi'), (part, found?: string) =>
                found ? `<mark class="matchtext">${found}</mark>` : part,
            );

        return mark(text.slice(0, end), '<[^>]*>|&[#\\w]+;') + mark(text.slice(end), '&[#\\w]+;');
    }

    /** Whether the HTML shows nothing: neither a text nor a picture, a sound or the like. */
    htmlIsBlank(html: string | null | undefined): boolean {
        if (!html) {
            return true;
        }

        const element = this.convertToElement(html);

        return !element.textContent.trim() && !element.querySelector('img, object, hr, iframe, video, audio, svg, canvas');
    }

    // Texts of sites.

    /** Keeps the current language of a text written in several. */
    async treatMultilangTags(text: string | null | undefined): Promise<string> {
        if (!text || typeof text !== 'string') {
            return '';
        }

        return siteText.keepOneLanguage(text, await this.lang.getCurrentLanguage());
    }

    replaceDraftfileUrls(siteUrl: string, text: string, files?: siteText.CoreTextFile[]): siteText.CoreDraftfileUrls {
        return siteText.replaceDraftfileUrls(siteUrl, text, files);
    }

    restoreDraftfileUrls(siteUrl: string, treatedText: string, originalText: string, files?: siteText.CoreTextFile[]): string {
        return siteText.restoreDraftfileUrls(siteUrl, treatedText, originalText, files);
    }

    /** Puts the addresses of embedded files in place of the placeholders under which texts are stored. */
    replacePluginfileUrls(text: string, files?: siteText.CoreTextFile[]): string {
        return siteText.replacePluginfileUrls(text, files);
    }

    restorePluginfileUrls(text: string, files?: siteText.CoreTextFile[]): string {
        return siteText.restorePluginfileUrls(text, files);
    }

    treatDisabledFeatures(features: string | null | undefined): string {
        return DISABLED_FEATURES_COMPAT_REGEXPS.reduce((text, [old, current]) => text.replace(old, current), features ?? '');
    }

    // Elsewhere.

    /** An address that shows a postal address on a map. */
    buildAddressURL(address: string): string {
        return `https://www.openstreetmap.org/search?query=${encodeURIComponent(address)}`;
    }
}

function findMessageField(error: unknown, isMessage: (value: unknown) => boolean): string | undefined {
    if (!error || typeof error !== 'object') {
        return undefined;
    }

    return ['message', 'error', 'content', 'body'].find((field) => isMessage((error as Record<string, unknown>)[field]));
}

function toText(value: unknown): string {
    return value === undefined || value === null || Number.isNaN(value) ? '' : String(value);
}

export class CoreTextUtils extends makeSingleton(CoreTextUtilsProvider) {}
