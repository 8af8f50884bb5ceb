/*
 * Turns stored workshops, submissions and assessments into the records that the web service
 * answers with. Each function reads the settings, decides from the caller's role and the phase
 * what may be shown, and passes texts and files through the call. Computed grades are percentages
 * and overrides are points: submissionRecord and assessmentRecord answer in percent, while
 * reportRow answers in points, so each converts the other kind. Nothing is changed here.
 */
import { WorkshopPhase } from '../../../src/addon/mod/workshop/constants.ts';
import { activityRecord } from '../../activities.ts';
import type { Call } from '../../call.ts';
import { escapeHtml } from '../../filters.ts';
import type { Module } from '../../state.ts';
import {
    assessmentsOf,
    attachmentsArea,
    contentArea,
    feedbackContentArea,
    feedbackFilesArea,
    gradeOf,
    gradingGradeOf,
    isLate,
    memoryOf,
    settingsOf,
    submissionOf,
    teaches,
    type Assessment,
    type Submission,
} from './work.ts';

/** What is not known stays out of answers. */
const known = <T>(name: string, value: T | undefined): Record<string, T> => (value === undefined ? {} : { [name]: value });

export function workshopRecord(call: Call, module: Module) {
    const settings = settingsOf(module);
    // Named here so that they drop out of others, which goes into the answer whole; a new setting
    // that clients should not see has to be added to this list. The two submission types return
    // only if tellsTypes is set. In the record below, later keys win, so the formatted texts
    // replace the raw ones from others.
    const { dimensions, examplesDone, reviews, tellsTypes, submissiontypetext, submissiontypefile, ...others } = settings;

    return {
        ...activityRecord(call, module),
        ...others,
        instructauthors: call.text(settings.instructauthors),
        instructauthorsformat: 1,
        instructauthorsfiles: [],
        instructreviewers: call.text(settings.instructreviewers),
        instructreviewersformat: 1,
        instructreviewersfiles: [],
        conclusion: call.text(settings.conclusion),
        conclusionformat: 1,
        usepeerassessment: true,
        useselfassessment: false,
        ...(tellsTypes ? { submissiontypetext, submissiontypefile } : {}),
    };
}

export function submissionRecord(call: Call, module: Module, submission: Submission) {
    const { id, author, title, content, created, modified, published, gradeover, gradeoverby, feedback } = submission;
    const files = call.site.filesIn(attachmentsArea(module, submission));
    const { phase, grade: most } = settingsOf(module);
    // Authors learn their grade and the teacher's feedback only when the workshop is closed;
    // teachers see them at any time. Until then the keys are absent, not empty.
    const isGradeOpen = teaches(call, module) || phase === WorkshopPhase.closed;
    // The override is stored in points: 60 with a most of 80 goes out as 75. undefined is kept
    // apart so that known leaves the key out, while an override of 0 is still sent.
    const percent = gradeover === undefined ? undefined : (100 * gradeover) / most;

    // The title is escaped before call.name gets it, as it is plain text that somebody typed; the
    // content goes in as it is, together with its file area.
    return {
        id,
        workshopid: module.instance,
        example: false,
        authorid: author,
        timecreated: created,
        timemodified: modified,
        title: call.name(escapeHtml(title)),
        content: call.text(content, contentArea(module, submission)),
        contentformat: 1,
        contenttrust: 0,
        contentfiles: call.site.filesIn(contentArea(module, submission)).map((file) => call.file(file)),
        attachment: files.length,
        attachmentfiles: files.map((file) => call.file(file)),
        ...(isGradeOpen
            ? {
                  ...known('grade', gradeOf(call.site, module, id)),
                  ...known('gradeover', percent),
                  ...known('gradeoverby', gradeoverby),
                  feedbackauthor: call.text(feedback),
                  feedbackauthorformat: 1,
              }
            : {}),
        published,
        late: isLate(module, created) ? 1 : 0,
    };
}

