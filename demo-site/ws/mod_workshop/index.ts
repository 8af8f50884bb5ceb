/*
 * Answers the workshop's web service calls, from listing workshops to handing in, assessing and
 * reporting grades. A call usually starts with open, openSubmission or openAssessment to get at
 * its module and records, then checks the caller's role and the phase, and only then changes
 * anything. Changes are made directly on the objects that memoryOf holds, so there is no separate
 * step to write them back, and are followed by a noteUpdate for the people concerned. Input that
 * the user can correct comes back as status false with a warning, while a forbidden call throws.
 * Shaping the answers is left to the record, form and plan helpers.
 */
import { REPORT_PAGE_SIZE, SubmissionType, WorkshopPhase } from '../../../src/addon/mod/workshop/constants.ts';
import { GroupMode } from '../../../src/core/course/providers/groups-constants.ts';
import { activitiesOf, completeActivity, viewActivity } from '../../activities.ts';
import type { Call } from '../../call.ts';
import { notAllowed, SiteError } from '../../errors.ts';
import { bool, fn, int, list, oneOf, optional, record, text } from '../../functions.ts';
import type { Part } from '../../parts.ts';
import { now, type Module } from '../../state.ts';
import { warn } from '../../warnings.ts';
import { assessmentForm, readFindings } from './form.ts';
import { planOf } from './plan.ts';
import { assessmentRecord, reportRow, submissionRecord, workshopRecord } from './records.ts';
import { fillSchool } from './school.ts';
import {
    allocate,
    assessmentsOf,
    attachmentsArea,
    canAssess,
    canReadAssessments,
    feedbackFilesArea,
    findObstacle,
    gradeFindings,
    gradeOf,
    memoryOf,
    openAssessment,
    openSubmission,
    settingsOf,
    studentsOf,
    submissionOf,
    teaches,
    type Submission,
} from './work.ts';

export const part: Part = { school: fillSchool };

/**
 * Runs allocate before the module is handed out, so that what is read afterwards includes what
 * allocate has done. Calls that start from a workshop id and need its submissions or assessments
 * should come through here.
 */
const open = (call: Call, id: number): Module => {
    const module = call.instance('workshop', id);
    allocate(call.site, module);

    return module;
};

export const mod_workshop_get_workshops_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    workshops: activitiesOf(call, 'workshop', courseids).map((module) => workshopRecord(call, module)),
    warnings: [],
}));

export const mod_workshop_get_workshop_access_information = fn({ workshopid: int }, (call, { workshopid }) => {
    const module = open(call, workshopid);
    const isTeacher = teaches(call, module);
    // findObstacle gives a reason or something falsy, so no reason means that the caller is free
    // to hand in.
    const isFree = !findObstacle(call, module);
    const submission = submissionOf(call.site, module, call.user.id);

    // Changing a work ends with its first grade: an assessment that is only allotted, with grade
    // undefined, does not block it, but a grade of 0 does. openOwn enforces the same rule, and the
    // two have to stay in step or the app offers a change that is then refused.
    return {
        creatingsubmissionallowed: isFree,
        modifyingsubmissionallowed:
            isFree && !(submission && assessmentsOf(call.site, module, submission.id).some(({ grade }) => grade !== undefined)),
        assessingallowed: canAssess(module),
        assessingexamplesallowed: settingsOf(module).phase === WorkshopPhase.submission,
        canview: true,
        canswitchphase: isTeacher,
        caneditdimensions: isTeacher,
        cansubmit: !isTeacher,
        canpeerassess: !isTeacher,
        canmanageexamples: isTeacher,
        canallocate: isTeacher,
        canpublishsubmissions: isTeacher,
        canviewallsubmissions: isTeacher,
        canviewpublishedsubmissions: true,
        canviewallassessments: isTeacher,
        canoverridegrades: isTeacher,
        candeletesubmissions: isTeacher,
        warnings: [],
    };
});

export const mod_workshop_get_user_plan = fn({ workshopid: int, userid: optional(int, 0) }, (call, { workshopid }) => {
    const module = open(call, workshopid);

    return { userplan: { phases: planOf(call, module), examples: [] }, warnings: [] };
});

