/*
 * Seeds the demo school with choice activities and answers the calls that list them, show their
 * options and results, and submit or delete answers. The shared state is one map per module in the
 * site's store, from user id to chosen option ids: seeding, submitting and deleting write it, and
 * counts are worked out from it on request. Options have no store of their own. Their ids are
 * computed from the module's settings, so votes keep their meaning only while the option list
 * keeps its order. Both writing calls run checkOpen before they touch the map.
 */
import { activityRecord, activitiesOf, completeActivity, viewActivity } from '../activities.ts';
import type { Call } from '../call.ts';
import { SiteError } from '../errors.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import { fullName } from '../people.ts';
import { day, now, type Module, type SiteState } from '../state.ts';

interface ChoiceSettings {
    options: string[];
    allowmultiple?: boolean;
    allowupdate?: boolean;
    /** When results are published: 0 never, 1 after one's answer, 2 after the end, 3 always. */
    showresults?: number;
    /** 1 if results say who chose what. */
    publish?: number;
    /** Seconds. */
    timeopen?: number;
    timeclose?: number;
    /** Whether it lists no options once it is closed. */
    hidesWhenClosed?: boolean;
    /** How many may choose each option. */
    places?: number;
}

const defaults = {
    options: ['One', 'Another'],
    allowmultiple: false,
    allowupdate: false,
    showresults: 1,
    publish: 0,
    timeopen: 0,
    timeclose: 0,
    hidesWhenClosed: false,
    places: 0,
} satisfies ChoiceSettings;

/**
 * The module's own settings come last and win over the defaults. A key that is present but
 * undefined would also win, so leave a setting out rather than set it to undefined.
 */
const settingsOf = (module: Module): Required<ChoiceSettings> => ({ ...defaults, ...module.settings });

/**
 * Ids follow from the instance and the place in the list: instance 7 gives 701, 702 and so on.
 * They stay apart from those of instance 8 up to 100 options, as the 101st would be 801.
 */
const optionsOf = (module: Module) =>
    settingsOf(module).options.map((text, index) => ({ id: module.instance * 100 + index + 1, text }));

/** Ids of the options that each user has chosen. */
const votesOf = (site: SiteState, module: Module) => site.store(`mod_choice:${module.id}`, () => new Map<number, number[]>());

export const part: Part = {
    school(school) {
        const settings: Record<string, ChoiceSettings> = {
            'Which beach shall we clean?': {
                options: ['South beach', 'Harbour beach', 'The cove behind the lighthouse'],
                allowupdate: true,
                publish: 1,
                timeclose: now() + 3 * day,
            },
            'A choice': { options: ['Boots', 'Sandals', 'Bare feet', 'Nothing of this'], allowmultiple: true, showresults: 3 },
            'When shall we meet?': { options: ['Saturday at nine', 'Sunday at ten'], places: 12 },
            'What shall we read next?': {
                options: ['The Edge of the Sea', 'Tide pools by night'],
                showresults: 2,
                timeclose: now() - 2 * day,
            },
            'Where does the next trip go?': { options: ['The salt marsh', 'The bird cliffs'], timeopen: now() + 5 * day },
        };
        const course = school.course('SHORE').in('Looking after it');
        // The first two names are not added here but only looked up below, so the order of the
        // keys in the object above matters.
        for (const name of Object.keys(settings).slice(2)) {
            course.add('choice', name, { intro: '<p>It takes five seconds.</p>', showIntro: true });
        }

        for (const [name, values] of Object.entries(settings)) {
            const module = school.activity(name);
            module.settings = { ...values };
            // Reads the settings assigned just above, so it has to come after them for the ids to
            // fit the new options.
            const options = optionsOf(module);
            const learners = school.site.membersOf(module.course).filter(({ role }) => role === 'student');
            const votes = votesOf(school.site, module);
            // A choice with an opening time starts without votes. One that is already closed still
            // gets them, so that it has results to show.
            for (const { user } of values.timeopen ? [] : learners) {
                // Some have not answered yet, and the student of the tests never has.
                if (user % 4 && user !== school.user('student').id) {
                    // The pick depends on the user id alone, so each run seeds the same votes:
                    // user 5 with three options gives floor(8.5) = 8, and 8 % 3 = 2, the third
                    // option.
                    votes.set(user, [options[Math.floor(user * 1.7) % options.length].id]);
                }
            }
        }
    },
};

export const mod_choice_get_choices_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    choices: activitiesOf(call, 'choice', courseids).map((module) => {
        // Takes options and places out of what is spread into the answer: options have a call of
        // their own, and places only shows as limitanswers. The boolean publish below must follow
        // the spread, or the number would replace it.
        const { options: _, places, ...settings } = settingsOf(module);

        return {
            ...activityRecord(call, module),
            ...settings,
            publish: !!settings.publish,
            display: 0,
            showunanswered: false,
            includeinactive: true,
            limitanswers: places > 0,
            showpreview: false,
            timemodified: module.timemodified,
            completionsubmit: true,
        };
    }),
    warnings: [],
}));

/**
 * Counts people, not picks: someone who chose two options counts once for each of them.
 */
const countVotes = (call: Call, module: Module, option: number) =>
    [...votesOf(call.site, module).values()].filter((chosen) => chosen.includes(option)).length;

/**
 * Zero means that it never closes. The closing second itself already counts as closed.
 */
const isClosed = ({ timeclose }: Required<ChoiceSettings>) => timeclose > 0 && timeclose <= now();

