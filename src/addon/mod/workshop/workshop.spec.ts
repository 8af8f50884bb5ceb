import { createComponent, EnvironmentInjector, Injector } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreCompileHtmlComponent } from '@core/compile/components/compile-html/compile-html';
import type { CoreAttachment } from '@core/fileuploader/providers/fileuploader';
import { NavController } from '@navigation/nav-controller';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { CoreWSError } from '@providers/ws';
import { CoreConstants } from '@singletons/constants';
import { useActivities } from '@testing/activities';
import { countAtOnce } from '@testing/count-at-once';
import { logIn } from '@testing/demo-site';
import { setOnline } from '@testing/network';

import { AddonModWorkshopAssessmentStrategyModule } from './assessment/assessment.module';
import { parseFields } from './classes/form-fields';
import { canSubmit, rowToWork, toPoints } from './classes/work';
import { AddonModWorkshopCriterionComponent } from './components/criterion/criterion';
import { AddonModWorkshopIndexComponent } from './components/index/index';
import { ExamplesMode, SubmissionType, WorkshopPhase } from './constants';
import type {
    AddonModWorkshopAccess,
    AddonModWorkshopAssessment,
    AddonModWorkshopData,
    AddonModWorkshopForm,
    AddonModWorkshopInputData,
    AddonModWorkshopSubmission,
    AddonModWorkshopReport,
    AddonModWorkshopTask,
} from './providers/records';
import { AddonWorkshopAssessmentStrategyDelegate } from './providers/strategy-delegate';
import { AddonModWorkshopProvider } from './providers/workshop';
import { AddonModWorkshopPrefetchHandler } from './providers/workshop-download';
import { AddonModWorkshopHelperProvider } from './providers/workshop-helper';
import { AddonModWorkshopOfflineProvider, AddonModWorkshopOfflineSubmission } from './providers/workshop-offline';
import { AddonModWorkshopSyncProvider } from './providers/workshop-sync';
import { AddonModWorkshopModule } from './workshop.module';