export const mod_workshop_view_workshop = fn({ workshopid: int }, (call, { workshopid }) =>
    viewActivity(call, 'workshop', workshopid),
);

export const mod_workshop_view_submission = fn({ submissionid: int }, (call, { submissionid }) => {
    // The record itself is not needed; an error thrown while opening it ends the call before the
    // answer is built.
    openSubmission(call, submissionid);

    return { status: true, warnings: [] };
});

/**
 * Gives undefined if the course has no group with this id. Both callers take that as no filter at
 * all, not as a group without members.
 */
const membersOf = (module: Module, call: Call, groupid: number): Set<number> | undefined =>
    call.site.courses.get(module.course)!.groups.find(({ id }) => id === groupid)?.members;

export const mod_workshop_get_submissions = fn(
    {
        workshopid: int,
        userid: optional(int, 0),
        groupid: optional(int, 0),
        page: optional(int, 0),
        perpage: optional(int, 0),
    },
    (call, { workshopid, userid, groupid }) => {
        const module = open(call, workshopid);
        const isClosed = settingsOf(module).phase === WorkshopPhase.closed;
        const members = membersOf(module, call, groupid);
        // All three conditions must hold. The first is about rights: people see their own work,
        // teachers see everything, and others see a work only once it is published and the
        // workshop is closed. The other two merely narrow that down, so asking for another userid
        // never reveals more.
        const submissions = [...memoryOf(call.site, module).submissions.values()].filter(
            ({ author, published }) =>
                (author === call.user.id || teaches(call, module) || (published && isClosed)) &&
                (!userid || author === userid) &&
                (!members || members.has(author)),
        );

        return {
            submissions: submissions.map((submission) => submissionRecord(call, module, submission)),
            totalcount: submissions.length,
            totalfilesize: 0,
            warnings: [],
        };
    },
);

export const mod_workshop_get_submission = fn({ submissionid: int }, (call, { submissionid }) => {
    const { module, submission } = openSubmission(call, submissionid);

    return { submission: submissionRecord(call, module, submission), warnings: [] };
});

/**
 * Shared by adding and updating, so that both take the same fields with the same defaults.
 * findFault takes its keys from here too.
 */
const written = { title: text, content: optional(text, ''), contentformat: optional(int, 1), attachmentsid: optional(int, 0) };

/** Why what somebody hands in is not enough; empty if it is. */
function findFault(call: Call, module: Module, { title, content, attachmentsid }: Record<keyof typeof written, unknown>): string {
    const { submissiontypetext, submissiontypefile } = settingsOf(module);
    // Only whether something is left matters. A paragraph that holds nothing but &nbsp; comes out
    // empty, and so does content made of tags alone, such as a single image.
    const words = String(content).replace(/<[^>]*>|&nbsp;|\s/g, '');
    const files = attachmentsid ? call.draftFiles(Number(attachmentsid)).length : 0;
    if (!String(title).trim()) {
        return 'You need a title.';
    }
    // A kind that is required must be there even if the other one is: a file does not make up for
    // missing text when text is required.
    if (
        (submissiontypetext === SubmissionType.required && !words) ||
        (submissiontypefile === SubmissionType.required && !files)
    ) {
        return 'Something that is required is missing.';
    }

    // With neither kind required, one of the two is still needed; a title alone is not enough.
    return words || files ? '' : 'You need to write something or add a file.';
}

function save(call: Call, module: Module, submission: Submission, attachmentsid: number): void {
    const { submissiontypefile, nattachments, maxbytes } = settingsOf(module);
    // An attachmentsid of 0 means that no draft was sent, and the files handed in before stay as
    // they are.
    if (attachmentsid && submissiontypefile !== SubmissionType.disabled) {
        // What is too much is left out without a word.
        call.draftFiles(attachmentsid)
            .filter(({ content }, index) => index >= nattachments || (maxbytes && content.length > maxbytes))
            .forEach((file) => call.site.removeFile(file));
        call.takeDraft(attachmentsid, attachmentsArea(module, submission));
    }
    // The time grows with every save, even for two in the same second: if modified is 100 and the
    // clock still gives 100, it becomes 101. Whoever compares times can therefore tell the
    // versions apart.
    submission.modified = Math.max(now() + call.site.ahead, submission.modified + 1);
    call.noteUpdate(module, 'submissions', submission.id);
}

