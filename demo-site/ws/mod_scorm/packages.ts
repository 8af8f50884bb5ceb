/*
 * Builds a playable course package in memory, and describes what such a package contains.
 * makePackage writes the pages, the style, the lessons as a script and the player into a zip; the
 * trees of organisations at the end stand in for a manifest and are listed by the web service. The
 * two halves meet in plays, which holds either a key of lessons or the path of a file in the zip.
 * A player page reads its key from the address, looks for the SCORM interface in the windows
 * around it, and reports through that.
 */
import { strToU8, zipSync } from 'fflate';

import type { Attachment } from '../../school/build.ts';
import { pdf } from '../../school/documents.ts';

/** How an object of a package speaks to whoever plays it. */
type Manner =
    /** Commits each page, and finishes when its window closes. */
    | 'careful'
    /** Sets values and never says that they are to be kept. */
    | 'careless'
    /** Says all of it only when its window closes. */
    | 'late';

/**
 * Travels to the browser as JSON, so it can hold plain data only.
 */
interface Lesson {
    title: string;
    /**
     * The player counts from 0 and shows the question once its page number equals the length: with
     * three pages, that is page 3. The same number is kept as the lesson's location, so a lesson
     * resumes where it was left.
     */
    pages: string[];
    /**
     * Any answer ends in a score: the first one reports 100 and "passed", every other one 20 and
     * "failed". The question can be answered again, and each answer is added as a further
     * interaction.
     */
    question?: string;
    /** The first one is right. */
    answers?: string[];
    /**
     * Absent in the lessons that commit as they go: the player calls Commit only where this is
     * empty. With "late", values wait in a list until the page is hidden and are then set in their
     * order, just before Finish.
     */
    manner?: Manner;
}

/**
 * The keys are what an item's plays refers to and what appears in the address after ?lesson=, so
 * renaming one means changing the items too.
 */
const lessons: Record<string, Lesson> = {
    safety: {
        title: 'Safe on the shore',
        pages: [
            'Look at the tide table before you go. The sea comes back faster than you walk.',
            'Tell somebody where you go, and when you will be back.',
            'Turn stones back the way they lay. Somebody lives under them.',
        ],
        question: 'The water rises around the rock that you stand on. What do you do?',
        answers: ['Go back to the beach at once', 'Wait until it falls again'],
    },
    boots: {
        title: 'What to wear',
        pages: [
            'Boots that hold on wet rock, and a jacket that the wind does not get through.',
            'Gloves, if the mussels are sharp.',
        ],
        question: 'Which shoes are right?',
        answers: ['Boots with a rough sole', 'New white trainers'],
    },
    buckets: {
        title: 'What to take along',
        pages: ['A bucket, a lens, and a notebook with a pencil: ink runs.'],
        question: 'Why a pencil?',
        answers: ['Ink runs in the rain', 'Crabs are afraid of ink'],
        manner: 'late',
    },
    notes: {
        title: 'What to write down',
        pages: ['The place, the time, and how high the water stood.', 'What you saw, and how many of them.'],
        question: 'What comes first?',
        answers: ['The place and the time', 'The names of all visitors'],
        manner: 'careless',
    },
    test: {
        title: 'Are you ready?',
        pages: ['Two of the three parts are behind you.'],
        question: 'What do you look at before you go?',
        answers: ['The tide table', 'The clock of the church'],
    },
};

const style = `body { max-width: 34rem; margin: 0 auto; padding: 1.25rem; font: 1.05rem/1.6 system-ui, sans-serif; color: #20303a; background: #fff }
h1 { font-size: 1.4rem } button { margin: 0 .5rem .5rem 0; padding: .7rem 1.1rem; border: 1px solid #2a6f7f; border-radius: .5rem;
background: #fff; color: #1d5462; font: inherit } button:disabled { opacity: .4 } .quiet { color: #5b6b74 }`;

