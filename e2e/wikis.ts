// What the flows about wikis share.
import type { RunningDemoSite } from '../demo-site/server.ts';

/**
 * Takes the first wiki with exactly this name among those the teacher gets. An unknown name ends
 * in a TypeError.
 */
export async function findWiki(site: RunningDemoSite, name: string): Promise<number> {
    const { wikis } = (await site.control.act('teacher', 'mod_wiki_get_wikis_by_courses')) as {
        wikis: { id: number; name: string }[];
    };

    return wikis.find((wiki) => wiki.name === name)!.id;
}

/**
 * Needs the wiki's id first, then compares titles exactly, so a changed title breaks its callers.
 */
export async function findWikiPage(site: RunningDemoSite, wiki: string, name: string): Promise<number> {
    const wikiid = await findWiki(site, wiki);
    const { pages } = (await site.control.act('teacher', 'mod_wiki_get_subwiki_pages', { wikiid })) as {
        pages: { id: number; title: string }[];
    };

    return pages.find(({ title }) => title === name)!.id;
}
