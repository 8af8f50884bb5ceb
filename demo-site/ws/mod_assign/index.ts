/*
 * Answers the requests of students and graders about assignments, out of the attempts, grades and
 * workflow states held in the memory of each assignment. Saving and submitting work on the
 * caller's last attempt, change it only after all checks have passed, and end in noteWork. Both
 * ways of grading go through openGrading and then grade, which may append a reopened attempt. Some
 * refusals come back as warnings in the answer, others are thrown as errors.
 */
import { activitiesOf, completeActivity, viewActivity } from '../../activities.ts';
import type { Call } from '../../call.ts';
import { notAllowed, SiteError } from '../../errors.ts';
import { decodeForm, type FormRecord } from '../../forms.ts';
import { bool, float, fn, int, list, optional, record, text } from '../../functions.ts';
import type { Part } from '../../parts.ts';
import { gradeActivity, gradeOutcome, outcomesOf } from '../../gradebook.ts';
import { fullName } from '../../people.ts';
import { now, type Module, type User } from '../../state.ts';
import {
    assignRecord,
    attemptRecord,
    feedbackPlugins,
    feedbackRecord,
    gradeRecord,
    gradingSummary,
    lastAttempt,
} from './records.ts';
import { fillSchool } from './school.ts';
import {
    attemptsOf,
    blindIdOf,
    filesArea,
    findObstacle,
    findStudent,
    gradeOf,
    gradingStatusOf,
    groupOf,
    hasOwnRecord,
    isBegun,
    memoryOf,
    newAttempt,
    settingsOf,
    studentsOf,
    textArea,
    touch,
    type Attempt,
} from './work.ts';

export const part: Part = { school: fillSchool };

/** Refusals that sites answer as a warning beside nothing. */
const refuse = (assignmentid: number, warningcode: string, message: string) => [
    { item: 'module', itemid: assignmentid, warningcode, message },
];

const teaches = (call: Call, module: Module): boolean => call.site.teaches(call.user, module.course);

export const mod_assign_get_assignments = fn(
    {
        courseids: optional(list(int), []),
        capabilities: optional(list(text), []),
        includenotenrolledcourses: optional(bool, false),
    },
    (call, { courseids }) => {
        const modules = activitiesOf(call, 'assign', courseids);
        // Courses asked for stay in the answer even without assignments; with no ids given, only
        // courses that occur among the modules found are listed.
        const courses = courseids.length ? courseids : [...new Set(modules.map(({ course }) => course))];

        return {
            courses: courses.map((id) => {
                const { fullname, shortname, timemodified } = call.site.courses.get(id)!;

                return {
                    id,
                    fullname: call.name(fullname),
                    shortname,
                    timemodified,
                    assignments: modules.filter(({ course }) => course === id).map((module) => assignRecord(call, module)),
                };
            }),
            warnings: [],
        };
    },
);

export const mod_assign_get_submission_status = fn(
    { assignid: int, userid: optional(int, 0), groupid: optional(int, 0) },
    (call, { assignid, userid, groupid }) => {
        const module = call.instance('assign', assignid);
        const user = findStudent(call, module, userid);
        const isStudent = studentsOf(call.site, module).includes(user);
        // Who looks for the first time has the record begun, and is told of it from the next time on.
        const isFirstLook = user.id === call.user.id && !isBegun(call.site, module, user.id);
        // The last attempt goes into lastattempt, so it is cut off here: of three attempts, the
        // first two are earlier ones.
        const earlier = isStudent ? attemptsOf(call.site, module, user.id).slice(0, -1) : [];
        const feedback = isStudent ? feedbackRecord(call, module, user) : undefined;

        // lastAttempt passes true to attemptsOf for the caller's own record, so isFirstLook has to
        // be settled before this point.
        return {
            ...(teaches(call, module) ? { gradingsummary: gradingSummary(call, module, groupid) } : {}),
            ...(isStudent ? { lastattempt: lastAttempt(call, module, user, isFirstLook) } : {}),
            ...(feedback ? { feedback } : {}),
            // In no order that anybody promised.
            previousattempts: earlier.toReversed().map((attempt) => {
                const grade = gradeOf(call.site, module, user.id, attempt.number);

                return {
                    attemptnumber: attempt.number,
                    submission: attemptRecord(call, module, attempt, { userid: user.id }),
                    ...(grade
                        ? { grade: gradeRecord(call, module, grade), feedbackplugins: feedbackPlugins(call, module, grade) }
                        : {}),
                };
            }),
            warnings: [],
        };
    },
);

