/*
 * Fills the demo school with questionnaires and with answers to them. fillSchool gives one
 * existing activity its items, adds two more activities, and has answer hand in a response for
 * each chosen student through finish, so that they land in the store that responsesOf reads.
 * makeAnswers works out a response from the user's id and the position of the item rather than by
 * chance. An activity needs its items before answer runs for it, because itemsOf takes them from
 * its settings.
 */
import { MULTICHOICE_HIDENOSELECT } from '../../../src/addon/mod/feedback/constants.ts';
import { CompletionTracking } from '../../../src/core/course/constants.ts';
import { GroupMode } from '../../../src/core/course/providers/groups-constants.ts';
import type { School } from '../../school/build.ts';
import { addPerson } from '../../school/people.ts';
import { p } from '../../school/text.ts';
import { day, hour, now, type Module, type SiteState } from '../../state.ts';
import { between, choices, choicesOf, itemsOf, lookOf, rated, type Answers, type FeedbackSettings, type Item } from './items.ts';
import { finish, responsesOf } from './responses.ts';

/**
 * One object serves for all the breaks of a form: itemsOf spreads each entry into a new object
 * with its own id and position, so sharing it is harmless.
 */
const pagebreak: Item = { typ: 'pagebreak', name: '', presentation: '' };

/** Every type of item, over five pages. Who did not come along skips the third, and only the youngest have to prove that they are people. */
const everything: Item[] = [
    { typ: 'label', name: '', presentation: p('Five short pages about the trip to the <strong>salt marsh</strong>.') },
    { typ: 'info', name: 'Course', presentation: '2' },
    { typ: 'info', name: 'Answered on', presentation: '1' },
    {
        typ: 'multichoice',
        name: 'Did you come along?',
        presentation: choices('r', 'Yes', 'No'),
        options: MULTICHOICE_HIDENOSELECT,
        required: true,
    },
    pagebreak,
    { typ: 'textfield', name: 'Where do you live?', presentation: '30|255' },
    { typ: 'multichoice', name: 'Your year', presentation: choices('d', 'Year 8', 'Year 9', 'Year 10') },
    pagebreak,
    {
        typ: 'multichoice',
        name: 'What did you see?',
        presentation: choices('c', 'Avocets', 'Glasswort', 'A seal', 'Mud'),
        onlyIf: ['Did you come along?', 'Yes'],
    },
    {
        typ: 'numeric',
        name: 'How many kilometres did you walk?',
        presentation: between(0, 12.5),
        onlyIf: ['Did you come along?', 'Yes'],
    },
    pagebreak,
    {
        typ: 'multichoicerated',
        name: 'How good was the lunch?',
        presentation: choices('r', rated(1, 'Dry'), rated(2, 'All right'), rated(3, 'Splendid')),
    },
    { typ: 'textarea', name: 'What did the seal do?', presentation: '40|5', onlyIf: ['What did you see?', 'A seal'] },
    { typ: 'captcha', name: 'Are you a person?', presentation: '', required: true, onlyIf: ['Your year', 'Year 8'] },
    pagebreak,
    { typ: 'textarea', name: 'What should we do better?', presentation: '40|5' },
    { typ: 'info', name: 'Category', presentation: '3' },
];

/**
 * Only the first item is required, so a form on which nothing but the pace is chosen passes
 * isValid.
 */
const opinion: Item[] = [
    {
        typ: 'multichoicerated',
        name: 'How is the pace?',
        presentation: choices('r', rated(1, 'Too slow'), rated(2, 'Just right'), rated(3, 'Too fast')),
        required: true,
    },
    { typ: 'multichoice', name: 'What helps you?', presentation: choices('c', 'Films', 'Trips', 'Texts', 'Quizzes') },
    { typ: 'numeric', name: 'Hours a week', presentation: between(0, 40) },
    { typ: 'textarea', name: 'Anything else?', presentation: '40|5' },
];

const visit: Item[] = [
    { typ: 'multichoice', name: 'Would you come again?', presentation: choices('r', 'Yes', 'Perhaps', 'No'), required: true },
    { typ: 'textfield', name: 'What did you like best?', presentation: '30|255' },
];

/**
 * One entry is in Hebrew, so lists of answers mix text that runs in both directions.
 */
const words = [
    'More time at the water.',
    'Nothing, it was fine.',
    'Warmer socks.',
    'שלום, זה היה מצוין.',
    'Start later in the morning.',
];

