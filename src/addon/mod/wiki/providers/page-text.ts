import { CoreDomUtils } from '@providers/utils/dom';
import { CoreTextUtils } from '@providers/utils/text';

/** What the author wrote of a page, without what the site adds to it: the table of contents and the ways to edit. */
export function readPlainPage(html: string): string {
    const page = CoreDomUtils.instance.convertToElement(html);
    page.querySelectorAll('.wiki-toc, .wiki_edit_section').forEach((added) => added.remove());

    return page.innerHTML.replace(/\[\[((?:(?!\[\[|\]\]).)+)\]\]/g, '$1');
}

/** A title of the site as people typed it. Sites may give it as HTML. */
export const readTitle = (title: string): string =>
    title.includes('&') ? CoreTextUtils.instance.decodeHTMLEntities(title) : title;

/** Whether a page has the title that somebody typed. */
export const isTitled = (title: string, typed: string): boolean => title === typed || readTitle(title) === typed;

/** Pages name each other by addresses that count from the wiki's own folder on the site. */
export const completeLinks = (html: string, siteUrl: string): string =>
    html.replace(
        /(\shref=)(["'])((?:edit|create|view|map)\.php\b)/gi,
        (_all, start: string, quote: string, script: string) =>
            `${start}${quote}${siteUrl.replace(/\/+$/, '')}/mod/wiki/${script}`,
    );
