/*
 * Fills the demo site with assignments in different stages of being handed in and graded.
 * `fillSchool` adds activities to two courses and to a new one with 500 writers, then looks
 * activities up by name to put work into them, so the adding must come first. Attempts and grades
 * go through the helpers of `work.ts` into the memory of each module. The demo student is left out
 * of the bulk filling and gets one graded report instead.
 */
import { GroupMode } from '../../../src/core/course/providers/groups-constants.ts';
import { addPerson } from '../../school/people.ts';
import { attach, newCourse, type School } from '../../school/build.ts';
import { pdf } from '../../school/documents.ts';
import { p } from '../../school/text.ts';
import { day, hour, now, type Module } from '../../state.ts';
import { attemptsOf, feedbackArea, memoryOf, settingsOf, studentsOf, type AssignSettings } from './work.ts';

const texts = [
    'Eleven limpets, two crabs and a lot of weed. The limpets sit where the stone is smooth.',
    'I counted twice and got 41 barnacles the first time and 44 the second.',
    'The north side of the stone is green, the south side is bare.',
    'There was nothing in my square but sand, so I moved it by a metre and wrote down both.',
];

/** Has some of the students hand something in, and grades a few of them. */
function fill(school: School, module: Module, grader: number): void {
    const { site } = school;
    const { scale } = settingsOf(module);
    const own = school.user('student').id;
    studentsOf(site, module).forEach(({ id }, index) => {
        // Leaving before `attemptsOf` matters, as that call begins an attempt. The demo student is
        // skipped so that the work `fillReport` wrote earlier is not overwritten; indexes 4, 9 and
        // 14 are skipped too.
        if (id === own || index % 5 === 4) {
            return;
        }
        const attempt = attemptsOf(site, module, id).at(-1)!;
        attempt.text = p(texts[index % texts.length]);
        // Indexes 3, 10 and 17 stay drafts, so index 3 gets no grade below although it is
        // divisible by three.
        attempt.status = index % 7 === 3 ? 'draft' : 'submitted';
        attempt.created = now() - 3 * day;
        attempt.modified = now() - day - (index % 20) * hour;
        if (index % 3 === 0 && attempt.status === 'submitted') {
            // `needsGrading` compares this with the time of the work. Index 6 is graded an hour
            // after the last change and is done; index 15 is graded an hour before it and needs
            // grading again.
            const modified = index % 2 ? attempt.modified - hour : attempt.modified + hour;
            // A scale grade counts from 1. Points run from 11 to 19, below the 20 of the smallest
            // assignments added here: index 12 gets 14.
            const grade = {
                id: site.newId(),
                user: id,
                attempt: 0,
                grade: scale ? 1 + (index % scale.length) : 11 + (index % 9),
                grader,
                modified,
                comment: p('Good.'),
            };
            memoryOf(site, module).grades.set(id, [grade]);
        }
    });
}

/** Shows a student a grade with all that can come with one. */
function fillReport(school: School, module: Module, grader: number): void {
    const { site } = school;
    const { id: user } = school.user('student');
    const attempt = attemptsOf(site, module, user).at(-1)!;
    attempt.text = p(texts[0]);
    attempt.status = 'submitted';
    // Ten days ago is a day before this report was due, and the grade follows three days later, so
    // nothing needs grading again.
    attempt.created = attempt.modified = now() - 10 * day;
    const grade = {
        id: site.newId(),
        user,
        attempt: 0,
        grade: 78,
        grader,
        modified: now() - 7 * day,
        comment: p('Carefully counted. Next time, please say how large the square was.'),
    };
    memoryOf(site, module).grades.set(user, [grade]);
    // The area ends in the id of the grade, so the grade must have its id before files are
    // attached.
    const area = (plugin: string, name: string) => feedbackArea(module, grade.id, plugin, name);
    attach(site, area('file', 'feedback_files'), [pdf('How to measure a square.pdf', 'A square', ['Four sticks, one string.'])]);
    attach(site, area('editpdf', 'download'), [pdf('Report with remarks.pdf', 'Your report', ['Which limpets? How large?'])]);
}

export function fillSchool(school: School): void {
    const grader = school.user('teacher').id;
    const statement = p('This is my own work, and I have named all my sources.');
    const course = school.course('SHORE').in('Looking after it');
    // `settingsOf` fills in what is not set here. The sketches are past due but still accepted
    // until tomorrow, while last year's report is past its cut-off date too.
    const assignments: Record<string, Partial<AssignSettings>> = {
        'A letter to the harbour master': { drafts: true, statement, duedate: now() + 2 * day, wordlimit: 300 },
        'Sketches of a stone': { duedate: now() - 2 * day, cutoffdate: now() + day, reopen: 'manual', grade: 20 },
        'Last year’s report': { duedate: now() - 9 * day, cutoffdate: now() - 8 * day },
        'A poem nobody signs': { blind: true, scale: ['Not yet', 'Good', 'Very good'], grade: -1, duedate: now() + 5 * day },
        'Marked in steps': {
            workflow: true,
            grade: 100,
            outcomes: [{ id: 1, name: 'Looks closely', scale: ['Not yet', 'Sometimes', 'Always'] }],
            duedate: now() + 5 * day,
        },
    };
    for (const [name, settings] of Object.entries(assignments)) {
        course.add('assign', name, { intro: p('Write it here, or add a file.'), showIntro: true, settings });
    }
    school
        .course('MATHS9')
        .in('')
        .add('assign', 'A bridge, built together', {
            intro: p('One for each group. All of you submit it.'),
            groupmode: GroupMode.separate,
            settings: { team: true, teamAll: true, drafts: true, duedate: now() + 4 * day, grade: 20 },
        });

    const big = newCourse(school.site, school.site.idFor('course', 'ESSAYS'), 'ESSAYS', 'Five hundred essays').in('All at once');
    school.site.enrol(grader, big.course.id, 'teacher');
    for (let index = 0; index < 500; index++) {
        const name = `${['Ada', 'Bo', 'Chidi', 'Dara', 'Emre', 'Fen', 'Gus', 'Hana'][index % 8]} Writer ${index + 1}`;
        school.site.enrol(addPerson(school.site, 5000 + index, `writer${index + 1}`, name, {}, false).id, big.course.id);
    }
    big.add('assign', 'What the sea took', { settings: { grade: 20, duedate: now() + day } });

    fillReport(school, school.activity('Last year’s report'), grader);
    // The group assignment is not in this list. `Your square metre` is not added here, so it must
    // exist before this function runs.
    for (const name of [...Object.keys(assignments), 'Your square metre', 'What the sea took']) {
        fill(school, school.activity(name), grader);
    }
}
