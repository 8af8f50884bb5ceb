/*
 * Answers the calls of an app about feedbacks: which there are, how to go through their pages, and
 * what people handed in. State lives in responsesOf(): unfinished holds one running attempt per
 * user, finished what was handed in. An app asks launch_feedback for the page to begin with, reads
 * it with get_page_items and sends it to process_page, until no page is left and finish() takes
 * the answers. The calls for analysis read finished responses, and those that list people or
 * single responses are for teachers.
 */
import { TOO_FEW_RESPONSES } from '../../../src/addon/mod/feedback/constants.ts';
import { activitiesOf, activityRecord, completeActivity, viewActivity } from '../../activities.ts';
import type { Call } from '../../call.ts';
import { notFound, SiteError } from '../../errors.ts';
import { escapeHtml } from '../../filters.ts';
import { bool, fn, int, list, oneOf, optional, record, text } from '../../functions.ts';
import type { Part } from '../../parts.ts';
import { fullName } from '../../people.ts';
import { now, type Module } from '../../state.ts';
import { warn } from '../../warnings.ts';
import { analyse } from './analysis.ts';
import {
    countPages,
    findPage,
    isValid,
    itemRecord,
    itemsOf,
    itemsOfPage,
    printAnswer,
    readAnswers,
    settingsOf,
    type Answers,
} from './items.ts';
import {
    canSubmit,
    canViewAnalysis,
    checkTeaches,
    finish,
    hasAnswered,
    isInGroup,
    isOpen,
    lastOf,
    responsesOf,
    type Response,
} from './responses.ts';
import { fillSchool } from './school.ts';

/** How many people a list gives at once, unless somebody asks for another number. */
const PAGE_SIZE = 50;
/** With fewer answers, everybody in an anonymous group could be found out. */
const SMALLEST_GROUP = 3;

export const part: Part = { school: fillSchool };

/**
 * The arguments that the calls about one feedback share. They find it by feedbackid alone.
 */
const ofFeedback = { feedbackid: int, courseid: optional(int, 0) };

const open = (call: Call, id: number): Module => call.instance('feedback', id);

export const mod_feedback_get_feedbacks_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    feedbacks: activitiesOf(call, 'feedback', courseids).map((module) => {
        const { isAnonymous, canRepeat, thanks, siteAfterSubmit, publishes, timeopen, timeclose } = settingsOf(module);

        // Here anonymous is 1 for yes and 2 for no, so both are truthy; attemptRecord() uses the
        // same numbers. Without a text of thanks, the key for its files is left out.
        return {
            ...activityRecord(call, module),
            anonymous: isAnonymous ? 1 : 2,
            email_notification: false,
            multiple_submit: canRepeat,
            autonumbering: false,
            site_after_submit: siteAfterSubmit,
            page_after_submit: call.text(thanks),
            page_after_submitformat: 1,
            publish_stats: publishes,
            timeopen,
            timeclose,
            timemodified: module.timemodified,
            completionsubmit: true,
            ...(thanks && { pageaftersubmitfiles: [] }),
        };
    }),
    warnings: [],
}));

export const mod_feedback_get_feedback_access_information = fn(ofFeedback, (call, { feedbackid }) => {
    const module = open(call, feedbackid);
    const isTeacher = call.site.teaches(call.user, module.course);

    // Teachers can neither complete nor submit. For everybody else, cancomplete is true even if
    // cansubmit is not, as after the only attempt that is allowed.
    return {
        canviewanalysis: canViewAnalysis(call, module),
        cancomplete: !isTeacher,
        cansubmit: !isTeacher && canSubmit(call, module),
        candeletesubmissions: isTeacher,
        canviewreports: isTeacher,
        canedititems: isTeacher,
        isempty: !itemsOf(module).length,
        isopen: isOpen(module),
        isalreadysubmitted: hasAnswered(call, module),
        isanonymous: settingsOf(module).isAnonymous,
        warnings: [],
    };
});

export const mod_feedback_get_items = fn(ofFeedback, (call, { feedbackid }) => {
    const module = open(call, feedbackid);

    return { items: itemsOf(module).map((item) => itemRecord(call, module, item)), warnings: [] };
});

/**
 * What the user sees filled in: the running attempt first, then what was handed in last, then
 * nothing. Somebody who answers again thus starts from the earlier answers. The map is the stored
 * one, so whoever changes it has to copy it first.
 */
