/*
 * Turns the state of assignments, attempts and grades into the records that the assignment's
 * web-service functions answer with. attemptRecord and gradeRecord are the building blocks;
 * lastAttempt and feedbackRecord add what depends on group, workflow and viewer, while
 * gradingSummary only counts. Flags go out as 0 or 1 in the assignment's own record, but mostly as
 * booleans in that of the last attempt.
 */
import { isServed } from '../../plugins.ts';
import { activityRecord } from '../../activities.ts';
import type { Call } from '../../call.ts';
import { context, type Module, type User } from '../../state.ts';
import {
    attemptsOf,
    feedbackArea,
    filesArea,
    findLastGrade,
    findObstacle,
    gradeOf,
    gradingStatusOf,
    groupOf,
    hasOwnRecord,
    needsGrading,
    settingsOf,
    studentsOf,
    textArea,
    type Attempt,
    type Grade,
} from './work.ts';

/**
 * A plug-in type without a name here goes out under its type.
 */
const pluginNames: Record<string, string> = {
    onlinetext: 'Online text',
    file: 'File submissions',
    comments: 'Submission comments',
    sounding: 'Sounding',
};

export function assignRecord(call: Call, module: Module): Record<string, unknown> {
    const settings = settingsOf(module);
    // Gives one entry for each setting, with its value as a string: maxfilesubmissions 3 for file
    // becomes an entry with the name maxfilesubmissions and the value '3'.
    const config = (subtype: string, plugin: string, values: Record<string, unknown>) =>
        Object.entries(values).map(([name, value]) => ({ plugin, subtype, name, value: String(value) }));
    const { coursemodule, introfiles, ...record } = activityRecord(call, module);

    // blindmarking is 1 for an assignment that is blind or whose identities have been revealed,
    // and revealidentities tells the two apart.
    return {
        ...record,
        cmid: coursemodule,
        introfiles,
        introattachments: call.site
            .filesIn(`${context.module(module.id)}/mod_assign/introattachment/0`)
            .map((file) => call.file(file)),
        nosubmissions: 0,
        submissiondrafts: Number(settings.drafts),
        allowsubmissionsfromdate: settings.allowsubmissionsfromdate,
        duedate: settings.duedate,
        cutoffdate: settings.cutoffdate,
        gradingduedate: 0,
        grade: settings.grade,
        timemodified: module.timemodified,
        completionsubmit: 1,
        teamsubmission: Number(settings.team),
        requireallteammemberssubmit: Number(settings.teamAll),
        teamsubmissiongroupingid: 0,
        blindmarking: Number(settings.blind || settings.revealed),
        revealidentities: Number(settings.revealed),
        attemptreopenmethod: settings.reopen,
        maxattempts: settings.maxattempts,
        markingworkflow: Number(settings.workflow),
        markingallocation: 0,
        requiresubmissionstatement: Number(!!settings.statement),
        preventsubmissionnotingroup: Number(settings.team),
        ...(settings.statement ? { submissionstatement: call.text(settings.statement), submissionstatementformat: 1 } : {}),
        configs: [
            ...settings.plugins.flatMap((plugin) => config('assignsubmission', plugin, { enabled: 1 })),
            ...config('assignsubmission', 'onlinetext', {
                wordlimit: settings.wordlimit,
                wordlimitenabled: Number(settings.wordlimit > 0),
            }),
            ...config('assignsubmission', 'file', {
                maxfilesubmissions: settings.maxfiles,
                maxsubmissionsizebytes: settings.maxbytes,
                filetypeslist: settings.filetypes,
            }),
            ...['comments', 'file', 'editpdf'].flatMap((plugin) => config('assignfeedback', plugin, { enabled: 1 })),
        ],
    };
}

/**
 * The content of each kind is made ready first, and the plug-ins of the assignment then pick
 * theirs; a type without content, such as comments, gets just type and name. An owner id that is
 * not given goes out as 0.
 */
export function attemptRecord(call: Call, module: Module, attempt: Attempt, owner: { userid?: number; groupid?: number }) {
    const text = textArea(module, attempt);
    const listed = (area: string) => call.site.filesIn(area).map((file) => call.file(file));
    const content: Record<string, object> = {
        onlinetext: {
            fileareas: [{ area: 'submissions_onlinetext', files: listed(text) }],
            editorfields: [
                {
                    name: 'onlinetext',
                    description: 'Online text',
                    text: call.text(attempt.text, text),
                    format: 1,
                },
            ],
        },
        file: { fileareas: [{ area: 'submission_files', files: listed(filesArea(module, attempt)) }] },
        sounding: { editorfields: [{ name: 'sounding', description: 'Depth', text: attempt.sounding ?? '', format: 2 }] },
    };

    return {
        id: attempt.id,
        userid: owner.userid ?? 0,
        attemptnumber: attempt.number,
        timecreated: attempt.created,
        timemodified: attempt.modified,
        status: attempt.status,
        groupid: owner.groupid ?? 0,
        assignment: module.instance,
        latest: 1,
        plugins: settingsOf(module).plugins.map((type) => ({ type, name: pluginNames[type] ?? type, ...content[type] })),
    };
}