export const mod_assign_get_submissions = fn(
    { assignmentids: list(int), status: optional(text, ''), since: optional(int, 0), before: optional(int, 0) },
    (call, { assignmentids: [id] }) => {
        const module = call.instance('assign', id);
        if (!teaches(call, module)) {
            return { assignments: [], warnings: refuse(id, '1', 'You may not see the submissions of others.') };
        }
        const { blind } = settingsOf(module);
        const { attempts } = memoryOf(call.site, module);
        // Attempts are kept under user or group keys. Student 5 of group 3 is listed if there is a
        // key user5 or group3; whoever has neither is left out.
        const submissions = studentsOf(call.site, module)
            .filter((user) => attempts.has(`user${user.id}`) || attempts.has(`group${groupOf(call.site, module, user.id)?.id}`))
            .map((user) => ({
                ...attemptRecord(call, module, attemptsOf(call.site, module, user.id).at(-1)!, { userid: blind ? 0 : user.id }),
                ...(blind ? { blindid: blindIdOf(call.site, module, user.id) } : {}),
                gradingstatus: gradingStatusOf(call.site, module, user.id),
            }));

        if (settingsOf(module).team && !blind && call.site.habits.has('untidy')) {
            // Such sites list what a group has handed in once, and no user with it.
            const groups = new Map(submissions.map((entry) => [entry.id, entry]));
            // The map above keeps one entry for each attempt id, so members who share attempt 40
            // leave a single one. Blind assignments do not get here, so userid still names a
            // student whose group can be looked up.
            const ofGroups = [...groups.values()].map((entry) => ({
                ...entry,
                userid: 0,
                groupid: groupOf(call.site, module, entry.userid)?.id ?? 0,
                gradingstatus: 'notgraded',
            }));

            return { assignments: [{ assignmentid: id, submissions: ofGroups }], warnings: [] };
        }

        return { assignments: [{ assignmentid: id, submissions }], warnings: [] };
    },
);

export const mod_assign_list_participants = fn(
    {
        assignid: int,
        groupid: int,
        filter: text,
        skip: optional(int, 0),
        limit: optional(int, 0),
        onlyids: optional(bool, false),
        includeenrolments: optional(bool, true),
    },
    (call, { assignid, groupid }) => {
        const module = call.instance('assign', assignid);
        if (!teaches(call, module)) {
            throw notAllowed('View grades');
        }
        const { blind, team } = settingsOf(module);
        const { groups } = call.site.courses.get(module.course)!;
        // An id that matches no group leaves members undefined, and then all students are listed.
        const members = groups.find(({ id }) => id === groupid)?.members;

        return studentsOf(call.site, module)
            .filter(({ id }) => !members || members.has(id))
            .map((user) => {
                const { status } = attemptsOf(call.site, module, user.id).at(-1)!;
                const own = groups.filter((group) => group.members.has(user.id)).map(({ id, name }) => ({ id, name }));
                const blindId = blind ? blindIdOf(call.site, module, user.id) : 0;

                // Under blind marking, the blind id replaces the user id and the name, and the
                // picture is left out, as each would give the student away. In team work, a
                // student's group is named directly only if there is exactly one.
                return {
                    id: blindId || user.id,
                    fullname: blind ? `Participant ${blindId}` : fullName(user),
                    ...(blind ? {} : { profileimageurl: call.userPicture(user) }),
                    submitted: status === 'submitted',
                    requiregrading: false,
                    ...(team ? { groups: own } : {}),
                    ...(own.length === 1 && team ? { groupid: own[0].id, groupname: own[0].name } : {}),
                };
            });
    },
);