describe('Workshops', () => {
    const tests = useActivities(AddonModWorkshopModule, AddonModWorkshopAssessmentStrategyModule);
    const syncNow = () => TestBed.inject(AddonModWorkshopSyncProvider).syncWaiting(tests.siteId);
    const getWorkshop = async (name = 'Explain an idea with pebbles') => {
        const { id, course } = await tests.getModule(name);

        return TestBed.inject(AddonModWorkshopProvider).getWorkshop(course!, id);
    };
    const readSite = async (workshopid: number, username: 'student' | 'teacher' = 'student') => {
        const answer = await tests.site.control.act(username, 'mod_workshop_get_submissions', { workshopid });

        return (answer as { submissions: AddonModWorkshopSubmission[] }).submissions;
    };
    const countCalls = (name: string) => tests.site.control.calls().filter((called) => called === `mod_workshop_${name}`).length;
    const readRefused = async (activityId: number) =>
        (await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModWorkshopProvider.COMPONENT, { activityId })).map(
            ({ warning, text }) => `${warning} ${text}`,
        );

    /** Stores a change of a work as its form does, and sends it if that can be. */
    const submit = async (
        { id, course }: AddonModWorkshopData,
        values: Partial<AddonModWorkshopOfflineSubmission>,
        files: CoreAttachment[] = [],
    ) => {
        const row = await TestBed.inject(AddonModWorkshopOfflineProvider).submissionFiles.store(
            {
                workshopid: id,
                submissionid: -7,
                action: 'add',
                courseid: course,
                title: 'Pebbles',
                content: '<p>One, two.</p>',
                sitemodified: 0,
                timemodified: 7,
                shown: null,
                ...values,
            },
            files,
            tests.siteId,
        );

        return TestBed.inject(AddonModWorkshopSyncProvider).submissions.submit(row, tests.siteId);
    };

    it('get a work with its files that was written and changed offline once, also if the answer got lost', async () => {
        const workshop = await getWorkshop();
        await readSite(workshop.id);
        setOnline(false);
        await submit(workshop, { title: 'Draft' });
        const file = await TestBed.inject(CoreFileProvider).writeFile('tmp/stones.txt', 'o o o');
        expect(await submit(workshop, {}, [file])).toEqual({ sent: false });

        setOnline(true);
        tests.site.control.fail('truncated', 'mod_workshop_add_submission', 1);
        await syncNow().catch(() => undefined);
        await syncNow();
        expect(countCalls('add_submission')).toBe(1);
        const [own, ...others] = await readSite(workshop.id);
        expect(others).toEqual([]);
        expect([own.title, own.attachmentfiles?.map(({ filename }) => filename)]).toEqual(['Pebbles', ['stones.txt']]);

        setOnline(false);
        const helper = TestBed.inject(AddonModWorkshopHelperProvider);
        expect((await helper.getUserSubmission(workshop.id))?.title).toBe('Pebbles');
    });

    it('take the correction of a work whose answer got lost where nothing may be stored', async () => {
        vi.spyOn(CoreSite.prototype, 'isOfflineDisabled').mockReturnValue(true);
        const workshop = await getWorkshop();
        const { addSubmissionOnline } = AddonModWorkshopProvider.prototype;
        vi.spyOn(AddonModWorkshopProvider.prototype, 'addSubmissionOnline').mockImplementationOnce(async function (
            this: AddonModWorkshopProvider,
            ...args
        ) {
            await addSubmissionOnline.apply(this, args);
            tests.site.control.fail('cut');
            throw CoreWSError.notReached('The answer got lost.');
        });
        await expect(submit(workshop, { title: 'Pebles' })).rejects.toBeDefined();
        tests.site.control.behave();
        expect(await submit(workshop, { submissionid: -8 })).toMatchObject({ sent: true });
        expect((await readSite(workshop.id)).map(({ title }) => title)).toEqual(['Pebbles']);
    });

    it('get a correction that changes no letter, also when its sending breaks off', async () => {
        const workshop = await getWorkshop();
        tests.site.control.fail('truncated', 'mod_workshop_add_submission', 1);
        await submit(workshop, { title: 'Seaweed' });
        tests.site.control.fail('cut', 'mod_workshop_update_submission', 1);
        expect(await submit(workshop, { title: 'Sea weed' })).toEqual({ sent: false });
        await syncNow();
        expect((await readSite(workshop.id)).map(({ title }) => title)).toEqual(['Sea weed']);
    });

    it('get a corrected file of the same name and length, also when its sending breaks off', async () => {
        const workshop = await getWorkshop();
        const hand = async (content: string) =>
            submit(workshop, {}, [await TestBed.inject(CoreFileProvider).writeFile('tmp/stones.txt', content)]);
        tests.site.control.fail('truncated', 'mod_workshop_add_submission', 1);
        await hand('their');
        tests.site.control.fail('cut', 'mod_workshop_update_submission', 1);
        expect(await hand('there')).toEqual({ sent: false });
        await syncNow();
        const [{ attachmentfiles }] = await readSite(workshop.id);
        expect(attachmentfiles!.map(({ fileurl }) => tests.site.control.readFile(fileurl!))).toEqual(['there']);
    });

    it('keep what changed on the site meanwhile, and give people back what they wrote', async () => {
        const workshop = await getWorkshop();
        await submit(workshop, {});
        const [{ id: submissionid, timemodified: sitemodified }] = await readSite(workshop.id);
        setOnline(false);
        // The clock of the device does not matter.
        await submit(workshop, { submissionid, action: 'update', title: 'From the train', sitemodified, timemodified: 9e9 });
        const elsewhere = { submissionid, title: 'From home', content: '<p>Three.</p>' };
        await tests.site.control.act('student', 'mod_workshop_update_submission', elsewhere);

        setOnline(true);
        await syncNow();
        expect((await readSite(workshop.id))[0].title).toBe('From home');
        const refused = await readRefused(workshop.id);
        expect(refused).toHaveLength(1);
        expect(refused[0]).toMatch(/changed or deleted on the site meanwhile.*From the train/s);
    });

    it('delete a work without a word about changes of it that still wait', async () => {
        const workshop = await getWorkshop();
        await submit(workshop, {});
        const [{ id: submissionid, timemodified: sitemodified }] = await readSite(workshop.id);
        const { screen } = await tests.open<AddonModWorkshopIndexComponent>(workshop.name);
        setOnline(false);
        await submit(workshop, { submissionid, action: 'update', title: 'Other', sitemodified });
        await submit(workshop, { submissionid, action: 'delete', sitemodified });
        await screen.doRefresh();
        expect(screen['work']()).toMatchObject({ title: 'Other', isWaiting: true, isDeleted: true });

        setOnline(true);
        tests.site.control.fail('truncated', 'mod_workshop_delete_submission', 1);
        await syncNow().catch(() => undefined);
        await syncNow();
        expect(await readSite(workshop.id)).toEqual([]);
        expect([countCalls('update_submission'), await readRefused(workshop.id)]).toEqual([0, []]);
        expect(await TestBed.inject(AddonModWorkshopSyncProvider).hasOfflineWork(workshop.id)).toBe(false);
    });

    it('tell what a site does not take, rather than trying again for ever', async () => {
        const workshop = await getWorkshop();
        await expect(submit(workshop, { content: '' })).rejects.toMatchObject({
            message: 'You need to write something or add a file.',
        });

        setOnline(false);
        await submit(workshop, {});
        tests.site.control.changeModule(tests.site.control.findModule(workshop.name), { settings: { submissionend: 1 } });
        setOnline(true);
        await syncNow();
        expect((await readRefused(workshop.id)).join()).toMatch(/takes no more submissions.*One, two/s);
        expect(await TestBed.inject(AddonModWorkshopSyncProvider).hasOfflineWork(workshop.id)).toBe(false);
    });

    it.each([
        ['no files', { submissiontypefile: SubmissionType.disabled }, 'number of files: 0'],
        ['fewer files', { nattachments: 1 }, 'number of files: 1'],
        ['smaller files', { maxbytes: 4 }, 'new files: 4 bytes'],
    ])('give a work back that waited with its files while they came to take %s', async (_what, settings, reason) => {
        const workshop = await getWorkshop();
        const files = TestBed.inject(CoreFileProvider);
        setOnline(false);
        await submit(workshop, {}, [await files.writeFile('tmp/one.txt', 'o'), await files.writeFile('tmp/two.txt', 'o o o')]);
        tests.site.control.changeModule(workshop.coursemodule, { settings });
        setOnline(true);
        await syncNow();
        const refused = TestBed.inject(CoreSyncProvider);
        const [notice] = await refused.getRefusedWork(AddonModWorkshopProvider.COMPONENT, { activityId: workshop.id });
        expect([notice.warning, notice.text]).toEqual([expect.stringContaining(reason), expect.stringContaining('One, two.')]);
        expect((await refused.getRefusedFiles(notice)).map(({ name }) => name)).toEqual(['one.txt', 'two.txt']);
        expect(await readSite(workshop.id)).toEqual([]);
    });

    it('have what a reviewer found also when the line breaks off, and show it without a network after that', async () => {
        const workshop = await getWorkshop('Numbers in nature');
        tests.site.control.changeModule(tests.site.control.findModule(workshop.name), {
            settings: { phase: WorkshopPhase.assessment },
        });
        const workshops = TestBed.inject(AddonModWorkshopProvider);
        const delegate = TestBed.inject(AddonWorkshopAssessmentStrategyDelegate);
        const sync = TestBed.inject(AddonModWorkshopSyncProvider);
        const [assessment] = await workshops.getReviewerAssessments(workshop.id);
        const form = await workshops.getAssessmentForm(workshop.id, assessment.id);
        const values = await delegate.getOriginalValues('accumulative', form, workshop.id);
        values[0]['grade'] = 0;
        values[1]['grade'] = 1;
        const data = await delegate.prepareAssessmentData('accumulative', values, form);
        setOnline(false);
        await sync.assessments.submit({
            workshopid: workshop.id,
            assessmentid: assessment.id,
            courseid: workshop.course,
            inputdata: { ...data, feedbackauthor: '<p>Hm.</p>', feedbackauthorattachmentsid: 0, nodims: form.dimenssionscount },
            files: { online: [], offline: 0 },
            sitemodified: assessment.timemodified,
            timemodified: 7,
            shown: null,
        });

        setOnline(true);
        tests.site.control.fail('truncated', 'mod_workshop_update_assessment', 1);
        await syncNow().catch(() => undefined);
        await syncNow();
        expect(await readRefused(workshop.id)).toEqual([]);
        setOnline(false);
        const stored = await workshops.getAssessment(workshop.id, assessment.id);
        expect([stored.grade, stored.feedbackauthor]).toEqual([0, '<p>Hm.</p>']);
        const { current } = await workshops.getAssessmentForm(workshop.id, assessment.id);
        expect(current.map(({ grade }) => String(grade))).toEqual(['0', '1']);

        // The same reviewer goes on elsewhere.
        const file = await TestBed.inject(CoreFileProvider).writeFile('tmp/gaps.txt', 'o _ o');
        const row = await TestBed.inject(AddonModWorkshopOfflineProvider).assessmentFiles.store(
            {
                workshopid: workshop.id,
                assessmentid: assessment.id,
                courseid: workshop.course,
                inputdata: { ...data, feedbackauthor: '<p>On the train.</p>', nodims: form.dimenssionscount },
                sitemodified: stored.timemodified,
                timemodified: 9e9,
                shown: null,
            },
            [file],
            tests.siteId,
        );
        await sync.assessments.submit(row);
        const elsewhere = Object.entries({ ...data, feedbackauthor: '<p>At home.</p>', nodims: form.dimenssionscount });
        await tests.site.control.act('student', 'mod_workshop_update_assessment', {
            assessmentid: assessment.id,
            data: elsewhere.map(([name, value]) => ({ name, value: String(value) })),
        });
        setOnline(true);
        await syncNow();
        expect((await workshops.getAssessment(workshop.id, assessment.id)).feedbackauthor).toContain('At home.');
        expect((await readRefused(workshop.id)).join()).toMatch(
            /changed or removed on the site meanwhile.*<strong>.+<.strong>.*Criterion 2: \S+<.*On the train/s,
        );
        const refused = TestBed.inject(CoreSyncProvider);
        const [notice] = await refused.getRefusedWork(AddonModWorkshopProvider.COMPONENT, { activityId: workshop.id });
        expect((await refused.getRefusedFiles(notice)).map(({ name }) => name)).toEqual(['gaps.txt']);
    });

    it('let reviewers correct what the site has of them, without a connection and from a form that is older', async () => {
        const { id, course, strategy } = await getWorkshop('Find the gap');
        const workshops = TestBed.inject(AddonModWorkshopProvider);
        const delegate = TestBed.inject(AddonWorkshopAssessmentStrategyDelegate);
        const { assessments } = TestBed.inject(AddonModWorkshopSyncProvider);
        const [{ id: assessmentid }] = await workshops.getReviewerAssessments(id);
        const fillIn = async (grade: number): Promise<AddonModWorkshopInputData> => {
            const form = await workshops.getAssessmentForm(id, assessmentid);
            const values = (await delegate.getOriginalValues(strategy, form, id)).map((value) => ({ ...value, grade }));
            const data = (await delegate.prepareAssessmentData(strategy, values, form))!;

            return { ...data, feedbackauthor: '', nodims: form.dimenssionscount };
        };
        const submit = async (inputdata: AddonModWorkshopInputData) =>
            assessments.submit({
                ...{ workshopid: id, assessmentid, courseid: course, inputdata, timemodified: 7, shown: null },
                files: { online: [], offline: 0 },
                sitemodified: (await workshops.getAssessment(id, assessmentid)).timemodified,
            });
        const first = await fillIn(1);
        expect((await submit(first)).sent).toBe(true);
        setOnline(false);
        const correction = await fillIn(-1);
        expect([correction['gradeid__idx_0'], correction['gradeid__idx_1']]).not.toContain(0);
        setOnline(true);
        // A form that was filled in before the site had anything knows no records.
        expect((await submit({ ...first, grade__idx_0: -1 })).sent).toBe(true);
    });

    it('let people do what the next phase asks for, also if the phase came with another workshop', async () => {
        const name = 'A proof without words';
        const goTo = (phase: number) =>
            tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { phase } });
        goTo(WorkshopPhase.submission);
        const { screen, module, fixture } = await tests.open<AddonModWorkshopIndexComponent>(name);
        expect(screen['assessments']()).toBeUndefined();
        fixture.destroy();

        goTo(WorkshopPhase.assessment);
        await TestBed.inject(AddonModWorkshopProvider).records.invalidate(module.course!);
        await tests.open('Find the gap');
        const again = await tests.open<AddonModWorkshopIndexComponent>(name);
        await vi.waitFor(() => expect(again.screen['access']()?.assessingallowed).toBe(true));
        expect(again.screen['assessments']()).toHaveLength(2);
    });

    it('take the files of a feedback away that the reviewer took away, or corrected, and show remarks as they were written', async () => {
        const workshop = await getWorkshop('Find the gap');
        const workshops = TestBed.inject(AddonModWorkshopProvider);
        const [assessment] = await workshops.getReviewerAssessments(workshop.id);
        const { fields } = await workshops.getAssessmentForm(workshop.id, assessment.id);
        const files = [await TestBed.inject(CoreFileProvider).writeFile('tmp/gaps.txt', 'o _ o')];
        const remark = 'First a<b and more,\nthen b>c.';
        const save = async (attachments: CoreAttachment[], since?: number) => {
            const timemodified = since ?? (await workshops.getAssessment(workshop.id, assessment.id)).timemodified;
            const findings = fields.flatMap(({ dimensionid }, index) => [
                [`dimensionid__idx_${index}`, Number(dimensionid)],
                [`grade__idx_${index}`, 1],
                [`peercomment__idx_${index}`, remark],
            ]);
            const row = await TestBed.inject(AddonModWorkshopOfflineProvider).assessmentFiles.store(
                {
                    workshopid: workshop.id,
                    assessmentid: assessment.id,
                    courseid: workshop.course,
                    inputdata: { ...Object.fromEntries(findings), feedbackauthor: '<p></p>', nodims: fields.length },
                    sitemodified: timemodified,
                    timemodified: 7,
                    shown: null,
                },
                attachments,
                tests.siteId,
            );
            await TestBed.inject(AddonModWorkshopSyncProvider).assessments.submit(row);

            return (await workshops.getAssessment(workshop.id, assessment.id)).feedbackattachmentfiles ?? [];
        };
        expect(await save(files)).toHaveLength(1);
        expect(await save([])).toEqual([]);

        const { timemodified } = await workshops.getAssessment(workshop.id, assessment.id);
        for (const [failure, content] of [
            ['truncated', 'o _ o'],
            ['cut', 'o o _'],
        ] as const) {
            tests.site.control.fail(failure, 'mod_workshop_update_assessment', 1);
            await save([await TestBed.inject(CoreFileProvider).writeFile('tmp/gaps.txt', content)], timemodified);
        }
        await syncNow();
        const { feedbackattachmentfiles } = await workshops.getAssessment(workshop.id, assessment.id);
        expect(feedbackattachmentfiles!.map(({ fileurl }) => tests.site.control.readFile(fileurl!))).toEqual(['o o _']);

        const form = { edit: () => false, moduleId: () => workshop.coursemodule, courseId: () => workshop.course };
        const [value] = (await workshops.getAssessmentForm(workshop.id, assessment.id)).current;
        const fixture = TestBed.createComponent(AddonModWorkshopCriterionComponent);
        Object.entries({ form, value, field: fields[0], commentLabel: 'Remark' }).forEach(([name, input]) =>
            fixture.componentRef.setInput(name, input),
        );
        fixture.autoDetectChanges();
        await vi.waitFor(() =>
            expect((fixture.nativeElement as HTMLElement).innerHTML).toContain('First a&lt;b and more,<br>then b&gt;c.'),
        );
    });

    it('take works once the examples are done, and late ones where that is allowed', async () => {
        const name = 'First the examples';
        const { screen } = await tests.open<AddonModWorkshopIndexComponent>(name);
        const change = async (settings: Record<string, unknown>) => {
            tests.site.control.changeModule(tests.site.control.findModule(name), { settings });
            await screen.doRefresh();

            return screen['canSubmitNow']();
        };
        expect(screen['canSubmitNow']()).toBe(false);
        expect(screen['phase']().tasks.find(({ code }) => code === 'examples')?.link).toContain('/mod/workshop/view.php');
        const userId = (await TestBed.inject(CoreSitesProvider).getSite(tests.siteId)).getUserId();
        expect(await change({ examplesDone: [userId] })).toBe(true);
        expect(await change({ submissionend: 1 })).toBe(false);
        expect(await change({ latesubmissions: true })).toBe(true);
    });

    it('show teachers the works of a group, and the grades that they give without a connection', async () => {
        const siteId = await logIn(tests.site.url, 'teacher');
        const { screen, element } = await tests.open<AddonModWorkshopIndexComponent>('Numbers in nature');
        const { id, course } = screen['activity']()!;
        const getWorks = () => screen['report']()!.works;
        const work = getWorks().find(({ grade }) => grade)!;
        const rest = screen['groupInfo']()!.groups.slice(1);
        tests.site.control.fail('error500', 'mod_workshop_get_grades_report', 1);
        const select = element.querySelector<HTMLSelectElement>('core-group-choice select')!;
        select.selectedIndex = 1;
        select.dispatchEvent(new Event('change'));
        await vi.waitUntil(() => !select.selectedIndex);

        const found: number[] = [];
        for (const group of rest) {
            await screen['showReport'](0, group.id);
            found.push(...getWorks().map(({ authorid }) => authorid));
        }
        expect(rest.length).toBeGreaterThan(1);
        expect(new Set(found).size).toBe(found.length);

        await screen['showReport'](0, 0);
        setOnline(false);
        const row = { workshopid: id, submissionid: work.id!, courseid: course, feedbacktext: '', published: 0, gradeover: 0 };
        const evaluations = TestBed.inject(AddonModWorkshopSyncProvider).submissionEvaluations;
        await evaluations.submit({ ...row, sitemodified: work.timemodified!, timemodified: 7, shown: null }, siteId);
        await screen.doRefresh();
        expect(getWorks().find((other) => other.id === work.id)).toMatchObject({ gradeover: 0, isWaiting: true });
        setOnline(true);
        await TestBed.inject(AddonModWorkshopSyncProvider).syncWaiting(siteId);
        await screen.doRefresh();
        expect(getWorks().find((other) => other.id === work.id)).toEqual({ ...work, gradeover: 0 });
    });

    it('show the page of the report that was chosen last, also when all is read anew before that has come', async () => {
        await logIn(tests.site.url, 'teacher');
        const { screen } = await tests.open<AddonModWorkshopIndexComponent>('Numbers in nature');
        const late = Promise.withResolvers<AddonModWorkshopReport>();
        vi.spyOn(TestBed.inject(AddonModWorkshopProvider), 'getGradesReport').mockReturnValueOnce(late.promise);
        const choosing = screen['showReport'](1);
        await screen['refreshContent']();
        late.resolve({ grades: [], totalcount: 0 });
        await choosing;
        expect(screen['report']()!.page).toBe(1);
    });

    it('are downloaded a few works at a time, though a teacher sees hundreds', async () => {
        const siteId = await logIn(tests.site.url, 'teacher');
        const module = await tests.getModule('Numbers in nature');
        const workshops = TestBed.inject(AddonModWorkshopProvider);
        const [work] = await workshops.getSubmissions(Number(module.instance), { siteId });
        const works = Array.from({ length: 60 }, (_, index) => ({ ...work, id: 5000 + index }));
        vi.spyOn(workshops, 'getSubmissions').mockResolvedValue(works);
        const assessments = [1, 2, 3].map((id) => ({ id }) as AddonModWorkshopAssessment);
        vi.spyOn(workshops, 'getSubmissionAssessments').mockResolvedValue(assessments);
        vi.spyOn(workshops, 'getAssessmentForm').mockResolvedValue({} as AddonModWorkshopForm);
        const answer = countAtOnce(() => assessments[0]);
        const read = vi.spyOn(workshops, 'getAssessment').mockImplementation(answer);
        await TestBed.inject(AddonModWorkshopPrefetchHandler).prefetch(module, module.course);
        expect(read).toHaveBeenCalledTimes(180);
        expect(answer.most).toBeLessThan(20);
    });

    it('open in all parts without a network once they were downloaded', async () => {
        const module = await tests.getModule('A proof without words');
        const download = TestBed.inject(AddonModWorkshopPrefetchHandler);
        expect(await download.isDownloadable(await tests.getModule('Still being prepared'), module.course!)).toBe(false);
        await download.prefetch(module, module.course);

        setOnline(false);
        const { screen } = await tests.open<AddonModWorkshopIndexComponent>(module.name);
        expect(screen.loadError()).toBe('');
        const [assessment] = screen['assessments']()!;
        expect(assessment.submission?.title).toBe('Why angles make a straight line');
        const { fields } = await TestBed.inject(AddonModWorkshopProvider).getAssessmentForm(
            Number(module.instance),
            assessment.id,
        );
        expect(fields[0].fields).toHaveLength(3);

        setOnline(true);
        const closed = await tests.getModule('Numbers in nature');
        await download.prefetch(closed, closed.course);
        setOnline(false);
        const workshops = TestBed.inject(AddonModWorkshopProvider);
        const id = Number(closed.instance);
        const own = await TestBed.inject(AddonModWorkshopHelperProvider).getUserSubmission(id);
        const [received] = await workshops.getSubmissionAssessments(id, own!.id);
        expect((await workshops.getAssessment(id, received.id)).reviewerid).toBe(received.reviewerid);
    });

    it('can be gone on with where works have links, and show their pictures, without a network once they were downloaded', async () => {
        const picture = `${tests.site.url}/pix/shore.svg`;
        const module = await tests.getModule('Explain an idea with pebbles');
        const workshop = await getWorkshop(module.name);
        await tests.site.control.act('student', 'mod_workshop_add_submission', {
            workshopid: workshop.id,
            title: 'Waves',
            content: `<p><a href="https://sea.example">Sea</a> <img src="${picture}"></p>`,
        });
        const [own] = await readSite(workshop.id);
        await TestBed.inject(AddonModWorkshopPrefetchHandler).prefetch(module, workshop.course);

        setOnline(false);
        const options = { cmId: module.id, readingStrategy: CoreSitesReadingStrategy.Original };
        const { content } = await TestBed.inject(AddonModWorkshopProvider).getSubmission(workshop.id, own.id, options);
        expect(content).toContain('https://sea.example');
        const state = await TestBed.inject(CoreFilepoolFiles).getFileStateByUrl({ siteId: tests.siteId, url: picture });
        expect(state).toBe(CoreConstants.DOWNLOADED);
    });

    it.each([
        [
            'accumulative',
            { grade: -1 },
            { grade_0: 'Please choose a grade.' },
            { grade: 0 },
            { grade__idx_0: 0, weight__idx_0: 2 },
        ],
        [
            'comments',
            { peercomment: '' },
            { peercomment_0: 'Please fill this in.' },
            { peercomment: ' ' },
            { peercomment__idx_0: ' ' },
        ],
        ['numerrors', { grade: '0' }, { grade_0: 'Required' }, { grade: '-1' }, { grade__idx_0: -1, weight__idx_0: 2 }],
        ['rubric', {}, { chosenlevelid_0: 'Please choose what fits.' }, { chosenlevelid: '31' }, { chosenlevelid__idx_0: 31 }],
    ])('ask for what is missing in an assessment by %s, and send the rest', async (strategy, missing, errors, found, sent) => {
        const delegate = TestBed.inject(AddonWorkshopAssessmentStrategyDelegate);
        const field = { number: 1, dimensionid: '5', weight: '2', grade: '10' };
        // The site tells of a second criterion, but uses one.
        const form = { dimenssionscount: 1, options: {}, fields: [field, { ...field, number: 2 }], current: [] };
        const original = await delegate.getOriginalValues(strategy, form, 1);
        expect(original).toHaveLength(2);
        await expect(delegate.prepareAssessmentData(strategy, [missing], form)).rejects.toEqual(errors);
        expect(await delegate.prepareAssessmentData(strategy, [found], form)).toEqual({
            ...sent,
            gradeid__idx_0: 0,
            dimensionid__idx_0: 5,
        });
        const workshop = { strategy } as AddonModWorkshopData;
        expect(delegate.hasDataChanged(workshop, [found], [{ ...found }])).toBe(false);
        expect(delegate.hasDataChanged(workshop, [missing], [found])).toBe(true);
    });

    it('stand in templates of sites with what their scripts read, and open from there', async () => {
        const name = 'A proof without words';
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { phase: WorkshopPhase.assessment } });
        const module = await tests.getModule(name);
        const workshop = await getWorkshop(name);
        const workshops = TestBed.inject(AddonModWorkshopProvider);
        const options = { cmId: module.id, siteId: tests.siteId };
        const access = await workshops.getWorkshopAccessInformation(workshop.id, options);
        const [assessment] = await workshops.getReviewerAssessments(workshop.id, options);
        const submission = await workshops.getSubmission(workshop.id, assessment.submissionid, options);
        const push = vi.fn();
        const template = (element: string) =>
            `<${element} [module]="module" [workshop]="workshop" [access]="access" [courseId]="courseId"
                [submission]="submission" [assessment]="assessment" summary="true"></${element}>`;
        const shown = createComponent(CoreCompileHtmlComponent, {
            environmentInjector: TestBed.inject(EnvironmentInjector),
            elementInjector: Injector.create({ providers: [{ provide: NavController, useValue: { push } }] }),
        });
        shown.setInput('jsData', { module, workshop, access, submission, assessment, courseId: module.course });
        shown.setInput('text', template('addon-mod-workshop-submission') + template('addon-mod-workshop-assessment'));
        const element = shown.location.nativeElement as HTMLElement;
        await vi.waitFor(() => {
            shown.changeDetectorRef.detectChanges();
            expect(element.textContent).toContain(submission.title);
            expect(element.textContent).toContain('Assess ');
        });
        element.querySelectorAll('ion-item').forEach((item) => item.click());
        const place = { module, courseId: module.course, submissionId: submission.id };
        expect(push.mock.calls).toEqual([
            ['AddonModWorkshopSubmissionPage', place],
            ['AddonModWorkshopSubmissionPage', { ...place, assessmentId: assessment.id }],
        ]);
        // It would look at its screen again and again, also when the tests are over.
        shown.destroy();
    });

    it('read forms, points and rights as sites write them', () => {
        const entries = ['grade__idx_0', 'levelid__idx_2__idx_1', 'plain', 'x__idx_99999999999'].map((name) => ({
            name,
            value: '7',
        }));
        const fields = parseFields(entries);
        expect([fields[0], 1 in fields, fields[2]?.fields?.[1]]).toEqual([
            { number: 1, grade: '7' },
            false,
            { number: 2, levelid: '7' },
        ]);
        expect(fields).toHaveLength(3);

        expect([toPoints(0, 80), toPoints(null, 80), toPoints('', 80), toPoints('33.33333', 20, 1)]).toEqual([
            0,
            undefined,
            undefined,
            6.7,
        ]);
        const workshop = {
            phase: WorkshopPhase.assessment,
            useexamples: 1,
            examplesmode: ExamplesMode.beforeSubmission,
        } as AddonModWorkshopData;
        expect(rowToWork({ userid: 3, reviewerof: [{ grade: 0 }, { grade: null }] }, workshop)).toMatchObject({ given: 1 });
        const access = { cansubmit: true, canmanageexamples: false } as AddonModWorkshopAccess;
        const isOpenAfter = (completed: unknown) =>
            canSubmit(workshop, access, [{ code: 'examples', title: '', completed } as AddonModWorkshopTask]);
        expect([null, '', false, '1', 1, true].map(isOpenAfter)).toEqual([false, false, false, true, true, true]);
    });
});