const answersOf = (call: Call, module: Module): Answers =>
    responsesOf(call.site, module).unfinished.get(call.user.id)?.answers ??
    lastOf(call.site, module, call.user.id)?.answers ??
    new Map();

export const mod_feedback_get_page_items = fn({ ...ofFeedback, page: int }, (call, { feedbackid, page }) => {
    const module = open(call, feedbackid);

    // Pages count from 0. The answers so far are passed on because they decide which items of a
    // page are asked. The two flags go by the number of pages alone: of three pages, page 2 has no
    // next one.
    return {
        items: itemsOfPage(module, page, answersOf(call, module)).map((item) => itemRecord(call, module, item)),
        hasprevpage: page > 0,
        hasnextpage: page < countPages(module) - 1,
        warnings: [],
    };
});

/** Somebody who has been through all pages begins again. */
export const mod_feedback_launch_feedback = fn(ofFeedback, (call, { feedbackid }) => {
    const module = open(call, feedbackid);
    checkCanAnswer(call, module);
    const attempt = responsesOf(call.site, module).unfinished.get(call.user.id);
    // The attempt remembers the last page that is done, so the search goes on after it: with page
    // 1 done, it begins at page 2. If nothing is left to ask, the answer is -1. Without an attempt
    // it is page 0.
    const next = attempt ? (findPage(module, attempt.page, 1, attempt.answers) ?? -1) : 0;

    return { gopage: next, warnings: [] };
});

/**
 * Shared by launch_feedback and process_page, so that a feedback that closes halfway also refuses
 * the next page. Being closed is told before having answered already.
 */
function checkCanAnswer(call: Call, module: Module): void {
    if (!isOpen(module)) {
        throw new SiteError('feedback_is_not_open', 'The feedback is not open');
    }
    if (!canSubmit(call, module)) {
        throw new SiteError('this_feedback_is_already_submitted', 'You have already completed this activity.');
    }
}

/**
 * Takes the answers of one page and tells where to go next. There are three ways out: the page is
 * not valid and nothing is stored, the last page is done and the response is finished, or the
 * attempt is stored and goes on.
 */
export const mod_feedback_process_page = fn(
    {
        ...ofFeedback,
        page: int,
        responses: optional(list(record({ name: text, value: text })), []),
        goprevious: optional(bool, false),
    },
    (call, { feedbackid, page, responses, goprevious }) => {
        const module = open(call, feedbackid);
        checkCanAnswer(call, module);
        const { thanks, siteAfterSubmit } = settingsOf(module);
        const { unfinished } = responsesOf(call.site, module);
        // A copy, so that the stored answers stay as they are if the page turns out not to be
        // valid.
        const answers: Answers = new Map(answersOf(call, module));
        const items = itemsOfPage(module, page, answers);
        const given = readAnswers(items, responses);
        // The captcha comes among the responses under a name of its own and is handed to isValid()
        // apart from the answers.
        const captcha = responses.find(({ name }) => name === 'g-recaptcha-response')?.value;
        // Going back is allowed with a page that is half filled in; its answers are kept all the
        // same. A null in jumpto, with completed false, means that the page was not taken.
        if (!goprevious && !isValid(items, given, captcha)) {
            return { jumpto: null, completed: false, warnings: [] };
        }

        // Has to come before the search for the next page, since the new answers may decide which
        // pages are asked at all.
        given.forEach((answer, id) => answers.set(id, answer));
        const next = findPage(module, page, goprevious ? -1 : 1, answers);
        // No further page means the end only on the way forward. Going back from the first page
        // finds none either, and must not hand anything in.
        if (next === undefined && !goprevious) {
            // What was answered before it turned out not to be asked goes.
            const asked = new Set(
                Array.from({ length: countPages(module) }, (_, at) => itemsOfPage(module, at, answers))
                    .flat()
                    .map(({ id }) => id),
            );
            // Only answers to items that are asked under the final answers are handed in. If
            // somebody answers a follow-up question, goes back and changes the answer it hangs on,
            // the follow-up is dropped here.
            finish(call.site, module, call.user.id, new Map([...answers].filter(([id]) => asked.has(id))));
            call.noteUpdate(module, 'attemptsfinished');
            completeActivity(call, module);

            return {
                jumpto: page,
                completed: true,
                ...(thanks && { completionpagecontents: call.text(thanks) }),
                ...(siteAfterSubmit && { siteaftersubmit: siteAfterSubmit.replace('@@SITE@@', call.url) }),
                warnings: [],
            };
        }

        // The attempt that is already running, if there is one. It gives its id to the new record,
        // so the id stays the same from page to page.
        const known = unfinished.get(call.user.id);
        // Two changes within a second are two changes.
        const time = Math.max(now(), (known?.time ?? 0) + 1);
        const id = known?.id ?? call.site.newId();
        // The page that counts as done. Going on from page 2 stores 2; going back from it stores
        // 1, so that a later launch begins at page 2 again. From page 0 backwards it is -1, which
        // leads to page 0.
        unfinished.set(call.user.id, { id, user: call.user.id, number: 0, time, answers, page: goprevious ? page - 1 : page });
        call.noteUpdate(module, 'attemptsunfinished');

        // There is no next page here only if somebody went back from the first one, who then stays
        // where they are.
        return { jumpto: next ?? page, completed: false, warnings: [] };
    },
);

