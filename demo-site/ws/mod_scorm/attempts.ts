/*
 * Holds what learning objects have reported and turns it into a grade. Reports lie in the site's
 * store by module and user, then by attempt, then by object, as pairs of element and value.
 * saveTrack merges new values into them and at once has gradeOf work out the grade, which is
 * scaled to the activity's maximum and passed to the gradebook. The ids that tie reports to
 * objects come from scoesOf, which numbers the tree of the package afresh on each call. All of it
 * reads its settings through settingsOf, which fills the gaps with defaults.
 */
import { createHash } from 'node:crypto';

import {
    GRADEAVERAGE,
    GRADESCOES,
    GRADESUM,
    AVERAGEATTEMPT,
    FIRSTATTEMPT,
    GRADEHIGHEST,
    HIGHESTATTEMPT,
    LASTATTEMPT,
} from '../../../src/addon/mod/scorm/constants.ts';
import { gradeActivity } from '../../gradebook.ts';
import { fullName } from '../../people.ts';
import type { Module, SiteFile, SiteState, User } from '../../state.ts';
import { context } from '../../state.ts';
import { type Item, oneObject, type Organization } from './packages.ts';

export interface ScormSettings {
    /**
     * The tree from which scoesOf derives the ids.
     */
    organizations: Organization[];
    /** Which of its stored packages the activity shows. */
    edition: number;
    version: string;
    /**
     * The top of the scale in the gradebook; saveTrack converts to it.
     */
    grade: number;
    /**
     * How the objects of one attempt become one number.
     */
    grademethod: number;
    /**
     * Which attempt counts, or whether their average does.
     */
    whatgrade: number;
    maxattempt: number;
    forcenewattempt: number;
    forcecompleted: boolean;
    lastattemptlock: boolean;
    hidebrowse: boolean;
    hidetoc: number;
    skipview: number;
    displaycoursestructure: boolean;
    auto: boolean;
    popup: number;
    width: number;
    height: number;
    /** Why nobody may enter it now. */
    closed: string;
    /** Why the site takes nothing that people did. */
    locked: string;
}

/**
 * The module's own values come last and win. Each call gives a new object, but the default
 * organizations are the shared oneObject, so they must not be changed in place.
 */
export const settingsOf = (module: Module): ScormSettings => ({
    organizations: oneObject,
    edition: 1,
    version: 'SCORM_1.2',
    grade: 100,
    grademethod: GRADEHIGHEST,
    whatgrade: HIGHESTATTEMPT,
    maxattempt: 0,
    forcenewattempt: 0,
    forcecompleted: false,
    lastattemptlock: false,
    hidebrowse: false,
    hidetoc: 0,
    skipview: 0,
    displaycoursestructure: true,
    auto: false,
    popup: 0,
    width: 100,
    height: 500,
    closed: '',
    locked: '',
    ...module.settings,
});

/**
 * Each edition has an area of its own, so a change of the setting switches packages without moving
 * a file.
 */
export const packageArea = (module: Module, edition = settingsOf(module).edition): string =>
    `${context.module(module.id)}/mod_scorm/package/${edition}`;

/**
 * Undefined while the area is empty; callers have to check.
 */
export const packageOf = (site: SiteState, module: Module): SiteFile | undefined => site.filesIn(packageArea(module))[0];

/**
 * Depends on the bytes alone, so two packages of the same name can still be told apart.
 */
export const hashOf = (file: SiteFile): string => createHash('sha1').update(file.content).digest('hex');

/** Something in a package, as the site lists it: organisations, chapters, and what can be played. */
export interface Sco {
    id: number;
    /**
     * Empty for an organisation itself.
     */
    organization: string;
    /**
     * Identifier of the item above, or "/" for an organisation.
     */
    parent: string;
    item: Item;
}

/**
 * Ids are the instance times 100 plus the position: instance 3 gives 301, 302 and so on. Reports
 * are stored under these ids, so an item inserted in the middle shifts the later ones away from
 * their reports. More than 100 entries would run into the ids of the next instance.
 */
export function scoesOf(module: Module): Sco[] {
    const scoes: Sco[] = [];
    // Each entry is pushed before its children, which gives the order of the manifest. At the top
    // the organization is empty, so the children take the identifier of that entry, and deeper
    // levels pass it on.
    const add = (item: Item, organization: string, parent: string): void => {
        scoes.push({ id: module.instance * 100 + scoes.length + 1, organization, parent, item });
        item.items?.forEach((child) => add(child, organization || item.identifier, item.identifier));
    };
    settingsOf(module).organizations.forEach((organization) => add(organization, '', '/'));

    return scoes;
}

/** What one object has reported: values by the names of the elements. */
type Tracks = Map<string, string>;

/** By attempt, then by object. */
export const attemptsOf = (site: SiteState, module: Module, userId: number) =>
    site.store(`mod_scorm:${module.id}:${userId}`, () => new Map<number, Map<number, Tracks>>());

