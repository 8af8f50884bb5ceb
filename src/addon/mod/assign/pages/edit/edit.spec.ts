import { TestBed } from '@angular/core/testing';

import { CoreSitesProvider } from '@providers/sites';
import { useActivities } from '@testing/activities';
import { killInEachStep, writeInEditor } from '@testing/killed';
import { TestOverlays } from '@testing/overlays';
import { TestStackModule } from '@testing/stack';

import { AddonModAssignModule } from '../../assign.module';
import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignSyncProvider } from '../../providers/assign-sync';
import type { AddonModAssignSubmissionStatus } from '../../providers/records';
import { AddonModAssignSubmissionDelegate } from '../../providers/submission-delegate';
import { AddonModAssignSubmissionModule } from '../../submission/submission.module';
import { AddonModAssignEditPage } from './edit';

describe('The text of a submission', () => {
    const tests = useActivities(AddonModAssignModule, AddonModAssignSubmissionModule, TestStackModule);

    // The emulated browser lacks it.
    beforeEach(() => void (document.execCommand = () => true));

    const findAssignment = async () => {
        const { id: moduleId, course: courseId } = await tests.getModule('A letter to the harbour master');
        const { id } = await TestBed.inject(AddonModAssignProvider).getAssignment(courseId!, moduleId);

        return { id, moduleId, courseId };
    };
    const openForm = ({ moduleId, courseId }: { moduleId: number; courseId?: number }) => {
        const fixture = TestBed.createComponent(AddonModAssignEditPage);
        fixture.componentRef.setInput('moduleId', moduleId);
        fixture.componentRef.setInput('courseId', courseId);
        fixture.autoDetectChanges();

        return fixture;
    };
    const readSite = async (id: number) => {
        const answer = await tests.site.control.act('student', 'mod_assign_get_submission_status', { assignid: id });
        const { plugins = [] } = (answer as AddonModAssignSubmissionStatus).lastattempt!.submission!;

        return plugins.flatMap(({ editorfields = [] }) => editorfields.map(({ text }) => text));
    };

    it('stays on the site when the form is saved before the editor has come', async () => {
        const assignment = await findAssignment();
        const plugindata = { onlinetext_editor: { text: '<p>Dear Sir</p>', format: 1, itemid: 0 } };
        await tests.site.control.act('student', 'mod_assign_save_submission', { assignmentid: assignment.id, plugindata });
        const plugins = TestBed.inject(AddonModAssignSubmissionDelegate);
        const getComponent = plugins.getComponentForPlugin.bind(plugins);
        const code = Promise.withResolvers<void>();
        vi.spyOn(plugins, 'getComponentForPlugin').mockImplementation((...plugin) =>
            code.promise.then(() => getComponent(...plugin)),
        );
        const { componentInstance, nativeElement } = openForm(assignment);
        await vi.waitUntil(() => (nativeElement as HTMLElement).querySelector('form core-loading'));

        const saving = componentInstance['save']();
        setTimeout(() => code.resolve(), 50);
        await saving;

        expect(await readSite(assignment.id)).toEqual(['<p>Dear Sir</p>']);
    });

    it('takes the place of what others have written since only if the student wants that, also after a stop of the app', async () => {
        const assignment = await findAssignment();
        const saveElsewhere = (text: string) =>
            tests.site.control.act('student', 'mod_assign_save_submission', {
                assignmentid: assignment.id,
                plugindata: { onlinetext_editor: { text, format: 1, itemid: 0 } },
            });
        const open = async () => {
            const { componentInstance, nativeElement } = openForm(assignment);
            const element = nativeElement as HTMLElement;
            await vi.waitUntil(() => element.querySelector('core-editor-aside'));

            return { element, save: () => componentInstance['save']() };
        };
        const press = async (button: string) => {
            const question = await TestBed.inject(TestOverlays).nextAlert();
            expect(question.textContent).toContain('changed on the site');
            await question.press(button);
        };
        await saveElsewhere('<p>One</p>');
        await writeInEditor(openForm(assignment).nativeElement, 'One, and mine');
        await tests.restart();
        await saveElsewhere('<p>One</p><p>Two</p>');

        const { element, save } = await open();
        element.querySelector<HTMLElement>('core-editor-aside ion-button')!.click();
        await vi.waitUntil(() => element.textContent.includes('changed on the site'));
        const saving = save();
        await press('Cancel');
        await saving;
        expect(await readSite(assignment.id)).toEqual(['<p>One</p><p>Two</p>']);
        await tests.restart();

        const again = await open();
        expect(again.element.querySelector('[role=textbox]')?.textContent).toBe('One, and mine');
        const savingAgain = again.save();
        await press('OK');
        await savingAgain;
        expect(await readSite(assignment.id)).toEqual(['<p>One, and mine</p>']);
    });

    it('is not lost unasked beside a part of the form that does not come', async () => {
        const plugins = TestBed.inject(AddonModAssignSubmissionDelegate);
        const getComponent = plugins.getComponentForPlugin.bind(plugins);
        vi.spyOn(plugins, 'getComponentForPlugin').mockImplementation((injector, plugin, edit) =>
            plugin.type === 'file' ? Promise.reject(new Error()) : getComponent(injector, plugin, edit),
        );
        const { componentInstance, nativeElement } = openForm(await findAssignment());
        await vi.waitUntil(() => (nativeElement as HTMLElement).querySelector('form core-load-error'));
        expect(await componentInstance['unsaved'].canLeave()).toBe(true);

        await writeInEditor(nativeElement, 'Dear Sir');
        const leaving = componentInstance['unsaved'].canLeave();
        await (await TestBed.inject(TestOverlays).nextAlert()).dismiss();
        expect(await leaving).toBe(false);
    });

    it('is either a draft or sent, in whatever step the app is killed', async () => {
        const assignment = await findAssignment();
        const { id, moduleId } = assignment;
        const userid = TestBed.inject(CoreSitesProvider).getCurrentSiteUserId();
        const places = await killInEachStep(tests, {
            draft: {
                contextLevel: 'module',
                contextInstanceId: moduleId,
                elementId: 'id_onlinetext_editor',
                extraParams: { userid, action: 'editsubmission' },
            },
            tables: 'addon_mod_assign',
            component: AddonModAssignProvider.COMPONENT,
            activityId: id,
            async write(text) {
                const { componentInstance, nativeElement } = openForm(assignment);
                await writeInEditor(nativeElement, text);

                return () => componentInstance['save']();
            },
            synchronise: () => TestBed.inject(AddonModAssignSyncProvider).syncWaiting(tests.siteId),
            readSite: () => readSite(id),
        });
        expect(places.length).toBeGreaterThan(1);
        expect(places).toEqual(places.map(() => 1));
    });
});
