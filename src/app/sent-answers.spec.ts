import { TestBed } from '@angular/core/testing';

import { AddonModAssignModule } from '@addon/mod/assign/assign.module';
import { AddonModAssignFeedbackModule } from '@addon/mod/assign/feedback/feedback.module';
import { AddonModAssignProvider } from '@addon/mod/assign/providers/assign';
import { AddonModAssignOfflineProvider } from '@addon/mod/assign/providers/assign-offline';
import { AddonModAssignSyncProvider } from '@addon/mod/assign/providers/assign-sync';
import { AddonModChoiceModule } from '@addon/mod/choice/choice.module';
import { AddonModChoiceProvider } from '@addon/mod/choice/providers/choice';
import { AddonModChoiceOfflineProvider } from '@addon/mod/choice/providers/choice-offline';
import { AddonModChoiceSyncProvider } from '@addon/mod/choice/providers/choice-sync';
import { AddonModFeedbackModule } from '@addon/mod/feedback/feedback.module';
import { AddonModFeedbackProvider } from '@addon/mod/feedback/providers/feedback';
import { AddonModFeedbackOfflineProvider } from '@addon/mod/feedback/providers/feedback-offline';
import { AddonModFeedbackSyncProvider } from '@addon/mod/feedback/providers/feedback-sync';
import { AddonModForumModule } from '@addon/mod/forum/forum.module';
import { AddonModForumProvider } from '@addon/mod/forum/providers/forum';
import { AddonModLessonModule } from '@addon/mod/lesson/lesson.module';
import { AddonModLessonProvider } from '@addon/mod/lesson/providers/lesson';
import { LessonStep } from '@addon/mod/lesson/providers/lesson-offline';
import { AddonModLessonSyncProvider } from '@addon/mod/lesson/providers/lesson-sync';
import { AddonModH5PActivityModule } from '@addon/mod/h5pactivity/h5pactivity.module';
import { AddonModH5PActivityProvider } from '@addon/mod/h5pactivity/providers/h5pactivity';
import { AddonModH5PActivitySyncProvider } from '@addon/mod/h5pactivity/providers/sync';
import { AddonModQuizAccessRulesModule } from '@addon/mod/quiz/accessrules/accessrules.module';
import { AddonModQuizProvider } from '@addon/mod/quiz/providers/quiz';
import { AddonModQuizHelperProvider } from '@addon/mod/quiz/providers/quiz-helper';
import { AddonModQuizOfflineProvider } from '@addon/mod/quiz/providers/quiz-offline';
import { AddonModQuizSyncProvider } from '@addon/mod/quiz/providers/quiz-sync';
import { AddonModQuizModule } from '@addon/mod/quiz/quiz.module';
import { AddonModScormProvider } from '@addon/mod/scorm/providers/scorm';
import { AddonModScormHelperProvider } from '@addon/mod/scorm/providers/scorm-helper';
import { AddonModScormOfflineProvider } from '@addon/mod/scorm/providers/scorm-offline';
import { AddonModScormSyncProvider } from '@addon/mod/scorm/providers/scorm-sync';
import { AddonModScormModule } from '@addon/mod/scorm/scorm.module';
import { AddonModSurveyProvider } from '@addon/mod/survey/providers/survey';
import { AddonModSurveyOfflineProvider } from '@addon/mod/survey/providers/survey-offline';
import { AddonModSurveySyncProvider } from '@addon/mod/survey/providers/survey-sync';
import { AddonModSurveyModule } from '@addon/mod/survey/survey.module';
import { AddonModWorkshopProvider } from '@addon/mod/workshop/providers/workshop';
import { AddonModWorkshopSyncProvider } from '@addon/mod/workshop/providers/workshop-sync';
import { AddonModWorkshopModule } from '@addon/mod/workshop/workshop.module';
import { AddonNotesProvider } from '@addon/notes/providers/notes';
import { AddonNotesOfflineProvider } from '@addon/notes/providers/notes-offline';
import { AddonNotesSyncProvider } from '@addon/notes/providers/notes-sync';
import { AddonQbehaviourModule } from '@addon/qbehaviour/qbehaviour.module';
import { AddonQtypeModule } from '@addon/qtype/qtype.module';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseOfflineProvider } from '@core/course/providers/offline';
import { CoreCourseSyncProvider } from '@core/course/providers/sync';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import { CoreRatingProvider } from '@core/rating/providers/rating';
import { CoreRatingSyncProvider } from '@core/rating/providers/rating-sync';
import type { CoreRatingInfo } from '@core/rating/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { convertToElement } from '@providers/utils/dom-html';
import { describeFates, SentWorkKind } from '@testing/sent-work';
import { toGrading } from '@addon/mod/assign/providers/assign-offline-for-scripts';

