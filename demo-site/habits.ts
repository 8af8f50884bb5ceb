import { withAddition } from './addition.ts';
import { SiteError } from './errors.ts';
import { namePlayers, withEntities } from './filters.ts';
import type { SiteState, User } from './state.ts';
import { conversationFunctions } from './ws/core_message/newer.ts';

/**
 * What other sites do and this one does not by itself:
 *
 * - `sparse`: what is empty is left out, or `null`
 * - `bilingual`: names hold entities, and those that no filter touches hold two languages
 * - `closed`: every file wants a key, also the pictures of courses
 * - `strict`: learners may not know who else is there, nor ask what they may write, or what they answered without a name
 * - `secretive`: learners are not told where the answers of a lesson lead, unless they may take it offline
 * - `untidy`: lists hold odd records, what is empty is `null`, and deletions are done without a word
 * - `ahead`: the site's clock is an hour ahead of the machine's, and others may read the dates of its answers
 * - `abroad`: people have another time zone in their profiles, by which the site counts the days of the calendar
 * - `narrow`: the site's database has no room for long characters, such as emoji
 * - `newer`: the site draws its pages as newer releases do: buttons hold their words, icons come from a font, and other classes
 * - `keyless`: the web server lets nobody reach files with a key in their path
 * - `old`: the site is of an older release, and lacks what the app can do without
 * - `withholding`: the app may not download files, which only browsers get
 */
export const habits = [
    'sparse',
    'bilingual',
    'closed',
    'strict',
    'secretive',
    'untidy',
    'ahead',
    'abroad',
    'narrow',
    'newer',
    'keyless',
    'old',
    'withholding',
] as const;

const usual = 'sparse,bilingual,closed';
const groups: Record<string, string | undefined> = { usual, strange: `${usual},secretive,untidy,ahead,abroad` };

export type Habit = (typeof habits)[number];

/** Those named in the environment: `DEMO_SITE_HABITS=sparse,closed`, `usual` for those that take nothing away, or
 * `strange` for all with which every flow must pass too. */
export function readHabits(text = ''): Habit[] {
    const names = groups[text] ?? text;
    const wanted = names.split(',').filter(Boolean);
    const unknown = wanted.filter((name) => !habits.includes(name as Habit));
    if (unknown.length) {
        throw new Error(`No habit is called ${unknown.join(', ')}: there are ${habits.join(', ')}.`);
    }

    return wanted as Habit[];
}

/** What strict sites tell teachers only. */
const keptFromLearners = new Set([
    'core_enrol_get_enrolled_users',
    'core_user_get_course_user_profiles',
    'core_user_get_users_by_field',
    'mod_forum_can_add_discussion',
]);

export function checkHabits(state: SiteState, method: string, user: User, params: unknown): void {
    const isTeacher = user.admin || state.coursesOf(user.id).some(({ id }) => state.teaches(user, id));
    if (state.habits.has('strict') && keptFromLearners.has(method) && !isTeacher) {
        throw new SiteError('nopermissions', 'Sorry, but you do not currently have permissions to do that.');
    }
    if (state.habits.has('narrow') && /[\u{10000}-\u{10ffff}]/u.test(JSON.stringify(params))) {
        throw new SiteError('dmlwriteexception', 'Error writing to database', { exception: 'dml_write_exception' });
    }
}

type Fields = Record<string, unknown>;

/** Fields that answers may lack, wherever they stand. Without a value they are not sent. */
const optionalFields = new Set(
    (
        'activitybadge afterlink attachments availabilityinfo badges city contentsinfo country customdata customfields ' +
        'department description enrolledcourses groups idnumber institution interests introattachments introfiles ' +
        'messageinlinefiles overviewfiles phone1 phone2 preferences ratinginfo roles summaryfiles tags url warnings'
    ).split(' '),
);

/** Fields that are there in any case, and hold `null` where there is nothing to tell. */
const nullFields = new Set(['groupname', 'imageurl', 'lastmessagedate', 'subname', 'timecheckstate', 'timemodifiedsubmission']);

/** Fields that untidy sites send as `null` where there is nothing to tell, be it a text or a list. */
const untidyFields = new Set(
    'badgeurl contacts grade noncontacts previousattempts smallmessage subject summary tags viewurl'.split(' '),
);

/** Where such sites have a record of which little is left, as of something that was deleted. */
const oddLists = new Set(['badges', 'entries', 'events', 'grades', 'messages', 'notifications']);

const silentDeletions = new Set([
    'core_comment_delete_comments',
    'core_message_delete_message',
    'core_notes_delete_notes',
    'mod_data_delete_entry',
]);

function makeUntidy(method: string, told: unknown): unknown {
    if (silentDeletions.has(method)) {
        return null;
    }
    const treat = (value: unknown): unknown => {
        if (Array.isArray(value)) {
            return value.map(treat);
        }
        if (typeof value !== 'object' || value === null) {
            return value;
        }

        return Object.fromEntries(
            Object.entries(value).map(([name, entry]) => {
                if (untidyFields.has(name) && isEmpty(entry)) {
                    return [name, null];
                }
                const treated = treat(entry);
                const hasOdd = oddLists.has(name) && Array.isArray(treated) && treated.length > 0;

                return [name, hasOdd ? [...treated, { id: null, name: null }] : treated];
            }),
        );
    };

    return treat(told);
}

