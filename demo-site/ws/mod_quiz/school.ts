/*
 * Fills the demo school with quizzes that each show a setting or two, and with a student's past in
 * three of them. The table gives name, introduction and settings; fillSchool adds every entry to
 * one section, then finds three of them again by name to start attempts there. The quizzes
 * therefore have to be added first, and a name changed in the table has to change in the lookups
 * too. Attempts are started with times in the past, so that delays and limits have something to
 * count from.
 */
import { CompletionTracking } from '../../../src/core/course/constants.ts';
import { answer } from '../../quiz/behaviours.ts';
import type { School } from '../../school/build.ts';
import { p } from '../../school/text.ts';
import { day, hour, now } from '../../state.ts';
import { endAttempt, type QuizSettings, startAttempt } from './attempts.ts';

/** A quiz for each rule that there is. */
const quizzes: Record<string, [intro: string, Partial<QuizSettings>]> = {
    'The harbour master’s test': [
        'The password is on the door of the harbour office: <em>seagull</em>.',
        { password: 'seagull' },
    ],
    'Ten minutes of knots': ['The clock starts when you do.', { timelimit: 600, attempts: 3, autosaveperiod: 10 }],
    'The skipper’s exam': ['One hour, and a drawing by hand.', { timelimit: hour }],
    'Rules of the way, one by one': ['There is no way back to an earlier page.', { navmethod: 'sequential' }],
    'Birds, once a day': ['One try a day, three in all.', { delay: day, attempts: 3, grademethod: 4 }],
    'Lights and buoys': ['Download it, and answer it on the ferry.', { allowofflineattempts: true, autosaveperiod: 10 }],
    'The winter exam': ['', { timeopen: now() - 90 * day, timeclose: now() - 30 * day, hasReview: false }],
    'The spring exam': ['', { timeopen: now() + 5 * day, timeclose: now() + 6 * day, timelimit: 2 * hour }],
    'Who checks as they go?': ['Each answer can be checked at once.', { preferredbehaviour: 'immediatefeedback' }],
    'Three tries for each': ['', { preferredbehaviour: 'interactive' }],
    'The log of the voyage': ['', { timelimit: hour, overduehandling: 'graceperiod', graceperiod: 2 * day }],
};

export function fillSchool(school: School): void {
    const { site } = school;
    school
        .course('SHORE')
        .in('Looking after it')
        .add('quiz', 'Every kind of question', { settings: { grade: 10 } });
    const course = school.course('SHORE').in('Quizzes for the harbour');
    // One list for all quizzes of the loop, ordered from the highest number down to 0.
    const feedback: QuizSettings['feedback'] = [
        [0.8, p('You may take the boat out.')],
        [0, p('Stay on the pier for today, and read it once more.')],
    ];
    // An empty introduction stays an empty string instead of becoming an empty paragraph. The
    // settings are spread after the feedback, so an entry could bring its own.
    for (const [name, [intro, settings]] of Object.entries(quizzes)) {
        course.add('quiz', name, {
            intro: intro && p(intro),
            completion: CompletionTracking.automatic,
            settings: { feedback, ...settings },
        });
    }

    const student = school.user('student');
    // Finished before its time is moved back by half an hour, since the subtraction needs the
    // finish that the ended attempt holds. With a delay of one day, findReasonsToWait then asks
    // the student to wait.
    const birds = startAttempt(site, student, school.activity('Birds, once a day'), now() - hour);
    answer(birds.slots[0], { answer: '1' }, 'deferredfeedback');
    endAttempt(site, school.activity('Birds, once a day'), birds);
    birds.finished -= hour / 2;

    // Left open on purpose of its settings: begun two hours ago with a limit of one hour, it is an
    // hour over time.
    const log = startAttempt(site, student, school.activity('The log of the voyage'), now() - 2 * hour);
    answer(log.slots[0], { answer: '1' }, 'deferredfeedback');

    // The quiz closed 30 days ago, so an attempt begun 31 days ago and finished an hour later lies
    // within its window. The window is counted from when the module loads and the attempt from
    // this call, which leaves 23 hours between the two.
    const exam = startAttempt(site, student, school.activity('The winter exam'), now() - 31 * day);
    endAttempt(site, school.activity('The winter exam'), exam);
    exam.finished = now() - 31 * day + hour;
}