/**
 * One form for both kinds of response: the id goes into completed or into tmp_completed, and the
 * other one is 0. Ids of answers are made from that of the response: the third answer of response
 * 7 is 702. They stay apart while a response has at most 100 answers. Without a response the list
 * is empty, which is why the response can be taken for granted inside map().
 */
const listAnswers = (response: Response | undefined, isFinished: boolean) => ({
    responses: [...(response?.answers ?? [])].map(([item, value], index) => ({
        id: response!.id * 100 + index,
        course_value: 0,
        item,
        completed: isFinished ? response!.id : 0,
        tmp_completed: isFinished ? 0 : response!.id,
        // What was typed is stored as HTML.
        value: escapeHtml(value),
    })),
    warnings: [],
});

export const mod_feedback_get_unfinished_responses = fn(ofFeedback, (call, { feedbackid }) =>
    listAnswers(responsesOf(call.site, open(call, feedbackid)).unfinished.get(call.user.id), false),
);

/** What the user handed in last. Strict sites do not find out whose answers those without a name are. */
function findLast(call: Call, module: Module): Response | undefined {
    if (call.site.habits.has('strict') && settingsOf(module).isAnonymous) {
        throw new SiteError('anonymous', 'This feedback is anonymous');
    }

    return lastOf(call.site, module, call.user.id);
}

export const mod_feedback_get_finished_responses = fn(ofFeedback, (call, { feedbackid }) =>
    listAnswers(findLast(call, open(call, feedbackid)), true),
);

/**
 * Serves running and finished attempts alike, as both are stored in the same form.
 */
const attemptRecord = (module: Module, { id, user, time }: Response) => ({
    id,
    feedback: module.instance,
    userid: user,
    timemodified: time,
    random_response: 0,
    anonymous_response: settingsOf(module).isAnonymous ? 1 : 2,
    courseid: 0,
});

export const mod_feedback_get_current_completed_tmp = fn(ofFeedback, (call, { feedbackid }) => {
    const module = open(call, feedbackid);
    const attempt = responsesOf(call.site, module).unfinished.get(call.user.id);
    // A missing attempt is an error here, while get_unfinished_responses gives an empty list for
    // it.
    if (!attempt) {
        throw notFound('feedback_completedtmp');
    }

    return { feedback: { ...attemptRecord(module, attempt), guestid: '' }, warnings: [] };
});

export const mod_feedback_get_last_completed = fn(ofFeedback, (call, { feedbackid }) => {
    const module = open(call, feedbackid);
    const last = findLast(call, module);
    if (!last) {
        throw new SiteError('not_completed_yet', 'You have not completed this activity yet.');
    }

    return { completed: attemptRecord(module, last), warnings: [] };
});

export const mod_feedback_get_analysis = fn({ ...ofFeedback, groupid: optional(int, 0) }, (call, { feedbackid, groupid }) => {
    const module = open(call, feedbackid);
    if (!canViewAnalysis(call, module)) {
        throw new SiteError('nopermissions', 'Sorry, but you do not currently have permissions to do that (View the analysis).');
    }
    const { isAnonymous } = settingsOf(module);
    const responses = responsesOf(call.site, module).finished.filter(({ user }) => isInGroup(call.site, module, groupid, user));
    // Applies only if a group is chosen. An anonymous group with two responses gets a warning and
    // no data, though completedcount still says 2; from three on the data is shown.
    const isSecret = isAnonymous && groupid > 0 && responses.length < SMALLEST_GROUP;
    // These kinds only shape the form or guard it and have no answers to sum up, so itemscount
    // leaves them out as well.
    const items = itemsOf(module).filter(({ typ }) => !['label', 'pagebreak', 'captcha'].includes(typ));

    return {
        completedcount: responses.length,
        itemscount: items.length,
        itemsdata: isSecret
            ? []
            : items.map((item) => ({ item: itemRecord(call, module, item), data: analyse(call, item, responses) })),
        warnings: isSecret
            ? [warn(TOO_FEW_RESPONSES, 'There are insufficient responses for this group', 'feedback', module.instance)]
            : [],
    };
});