/** What drawn pages hold for browsers, as newer releases write it. */
const redraw = (html: string): string =>
    html
        .replace(/<input type="submit"([^>]*?) value="([^"]*)"([^>]*)>/g, '<button type="submit"$1 value="$2"$3>$2</button>')
        .replace(
            /<img class="icon [^>]*grade_correct" title="(\w+)"[^>]*>/g,
            '<i class="icon fa fa-check text-success" title="$1"></i>',
        )
        .replace(
            /<img class="icon [^>]*grade_incorrect" title="(\w+)"[^>]*>/g,
            '<i class="icon fa fa-xmark text-danger" title="$1"></i>',
        )
        .replace(/(?<=class="(?:feedbackspan )?)accesshide(?=")/g, 'visually-hidden')
        .replace(/(?<=class=")(?:media|media-body|media-heading|itemimage)(?=")/g, 'd-flex');

const isEmpty = (value: unknown): boolean =>
    value === null || value === undefined || value === '' || (Array.isArray(value) && !value.length);

const inTwoLanguages = (name: string): string =>
    `<span lang="en" class="multilang">${withEntities(name)}</span><span lang="de" class="multilang">Auf Deutsch</span>`;

function rename(method: string, record: Fields): Fields {
    const renamed = { ...record };
    const change = (field: string, write: (name: string) => string): void => {
        if (typeof renamed[field] === 'string' && renamed[field]) {
            renamed[field] = write(renamed[field]);
        }
    };
    const isCourse = 'shortname' in record && 'fullname' in record;
    const isActivity = 'modname' in record || 'coursemodule' in record;
    const isGroup = /^core_group_/.test(method) && 'courseid' in record;
    // Of two people alone a conversation has no name of its own.
    const isConversation = /^core_message_get_conversation/.test(method) && record['type'] === 2;

    change('sitename', inTwoLanguages);
    if (isGroup || isConversation) {
        change('name', inTwoLanguages);
    } else if (isActivity) {
        change('name', withEntities);
    }
    if (isCourse) {
        change('fullname', withEntities);
        change('displayname', withEntities);
    }

    return renamed;
}

function withUncleaned(answer: unknown, texts: Map<string, string>): unknown {
    return JSON.parse(JSON.stringify(answer ?? null), (_name, value: unknown) =>
        typeof value === 'string'
            ? [...texts].reduce((text, [word, html]) => text.replaceAll(word, () => namePlayers(html)), value)
            : value,
    );
}

/** An answer as a site with these habits gives it. */
export function withHabits(state: SiteState, method: string, told: unknown): unknown {
    const raw = state.uncleaned.size ? withUncleaned(told, state.uncleaned) : told;
    const whole = state.addition ? withAddition(raw, state.addition) : raw;
    const answer = state.habits.has('untidy') ? makeUntidy(method, whole) : whole;
    if (!state.habits.size) {
        return answer;
    }
    const isSparse = state.habits.has('sparse');
    const treat = (value: unknown, isWhole = false): unknown => {
        if (Array.isArray(value)) {
            return value.map((entry) => treat(entry));
        }
        if (typeof value === 'string' && state.habits.has('newer')) {
            return redraw(value);
        }
        if (typeof value !== 'object' || value === null) {
            return value;
        }
        const record = state.habits.has('bilingual') ? rename(method, value as Fields) : (value as Fields);
        const entries = Object.entries(record)
            // What was asked for is there, though it be an empty list.
            .filter(
                ([name, entry]) => !isSparse || !isEmpty(entry) || !(isWhole ? name === 'warnings' : optionalFields.has(name)),
            )
            .map(([name, entry]) => [name, isSparse && nullFields.has(name) && isEmpty(entry) ? null : treat(entry)]);

        return Object.fromEntries(entries);
    };

    return treat(answer, true);
}

/** What the app does without where a site lacks it, beside the conversations. */
const laterFunctions = [
    'core_blog_get_entries',
    'core_calendar_get_action_events_by_courses',
    'core_calendar_get_action_events_by_timesort',
    'core_calendar_get_allowed_event_types',
    'core_calendar_get_calendar_event_by_id',
    'core_calendar_get_calendar_monthly_view',
    'core_comment_add_comments',
    'core_course_check_updates',
    'core_course_get_courses_by_field',
    'core_course_get_user_administration_options',
    'core_course_get_user_navigation_options',
    'core_enrol_search_users',
    'core_files_delete_draft_files',
    'core_filters_get_available_in_context',
    'core_h5p_get_trusted_h5p_file',
    'core_rating_add_rating',
    'core_rating_get_item_ratings',
    'core_tag_get_tag_cloud',
    'core_tag_get_tag_collections',
    'core_tag_get_tagindex_per_area',
    'core_xapi_statement_post',
    'enrol_guest_get_instance_info',
    'gradereport_overview_get_course_grades',
    'gradereport_user_get_grade_items',
    'mod_assign_list_participants',
    'mod_assign_submit_grading_form',
    'mod_folder_get_folders_by_courses',
    'mod_forum_get_discussion_posts',
    'mod_forum_get_forum_access_information',
    'mod_forum_get_forum_discussions',
    'mod_label_get_labels_by_courses',
    'mod_resource_get_resources_by_courses',
    'mod_scorm_get_scorm_access_information',
    'mod_url_get_urls_by_courses',
    'tool_mobile_call_external_functions',
    'tool_mobile_get_content',
];

/** Makes a new site one that has these habits. */
export function takeHabits(state: SiteState, wanted: readonly Habit[]): void {
    wanted.forEach((habit) => state.habits.add(habit));
    if (state.habits.has('old')) {
        state.release = '3.5.2 (Build: 20180910)';
        state.version = '2018051702';
        [...conversationFunctions, ...laterFunctions].forEach((name) => state.withoutFunctions.add(name));
    }
}