export const mod_workshop_add_submission = fn({ workshopid: int, ...written }, (call, { workshopid, ...given }) => {
    const module = open(call, workshopid);
    if (teaches(call, module)) {
        throw notAllowed('Submit');
    }
    const obstacle = findObstacle(call, module);
    // One work for each person: a second one is refused even when nothing else stands in the way.
    // The obstacle, if there is one, is the message that wins.
    if (obstacle || submissionOf(call.site, module, call.user.id)) {
        throw new SiteError('workshopcannotsubmit', obstacle || 'You have handed in something already.');
    }
    const fault = findFault(call, module, given);
    // Checked before a record exists, so a refused attempt leaves nothing behind and can simply be
    // repeated.
    if (fault) {
        return { status: false, warnings: [warn('fielderror', fault, 'content', 0)] };
    }
    // modified starts at 0 because save sets it, on this same object, after it has gone into the
    // map.
    const submission: Submission = {
        id: call.site.newId(),
        author: call.user.id,
        title: given.title,
        content: given.content,
        created: now(),
        modified: 0,
        published: false,
        feedback: '',
    };
    memoryOf(call.site, module).submissions.set(submission.id, submission);
    save(call, module, submission, given.attachmentsid);
    completeActivity(call, module);

    return { status: true, submissionid: submission.id, warnings: [] };
});

/** A work that the caller may change or take back. */
function openOwn(call: Call, id: number): { module: Module; submission: Submission } {
    const found = openSubmission(call, id);
    // Compared with undefined, because a grade of 0 is a grade as well.
    const isAssessed = assessmentsOf(call.site, found.module, id).some(({ grade }) => grade !== undefined);
    // A grade comes before the other obstacles, and its message is also what somebody gets who is
    // not the author. The text about whose work it is appears only if nothing else is wrong.
    const obstacle = isAssessed ? 'Somebody has assessed it already.' : findObstacle(call, found.module);
    if (found.submission.author !== call.user.id || obstacle) {
        throw new SiteError('workshopcannotmodify', obstacle || 'This is not your work.');
    }

    return found;
}

export const mod_workshop_update_submission = fn({ submissionid: int, ...written }, (call, { submissionid, ...given }) => {
    const { module, submission } = openOwn(call, submissionid);
    const fault = findFault(call, module, given);
    if (fault) {
        return { status: false, warnings: [warn('fielderror', fault, 'content', 0)] };
    }
    // Only title and content are replaced; id, author, created and what a teacher has set stay.
    // The fault check has to come first, since this changes the stored record at once.
    Object.assign(submission, { title: given.title, content: given.content });
    save(call, module, submission, given.attachmentsid);

    return { status: true, warnings: [] };
});

export const mod_workshop_delete_submission = fn({ submissionid: int }, (call, { submissionid }) => {
    const { module, submission } = openOwn(call, submissionid);
    const { submissions, assessments } = memoryOf(call.site, module);
    // The assessments have to go with the work: reportRow looks up the work of each assessment and
    // would fail on one whose work is gone. openOwn has made sure that none of them is graded yet,
    // so no reviewer loses a grade.
    assessmentsOf(call.site, module, submission.id).forEach(({ id }) => assessments.delete(id));
    submissions.delete(submission.id);
    call.noteUpdate(module, 'submissions', submission.id);

    return { status: true, warnings: [] };
});

export const mod_workshop_evaluate_submission = fn(
    {
        submissionid: int,
        feedbacktext: optional(text, ''),
        feedbackformat: optional(int, 1),
        published: optional(bool, false),
        gradeover: optional(text, ''),
    },
    (call, { submissionid, feedbacktext, published, gradeover }) => {
        const { module, submission } = openSubmission(call, submissionid);
        if (!teaches(call, module)) {
            throw notAllowed('Override grades');
        }
        // An empty text takes an earlier override away, while 0 is a real grade.
        const grade = gradeover === '' ? undefined : Number(gradeover);
        // Put as a negated range so that text which is no number is refused too: NaN fails both
        // comparisons. The grade is in points, so with a most of 80 it may be 0 to 80, not a
        // percentage.
        if (grade !== undefined && !(grade >= 0 && grade <= settingsOf(module).grade)) {
            return { status: false, warnings: [warn('fielderror', 'There is no such grade.', 'gradeover', 0)] };
        }
        // All four are written each time. A call that leaves out published takes the work back
        // from view, and one without gradeover clears both the override and the name of who made
        // it.
        Object.assign(submission, {
            feedback: feedbacktext,
            published,
            gradeover: grade,
            gradeoverby: grade === undefined ? undefined : call.user.id,
        });
        // The news is for the author, not for the teacher who makes the call, so the user is named
        // here.
        call.site.noteUpdate(submission.author, module.id, 'submissions', submission.id);

        return { status: true, warnings: [] };
    },
);

