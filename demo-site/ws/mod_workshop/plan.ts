/*
 * Works out the plan of a workshop for the caller: for each phase its tasks, how far they are, and
 * the links with which a teacher can switch to another phase. planOf reads settings, submissions
 * and assessments once, builds the tasks of all phases whatever the current one is, and then joins
 * them with the titles by phase code. done and tell turn states and times into what the plan
 * shows. Apart from the call to allocate, it only reads.
 */
import { ExamplesMode, WorkshopPhase } from '../../../src/addon/mod/workshop/constants.ts';
import type { Call } from '../../call.ts';
import type { Module } from '../../state.ts';
import { allocate, memoryOf, settingsOf, submissionOf, teaches } from './work.ts';

interface Task {
    code: string;
    title: string;
    link: string;
    details: string;
    /**
     * '1' is done, an empty text is missed because the phase is over, null is still open, and
     * 'info' marks a line with nothing to tick off.
     */
    completed: string | null;
}

/**
 * Being done comes first, so a finished task stays '1' after its phase has ended.
 */
const done = (isDone: boolean, isOver: boolean): string | null => (isDone ? '1' : isOver ? '' : null);
/**
 * The input is in seconds and Date wants milliseconds. The fixed time zone gives the same text on
 * every machine.
 */
const tell = (seconds: number): string =>
    new Date(seconds * 1000).toLocaleString('en-GB', { dateStyle: 'long', timeStyle: 'short', timeZone: 'UTC' });

/** What the caller has to do in each phase, and how far that is. */
export function planOf(call: Call, module: Module) {
    const settings = settingsOf(module);
    const { phase, submissionend, assessmentend, useexamples, examplesmode, examplesDone, dimensions, conclusion } = settings;
    // Has to come before the assessments are counted. The web service call has run it through open
    // already, so it must bear being run again.
    allocate(call.site, module);
    const { assessments, submissions } = memoryOf(call.site, module);
    const isTeacher = teaches(call, module);
    const page = `${call.url}/mod/workshop/view.php?id=${module.id}`;
    // more is spread last, so it can replace the empty link and details.
    const task = (code: string, title: string, completed: string | null, more: Partial<Task> = {}): Task => ({
        code,
        title,
        link: '',
        details: '',
        completed,
        ...more,
    });
    // A time of 0 means no deadline, and the empty list then adds no line.
    const deadline = (code: string, what: string, time: number): Task[] =>
        time ? [task(code, `${what}: ${tell(time)}`, 'info')] : [];
    const own = [...assessments.values()].filter(({ reviewer }) => reviewer === call.user.id);
    // An allotted assessment has no grade until it is made; a grade of 0 counts as made.
    const pending = own.filter(({ grade }) => grade === undefined).length;
    const examples = examplesDone.includes(call.user.id);

    // The comparisons with phase rely on the codes growing in the order of the phases. Somebody
    // who has handed in nothing sees null for submit during the submission phase and an empty text
    // from the assessment phase on. The assess task appears only for those who have something to
    // assess, so nobody is told to do 0 of 0.
    const tasks: Record<number, Task[]> = {
        [WorkshopPhase.setup]: isTeacher
            ? [
                  task('intro', 'Write the introduction', done(!!module.intro, phase > WorkshopPhase.setup)),
                  task('editform', 'Make the assessment form', done(dimensions.length > 0, phase > WorkshopPhase.setup), {
                      link: `${page}&form=1`,
                  }),
                  ...(useexamples ? [task('prepareexamples', 'Prepare examples', '1')] : []),
              ]
            : [],
        [WorkshopPhase.submission]: [
            ...(isTeacher
                ? [
                      task('allocate', 'Choose who assesses what', null, {
                          link: `${page}&allocate=1`,
                          details: `<p>Works handed in: ${submissions.size}</p>`,
                      }),
                  ]
                : [
                      ...(useexamples && examplesmode === ExamplesMode.beforeSubmission
                          ? [task('examples', 'Assess the examples', done(examples, phase > WorkshopPhase.submission))]
                          : []),
                      task(
                          'submit',
                          'Hand in your work',
                          done(!!submissionOf(call.site, module, call.user.id), phase > WorkshopPhase.submission),
                      ),
                  ]),
            ...deadline('submissionenddatetime', 'To be handed in by', submissionend),
        ],
        [WorkshopPhase.assessment]: [
            ...(own.length
                ? [
                      task('assess', 'Assess the work of others', done(!pending, phase > WorkshopPhase.assessment), {
                          details: `<p>In all: ${own.length}<br>Still to do: ${pending}</p>`,
                      }),
                  ]
                : []),
            ...deadline('assessmentenddatetime', 'To be assessed by', assessmentend),
        ],
        [WorkshopPhase.evaluation]: [
            isTeacher
                ? task('calculatesubmissiongrades', 'Work out the grades', done(phase >= WorkshopPhase.evaluation, false))
                : task('evaluateinfo', 'Please wait until your teacher has looked at everything', 'info'),
        ],
        [WorkshopPhase.closed]: conclusion ? [task('conclusion', 'Read the conclusion', 'info', { details: conclusion })] : [],
    };
    const titles: Record<number, string> = {
        [WorkshopPhase.setup]: 'Setup phase',
        [WorkshopPhase.submission]: 'Submission phase',
        [WorkshopPhase.assessment]: 'Assessment phase',
        [WorkshopPhase.evaluation]: 'Grading evaluation phase',
        [WorkshopPhase.closed]: 'Closed',
    };

    // A phase that is added to WorkshopPhase needs an entry in both tasks and titles, or it comes
    // out with neither. The current phase gets no switch link, as there is nothing to switch to.
    return Object.values(WorkshopPhase).map((code) => ({
        code,
        title: titles[code],
        active: code === phase,
        tasks: tasks[code],
        actions:
            isTeacher && code !== phase
                ? [{ type: 'switchphase', label: `Switch to ${titles[code]}`, url: `${page}&phase=${code}`, method: 'get' }]
                : [],
    }));
}
