import { TestBed } from '@angular/core/testing';

import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { GroupMode } from '@core/course/providers/groups-constants';
import { CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreModals } from '@navigation/modals';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreFileSessionProvider } from '@providers/file-session';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { CoreWSError } from '@providers/ws';
import { logIn, startDemoSite } from '@testing/demo-site';
import { useActivities } from '@testing/activities';
import { countAtOnce } from '@testing/count-at-once';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';

import { AddonModAssignModule } from './assign.module';
import { AddonModAssignGradeForms } from './components/grading/grade-form';
import { AddonModAssignGradingComponent } from './components/grading/grading';
import { AddonModAssignSubmissionComponent } from './components/submission/submission';
import { AddonModAssignIndexComponent } from './components/index/index';
import { AddonModAssignFeedbackCommentsHandler } from './feedback/comments/providers/handler';
import { AddonModAssignFeedbackModule } from './feedback/feedback.module';
import { AddonModAssignProvider } from './providers/assign';
import { AddonModAssignPrefetchHandler } from './providers/assign-download';
import { AddonModAssignHelperProvider } from './providers/assign-helper';
import { AddonModAssignOfflineProvider } from './providers/assign-offline';
import { AddonModAssignSyncProvider } from './providers/assign-sync';
import { AddonModAssignFeedbackDelegate } from './providers/feedback-delegate';
import { AddonModAssignGradeDrafts } from './providers/grade-drafts';
import type { AddonModAssignGrade, AddonModAssignListedSubmission, AddonModAssignSubmissionStatus } from './providers/records';
import { AddonModAssignSubmissionDelegate } from './providers/submission-delegate';
import { getStudentKey, isBlindMarking } from './providers/statuses';
import { AddonModAssignSubmissionEditor } from './providers/submission-editor';
import { AddonModAssignSubmissionRows } from './providers/submission-rows';
import { AddonModAssignSubmissionSender } from './providers/submission-sender';
import { AddonModAssignSubmissionModule } from './submission/submission.module';
import { toGrading } from './providers/assign-offline-for-scripts';

/** Has drafts, and a statement to accept. */
const LETTER = 'A letter to the harbour master';
/** A group. */
const MORNING = 31;