export const mod_assign_get_user_mappings = fn({ assignmentids: list(int) }, (call, { assignmentids: [id] }) => {
    const module = call.instance('assign', id);
    // While marking is blind, callers get only their own mapping, if they are students, since the
    // others would link blind ids to people.
    const students = studentsOf(call.site, module).filter((user) => user.id === call.user.id || !settingsOf(module).blind);

    return {
        assignments: [
            {
                assignmentid: id,
                mappings: students.map((user) => ({ id: blindIdOf(call.site, module, user.id), userid: user.id })),
            },
        ],
        warnings: [],
    };
});

export const mod_assign_get_grades = fn(
    { assignmentids: list(int), since: optional(int, 0) },
    (call, { assignmentids: [id] }) => {
        const module = call.instance('assign', id);
        const all = [...memoryOf(call.site, module).grades.values()].flat();
        const grades = all
            .filter(({ user }) => user === call.user.id || teaches(call, module))
            // The list is made from what students have begun.
            .filter(({ user }) => hasOwnRecord(call.site, module, user));

        return grades.length
            ? {
                  assignments: [{ assignmentid: id, grades: grades.map((grade) => gradeRecord(call, module, grade)) }],
                  warnings: [],
              }
            : { assignments: [], warnings: refuse(id, '3', 'No grades found') };
    },
);

/**
 * Text as an editor sends it; itemid names the draft area of its embedded files, and 0 means that
 * there are none to take over.
 */
const editor = record({ text, format: int, itemid: optional(int, 0) });

export const mod_assign_save_submission = fn(
    {
        assignmentid: int,
        plugindata: record({
            onlinetext_editor: optional(editor),
            files_filemanager: optional(int),
            sounding: optional(text),
        }),
    },
    (call, { assignmentid, plugindata: { onlinetext_editor: written, files_filemanager: draft, sounding } }) => {
        const module = call.instance('assign', assignmentid);
        const { drafts, maxbytes, maxfiles, team, wordlimit } = settingsOf(module);
        const attempt = attemptsOf(call.site, module, call.user.id).at(-1)!;
        const obstacle = findObstacle(module, call.user.id, attempt);
        // Tags become spaces rather than nothing, so that the last word of one paragraph and the
        // first of the next count as two. Text without words gives an empty list.
        const words = written?.text.replace(/<[^>]+>/g, ' ').match(/\S+/g) ?? [];
        // The first reason that applies wins; tests that do not apply yield something falsy. A
        // wordlimit of 0 sets no limit; with 10, ten words pass and eleven are refused. The files
        // are counted in the draft, before it is taken over.
        const problem =
            obstacle ||
            (team && !groupOf(call.site, module, call.user.id) && 'You are in no group.') ||
            (wordlimit && words.length > wordlimit && `At most ${wordlimit} words are allowed.`) ||
            (draft !== undefined && call.draftFiles(draft).length > maxfiles && `At most ${maxfiles} files are allowed.`);
        // All checks come before the first change, so a refused save leaves text, files and status
        // as they were.
        if (problem) {
            return refuse(assignmentid, 'couldnotsavesubmission', problem);
        }

        // Parts that were not sent keep what the attempt already has, so text and files can be
        // saved separately.
        if (written) {
            attempt.text = written.text;
            if (written.itemid) {
                call.takeDraft(written.itemid, textArea(module, attempt));
            }
        }
        if (draft !== undefined) {
            call.takeDraft(draft, filesArea(module, attempt), maxbytes);
        }
        attempt.sounding = sounding ?? attempt.sounding;
        // Where drafts are in use, saving makes a draft that still has to be submitted; otherwise
        // it hands in at once. Clearing submittedBy makes group members submit again, since the
        // content has changed.
        attempt.status = drafts ? 'draft' : 'submitted';
        attempt.submittedBy.clear();
        touch(attempt);
        noteWork(call, module, attempt);

        return [];
    },
);

