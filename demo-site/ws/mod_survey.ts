/*
 * Serves surveys from a fixed table of questionnaires, in which the name of an activity picks its
 * questions. One function turns that table into a flat list of numbered questions, and listing,
 * reading and submitting all go through it, so a client's answers are checked against the same
 * numbers that it was given. Answers are kept for each module and user in the state of the site.
 * Submitting writes them once, and the list of surveys reads them to tell whether the user is
 * done.
 */
import { activityRecord, activitiesOf, completeActivity, viewActivity } from '../activities.ts';
import { SiteError } from '../errors.ts';
import { fn, int, list, record, text } from '../functions.ts';
import type { Part } from '../parts.ts';
import type { Module, SiteState } from '../state.ts';

/** A group of questions that are answered in the same way, or a question of its own. */
interface Block {
    text: string;
    /** How questions of the group are answered: 1 as found, 2 as preferred, 3 as both. Else 0 for a text, 1 for an option. */
    type: number;
    /**
     * Left out where the block is a question itself, which then gets an empty multi.
     */
    questions?: string[];
    options?: string;
}

const often = 'Almost never,Seldom,Sometimes,Often,Almost always';
const agree = 'Strongly disagree,Somewhat disagree,Neither agree nor disagree,Somewhat agree,Strongly agree';

const questionnaires: Record<string, Block[]> = {
    'A survey': [
        {
            text: 'Learning outdoors',
            type: 1,
            options: often,
            questions: ['What I learn matters to me.', 'I get time to look closely.', 'Others explain their ideas to me.'],
        },
        {
            text: 'Working together',
            type: 3,
            options: often,
            questions: ['the teacher asks what I think.', 'we share what we have found.'],
        },
        { text: 'How long did this survey take you?', type: 1, options: 'Under a minute,1 to 2 minutes,More than 2 minutes' },
        { text: 'Do you have anything to add?', type: 0 },
    ],
    'What do you expect of the trips?': [
        {
            text: 'Before we start',
            type: 2,
            options: agree,
            questions: ['I want to work on things of my own choice.', 'I would rather go in bad weather than not at all.'],
        },
        { text: 'What are you looking forward to?', type: 0 },
    ],
};

/**
 * Numbers are counted up from the instance times 100. Instance 3 of 'A survey' has the group 301
 * with the questions 302 to 304, the group 305 with 306 and 307, then 308 and 309. More than 100
 * entries would run into the next instance. A name without a questionnaire gives an empty list.
 */
const questionsOf = (module: Module) => {
    let id = module.instance * 100;

    return (questionnaires[module.name] ?? []).flatMap(({ text: heading, type, questions = [], options = '' }) => {
        // Has to be taken before the questions get theirs, as they refer to it and follow it in
        // the count.
        const parent = ++id;
        const common = { shorttext: '', intro: '', options };
        const parts = questions.map((question) => ({ ...common, id: ++id, text: question, multi: '', type, parent }));

        return [{ ...common, id: parent, text: heading, multi: parts.map((part) => part.id).join(), type, parent: 0 }, ...parts];
    });
};

/** What each user has answered, by the names of the questions. */
const answersOf = (site: SiteState, module: Module) =>
    site.store(`mod_survey:${module.id}`, () => new Map<number, Record<string, string>>());

export const part: Part = {
    school(school) {
        school.course('SHORE').in('Looking after it').add('survey', 'What do you expect of the trips?');
    },
};

export const mod_survey_get_surveys_by_courses = fn({ courseids: list(int) }, (call, { courseids }) => ({
    surveys: activitiesOf(call, 'survey', courseids).map((module) => ({
        ...activityRecord(call, module),
        template: 1,
        days: 0,
        questions: questionsOf(module)
            .map(({ id }) => id)
            .join(),
        surveydone: answersOf(call.site, module).has(call.user.id),
        timecreated: module.timemodified,
        timemodified: module.timemodified,
    })),
    warnings: [],
}));

export const mod_survey_get_questions = fn({ surveyid: int }, (call, { surveyid }) => ({
    questions: questionsOf(call.instance('survey', surveyid)),
    warnings: [],
}));

export const mod_survey_submit_answers = fn(
    { surveyid: int, answers: list(record({ key: text, value: text })) },
    (call, { surveyid, answers }) => {
        const module = call.instance('survey', surveyid);
        const all = answersOf(call.site, module);
        // A second attempt ends here, and the first answers stay as they are.
        if (all.has(call.user.id)) {
            throw new SiteError('alreadysubmitted', 'You have answered this survey already.');
        }
        // When a key is sent twice, the last value counts.
        const given = Object.fromEntries(answers.map(({ key, value }) => [key, value]));
        for (const { id, parent } of questionsOf(module)) {
            // Entries with the parent 0, which are groups and single questions, may be left out.
            // For question 302 either q302 or qP302 must be a number above 0; a missing key
            // becomes NaN and fails.
            if (parent && ![given[`q${id}`], given[`qP${id}`]].some((value) => Number(value) > 0)) {
                throw new SiteError('missinganswers', 'Please answer all questions.');
            }
        }

        // Stored after all checks, so that a refused attempt can be repeated.
        all.set(call.user.id, given);
        call.noteUpdate(module, 'answers');
        completeActivity(call, module);

        return { status: true, warnings: [] };
    },
);

export const mod_survey_view_survey = fn({ surveyid: int }, (call, { surveyid }) => viewActivity(call, 'survey', surveyid));