/** How far a student is, as the student sees it. */
export function lastAttempt(call: Call, module: Module, user: User, isFirstLook: boolean): Record<string, unknown> {
    const { site } = call;
    const settings = settingsOf(module);
    const group = groupOf(site, module, user.id);
    const last = attemptsOf(site, module, user.id).at(-1)!;
    // The same two conditions guard saving: an obstacle, or team work without a group, closes the
    // attempt.
    const isOpen = !findObstacle(module, user.id, last) && (!settings.team || !!group);
    const isOwner = user.id === call.user.id;
    // In team work a student has a record beside the group's. That of somebody other than the
    // caller is read only if it exists already, so a grader may get none.
    const own = isOwner || hasOwnRecord(site, module, user.id) ? attemptsOf(site, module, user.id, true).at(-1)! : undefined;
    const hasSubmitted = settings.teamAll && last.submittedBy.has(user.id);
    // With members 4, 5 and 9, of whom 4 has submitted, 5 and 9 are missing. Further down they are
    // named only while the attempt is a draft.
    const missing = settings.teamAll && group ? [...group.members].filter((id) => !last.submittedBy.has(id)) : [];
    const hasContent = !!last.text || site.filesIn(filesArea(module, last)).length > 0;

    // A first look gets no submission, neither the student's own nor the team's. Where all members
    // must submit, one who has done so sees submitted on their own record while the team's may
    // still be a draft, and cansubmit is false for them from then on.
    return {
        ...(own && !isFirstLook
            ? {
                  submission: attemptRecord(
                      call,
                      module,
                      settings.team ? { ...own, status: hasSubmitted ? 'submitted' : own.status } : last,
                      { userid: user.id },
                  ),
              }
            : {}),
        ...(settings.team && !isFirstLook ? { teamsubmission: attemptRecord(call, module, last, { groupid: group?.id }) } : {}),
        ...(group && settings.team ? { submissiongroup: group.id } : {}),
        submissiongroupmemberswhoneedtosubmit: last.status === 'draft' ? missing : [],
        submissionsenabled: settings.plugins.some((plugin) => plugin !== 'comments'),
        locked: settings.locked.includes(user.id),
        graded: gradingStatusOf(site, module, user.id) === 'graded',
        canedit: isOwner && isOpen,
        caneditowner: isOwner && isOpen,
        cansubmit: isOwner && isOpen && settings.drafts && last.status === 'draft' && hasContent && !hasSubmitted,
        extensionduedate: settings.extensions[user.id] ?? 0,
        blindmarking: settings.blind,
        gradingstatus: gradingStatusOf(site, module, user.id),
        usergroups: [],
    };
}

/**
 * Scale grades count from 1: 2 gives the second word, while 0 or a number past the end gives a
 * dash. Points are shown with their maximum, so 7.5 of 10 becomes 7.50 / 10.00 with non-breaking
 * spaces.
 */
const displayGrade = (module: Module, { grade }: Grade): string => {
    const { grade: max, scale } = settingsOf(module);
    if (grade === undefined || grade < 0) {
        return '-';
    }

    return scale ? (scale[grade - 1] ?? '-') : `${grade.toFixed(2)}&nbsp;/&nbsp;${max.toFixed(2)}`;
};

/**
 * A missing grade goes out as -1.00000, since the field is a number in a string. One date is
 * stored, so it serves as both times.
 */
export const gradeRecord = (call: Call, module: Module, grade: Grade) => ({
    id: grade.id,
    assignment: module.instance,
    // Nobody learns who graded blindly.
    userid: grade.user,
    attemptnumber: grade.attempt,
    timecreated: grade.modified,
    timemodified: grade.modified,
    grader: grade.grader,
    grade: (grade.grade ?? -1).toFixed(5),
    gradefordisplay: displayGrade(module, grade),
});

/**
 * Files are looked up by the id of the grade, each plug-in in its own area. The stamp is added
 * only where its plug-in is served.
 */
