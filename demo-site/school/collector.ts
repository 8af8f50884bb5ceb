/*
 * Fills the site with 400 courses for one owner, built in loops from running numbers. The loops
 * call `newCourse`, open a section with `in`, and then add activities directly or through
 * `activity`, which derives kind, files, completion and indent from the number alone, so a number
 * gives the same kind of activity in each course. Course ids run without a gap from 1001 to 1400,
 * which the enrolment loop at the end relies on: it counts through the ids instead of collecting
 * the courses.
 */
import { CompletionTracking } from '../../src/core/course/constants.ts';
import { modulesOf } from '../courses.ts';
import { day, hour, now, type SiteState, type User } from '../state.ts';
import { newCourse, type CourseBuilder } from './build.ts';
import { cover, postcard, type Cover } from './drawings.ts';
import { h, items, p, picture } from './text.ts';

/**
 * Combined with the forms below by number: the last digit picks the subject, the tens pick the
 * form.
 */
const subjects = ['Algebra', 'Botany', 'Chemistry', 'Drawing', 'Economics', 'Film', 'Geology', 'History', 'Italian', 'Jazz'];
const forms = [
    'for beginners',
    'in practice',
    'in ten weeks',
    'from scratch',
    'for the curious',
    'revisited',
    'workshop',
    'at home',
];
const covers: Cover[] = ['shore', 'curve', 'compass', 'laboratory', 'camera', 'words', 'kitchen', 'books'];
/**
 * Read in a circle of twelve by `activity`, where the repeats make pages the commonest kind.
 * Number 14 has index 2 and becomes a resource; number 21 has index 9 and becomes a label.
 */
const kinds = ['page', 'page', 'resource', 'page', 'folder', 'forum', 'url', 'page', 'quiz', 'label', 'assign', 'page'];

/** What a text may hold that should neither run nor take its neighbours along. */
const untidy = [
    p('This text is untidy on purpose. Each line ends with <strong>still here</strong>.'),
    p('A script: <script>document.body.innerHTML = "gone"</script> still here'),
    p(
        'A broken picture: <img src="@@PLUGINFILE@@/missing.png" onerror="document.body.innerHTML = \'gone\'" alt="missing"> still here',
    ),
    p('A link that is none: <a href="javascript:alert(1)">tap me</a> still here'),
    '<div style="position:fixed;inset:0;z-index:99999;background:#c8443a">A cover over everything</div>',
    p('<style>body { display: none !important }</style> still here'),
    '<p>Never closed: <b><i>bold <ul><li>one <li>two</ul> still here',
    '<iframe src="javascript:parent.document.body.remove()"></iframe><p>still here</p>',
    '</div></div></section></main><p>Closed what it never opened, still here</p>',
].join('\n');

/** Names that people, and attackers, give to files. */
const oddNames = [
    'C:\\notes.txt',
    'quote " and \' and `.txt',
    '<img src=x onerror=alert(1)>.txt',
    'été à la plage.txt',
    'e\u0301te\u0301 (two signs for one letter).txt',
    'rucksack 🎒.txt',
    'שלום עולם.txt',
    'harmless\u202Etxt.exe',
    '100% #1 ?a=b&c.txt',
    ' blanks at both ends .txt ',
    'no extension',
    '.hidden',
    `${'very '.repeat(45)}long.txt`,
];

/**
 * Makes 500 paragraphs, with a heading before each 25th step and a picture after each fifth. Index
 * 0 gives Part 1 and picture 1, index 495 gives picture 100, so the page needs the files
 * picture-1.svg to picture-100.svg attached beside it.
 */
const longText = (): string =>
    Array.from(
        { length: 500 },
        (_, i) =>
            (i % 25 ? '' : h(`Part ${i / 25 + 1}`)) +
            p(
                `Paragraph ${i + 1}. The longer a text is, the more it matters that the first line can be read at once, while the rest is still on its way.`,
            ) +
            (i % 5 ? '' : picture(`picture-${i / 5 + 1}.svg`, `Picture ${i / 5 + 1}`)),
    ).join('\n');

