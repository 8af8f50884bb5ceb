import { CoreDomUtils } from '@providers/utils/dom';

/** What the author wrote of a page, without what the site adds to it: the table of contents and the ways to edit. */
export function readPlainPage(html: string): string {
    const page = CoreDomUtils.instance.convertToElement(html);
    page.querySelectorAll('.wiki-toc, .wiki_edit_section').forEach((added) => added.remove());

    return page.innerHTML.replace(/\[\[(.+?)\]\]/g, '$1');
}

/** Pages name each other by addresses that count from the wiki's own folder on the site. */
export const completeLinks = (html: string, siteUrl: string): string =>
    html.replace(
        /(\shref=)(["'])((?:edit|create|view|map)\.php\b)/gi,
        (_all, start: string, quote: string, script: string) =>
            `${start}${quote}${siteUrl.replace(/\/+$/, '')}/mod/wiki/${script}`,
    );
