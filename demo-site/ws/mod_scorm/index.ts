/*
 * Answers the web service calls for SCORM activities and fills the demo school with examples of
 * them. A client lists the activities, fetches the objects of one with their ids, reads what was
 * reported for an attempt, and sends new values back under an object's id alone, from which the
 * activity is found again. Most calls on a single activity go through enter, which turns away
 * those who do not teach the course while it is closed. Reports, ids and grades are left to the
 * functions of attempts.ts, so the sample attempt and those of real calls are stored and graded in
 * the same way.
 */
import { CompletionTracking } from '../../../src/core/course/constants.ts';
import { activityRecord, activitiesOf, completeActivity, viewActivity } from '../../activities.ts';
import type { Call } from '../../call.ts';
import { notFound, SiteError } from '../../errors.ts';
import { bool, fn, int, list, optional, record, text } from '../../functions.ts';
import type { Part } from '../../parts.ts';
import { attach } from '../../school/build.ts';
import { p } from '../../school/text.ts';
import { day, now } from '../../state.ts';
import { warn } from '../../warnings.ts';
import {
    attemptsOf,
    computedOf,
    countAttempts,
    defaultsOf,
    hashOf,
    packageArea,
    packageOf,
    saveTrack,
    scoesOf,
    type ScormSettings,
    settingsOf,
} from './attempts.ts';
import { type Item, makePackage, manyObjects } from './packages.ts';

/**
 * Settings not named here come from the defaults of settingsOf. The key is the activity's name, by
 * which the school below looks one of them up, so both places have to change together.
 */
const packages: Record<string, [intro: string, settings: Partial<ScormSettings>]> = {
    'Safe on the shore': ['Ten minutes that keep your feet dry. You may take it as often as you like.', {}],
    'A day on the shore': ['Several parts, one after the other.', { organizations: manyObjects, grade: 5, grademethod: 0 }],
    'Safe on the shore, two tries': ['The last try counts.', { maxattempt: 2, whatgrade: 3, lastattemptlock: true }],
    'Safe on the shore, of a newer kind': ['', { version: 'SCORM_1.3' }],
    'Safe in winter': ['', { closed: 'This activity opens on the first of December.' }],
};

/** Packed once for all sites of a process. */
const editions = [makePackage('shore.zip'), makePackage('shore.zip', 'Second edition')];

export const part: Part = {
    // Runs in a fixed order: activities first, then their packages, then one earlier attempt.
    school(school) {
        const course = school.course('SHORE').in('Courses from elsewhere');
        for (const [name, [intro, settings]] of Object.entries(packages)) {
            course.add('scorm', name, { intro: intro && p(intro), completion: CompletionTracking.automatic, settings });
        }
        // Goes through the whole site, so SCORM activities that other parts have added by now get
        // their packages too. Areas count from 1: the first package lies in edition 1, the
        // default, and the second in edition 2.
        for (const module of school.site.modules.values()) {
            if (module.modname === 'scorm') {
                editions.forEach((edition, index) => attach(school.site, packageArea(module, index + 1), [edition]));
            }
        }
        const tries = school.activity('Safe on the shore, two tries');
        // The first entry is the organisation "only"; the second is the object that can be played.
        const [, safety] = scoesOf(tries);
        // Uses up one of the two tries, begun a day ago. As it is the sole attempt, a raw score of
        // 20 on a scale of 100 gives a grade of 20 whichever attempt counts. The call goes
        // straight to the store, past the checks that a web service call meets.
        saveTrack(school.site, tries, school.user('student').id, 1, safety.id, [
            ['x.start.time', String(now() - day)],
            ['cmi.core.score.raw', '20'],
            ['cmi.core.lesson_status', 'failed'],
            ['cmi.core.total_time', '00:04:10'],
        ]);
    },
};

/**
 * A closed activity is still listed for those who do not teach the course, but with its basic
 * record only, and a warning carries the reason. A missing package shortens the record in the same
 * way, without a warning.
 */