export function assessmentRecord(call: Call, module: Module, assessment: Assessment) {
    const { id, submission, reviewer, weight, modified, grade } = assessment;
    const { feedbackauthor, feedbackreviewer, gradinggradeover, gradinggradeoverby } = assessment;
    const { phase, gradinggrade: most } = settingsOf(module);
    // This covers the grade for assessing and the teacher's words to the reviewer. The grade for
    // the work and the reviewer's feedback to the author are outside it and go out in every phase.
    const isGradingOpen = teaches(call, module) || phase === WorkshopPhase.closed;
    const files = call.site.filesIn(feedbackFilesArea(module, assessment));

    // Grades that are missing are sent as null here, unlike in submissionRecord, where the key is
    // left out; only gradinggradeoverby is dropped. An override is turned into a percentage: 15
    // with a most of 20 gives 75.
    return {
        id,
        submissionid: submission,
        reviewerid: reviewer,
        weight,
        timecreated: modified,
        timemodified: modified,
        // Nobody has a grade before it is given.
        grade: grade ?? null,
        ...(isGradingOpen
            ? {
                  gradinggrade: gradingGradeOf(call.site, module, assessment) ?? null,
                  gradinggradeover: gradinggradeover === undefined ? null : (100 * gradinggradeover) / most,
                  ...known('gradinggradeoverby', gradinggradeoverby),
                  feedbackreviewer: call.text(feedbackreviewer),
                  feedbackreviewerformat: 1,
              }
            : {}),
        feedbackauthor: call.text(feedbackauthor, feedbackContentArea(module, assessment)),
        feedbackauthorformat: 1,
        feedbackauthorattachment: files.length,
        feedbackcontentfiles: call.site.filesIn(feedbackContentArea(module, assessment)).map((file) => call.file(file)),
        feedbackattachmentfiles: files.map((file) => call.file(file)),
    };
}

/**
 * From percent to whole points: 33 with a most of 20 is 6.6 and shows as 7. No grade gives null,
 * so it can be told from a grade of 0.
 */
const shown = (percent: number | undefined, most: number): number | null =>
    percent === undefined ? null : Math.round((percent * most) / 100);

/** What somebody has handed in and assessed, as a row of the teacher's report. */
export function reportRow(call: Call, module: Module, userid: number) {
    const submission = submissionOf(call.site, module, userid);
    const { grade: most, gradinggrade: mostForAssessing } = settingsOf(module);
    // The same assessment is seen from two ends: person is the reviewer in reviewedby and the
    // author of the work in reviewerof. The override is in points already, so it does not go
    // through shown.
    const side = (assessment: Assessment, person: number) => ({
        userid: person,
        assessmentid: assessment.id,
        submissionid: assessment.submission,
        grade: shown(assessment.grade, most),
        gradinggrade: shown(gradingGradeOf(call.site, module, assessment), mostForAssessing),
        gradinggradeover: assessment.gradinggradeover ?? null,
        weight: assessment.weight,
    });
    const { assessments, submissions } = memoryOf(call.site, module);

    // Somebody who has handed in nothing still gets a row, without the submission keys but with
    // reviewerof. Each assessment there must point to a work that exists, which is why deleting a
    // work removes its assessments too.
    return {
        userid,
        ...(submission
            ? {
                  submissionid: submission.id,
                  submissiontitle: call.name(escapeHtml(submission.title)),
                  submissionmodified: submission.modified,
                  submissiongrade: shown(gradeOf(call.site, module, submission.id), most),
                  submissiongradeover: submission.gradeover ?? null,
                  submissiongradeoverby: submission.gradeoverby ?? null,
                  submissionpublished: submission.published ? 1 : 0,
                  reviewedby: assessmentsOf(call.site, module, submission.id).map((entry) => side(entry, entry.reviewer)),
              }
            : {}),
        reviewerof: [...assessments.values()]
            .filter(({ reviewer }) => reviewer === userid)
            .map((entry) => side(entry, submissions.get(entry.submission)!.author)),
    };
}
