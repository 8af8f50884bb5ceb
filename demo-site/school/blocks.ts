import type { Block, SiteState } from '../state.ts';
import { p, table } from './text.ts';

/**
 * Entries that bring their own `<li`, as those of `post` and `present` do for the sake of their
 * classes, are kept as they are, and others are wrapped: "a" becomes "<li>a</li>". The check looks
 * at the very first characters, so an item that began with a space would be wrapped a second time.
 */
const list = (name: string, ...entries: string[]): string =>
    `<ul class="${name}">${entries.map((entry) => (entry.startsWith('<li') ? entry : `<li>${entry}</li>`)).join('')}</ul>`;

/**
 * The weight becomes a class, so 20 gives "s20", and nothing here checks its range; 0 is used as
 * well. Names go unchanged into both the address and the label, so they should be plain words that
 * need no encoding. The links begin with `<a`, which leaves it to `list` to wrap them.
 */
const cloud = (...tags: [name: string, weight: number][]): string =>
    list(
        'inline-list',
        ...tags.map(([name, weight]) => `<a href="@@SITE@@/tag/index.php?tag=${name}" class="s${weight}">${name}</a>`),
    );

/**
 * Returns a whole list item, which the entry for badges puts straight into its own `<ul>`. The
 * name is inserted as HTML, so a sign such as `&` has to be written as an entity.
 */
const badge = (name: string): string =>
    `<li><a href="@@SITE@@/badges/badge.php"><img src="@@SITE@@/theme/image.php/u/f1.svg" class="badge-image" width="60" alt="">` +
    `<span class="badge-name">${name}</span></a></li>`;

/**
 * The id goes into both the link to the person and the link to write to them, so the two always
 * lead to the same one. The entry for online users counts ids from 2 in the order of its names:
 * Ada Brook gets 2 and Yuki Mori 7. Putting a name in the middle therefore shifts the ids of those
 * after it.
 */
const present = (name: string, id: number): string =>
    `<li class="listentry"><div class="user"><a href="@@SITE@@/user/view.php?id=${id}&amp;course=1">` +
    `<img src="@@SITE@@/theme/image.php/u/f1.svg" class="userpicture" width="16" height="16" alt=""> ${name}</a></div>` +
    `<div class="message"><a href="@@SITE@@/message/index.php?id=${id}">Message</a></div>` +
    '<div class="uservisibility"><a href="@@SITE@@/">Hide</a></div></li>';

/**
 * Serves both the news and the recent activity, so `date` is free text: "3 March" in one, "9:24"
 * in the other. Each post links to the same discussion, whatever its subject. The item carries the
 * class "post" itself, and it must remain the outermost element for `list` to leave it unwrapped.
 */
const post = (date: string, author: string, subject: string): string =>
    `<li class="post"><div class="head clearfix"><div class="date">${date}</div><div class="name">${author}</div></div>` +
    `<div class="info"><a href="@@SITE@@/mod/forum/discuss.php?d=1">${subject}</a></div></li>`;

