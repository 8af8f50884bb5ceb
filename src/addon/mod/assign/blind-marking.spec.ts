import { TestBed } from '@angular/core/testing';

import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { useActivities } from '@testing/activities';
import { logIn } from '@testing/demo-site';
import { setOnline } from '@testing/network';

import { AddonModAssignModule } from './assign.module';
import { AddonModAssignSubmissionComponent } from './components/submission/submission';
import { AddonModAssignFeedbackCommentsHandler } from './feedback/comments/providers/handler';
import { AddonModAssignFeedbackModule } from './feedback/feedback.module';
import { AddonModAssignProvider } from './providers/assign';
import { AddonModAssignSyncProvider } from './providers/assign-sync';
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

        return { screen: fixture.componentInstance, form: fixture.componentInstance['grading']()! };
    };
    const write = async (text: string) => {
        const comments = TestBed.inject(AddonModAssignFeedbackCommentsHandler);
        await comments.saveDraft(assign.id, -namesake, { type: 'comments', name: '' }, { text, format: 1 });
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
});