describe('Assignments', () => {
    const tests = useActivities(AddonModAssignModule, AddonModAssignSubmissionModule, AddonModAssignFeedbackModule);

    const assignments = () => TestBed.inject(AddonModAssignProvider);
    const syncNow = () => TestBed.inject(AddonModAssignSyncProvider).syncWaiting(tests.siteId);
    const getWaiting = () => TestBed.inject(AddonModAssignOfflineProvider).getAllSubmissions();
    const getWrites = () =>
        tests.site.control
            .calls()
            .filter((name) => /^mod_assign_(save|submit)/.test(name))
            .map((name) => name.replace('mod_assign_', ''));

    const findAssign = async (name: string) => {
        const { id, course } = await tests.getModule(name);

        return assignments().getAssignment(course!, id);
    };
    const getRefused = async (name: string) =>
        TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModAssignProvider.COMPONENT, {
            activityId: (await findAssign(name)).id,
        });
    const getOnSite = async (name: string) => {
        const { id } = await findAssign(name);
        const params = { assignid: id };
        const answer = await tests.site.control.act('student', 'mod_assign_get_submission_status', params);
        const { submission } = (answer as AddonModAssignSubmissionStatus).lastattempt!;
        const text = submission!.plugins!.find(({ type }) => type === 'onlinetext')!.editorfields![0].text;

        return { ...submission!, text };
    };
    /** The grade of a student, also of one who has handed in nothing. */
    const getGivenGrade = async (assignid: number, userid: number) => {
        const answer = await tests.site.control.act('teacher', 'mod_assign_get_submission_status', { assignid, userid });

        return Number((answer as AddonModAssignSubmissionStatus).feedback?.grade?.grade);
    };
    /** What a student got for each attempt. */
    const getAttempts = async (id: number, userid: number) => {
        const params = { assignid: id, userid };
        const answer = await tests.site.control.act('teacher', 'mod_assign_get_submission_status', params);
        const { feedback, previousattempts = [] } = answer as AddonModAssignSubmissionStatus;
        const earlier = previousattempts.toSorted((one, other) => one.attemptnumber - other.attemptnumber);

        return [...earlier, feedback].map((attempt) => (attempt?.grade ? Number(attempt.grade.grade) : undefined));
    };
    const written = (text: string) => ({ onlinetext_editor: { text, format: 1, itemid: 0 } });
    const save = async (name: string, text: string) => {
        const { id, course } = await findAssign(name);
        const { timemodified } = await getOnSite(name);

        return assignments().saveSubmission(id, course, written(text), true, timemodified, true);
    };
    const submit = async (name: string) => {
        const { id, course } = await findAssign(name);
        const { timemodified } = await getOnSite(name);

        return assignments().submitForGrading(id, course, true, timemodified);
    };

    beforeEach(async () => {
        await Promise.all([
            TestBed.inject(AddonModAssignSubmissionDelegate).handlersInitPromise,
            TestBed.inject(AddonModAssignFeedbackDelegate).handlersInitPromise,
        ]);
        // What was seen once is there without a connection.
        await assignments().getSubmissionStatusWithRetry(await findAssign(LETTER));
        tests.site.control.forgetRequests();
    });

    it('tell apart what is on the device, on the site, and submitted', async () => {
        const { element } = await tests.open<AddonModAssignIndexComponent>(LETTER);
        const shows = (text: string) => vi.waitUntil(() => element.querySelector('h2')?.textContent === text, { timeout: 5000 });
        await shows('Nothing handed in yet');

        setOnline(false);
        expect(await save(LETTER, '<p>Dear Sir</p>')).toBe(false);
        const screen = await tests.open<AddonModAssignIndexComponent>(LETTER);
        await vi.waitUntil(() => screen.element.textContent.includes('Not sent yet'), { timeout: 5000 });

        setOnline(true);
        await syncNow();
        await shows('Draft, not submitted');
        expect(await submit(LETTER)).toBe(true);
        expect(await getOnSite(LETTER)).toMatchObject({ status: 'submitted', text: '<p>Dear Sir</p>' });
    });

    it('tell how much time is left when people come back to them', async () => {
        const { element } = await tests.open<AddonModAssignIndexComponent>('Your square metre');
        const left = () => element.querySelector('.addon-mod-assign-timeleft')?.textContent ?? '';
        await vi.waitUntil(() => left().startsWith('2 days'));
        const now = Date.now();
        const clock = vi.spyOn(Date, 'now').mockImplementation(() => now + 2 * 24 * 3600 * 1000);
        document.dispatchEvent(new Event('visibilitychange'));
        await vi.waitUntil(() => left().startsWith('23 hours'));
        clock.mockRestore();
    });

    it('show what was handed in while they were still being read', async () => {
        const { element, screen } = await tests.open<AddonModAssignIndexComponent>(LETTER);
        const submission = screen['submission']()!;
        const shows = (text: string) => element.querySelector('h2')?.textContent === text;
        await vi.waitUntil(() => shows('Nothing handed in yet'), { timeout: 5000 });
        const answer = Promise.withResolvers<never>();
        vi.spyOn(TestBed.inject(AddonModAssignOfflineProvider), 'getSubmission').mockReturnValueOnce(answer.promise);
        const slowLoad = submission.loadData();
        await vi.waitUntil(() => vi.mocked(TestBed.inject(AddonModAssignOfflineProvider).getSubmission).mock.calls.length);

        setOnline(false);
        await save(LETTER, '<p>Dear Sir</p>');
        await submission.loadData();
        answer.reject();
        await slowLoad;
        await vi.waitUntil(() => shows('Not sent yet'), { timeout: 5000 });
    });

    it('show what they have sent themselves, also when they were read anew meanwhile', async () => {
        const { element, screen } = await tests.open<AddonModAssignIndexComponent>(LETTER);
        const submission = screen['submission']()!;
        const shows = (text: string) => vi.waitUntil(() => element.querySelector('h2')?.textContent === text, { timeout: 5000 });
        await shows('Nothing handed in yet');
        const sending = Promise.withResolvers<void>();
        const sync = vi.spyOn(TestBed.inject(AddonModAssignSyncProvider), 'syncForScreen').mockReturnValueOnce(sending.promise);
        const loading = submission.loadData(true);
        await vi.waitUntil(() => sync.mock.calls.length);
        await submission.loadData();

        await save(LETTER, '<p>Dear Sir</p>');
        sending.resolve();
        await loading;
        await shows('Draft, not submitted');
    });

    it('stay with the group that a grader chose when they are read anew before its numbers are there', async () => {
        await logIn(tests.site.url, 'teacher');
        const { element, screen } = await tests.open<AddonModAssignIndexComponent>('A bridge, built together');
        await vi.waitUntil(() => element.querySelector('select'));
        const select = element.querySelector('select')!;
        const [before, chosen] = [select.value, [...select.options].at(-1)!.value];
        expect(chosen).not.toBe(before);

        const numbers = Promise.withResolvers<AddonModAssignSubmissionStatus>();
        vi.spyOn(assignments(), 'getSubmissionStatus').mockReturnValueOnce(numbers.promise);
        select.value = chosen;
        select.dispatchEvent(new Event('change'));
        await screen['refreshContent']();
        numbers.resolve({});
        expect([select.value, String(screen['groupId']())]).toEqual([chosen, chosen]);
    });

    it('tell when they open, and then take work from who waited for it', async () => {
        const opens = Math.floor(Date.now() / 1000) + 3600;
        const name = 'Your square metre';
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { allowsubmissionsfromdate: opens } });
        await assignments().invalidateAssignmentData((await findAssign(name)).course);
        const { element } = await tests.open<AddonModAssignIndexComponent>(name);
        await vi.waitUntil(() => element.textContent.includes('Opens'));
        expect(element.textContent).not.toContain('Add your work');
        const now = Date.now();
        const clock = vi.spyOn(Date, 'now').mockImplementation(() => now + 3600 * 1000 + performance.now());
        tests.site.control.setClock(3700);
        document.dispatchEvent(new Event('visibilitychange'));
        await vi.waitUntil(() => element.textContent.includes('Add your work'));
        expect(element.textContent).not.toContain('Opens');
        clock.mockRestore();
    });

    it('show what a student was told without a grade', async () => {
        const { element, screen } = await tests.open<AddonModAssignIndexComponent>(LETTER);
        await vi.waitUntil(() => element.querySelector('dl'));
        const hasFeedback = () => !!element.querySelector('.addon-mod-assign-feedback');
        const comment = async (text: string) => {
            await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', {
                assignmentid: (await findAssign(LETTER)).id,
                userid: TestBed.inject(CoreSitesProvider).getCurrentSiteUserId(),
                jsonformdata: JSON.stringify(`grade=&addattempt=0&applytoall=0&assignfeedbackcomments_editor[text]=${text}`),
            });
            await screen['refreshContent']();
        };
        await comment('');
        expect(hasFeedback()).toBe(false);
        await comment('Whom do you write to?');
        await vi.waitUntil(() => element.textContent.includes('Whom do you write to?'));
        expect(element.querySelector('.addon-mod-assign-grade')).toBeNull();
    });

    it('show no feedback where a grader only let a student try again', async () => {
        const name = 'Sketches of a stone';
        const userId = TestBed.inject(CoreSitesProvider).getCurrentSiteUserId();
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { reopen: 'manual' } });
        await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', {
            assignmentid: (await findAssign(name)).id,
            userid: userId,
            jsonformdata: JSON.stringify('grade=&addattempt=1&applytoall=0&assignfeedbackcomments_editor[text]='),
        });
        const { element } = await tests.open<AddonModAssignIndexComponent>(name);
        await vi.waitUntil(() => element.querySelector('dl'));
        expect(element.querySelector('.addon-mod-assign-feedback')?.textContent).toBeUndefined();
    });

    it('show a student who may try again why', async () => {
        const name = 'Sketches of a stone';
        await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', {
            assignmentid: (await findAssign(name)).id,
            userid: TestBed.inject(CoreSitesProvider).getCurrentSiteUserId(),
            jsonformdata: JSON.stringify('grade=8&addattempt=1&applytoall=0&assignfeedbackcomments_editor[text]=Draw it again.'),
        });
        const { element } = await tests.open<AddonModAssignIndexComponent>(name);
        await vi.waitUntil(() => element.textContent.includes('Draw it again.'));
        expect(element.querySelector('.addon-mod-assign-grade')?.textContent).toContain('8.00');
    });

    it('keep a new attempt that was begun elsewhere when the last one is to be copied into it', async () => {
        const name = 'Sketches of a stone';
        const { id: assignmentid } = await findAssign(name);
        const saveOnWeb = (text: string) =>
            tests.site.control.act('student', 'mod_assign_save_submission', { assignmentid, plugindata: written(text) });
        await saveOnWeb('<p>A grey stone</p>');
        await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', {
            assignmentid,
            userid: TestBed.inject(CoreSitesProvider).getCurrentSiteUserId(),
            jsonformdata: JSON.stringify('grade=8&addattempt=1&applytoall=0'),
        });
        const { element } = await tests.open<AddonModAssignIndexComponent>(name);
        const findCopying = () =>
            [...element.querySelectorAll('ion-button')].find((button) => /last time/.test(button.textContent));
        await vi.waitUntil(findCopying);
        await saveOnWeb('<p>A red stone</p>');

        findCopying()!.click();
        const overlays = TestBed.inject(TestOverlays);
        await (await overlays.nextAlert()).press('OK');
        expect((await overlays.nextAlert()).textContent).toContain('changed on the site');
        expect((await getOnSite(name)).text).toBe('<p>A red stone</p>');
        await vi.waitUntil(() => element.textContent.includes('A red stone') && !findCopying());
    });

    it('offer groups that a grader was given since, once they are refreshed', async () => {
        tests.site.control.limitToGroups('teacher', [MORNING]);
        await logIn(tests.site.url, 'teacher');
        const { element, screen } = await tests.open<AddonModAssignIndexComponent>('A bridge, built together');
        const getGroups = () => element.querySelectorAll('option').length;
        await vi.waitUntil(() => getGroups() === 1);
        tests.site.control.limitToGroups('teacher', [MORNING, MORNING + 1]);
        await screen.doRefresh();
        await vi.waitFor(() => expect(getGroups()).toBe(2));
    });

    it.each([true, false])('name who still has to submit: in a group %s', async (isInGroup) => {
        const read = assignments().getSubmissionStatus.bind(assignments());
        vi.spyOn(assignments(), 'getSubmissionStatus').mockImplementation(async (...params) => {
            const status = await read(...params);
            const attempt = status.lastattempt!;
            attempt.teamsubmission!.status = 'draft';
            attempt.submissiongroup = isInGroup ? MORNING : 0;
            attempt.submissiongroupmemberswhoneedtosubmit = [TestBed.inject(CoreSitesProvider).getCurrentSiteUserId()];

            return status;
        });
        const { element } = await tests.open<AddonModAssignIndexComponent>('A bridge, built together');
        await vi.waitUntil(() => element.querySelector('dl'));
        expect(element.textContent).toContain('Still have to submit');
    });

    it('go on after a break where they were, and hand in once', async () => {
        setOnline(false);
        await save(LETTER, '<p>Dear Sir</p>');
        await submit(LETTER);
        setOnline(true);

        // The site takes it, but its answer gets lost; then the connection breaks before the last step.
        tests.site.control.fail('truncated', 'mod_assign_save_submission');
        await syncNow().catch(() => undefined);
        tests.site.control.behave();
        tests.site.control.fail('cut', 'mod_assign_submit_for_grading');
        await syncNow().catch(() => undefined);
        tests.site.control.behave();
        expect(await getWaiting()).toHaveLength(1);
        await syncNow();

        expect(await getOnSite(LETTER)).toMatchObject({ status: 'submitted', text: '<p>Dear Sir</p>' });
        expect([await getWaiting(), await getRefused(LETTER)]).toEqual([[], []]);
        // The site does not count what it answered to nobody.
        expect(getWrites()).toEqual(['submit_for_grading']);
    });

    it('arrive whole, once, and final, whatever breaks on the way', { timeout: 120_000 }, async () => {
        const { id, cmid } = await findAssign(LETTER);
        const { control } = tests.site;
        control.changeModule(cmid, { settings: { reopen: 'manual' } });
        const steps = ['get_submission_status', 'save_submission', 'submit_for_grading'];
        const breaks = (['cut', 'truncated', 'error500', 'html'] as const).flatMap((kind) =>
            steps.map((step) => ({ kind, step: `mod_assign_${step}` })),
        );
        for (const { kind, step } of breaks) {
            const text = `<p>${kind} in ${step}</p>`;
            setOnline(false);
            await save(LETTER, text);
            await submit(LETTER);
            setOnline(true);
            control.fail(kind, step, 1);
            await syncNow().catch(() => undefined);
            control.behave();
            await syncNow().catch(() => undefined);

            expect(await getOnSite(LETTER)).toMatchObject({ status: 'submitted', text });
            expect([await getWaiting(), await getRefused(LETTER)]).toEqual([[], []]);
            await control.act('teacher', 'mod_assign_submit_grading_form', {
                assignmentid: id,
                userid: TestBed.inject(CoreSitesProvider).getCurrentSiteUserId(),
                jsonformdata: JSON.stringify('grade=1&addattempt=1'),
            });
        }
    });

    it.each([false, true])(
        'are uploaded once when they are submitted for grading on their way, and not if changed elsewhere meanwhile: %s',
        async (isChanged) => {
            const assign = await findAssign(LETTER);
            const userId = TestBed.inject(CoreSitesProvider).getCurrentSiteUserId();
            const editor = TestBed.inject(AddonModAssignSubmissionEditor);
            const submission = await editor.load(assign, userId, false, tests.siteId);
            const scan = await TestBed.inject(CoreFileProvider).writeFile('tmp/scan.txt', 'A large scan');
            TestBed.inject(CoreFileSessionProvider).setFiles(AddonModAssignProvider.COMPONENT, assign.id, [scan]);
            const uploader = TestBed.inject(CoreFileUploaderProvider);
            const upload = uploader.uploadStoredFiles.bind(uploader);
            const line = Promise.withResolvers<void>();
            const uploads = vi
                .spyOn(uploader, 'uploadStoredFiles')
                .mockImplementation((...files) => line.promise.then(() => upload(...files)));
            const sender = TestBed.inject(AddonModAssignSubmissionSender);
            const readBack = sender.readBack.bind(sender);
            vi.spyOn(sender, 'readBack').mockImplementationOnce(async (...row) => {
                if (isChanged) {
                    const onWeb = { assignmentid: assign.id, plugindata: written('<p>From the desk</p>') };
                    await tests.site.control.act('student', 'mod_assign_save_submission', onWeb);
                }

                return readBack(...row);
            });

            const saving = editor.save(assign, submission, { onlinetext_editor_text: '<p>Scanned</p>' }, userId, tests.siteId);
            await vi.waitUntil(() => uploads.mock.calls.length);
            const submitting = submit(LETTER).catch(() => 'refused');
            await vi.waitUntil(async () => (await getWaiting())[0].submitted);
            line.resolve();
            await saving;

            expect(await submitting).toBe(isChanged ? 'refused' : true);
            expect(uploads).toHaveBeenCalledTimes(1);
            if (isChanged) {
                await vi.waitUntil(async () => (await getRefused(LETTER)).length, { timeout: 5000 });
                expect((await getRefused(LETTER))[0].text).toBe('<p>Scanned</p>');
            }
            expect(await getOnSite(LETTER)).toMatchObject(
                isChanged ? { status: 'draft', text: '<p>From the desk</p>' } : { status: 'submitted', text: '<p>Scanned</p>' },
            );
        },
    );

    it('do not overwrite what was changed on the site, and keep the text at hand', async () => {
        setOnline(false);
        await save(LETTER, '<p>From the train</p>');
        const { id } = await findAssign(LETTER);
        const onWeb = { assignmentid: id, plugindata: written('<p>From the desk</p>') };
        await tests.site.control.act('student', 'mod_assign_save_submission', onWeb);
        // The student has not looked at the site in between.
        await save(LETTER, '<p>From the train, longer</p>');
        setOnline(true);
        await syncNow();

        expect((await getOnSite(LETTER)).text).toBe('<p>From the desk</p>');
        const [refused] = await getRefused(LETTER);
        expect(refused.text).toBe('<p>From the train, longer</p>');
        expect(refused.warning).toContain('changed on the site');
        expect(await getWaiting()).toEqual([]);
    });

    it.each([
        ['nothing more', undefined, '<p>A bridge</p>'],
        ['a longer text', '<p>A longer bridge</p>', '<p>A longer bridge</p>'],
    ])('reach the site with %s after a classmate has only submitted them', async (_kind, text, onSite) => {
        const name = 'A bridge, built together';
        const assign = await findAssign(name);
        const act = async (user: string, call: string, params = {}) =>
            (await tests.site.control.act(user, `mod_assign_${call}`, params)) as AddonModAssignSubmissionStatus;
        const findWork = ({ lastattempt }: AddonModAssignSubmissionStatus) => lastattempt!.teamsubmission!;
        await act('member1', 'save_submission', { assignmentid: assign.id, plugindata: written('<p>A bridge</p>') });
        const { timemodified } = findWork(await assignments().getSubmissionStatus(assign.id));
        setOnline(false);
        if (text) {
            await assignments().saveSubmission(assign.id, assign.course, written(text), true, timemodified, true);
        }
        await assignments().submitForGrading(assign.id, assign.course, true, timemodified);
        await act('member1', 'submit_for_grading', { assignmentid: assign.id, acceptsubmissionstatement: true });
        setOnline(true);
        // A screen may hear of that before the work is sent.
        const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;
        await assignments().getSubmissionStatus(assign.id, { readingStrategy });
        await syncNow();

        expect(await getRefused(name)).toEqual([]);
        const status = await act('student', 'get_submission_status', { assignid: assign.id });
        expect(findWork(status).plugins![0].editorfields![0].text).toBe(onSite);
        expect(status.lastattempt!.submission!.status).toBe('submitted');
    });

    it('wait on devices whose table is that of an earlier version', async () => {
        setOnline(false);
        await save(LETTER, '<p>Dear Sir</p>');
        const db = await TestBed.inject(CoreSitesProvider).getSiteDb();
        await db.execute(`ALTER TABLE ${AddonModAssignOfflineProvider.SUBMISSIONS_TABLE} DROP COLUMN seen`);
        await db.insertRecord('schema_versions', { name: 'AddonModAssignOfflineProvider', version: 1 });
        await tests.restart();

        await submit(LETTER);
        setOnline(true);
        await syncNow();
        expect(await getOnSite(LETTER)).toMatchObject({ status: 'submitted', text: '<p>Dear Sir</p>' });
    });

    it('take a correction that changes no letter, though the same words were saved elsewhere meanwhile', async () => {
        setOnline(false);
        await save(LETTER, '<p>Sea weed</p>');
        const { id } = await findAssign(LETTER);
        const onWeb = { assignmentid: id, plugindata: written('<p>Seaweed</p>') };
        await tests.site.control.act('student', 'mod_assign_save_submission', onWeb);
        setOnline(true);
        await syncNow();
        expect([(await getOnSite(LETTER)).text, await getRefused(LETTER)]).toEqual(['<p>Sea weed</p>', []]);
    });

    it('keep at hand what is refused when it is submitted for grading', async () => {
        setOnline(false);
        await save(LETTER, '<p>Too late</p>');
        const { cmid } = await findAssign(LETTER);
        tests.site.control.changeModule(cmid, { settings: { cutoffdate: 1 } });
        setOnline(true);
        await expect(submit(LETTER)).rejects.toMatchObject({ message: expect.stringContaining('no more submissions') });
        await vi.waitUntil(async () => (await getRefused(LETTER)).length);
        expect([(await getRefused(LETTER))[0].text, await getWaiting()]).toEqual(['<p>Too late</p>', []]);
    });

    it('keep work of which the app cannot read a part just now', async () => {
        setOnline(false);
        const { id, course } = await findAssign(LETTER);
        const { timemodified } = await getOnSite(LETTER);
        await assignments().saveSubmission(id, course, written('<p>x</p>'), true, timemodified, true);
        vi.spyOn(TestBed.inject(AddonModAssignSubmissionDelegate), 'preparePluginSyncData').mockResolvedValue();
        setOnline(true);
        await syncNow().catch(() => undefined);
        expect([(await getWaiting()).length, getWrites()]).toEqual([1, []]);
    });

    it('can be downloaded by a grader, who learns no names where marking is blind', async () => {
        const siteId = await logIn(tests.site.url, 'teacher');
        const module = await tests.getModule('A poem nobody signs');
        await TestBed.inject(AddonModAssignPrefetchHandler).prefetch(module, module.course);
        setOnline(false);

        const assign = await findAssign('A poem nobody signs');
        const { submissions = [] } = await assignments().getSubmissions(assign.id);
        const rows = await TestBed.inject(AddonModAssignSubmissionRows).getRows(assign, submissions, 0, undefined, siteId);
        expect(rows.length).toBeGreaterThan(2);
        expect(
            rows.filter(({ userfullname, userprofileimageurl, userid }) => userfullname || userprofileimageurl || userid),
        ).toEqual([]);
        const { lastattempt } = await assignments().getSubmissionStatus(assign.id, { userId: rows[0].submitid, isBlind: true });
        expect(lastattempt?.submission?.plugins?.length).toBeGreaterThan(0);
    });

    it('are listed for each member of a group, and by nobody else once they are graded, where the site lists the work of a group once', async () => {
        const other = await startDemoSite({ port: 0, quiet: true, habits: ['untidy'] });
        try {
            const siteId = await logIn(other.url, 'teacher');
            const id = other.control.findModule('A bridge, built together');
            other.control.changeModule(id, { settings: { teamAll: false } });
            const { course } = await TestBed.inject(CoreCourseProvider).getModuleBasicInfo(id);
            const assign = await assignments().getAssignment(course, id);
            await other.control.act('student', 'mod_assign_save_submission', {
                assignmentid: assign.id,
                plugindata: written('<p>A bridge</p>'),
            });
            const getRows = async (filter = AddonModAssignProvider.NEED_GRADING) => {
                await assignments().records.invalidateAnswers(assign.id, siteId);
                const { submissions = [] } = await assignments().getSubmissions(assign.id);

                return TestBed.inject(AddonModAssignSubmissionRows).getRows(assign, submissions, 0, filter, siteId);
            };
            const drafts = await getRows(AddonModAssignProvider.SUBMISSION_STATUS_DRAFT);
            await other.control.act('student', 'mod_assign_submit_for_grading', {
                assignmentid: assign.id,
                acceptsubmissionstatement: true,
            });
            const rows = await getRows();
            expect(rows.length).toBeGreaterThan(0);
            expect(drafts.map(({ submitid }) => submitid)).toEqual(rows.map(({ submitid }) => submitid));
            // Sites take work for changed that was graded within the same second.
            other.control.setClock(5);
            for (const { submitid } of rows) {
                await assignments().submitGradingForm(toGrading(assign.id, submitid!, course, 10, -1, false, '', false, {}, {}));
            }

            expect(await getRows()).toEqual([]);

            // Nor is the list read anew for each of them.
            const told = vi.fn();
            TestBed.inject(CoreEventsProvider).on(AddonModAssignSyncProvider.MANUAL_SYNCED, told);
            const userId = rows[0].submitid!;
            const status = await assignments().getSubmissionStatus(assign.id, { userId });
            expect(status.lastattempt?.gradingstatus).toBe('graded');
            await TestBed.inject(AddonModAssignSyncProvider).correctList(assign, status, userId, siteId);
            expect(told).not.toHaveBeenCalled();
        } finally {
            await other.close();
        }
    });

    it.each([
        ['Sketches of a stone', 'of one student', []],
        ['A poem nobody signs', 'of one whose name is hidden', []],
        ['A bridge, built together', 'of a member of a group', []],
        ['A bridge, built together', 'of a member of a group whose work the site lists once', ['untidy']],
    ] as const)('%s: the grade %s shows in the list of all, which nobody reads again for it', async (name, _whose, habits) => {
        const { url, control, close } = await startDemoSite({ port: 0, quiet: true, habits: [...habits] });
        try {
            const siteId = await logIn(url, 'teacher');
            const id = control.findModule(name);
            control.changeModule(id, { settings: { teamAll: false, drafts: false } });
            const { course } = await TestBed.inject(CoreCourseProvider).getModuleBasicInfo(id);
            const assign = await assignments().getAssignment(course, id);
            const plugindata = written('<p>Mine</p>');
            await control.act('student', 'mod_assign_save_submission', { assignmentid: assign.id, plugindata });
            const getRows = async () => {
                const readingStrategy = CoreSitesReadingStrategy.PreferCache;
                const { submissions } = await assignments().getSubmissions(assign.id, { readingStrategy });
                const rows = TestBed.inject(AddonModAssignSubmissionRows);
                const changed = await rows.findChanged(assign, submissions!, siteId, readingStrategy);
                const { NEED_GRADING } = AddonModAssignProvider;

                return rows.getRows(assign, submissions!, 0, NEED_GRADING, siteId, changed, readingStrategy);
            };
            const getIds = async () => (await getRows()).map(({ submitid }) => submitid!);
            const first = (await getRows()).find(({ gradingstatus }) => gradingstatus === 'notgraded')!.submitid!;
            const others = (await getIds()).filter((id) => id !== first);
            expect(others).not.toEqual([]);
            // Sites take work for changed that was graded within the same second.
            control.setClock(5);
            control.forgetRequests();
            // Who grades it has looked at it.
            await assignments().getSubmissionStatus(assign.id, { userId: first, isBlind: isBlindMarking(assign) });
            const key = getStudentKey({ hasBlindId: isBlindMarking(assign) }, first);
            await assignments().submitGradingForm(toGrading(assign.id, key, assign.course, 2, -1, false, '', false, {}, {}));

            expect(await getIds()).toEqual(others);
            const ofAll = /get_submissions|get_grades|list_participants/;
            expect(control.calls().filter((call) => ofAll.test(call))).toEqual([]);
        } finally {
            await close();
        }
    });

    it.each([
        ['Marked in steps', 'of which the grades are released'],
        ['A poem nobody signs', 'where names are hidden'],
    ])('list who needs a grade without asking for each student: %s, %s', async (name) => {
        const siteId = await logIn(tests.site.url, 'teacher');
        tests.site.control.emptyActivity(name);
        const assign = await findAssign(name);
        const rows = TestBed.inject(AddonModAssignSubmissionRows);
        const getRows = async (changed?: ReadonlyMap<number, boolean>) => {
            await assignments().records.invalidateAnswers(assign.id, siteId);
            const { submissions = [] } = await assignments().getSubmissions(assign.id);
            const listed = await rows.getRows(assign, submissions, 0, AddonModAssignProvider.NEED_GRADING, siteId, changed);

            return { submissions, ids: listed.map(({ submitid }) => submitid) };
        };
        const handIn = () =>
            tests.site.control.act('student', 'mod_assign_save_submission', {
                assignmentid: assign.id,
                plugindata: written('<p>Mine</p>'),
            });
        await handIn();
        const before = await getRows();
        // Sites take work for changed that was graded within the same second.
        tests.site.control.setClock(20);
        for (const userid of before.ids) {
            const form = JSON.stringify('grade=2&addattempt=0&workflowstate=released&applytoall=0');
            const params = { assignmentid: assign.id, userid, jsonformdata: form };
            await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', params);
        }
        tests.site.control.forgetRequests();
        expect([before.ids.length > 0, (await getRows()).ids]).toEqual([true, []]);
        expect(tests.site.control.calls()).not.toContain('mod_assign_get_submission_status');

        tests.site.control.setClock(60);
        await handIn();
        const { submissions } = await getRows();
        const { ids } = await getRows(await rows.findChanged(assign, submissions, siteId));
        expect(ids).toHaveLength(1);
        expect(before.ids).toContain(ids[0]);
    });

    it('list all work that has changed since it was graded where names are hidden, whoever is graded in between', async () => {
        const siteId = await logIn(tests.site.url, 'teacher');
        const { control } = tests.site;
        control.emptyActivity('A poem nobody signs');
        const assign = await findAssign('A poem nobody signs');
        const students = ['student', 'member1', 'member2'];
        students.forEach((name) => control.setMember(name, assign.course, 'student'));
        const handIn = async () => {
            for (const name of students) {
                const params = { assignmentid: assign.id, plugindata: written(`<p>By ${name}</p>`) };
                await control.act(name, 'mod_assign_save_submission', params);
            }
        };
        const getRows = async () => {
            await assignments().records.invalidateAnswers(assign.id, siteId);
            const { submissions = [] } = await assignments().getSubmissions(assign.id);
            // Sites go on listing the work of who has left the course, and do not count it.
            submissions.push({ ...submissions[0], id: 1, blindid: 999_999, gradingstatus: 'notgraded' });
            const rows = TestBed.inject(AddonModAssignSubmissionRows);
            const changed = await rows.findChanged(assign, submissions, siteId);
            const listed = await rows.getRows(assign, submissions, 0, AddonModAssignProvider.NEED_GRADING, siteId, changed);

            return listed.map(({ submitid }) => submitid!);
        };
        const gradeInBrowser = (userid: number) =>
            control.act('teacher', 'mod_assign_submit_grading_form', {
                assignmentid: assign.id,
                userid,
                jsonformdata: JSON.stringify('grade=2'),
            });
        await handIn();
        control.setClock(20);
        for (const userid of await getRows()) {
            await gradeInBrowser(userid);
        }
        expect(await getRows()).toEqual([]);

        control.setClock(40);
        await handIn();
        const [first, second, third, ...others] = await getRows();
        expect([third > 0, others]).toEqual([true, []]);
        control.setClock(60);
        // Who grades it has looked at it.
        await assignments().getSubmissionStatus(assign.id, { userId: first, isBlind: true });
        await assignments().submitGradingForm(toGrading(assign.id, -first, assign.course, 3, -1, false, '', false, {}, {}));
        expect(await getRows()).toEqual([second, third]);
        await gradeInBrowser(second);
        expect(await getRows()).toContain(third);
        await gradeInBrowser(third);
        expect(await getRows()).toEqual([]);
    });

    it('list the work of a group that was released without a grade among what needs one', async () => {
        const siteId = await logIn(tests.site.url, 'teacher');
        const name = 'A bridge, built together';
        tests.site.control.changeModule((await tests.getModule(name)).id, {
            settings: { workflow: true, teamAll: false, drafts: false },
        });
        const assign = await findAssign(name);
        const getRows = async () => {
            const { submissions = [] } = await assignments().getSubmissions(assign.id);
            const rows = TestBed.inject(AddonModAssignSubmissionRows);

            return rows.getRows(assign, submissions, 0, AddonModAssignProvider.NEED_GRADING, siteId);
        };
        await tests.site.control.act('student', 'mod_assign_save_submission', {
            assignmentid: assign.id,
            plugindata: written('<p>Ours</p>'),
        });
        const [{ submitid }, ...others] = await getRows();
        const release = (grade: number) =>
            assignments().submitGradingForm(
                toGrading(assign.id, submitid!, assign.course, grade, -1, false, 'released', false, {}, {}),
            );
        await release(-1);
        expect((await getRows()).map((row) => row.submitid)).toContain(submitid);
        tests.site.control.setClock(5);
        await release(12);
        expect((await getRows()).map((row) => row.submitid)).toEqual(others.map((row) => row.submitid));
    });

    it('ask a few at a time how far the members of teams are, where names are hidden, and list whose work has changed', async () => {
        const siteId = await logIn(tests.site.url, 'teacher');
        const assign = await findAssign('A poem nobody signs');
        const members = Array.from({ length: 60 }, (_, index) => ({
            id: 7,
            blindid: 900 + index,
            submitid: 900 + index,
            isOfTeam: true,
            status: 'submitted',
            timemodified: 100 + index,
        }));
        vi.spyOn(TestBed.inject(AddonModAssignHelperProvider), 'getSubmissionsUserData').mockResolvedValue(
            members as AddonModAssignListedSubmission[],
        );
        const answer = countAtOnce(
            () => ({ lastattempt: { gradingstatus: 'graded' }, feedback: { gradeddate: 149 } }) as AddonModAssignSubmissionStatus,
        );
        vi.spyOn(assignments(), 'getSubmissionStatus').mockImplementation(answer);
        const { NEED_GRADING } = AddonModAssignProvider;
        const rows = await TestBed.inject(AddonModAssignSubmissionRows).getRows(assign, [], 0, NEED_GRADING, siteId);
        expect([rows.length, answer.most]).toEqual([10, 20]);
    });

    it('tell a grader how large a download is without asking for each student, and offer outcomes offline', async () => {
        const siteId = await logIn(tests.site.url, 'teacher');
        const name = 'Marked in steps';
        const module = await tests.getModule(name);
        tests.site.control.forgetRequests();
        const downloads = TestBed.inject(CoreCourseModulePrefetchDelegate);
        await downloads.getModuleStoredSize(module, module.course!);
        await downloads.getModuleDownloadSize(module, module.course!);
        expect(tests.site.control.calls()).not.toContain('mod_assign_get_submission_status');

        await TestBed.inject(AddonModAssignPrefetchHandler).prefetch(module, module.course);
        setOnline(false);
        const { id, course } = await findAssign(name);
        const userId = (await assignments().getSubmissions(id)).submissions![0].userid!;
        const getForm = async () => {
            const status = await assignments().getSubmissionStatus(id, { userId });

            return TestBed.inject(AddonModAssignGradeForms).create(await findAssign(name), userId, status, siteId);
        };
        expect(await getForm()).toMatchObject({
            outcomes: [{ name: 'Looks closely', itemNumber: 1000 }],
            values: { outcomes: { 1: 0 } },
        });

        await assignments().submitGradingForm(toGrading(id, userId, course, 50, 0, false, 'released', false, { 1000: 3 }, {}));
        expect(await getForm()).toMatchObject({ isWaiting: true, values: { points: '50', outcomes: { 1: 3 } } });
        setOnline(true);
        await TestBed.inject(AddonModAssignSyncProvider).syncAssign(id);
        expect(await getForm()).toMatchObject({ isWaiting: false, values: { workflowState: 'released', outcomes: { 1: 3 } } });
    });

    it('are downloaded with grades that are not released yet, so that these can be corrected offline', async () => {
        const siteId = await logIn(tests.site.url, 'teacher');
        const name = 'Marked in steps';
        const { id, course } = await findAssign(name);
        const userid = (await assignments().getSubmissions(id)).submissions![0].userid!;
        const jsonformdata = JSON.stringify('grade=64&addattempt=0&workflowstate=inreview&applytoall=0');
        const grading = { assignmentid: id, userid, jsonformdata };
        await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', grading);
        const module = await tests.getModule(name);
        await TestBed.inject(AddonModAssignPrefetchHandler).prefetch(module, course);

        setOnline(false);
        const status = await assignments().getSubmissionStatus(id, { userId: userid });
        const form = await TestBed.inject(AddonModAssignGradeForms).create(await findAssign(name), userid, status, siteId);
        expect(form).toMatchObject({ isGradeKnown: true, values: { points: '64' } });
        await assignments().submitGradingForm(
            toGrading(id, userid, course, 70, 0, false, '', false, {}, {}),
            { gradedDate: form!.gradedDate },
            siteId,
        );
        setOnline(true);
        expect((await TestBed.inject(AddonModAssignSyncProvider).syncAssign(id)).warnings).toEqual([]);
    });

    it.each([
        ['Marked in steps', 'inreview'],
        ['Sketches of a stone', ''],
    ])('can be graded offline while somebody only opens the grading elsewhere (%s)', async (name, workflowState) => {
        await logIn(tests.site.url, 'teacher');
        const { id, course } = await findAssign(name);
        const { submissions } = await assignments().getSubmissions(id);
        const graded = new Set((await assignments().getAssignmentGrades(id)).map(({ userid }) => userid));
        const { userid } = submissions!.find((submission) => !graded.has(submission.userid!))!;
        setOnline(false);
        await assignments().submitGradingForm(toGrading(id, userid!, course, 7, 0, false, workflowState, false, {}, {}), {
            gradedDate: 0,
        });
        // It leaves a record without a grade.
        const jsonformdata = JSON.stringify('addattempt=0&workflowstate=&applytoall=0');
        await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', { assignmentid: id, userid, jsonformdata });
        setOnline(true);
        expect((await TestBed.inject(AddonModAssignSyncProvider).syncAssign(id)).warnings).toEqual([]);
    });

    it('are downloaded without asking again how everybody is graded in their course', async () => {
        await logIn(tests.site.url, 'teacher');
        const downloads = TestBed.inject(AddonModAssignPrefetchHandler);
        const countAsked = async (name: string) => {
            const module = await tests.getModule(name);
            tests.site.control.forgetRequests();
            await downloads.prefetch(module, module.course);

            return tests.site.control.calls().filter((call) => call === 'gradereport_user_get_grade_items').length;
        };
        expect([await countAsked('Marked in steps'), await countAsked('Sketches of a stone')]).toEqual([expect.any(Number), 0]);
    });

    it('take grades without a connection, but none over a newer one', async () => {
        await logIn(tests.site.url, 'teacher');
        const name = 'Sketches of a stone';
        const { id, course } = await findAssign(name);
        const [row] = (await assignments().getSubmissions(id)).submissions!;
        const grade = (points: number) =>
            assignments().submitGradingForm(
                toGrading(
                    id,
                    row.userid!,
                    course,
                    points,
                    0,
                    false,
                    '',
                    false,
                    {},
                    {
                        assignfeedbackcomments_editor: { text: `<p>${points}</p>`, format: 1 },
                    },
                ),
            );
        const getGrade = () => getGivenGrade(id, row.userid!);
        const sync = () => TestBed.inject(AddonModAssignSyncProvider).syncAssign(id);
        await assignments().getSubmissionStatus(id, { userId: row.userid });

        setOnline(false);
        expect(await grade(15)).toBe(false);
        setOnline(true);
        expect((await sync()).updated).toBe(true);
        expect(await getGrade()).toBe(15);

        // Nobody has read it again since. Who corrects the comment begins with what was written.
        setOnline(false);
        const original = { userId: row.userid, readingStrategy: CoreSitesReadingStrategy.Original };
        expect(JSON.stringify((await assignments().getSubmissionStatus(id, original)).feedback)).toContain('<p>15</p>');
        await grade(14);
        setOnline(true);
        expect((await sync()).warnings).toEqual([]);
        expect(await getGrade()).toBe(14);

        setOnline(false);
        await grade(12);
        const form = JSON.stringify('grade=18&addattempt=0&workflowstate=&applytoall=0');
        await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', {
            assignmentid: id,
            userid: row.userid,
            jsonformdata: form,
        });
        setOnline(true);
        expect((await sync()).warnings[0]).toContain('changed on the site');
        expect(await getGrade()).toBe(18);
        const place = { activityId: id };
        const [refused] = await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModAssignProvider.COMPONENT, place);
        const { fullname } = await TestBed.inject(CoreUserProvider).getProfile(row.userid!, course);
        expect(refused.text).toBe(`<p>${fullname}: 12</p><p>12</p>`);
    });

    it('give no grade to work that the grader has not seen', async () => {
        const userid = TestBed.inject(CoreSitesProvider).getCurrentSiteUserId();
        const name = 'Sketches of a stone';
        const { id, course } = await findAssign(name);
        const handIn = (text: string) =>
            tests.site.control.act('student', 'mod_assign_save_submission', { assignmentid: id, plugindata: written(text) });
        await handIn('<p>A stone</p>');
        const jsonformdata = JSON.stringify('grade=9&addattempt=0&workflowstate=&applytoall=0');
        // On the site each change is a second later than the one before.
        for (let second = 0; second < 2; second++) {
            await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', { assignmentid: id, userid, jsonformdata });
        }
        const siteId = await logIn(tests.site.url, 'teacher');
        const getGrading = async () => {
            const assign = await findAssign(name);
            const { submissions } = await assignments().getSubmissions(id);
            const rows = await TestBed.inject(AddonModAssignSubmissionRows).getRows(assign, submissions!, 0, undefined, siteId);

            return rows.find((row) => row.userid === userid)?.gradingstatus;
        };
        expect(await getGrading()).toBe('graded');
        await assignments().getSubmissionStatus(id, { userId: userid });
        setOnline(false);
        expect(await assignments().submitGradingForm(toGrading(id, userid, course, 5, 0, false, '', false, {}, {}))).toBe(false);
        for (const kind of ['larger', 'smoother', 'better']) {
            await handIn(`<p>A ${kind} stone</p>`);
        }
        setOnline(true);
        await TestBed.inject(AddonModAssignSyncProvider).syncAssign(id);
        // The list is not asked for again.
        setOnline(false);
        expect(await getGrading()).toBe('gradedfollowupsubmit');
        setOnline(true);
        const [refused] = await getRefused(name);
        expect(refused.warning).toContain('The work was changed on the site meanwhile.');
        expect([refused.text, await getGivenGrade(id, userid)]).toEqual([expect.stringContaining(': 5'), 9]);
    });

    it.each([
        [undefined, 16],
        ['cut', 16],
        ['truncated', 16],
        [undefined, 17],
        ['truncated', 17],
    ] as const)(
        'give a group and its members their grades in the order in which they were given, whatever breaks: %s, %i',
        async (failure, corrected) => {
            await logIn(tests.site.url, 'teacher');
            const { id, course } = await findAssign('A bridge, built together');
            const sync = () => TestBed.inject(AddonModAssignSyncProvider).syncAssign(id);
            const participants = await assignments().listParticipants(id);
            const group = [...Map.groupBy(participants, ({ groupid }) => groupid)].find(([groupid]) => groupid)![1];
            const [first, second, third, ...others] = group.map((member) => member.id).sort((a, b) => a - b);
            const give = async (userId: number, points: number, toAll: boolean) => {
                // Sites and devices count in seconds.
                vi.setSystemTime(Date.now() + 2000);
                const comment = { text: `<p>${points}</p>`, format: 1, shown: '' };
                await assignments().submitGradingForm(
                    toGrading(
                        id,
                        userId,
                        course,
                        points,
                        0,
                        false,
                        '',
                        toAll,
                        {},
                        {
                            assignfeedbackcomments_editor: comment,
                        },
                    ),
                );
            };
            setOnline(false);
            await give(first, 5, false);
            await give(third, 16, true);
            await give(second, 14, false);
            if (corrected !== 16) {
                // It takes the place of what waits for all.
                await give(third, corrected, false);
            }
            setOnline(true);
            if (failure) {
                tests.site.control.fail(failure, 'mod_assign_submit_grading_form', 1);
                await sync().catch(() => undefined);
                // It fails with the first grade, while those after it are still under way.
                const grading = TestBed.inject(AddonModAssignSyncProvider);
                await Promise.all(group.map((member) => grading.waitForSync(grading.getGradeSyncId(id, member.id))));
                tests.site.control.behave();
            }
            await sync();

            const ofGroup = await Promise.all(group.map((member) => getGivenGrade(id, member.id)));
            expect(await getRefused('A bridge, built together')).toEqual([]);
            expect(new Map(group.map((member, index) => [member.id, ofGroup[index]]))).toEqual(
                new Map([[first, 16], [second, 14], [third, corrected], ...others.map((userId) => [userId, 16] as const)]),
            );
        },
    );

    it.each(['may see', 'has opened'])(
        'keep what a whole group was given offline, also where the grader %s only that group',
        async (what) => {
            const siteId = await logIn(tests.site.url, 'teacher');
            const name = 'A bridge, built together';
            const module = await tests.getModule(name);
            tests.site.control.changeModule(module.id, { groupmode: GroupMode.separate });
            if (what === 'may see') {
                tests.site.control.limitToGroups('teacher', [MORNING]);
                await TestBed.inject(AddonModAssignPrefetchHandler).prefetch(module, module.course);
            } else {
                await TestBed.inject(CoreGroupsProvider).getActivityGroupInfo(module.id);
                await assignments().listParticipants((await findAssign(name)).id, MORNING);
            }

            setOnline(false);
            const { id, course } = await findAssign(name);
            const [{ id: member }] = await assignments().listParticipants(id, MORNING);
            for (const [points, toAll] of [[16, true] as const, [14, false] as const]) {
                await assignments().submitGradingForm(toGrading(id, member, course, points, 0, false, '', toAll, {}, {}));
            }
            const waiting = await TestBed.inject(AddonModAssignOfflineProvider).getAssignSubmissionsGrade(id, siteId);
            expect(waiting.map(({ grade }) => grade).sort()).toEqual([14, 16]);
        },
    );

    it.each(['all goes well', 'an answer gets lost'])(
        'give a group and one of its members their grades also where these are not released yet, if %s',
        async (what) => {
            await logIn(tests.site.url, 'teacher');
            const name = 'A bridge, built together';
            tests.site.control.changeModule((await tests.getModule(name)).id, { settings: { workflow: true } });
            const { id, course } = await findAssign(name);
            const [first, second] = (await assignments().listParticipants(id)).filter(
                ({ groupid }, _, [{ groupid: own }]) => groupid === own,
            );
            const give = async (userId: number, points: number, toAll: boolean, data = {}) => {
                // Sites and devices count in seconds.
                vi.setSystemTime(Date.now() + 2000);
                await assignments().submitGradingForm(
                    toGrading(id, userId, course, points, 0, false, 'inreview', toAll, {}, data),
                );
            };
            setOnline(false);
            await give(first.id, 16, true, { assignfeedbackcomments_editor: { text: '<p>Firm.</p>', format: 1, shown: '' } });
            await give(second.id, 14, false);
            setOnline(true);
            const sync = () => TestBed.inject(AddonModAssignSyncProvider).syncAssign(id);
            if (what === 'an answer gets lost') {
                tests.site.control.fail('truncated', 'mod_assign_submit_grading_form', 1);
                await sync().catch(() => undefined);
                tests.site.control.behave();
            }
            await sync();

            expect(await getRefused(name)).toEqual([]);
            // Now they are open to everybody.
            tests.site.control.changeModule((await tests.getModule(name)).id, { settings: { workflow: false } });
            expect(await Promise.all([first, second].map((member) => getGivenGrade(id, member.id)))).toEqual([16, 14]);
        },
    );

    it('show without a connection what a whole group was given, so that one member can be given another grade', async () => {
        await logIn(tests.site.url, 'teacher');
        const { id, course } = await findAssign('A bridge, built together');
        const [first, second] = (await assignments().listParticipants(id)).filter(
            ({ groupid }, _, [{ groupid: own }]) => groupid === own,
        );
        const getStatus = () => assignments().getSubmissionStatus(id, { userId: second.id });
        const give = async (userId: number, points: number, toAll: boolean) => {
            const date = (await getStatus()).feedback?.gradeddate;
            await assignments().submitGradingForm(toGrading(id, userId, course, points, 0, false, '', toAll, {}, {}), {
                gradedDate: date,
            });
        };
        await getStatus();
        await give(first.id, 16, true);
        setOnline(false);
        expect(Number((await getStatus()).feedback?.grade?.grade)).toBe(16);
        await give(second.id, 14, false);
        setOnline(true);
        expect((await TestBed.inject(AddonModAssignSyncProvider).syncAssign(id)).warnings).toEqual([]);
    });

    it('show what a whole group was given offline with each member, and with nobody else', async () => {
        const siteId = await logIn(tests.site.url, 'teacher');
        const assign = await findAssign('A bridge, built together');
        const { submissions = [] } = await assignments().getSubmissions(assign.id);
        const participants = await assignments().listParticipants(assign.id);
        const teams = [...Map.groupBy(participants, ({ groupid }) => groupid)].filter(([groupid]) => groupid);
        const [[first, second], [stranger]] = teams.map(([, members]) => members.map(({ id }) => id));
        const give = (userId: number, points: number, toAll: boolean) =>
            assignments().submitGradingForm(
                toGrading(assign.id, userId, assign.course, points, 0, false, '', toAll, {}, comment),
            );
        const comment = { assignfeedbackcomments_editor: { text: '<p>Firm.</p>', format: 1, shown: '' } };
        const getForm = async (userId: number) => {
            const status = await assignments().getSubmissionStatus(assign.id, { userId });

            return TestBed.inject(AddonModAssignGradeForms).create(assign, userId, status, siteId);
        };
        const getRows = () => TestBed.inject(AddonModAssignSubmissionRows).getRows(assign, submissions, 0, undefined, siteId);
        await Promise.all([getRows(), getForm(second), getForm(stranger)]);
        setOnline(false);
        await give(first, 16, true);

        const rows = await getRows();
        const show = async (userId: number) => {
            const form = await getForm(userId);
            const draft = await TestBed.inject(AddonModAssignFeedbackCommentsHandler).getDraft(assign.id, userId);

            return [
                rows.find(({ submitid }) => submitid === userId)!.gradingStatusTranslationId,
                form?.isWaiting,
                form?.values.points,
                draft?.text,
            ];
        };
        expect(await show(second)).toEqual(['addon.mod_assign.gradenotsynced', true, '16', '<p>Firm.</p>']);
        expect((await show(stranger)).slice(1)).toEqual([false, '', undefined]);

        // What another group was given explains no grade that the grader has not seen.
        await give(second, 14, false);
        await give(stranger, 12, false);
        const waiting = await TestBed.inject(AddonModAssignOfflineProvider).getAssignSubmissionsGrade(assign.id, siteId);
        const getKnown = (userId: number) => waiting.find(({ userid }) => userid === userId)!.groupgrades;
        expect([getKnown(second)?.length, getKnown(stranger)]).toEqual([1, []]);
    });

    it('have their list read anew when somebody opens a submission that it knew nothing of', async () => {
        const siteId = await logIn(tests.site.url, 'teacher');
        const assign = await findAssign('Sketches of a stone');
        const [{ userid }] = (await assignments().getSubmissions(assign.id)).submissions!;
        const told: unknown[] = [];
        const { MANUAL_SYNCED } = AddonModAssignSyncProvider;
        TestBed.inject(CoreEventsProvider).on(MANUAL_SYNCED, ({ submitId }) => told.push(submitId));
        const open = async () => {
            const status = await assignments().getSubmissionStatus(assign.id, {
                userId: userid,
                readingStrategy: CoreSitesReadingStrategy.OnlyNetwork,
            });
            await TestBed.inject(AddonModAssignSyncProvider).correctList(assign, status, userid!, siteId);
        };
        await open();
        expect(told).toEqual([]);
        await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', {
            assignmentid: assign.id,
            userid,
            jsonformdata: JSON.stringify('grade=18&addattempt=1&workflowstate=&applytoall=0'),
        });
        await open();
        expect(told).toEqual([userid]);
    });

    it('begin one new attempt for a grade whose answer got lost', async () => {
        await logIn(tests.site.url, 'teacher');
        const { id, course } = await findAssign('Sketches of a stone');
        const [{ userid }] = (await assignments().getSubmissions(id)).submissions!;
        const { lastattempt } = await assignments().getSubmissionStatus(id, { userId: userid });
        const number = lastattempt!.submission!.attemptnumber;
        tests.site.control.fail('truncated', 'mod_assign_submit_grading_form');
        expect(await assignments().submitGradingForm(toGrading(id, userid!, course, 11, number, true, '', false, {}, {}))).toBe(
            false,
        );
        tests.site.control.behave();

        expect((await TestBed.inject(AddonModAssignSyncProvider).syncAssign(id)).updated).toBe(true);
        await expect(TestBed.inject(AddonModAssignOfflineProvider).getSubmissionGrade(id, userid!)).rejects.toBeDefined();
        const status = await assignments().getSubmissionStatus(id, { userId: userid });
        expect(status.lastattempt!.submission!.attemptnumber).toBe(number + 1);
        expect(Number(status.previousattempts!.at(-1)!.grade!.grade)).toBe(11);
    });

    it.each([
        ['only let the student try again', '', 12],
        ['has graded it, too', '18', 18],
    ])('give a grade to the attempt that was graded, or back, when a colleague %s meanwhile', async (_, theirs, kept) => {
        await logIn(tests.site.url, 'teacher');
        const name = 'Sketches of a stone';
        const { id, course } = await findAssign(name);
        const [{ userid }] = (await assignments().getSubmissions(id)).submissions!;
        await assignments().getSubmissionStatus(id, { userId: userid });
        setOnline(false);
        await assignments().submitGradingForm(toGrading(id, userid!, course, 12, 0, true, '', false, {}, {}));
        await tests.site.control.act('teacher', 'mod_assign_submit_grading_form', {
            assignmentid: id,
            userid,
            jsonformdata: JSON.stringify(`grade=${theirs}&attemptnumber=0&addattempt=1&workflowstate=&applytoall=0`),
        });
        setOnline(true);
        await TestBed.inject(AddonModAssignSyncProvider).syncAssign(id);

        expect(await getAttempts(id, userid!)).toEqual([kept, undefined]);
        expect(await getRefused(name)).toHaveLength(kept === 12 ? 0 : 1);
    });

    it('are graded once until students pass, also when the answer gets lost', async () => {
        await logIn(tests.site.url, 'teacher');
        const name = 'Sketches of a stone';
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { reopen: 'untilpass', pass: 10 } });
        const { id, course } = await findAssign(name);
        const [{ userid }] = (await assignments().getSubmissions(id)).submissions!;
        await assignments().getSubmissionStatus(id, { userId: userid });
        tests.site.control.fail('truncated', 'mod_assign_submit_grading_form');
        const comment = { assignfeedbackcomments_editor: { text: '<p>Look closer.</p>', format: 1, shown: '' } };
        expect(await assignments().submitGradingForm(toGrading(id, userid!, course, 7, 0, false, '', false, {}, comment))).toBe(
            false,
        );
        tests.site.control.behave();
        tests.site.control.forgetRequests();
        await TestBed.inject(AddonModAssignSyncProvider).syncAssign(id);

        expect(await getAttempts(id, userid!)).toEqual([7, undefined]);
        expect(getWrites()).toEqual([]);
        expect(await getRefused(name)).toEqual([]);
    });

    describe('in the form of a grader', () => {
        const act = (id: number, userid: number, values: string) =>
            tests.site.control.act('teacher', 'mod_assign_submit_grading_form', {
                assignmentid: id,
                userid,
                jsonformdata: JSON.stringify(`addattempt=0&applytoall=0&${values}`),
            });
        /** The site's own record of the grade, whoever may see it. */
        const getGrade = async (id: number, userid: number) => {
            const answer = await tests.site.control.act('teacher', 'mod_assign_get_grades', { assignmentids: [id] });
            const { assignments: found } = answer as { assignments: { grades: AddonModAssignGrade[] }[] };

            return Number(found[0]?.grades.find((grade) => grade.userid === userid)?.grade ?? -1);
        };
        const open = async (name: string) => {
            const assign = await findAssign(name);
            const [{ submitid }] = await TestBed.inject(AddonModAssignSubmissionRows).getRows(
                assign,
                (await assignments().getSubmissions(assign.id)).submissions!,
                0,
                undefined,
                TestBed.inject(CoreSitesProvider).getCurrentSiteId(),
            );
            const options = { userId: submitid, isBlind: !!assign.blindmarking };
            const show = async (readingStrategy?: CoreSitesReadingStrategy) => {
                const status = await assignments().getSubmissionStatus(assign.id, { ...options, readingStrategy });
                const fixture = TestBed.createComponent(AddonModAssignGradingComponent);
                fixture.componentRef.setInput('assign', assign);
                fixture.componentRef.setInput('submitId', submitid);
                fixture.componentRef.setInput('status', status);
                fixture.autoDetectChanges();
                await vi.waitUntil(() => fixture.componentInstance['loaded']());

                return fixture;
            };
            const reopen = async (readingStrategy?: CoreSitesReadingStrategy) => (await show(readingStrategy)).componentInstance;

            return { assign, userId: submitid!, form: await reopen(), reopen, show };
        };

        beforeEach(() => logIn(tests.site.url, 'teacher'));

        it.each([
            ['Sketches of a stone', 'released'],
            ['Marked in steps', 'not released'],
        ])('do not take the place of a newer one unseen, nor bring back what the grader did not touch: %s, %s', async (name) => {
            const { assign, userId, form, reopen } = await open(name);
            form['change']({ points: '11' });
            await act(assign.id, userId, 'grade=18');
            // What the app reads meanwhile nobody has seen.
            const again = await reopen(CoreSitesReadingStrategy.OnlyNetwork);
            expect(again['values']()!.points).toBe('11');
            form['endEditing']();

            expect(await again.submitGrade()).toBe(false);
            expect(await getGrade(assign.id, userId)).toBe(18);
            expect([again['values']()!.points, again['form']()!.values.points]).toEqual(['11', '18']);
            expect(await again.submitGrade()).toBe(true);
            expect(await getGrade(assign.id, userId)).toBe(11);
        });

        it('can be corrected in the same form while they are on a slow way', async () => {
            const { assign, userId, show } = await open('Sketches of a stone');
            const fixture = await show();
            const form = fixture.componentInstance;
            const { grades } = TestBed.inject(AddonModAssignSyncProvider);
            const siteId = TestBed.inject(CoreSitesProvider).getCurrentSiteId();
            const isSlow = vi.spyOn(CoreSite.prototype, 'outlasts').mockResolvedValue(true);
            form['change']({ points: '15' });
            expect(await form.submitGrade()).toBe(true);
            isSlow.mockRestore();
            // The page reads it again, and the site tells what was there before.
            fixture.componentRef.setInput('status', structuredClone(form.status()));
            await vi.waitUntil(() => form['gradedDate'] !== undefined);
            form['change']({ points: '14' });
            await vi.waitUntil(async () => !(await grades.getItemRows(`grade#${assign.id}#${userId}`, siteId)).length);
            expect(await getGrade(assign.id, userId)).toBe(15);
            expect([await form.submitGrade(), await getGrade(assign.id, userId)]).toEqual([true, 14]);
        });

        it('are no draft any more while they are on their way, and one again when they are refused', async () => {
            const { form } = await open('Sketches of a stone');
            const drafts = TestBed.inject(AddonModAssignGradeDrafts);
            const isBegun = () => drafts.hasAny(TestBed.inject(CoreSitesProvider).getCurrentSiteId());
            form['change']({ points: '11', addAttempt: true });
            await vi.waitUntil(isBegun);
            const found: boolean[] = [];
            const sending = vi.spyOn(assignments(), 'submitGradingFormOnline');
            sending.mockImplementation(async () => {
                found.push(await isBegun());
                throw CoreWSError.refused('Not now');
            });
            expect(await form.submitGrade()).toBe(false);
            expect([...found, await isBegun()]).toEqual([false, true]);
        });

        it('keep the form of an attempt closed once the student may try again, until that of the new one is there', async () => {
            const name = 'Sketches of a stone';
            tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { reopen: 'manual' } });
            const { assign, userId, form } = await open(name);
            form['endEditing']();
            const fixture = TestBed.createComponent(AddonModAssignSubmissionComponent);
            const inputs = { courseId: assign.course, moduleId: assign.cmid, submitId: userId };
            Object.entries(inputs).forEach(([input, value]) => fixture.componentRef.setInput(input, value));
            fixture.autoDetectChanges();
            const screen = fixture.componentInstance;
            screen['isRoomy'].set(true);
            const getForm = () => screen['grading']();
            await vi.waitUntil(() => getForm()?.['loaded']());

            getForm()!['change']({ points: '11', addAttempt: true });
            expect(await getForm()!.submitGrade()).toBe(true);
            expect(screen.loaded()).toBe(false);
            await vi.waitUntil(() => screen.loaded());
            await vi.waitUntil(() => getForm()!['submission']()?.attemptnumber === 1);
            await vi.waitUntil(() => getForm()!['values']()?.addAttempt === false);
            expect(getForm()!['feedback']().gradeddate).toBeUndefined();
        });

        it('show work that has changed since it was opened before they are given for it', async () => {
            const assign = await findAssign('Sketches of a stone');
            const { userid } = (await tests.site.control.act('student', 'core_webservice_get_site_info')) as { userid: number };
            const handIn = (text: string) =>
                tests.site.control.act('student', 'mod_assign_save_submission', {
                    assignmentid: assign.id,
                    plugindata: written(text),
                });
            await handIn('<p>A stone</p>');
            const fixture = TestBed.createComponent(AddonModAssignSubmissionComponent);
            const inputs = { courseId: assign.course, moduleId: assign.cmid, submitId: userid };
            Object.entries(inputs).forEach(([input, value]) => fixture.componentRef.setInput(input, value));
            fixture.autoDetectChanges();
            const screen = fixture.componentInstance;
            screen['isRoomy'].set(true);
            await vi.waitUntil(() => screen['grading']()?.['loaded']());
            const form = screen['grading']()!;
            form['change']({ points: '11' });
            await handIn('<p>A better stone</p>');

            expect(await form.submitGrade()).toBe(false);
            await vi.waitUntil(() => (fixture.nativeElement as HTMLElement).textContent.includes('A better stone'));
            expect(form['values']()!.points).toBe('11');
            expect([await form.submitGrade(), await getGrade(assign.id, userid)]).toEqual([true, 11]);
        });

        it('are not given to a newer version of the work before a grader who began them earlier agrees', async () => {
            const assign = await findAssign('Sketches of a stone');
            const { userid } = (await tests.site.control.act('student', 'core_webservice_get_site_info')) as { userid: number };
            const handIn = (text: string) =>
                tests.site.control.act('student', 'mod_assign_save_submission', {
                    assignmentid: assign.id,
                    plugindata: written(text),
                });
            const show = async () => {
                const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;
                const status = await assignments().getSubmissionStatus(assign.id, { userId: userid, readingStrategy });
                const fixture = TestBed.createComponent(AddonModAssignGradingComponent);
                const inputs = { assign, submitId: userid, status };
                Object.entries(inputs).forEach(([input, value]) => fixture.componentRef.setInput(input, value));
                fixture.autoDetectChanges();
                await vi.waitUntil(() => fixture.componentInstance['loaded']());

                return fixture;
            };
            const news = 'The work was changed on the site meanwhile.';
            await handIn('<p>A stone</p>');
            const begun = await show();
            begun.componentInstance['change']({ points: '111' });
            begun.destroy();
            const workDate = begun.componentInstance['submission']()!.timemodified;
            await TestBed.inject(AddonModAssignGradeDrafts).put(
                { assignid: assign.id, userid, part: 'comments' },
                { text: '<p>Good.</p>', format: 1, workDate },
                TestBed.inject(CoreSitesProvider).getCurrentSiteId(),
            );
            await handIn('<p>A better stone</p>');

            const { componentInstance: form, nativeElement } = await show();
            await vi.waitUntil(() => (nativeElement as HTMLElement).textContent.includes(news));
            for (const answer of ['Cancel', 'OK']) {
                const giving = form.submitGrade();
                const question = await TestBed.inject(TestOverlays).nextAlert();
                expect(question.textContent).toContain(news);
                await question.press(answer);
                expect([await giving, await getGrade(assign.id, userid)]).toEqual([false, -1]);
            }

            // Whoever has agreed, and only mistyped the grade, is not asked again.
            form['change']({ points: '11' });
            expect([await form.submitGrade(), await getGrade(assign.id, userid)]).toEqual([true, 11]);
        });

        it.each([
            ['manual', true],
            ['untilpass', false],
        ])('let a student try again only where that is for graders to say: %s', async (reopen, canAddAttempt) => {
            const name = 'Sketches of a stone';
            tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { reopen } });
            const { form } = await open(name);
            expect(form['canAddAttempt']()).toBe(canAddAttempt);
        });

        it.each(['a member', 'the one whose grade went to all'])(
            'leave alone what others of the group were given since, when %s is looked at without a change',
            async (who) => {
                const { assign, userId, reopen } = await open('A bridge, built together');
                const siteId = TestBed.inject(CoreSitesProvider).getCurrentSiteId();
                const student = { assignid: assign.id, courseid: assign.course, userid: userId };
                const [first, second] = await TestBed.inject(AddonModAssignHelperProvider).findTeamMates(student, siteId);
                const comment = { assignfeedbackcomments_editor: { text: '<p>Firm.</p>', format: 1, shown: '' } };
                const give = (id: number, points: number, toAll: boolean) =>
                    assignments().submitGradingForm(
                        toGrading(assign.id, id, assign.course, points, 0, false, '', toAll, {}, comment),
                    );
                const getRows = () => TestBed.inject(AddonModAssignOfflineProvider).getAssignSubmissionsGrade(assign.id, siteId);
                setOnline(false);
                await give(who === 'a member' ? first : userId, 16, true);
                await give(second, 14, false);
                const before = await getRows();
                vi.setSystemTime(Date.now() + 2000);

                const form = await reopen();
                expect(form['values']()!.points).toBe('16');
                expect(await form.submitGrade()).toBe(true);
                expect(await getRows()).toEqual(before);

                if (who === 'a member') {
                    form['change']({ points: '12' });
                    expect(await form.submitGrade()).toBe(true);
                    expect((await getRows()).find(({ userid }) => userid === userId)).toMatchObject({ grade: 12, applytoall: 0 });
                }
            },
        );

        it.each([
            ['has handed in nothing', { workflow: true }, 1],
            ['has no grade yet', { workflow: false }, 0],
        ])('stay with the others of a group when a member who %s gets a new state', async (_, settings, toAll) => {
            const name = 'A bridge, built together';
            tests.site.control.changeModule(tests.site.control.findModule(name), { settings });
            const { assign, userId, reopen } = await open(name);
            const student = { assignid: assign.id, courseid: assign.course, userid: userId };
            const siteId = TestBed.inject(CoreSitesProvider).getCurrentSiteId();
            const [mate] = await TestBed.inject(AddonModAssignHelperProvider).findTeamMates(student, siteId);
            await act(assign.id, mate, `grade=16&applytoall=${toAll}&workflowstate=inreview`);

            const form = await reopen(CoreSitesReadingStrategy.OnlyNetwork);
            form['change']({ workflowState: 'released' });
            expect(await form.submitGrade()).toBe(true);
            expect(await getGivenGrade(assign.id, mate)).toBe(16);
        });

        it('can be commented once the form has come after all', async () => {
            const { show } = await open('Sketches of a stone');
            vi.spyOn(TestBed.inject(AddonModAssignGradeForms), 'create').mockRejectedValueOnce(new Error('No connection'));
            const { componentInstance: form, componentRef, nativeElement } = await show();
            expect(form['form']()).toBeUndefined();

            componentRef.setInput('status', structuredClone(form.status()));
            const getButton = () => (nativeElement as HTMLElement).querySelector('addon-mod-assign-feedback-comments ion-button');
            await vi.waitUntil(getButton);
        });

        it('can be commented at once where there is no comment yet, also if the site is silent', async () => {
            const { assign, userId, show } = await open('Sketches of a stone');
            const element = (await show()).nativeElement as HTMLElement;
            const findButton = () => element.querySelector<HTMLElement>('addon-mod-assign-feedback-comments ion-button');
            await vi.waitUntil(findButton);
            tests.site.control.forgetRequests();
            tests.site.control.fail('silence');
            const write = async (_page: string, { read, save }: Record<string, (data?: object) => unknown>) => {
                await read();
                await save({ assignfeedbackcomments_editor: '<p>Firm.</p>' });
            };
            vi.spyOn(TestBed.inject(CoreModals), 'open').mockImplementation(write as unknown as CoreModals['open']);
            findButton()!.click();
            const drafts = TestBed.inject(AddonModAssignFeedbackCommentsHandler);
            await vi.waitUntil(() => drafts.getUngiven(assign.id, userId));
            // Should the site have one after all, that is not lost.
            expect(await drafts.getUngiven(assign.id, userId)).toMatchObject({ text: '<p>Firm.</p>', shown: '' });
            expect(tests.site.control.calls()).toEqual([]);
            tests.site.control.behave();
        });

        it.each([
            [100, 'You can grade this work in your browser.'],
            [0, 'This work gets no grade.'],
        ])('are given in the browser where the site does not tell how: of %i points', async (grade, text) => {
            const { assign, show } = await open('Sketches of a stone');
            vi.spyOn(TestBed.inject(CoreCourseProvider), 'getModuleBasicGradeInfo').mockResolvedValue(false);
            assign.grade = grade;
            const element = (await show()).nativeElement as HTMLElement;
            await vi.waitFor(() => expect(element.textContent).toContain(text));
            expect(element.textContent).toContain('Open in a browser');
        });

        it('stay as they are where the site does not show them yet, as do outcomes that it words otherwise', async () => {
            const { assign, userId, reopen } = await open('Marked in steps');
            await act(assign.id, userId, `grade=64&workflowstate=inreview&outcome_1000[${userId}]=3`);
            tests.site.control.changeModule(assign.cmid, { settings: { numbersForWords: true } });
            await TestBed.inject(AddonModAssignGradeForms).invalidate(
                assign,
                userId,
                TestBed.inject(CoreSitesProvider).getCurrentSiteId(),
            );
            await assignments().invalidateAssignmentGradesData(assign.id);
            const form = await reopen(CoreSitesReadingStrategy.OnlyNetwork);
            expect(form['values']()).toMatchObject({ points: '64', workflowState: 'inreview' });
            expect(form['values']()!.outcomes).toEqual({});
            form['change']({ workflowState: 'released' });
            expect(await form.submitGrade()).toBe(true);
            expect(await getGrade(assign.id, userId)).toBe(64);
            const items = { courseid: assign.course, userid: userId };
            const report = await tests.site.control.act('teacher', 'gradereport_user_get_grade_items', items);
            expect(JSON.stringify(report)).toContain('"gradeformatted":"3.00"');
            const settings = { userId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
            expect((await assignments().getSubmissionStatus(assign.id, settings)).feedback?.grade?.grade).toBe('64.00000');

            const blind = await open('A poem nobody signs');
            await act(blind.assign.id, blind.userId, 'grade=2');
            const hidden = await blind.reopen(CoreSitesReadingStrategy.OnlyNetwork);
            expect(hidden['form']()).toMatchObject({ isGradeKnown: false, values: { scaleId: 0 } });
            hidden['change']({ addAttempt: true });
            expect(await hidden.submitGrade()).toBe(true);
            const answer = await tests.site.control.act('teacher', 'mod_assign_get_grades', { assignmentids: [blind.assign.id] });
            expect(JSON.stringify(answer)).toContain('"grade":"2.00000"');
        });
    });
});