// As authoring tools write it: it looks for the interface in the windows around, and finishes while its own closes.
const script = `
const find = (from) => { let at = from; for (let i = 0; i < 7 && !at.API && at.parent !== at; i++) at = at.parent; return at.API; };
const api = find(window) || (window.opener && find(window.opener));
const lesson = lessons[new URLSearchParams(location.search).get('lesson')];
const began = Date.now();
const call = (name, ...values) => api ? api['LMS' + name](...values) : '';
const set = (name, value) => { if (lesson.manner !== 'late') call('SetValue', name, value); else late.push([name, value]); };
const commit = () => (lesson.manner ? '' : call('Commit', ''));
const late = [];
const at = (id) => document.getElementById(id);
call('Initialize', '');
let page = Number(call('GetValue', 'cmi.core.lesson_location')) || 0;
if (call('GetValue', 'cmi.core.lesson_status') === 'not attempted') set('cmi.core.lesson_status', 'incomplete');
const show = () => {
    const isLast = page >= lesson.pages.length;
    at('title').textContent = lesson.title;
    at('text').textContent = isLast ? lesson.question : lesson.pages[page];
    at('place').textContent = api ? (isLast ? 'The question' : 'Page ' + (page + 1) + ' of ' + lesson.pages.length) : 'Nothing is kept.';
    at('back').disabled = !page;
    at('next').hidden = isLast;
    at('answers').hidden = !isLast;
};
const go = (to) => { page = to; set('cmi.core.lesson_location', page); set('cmi.suspend_data', 'page=' + page); commit(); show(); };
at('back').onclick = () => go(page - 1);
at('next').onclick = () => go(page + 1);
const name = call('GetValue', 'cmi.core.student_name');
at('who').textContent = name ? 'For ' + name : '';
(lesson.answers || []).forEach((answer, index) => {
    const button = document.createElement('button');
    button.textContent = answer;
    button.onclick = () => {
        const count = Number(call('GetValue', 'cmi.interactions._count')) || 0;
        set('cmi.interactions.' + count + '.id', 'question');
        set('cmi.interactions.' + count + '.type', 'choice');
        set('cmi.interactions.' + count + '.student_response', String(index));
        set('cmi.interactions.' + count + '.result', index ? 'wrong' : 'correct');
        set('cmi.core.score.min', 0);
        set('cmi.core.score.max', 100);
        set('cmi.core.score.raw', index ? 20 : 100);
        set('cmi.core.lesson_status', index ? 'failed' : 'passed');
        commit();
        at('result').textContent = index ? 'No. Read it once more.' : 'That is right.';
    };
    at('answers').append(button);
});
show();
let isOver = false;
const leave = () => {
    if (isOver) return;
    isOver = true;
    late.forEach(([name, value]) => call('SetValue', name, value));
    call('SetValue', 'cmi.core.session_time', new Date(Date.now() - began).toISOString().slice(11, 19));
    call('SetValue', 'cmi.core.exit', page < lesson.pages.length ? 'suspend' : '');
    if (lesson.manner !== 'careless') call('Finish', '');
};
addEventListener('pagehide', leave);
`;

/**
 * The body goes in as it is. The path of the style is relative, so these pages have to lie at the
 * top of the package.
 */
const html = (body: string) =>
    `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>Course</title>` +
    `<link rel="stylesheet" href="shared/style.css">${body}</html>`;