export const mod_choice_get_choice_options = fn({ choiceid: int }, (call, { choiceid }) => {
    const module = call.instance('choice', choiceid);
    const { places } = settingsOf(module);
    const own = votesOf(call.site, module).get(call.user.id) ?? [];
    const isListed = !settingsOf(module).hidesWhenClosed || !isClosed(settingsOf(module));

    return {
        options: (isListed ? optionsOf(module) : []).map(({ id, text }) => {
            const countanswers = countVotes(call, module, id);

            // A full option is disabled only for those who do not hold it. With 12 places and 12
            // answers, a holder can still keep it while others cannot pick it. Zero places means
            // no limit.
            return {
                id,
                text: call.name(text),
                maxanswers: places,
                displaylayout: false,
                countanswers,
                checked: own.includes(id),
                disabled: places > 0 && countanswers >= places && !own.includes(id),
            };
        }),
        warnings: [],
    };
});

export const mod_choice_get_choice_results = fn({ choiceid: int }, (call, { choiceid }) => {
    const module = call.instance('choice', choiceid);
    const settings = settingsOf(module);
    const votes = votesOf(call.site, module);
    const hasAnswered = !!votes.get(call.user.id)?.length;
    // The setting picks the entry of this list: 2 takes the third, so results show once the choice
    // is closed. A number beyond the list gives undefined, which counts as unpublished.
    const isPublished = [false, hasAnswered, isClosed(settings), true][settings.showresults];
    // Teachers see the results whatever the setting says.
    const isOpen = isPublished || call.site.teaches(call.user, module.course);

    return {
        options: optionsOf(module).map(({ id, text }) => {
            // To those who may not know, nobody has voted.
            const voters = [...(isOpen ? votes : [])]
                .filter(([, chosen]) => chosen.includes(id))
                .map(([user]) => call.site.users.get(user)!);

            // The percentage is a share of the people who answered, so with several answers
            // allowed the sum can pass 100: of 4 voters, 3 on one option and 2 on another give 75
            // and 50. The size check avoids dividing by zero. Votes carry no time, hence the fixed
            // one of a day ago.
            return {
                id,
                text: call.name(text),
                maxanswer: settings.places,
                userresponses: settings.publish
                    ? voters.map((user) => ({
                          userid: user.id,
                          fullname: fullName(user),
                          profileimageurl: call.userPicture(user),
                          answerid: id,
                          timemodified: now() - day,
                      }))
                    : [],
                numberofuser: voters.length,
                percentageamount: votes.size ? (100 * voters.length) / votes.size : 0,
            };
        }),
        warnings: [],
    };
});

/** Refuses those who come too early, too late, or a second time. */
function checkOpen(module: Module, hasAnswered: boolean): void {
    // The first check that fails decides the error: someone who has answered a closed choice hears
    // that it is closed, not that they have answered. Teachers get no exception.
    const settings = settingsOf(module);
    if (settings.timeopen > now()) {
        throw new SiteError('notopenyet', 'Sorry, this activity is not available yet.');
    }
    if (isClosed(settings)) {
        throw new SiteError('expired', `Sorry, "${module.name}" is closed and takes no more answers.`);
    }
    if (hasAnswered && !settings.allowupdate) {
        throw new SiteError('alreadyanswered', 'You have answered already, and answers cannot be changed.');
    }
}

export const mod_choice_submit_choice_response = fn({ choiceid: int, responses: list(int) }, (call, { choiceid, responses }) => {
    const module = call.instance('choice', choiceid);
    const votes = votesOf(call.site, module);
    const own = votes.get(call.user.id) ?? [];
    checkOpen(module, own.length > 0);

    const { allowmultiple, places } = settingsOf(module);
    const known = optionsOf(module).map(({ id }) => id);
    // The empty list needs its own test, because every() is true for it. Taking an answer back
    // goes through the delete call instead.
    if (!responses.length || (responses.length > 1 && !allowmultiple) || !responses.every((id) => known.includes(id))) {
        throw new SiteError('cannotsubmit', 'Sorry, there was a problem with your answer. Please try again.');
    }
    // Options the user already holds are skipped, since their own vote is part of the count.
    // Otherwise nobody could send a full option again while changing another.
    if (places && responses.some((id) => !own.includes(id) && countVotes(call, module, id) >= places)) {
        throw new SiteError('choicefull', 'This answer is full: no more people can choose it.');
    }

    // Replaces the earlier answer as a whole instead of adding to it. All refusals come before
    // this line, so a refused answer leaves the old one in place.
    votes.set(call.user.id, responses);
    call.noteUpdate(module, 'answers');
    completeActivity(call, module);

    return {
        answers: responses.map((optionid) => ({ id: optionid, choiceid, userid: call.user.id, optionid, timemodified: now() })),
        warnings: [],
    };
});

export const mod_choice_delete_choice_responses = fn(
    { choiceid: int, responses: optional(list(int), []) },
    (call, { choiceid, responses }) => {
        const module = call.instance('choice', choiceid);
        const votes = votesOf(call.site, module);
        const own = votes.get(call.user.id) ?? [];
        checkOpen(module, own.length > 0);
        // An empty list of responses means all of them: from 701 and 703, sending 703 leaves 701,
        // and sending nothing leaves nothing.
        const left = own.filter((id) => responses.length && !responses.includes(id));
        // Nothing was removed, either because the ids were not the user's or because there was no
        // answer at all.
        if (left.length === own.length) {
            return { status: false, warnings: [] };
        }
        if (left.length) {
            votes.set(call.user.id, left);
        } else {
            // The key has to go, not just its ids: the results divide by the size of the map, so
            // an empty list would still count as a voter.
            votes.delete(call.user.id);
        }
        call.noteUpdate(module, 'answers');

        return { status: true, warnings: [] };
    },
);

export const mod_choice_view_choice = fn({ choiceid: int }, (call, { choiceid }) => viewActivity(call, 'choice', choiceid));