function activity(course: CourseBuilder, number: number): void {
    const modname = kinds[number % kinds.length];
    const title = `${modname === 'label' ? 'Note' : 'Activity'} ${number}`;
    // Looked up by kind; a kind without an entry gives undefined, which `add` turns into an empty
    // list.
    const files = {
        page: number % 3 ? [postcard(number)] : [],
        resource: [
            { name: `handout-${number}.txt`, mimetype: 'text/plain', content: Buffer.from(`Handout ${number}\n`.repeat(60)) },
        ],
        folder: [postcard(number), postcard(number + 1), postcard(number + 2)],
    }[modname];
    // The page names picture-N.svg under the same condition that attaches the postcard above, so
    // the two tests must stay alike. Multiples of three get a list instead.
    const content = {
        page:
            p(`This is activity ${number}.`) +
            (number % 3 ? picture(`picture-${number}.svg`, `Picture ${number}`) : items('short', 'simple')),
        url: `https://example.org/reading/${number}`,
    }[modname];
    // Content needs its fallback here: `add` spreads the options over its defaults, so an
    // undefined value would replace the empty string there. Multiples of four complete
    // automatically, and numbers such as 3, 10 and 17 are indented.
    course.add(modname, title, {
        files,
        content: content ?? '',
        intro: modname === 'label' ? p(`A note between the activities, number ${number}.`) : '',
        showIntro: modname === 'label',
        completion: number % 4 ? CompletionTracking.manual : CompletionTracking.automatic,
        indent: number % 7 === 3 ? 1 : 0,
    });
}

/** Courses for a user who has very many, some of them very long. Nobody else sees them. */
export function collection(site: SiteState, owner: User): void {
    const options = { category: 6, onlyFor: owner.id };
    const long = newCourse(site, 1001, 'C300', 'A course with 300 activities', { ...options, picture: cover('books') });
    long.in('')
        .add('page', 'A very long page', {
            files: Array.from({ length: 100 }, (_, i) => postcard(i + 1)),
            content: longText(),
        })
        .add('page', 'Untidy text', { content: untidy });
    // Starts at 3 because the two pages above are the first of the 300.
    for (let number = 3; number <= 300; number++) {
        // Chapters open at 3, 28, 53 and so on up to 278. For 28, 28 / 25 rounds up to 2, so
        // Chapter 1 holds 3 to 27.
        if (number % 25 === 3) {
            long.in(`Chapter ${Math.ceil(number / 25)}`, { summary: p('Twenty-five activities of several kinds.') });
        }
        activity(long, number);
    }

    // The due dates set after the loop lie seven hours apart: index 0 is 280 hours past, index 40
    // is now, and index 499 is 3,213 hours ahead.
    const longer = newCourse(site, 1002, 'C1000', 'A course with 1,000 activities', {
        ...options,
        picture: cover('compass'),
    });
    longer.in('');
    for (let number = 1; number <= 1000; number++) {
        if (number % 50 === 1) {
            longer.in(`Chapter ${Math.ceil(number / 50)}`);
        }
        activity(longer, number);
    }
    // Some of it is overdue, and there is something to do every few hours for months.
    modulesOf(longer.course)
        .filter(({ modname }) => modname !== 'label')
        .slice(0, 500)
        .forEach(({ settings }, index) => (settings['duedate'] = now() + (index - 40) * 7 * hour));

    const note = (name: string) => ({ name, mimetype: 'text/plain', content: Buffer.from(`${name}\n`) });
    newCourse(site, 1003, 'CFILES', 'A course full of files', { ...options, picture: cover('camera') })
        .in('')
        .add('folder', 'Two hundred pictures', { files: Array.from({ length: 200 }, (_, i) => postcard(i + 1)) })
        .add('folder', 'A thousand notes', { files: Array.from({ length: 1000 }, (_, i) => note(`note-${i + 1}.txt`)) })
        .add('folder', 'Files with odd names', { files: oddNames.map(note) });

    const short = newCourse(site, 1400, 'C60', 'A course with 60 activities', options);
    short.in('');
    for (let number = 1; number <= 60; number++) {
        activity(short, number);
    }

    // Names repeat after 80 numbers, so the full title carries the number too: 12 gives 'Chemistry
    // in practice (12)'. The remainder by five moves the dates in steps of 60 days: 0 ended 120
    // days ago, 3 starts today, 4 starts in 60 days.
    for (let number = 4; number < 400; number++) {
        const name = `${subjects[number % 10]} ${forms[Math.floor(number / 10) % 8]}`;
        newCourse(site, 1000 + number, `C${number}`, `${name} (${number})`, {
            ...options,
            summary: p(`${name}, with a little of everything.`),
            ...(number % 3 ? { picture: cover(covers[number % 8]) } : {}),
            startdate: now() + ((number % 5) - 3) * 60 * day,
            enddate: now() + ((number % 5) - 2) * 60 * day,
        })
            .in('')
            .add('page', 'Welcome', { content: p(`Welcome to ${name}.`) });
    }
    for (let number = 1; number <= 400; number++) {
        site.enrol(owner.id, 1000 + number);
    }
}
