/*
 * Fills the workshops of a demonstration course with settings, works and assessments. fillSchool
 * first adds the workshops, then lets fillWorkshop put content into the first five of them. That
 * runs in a fixed order: handIn stores one work per author, allocate gives the works their
 * reviewers, and only then are findings and grades written into the assessments that came of it.
 * Everything lands in the memory that memoryOf keeps per module, and the phase and strategy of the
 * module decide how much is filled in, and with what.
 */
import { ExamplesMode, OverallFeedback, SubmissionType, WorkshopPhase } from '../../../src/addon/mod/workshop/constants.ts';
import { GroupMode } from '../../../src/core/course/providers/groups-constants.ts';
import { attach, type School } from '../../school/build.ts';
import { pdf } from '../../school/documents.ts';
import { p } from '../../school/text.ts';
import { day, hour, now, type Module } from '../../state.ts';
import {
    allocate,
    attachmentsArea,
    gradeFindings,
    memoryOf,
    settingsOf,
    studentsOf,
    type Dimension,
    type WorkshopSettings,
} from './work.ts';

/**
 * Dealt out by index modulo the length, so a fifth author would hand in the first work again.
 */
const works: [title: string, text: string][] = [
    ['Odd numbers make squares', 'Lay 1 pebble, then 3 around it, then 5. Each ring completes a bigger square.'],
    ['Half of a half of a half', 'Fold a sheet again and again. What you have folded away comes ever nearer to the whole sheet.'],
    ['Why angles make a straight line', 'Tear off the three corners of a triangle and lay them side by side.'],
    ['Two ways to count a rectangle', 'Rows first or columns first: the number of pebbles does not care.'],
];

/**
 * A finding names a level by its place in the list, counted from 0, not by its points. The spread
 * of the points serves as weight, here 4 and 3: place 2 in the first and place 1 in the second
 * give (4 + 3 × 1/3) / 7, about 71.43 percent.
 */
const rubric: Dimension[] = [
    {
        description: p('Can somebody follow it who has never heard of it?'),
        levels: [
            { definition: 'Nobody could', grade: 0 },
            { definition: 'With some help', grade: 2 },
            { definition: 'Yes, at once', grade: 4 },
        ],
    },
    {
        description: p('Is there a picture that shows the idea?'),
        levels: [
            { definition: 'There is none', grade: 0 },
            { definition: 'It is there, but shows something else', grade: 1 },
            { definition: 'One look is enough', grade: 3 },
        ],
    },
];

/**
 * Points and a scale may be mixed. The second has no weight and counts once, so 9 of 10 points and
 * 'Striking' give (2 × 0.9 + 1) / 3, which is 93.33333 percent.
 */
const points: Dimension[] = [
    { description: p('How clear is the explanation?'), max: 10, weight: 2 },
    { description: p('How good is the example?'), scale: ['Missing', 'Fair', 'Striking'] },
];

/**
 * Under numerrors a grade of 1 means yes, and anything else earns nothing. A "no" in the second
 * check alone leaves 2 of 3 parts, or 66.66667 percent.
 */
const checks: Dimension[] = [
    { description: p('Every step follows from the one before.'), no: 'There is a gap', yes: 'No gaps', weight: 2 },
    { description: p('All signs are explained.'), no: 'Some are not', yes: 'All are' },
];

/** Three learners besides the one whose account people try out. */
const findOthers = (school: School, module: Module): number[] =>
    studentsOf(school.site, module)
        .filter((id) => id !== school.user('student').id)
        .slice(4, 7);