export const mod_workshop_get_submission_assessments = fn({ submissionid: int }, (call, { submissionid }) => {
    const { module, submission } = openSubmission(call, submissionid);
    if (!canReadAssessments(call, module, submission)) {
        throw notAllowed('View all assessments');
    }

    return {
        assessments: assessmentsOf(call.site, module, submissionid).map((entry) => assessmentRecord(call, module, entry)),
        warnings: [],
    };
});

export const mod_workshop_get_reviewer_assessments = fn(
    { workshopid: int, userid: optional(int, 0) },
    (call, { workshopid, userid }) => {
        const module = open(call, workshopid);
        // A userid of 0 stands for the caller, who may always see their own list; asking for
        // somebody else's takes a teacher.
        if (userid && userid !== call.user.id && !teaches(call, module)) {
            throw notAllowed('View all assessments');
        }
        const all = [...memoryOf(call.site, module).assessments.values()];

        return {
            assessments: all
                .filter(({ reviewer }) => reviewer === (userid || call.user.id))
                .map((entry) => assessmentRecord(call, module, entry)),
            warnings: [],
        };
    },
);

export const mod_workshop_get_assessment = fn({ assessmentid: int }, (call, { assessmentid }) => {
    const { module, assessment } = openAssessment(call, assessmentid);

    return { assessment: assessmentRecord(call, module, assessment), warnings: [] };
});

export const mod_workshop_get_assessment_form_definition = fn(
    { assessmentid: int, mode: optional(oneOf('assessment', 'preview'), 'assessment') },
    (call, { assessmentid }) => {
        const { module, assessment } = openAssessment(call, assessmentid);

        return assessmentForm(call, module, assessment);
    },
);

export const mod_workshop_update_assessment = fn(
    { assessmentid: int, data: list(record({ name: text, value: text })) },
    (call, { assessmentid, data }) => {
        const { module, assessment, submission } = openAssessment(call, assessmentid);
        // Being a teacher does not help here: only the reviewer can fill in the form, and only
        // while canAssess agrees. Teachers have mod_workshop_evaluate_assessment instead.
        if (assessment.reviewer !== call.user.id || !canAssess(module)) {
            throw new SiteError('workshopcannotassess', 'This can not be assessed any more.');
        }
        // This throws on a bad form, so it has to come before the first change; otherwise half an
        // assessment could be stored. It also needs the old findings to keep their ids.
        const findings = readFindings(call, module, data, assessment.findings);
        const get = (name: string): string | undefined => data.find((entry) => entry.name === name)?.value;
        Object.assign(assessment, {
            findings,
            grade: gradeFindings(module, findings),
            feedbackauthor: get('feedbackauthor') ?? '',
            modified: Math.max(now() + call.site.ahead, assessment.modified + 1),
        });
        // A missing field and a 0 both mean that no draft was sent.
        const draft = Number(get('feedbackauthorattachmentsid') ?? 0);
        if (draft) {
            // Who names no area leaves the files alone.
            call.takeDraft(draft, feedbackFilesArea(module, assessment));
        }
        // Two people are told: the reviewer, who is the caller, and the author of the assessed
        // work.
        call.noteUpdate(module, 'userassessments', assessment.id);
        call.site.noteUpdate(submission.author, module.id, 'assessments', assessment.id);

        return { status: true, rawgrade: assessment.grade, warnings: [] };
    },
);

