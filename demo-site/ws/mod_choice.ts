import { activityRecord, activitiesOf, viewActivity } from '../activities.ts';
import type { Call } from '../call.ts';
import { SiteError } from '../errors.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Module } from '../state.ts';

/** The answers of all users: by user, by activity. */
const votesOf = (call: Call, module: Module) => call.site.store(`mod_choice:${module.id}`, () => new Map<number, number[]>());

const optionsOf = (module: Module) =>
    ['South beach', 'Harbour beach', 'The cove'].map((text, index) => ({ id: module.instance * 100 + index + 1, text }));

export const mod_choice_get_choices_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    choices: activitiesOf(call, 'choice', courseids).map((module) => ({
        ...activityRecord(call, module),
        publish: 0,
        showresults: 1,
        display: 0,
        allowupdate: true,
        allowmultiple: false,
        showunanswered: false,
        includeinactive: true,
        limitanswers: false,
        timeopen: 0,
        timeclose: 0,
        showpreview: false,
        timemodified: module.timemodified,
        completionsubmit: true,
    })),
    warnings: [],
}));

export const mod_choice_get_choice_options = fn({ choiceid: int }, (call, { choiceid }) => {
    const module = call.instance('choice', choiceid);
    const votes = votesOf(call, module);

    return {
        options: optionsOf(module).map(({ id, text }) => ({
            id,
            text,
            maxanswers: 0,
            displaylayout: false,
            countanswers: [...votes.values()].filter((chosen) => chosen.includes(id)).length,
            checked: !!votes.get(call.user.id)?.includes(id),
            disabled: false,
        })),
        warnings: [],
    };
});

export const mod_choice_get_choice_results = fn({ choiceid: int }, (call, { choiceid }) => {
    const module = call.instance('choice', choiceid);
    const votes = [...votesOf(call, module).values()].flat();

    return {
        options: optionsOf(module).map(({ id, text }) => {
            const count = votes.filter((vote) => vote === id).length;

            return {
                id,
                text,
                maxanswer: 0,
                userresponses: [],
                numberofuser: count,
                percentageamount: votes.length ? (100 * count) / votes.length : 0,
            };
        }),
        warnings: [],
    };
});

export const mod_choice_submit_choice_response = fn({ choiceid: int, responses: list(int) }, (call, { choiceid, responses }) => {
    const module = call.instance('choice', choiceid);
    const known = optionsOf(module).map(({ id }) => id);
    if (!responses.length || !responses.every((id) => known.includes(id))) {
        throw new SiteError('cannotsubmit', 'Sorry, there was a problem submitting your choice. Please try again.');
    }
    votesOf(call, module).set(call.user.id, responses);

    return { answers: responses.map((optionid) => ({ id: optionid, choiceid, userid: call.user.id, optionid })), warnings: [] };
});

export const mod_choice_delete_choice_responses = fn(
    { choiceid: int, responses: optional(list(int), []) },
    (call, { choiceid, responses }) => {
        const votes = votesOf(call, call.instance('choice', choiceid));
        const left = (votes.get(call.user.id) ?? []).filter((id) => responses.length && !responses.includes(id));
        votes.set(call.user.id, left);

        return { status: true, warnings: [] };
    },
);

export const mod_choice_view_choice = fn({ choiceid: int }, (call, { choiceid }) => viewActivity(call, 'choice', choiceid));