export const mod_scorm_get_scorms_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => {
    const modules = activitiesOf(call, 'scorm', courseids);

    return {
        scorms: modules.map((module) => {
            const settings = settingsOf(module);
            const file = packageOf(call.site, module);
            // Holds the empty string, a boolean or nothing more than that, and is only tested for
            // truth.
            const isClosed = settings.closed && !call.site.teaches(call.user, module.course);

            // The field launch takes the first entry that plays something, so each package needs
            // at least one. For manyObjects that is "welcome", the second entry: instance 2 gives
            // 202.
            return {
                ...activityRecord(call, module),
                ...(isClosed || !file
                    ? {}
                    : {
                          packagesize: file.content.length,
                          packageurl: call.fileUrl(file),
                          version: settings.version,
                          maxgrade: settings.grade,
                          grademethod: settings.grademethod,
                          whatgrade: settings.whatgrade,
                          maxattempt: settings.maxattempt,
                          forcecompleted: settings.forcecompleted,
                          forcenewattempt: settings.forcenewattempt,
                          lastattemptlock: settings.lastattemptlock,
                          displayattemptstatus: 1,
                          displaycoursestructure: settings.displaycoursestructure,
                          sha1hash: hashOf(file),
                          reference: file.filename,
                          launch: scoesOf(module).find(({ item }) => item.plays)!.id,
                          skipview: settings.skipview,
                          hidebrowse: settings.hidebrowse,
                          hidetoc: settings.hidetoc,
                          nav: 1,
                          auto: settings.auto,
                          popup: settings.popup,
                          width: settings.width,
                          height: settings.height,
                          timeopen: 0,
                          timeclose: 0,
                          scormtype: 'local',
                          protectpackagedownloads: false,
                      }),
            };
        }),
        warnings: modules
            .filter((module) => settingsOf(module).closed && !call.site.teaches(call.user, module.course))
            .map((module) => warn('1', settingsOf(module).closed, 'scorm', module.instance)),
    };
});

/** The activity, when the user may enter it now. */
function enter(call: Call, id: number) {
    // Takes the instance id, not the id of the course module.
    const module = call.instance('scorm', id);
    const { closed } = settingsOf(module);
    // The text of the setting is itself the message that the user gets. An empty one means open.
    if (closed && !call.site.teaches(call.user, module.course)) {
        throw new SiteError('notopenyet', closed);
    }

    return module;
}

/**
 * Tells a lesson from a file by the dot: "boots" is a lesson, "welcome.html" is not, and a chapter
 * that plays nothing is not either. Keys of lessons must therefore stay free of dots.
 */
const isLesson = ({ plays }: Item) => !!plays && !plays.includes('.');

/**
 * Takes a Map as well as an array of pairs.
 */
const toEntries = (values: Iterable<[string, string]>) => Array.from(values, ([element, value]) => ({ element, value }));

/**
 * Every lesson is played by the same lesson.html, and the extra parameter, such as ?lesson=boots,
 * tells its script which one to show. An organisation's own entry has an empty organization and
 * drops out when one is asked for. The sortorder counts what is left: asking for "short" gives its
 * two items 1 and 2, while their ids still end in 10 and 11.
 */
export const mod_scorm_get_scorm_scoes = fn(
    { scormid: int, organization: optional(text, '') },
    (call, { scormid, organization }) => ({
        scoes: scoesOf(enter(call, scormid))
            .filter((sco) => !organization || sco.organization === organization)
            .map(({ id, item, parent, organization: belongsTo }, index) => ({
                id,
                scorm: scormid,
                manifest: 'shore',
                organization: belongsTo,
                parent,
                identifier: item.identifier,
                launch: isLesson(item) ? 'lesson.html' : (item.plays ?? ''),
                // Chapters count as assets without a page.
                scormtype: parent === '/' ? '' : isLesson(item) ? 'sco' : 'asset',
                title: call.name(item.title),
                sortorder: index + 1,
                ...(isLesson(item) ? { extradata: [{ element: 'parameters', value: `?lesson=${item.plays}` }] } : {}),
            })),
        warnings: [],
    }),
);

/**
 * Does not go through enter, so the permissions can be read while the activity is closed too.
 */