/** Answers as somebody would give them; those of one number are always the same. */
function makeAnswers(module: Module, seed: number): Answers {
    const answers: Answers = new Map();
    for (const item of itemsOf(module)) {
        // Gives a whole number from 0 to count - 1. Seed 10 at position 2 with a count of 3 gives
        // (17 + 2) % 3 = 1.
        const pick = (count: number) => Math.floor((seed * 1.7 + item.position) % count);
        if (item.typ === 'multichoice' || item.typ === 'multichoicerated') {
            const count = choicesOf(item).length;
            const first = pick(count) + 1;
            // Choices are numbered from 1, as printAnswer expects. Check boxes also get the last
            // choice ticked unless it is the first tick already: of four choices, 2 becomes 2|4,
            // while 4 stays alone.
            answers.set(item.id, lookOf(item) === 'c' && first < count ? `${first}|${count}` : String(first));
        } else if (item.typ === 'numeric') {
            // Runs from 0 to 8.5, with the half for odd seeds, and so stays inside the ranges of
            // both numeric items above.
            answers.set(item.id, String(pick(9) + (seed % 2) / 2));
        } else if (item.typ === 'textfield' || item.typ === 'textarea') {
            answers.set(item.id, words[pick(words.length)]);
        } else if (item.typ === 'info') {
            // With presentation 1 the answer is a time in seconds, at most 19 hours back. The
            // other info items share one fixed text.
            answers.set(item.id, item.presentation === '1' ? String(now() - pick(20) * hour) : 'Life on the shore');
        }
    }

    return answers;
}

function answer(site: SiteState, module: Module, isWilling: (user: number) => boolean): void {
    const students = site.membersOf(module.course).filter(({ role }) => role === 'student');
    for (const { user } of students.filter((member) => isWilling(member.user))) {
        // Spreads the times over the last 49 hours by id: user 10010 has 10010 % 50 = 10 and
        // answered ten hours ago. The numbers of the responses follow the order of the members,
        // not these times.
        finish(site, module, user, makeAnswers(module, user), now() - (user % 50) * hour);
    }
}

export function fillSchool(school: School): void {
    const { site } = school;
    const student = school.user('student').id;

    const trip = school.activity('A feedback form');
    // Replaces the settings as a whole; settingsOf supplies the defaults for whatever is not named
    // here.
    trip.settings = {
        items: everything,
        canRepeat: true,
        thanks: p('Thank you. The next trip will be better for it.'),
    } satisfies FeedbackSettings;
    answer(site, trip, (user) => user !== student && user % 3 > 0);

    school
        .course('MATHS9')
        .in('How it goes')
        .add('feedback', 'How is this course for you?', {
            intro: p('Nobody will know who wrote what.'),
            showIntro: true,
            groupmode: GroupMode.visible,
            completion: CompletionTracking.automatic,
            settings: {
                items: opinion,
                isAnonymous: true,
                publishes: true,
                timeclose: now() + 6 * day,
                siteAfterSubmit: '@@SITE@@/course/view.php?id=3',
            } satisfies FeedbackSettings,
        });
    // The activity has to be added before it can be looked up by its name. The student is left out
    // because the form cannot be repeated: an answer made up for them would keep them from giving
    // their own.
    answer(site, school.activity('How is this course for you?'), (user) => user !== student && user % 4 > 0);

    // A crowd, of which some have answered.
    const staff = school
        .course('STAFF')
        .in('Open day')
        .add('feedback', 'What visitors say', {
            completion: CompletionTracking.none,
            settings: { items: visit } satisfies FeedbackSettings,
        });
    // Takes the ids 10001 to 12000. Those that divide by 10 are picked to answer below, which
    // makes 200 of them.
    for (let number = 1; number <= 2000; number++) {
        const id = 10_000 + number;
        addPerson(site, id, `visitor${number}`, `Visitor ${number}`, {}, false);
        site.enrol(id, staff.course.id);
    }
    const visitors = school.activity('What visitors say');
    answer(site, visitors, (user) => user % 10 === 0);
    const { unfinished } = responsesOf(site, visitors);
    // Somebody who has begun but sent nothing yet. 10001 does not divide by 10, so this person is
    // not among those who have finished.
    unfinished.set(10_001, { id: site.newId(), user: 10_001, time: now() - day, answers: new Map(), number: 0, page: 0 });
}
