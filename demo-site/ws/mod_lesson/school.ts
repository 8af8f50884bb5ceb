/*
 * Fills the demo school with lessons and with traces of people who have used them. One long set of
 * pages serves two lessons that differ in how they are scored; the others are short and each show
 * a setting such as a password, a time limit or a date. fillSchool adds them all first, because it
 * then looks activities up by name to attach clocks, a file and retakes. Pages lead to one another
 * by title or by a word such as nextPage, so renaming a page means changing each jump that names
 * it.
 */
import { LESSON_OTHER_ANSWERS } from '../../../src/addon/mod/lesson/constants.ts';
import { CompletionTracking } from '../../../src/core/course/constants.ts';
import type { School } from '../../school/build.ts';
import { p } from '../../school/text.ts';
import { context, day, hour, now } from '../../state.ts';
import { type LessonSettings, type PageText, pagesOf } from './pages.ts';
import { beginRetake, givenUpStarts, scoreOf } from './retakes.ts';

/** A lesson with every kind of page, and every kind of way between them. */
const harbour: PageText[] = [
    {
        title: 'Into the harbour',
        kind: 'branchTable',
        contents: p('You come in from the sea, and it is getting dark. What do you look at first?'),
        inMenu: true,
        answers: [
            { text: 'The lights', to: 'What the lights say' },
            { text: 'The charts', to: 'nextPage' },
            { text: 'I know it all', to: 'endOfLesson' },
        ],
    },
    {
        title: 'On the chart',
        kind: 'numerical',
        contents: p('The chart says 3.5 m, the tide gives you 1.5 m more. How deep is the water, in metres?'),
        answers: [
            { text: '4.9:5.1', response: p('Enough for your boat.'), score: 2 },
            { text: LESSON_OTHER_ANSWERS, response: p('Add the two.'), to: 'thisPage' },
        ],
    },
    {
        title: 'Back to the start?',
        kind: 'trueFalse',
        contents: p('At low tide the water is deeper than the chart says.'),
        answers: [
            { text: 'True', to: 'On the chart', response: p('Look at the chart once more.') },
            { text: 'False', score: 1 },
        ],
    },
    {
        title: 'What the lights say',
        kind: 'branchTable',
        contents: p('Red is on your left, green on your right, if you come <em>home</em>.'),
        inMenu: true,
        answers: [
            { text: 'Ask me something', to: 'randomPage' },
            { text: 'Ask me all of it', to: 'unseenBranchPage' },
        ],
    },
    {
        title: 'Port side',
        kind: 'multichoice',
        contents: p('Which colour has the light on the port side?'),
        answers: [
            { text: p('Red'), score: 1, to: 'unseenBranchPage' },
            { text: p('Green'), response: p('That is starboard.'), to: 'thisPage' },
        ],
    },
    {
        title: 'Seen at night',
        kind: 'multichoice',
        option: true,
        contents: p('Which of these carry a light at night?'),
        answers: [
            { text: 'A ferry', response: 'Yes, many.', score: 1 },
            { text: 'A gull', response: 'It sleeps.', to: 'thisPage' },
            { text: 'A buoy', response: 'Most of them.', score: 1 },
        ],
    },
    { title: 'End of the lights', kind: 'endOfBranch', answers: [{ text: '', to: 'Three at random' }] },
    { title: 'Three at random', kind: 'cluster' },
    {
        title: 'The rope',
        kind: 'shortAnswer',
        contents: p('Which knot makes a loop that does not slip?'),
        answers: [
            { text: 'bowline*', score: 1, to: 'clusterJump' },
            { text: 'noose', response: p('That one slips, and not only on ships.'), to: 'thisPage' },
        ],
    },
    {
        title: 'The colour of the buoy',
        kind: 'shortAnswer',
        option: true,
        contents: p('What is the colour of a buoy that marks a danger in the midst of the water? Two words.'),
        answers: [
            { text: '(red|black) and (red|black)/i', score: 1, to: 'clusterJump' },
            { text: '++colou?r/i', response: p('Name the colours.'), to: 'thisPage' },
            { text: '--red and black', response: p('Look out of the window.'), to: 'thisPage' },
        ],
    },
    {
        title: 'Who does what?',
        kind: 'matching',
        contents: p('Who does what on board?'),
        answers: [
            { text: p('You know your crew.'), score: 1, to: 'clusterJump' },
            { text: p('The cook will not like that.'), to: 'thisPage' },
            { text: 'The cook', response: 'makes soup & bread' },
            { text: 'The mate', response: 'keeps the log' },
        ],
    },
    // Nothing leads to these two, which stand where a way out that only counts pages would end.
    {
        title: 'Another round?',
        kind: 'branchTable',
        contents: p('One more question?'),
        answers: [{ text: 'Yes', to: 'clusterJump' }],
    },
    { title: 'And another?', kind: 'branchTable', contents: p('And one more?'), answers: [{ text: 'Yes', to: 'clusterJump' }] },
    { title: 'Enough of that', kind: 'endOfCluster' },
    {
        title: 'In your own words',
        kind: 'essay',
        contents: p('What would you tell somebody who comes in here for the first time?'),
        answers: [{ text: '', score: 1 }],
    },
    {
        title: 'On land',
        kind: 'branchTable',
        contents: p('You are there. The soup is hot.'),
        inMenu: true,
        answers: [
            { text: 'Once more', to: 'Into the harbour' },
            { text: 'Go ashore', to: 'endOfLesson' },
        ],
    },
];

