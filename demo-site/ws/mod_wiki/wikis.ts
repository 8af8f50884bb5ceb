// What a wiki holds, who may read and write it, and how its pages are shown.
import type { Call } from '../../call.ts';
import { SiteError } from '../../errors.ts';
import { escapeHtml, plainText } from '../../filters.ts';
import { GroupMode } from '../../../src/core/course/providers/groups-constants.ts';
import { context, now, type Module, type SiteState } from '../../state.ts';

export interface WikiSettings {
    firstpagetitle?: string;
    /** Whether each learner has a wiki of their own. */
    individual?: boolean;
    /** Whether learners may change pages, but not add any. */
    editOnly?: boolean;
}

/** One of the wikis in an activity: for all, for a group, for a learner. It comes into being with its first page. */
export interface Subwiki {
    id: number;
    module: number;
    group: number;
    user: number;
}

export interface Page {
    id: number;
    subwiki: Subwiki;
    title: string;
    /** HTML, with `[[titles]]` of other pages. */
    source: string;
    /** HTML if absent. */
    format?: string;
    version: number;
    author: number;
    timecreated: number;
    timemodified: number;
    tags?: string[];
}

/** Somebody edits a page, or a section of it. */
interface Lock {
    page: number;
    section: string;
    user: number;
    until: number;
}

/** How long a page stays locked when nobody renews that, in seconds. */
const LOCK = 30;

export const settingsOf = (module: Module): WikiSettings => module.settings;
export const firstTitle = (module: Module): string => settingsOf(module).firstpagetitle ?? 'Front page';
export const subwikisOf = (site: SiteState): Subwiki[] => site.store('mod_wiki:subwikis', () => []);
export const pagesOf = (site: SiteState): Page[] => site.store('mod_wiki:pages', () => []);
const locksOf = (site: SiteState): Lock[] => site.store('mod_wiki:locks', () => []);

export const fileArea = (subwiki: Subwiki): string => `${context.module(subwiki.module)}/mod_wiki/attachments/${subwiki.id}`;

/** The place that a subwiki has, whether it exists or not. */
export type Place = Omit<Subwiki, 'id'>;

export const findSubwiki = (site: SiteState, { module, group, user }: Place): Subwiki | undefined =>
    subwikisOf(site).find((entry) => entry.module === module && entry.group === group && entry.user === user);

export function openSubwiki(site: SiteState, place: Place, id = site.newId()): Subwiki {
    const existing = findSubwiki(site, place);
    if (existing) {
        return existing;
    }
    const subwiki = { id, ...place };
    subwikisOf(site).push(subwiki);

    return subwiki;
}

/** All places of a wiki that the user may know of. */
export function placesFor(call: Call, module: Module): Place[] {
    const { site, user } = call;
    const teaches = site.teaches(user, module.course);
    const { individual } = settingsOf(module);
    const all = site.courses.get(module.course)!.groups;
    const usesGroups = module.groupmode !== GroupMode.none;
    const groups = all.filter(({ members }) => teaches || module.groupmode === GroupMode.visible || members.has(user.id));
    if (!individual) {
        const shared = !usesGroups || teaches || module.groupmode === GroupMode.visible ? [0] : [];

        return [...shared, ...(usesGroups ? groups.map(({ id }) => id) : [])].map((group) => ({
            module: module.id,
            group,
            user: 0,
        }));
    }
    if (usesGroups) {
        return groups.flatMap(({ id, members }) =>
            [...members].map((member) => ({ module: module.id, group: id, user: member })),
        );
    }
    const members = teaches ? site.membersOf(module.course).map((member) => member.user) : [user.id];

    return members.map((member) => ({ module: module.id, group: 0, user: member }));
}

export function mayWrite(call: Call, place: Place): boolean {
    const module = call.site.modules.get(place.module)!;
    if (call.site.teaches(call.user, module.course)) {
        return true;
    }
    const group = call.site.courses.get(module.course)!.groups.find(({ id }) => id === place.group);

    return (
        (!place.user || place.user === call.user.id) &&
        (group ? group.members.has(call.user.id) : module.groupmode === GroupMode.none || !!settingsOf(module).individual)
    );
}

export const mayAdd = (call: Call, module: Module): boolean =>
    !settingsOf(module).editOnly || call.site.teaches(call.user, module.course);