const STUDENT = 2;

/** For what holds no words: "Alpha" is one value, and "Omega" another. */
const nameOf = (value: unknown, alpha: unknown, omega: unknown) =>
    value === alpha ? ['Alpha'] : value === omega ? ['Omega'] : [];

const kinds: Record<string, SentWorkKind> = {
    note: {
        by: 'teacher',
        sentBy: 'core_notes_create_notes',
        isRepeatable: true,
        // Each is written for itself.
        later: 'another',
        make: () => {
            const sync = TestBed.inject(AddonNotesSyncProvider);
            const offline = TestBed.inject(AddonNotesOfflineProvider);

            return {
                sync,
                outbox: sync.notes as never,
                write: (text) => offline.createNote(STUDENT, 2, 'course', text),
                read: ['core_notes_get_course_notes', { courseid: 2, userid: STUDENT }],
                show: async () => (await TestBed.inject(AddonNotesProvider).getNotes(2, STUDENT)).coursenotes ?? [],
                tryAgain: (row: { created: number }) => ({ ...row, created: row.created + 1 }),
            };
        },
    },
    rating: {
        activity: 'What did you find?',
        by: 'teacher',
        sentBy: 'core_rating_add_rating',
        isWordless: true,
        make: async (forumid, courseid, { site }) => {
            const sync = TestBed.inject(CoreRatingSyncProvider);
            const forums = TestBed.inject(AddonModForumProvider);
            const { discussions } = await forums.getDiscussions(forumid);
            const read = async () => Promise.all(discussions.map((entry) => forums.getDiscussionPosts(Number(entry.discussion))));
            const answers = await read();
            const answer = answers.find(({ ratinginfo }) => ratinginfo?.ratings?.some(({ canrate }) => canrate))!;
            const { itemid } = answer.ratinginfo!.ratings!.find(({ canrate }) => canrate)!;
            const discussionid = Number(discussions[answers.indexOf(answer)].discussion);
            const pick = ({ ratinginfo }: { ratinginfo?: CoreRatingInfo }) =>
                nameOf(ratinginfo?.ratings?.find((entry) => entry.itemid === itemid)?.rating, 4, 2);
            const row = {
                ...{ component: 'mod_forum', ratingarea: 'post', contextlevel: 'module', itemid, itemsetid: discussionid },
                ...{ instanceid: site.control.findModule('What did you find?'), courseid, scaleid: 5, aggregation: 1 },
                rateduserid: Number(answer.posts.find(({ id }) => Number(id) === itemid)!.author.id),
                shown: CoreRatingProvider.UNSET_RATING,
            };

            return {
                sync,
                outbox: sync.outbox as never,
                write: (text) => ({ ...row, rating: text === 'Alpha' ? 4 : 2 }),
                read: ['mod_forum_get_discussion_posts', { discussionid }],
                pick,
                show: async () => pick(await forums.getDiscussionPosts(discussionid)),
            };
        },
    },
    'mark of what is done': {
        activity: 'A choice',
        sentBy: 'core_completion_update_activity_completion_status_manually',
        isWordless: true,
        make: async (_instance, courseid, { site }) => {
            const sync = TestBed.inject(CoreCourseSyncProvider);
            const courses = TestBed.inject(CoreCourseProvider);
            const cmid = site.control.findModule('A choice');
            const pick = (statuses: { cmid: number; state: number; timecompleted: number }[]) =>
                statuses
                    .filter((entry) => entry.cmid === cmid && entry.timecompleted)
                    .flatMap(({ state }) => nameOf(state, 1, 0));

            return {
                sync,
                outbox: sync.outbox as never,
                write: (text) => TestBed.inject(CoreCourseOfflineProvider).createEntry(cmid, Number(text === 'Alpha'), courseid),
                read: ['core_completion_get_activities_completion_status', { courseid, userid: STUDENT }],
                pick: ({ statuses }: { statuses: Parameters<typeof pick>[0] }) => pick(statuses),
                show: async () => pick(Object.values(await courses.getActivitiesCompletionStatus(courseid))),
            };
        },
    },
    survey: {
        activity: 'A survey',
        sentBy: 'mod_survey_submit_answers',
        // A survey is answered once.
        later: 'refused',
        make: async (surveyid, courseid) => {
            const sync = TestBed.inject(AddonModSurveySyncProvider);
            const surveys = TestBed.inject(AddonModSurveyProvider);
            const questions = await surveys.getQuestions(surveyid);
            const chosen = questions.filter(({ parent }) => parent).map(({ id }) => ({ key: `q${id}`, value: '1' }));
            const key = `q${questions.find(({ type }) => !type)!.id}`;
            const pick = (answer: { surveys: { id: number; surveydone: boolean }[] }) =>
                answer.surveys.some(({ id, surveydone }) => id === surveyid && surveydone) ? ['Alpha'] : [];

            return {
                sync,
                outbox: sync.outbox as never,
                write: (value) => {
                    const answers = [...chosen, { key, value }];

                    return TestBed.inject(AddonModSurveyOfflineProvider).answers.create(surveyid, 'A survey', courseid, {
                        answers,
                    });
                },
                read: ['mod_survey_get_surveys_by_courses', { courseids: [courseid] }],
                pick,
                show: async () => pick({ surveys: [await surveys.records.find(courseid, 'id', surveyid)] }),
            };
        },
    },
    choice: {
        activity: 'Which beach shall we clean?',
        sentBy: 'mod_choice_submit_choice_response',
        isWordless: true,
        make: async (choiceid, courseid) => {
            const sync = TestBed.inject(AddonModChoiceSyncProvider);
            const choices = TestBed.inject(AddonModChoiceProvider);
            const [alpha, omega] = (await choices.getOptions(choiceid)).filter(({ checked }) => !checked).map(({ id }) => id);
            const pick = ({ options }: { options: { id: number; checked: boolean }[] }) =>
                options.filter(({ checked }) => checked).flatMap(({ id }) => nameOf(id, alpha, omega));

            return {
                sync,
                outbox: sync.outbox as never,
                write: (text) =>
                    TestBed.inject(AddonModChoiceOfflineProvider).createResponse(choiceid, 'A beach', courseid, [
                        text === 'Alpha' ? alpha : omega,
                    ]),
                read: ['mod_choice_get_choice_options', { choiceid }],
                pick,
                show: async () => pick({ options: await choices.getOptions(choiceid) }),
            };
        },
    },
    'page of a questionnaire': {
        activity: 'A feedback form',
        sentBy: 'mod_feedback_process_page',
        isKept: true,
        make: async (feedbackid, courseid) => {
            const sync = TestBed.inject(AddonModFeedbackSyncProvider);
            const feedbacks = TestBed.inject(AddonModFeedbackProvider);
            const field = (await feedbacks.getItems(feedbackid)).find(({ typ }) => typ === 'textfield')!;

            return {
                sync,
                outbox: sync.outbox as never,
                write: (text) =>
                    TestBed.inject(AddonModFeedbackOfflineProvider).createPage(
                        feedbackid,
                        1,
                        { [`textfield_${field.id}`]: text },
                        courseid,
                    ),
                read: ['mod_feedback_get_unfinished_responses', { feedbackid }],
                show: () => feedbacks.getCurrentValues(feedbackid),
            };
        },
    },
    'answer in a lesson': {
        activity: 'Into the harbour at night',
        sentBy: 'mod_lesson_process_page',
        isKept: true,
        // Each is another try.
        later: 'another',
        make: async (lessonid, courseid, { site }) => {
            const sync = TestBed.inject(AddonModLessonSyncProvider);
            const lessons = TestBed.inject(AddonModLessonProvider);
            // Learners are not told the titles.
            const { pages } = (await site.control.act('teacher', 'mod_lesson_get_pages', { lessonid })) as {
                pages: { page: { id: number; title: string } }[];
            };
            const pageid = pages.find(({ page }) => page.title === 'The rope')!.page.id;
            const step = {
                lessonid,
                courseid,
                retake: 0,
                pageid,
                newpageid: 0,
                correct: 0,
                answerid: 0,
                earlier: 0,
                outoftime: 0,
            };

            return {
                sync,
                outbox: sync.outbox as never,
                write: (answer) => ({
                    ...step,
                    timemodified: 7,
                    type: LessonStep.question,
                    data: { answer, _qf__lesson_display_answer_form_shortanswer: 1 },
                    useranswer: answer,
                    unsure: 0,
                    shown: answer,
                }),
                read: ['mod_lesson_get_questions_attempts', { lessonid, attempt: 0 }],
                show: () => lessons.getQuestionsAttemptsOnline(lessonid, 0),
            };
        },
    },
    'answer in a quiz': {
        activity: 'Every kind of question',
        sentBy: 'mod_quiz_process_attempt',
        isKept: true,
        needsDevice: true,
        make: async (quizid, courseid, { site, getModule }) => {
            const name = 'Every kind of question';
            site.control.changeModule(site.control.findModule(name), { settings: { allowofflineattempts: true } });
            const module = await getModule(name);
            await TestBed.inject(CoreCourseModulePrefetchDelegate).prefetchModule(module, courseid, true);
            const sync = TestBed.inject(AddonModQuizSyncProvider);
            const quizzes = TestBed.inject(AddonModQuizProvider);
            const quiz = await quizzes.getQuiz(courseid, module.id);
            const [accessInfo, attempts] = await Promise.all([
                quizzes.getQuizAccessInformation(quizid),
                quizzes.getUserAttempts(quizid),
            ]);
            const preflight = { quiz, accessInfo, attempt: attempts.at(-1), preflightData: {}, offline: true };
            const attempt = await TestBed.inject(AddonModQuizHelperProvider).getAndCheckPreflightData(preflight);
            const stored = { readingStrategy: CoreSitesReadingStrategy.PreferCache };
            const isEssay = ({ html, type }: { html: string; type: string }) => type === 'essay' && html.includes('attachments');
            const pick = (questions: { html: string; type: string }[]) =>
                questions.filter(isEssay).flatMap(({ html }) => /Alpha|Omega/.exec(html)?.[0] ?? []);

            return {
                sync,
                outbox: sync.outbox as never,
                write: async (text) => {
                    const questions = await quizzes.getAttemptSummary(attempt.id, preflight.preflightData, stored);
                    const { html, slot } = questions.find(isEssay)!;
                    const answers = TestBed.inject(CoreQuestionHelperProvider).getAnswersFromForm(convertToElement(html));
                    answers[`q${attempt.uniqueid}:${slot}_answer`] = `<p>${text}</p>`;
                    await quizzes.processAttempt({ ...preflight, attempt }, answers);

                    return TestBed.inject(AddonModQuizOfflineProvider).getAttemptById(attempt.id);
                },
                read: [
                    'mod_quiz_get_attempt_summary',
                    { attemptid: attempt.id, preflightdata: [{ name: 'confirmdatasaved', value: '1' }] },
                ],
                pick: ({ questions }: { questions: Parameters<typeof pick>[0] }) => pick(questions),
                show: async () => pick(await quizzes.getAttemptSummary(attempt.id, preflight.preflightData, stored)),
            };
        },
    },
    'score of a package': {
        activity: 'Safe on the shore',
        sentBy: 'mod_scorm_insert_scorm_tracks',
        isKept: true,
        isWordless: true,
        needsDevice: true,
        staysWhenRefused: true,
        make: async (scormid, courseid, { site, siteId }) => {
            const sync = TestBed.inject(AddonModScormSyncProvider);
            const offline = TestBed.inject(AddonModScormOfflineProvider);
            const scorms = TestBed.inject(AddonModScormProvider);
            const scorm = await scorms.records.get(courseid, site.control.findModule('Safe on the shore'));
            const scoid = (await scorms.getScos(scormid)).find(({ scormtype }) => scormtype === 'sco')!.id;
            const getWaiting = () => offline.tracks.getAll({ scormid, synced: 0 }, siteId);

            return {
                sync,
                // Packages report values one by one, so there is no row for all of them.
                outbox: {
                    submit: async ({ value }: { value: string }) => {
                        const opener = TestBed.inject(AddonModScormHelperProvider);
                        const { attempt } = await opener.begin(
                            scorm,
                            await opener.choose(scorm, 'normal', false, siteId),
                            siteId,
                        );
                        const track = { scoid, element: 'cmi.core.lesson_location', value };
                        await offline.saveTracks(scorm, attempt, [track], siteId);
                        await sync.syncActivity(scormid, siteId).catch(() => undefined);

                        return { sent: !(await getWaiting()).length };
                    },
                    openRows: async () => ({ getAll: getWaiting }),
                } as never,
                write: (value) => ({ value }),
                read: ['mod_scorm_get_scorm_user_data', { scormid, attempt: 1 }],
                pick: ({ data }: { data: { scoid: number; userdata: { element: string; value: string }[] }[] }) =>
                    data.flatMap(({ userdata }) => userdata.filter(({ element }) => element === 'cmi.core.lesson_location')),
                show: async () => Object.values(await scorms.getScormUserData(scormid, 1)),
            };
        },
    },
    'result of interactive content': {
        activity: 'What pulls the water?',
        sentBy: 'core_xapi_statement_post',
        isRepeatable: 'later',
        isKept: true,
        isWordless: true,
        // Each is another try.
        later: 'another',
        make: async (activityid, courseid, { site }) => {
            const sync = TestBed.inject(AddonModH5PActivitySyncProvider);
            const activities = TestBed.inject(AddonModH5PActivityProvider);
            const { context } = await activities.records.get(courseid, site.control.findModule('What pulls the water?'));
            const { email } = await TestBed.inject(CoreUserProvider).getProfile(STUDENT);
            const pick = (attempts: { rawscore?: number }[]) => attempts.flatMap(({ rawscore }) => nameOf(rawscore, 7, 8));
            const statement = {
                actor: { mbox: `mailto:${email}` },
                verb: { id: 'http://adlnet.gov/expapi/verbs/answered' },
                object: { id: `${site.url}/xapi/activity/${context}` },
            };
            const row = {
                contextid: context,
                id: 1,
                component: AddonModH5PActivityProvider.TRACK_COMPONENT,
                courseid,
                activityid,
            };

            return {
                sync,
                outbox: sync.outbox as never,
                write: (text) => {
                    const result = { score: { raw: text === 'Alpha' ? 7 : 8, max: 10 } };

                    return { ...row, extra: '', statements: JSON.stringify([{ ...statement, result }]) };
                },
                read: ['mod_h5pactivity_get_attempts', { h5pactivityid: activityid }],
                pick: ({ usersattempts }: { usersattempts: { attempts: { rawscore?: number }[] }[] }) =>
                    pick(usersattempts.flatMap(({ attempts }) => attempts)),
                show: async () => pick((await activities.getUserAttempts(activityid)).attempts),
            };
        },
    },
    grade: {
        activity: 'Sketches of a stone',
        by: 'teacher',
        sentBy: 'mod_assign_submit_grading_form',
        otherwiseSentBy: 'mod_assign_save_grade',
        make: async (assignid, courseid) => {
            const sync = TestBed.inject(AddonModAssignSyncProvider);
            const assignments = TestBed.inject(AddonModAssignProvider);
            const [{ userid = 0 }] = (await assignments.getSubmissions(assignid)).submissions!;
            const pick = ({ feedback }: { feedback?: { plugins?: object[] } }) => feedback?.plugins ?? [];

            return {
                sync,
                outbox: sync.grades as never,
                write: (text) => {
                    const comment = { assignfeedbackcomments_editor: { text: `<p>${text}</p>`, format: 1 } };

                    return TestBed.inject(AddonModAssignOfflineProvider).createGrade(
                        toGrading(...([assignid, userid, courseid, 15, 0, false, '', false, {}, comment] as const)),
                    );
                },
                read: ['mod_assign_get_submission_status', { assignid, userid }],
                pick,
                show: async () => pick(await assignments.getSubmissionStatus(assignid, { userId: userid })),
            };
        },
    },
    'assessment in a workshop': {
        activity: 'Tell me what you did not understand',
        sentBy: 'mod_workshop_update_assessment',
        make: async (workshopid, courseid) => {
            const sync = TestBed.inject(AddonModWorkshopSyncProvider);
            const workshops = TestBed.inject(AddonModWorkshopProvider);
            const [{ id: assessmentid, timemodified }] = await workshops.getReviewerAssessments(workshopid);
            const { fields } = await workshops.getAssessmentForm(workshopid, assessmentid);
            const findings = fields.flatMap((field, index) => [
                [`dimensionid__idx_${index}`, Number(field['dimensionid'])],
                [`gradeid__idx_${index}`, 0],
                [`peercomment__idx_${index}`, 'Here.'],
            ]);

            return {
                sync,
                outbox: sync.assessments as never,
                write: (text) => ({
                    ...{ workshopid, assessmentid, courseid, files: { online: [], offline: 0 }, shown: null },
                    inputdata: { nodims: fields.length, ...Object.fromEntries(findings), feedbackauthor: `<p>${text}</p>` },
                    sitemodified: Number(timemodified),
                    timemodified: 7,
                }),
                read: ['mod_workshop_get_assessment', { assessmentid }],
                show: async () => [await workshops.getAssessment(workshopid, assessmentid)],
            };
        },
    },
    'evaluation of a work': {
        activity: 'Tell me what you did not understand',
        by: 'teacher',
        sentBy: 'mod_workshop_evaluate_submission',
        make: async (workshopid, courseid) => {
            const sync = TestBed.inject(AddonModWorkshopSyncProvider);
            const workshops = TestBed.inject(AddonModWorkshopProvider);
            const [{ id: submissionid, timemodified }] = await workshops.getSubmissions(workshopid);

            return {
                sync,
                outbox: sync.submissionEvaluations as never,
                write: (text) => ({
                    ...{ workshopid, submissionid, courseid, published: 1, gradeover: 7.5, shown: null },
                    feedbacktext: `<p>${text}</p>`,
                    sitemodified: Number(timemodified),
                    timemodified: 7,
                }),
                read: ['mod_workshop_get_submission', { submissionid }],
                show: async () => [await workshops.getSubmission(workshopid, submissionid)],
            };
        },
    },
    'evaluation of an assessment': {
        activity: 'Tell me what you did not understand',
        by: 'teacher',
        sentBy: 'mod_workshop_evaluate_assessment',
        make: async (workshopid, courseid) => {
            const sync = TestBed.inject(AddonModWorkshopSyncProvider);
            const workshops = TestBed.inject(AddonModWorkshopProvider);
            const works = await workshops.getSubmissions(workshopid);
            const all = await Promise.all(works.map(({ id }) => workshops.getSubmissionAssessments(workshopid, id)));
            const [{ id: assessmentid, timemodified }] = all.flat();

            return {
                sync,
                outbox: sync.assessmentEvaluations as never,
                write: (text) => ({
                    ...{ workshopid, assessmentid, courseid, weight: 2, gradinggradeover: -1, shown: null },
                    feedbacktext: `<p>${text}</p>`,
                    sitemodified: Number(timemodified),
                    timemodified: 7,
                }),
                read: ['mod_workshop_get_assessment', { assessmentid }],
                show: async () => [await workshops.getAssessment(workshopid, assessmentid)],
            };
        },
    },
};

describe('What was answered and judged has one fate:', () => {
    describeFates(
        [
            AddonModAssignModule,
            AddonModAssignFeedbackModule,
            AddonModChoiceModule,
            AddonModFeedbackModule,
            AddonModForumModule,
            AddonModH5PActivityModule,
            AddonModLessonModule,
            AddonModQuizAccessRulesModule,
            AddonModQuizModule,
            AddonModScormModule,
            AddonQbehaviourModule,
            AddonQtypeModule,
            AddonModSurveyModule,
            AddonModWorkshopModule,
        ],
        kinds,
    );
});