/**
 * The key is the name of the activity, and fillSchool finds two of them again by it, so the names
 * there have to change along. Both harbour lessons hold the same array of pages, so an edit to a
 * page shows in both. What differs is the score: a right answer to On the chart counts as one
 * right answer in the first, but brings 2 points in the one with custom set. The dates are
 * reckoned from the moment this module loads, which keeps last winter's lesson closed and next
 * spring's still to come.
 */
const lessons: Record<string, [intro: string, settings: Partial<LessonSettings>]> = {
    'Into the harbour at night': [
        'Take it along: it works on the ferry too.',
        {
            pages: harbour,
            grade: 20,
            allowofflineattempts: true,
            review: true,
            ongoing: true,
            progressbar: true,
            displayleft: true,
            maxattempts: 3,
            minquestions: 4,
            next: 'Every kind of question',
        },
    ],
    'Into the harbour, for points': [
        'The same way, but every answer has its own points.',
        { pages: harbour, grade: 20, allowofflineattempts: true, custom: true, ongoing: true, feedback: false },
    ],
    'The pilot’s lesson': [
        'The password is on the door of the pilots: <em>cormorant</em>.',
        { password: 'cormorant', allowofflineattempts: true, grade: 10 },
    ],
    'Ten minutes to low tide': ['The clock starts when you do.', { timelimit: 600, allowofflineattempts: true, grade: 10 }],
    'Only once': ['Think before you answer.', { retake: false, grade: 10, allowofflineattempts: true }],
    'The lesson of last winter': ['', { deadline: now() - 30 * day }],
    'The lesson of next spring': ['', { available: now() + 5 * day }],
};

/**
 * The order matters: the lessons have to exist before school.activity can find them, and a retake
 * needs the ids of pages and answers that belong to its lesson.
 */
export function fillSchool(school: School): void {
    const { site } = school;
    const course = school.course('SHORE').in('Lessons for the harbour');
    // An empty intro stays an empty string instead of becoming an empty paragraph.
    for (const [name, [intro, settings]] of Object.entries(lessons)) {
        course.add('lesson', name, { intro: intro && p(intro), completion: CompletionTracking.automatic, settings });
    }

    // Two starts twenty days ago, an hour apart, each ending at the moment it began. They are
    // pushed into the list that givenUpStarts keeps for this lesson and learner, apart from the
    // real retakes, so they neither count towards the number of a retake nor reach the reports.
    const started = now() - 20 * day;
    givenUpStarts(site, school.activity('Ten minutes to low tide'), school.user('student').id).push(
        { started, ended: started, isFinished: false },
        { started: started + hour, ended: started + hour, isFinished: false },
    );
    const night = school.activity('Into the harbour at night');
    site.addFile({
        area: `${context.module(night.id)}/mod_lesson/mediafile/0`,
        filepath: '/',
        filename: 'Harbour lights.txt',
        mimetype: 'text/plain',
        content: Buffer.from('Red, red, green.\n'),
    });

    // Somebody else has been there before.
    const others = site
        .membersOf(night.course)
        .filter(({ role, user }) => role === 'student' && user !== school.user('student').id);
    // Read through pagesOf rather than from harbour, since the retakes below need the ids of the
    // page and its answers, which the texts above do not have. The first numerical page is On the
    // chart.
    const question = pagesOf(site, night).find(({ kind }) => kind === 'numerical')!;
    // Up to three learners, fewer if the course has fewer. The first answers rightly and finishes,
    // the second answers wrongly and finishes, the third answers rightly and is still under way.
    // They began one, two and three days ago.
    for (const [index, { user }] of others.slice(0, 3).entries()) {
        const retake = beginRetake(site, night, user, now() - (index + 1) * day);
        const isRight = index !== 1;
        // Relies on the order in which the page lists its answers: the right one first, the
        // catch-all second. Swapped, the ids would contradict isRight.
        const [right, wrong] = question.answers;
        const time = retake.started + hour / 10;
        // Nothing judges this entry, so its fields have to agree by hand: 5 lies within 4.9:5.1
        // and 2 does not. scoreOf counts isRight in this lesson, but would go by the id of the
        // answer in one with custom points.
        retake.given.push({
            page: question.id,
            answer: (isRight ? right : wrong).id,
            isRight,
            text: isRight ? '5' : '2',
            isEssay: false,
            score: 0,
            time,
        });
        // Has to come before the grade, which is given to finished retakes alone. One answered
        // question out of at least four makes a total of 1 + 3 = 4, so the first learner gets 25
        // per cent and the second 0. The third keeps null, which the reports leave out of their
        // averages.
        Object.assign(retake, { ended: time + 60 * index, isFinished: index < 2, lastPage: question.id });
        retake.grade = retake.isFinished ? scoreOf(site, night, retake).grade : null;
    }
}