export const mod_scorm_get_scorm_access_information = fn({ scormid: int }, (call, { scormid }) => {
    const module = call.instance('scorm', scormid);
    const isTeacher = call.site.teaches(call.user, module.course);

    return {
        canaddinstance: isTeacher,
        canviewreport: isTeacher,
        canskipview: !isTeacher,
        cansavetrack: true,
        canviewscores: true,
        candeleteresponses: isTeacher,
        candeleteownresponses: false,
        warnings: [],
    };
});

export const mod_scorm_get_scorm_attempt_count = fn(
    { scormid: int, userid: int, ignoremissingcompletion: optional(bool, false) },
    (call, { scormid, userid }) => {
        // A closed activity is reported before a lack of permission.
        const module = enter(call, scormid);
        // People may ask about themselves; about others only who teaches the course may.
        if (userid !== call.user.id && !call.site.teaches(call.user, module.course)) {
            throw new SiteError('nopermissions', 'Sorry, but you do not currently have permissions to do that.');
        }

        return { attemptscount: countAttempts(call.site, module, userid), warnings: [] };
    },
);

/**
 * Answers for the caller alone, as no user can be named. An attempt that nobody has stored yet is
 * no error: each object then comes with its defaults and with computed values that are empty or
 * zero.
 */
export const mod_scorm_get_scorm_user_data = fn({ scormid: int, attempt: int }, (call, { scormid, attempt }) => {
    const module = enter(call, scormid);
    const reported = attemptsOf(call.site, module, call.user.id).get(attempt);

    return {
        data: scoesOf(module).map((sco) => {
            const tracks = reported?.get(sco.id);

            // Computed values come first and the reported ones follow under their own cmi names.
            // The defaults are sent apart, so that a client can tell them from what was reported.
            return {
                scoid: sco.id,
                userdata: toEntries([...Object.entries(computedOf(call.user, sco, tracks)), ...(tracks ?? [])]),
                defaultdata: toEntries(Object.entries(defaultsOf(call.user, sco))),
            };
        }),
        warnings: [],
    };
});

/**
 * All checks come before saveTrack, so a refused call stores nothing.
 */
export const mod_scorm_insert_scorm_tracks = fn(
    { scoid: int, attempt: int, tracks: list(record({ element: text, value: text })) },
    (call, { scoid, attempt, tracks }) => {
        // The call names only the object, so the activity is searched for by working out the ids
        // of each SCORM activity. This works because the ids contain the instance.
        const module = [...call.site.modules.values()].find(
            (entry) => entry.modname === 'scorm' && scoesOf(entry).some(({ id }) => id === scoid),
        );
        if (!module) {
            throw notFound('scorm_scoes');
        }
        // Called only for its refusal; the module is known already.
        enter(call, module.instance);
        // Unlike closed, this holds for teachers too.
        const { locked } = settingsOf(module);
        if (locked) {
            throw new SiteError('trackingnotallowed', locked);
        }
        saveTrack(
            call.site,
            module,
            call.user.id,
            attempt,
            scoid,
            tracks.map(({ element, value }) => [element, value]),
        );
        call.noteUpdate(module, 'tracks');
        // Looks at what this call brings, not at what is stored. "incomplete" does not match, as
        // it lacks the final d, and neither does "failed"; a later failure does not take a
        // completion back here.
        if (tracks.some(({ element, value }) => element === 'cmi.core.lesson_status' && /passed|completed/.test(value))) {
            completeActivity(call, module);
        }

        // Made up from the object and the position, and not stored: three values for object 302
        // give 302000, 302001 and 302002, and the next call gives the same again.
        return { trackids: tracks.map((_track, index) => scoid * 1000 + index), warnings: [] };
    },
);

/**
 * The object has to belong to the activity named, not just to exist. A scoid of 0, the default,
 * names no object, so there is nothing to look up.
 */
export const mod_scorm_launch_sco = fn({ scormid: int, scoid: optional(int, 0) }, (call, { scormid, scoid }) => {
    if (scoid && !scoesOf(enter(call, scormid)).some(({ id }) => id === scoid)) {
        throw notFound('scorm_scoes');
    }

    return { status: true, warnings: [] };
});

export const mod_scorm_view_scorm = fn({ scormid: int }, (call, { scormid }) => {
    // Comes first, so that a refused visit does not count as a view.
    enter(call, scormid);

    return viewActivity(call, 'scorm', scormid);
});
