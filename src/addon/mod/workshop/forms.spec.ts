import { Component, createComponent, EnvironmentInjector, Injector, Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import type { FormGroup } from '@angular/forms';

import { CoreCompileHtmlComponent } from '@core/compile/components/compile-html/compile-html';
import { CHOICES_ID, CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { hasBegunForm } from '@navigation/unsaved-form';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { useActivities } from '@testing/activities';
import { logIn } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { TestStackModule } from '@testing/stack';
import { WRITTEN_TEXT } from '@testing/written-text';

import { AddonModWorkshopAssessmentStrategyModule } from './assessment/assessment.module';
import { AddonModWorkshopAssessmentStrategyComponent } from './components/assessment-strategy/assessment-strategy';
import { AddonModWorkshopEvaluationComponent } from './components/evaluation/evaluation';
import { WorkshopPhase } from './constants';
import { AddonModWorkshopAssessmentPage } from './pages/assessment/assessment';
import { AddonModWorkshopEditSubmissionPage } from './pages/edit-submission/edit-submission';
import { AddonModWorkshopSubmissionPage } from './pages/submission/submission';
import type { AddonModWorkshopSubmission } from './providers/records';
import { AddonWorkshopAssessmentStrategyDelegate } from './providers/strategy-delegate';
import { AddonModWorkshopProvider } from './providers/workshop';
import { AddonModWorkshopOfflineProvider } from './providers/workshop-offline';
import { AddonModWorkshopSyncProvider } from './providers/workshop-sync';
import { AddonModWorkshopModule } from './workshop.module';

const NAME = 'Explain an idea with pebbles';

describe('Forms of workshops', () => {
    const tests = useActivities(AddonModWorkshopModule, AddonModWorkshopAssessmentStrategyModule, TestStackModule);

    /** Has the student hand in a text with a picture. */
    const handIn = async () => {
        const { control } = tests.site;
        const module = await tests.getModule(NAME);
        const workshop = await TestBed.inject(AddonModWorkshopProvider).getWorkshop(module.course!, module.id);
        const { submissionid } = (await control.act('student', 'mod_workshop_add_submission', {
            workshopid: workshop.id,
            title: 'Crabs',
            content: WRITTEN_TEXT,
        })) as { submissionid: number };
        control.addFile(NAME, `mod_workshop/submission_content/${submissionid}/crab.png`);
        const read = async (username = 'teacher') => {
            const answer = await control.readStored(username, 'mod_workshop_get_submission', { submissionid });
            const { timemodified: _, ...submission } = (answer as { submission: AddonModWorkshopSubmission }).submission;

            return submission;
        };

        return { module, workshop, submissionid, read };
    };

    it('leave of a work what its author does not change', async () => {
        const { module, workshop, submissionid, read } = await handIn();
        const before = await read();
        const told: object[] = [];
        const { SUBMISSION_CHANGED } = AddonModWorkshopProvider;
        TestBed.inject(CoreEventsProvider).on(SUBMISSION_CHANGED, (data) => told.push(data), tests.siteId);
        const open = async () => {
            const fixture = TestBed.createComponent(AddonModWorkshopEditSubmissionPage);
            const inputs = { module, courseId: module.course, submissionId: submissionid };
            Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
            fixture.autoDetectChanges();
            await vi.waitUntil(() => fixture.componentInstance['work'].isReady());
            screen = fixture.nativeElement;

            return fixture.componentInstance;
        };
        let screen!: HTMLElement;
        const page = await open();
        expect(page['form'].value.content).toMatch(/src="http[^"]+\/crab.png"/);
        await page['save']();
        expect(await read()).toEqual(before);
        const data = { workshopId: workshop.id, cmId: module.id, submissionId: submissionid, siteId: tests.siteId };
        expect(told).toEqual([data]);

        const again = await open();
        again['form'].patchValue({ title: 'Two crabs' });
        await again['save']();
        expect(await read()).toEqual({ ...before, title: 'Two crabs' });

        const refused = await open();
        refused['form'].patchValue({ title: 'Three crabs' });
        const elsewhere = { submissionid, title: 'Two crabs', content: '<p>Written at home</p>' };
        await tests.site.control.act('student', 'mod_workshop_update_submission', elsewhere);
        tests.site.control.addFile(NAME, `mod_workshop/submission_attachment/${submissionid}/shell.txt`);
        await refused['save']();
        expect(await read()).toMatchObject({ title: 'Two crabs' });
        await vi.waitUntil(() => screen.textContent.includes('shell.txt'));
        await refused['save']();
        expect(await read()).toMatchObject({ title: 'Three crabs', content: elsewhere.content });
    });

    it('keep the signs of a title, also while it waits', async () => {
        const { module, submissionid, read } = await handIn();
        const open = <Page>(page: Type<Page>) => {
            const fixture = TestBed.createComponent(page);
            const inputs = { module, courseId: module.course, submissionId: submissionid };
            Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
            fixture.autoDetectChanges();

            return fixture;
        };
        const awaitShown = async (title: string) => {
            const { nativeElement } = open(AddonModWorkshopSubmissionPage);
            await vi.waitFor(() => expect((nativeElement as HTMLElement).textContent).toContain(title));
        };
        const change = { submissionid, title: 'Rock & Roll', content: WRITTEN_TEXT };
        await tests.site.control.act('student', 'mod_workshop_update_submission', change);
        await awaitShown('Rock & Roll');
        const { componentInstance: page } = open(AddonModWorkshopEditSubmissionPage);
        await vi.waitUntil(() => page['work'].isReady());
        expect(page['form'].value.title).toBe('Rock & Roll');

        setOnline(false);
        page['form'].patchValue({ title: 'Rock <i> & Roll' });
        await page['save']();
        await awaitShown('Rock <i> & Roll');
        setOnline(true);
        await TestBed.inject(AddonModWorkshopSyncProvider).syncWaiting(tests.siteId);
        expect((await read()).title).toBe('Rock &lt;i&gt; &amp; Roll');
        setOnline(false);
        await awaitShown('Rock <i> & Roll');
    });

    it('leave of an assessment what was written elsewhere meanwhile, unless it was changed here too', async () => {
        const module = await tests.getModule('Tell me what you did not understand');
        const workshops = TestBed.inject(AddonModWorkshopProvider);
        const workshop = await workshops.getWorkshop(module.course!, module.id);
        const [{ id: assessmentid }] = await workshops.getReviewerAssessments(workshop.id);
        const read = async () =>
            (await tests.site.control.readStored('student', 'mod_workshop_get_assessment_form_definition', {
                assessmentid,
            })) as { fields: { name: string; value: string }[]; current: { name: string; value: string }[] };
        const ids = (await read()).fields.filter(({ name }) => name.startsWith('dimensionid'));
        const assess = (feedbackauthor: string, ...comments: string[]) =>
            tests.site.control.act('student', 'mod_workshop_update_assessment', {
                assessmentid,
                data: [
                    ...ids,
                    ...comments.map((value, index) => ({ name: `peercomment__idx_${index}`, value })),
                    { name: 'nodims', value: '2' },
                    { name: 'feedbackauthor', value: feedbackauthor },
                ],
            });
        await assess('<p>Good</p>', 'One', 'Two');

        const fixture = TestBed.createComponent(AddonModWorkshopAssessmentStrategyComponent);
        const inputs = { module, workshop, assessmentId: assessmentid, edit: true };
        Object.entries(inputs).forEach(([input, value]) => fixture.componentRef.setInput(input, value));
        fixture.autoDetectChanges();
        const form = fixture.componentInstance;
        const findBoxes = () =>
            (fixture.nativeElement as HTMLElement).querySelectorAll<HTMLTextAreaElement>('addon-mod-workshop-criterion textarea');
        await vi.waitUntil(() => findBoxes().length === 2);
        findBoxes()[0].value = 'One here';
        findBoxes()[0].dispatchEvent(new Event('input', { bubbles: true }));
        await assess('<p>Very good</p>', 'One elsewhere', 'Two elsewhere');

        const readComments = async () =>
            (await read()).current.filter(({ name }) => name.startsWith('peercomment_')).map(({ value }) => value);
        await form['save']();
        expect((await readComments()).join()).toContain('One elsewhere');
        await form['save']();
        expect((await readComments()).join()).toMatch(/One here.*Two elsewhere/);
        const { assessment } = (await tests.site.control.readStored('student', 'mod_workshop_get_assessment', {
            assessmentid,
        })) as { assessment: { feedbackauthor: string } };
        expect(assessment.feedbackauthor).toBe('<p>Very good</p>');
    });

    it('are assessed in templates of sites, whose scripts have it saved and hear of it', async () => {
        const name = 'A proof without words';
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { phase: WorkshopPhase.assessment } });
        const module = await tests.getModule(name);
        const workshops = TestBed.inject(AddonModWorkshopProvider);
        const workshop = await workshops.getWorkshop(module.course!, module.id);
        const options = { cmId: module.id, siteId: tests.siteId };
        const access = await workshops.getWorkshopAccessInformation(workshop.id, options);
        const [{ id: assessmentId, reviewerid }] = await workshops.getReviewerAssessments(workshop.id, options);
        const told: unknown[] = [];
        const shown = createComponent(CoreCompileHtmlComponent, {
            environmentInjector: TestBed.inject(EnvironmentInjector),
            elementInjector: TestBed.inject(Injector),
        });
        shown.setInput('jsData', { workshop, access, assessmentId, reviewerid, told });
        shown.setInput(
            'javascript',
            `this.CoreEventsProvider.on(this.AddonModWorkshopProvider.constructor.ASSESSMENT_SAVED, (data) => this.told.push(data));
            this.save = async (form) => {
                this.told.push(form.hasDataChanged());
                await form.saveAssessment();
                this.told.push(form.hasDataChanged());
            };`,
        );
        shown.setInput(
            'text',
            `<addon-mod-workshop-assessment-strategy #form [workshop]="workshop" [access]="access" [assessmentId]="assessmentId"
                [userId]="reviewerid" [strategy]="workshop.strategy" edit="true"></addon-mod-workshop-assessment-strategy>
            <button class="save" (click)="save(form)">Save</button>`,
        );
        const element = shown.location.nativeElement as HTMLElement;
        document.body.append(element);
        await vi.waitFor(() => {
            shown.changeDetectorRef.detectChanges();
            expect(element.querySelectorAll('fieldset')).toHaveLength(2);
        });
        element.querySelectorAll('fieldset').forEach((choice) => choice.querySelector('input')!.click());
        element.querySelector<HTMLElement>('.save')!.click();
        await vi.waitUntil(() => told.length > 2);
        expect(told).toEqual([true, { workshopId: workshop.id, assessmentId, userId: reviewerid, siteId: tests.siteId }, false]);
        // It would look at its screen again and again, also when the tests are over.
        shown.destroy();
    });

    it('show an assessment to whom a plug-in brings with no more than its work', async () => {
        const name = 'A proof without words';
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { phase: WorkshopPhase.closed } });
        const module = await tests.getModule(name);
        const workshops = TestBed.inject(AddonModWorkshopProvider);
        const workshop = await workshops.getWorkshop(module.course!, module.id);
        const [{ id: assessmentId, submissionid }] = await workshops.getReviewerAssessments(workshop.id);
        const submission = await workshops.getSubmission(workshop.id, submissionid);
        const fixture = TestBed.createComponent(AddonModWorkshopAssessmentPage);
        const inputs = { submission, submissionId: submissionid, assessmentId, courseId: module.course };
        Object.entries(inputs).forEach(([input, value]) => fixture.componentRef.setInput(input, value));
        fixture.autoDetectChanges();
        const element = fixture.nativeElement as HTMLElement;
        await vi.waitFor(() => expect(element.textContent).toContain(submission.title));
        expect(element.textContent).toContain(name);
    });

    it('keep what a reviewer entered for the criteria when the app is stopped', async () => {
        // The emulated browser lacks it.
        document.execCommand = () => true;
        const name = 'Numbers in nature';
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { phase: WorkshopPhase.assessment } });
        const open = async () => {
            const module = await tests.getModule(name);
            const workshops = TestBed.inject(AddonModWorkshopProvider);
            const workshop = await workshops.getWorkshop(module.course!, module.id);
            const [{ id }] = await workshops.getReviewerAssessments(workshop.id);
            const fixture = TestBed.createComponent(AddonModWorkshopAssessmentStrategyComponent);
            const inputs = { module, workshop, assessmentId: id, edit: true };
            Object.entries(inputs).forEach(([input, value]) => fixture.componentRef.setInput(input, value));
            fixture.autoDetectChanges();
            const element: HTMLElement = fixture.nativeElement;
            const find = () => element.querySelector<HTMLTextAreaElement>('addon-mod-workshop-criterion textarea');
            await vi.waitUntil(find);

            return { module, id, find: () => find()! };
        };
        const { module, id, find } = await open();
        expect(await hasBegunForm()).toBe(false);
        find().value = 'Count them again.';
        find().dispatchEvent(new Event('input', { bubbles: true }));
        const readDraft = () =>
            TestBed.inject(CoreEditorOfflineProvider)
                .getDraft('module', module.id, 'answers', { assessment: id })
                .catch(() => undefined);
        await vi.waitUntil(async () => (await readDraft())?.drafttext.includes('again'));
        expect(await hasBegunForm()).toBe(true);
        await tests.restart();

        const again = await open();
        await vi.waitUntil(() => again.find().value === 'Count them again.');
    });

    /** Finds what the student is to assess, and a way to do so elsewhere. */
    const findAssessment = async () => {
        const { control } = tests.site;
        control.changeModule(control.findModule('Numbers in nature'), { settings: { phase: WorkshopPhase.assessment } });
        const module = await tests.getModule('Numbers in nature');
        const workshops = TestBed.inject(AddonModWorkshopProvider);
        const workshop = await workshops.getWorkshop(module.course!, module.id);
        const [{ id: assessmentid }] = await workshops.getReviewerAssessments(workshop.id);
        const { fields } = (await control.readStored('student', 'mod_workshop_get_assessment_form_definition', {
            assessmentid,
        })) as { fields: { name: string; value: string }[] };
        const ids = fields.filter(({ name }) => name.startsWith('dimensionid'));
        const weights = fields.filter(({ name }) => name.startsWith('weight'));
        const assess = (grade: string, comment: string) =>
            control.act('student', 'mod_workshop_update_assessment', {
                assessmentid,
                data: [
                    ...ids,
                    ...weights,
                    ...ids.map((_, index) => ({ name: `grade__idx_${index}`, value: grade })),
                    ...ids.map((_, index) => ({ name: `peercomment__idx_${index}`, value: comment })),
                    { name: 'nodims', value: String(ids.length) },
                ],
            });

        return { module, workshop, assessmentid, assess };
    };

    it('show what was found last to who looks at an assessment again', async () => {
        const { module, workshop, assessmentid, assess } = await findAssessment();
        for (const comment of ['Good', 'Count them again.']) {
            await assess('1', comment);
            const fixture = TestBed.createComponent(AddonModWorkshopAssessmentStrategyComponent);
            const inputs = { module, workshop, assessmentId: assessmentid };
            Object.entries(inputs).forEach(([input, value]) => fixture.componentRef.setInput(input, value));
            fixture.autoDetectChanges();
            await vi.waitFor(() => expect((fixture.nativeElement as HTMLElement).textContent).toContain(comment));
            fixture.destroy();
        }
    });

    it('take back no grade that was given elsewhere since, and offer what was written', async () => {
        const { module, workshop, assessmentid, assess } = await findAssessment();
        const open = async () => {
            const fixture = TestBed.createComponent(AddonModWorkshopAssessmentStrategyComponent);
            const inputs = { module, workshop, assessmentId: assessmentid, edit: true };
            Object.entries(inputs).forEach(([input, value]) => fixture.componentRef.setInput(input, value));
            fixture.autoDetectChanges();
            const element: HTMLElement = fixture.nativeElement;
            const find = <T extends HTMLElement>(selector: string) => [
                ...element.querySelectorAll<T>(`addon-mod-workshop-criterion ${selector}`),
            ];
            await vi.waitUntil(() => find('textarea').length);
            await fixture.componentInstance['work'].allBack();
            const read = () =>
                [find<HTMLSelectElement>('select'), find<HTMLTextAreaElement>('textarea')].map(([{ value }]) => value);

            return { fixture, find, read };
        };
        await assess('1', 'Good');
        const first = await open();
        expect(first.read()).toEqual(['1', 'Good']);
        for (const [selector, value] of [
            ['select', '2'],
            ['textarea', 'Count them again.'],
        ]) {
            const [field] = first.find<HTMLInputElement>(selector);
            field.value = value;
            field.dispatchEvent(new Event('input', { bubbles: true }));
            field.dispatchEvent(new Event('change', { bubbles: true }));
        }
        first.fixture.destroy();
        const second = await open();
        await vi.waitUntil(() => second.read().join() === '2,Count them again.');
        second.fixture.destroy();

        await assess('3', 'Very good');
        const third = await open();
        await vi.waitUntil(() => third.find('core-editor-aside ion-button').length);
        expect(third.read()).toEqual(['3', 'Very good']);
        third.find('core-editor-aside ion-button')[0].click();
        await vi.waitUntil(() => third.read().join() === '3,Count them again.');
    });

    it('bring back what was written where a site shows the criteria in its own way', async () => {
        @Component({ template: '' })
        class LanternsComponent {}
        vi.spyOn(TestBed.inject(AddonWorkshopAssessmentStrategyDelegate), 'getComponentForPlugin').mockResolvedValue(
            LanternsComponent,
        );
        const { module, workshop, assessmentid, assess } = await findAssessment();
        const open = async () => {
            const fixture = TestBed.createComponent(AddonModWorkshopAssessmentStrategyComponent);
            const inputs = { module, workshop, assessmentId: assessmentid, edit: true };
            Object.entries(inputs).forEach(([input, value]) => fixture.componentRef.setInput(input, value));
            fixture.autoDetectChanges();
            await vi.waitUntil(() => fixture.nativeElement.querySelector('form'));
            await fixture.componentInstance['work'].allBack();

            return { fixture, value: () => fixture.componentInstance['values']()[0] };
        };
        await assess('1', 'Good');
        const first = await open();
        Object.assign(first.value(), { grade: 2, peercomment: 'Count them again.' });
        first.fixture.nativeElement.querySelector('form').dispatchEvent(new Event('change'));
        first.fixture.destroy();
        await assess('3', 'Very good');
        expect((await open()).value()).toMatchObject({ grade: 3, peercomment: 'Count them again.' });
    });

    it('leave of an evaluation what a teacher does not change, and take it after a change that was pointed out', async () => {
        const { module, workshop, submissionid, read } = await handIn();
        const { control } = tests.site;
        const evaluate = (values: object) =>
            control.act('teacher', 'mod_workshop_evaluate_submission', { submissionid, feedbacktext: WRITTEN_TEXT, ...values });
        await evaluate({ gradeover: '7.5' });
        await logIn(tests.site.url, 'teacher');
        const workshops = TestBed.inject(AddonModWorkshopProvider);
        const access = await workshops.getWorkshopAccessInformation(workshop.id);
        await workshops.getSubmission(workshop.id, submissionid);
        // What the app has stored is old by now.
        await evaluate({ gradeover: '8.5' });
        const before = await read();
        const open = async () => {
            const fixture = TestBed.createComponent(AddonModWorkshopEvaluationComponent);
            const inputs = { module, workshop, access, submission: { id: submissionid } };
            Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
            fixture.autoDetectChanges();
            await vi.waitUntil(() => fixture.componentInstance['work'].isReady());

            return fixture.componentInstance;
        };
        await (await open())['save']();
        expect(await read()).toEqual(before);

        const form = await open();
        form['form'].patchValue({ published: true });
        const change = { submissionid, title: 'Two crabs', content: WRITTEN_TEXT };
        await control.act('student', 'mod_workshop_update_submission', change);
        await evaluate({ gradeover: '9' });
        await form['save']();
        expect((await read()).published).toBe(false);
        expect(form['form'].value).toMatchObject({ published: true, grade: 9 });
        await form['save']();
        expect(await read()).toEqual({ ...before, title: 'Two crabs', published: true, gradeover: expect.any(Number) });
        const fresh = { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        expect((await workshops.getSubmission(workshop.id, submissionid, fresh)).feedbackauthor).toContain('A crab');
    });

    it('bring a choice of an evaluation back, but none that has been changed elsewhere since', async () => {
        const { module, workshop, submissionid } = await handIn();
        const evaluate = (gradeover: string) =>
            tests.site.control.act('teacher', 'mod_workshop_evaluate_submission', { submissionid, feedbacktext: '', gradeover });
        await evaluate('7');
        await logIn(tests.site.url, 'teacher');
        const access = await TestBed.inject(AddonModWorkshopProvider).getWorkshopAccessInformation(workshop.id);
        const open = async () => {
            const fixture = TestBed.createComponent(AddonModWorkshopEvaluationComponent);
            const inputs = { module, workshop, access, submission: { id: submissionid } };
            Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
            fixture.autoDetectChanges();
            const { work, form } = fixture.componentInstance as unknown as { work: { isReady(): boolean }; form: FormGroup };
            await vi.waitUntil(() => work.isReady() && fixture.nativeElement.querySelector('[type=checkbox]'));

            return { fixture, form };
        };
        const stopped = await open();
        stopped.form.patchValue({ grade: 5 });
        stopped.fixture.nativeElement.querySelector('[type=checkbox]').click();
        const drafts = TestBed.inject(CoreEditorOfflineProvider);
        const getDraft = () => drafts.getDraft('module', module.id, CHOICES_ID, { submission: submissionid });
        await vi.waitUntil(async () => (await getDraft().catch(() => undefined))?.drafttext);
        stopped.fixture.destroy();

        const again = await open();
        await vi.waitUntil(() => again.form.value.published);
        expect(again.form.value.grade).toBe(5);
        again.fixture.destroy();

        await evaluate('9');
        const { form } = await open();
        await vi.waitUntil(() => form.value.published);
        expect(form.value.grade).toBe(9);
    });

    it.each([
        { what: 'submission', change: { published: true }, found: [true, 2.5, '<p>Well told.</p>'] },
        { what: 'submission', change: { published: true, grade: 4 }, found: [false, 2.5, '<p>Well told.</p>'], isRefused: true },
        { what: 'submission', change: { published: true }, found: [true, undefined, ''], isOfScript: true },
        { what: 'assessment', change: { weight: 3 }, found: [3, 10, '<p>Well told.</p>'] },
    ])(
        'bring an evaluation from without a network beside grades that were given since: $what, $change, $isOfScript',
        async ({ what, change, found, isRefused, isOfScript }) => {
            const isWork = what === 'submission';
            const { module, workshop, id } = isWork
                ? await handIn().then((work) => ({ ...work, id: work.submissionid }))
                : await findAssessment().then((assessment) => ({ ...assessment, id: assessment.assessmentid }));
            const siteId = await logIn(tests.site.url, 'teacher');
            const workshops = TestBed.inject(AddonModWorkshopProvider);
            await workshops.getWorkshop(module.course!, module.id);
            const access = await workshops.getWorkshopAccessInformation(workshop.id);
            const original = { readingStrategy: CoreSitesReadingStrategy.Original };
            await (isWork
                ? workshops.getSubmission(workshop.id, id, original)
                : workshops.getAssessment(workshop.id, id, original));

            setOnline(false);
            const fixture = TestBed.createComponent(AddonModWorkshopEvaluationComponent);
            const inputs = { module, workshop, access, submission: { id }, assessment: isWork ? undefined : { id } };
            Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
            fixture.autoDetectChanges();
            const page = fixture.componentInstance;
            await vi.waitUntil(() => page['work'].isReady());
            page['form'].patchValue(change);
            await page['save']();
            fixture.destroy();
            if (isOfScript) {
                // Scripts of sites do not tell with what a form began.
                const { submissionEvaluations } = TestBed.inject(AddonModWorkshopOfflineProvider);
                const [row] = await submissionEvaluations.getAll({}, siteId);
                await submissionEvaluations.put({ ...row, shown: null }, siteId);
            }

            const key = { [`${what}id`]: id };
            const over = isWork ? 'gradeover' : 'gradinggradeover';
            const given = { ...key, [over]: '2', feedbacktext: '<p>Well told.</p>' };
            await tests.site.control.act('teacher', `mod_workshop_evaluate_${what}`, given);
            setOnline(true);
            await TestBed.inject(AddonModWorkshopSyncProvider).syncWaiting(siteId);

            const answer = await tests.site.control.readStored('teacher', `mod_workshop_get_${what}`, key);
            const record = (answer as Record<string, Record<string, unknown>>)[what];
            const names = isWork ? ['published', over, 'feedbackauthor'] : ['weight', over, 'feedbackreviewer'];
            expect(names.map((name) => record[name])).toEqual(found);
            const about = { activityId: workshop.id };
            const refused = await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModWorkshopProvider.COMPONENT, about);
            expect(refused).toHaveLength(isRefused ? 1 : 0);
        },
    );

    it.each([
        ['teacher', 1],
        ['student', 0],
    ] as const)('stand beside a word on assessments that did not come, for who may see them: %s', async (username, count) => {
        const { module, workshop, submissionid } = await handIn();
        await logIn(tests.site.url, username);
        const workshops = TestBed.inject(AddonModWorkshopProvider);
        await Promise.all([
            workshops.getWorkshop(module.course!, module.id),
            workshops.getWorkshopAccessInformation(workshop.id),
            workshops.getSubmission(workshop.id, submissionid),
        ]);
        setOnline(false);
        const fixture = TestBed.createComponent(AddonModWorkshopSubmissionPage);
        const inputs = { module, courseId: module.course, submissionId: submissionid };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        const element: HTMLElement = fixture.nativeElement;
        await vi.waitUntil(() => fixture.componentInstance['content'].isLoaded());
        await fixture.whenStable();
        expect(element.textContent).toContain('Crabs');
        expect(element.textContent.split('There was a problem connecting')).toHaveLength(count + 1);
    });

    describe('opened without a network', () => {
        const content =
            '<p><span lang="en" class="multilang">A crab</span><span lang="de" class="multilang">Eine Krabbe</span></p>';
        const openOffline = async () => {
            const { module, workshop, submissionid, read } = await handIn();
            await tests.site.control.act('student', 'mod_workshop_update_submission', { submissionid, title: 'Crabs', content });
            const workshops = TestBed.inject(AddonModWorkshopProvider);
            await workshops.getSubmission(workshop.id, submissionid);
            await workshops.getWorkshopAccessInformation(workshop.id);

            setOnline(false);
            const fixture = TestBed.createComponent(AddonModWorkshopEditSubmissionPage);
            const inputs = { module, courseId: module.course, submissionId: submissionid };
            Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
            fixture.autoDetectChanges();
            const page = fixture.componentInstance;
            await vi.waitUntil(() => page['work'].isReady());
            expect(page['form'].value.content).toBe('<p>A crab</p>');

            return { fixture, page, read, workshop };
        };

        it.each([
            { change: { content: '<p>Two crabs</p>' }, title: 'Crabs', givenBack: ['Two crabs'] },
            { change: { title: 'One crab' }, title: 'One crab', givenBack: [] },
        ])('lose no language of a text that the device only knew in one: $change', async ({ change, title, givenBack }) => {
            const { fixture, page, read, workshop } = await openOffline();
            page['form'].patchValue(change);
            await page['save']();
            fixture.destroy();
            setOnline(true);
            await TestBed.inject(AddonModWorkshopSyncProvider).syncWaiting(tests.siteId);

            expect(await read()).toMatchObject({ title, content });
            const about = { activityId: workshop.id };
            const refused = await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModWorkshopProvider.COMPONENT, about);
            expect(refused.map(({ text }) => text)).toEqual(givenBack.map((text) => expect.stringContaining(text)));
        });

        it('lose none either when they are saved again after a warning', async () => {
            const { page, read } = await openOffline();
            page['form'].patchValue({ content: '<p>Two crabs</p>' });
            setOnline(true);
            await page['save']();
            expect(await read()).toMatchObject({ content });
            await page['save']();
            expect(await read()).toMatchObject({ content: content.replace('A crab', 'Two crabs') });
        });
    });
});
