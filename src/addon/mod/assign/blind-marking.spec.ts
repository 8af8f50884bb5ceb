import { TestBed } from '@angular/core/testing';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { useActivities } from '@testing/activities';
import { logIn } from '@testing/demo-site';
import { setOnline } from '@testing/network';

import { AddonModAssignModule } from './assign.module';
import { AddonModAssignSubmissionComponent } from './components/submission/submission';
import { AddonModAssignFeedbackCommentsComponent } from './feedback/comments/components/comments';
import { AddonModAssignFeedbackCommentsHandler } from './feedback/comments/providers/handler';
import { AddonModAssignFeedbackModule } from './feedback/feedback.module';
import { AddonModAssignProvider } from './providers/assign';
import { AddonModAssignSyncProvider } from './providers/assign-sync';
import { AddonModAssignGradeDrafts } from './providers/grade-drafts';
import type { AddonModAssignAssign, AddonModAssignGrade } from './providers/records';
import { AddonModAssignSubmissionModule } from './submission/submission.module';

const NAME = 'A poem nobody signs';

describe('What a grader gave, or began, while names were hidden', () => {
    const tests = useActivities(AddonModAssignModule, AddonModAssignSubmissionModule, AddonModAssignFeedbackModule);
    const assignments = () => TestBed.inject(AddonModAssignProvider);

    let assign: AddonModAssignAssign;
    /** Somebody, who is also known by the blind id of the student. */
    let namesake: number;
    let student: number;

    const open = async (submitId: number, blindId?: number) => {
        const fixture = TestBed.createComponent(AddonModAssignSubmissionComponent);
        const inputs = { courseId: assign.course, moduleId: assign.cmid, submitId, blindId };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.componentRef.setInput('showGrade', true);
        fixture.autoDetectChanges();
        await vi.waitUntil(() => fixture.componentInstance['grading']()?.['form']());

        const element = fixture.nativeElement as HTMLElement;

        return { element, screen: fixture.componentInstance, form: fixture.componentInstance['grading']()! };
    };
    const write = async (text: string, studentKey = -namesake) => {
        const comments = TestBed.inject(AddonModAssignFeedbackCommentsHandler);
        await comments.saveDraft(assign.id, studentKey, { type: 'comments', name: '' }, { text, format: 1 });
    };
    const reveal = () => tests.site.control.changeModule(assign.cmid, { settings: { revealed: true } });
    const ask = async <T>(username: string, name: string) => {
        const answer = await tests.site.control.act(username, name, { assignmentids: [assign.id] });

        return (answer as { assignments: T[] }).assignments[0];
    };
    const getGrades = async () => {
        const found = await ask<{ grades: AddonModAssignGrade[] } | undefined>('teacher', 'mod_assign_get_grades');

        return Object.fromEntries(found?.grades.map(({ userid, grade }) => [userid, Number(grade)]) ?? []);
    };

    beforeEach(async () => {
        await logIn(tests.site.url, 'teacher');
        const { id, course } = await tests.getModule(NAME);
        assign = await assignments().getAssignment(course!, id);
        const own = await ask<{ mappings: { id: number; userid: number }[] }>('student', 'mod_assign_get_user_mappings');
        [{ id: namesake, userid: student }] = own.mappings;
    });

    it.each(['goes to that student', 'stays readable where the site does not say who it was'])(
        'and waits when they are revealed, %s',
        async (what) => {
            const { form } = await open(namesake, namesake);
            const before = await getGrades();
            setOnline(false);
            form['change']({ scaleId: 3 });
            await write('<p>Moving.</p>');
            expect(await form.submitGrade()).toBe(true);
            reveal();
            if (what !== 'goes to that student') {
                tests.site.control.setMember('student', assign.course);
            }
            setOnline(true);
            await TestBed.inject(AddonModAssignSyncProvider).syncAssign(assign.id);

            const place = { activityId: assign.id };
            const refused = await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModAssignProvider.COMPONENT, place);
            if (what === 'goes to that student') {
                expect(refused).toEqual([]);
                expect(await getGrades()).toEqual({ ...before, [student]: 3 });
            } else {
                expect(refused.map(({ text }) => text)).toEqual([expect.stringMatching(/Participant \d+.*Very good.*Moving\./)]);
                expect(await getGrades()).toEqual(before);
            }
        },
    );

    it.each([
        ['names are hidden', { blind: true, workflow: false }],
        ['it is in review', { blind: false, workflow: true }],
    ])('stays a comment that can be read and changed while the site shows graders none: %s', async (_, settings) => {
        tests.site.control.changeModule(assign.cmid, { settings });
        const fresh = { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        assign = await assignments().getAssignment(assign.course, assign.cmid, fresh);
        const [who, blindId] = settings.blind ? [namesake, namesake] : [student];
        const { form } = await open(who, blindId);
        form['change']({ scaleId: 3, ...(settings.workflow ? { workflowState: 'inreview' } : {}) });
        await write('<p>Moving.</p>', blindId ? -who : who);
        expect(await form.submitGrade()).toBe(true);

        const { element, form: next } = await open(who, blindId);
        await vi.waitFor(() => expect(element.textContent).toContain('Moving.'));
        expect(await next.hasDataToSave()).toBe(false);
        const editor = TestBed.createComponent(AddonModAssignFeedbackCommentsComponent);
        const inputs = { assign: next.assign(), plugin: { type: 'comments', name: '' }, userId: who, edit: true };
        Object.entries(inputs).forEach(([name, value]) => editor.componentRef.setInput(name, value));
        editor.autoDetectChanges();
        await vi.waitUntil(() => editor.componentInstance['control']());
        expect(editor.componentInstance['control']()!.value).toBe('<p>Moving.</p>');

        // Who takes it back has changed something.
        await write('', blindId ? -who : who);
        expect(await next.hasDataToSave()).toBe(true);
        expect(await next.submitGrade()).toBe(true);
        const last = await open(who, blindId);
        await vi.waitUntil(() => last.element.querySelector('addon-mod-assign-feedback-comments ion-button'));
        expect(last.element.textContent).not.toContain('Moving.');
    });

    it.each([
        { of: 'a scale', settings: {}, given: { scaleId: 3 }, none: { scaleId: 0 } },
        { of: 'points', settings: { scale: undefined, grade: 100 }, given: { points: '64.5' }, none: { points: '' } },
    ])('stays a grade that can be read and taken back, and replaces none that somebody gave since: $of', async (what) => {
        const { control } = tests.site;
        control.changeModule(assign.cmid, { settings: what.settings });
        await TestBed.inject(CoreCourseProvider).invalidateModule(assign.cmid);
        const give = async (values: typeof what.given) => {
            const { form } = await open(namesake, namesake);
            form['change'](values);
            expect(await form.submitGrade()).toBe(true);
        };
        const read = async (blindId: number) => (await open(blindId, blindId)).form['values']();
        await give(what.given);
        expect(await read(namesake)).toMatchObject(what.given);
        const who = { assignid: assign.id, groupid: 0, filter: '' };
        const all = (await control.act('teacher', 'mod_assign_list_participants', who)) as { id: number }[];
        expect(await read(all.find(({ id }) => id !== namesake)!.id)).toMatchObject(what.none);

        const jsonformdata = JSON.stringify('grade=1');
        const since = { assignmentid: assign.id, userid: namesake, jsonformdata };
        await control.act('teacher', 'mod_assign_submit_grading_form', since);
        const { form } = await open(namesake, namesake);
        await write('<p>Moving.</p>');
        expect(await form.submitGrade()).toBe(true);
        expect(await getGrades()).toMatchObject({ [student]: 1 });
        expect(await read(namesake)).toMatchObject(what.given);

        await give(what.none);
        expect(await getGrades()).toMatchObject({ [student]: -1 });
        expect(await read(namesake)).toMatchObject(what.none);
    });

    it('shows with that student from then on, also on a screen that was opened before', async () => {
        const { form, screen } = await open(namesake, namesake);
        form['change']({ scaleId: 3 });
        await write('<p>Moving.</p>');
        form['endEditing']();
        reveal();
        await assignments().getAssignment(assign.course, assign.cmid, { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork });

        const show = async (userId: number) => {
            const opened = await open(userId);
            const comment = await TestBed.inject(AddonModAssignFeedbackCommentsHandler).getDraft(assign.id, userId);

            return [opened.form['values']()!.scaleId, comment?.text];
        };
        expect(await show(namesake)).toEqual([0, undefined]);
        expect(await show(student)).toEqual([3, '<p>Moving.</p>']);
        await screen.invalidateAndRefresh(true);
        expect(screen['user']()?.id).toBe(student);
        expect(await screen.submitGrade()).toBe(true);
        expect(await getGrades()).toMatchObject({ [student]: 3 });
    });

    it('finds its student after somebody whom the site does not name any more, and makes way for what was begun since', async () => {
        const drafts = TestBed.inject(AddonModAssignGradeDrafts);
        const siteId = TestBed.inject(CoreSitesProvider).getCurrentSiteId();
        const put = (userid: number, part: string, data: string) =>
            drafts.put({ assignid: assign.id, userid, part }, data, siteId);
        const get = (userid: number, part: string) => drafts.get({ assignid: assign.id, userid, part }, siteId);
        await put(-99999, 'grade', 'Of nobody');
        await put(-namesake, 'comments', 'Hidden');
        await put(-namesake, 'grade', 'Hidden');
        await put(student, 'grade', 'Since');
        reveal();
        const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;
        await drafts.follow(await assignments().getAssignment(assign.course, assign.cmid, { readingStrategy }), siteId);

        expect([await get(student, 'comments'), await get(student, 'grade')]).toEqual(['Hidden', 'Since']);
        expect(await drafts.has(assign.id, -namesake, siteId)).toBe(false);
        expect(await get(-99999, 'grade')).toBe('Of nobody');
    });
});