/** @param edition What the first page says besides, so that a new version of the package can be told from the old one. */
export function makePackage(name: string, edition = ''): Attachment {
    // In the lesson page the order of the scripts matters: lessons.js defines the constant that
    // lesson.js reads as soon as it runs. Both stand after the elements, because the player looks
    // them up by id at once.
    const files = {
        'welcome.html': html(`<h1>Welcome to the shore</h1><p>Read on with the next part.</p><p class="quiet">${edition}</p>`),
        'lesson.html': html(
            `<h1 id="title"></h1><p id="who" class="quiet"></p><p id="text"></p><p id="answers" hidden></p><p id="result" role="status"></p>` +
                `<button id="back">Back</button><button id="next">Next</button><p class="quiet"><span id="place"></span> ${edition}</p>` +
                `<script src="shared/lessons.js"></script><script src="shared/lesson.js"></script>`,
        ),
        'shared/lessons.js': `const lessons = ${JSON.stringify(lessons)};`,
        'shared/lesson.js': script,
        'shared/style.css': style,
    };
    const texts = Object.entries(files).map(([path, text]) => [path, strToU8(text)] as const);
    // An item of manyObjects plays this file by its encoded path, ./more/tide%20table.pdf, so the
    // name has to change in both places.
    const { content } = pdf('tide table.pdf', 'When the sea comes back', ['Monday: 6.10 and 18.35', 'Tuesday: 6.55 and 19.20']);
    // A fixed date, because a zip records the time of each file: with the current one, the same
    // contents would get a new hash whenever they are packed.
    const zipped = zipSync({ ...Object.fromEntries(texts), 'more/tide table.pdf': content }, { mtime: '2020-09-24' });

    return { name, mimetype: 'application/zip', content: Buffer.from(zipped) };
}

/** An item of a package, as its manifest lists it. */
export interface Item {
    /**
     * Names the item for its children, as their parent, and in the prerequisites of other items.
     */
    identifier: string;
    title: string;
    /** Name of one of the lessons, or of a file that reports nothing. */
    plays?: string;
    /**
     * Handed on as text among the computed values; whoever plays the package has to evaluate it.
     */
    prerequisites?: string;
    /**
     * The score needed to pass, sent as text among the defaults. An item without it sends no such
     * element.
     */
    mastery?: string;
    /**
     * Only turns isvisible to "false"; the item is still listed and keeps its number.
     */
    isHidden?: boolean;
    /**
     * A chapter has these and plays nothing.
     */
    items?: Item[];
}

/**
 * Shares identifier, title and items with Item, so scoesOf can walk it as the topmost item.
 */
export interface Organization {
    identifier: string;
    title: string;
    items: Item[];
}

/**
 * The default of every activity. It becomes two entries, the organisation and its one object, and
 * the sample attempt of the school relies on that order.
 */
export const oneObject: Organization[] = [
    {
        identifier: 'only',
        title: 'Safe on the shore',
        items: [{ identifier: 'safety', title: 'Safe on the shore', plays: 'safety', mastery: '80' }],
    },
];

/**
 * Becomes eleven entries, numbered depth first: "whole" is 1, "chapter" 4, its "buckets" 5,
 * "short" 9 and "tides" 11. New items belong at the very end if stored reports are to keep their
 * objects. "boots" and "secret" play the same lesson but have ids of their own, so what is
 * reported for one does not show up in the other. The prerequisite of "test" asks for any two of
 * the three named.
 */
export const manyObjects: Organization[] = [
    {
        identifier: 'whole',
        title: 'The whole course',
        items: [
            { identifier: 'welcome', title: 'Welcome', plays: 'welcome.html' },
            { identifier: 'boots', title: 'What to wear', plays: 'boots' },
            {
                identifier: 'chapter',
                title: 'Work on the shore',
                items: [
                    { identifier: 'buckets', title: 'What to take along', plays: 'buckets', prerequisites: 'boots' },
                    {
                        identifier: 'notes',
                        title: 'What to write down',
                        plays: 'notes',
                        prerequisites: 'boots&amp;buckets<>"not attempted"',
                    },
                ],
            },
            { identifier: 'secret', title: 'For later', plays: 'boots', isHidden: true },
            {
                identifier: 'test',
                title: 'Are you ready?',
                plays: 'test',
                prerequisites: '2*{boots, buckets, notes}',
                mastery: '50',
            },
        ],
    },
    {
        identifier: 'short',
        title: 'In five minutes',
        items: [
            { identifier: 'quick', title: 'Safe on the shore', plays: 'safety' },
            { identifier: 'tides', title: 'Tide table', plays: './more/tide%20table.pdf' },
        ],
    },
];