/** Whoever wants to submit for grading for a group may have to wait for the others. */
export const mod_assign_submit_for_grading = fn(
    { assignmentid: int, acceptsubmissionstatement: bool },
    (call, { assignmentid, acceptsubmissionstatement }) => {
        const module = call.instance('assign', assignmentid);
        const { statement, teamAll } = settingsOf(module);
        const attempt = attemptsOf(call.site, module, call.user.id).at(-1)!;
        const problem =
            findObstacle(module, call.user.id, attempt) ||
            (attempt.status !== 'draft' && 'There is nothing to submit.') ||
            (statement && !acceptsubmissionstatement && 'You must accept the statement.');
        if (problem) {
            return refuse(assignmentid, 'couldnotsubmitforgrading', problem);
        }
        attempt.submittedBy.add(call.user.id);
        const members = groupOf(call.site, module, call.user.id)?.members ?? new Set([call.user.id]);
        // If teamAll is off, the first member to submit does so for all. If it is on, with members
        // 4, 5 and 9, the status stays draft after 4 and 5, and turns to submitted with 9.
        if (!teamAll || [...members].every((id) => attempt.submittedBy.has(id))) {
            attempt.status = 'submitted';
        }
        touch(attempt);
        noteWork(call, module, attempt);

        return [];
    },
);

/**
 * Closes both saving and submitting, once the attempt has its new state. The result of attemptsOf
 * is dropped, so that call matters for its effect on the caller's own record alone, which in team
 * work is not the group's.
 */
function noteWork(call: Call, module: Module, attempt: Attempt): void {
    attemptsOf(call.site, module, call.user.id, true);
    call.noteUpdate(module, 'submissions', attempt.id);
    completeActivity(call, module);
}

/**
 * What both grading functions hand to grade. A comment or stamp left undefined keeps what is
 * stored, while an empty string overwrites it.
 */
interface Grading {
    /** The grade stays as it is without one. */
    grade?: string | number;
    /** Which attempt is graded; the last one if it is negative. */
    attemptnumber: number;
    /**
     * Heeded only if the assignment reopens attempts manually.
     */
    addattempt: boolean;
    /**
     * An empty string leaves the state unchanged.
     */
    workflowstate: string;
    applytoall: boolean;
    comment?: string;
    stamp?: string;
}

/**
 * Stores the grade for the student, or for each member of the group, and may open a further
 * attempt. Callers check permission and the upper bound beforehand, as nothing here does.
 */
function grade(call: Call, module: Module, student: User, given: Grading): void {
    const { pass, reopen, team } = settingsOf(module);
    const memory = memoryOf(call.site, module);
    const members =
        team && given.applytoall ? [...(groupOf(call.site, module, student.id)?.members ?? [student.id])] : [student.id];
    const attempts = attemptsOf(call.site, module, student.id);
    const last = attempts.at(-1)!.number;
    const number = given.attemptnumber < 0 ? last : given.attemptnumber;
    if (number > last) {
        throw new SiteError('invalidattempt', 'There is no such attempt.');
    }
    for (const user of members) {
        const known = gradeOf(call.site, module, user, number);
        // An empty or negative grade means none, so '' and -1 both give undefined, while '0' is a
        // real grade of 0. The next line uses this only if a grade was sent; otherwise the known
        // one stays.
        const chosen = String(given.grade).trim() === '' || Number(given.grade) < 0 ? undefined : Number(given.grade);
        const points = given.grade === undefined ? known?.grade : chosen;
        // A known grade keeps its id, as its feedback files are looked up by it. The time moves on
        // by at least 1: if the known grade is from 100 and now is still 100, it becomes 101.
        const changed = {
            id: known?.id ?? call.site.newId(),
            user,
            attempt: number,
            grade: points,
            grader: call.user.id,
            modified: Math.max(now(), (known?.modified ?? 0) + 1),
            comment: given.comment ?? known?.comment ?? '',
            stamp: given.stamp ?? known?.stamp,
        };
        memory.grades.set(user, [...(memory.grades.get(user) ?? []).filter((entry) => entry !== known), changed]);
        if (given.workflowstate) {
            memory.workflow.set(user, given.workflowstate);
        }
        // The gradebook gets the grade of the last attempt; regrading an earlier one does not
        // touch it.
        if (points !== undefined && number === last) {
            gradeActivity(call.site, user, module, { grade: points, feedback: changed.comment });
        }
        call.site.noteUpdate(user, module.id, 'grades', changed.id);
    }
    // Read again after the loop, since the grade may be one that was already stored. With
    // untilpass and a pass of 50, a 40 on the last attempt opens another, while 50 or no grade
    // does not.
    const points = gradeOf(call.site, module, student.id, number)?.grade;
    const hasFailed = reopen === 'untilpass' && number === last && points !== undefined && points < pass;
    if (hasFailed || (given.addattempt && reopen === 'manual')) {
        attempts.push(newAttempt(call.site, last + 1, 'reopened'));
    }
}