const inPages = { page: optional(int, 0), perpage: optional(int, 0) };

const takePage = <T>(entries: T[], page: number, size: number): T[] => {
    // A size of 0, the default of perpage, stands for PAGE_SIZE: page 2 then holds entries 100 to
    // 149. A page beyond the end is empty.
    const length = size || PAGE_SIZE;

    return entries.slice(page * length, (page + 1) * length);
};

export const mod_feedback_get_responses_analysis = fn(
    { ...ofFeedback, ...inPages, groupid: optional(int, 0) },
    (call, { feedbackid, groupid, page, perpage }) => {
        const module = open(call, feedbackid);
        checkTeaches(call, module);
        const { isAnonymous } = settingsOf(module);
        const items = itemsOf(module);
        // The whole group is kept apart from the page that is cut from it, because the totals
        // below count all of it.
        const all = responsesOf(call.site, module).finished.filter(({ user }) => isInGroup(call.site, module, groupid, user));
        // Items that the response has no answer to are left out first, so the lookups of answers
        // after that find one. An anonymous response shows its number in place of the user, the
        // time and the name, any of which could tell who wrote it.
        const list = takePage(all, page, perpage).map((response) => ({
            id: response.id,
            courseid: 0,
            responses: items
                .filter(({ id }) => response.answers.has(id))
                .map((item) => ({
                    id: item.id,
                    name: call.name(item.name),
                    printval: printAnswer(item, response.answers.get(item.id)!),
                    rawval: escapeHtml(response.answers.get(item.id)!),
                })),
            ...(isAnonymous
                ? { number: response.number }
                : {
                      userid: response.user,
                      timemodified: response.time,
                      fullname: fullName(call.site.users.get(response.user)!),
                  }),
        }));

        // Only one of the two lists is filled, with its total; the other stays empty with 0.
        return {
            attempts: isAnonymous ? [] : list,
            totalattempts: isAnonymous ? 0 : all.length,
            anonattempts: isAnonymous ? list : [],
            totalanonattempts: isAnonymous ? all.length : 0,
            warnings: [],
        };
    },
);

export const mod_feedback_get_non_respondents = fn(
    { ...ofFeedback, ...inPages, groupid: optional(int, 0), sort: optional(oneOf('lastaccess', 'firstname', 'lastname')) },
    (call, { feedbackid, groupid, page, perpage }) => {
        const module = open(call, feedbackid);
        checkTeaches(call, module);
        // Who has not answered also tells who has, so an anonymous feedback gives no list.
        if (settingsOf(module).isAnonymous) {
            throw new SiteError('anonymous', 'This feedback is anonymous');
        }
        const { finished, unfinished } = responsesOf(call.site, module);
        // Only finished responses count. Somebody in the middle of the pages is still listed as
        // missing, with started set to true.
        const done = new Set(finished.map(({ user }) => user));
        // Teachers and other roles are not expected to answer. The filter runs before the page is
        // cut, so that total counts everybody who is missing.
        const missing = call.site
            .membersOf(module.course)
            .filter(({ role, user }) => role === 'student' && !done.has(user) && isInGroup(call.site, module, groupid, user));

        return {
            users: takePage(missing, page, perpage).map(({ user }) => ({
                courseid: module.course,
                userid: user,
                fullname: fullName(call.site.users.get(user)!),
                started: unfinished.has(user),
            })),
            total: missing.length,
            warnings: [],
        };
    },
);

export const mod_feedback_view_feedback = fn({ ...ofFeedback, moduleviewed: optional(bool, false) }, (call, { feedbackid }) => {
    open(call, feedbackid);

    // What is answered comes from viewActivity(), for the feedback alone; moduleviewed has no
    // influence on it.
    return viewActivity(call, 'feedback', feedbackid);
});
