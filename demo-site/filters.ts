/** The site's text filters, as far as its web services apply them. */

/** Keeps one language of a text that holds several, each in a span of its own. */
export function chooseLanguage(html: string, lang: string): string {
    return html.replace(/(?:<span\b[^>]*\bclass="multilang"[^>]*>[\s\S]*?<\/span>\s*)+/g, (block) => {
        const versions = [...block.matchAll(/<span\b([^>]*)>([\s\S]*?)<\/span>/g)].map(([, attributes, content]) => ({
            lang: /\blang="([^"]+)"/.exec(attributes)?.[1],
            content,
        }));

        return (versions.find((version) => version.lang === lang) ?? versions[0]).content;
    });
}

/** Marks formulas, so that the page typesets them. */
export function markFormulas(html: string): string {
    const marked = html.replace(/\\\([\s\S]+?\\\)|\\\[[\s\S]+?\\\]|\$\$[\s\S]+?\$\$/g, '<span class="nolink">$&</span>');

    return marked === html ? html : `<span class="filter_mathjaxloader_equation">${marked}</span>`;
}

/** Puts pictures in the place of the signs that people type for faces. */
export const showFaces = (html: string): string =>
    html.replace(
        /(?<![\w;]):-?\)/g,
        '<img class="icon emoticon" alt="smile" title="smile" src="data:image/gif;base64,R0lGODlhAQABAAAAACw=">',
    );

/** Gives players a name, which is another one in each answer. */
export const namePlayers = (html: string): string =>
    html.replace(/<(?:video|audio)\b(?![^>]*\bid=)/g, (tag) => `${tag} id="id_videojs_${crypto.randomUUID()}_1"`);

export const applyFilters = (html: string, lang: string): string =>
    namePlayers(showFaces(markFormulas(chooseLanguage(html, lang))));

export const escapeHtml = (text: string): string =>
    text.replace(/[&<>"']/g, (sign) => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' })[sign]!);

/** The same name, in which whoever does not decode it is found out. */
export function withEntities(name: string): string {
    const html = /<\w+[^>]*>|&#?\w+;/.test(name) ? name : escapeHtml(name);

    return html.replace(/(?<=^|>)[A-Za-z]/g, (sign) => `&#${sign.charCodeAt(0)};`);
}

export const plainText = (html: string): string => html.replace(/<[^>]+>/g, '').trim();