/** The module and the student, if the caller may grade there. */
function openGrading(call: Call, assignmentid: number, userid: number): { module: Module; student: User } {
    const module = call.instance('assign', assignmentid);
    if (!teaches(call, module)) {
        throw notAllowed('Grade assignment');
    }

    return { module, student: findStudent(call, module, userid) };
}

export const mod_assign_submit_grading_form = fn(
    { assignmentid: int, userid: int, jsonformdata: text },
    (call, { assignmentid, userid, jsonformdata }) => {
        const { module, student } = openGrading(call, assignmentid, userid);
        // The text is JSON that holds one string, and that string is the encoded form, so it is
        // decoded twice.
        const form = decodeForm(JSON.parse(jsonformdata) as string);
        const { grade: max, scale } = settingsOf(module);
        const points = String(form.grade ?? '');
        const best = scale?.length ?? max;
        // On a scale of four words the best is 4. With a best of 100, 100 passes, and 101 or a
        // word is refused. An empty string is 0 to Number and passes; grade then takes it as no
        // grade.
        if (Number.isNaN(Number(points)) || Number(points) > best) {
            return refuse(assignmentid, 'couldnotsavegrade', `The grade must be between 0 and ${best}.`);
        }
        const comment = (form.assignfeedbackcomments_editor as FormRecord | undefined)?.text;
        // A missing grade field must stay undefined to keep the stored grade, whereas an empty one
        // clears it. Without an attempt number, -1 selects the last attempt.
        grade(call, module, student, {
            grade: form.grade === undefined ? undefined : points,
            attemptnumber: Number(form.attemptnumber ?? -1),
            addattempt: form.addattempt === '1',
            workflowstate: String(form.workflowstate ?? ''),
            applytoall: form.applytoall === '1',
            comment: comment === undefined ? undefined : String(comment),
            stamp: form.stamp === undefined ? undefined : String(form.stamp),
        });
        // Each outcome has a field of its own, keyed once more by user: outcome_3 with key 12
        // holds the choice for user 12. Outcomes without a field stay as they are, and applytoall
        // does not extend them to the group.
        for (const { number } of outcomesOf(call.site, module, student.id)) {
            const chosen = (form[`outcome_${number}`] as FormRecord | undefined)?.[userid];
            if (chosen !== undefined) {
                gradeOutcome(call.site, student.id, module, number, Number(chosen));
            }
        }

        return [];
    },
);

export const mod_assign_save_grade = fn(
    {
        assignmentid: int,
        userid: int,
        grade: float,
        attemptnumber: int,
        addattempt: bool,
        workflowstate: text,
        applytoall: bool,
        plugindata: optional(record({ assignfeedbackcomments_editor: optional(editor), stamp: optional(text) })),
    },
    (call, { assignmentid, userid, plugindata, ...given }) => {
        const { module, student } = openGrading(call, assignmentid, userid);
        // Thrown as an error here, not returned as a warning as for the form. Negative grades pass
        // and clear the stored one.
        if (given.grade > settingsOf(module).grade) {
            throw new SiteError('invalidgrade', 'The grade is too high.');
        }
        grade(call, module, student, {
            ...given,
            comment: plugindata?.assignfeedbackcomments_editor?.text,
            stamp: plugindata?.stamp,
        });

        return null;
    },
);

const view = (call: Call, { assignid }: { assignid: number }) => viewActivity(call, 'assign', assignid);

export const mod_assign_view_submission_status = fn({ assignid: int }, view);
export const mod_assign_view_grading_table = fn({ assignid: int }, view);
export const mod_assign_view_assign = fn({ assignid: int }, view);