/**
 * The highest number, not how many there are: attempts 1 and 3 give 3. The 0 covers a user without
 * any.
 */
export const countAttempts = (site: SiteState, module: Module, userId: number) =>
    Math.max(0, ...attemptsOf(site, module, userId).keys());

export function saveTrack(
    site: SiteState,
    module: Module,
    userId: number,
    attempt: number,
    scoId: number,
    tracks: [string, string][],
) {
    // Values are merged: an element reported again replaces its old value, and the others stay.
    const attempts = attemptsOf(site, module, userId);
    const scoes = attempts.get(attempt) ?? new Map<number, Tracks>();
    const known = scoes.get(scoId) ?? new Map<string, string>();
    tracks.forEach(([element, value]) => known.set(element, value));
    attempts.set(attempt, scoes.set(scoId, known));
    // Has to follow the storing, because gradeOf reads the store again. A result of 20 out of 100
    // in an activity with a grade of 50 is passed on as 10.
    gradeActivity(site, userId, module, {
        grade: (gradeOf(site, module, userId) / maximumOf(module)) * settingsOf(module).grade,
    });
}

/**
 * Gives an empty string when nothing was reported, and otherwise the status with "not attempted"
 * written as one word.
 */
const statusOf = (tracks?: Tracks) => (tracks?.get('cmi.core.lesson_status') ?? '').replace('not attempted', 'notattempted');

/** What the site works out from what an object has reported. */
export function computedOf(user: User, { item }: Sco, tracks?: Tracks): Record<string, string> {
    // Every value is a string, as the service sends nothing else. Without prerequisites the key is
    // left out altogether.
    return {
        status: statusOf(tracks),
        score_raw: tracks?.get('cmi.core.score.raw') ?? '',
        total_time: tracks?.get('cmi.core.total_time') ?? '00:00:00',
        session_time: tracks?.get('cmi.core.session_time') ?? '00:00:00',
        student_id: user.username,
        student_name: fullName(user),
        isvisible: String(!item.isHidden),
        ...(item.prerequisites === undefined ? {} : { prerequisites: item.prerequisites }),
    };
}

/** With what an object begins. */
export const defaultsOf = (user: User, { item }: Sco): Record<string, string> => ({
    'cmi.core.student_id': user.username,
    'cmi.core.student_name': fullName(user),
    'cmi.core.credit': 'credit',
    'cmi.core.entry': 'ab-initio',
    'cmi.launch_data': '',
    ...(item.mastery === undefined ? {} : { 'cmi.student_data.mastery_score': item.mastery }),
});

/**
 * GRADESCOES yields a count of objects, so its scale is the number of entries; the other methods
 * are measured against 100.
 */
const maximumOf = (module: Module) => (settingsOf(module).grademethod === GRADESCOES ? scoesOf(module).length : 100);

/**
 * An empty list gives 0 rather than the NaN of 0 / 0.
 */
const average = (values: number[]) => (values.length ? values.reduce((sum, value) => sum + value, 0) / values.length : 0);

/**
 * Works in two steps: grademethod makes one number of each attempt, then whatgrade makes one of
 * all attempts.
 */
export function gradeOf(site: SiteState, module: Module, userId: number): number {
    const { grademethod, whatgrade } = settingsOf(module);
    // A Map keeps the order of insertion, and attempts may be reported out of turn; first and last
    // need them by number.
    const attempts = [...attemptsOf(site, module, userId)].sort(([one], [other]) => one - other);
    const grades = attempts.map(([, scoes]) => {
        const tracks = [...scoes.values()];
        // An object without a raw score is left out instead of counting as 0, which matters for
        // the average. A reported "0" is a non-empty string and does count.
        const scores = tracks.flatMap((values) =>
            values.get('cmi.core.score.raw') ? [Number(values.get('cmi.core.score.raw'))] : [],
        );

        // All four are worked out and one is picked, so grademethod must be one of these
        // constants. Scores of 20 and 100 give 100 as the highest, 60 as the average and 120 as
        // the sum.
        return {
            [GRADESCOES]: tracks.filter((values) => ['passed', 'completed'].includes(statusOf(values))).length,
            [GRADEHIGHEST]: Math.max(0, ...scores),
            [GRADEAVERAGE]: average(scores),
            [GRADESUM]: scores.reduce((sum, score) => sum + score, 0),
        }[grademethod]!;
    });

    // Attempts worth 20, 60 and 45 give 60 as the highest, 42 as the rounded average, 20 as the
    // first and 45 as the last. Without attempts each choice gives 0.
    return {
        [HIGHESTATTEMPT]: Math.max(0, ...grades),
        [AVERAGEATTEMPT]: Math.round(average(grades)),
        [FIRSTATTEMPT]: grades[0] ?? 0,
        [LASTATTEMPT]: grades.at(-1) ?? 0,
    }[whatgrade]!;
}
