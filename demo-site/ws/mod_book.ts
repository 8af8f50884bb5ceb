import { activityRecord, activitiesOf, contentsEntry, listFiles, viewActivity } from '../activities.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import type { Attachment } from '../school/build.ts';

const chapter = (id: number, title: string, text: string): Attachment => ({
    name: 'index.html',
    mimetype: 'text/html',
    folder: `/${id}/`,
    content: Buffer.from(`<h3>${title}</h3><p>${text}</p>`),
});

/** The files of the book of the workbench, in chapters and a chapter below one. */
export const part: Part = {
    contents: (call, module) => [
        contentsEntry(module, [
            {
                title: 'Before you go',
                href: '1/index.html',
                level: 0,
                hidden: 0,
                subitems: [{ title: 'What to pack', href: '2/index.html', level: 1, hidden: 0, subitems: [] }],
            },
            { title: 'On the shore', href: '3/index.html', level: 0, hidden: 0, subitems: [] },
        ]),
        ...listFiles(call, module),
    ],
    school(school) {
        school.addFiles('A book', [
            chapter(1, 'Before you go', 'Look up the tide, and tell somebody where you are.'),
            chapter(2, 'What to pack', 'Boots, a warm jacket and a pencil.'),
            chapter(3, 'On the shore', 'Turn stones back as you found them.'),
        ]);
    },
};

export const mod_book_get_books_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    books: activitiesOf(call, 'book', courseids).map((module) => ({
        ...activityRecord(call, module),
        numbering: 1,
        navstyle: 2,
        customtitles: 0,
        revision: module.revision,
        timemodified: module.timemodified,
    })),
    warnings: [],
}));

export const mod_book_view_book = fn({ bookid: int, chapterid: optional(int, 0) }, (call, { bookid }) =>
    viewActivity(call, 'book', bookid),
);