/** The place that is asked for, if the user may read it. A group of -1 is the one in which the user is at the moment. */
export function placeOf(call: Call, module: Module, group: number, user: number): Place {
    const places = placesFor(call, module);
    const wanted = places.filter((place) => (group < 0 || place.group === group) && (!user || place.user === user));
    const place = wanted.find((entry) => user || !entry.user || entry.user === call.user.id);
    if (!place) {
        throw new SiteError('cannotviewpage', 'You can not view this wiki.');
    }

    return place;
}

/** A page that the user may read. */
export function readable(call: Call, pageId: number): Page {
    const page = pagesOf(call.site).find(({ id }) => id === pageId);
    if (!page) {
        throw new SiteError('incorrectpageid', 'The page ID is incorrect.');
    }
    const module = call.module(page.subwiki.module, 'wiki');
    placeOf(call, module, page.subwiki.group, page.subwiki.user);

    return page;
}

/** Locks a page for the user, or goes on doing so. Refuses while somebody else edits the same. */
export function lock(call: Call, page: Page, section: string): void {
    const locks = locksOf(call.site);
    const others = locks.filter(
        (entry) =>
            entry.page === page.id &&
            entry.user !== call.user.id &&
            entry.until > now() &&
            (!section || !entry.section || entry.section === section),
    );
    if (others.length) {
        throw new SiteError('pageislocked', 'This page is being edited by somebody else at the moment.');
    }
    unlock(call, page, section);
    locks.push({ page: page.id, section, user: call.user.id, until: now() + LOCK });
}

export function unlock(call: Call, page: Page, section: string): void {
    const locks = locksOf(call.site);
    const own = locks.findIndex((entry) => entry.page === page.id && entry.user === call.user.id && entry.section === section);
    if (own >= 0) {
        locks.splice(own, 1);
    }
}

const HEADING = /<h([1-3])[^>]*>(.*?)<\/h\1>/gs;

/** Where a section begins and ends: at the next heading that is not below its own. */
export function findSection(source: string, name: string): [number, number] {
    const headings = [...source.matchAll(HEADING)];
    const place = headings.findIndex(([, , title]) => plainText(title) === name);
    if (place < 0) {
        throw new SiteError('invalidsection', 'Invalid section.');
    }
    const level = Number(headings[place][1]);
    const next = headings.slice(place + 1).find(([, own]) => Number(own) <= level);

    return [headings[place].index, next?.index ?? source.length];
}

/** A page as people read it: with a table of contents, ways to edit its sections, and links to other pages. */
export function show(call: Call, page: Page): string {
    const mayEdit = mayWrite(call, page.subwiki);
    const contents: string[] = [];
    const withHeadings = page.source.replace(HEADING, (_all, level: string, title: string) => {
        const place = contents.length + 1;
        const name = plainText(title);
        contents.push(
            `<p class="wiki-toc-section wiki-toc-section-${level}">${place}. <a href="#toc-${place}">${escapeHtml(name)}</a></p>`,
        );
        const edit = `<a href="edit.php?pageid=${page.id}&amp;section=${encodeURIComponent(name).replaceAll('%20', '+')}" class="wiki_edit_section">[edit]</a>`;

        return `<h${level}><a name="toc-${place}"></a>${title} ${mayEdit ? edit : ''}</h${level}>`;
    });
    const linked = withHeadings.replace(/\[\[(.+?)\]\]/g, (_all, title: string) => {
        const text = plainText(title);
        const other = pagesOf(call.site).find((entry) => entry.subwiki === page.subwiki && entry.title === text);

        return other
            ? `<a href="${call.url}/mod/wiki/view.php?pageid=${other.id}" class="wiki_entry">${title}</a>`
            : `<a href="create.php?swid=${page.subwiki.id}&amp;title=${encodeURIComponent(text).replaceAll('%20', '+')}&amp;action=new" class="wiki_newentry">${title}</a>`;
    });
    const toc = contents.length
        ? `<div class="wiki-toc"><p class="wiki-toc-title">Table of contents</p>${contents.join('')}</div>`
        : '';

    return call.text(toc + linked, fileArea(page.subwiki));
}

/** Tells everybody's devices that there is something new to read. */
export function noteChange(call: Call, { subwiki }: Page): void {
    const { course } = call.site.modules.get(subwiki.module)!;
    call.site.membersOf(course).forEach(({ user }) => call.site.noteUpdate(user, subwiki.module, 'pages'));
}