export const mod_workshop_evaluate_assessment = fn(
    {
        assessmentid: int,
        feedbacktext: optional(text, ''),
        feedbackformat: optional(int, 1),
        weight: optional(int, 1),
        gradinggradeover: optional(text, ''),
    },
    (call, { assessmentid, feedbacktext, weight, gradinggradeover }) => {
        const { module, assessment } = openAssessment(call, assessmentid);
        if (!teaches(call, module)) {
            throw notAllowed('Override grades');
        }
        const grade = gradinggradeover === '' ? undefined : Number(gradinggradeover);
        // The weight may be 0 to 16, so 17 is refused. The override is in points up to
        // gradinggrade, and the negated range catches NaN as well. Nothing is changed unless both
        // are in order.
        if (weight < 0 || weight > 16 || (grade !== undefined && !(grade >= 0 && grade <= settingsOf(module).gradinggrade))) {
            return { status: false, warnings: [warn('fielderror', 'There is no such grade.', 'gradinggradeover', 0)] };
        }
        // As with a submission, fields that are left out go back to their defaults: the weight to
        // 1, the feedback to nothing and the override to none.
        Object.assign(assessment, {
            feedbackreviewer: feedbacktext,
            weight,
            gradinggradeover: grade,
            gradinggradeoverby: grade === undefined ? undefined : call.user.id,
        });
        call.site.noteUpdate(assessment.reviewer, module.id, 'userassessments', assessment.id);

        return { status: true, warnings: [] };
    },
);

export const mod_workshop_get_grades = fn({ workshopid: int, userid: optional(int, 0) }, (call, { workshopid }) => {
    const module = open(call, workshopid);
    const { phase, grade: most, gradinggrade: mostForAssessing } = settingsOf(module);
    const submission = submissionOf(call.site, module, call.user.id);
    // Before the end, or without a work of one's own, the answer has no grades at all rather than
    // zeros.
    if (phase !== WorkshopPhase.closed || !submission) {
        return { warnings: [] };
    }
    // An override is in points already and is used as it is, even if it is 0. gradeOf gives a
    // percentage, so 75 with a most of 80 becomes 60; no grade yet counts as 0.
    const grade = submission.gradeover ?? ((gradeOf(call.site, module, submission.id) ?? 0) * most) / 100;
    // reportRow has already turned these into rounded points, so they must not be scaled again. An
    // assessment without a grade counts as 0 and pulls the mean down: 18, none and 12 give 10.
    const own = reportRow(call, module, call.user.id).reviewerof.map(
        (entry) => entry.gradinggradeover ?? entry.gradinggrade ?? 0,
    );
    // Without this test, somebody who assessed nothing would get 0 / 0, which is NaN.
    const assessing = own.length ? own.reduce((sum, value) => sum + value, 0) / own.length : undefined;

    return {
        submissionrawgrade: grade,
        submissionlongstrgrade: `${Math.round(grade)} / ${most}`,
        ...(assessing === undefined
            ? {}
            : { assessmentrawgrade: assessing, assessmentlongstrgrade: `${Math.round(assessing)} / ${mostForAssessing}` }),
        warnings: [],
    };
});

export const mod_workshop_get_grades_report = fn(
    {
        workshopid: int,
        groupid: optional(int, 0),
        sortby: optional(text, 'lastname'),
        sortdirection: optional(text, 'ASC'),
        page: optional(int, 0),
        perpage: optional(int, REPORT_PAGE_SIZE),
    },
    (call, { workshopid, groupid, page, perpage }) => {
        const module = open(call, workshopid);
        if (!teaches(call, module)) {
            throw notAllowed('View all submissions');
        }
        // Without groups the groupid is ignored, so an old group id does not hide anybody.
        const members = module.groupmode === GroupMode.none ? undefined : membersOf(module, call, groupid);
        const people = studentsOf(call.site, module).filter((id) => !members || members.has(id));

        // totalcount is taken before the page is cut, so that the app knows how many pages there
        // are. Pages count from 0: page 2 with 10 a page gives places 20 to 29, and a page past
        // the end is empty.
        return {
            report: {
                grades: people.slice(page * perpage, (page + 1) * perpage).map((id) => reportRow(call, module, id)),
                totalcount: people.length,
            },
            warnings: [],
        };
    },
);
