/*
 * Provides the contents of a demo book and the web service calls that list books and record a
 * view. Seeding stores the chapter tree under the module's id and writes one HTML page per chapter
 * into the file area that `chapterArea` names. `bookContents` later reads the same tree and the
 * same areas, so a book that was not seeded has no chapters. Hidden chapters are left out there,
 * when somebody asks, and not while seeding.
 */
import { activityRecord, activitiesOf, contentsEntry, listFiles, viewActivity } from '../activities.ts';
import type { Call } from '../call.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import { attach } from '../school/build.ts';
import { zonesOfTheShore } from '../school/drawings.ts';
import { p, picture } from '../school/text.ts';
import { context, type Module, type SiteState } from '../state.ts';

interface Chapter {
    id: number;
    title: string;
    text: string;
    tags?: string[];
    /** Whether only teachers see it. */
    isHidden?: boolean;
    /**
     * Keep to one level of nesting: the table of contents would go deeper, but seeding and the
     * list of files flatten a single level.
     */
    chapters?: Chapter[];
}

/**
 * The ids name both the file areas and the folders of the pages, so they must be unique within the
 * book.
 */
const shoreBook: Chapter[] = [
    {
        id: 11,
        title: 'Before you go',
        text: p('Look up the tide, and tell somebody where you are.', 'The next chapter tells what to take along.'),
        chapters: [
            { id: 12, title: 'What to pack', text: p('Boots, a warm jacket and a pencil.') },
            { id: 13, title: 'What the harbour master says', text: p('Ask Jonas first.'), isHidden: true },
            {
                id: 14,
                title: 'What to leave at home, even if everybody else brings it and nobody ever complained',
                text: p('Music. The birds were there first.'),
            },
        ],
    },
    {
        id: 15,
        title: 'On the shore',
        text: p('Turn stones back as you found them.') + picture('pictures/zones-of-the-shore.svg', 'The zones of the shore'),
        tags: ['shore'],
    },
    { id: 16, title: 'Back home', text: p('Rinse your boots, and write down what you saw while you remember it.') },
];

const chapterArea = (module: Module, { id }: Chapter) => `${context.module(module.id)}/mod_book/chapter/${id}`;

const booksOf = (site: SiteState) => site.store('mod_book', () => new Map<number, Chapter[]>());

const tagRecord = (name: string, contextId: number) => ({
    id: 1,
    name,
    rawname: name,
    isstandard: false,
    tagcollid: 1,
    taginstanceid: 1,
    taginstancecontextid: contextId,
    itemid: 1,
    ordering: 0,
    flag: 0,
});

/** The table of contents, and each chapter in a folder of its own. */
function bookContents(call: Call, module: Module) {
    const isSeen = ({ isHidden }: Chapter) => !isHidden || call.site.teaches(call.user, module.course);
    // Calls itself for inner chapters with the level raised by one: chapter 11 has level 0,
    // chapter 12 has level 1. The `href` must match the folder that the files get below.
    const nodes = (chapters: Chapter[], level = 0): unknown[] =>
        chapters.filter(isSeen).map(({ id, title, isHidden, chapters: inner = [] }) => ({
            title,
            href: `${id}/index.html`,
            level,
            hidden: isHidden ? '1' : '0',
            subitems: nodes(inner, level + 1),
        }));
    const chapters = booksOf(call.site).get(module.id) ?? [];
    // The id in front keeps pages apart that are all called `index.html`: a file in `/pictures/`
    // of chapter 15 is listed in `/15/pictures/`. Only the page itself carries the title and the
    // tags.
    const files = chapters
        .flatMap((chapter) => [chapter, ...(chapter.chapters ?? [])])
        .filter(isSeen)
        .flatMap((chapter) =>
            listFiles(call, module, chapterArea(module, chapter)).map((file) => ({
                ...file,
                filepath: `/${chapter.id}${file.filepath}`,
                ...(file.filename === 'index.html' && {
                    content: chapter.title,
                    tags: (chapter.tags ?? []).map((name) => tagRecord(name, context.module(module.id))),
                }),
            })),
        );

    return [contentsEntry(module, nodes(chapters)), ...files];
}

export const part: Part = {
    contents: bookContents,
    school(school) {
        const module = school.activity('A book');
        // The array is stored without a copy, so a change to a chapter would show in every site
        // seeded from it.
        booksOf(school.site).set(module.id, shoreBook);
        for (const chapter of shoreBook.flatMap((entry) => [entry, ...(entry.chapters ?? [])])) {
            // Without the placeholder the address of a picture is relative to the page, which is
            // why the drawing is attached in `/pictures/` next to it.
            const content = Buffer.from(`<h3>${chapter.title}</h3>${chapter.text.replaceAll('@@PLUGINFILE@@/', '')}`);
            attach(school.site, chapterArea(module, chapter), [
                { name: 'index.html', mimetype: 'text/html', content },
                ...(chapter.text.includes(zonesOfTheShore.name) ? [{ ...zonesOfTheShore, folder: '/pictures/' }] : []),
            ]);
        }
    },
};

/**
 * The module's own settings are spread last, so they win over fixed values such as `numbering`.
 */
export const mod_book_get_books_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    books: activitiesOf(call, 'book', courseids).map((module) => ({
        ...activityRecord(call, module),
        numbering: 1,
        navstyle: 2,
        customtitles: 0,
        revision: module.revision,
        timemodified: module.timemodified,
        ...module.settings,
    })),
    warnings: [],
}));

export const mod_book_view_book = fn({ bookid: int, chapterid: optional(int, 0) }, (call, { bookid }) =>
    viewActivity(call, 'book', bookid),
);