/** Every type of block that sites come with, as it looks to somebody who put them all in one place. */
const all: Omit<Block, 'id'>[] = [
    { name: 'myoverview', title: 'Course overview', content: '' },
    { name: 'timeline', title: 'Timeline', content: '' },
    { name: 'recentlyaccesseditems', title: 'Recently accessed items', content: '' },
    { name: 'recentlyaccessedcourses', title: 'Recently accessed courses', content: '' },
    { name: 'starredcourses', title: 'Starred courses', content: '' },
    { name: 'activity_modules', title: 'Activities', content: '' },
    { name: 'site_main_menu', title: 'Main menu', content: '' },
    { name: 'html', title: '', content: p('A text <strong>without a title</strong>, since its author gave it none.') },
    { name: 'html', title: 'The boat shed', content: p('Open until five. Jonas has the key.'), footer: 'Ask at the office.' },
    { name: 'calendar_month', title: 'Calendar', content: '' },
    { name: 'calendar_upcoming', title: 'Upcoming events', content: '' },
    { name: 'private_files', title: 'Private files', content: '' },
    { name: 'lp', title: 'Learning plans', content: '' },
    { name: 'comments', title: 'Comments', content: '' },
    { name: 'completionstatus', title: 'Course completion status', content: '' },
    { name: 'selfcompletion', title: 'Self completion', content: '' },
    {
        name: 'news_items',
        title: 'News',
        content: list(
            'unlist',
            post('3 March', 'Ada Brook', 'The harbour walk begins at nine'),
            post('1 March', 'Ada Brook', 'Boots'),
        ),
        footer:
            '<a href="@@SITE@@/mod/forum/view.php?f=1">Older topics ...</a> <a href="@@SITE@@/mod/forum/post.php">Add a topic</a> ' +
            '<a href="@@SITE@@/mod/forum/subscribe.php">Subscribe</a>',
    },
    {
        name: 'activity_results',
        title: 'Results',
        content: table(
            ['', 'Name', 'Grade'],
            ['1.', 'Mina Okafor', '98%'],
            ['2.', 'A very long name that needs a line of its own', '91%'],
        )
            .replace('<table>', '<table class="grades"><caption>The two best in A quiz</caption>')
            .replaceAll(
                /<td>([^<]*)<\/td><td>([^<]*)<\/td><td>/g,
                '<td class="number">$1</td><td class="name">$2</td><td class="grade">',
            ),
    },
    {
        name: 'badges',
        title: 'Latest badges',
        content: `<ul class="badges">${badge('First limpet')}${badge('Reads the tide')}</ul>`,
    },
    {
        name: 'blog_menu',
        title: 'Blog menu',
        content: list(
            'list',
            '<a href="@@SITE@@/blog/index.php">View all my entries</a>',
            '<a href="@@SITE@@/blog/edit.php">Add an entry</a>',
        ),
        footer: '<form><input type="text" name="search"><button>Search</button></form>',
    },
    {
        name: 'blog_tags',
        title: 'Blog tags',
        content: cloud(['shore', 20], ['storm', 14], ['limpet', 9], ['boots', 5], ['rope', 1]),
    },
    {
        name: 'blog_recent',
        title: 'Recent blog entries',
        content: list('list', '<a href="@@SITE@@/blog/index.php?entryid=2">A storm changed the beach</a>'),
    },
    {
        name: 'glossary_random',
        title: 'Word of the day',
        content: '<h3>Neap tide</h3>' + p('The smallest tide, around the half moon.'),
    },
    {
        name: 'online_users',
        title: 'Online users',
        content:
            '<div class="info">6 online users (last 5 minutes)</div>' +
            list(
                'list',
                ...['Ada Brook', 'Mina Okafor', 'Jonas Reed', 'Lea Sommer', 'Omar Haddad', 'Yuki Mori'].map((name, index) =>
                    present(name, index + 2),
                ),
            ),
    },
    {
        name: 'recent_activity',
        title: 'Recent activity',
        content:
            '<div class="activitydate">Activity since yesterday, 9:00</div><div class="activityhead"><a href="@@SITE@@/course/recent.php">Full report</a></div>' +
            list('unlist', post('9:24', 'Mina Okafor', 'Where is the rope?'), post('8:02', 'Jonas Reed', 'In the boat shed')),
    },
    {
        name: 'rss_client',
        title: '',
        content: list(
            'list',
            '<a href="https://example.org/1">High water at 9:24</a>',
            '<a href="https://example.org/2">Wind from the north-west</a>',
        ),
    },
    {
        name: 'tags',
        title: 'Tags',
        content: `<div class="tag_cloud">${cloud(['shore', 20], ['harbour', 12], ['rope', 6], ['boots', 3], ['chalk', 0])}</div>`,
    },
];

/** New blocks of these types, or of all that there are, in the order of the list. */
export const newBlocks = (site: SiteState, names?: string[]): Block[] =>
    (names ? names.flatMap((name) => all.filter((block) => block.name === name)) : all).map((block, index) => ({
        ...block,
        id: site.idFor('block', block.name, index),
    }));