/** Has people hand in a work, and assess each other as far as the workshop has come. */
export function fillWorkshop(school: School, name: string, people?: number[]): void {
    const { site } = school;
    const module = school.activity(name);
    const { phase, dimensions, strategy } = settingsOf(module);
    const own = school.user('student').id;
    // The order of the authors matters: handIn goes by the index, and allocate takes the reviewers
    // of a work from the authors that follow it.
    (people ?? [own, ...findOthers(school, module)]).forEach((author, index) => handIn(school, module, author, index));
    // Has to wait until all works are in, because the reviewers are drawn from their authors.
    // Before the assessment phase it creates nothing, and the loop below has nothing to do.
    allocate(site, module);
    let number = 0;
    for (const assessment of memoryOf(site, module).assessments.values()) {
        // Until evaluation, the student's own assessments stay open, and so does every second one
        // of the others. The counter moves only for other reviewers, since || stops at a true left
        // side. Four works with two reviews each make 8 assessments: 2 are the student's, and 3 of
        // the remaining 6 get filled.
        if (phase < WorkshopPhase.evaluation && (assessment.reviewer === own || number++ % 2)) {
            continue;
        }
        // What a grade means depends on the dimension: 1 for yes, place 2 among the levels (so a
        // rubric needs three of them), the last word of a scale counted from 1, or points. With a
        // max of 10, the first dimension gets 10, 9 or 8, depending on the id. Under comments the
        // number has no effect, as gradeFindings then returns 100.
        assessment.findings = dimensions.map(({ levels, scale, max = 0 }, index) => ({
            id: site.newId(),
            grade: strategy === 'numerrors' ? 1 : levels ? 2 : scale ? scale.length : max - index - (assessment.id % 3),
            comment: strategy === 'rubric' ? '' : 'I liked the pebbles.\nIs a<b the whole rule, or a<b<c?',
        }));
        assessment.grade = gradeFindings(module, assessment.findings);
        assessment.feedbackauthor = p('I understood it at the second reading.');
        assessment.modified = now() - day;
    }
}

function handIn({ site }: School, module: Module, author: number, index: number): void {
    const [title, content] = works[index % works.length];
    // Each author is an hour later than the one before: index 2 handed in 2 days and 22 hours ago.
    const modified = now() - 3 * day + index * hour;
    const id = site.newId();
    const submission = {
        id,
        author,
        title,
        content: p(content),
        created: modified,
        modified,
        published: index === 1,
        feedback: '',
    };
    memoryOf(site, module).submissions.set(id, submission);
    if (index === 0) {
        attach(site, attachmentsArea(module, submission), [pdf('Pebbles.pdf', title, [content])]);
    }
}

export function fillSchool(school: School): void {
    const course = school.course('MATHS9').in('Explained to each other');
    // What is left out here comes from the defaults in settingsOf; without a phase, a workshop is
    // in the submission phase. The order of the entries counts, because the works are given out by
    // place below.
    const workshops: Record<string, Partial<WorkshopSettings>> = {
        'Explain an idea with pebbles': {
            dimensions: points,
            submissionend: now() + 4 * day,
            assessmentend: now() + 9 * day,
            instructauthors: p('Choose something that surprised you, and explain it with nothing but pebbles.'),
        },
        'A proof without words': {
            phase: WorkshopPhase.assessment,
            strategy: 'rubric',
            dimensions: rubric,
            assessmentend: now() + 3 * day,
            instructreviewers: p('Look at the picture first, then read.'),
        },
        'Tell me what you did not understand': {
            phase: WorkshopPhase.assessment,
            strategy: 'comments',
            dimensions: [{ description: p('Where did you get lost?') }, { description: p('What helped you?') }],
            overallfeedbackmode: OverallFeedback.required,
        },
        'Find the gap': { phase: WorkshopPhase.assessment, strategy: 'numerrors', dimensions: checks },
        'Numbers in nature': {
            phase: WorkshopPhase.closed,
            dimensions: points,
            conclusion: p('Shells, sunflowers, waves: thank you for looking so closely.'),
        },
        'First the examples': {
            useexamples: true,
            examplesmode: ExamplesMode.beforeSubmission,
            submissiontypetext: SubmissionType.required,
        },
        'Still being prepared': { phase: WorkshopPhase.setup },
    };
    for (const [name, settings] of Object.entries(workshops)) {
        course.add('workshop', name, {
            intro: p('You explain something to the others, and they tell you how well they could follow.'),
            groupmode: name === 'Numbers in nature' ? GroupMode.visible : GroupMode.none,
            settings: { ...settings },
        });
    }
    // Filled with the works of others only, so the student has not handed in anything here yet.
    const pebbles = 'Explain an idea with pebbles';
    fillWorkshop(school, pebbles, findOthers(school, school.activity(pebbles)));
    // Places 1 to 4, from 'A proof without words' to 'Numbers in nature'; the last two workshops
    // stay empty. An entry put in front of these would shift the choice.
    for (const name of Object.keys(workshops).slice(1, 5)) {
        fillWorkshop(school, name);
    }
}