export function feedbackPlugins(call: Call, module: Module, grade: Grade) {
    const filesIn = (plugin: string, area: string) =>
        call.site.filesIn(feedbackArea(module, grade.id, plugin, area)).map((file) => call.file(file));

    return [
        {
            type: 'comments',
            name: 'Feedback comments',
            fileareas: [{ area: 'feedback', files: filesIn('comments', 'feedback') }],
            editorfields: [
                {
                    name: 'comments',
                    description: 'Feedback comments',
                    text: call.text(grade.comment, feedbackArea(module, grade.id, 'comments', 'feedback')),
                    format: 1,
                },
            ],
        },
        {
            type: 'file',
            name: 'Feedback files',
            fileareas: [{ area: 'feedback_files', files: filesIn('file', 'feedback_files') }],
        },
        {
            type: 'editpdf',
            name: 'Annotate PDF',
            fileareas: [{ area: 'download', files: filesIn('editpdf', 'download') }],
        },
        ...(isServed(call.site.plugins, 'assignfeedback_stamp')
            ? [
                  {
                      type: 'stamp',
                      name: 'Stamp',
                      editorfields: [{ name: 'stamp', description: 'Stamp', text: grade.stamp ?? '', format: 2 }],
                  },
              ]
            : []),
    ];
}

/** What a student was told of an attempt. Before it is released, or while names are hidden, graders do not see it here either. */
export function feedbackRecord(call: Call, module: Module, user: User): Record<string, unknown> | undefined {
    const last = attemptsOf(call.site, module, user.id).at(-1)!;
    const grade = gradeOf(call.site, module, user.id, last.number);
    const teaches = call.site.teaches(call.user, module.course);
    const { blind, workflow } = settingsOf(module);
    // Without a workflow a grade counts as released at once; with one, the state has to be
    // released. Teachers of a blind assignment are kept from it even then.
    const isReleased = !workflow || gradingStatusOf(call.site, module, user.id) === 'released';
    const isShown = isReleased && !(teaches && blind);
    // A grade that exists but may not be shown ends here too. If feedback may be shown and this
    // attempt has no grade, an earlier one is given if found. Failing that, a teacher gets a dash
    // with the date 0, and a student gets undefined, which leaves feedback out of the answer.
    if (!grade || !isShown) {
        // Graders write into plug-ins, so they get those of a grade that is still to come.
        const empty: Grade = { id: 0, user: user.id, attempt: last.number, grader: 0, modified: 0, comment: '' };
        const plugins = feedbackPlugins(call, module, empty);
        // Until then the gradebook has that of the attempt before.
        const earlier = isShown ? findLastGrade(call.site, module, user.id) : undefined;

        return earlier
            ? { gradefordisplay: displayGrade(module, earlier), gradeddate: earlier.modified, plugins }
            : teaches
              ? { gradefordisplay: '-', gradeddate: 0, plugins }
              : undefined;
    }

    return {
        grade: gradeRecord(call, module, grade),
        gradefordisplay: displayGrade(module, grade),
        // The gradebook, which knows the date, has only grades.
        gradeddate: grade.grade === undefined ? 0 : grade.modified,
        plugins: feedbackPlugins(call, module, grade),
    };
}

/** What a grader sees of all, or of one group. */
export function gradingSummary(call: Call, module: Module, groupId: number): Record<string, unknown> {
    const { site } = call;
    const { plugins, team } = settingsOf(module);
    // An id that matches no group leaves group undefined, and all students count.
    const group = site.courses.get(module.course)!.groups.find(({ id }) => id === groupId);
    const students = studentsOf(site, module).filter(({ id }) => !group || group.members.has(id));
    // Students without a group add undefined to the set, so together they count as one participant
    // and set off the warning below. Students 1 and 2 in group 7, 3 in group 8 and 4 in none make
    // three.
    const groups = new Set(students.map(({ id }) => groupOf(site, module, id)?.id));
    // Members share the group's attempt, so one of them stands for all; counting each would
    // multiply a single submission by the size of the group. In the example above, the owners are
    // 1, 3 and 4.
    const owners = team ? students.filter(({ id }, index) => isFirstOfGroup(call, module, students, id, index)) : students;
    const count = (status: Attempt['status']) =>
        owners.filter(({ id }) => attemptsOf(site, module, id).at(-1)!.status === status).length;

    return {
        participantcount: team ? groups.size : students.length,
        submissiondraftscount: count('draft'),
        submissionsenabled: plugins.some((plugin) => plugin !== 'comments'),
        submissionssubmittedcount: count('submitted'),
        submissionsneedgradingcount: owners.filter(({ id }) => needsGrading(site, module, id)).length,
        warnofungroupedusers: team && groups.has(undefined) ? 'warnrequired' : '',
    };
}

/**
 * True for the student who comes first in the list among those of the same group. Two missing ids
 * are equal as well, so those without a group share one place, which agrees with participantcount.
 */
const isFirstOfGroup = (call: Call, module: Module, students: User[], userId: number, index: number): boolean => {
    const group = groupOf(call.site, module, userId)?.id;

    return students.findIndex(({ id }) => groupOf(call.site, module, id)?.id === group) === index;
};
