import { TestBed } from '@angular/core/testing';

import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { useActivities } from '@testing/activities';
import { logIn } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { TestStackModule } from '@testing/stack';

import { AddonModFeedbackFormElement } from './classes/form-element';
import { AddonModFeedbackIndexComponent } from './components/index/index';
import { AddonModFeedbackModule } from './feedback.module';
import { AddonModFeedbackFormPage } from './pages/form/form';
import { AddonModFeedbackNonRespondentsPage } from './pages/non-respondents/non-respondents';
import { AddonModFeedbackCaptchaError, AddonModFeedbackProvider } from './providers/feedback';
import { AddonModFeedbackHelperProvider } from './providers/feedback-helper';
import { AddonModFeedbackOfflineProvider } from './providers/feedback-offline';
import { AddonModFeedbackSyncProvider } from './providers/feedback-sync';
import { AddonModFeedbackPushClickHandler } from './providers/push-click-handler';
import type { AddonModFeedbackPageResponses, AddonModFeedbackWSAttempt } from './providers/records';
import { AddonModFeedbackOfflineProviderForScripts } from './providers/feedback-offline-for-scripts';

/** Has every type of question, over five pages, and may be answered again. */
const TRIP = 'A feedback form';
/** Has one page, and is answered once. */
const COURSE = 'How is this course for you?';

describe('Questionnaires', () => {
    const tests = useActivities(AddonModFeedbackModule, TestStackModule);
    const syncNow = () => TestBed.inject(AddonModFeedbackSyncProvider).syncWaiting(tests.siteId);
    const getWaitingPages = async () =>
        (await TestBed.inject(AddonModFeedbackOfflineProviderForScripts).getAllFeedbackResponses())
            .map(({ page }) => page)
            .sort();

    /** The form as the user fills it in, by the names of the questions. Choices are numbers, ticked ones lists of them. */
    const openForm = async (name: string) => {
        const feedbacks = TestBed.inject(AddonModFeedbackProvider);
        const helper = TestBed.inject(AddonModFeedbackHelperProvider);
        const { id: cmId, instance, course } = await tests.getModule(name);
        const id = Number(instance);
        // The page does so too, for whoever loses the connection.
        await Promise.all([feedbacks.getItems(id), feedbacks.getFeedback(course!, cmId)]);

        const read = async (page: number) => {
            const { items } = await feedbacks.getPageItemsWithValues(id, page);

            return items.flatMap((item) => helper.getItemForm(item) ?? []);
        };

        return {
            id,
            read,
            send: async (page: number, answers: Record<string, string | number | number[]> = {}, goPrevious = false) => {
                const elements = await read(page);
                for (const [question, answer] of Object.entries(answers)) {
                    fill(
                        elements.find((element) => element.name === question)!,
                        answer,
                    );
                }
                const responses = helper.getPageItemsResponses(elements);
                const formHasErrors = elements.some(({ hasError, isEmpty }) => hasError || isEmpty);

                return feedbacks.processPage(id, page, responses, { goPrevious, formHasErrors, courseId: course!, cmId });
            },
        };
    };
    const fill = (element: AddonModFeedbackFormElement, answer: string | number | number[]) => {
        if (Array.isArray(answer)) {
            element.choices!.forEach((choice) => (choice.checked = answer.includes(choice.value)));
        } else {
            element.value = answer;
        }
    };

    /** What the site has of the student, by question; one record for each time. */
    const getHandedIn = async (name: string) => {
        const { instance } = await tests.getModule(name);
        const answer = (await tests.site.control.act('teacher', 'mod_feedback_get_responses_analysis', {
            feedbackid: instance,
            perpage: 500,
        })) as { attempts: AddonModFeedbackWSAttempt[]; anonattempts: AddonModFeedbackWSAttempt[] };

        return answer.attempts
            .filter(({ fullname }) => fullname === 'Amara Okafor')
            .map(({ responses }) => Object.fromEntries(responses.map(({ name: question, printval }) => [question, printval])));
    };
    /** How often the site has answers, whoever gave them. */
    const countHandedIn = async (feedbackid: number) => {
        const answer = await tests.site.control.act('teacher', 'mod_feedback_get_analysis', { feedbackid });

        return (answer as { completedcount: number }).completedcount;
    };
    const getWarnings = async (id: number) =>
        (await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModFeedbackProvider.COMPONENT, { activityId: id })).map(
            ({ warning, text }) => `${warning} ${text}`,
        );
    const answerElsewhere = async (id: number, page: number, responses: AddonModFeedbackPageResponses) =>
        tests.site.control.act('student', 'mod_feedback_process_page', {
            feedbackid: id,
            page,
            responses: Object.entries(responses).map(([name, value]) => ({ name, value })),
            goprevious: 0,
        });

    const CAME = { 'Did you come along?': 1 };

    it('arrive whole when the connection breaks between two pages', async () => {
        const form = await openForm(TRIP);
        setOnline(false);
        await form.send(0, CAME);
        await form.send(1, { 'Where do you live?': 'Here' });
        expect(await form.send(2, { 'What did you see?': [3] })).toMatchObject({ jumpto: 3, offline: true });
        setOnline(true);
        // The first page gets through, and makes the site's copy newer than the pages that are left.
        const feedbacks = TestBed.inject(AddonModFeedbackProvider);
        const sendPage = feedbacks.processPageOnline.bind(feedbacks);
        const online = vi
            .spyOn(feedbacks, 'processPageOnline')
            .mockImplementation((...args) => (args[1] ? Promise.reject(new Error('The connection broke.')) : sendPage(...args)));
        await syncNow().catch(() => undefined);
        expect(await getWaitingPages()).toEqual([1, 2]);

        online.mockRestore();
        await syncNow();
        expect([await getWaitingPages(), await getWarnings(form.id)]).toEqual([[], []]);
        await form.send(3, { 'What did the seal do?': 'It slept.' });
        await form.send(4);
        expect(await getHandedIn(TRIP)).toEqual([
            expect.objectContaining({
                'Where do you live?': 'Here',
                'What did you see?': 'A seal',
                'What did the seal do?': 'It slept.',
            }),
        ]);
    });

    it('ask offline only what the answers lead to, and drop what was answered before it turned out not to be asked', async () => {
        const form = await openForm(TRIP);
        setOnline(false);
        expect(await form.send(0)).toMatchObject({ jumpto: 0, completed: false });
        await form.send(0, CAME);
        await form.send(1);
        await form.send(2, { 'What did you see?': [1, 4], 'How many kilometres did you walk?': 12.5 });
        expect((await form.read(3)).map(({ name }) => name)).toEqual(['How good was the lunch?']);
        expect(await form.send(3, {}, true)).toMatchObject({ jumpto: 2 });

        await form.send(0, { 'Did you come along?': 2 });
        expect(await form.send(1)).toMatchObject({ jumpto: 3 });
        expect(await getWaitingPages()).toEqual([0, 1, 3]);
        await form.send(3);
        expect(await form.send(4, {}, true)).toMatchObject({ jumpto: 3, completed: false });
        setOnline(true);
        await syncNow();
        expect([await getWaitingPages(), await getHandedIn(TRIP)]).toEqual([[], []]);

        setOnline(false);
        expect(await form.send(4)).toMatchObject({ completed: true, offline: true });
        setOnline(true);
        await syncNow();
        const [answers, ...others] = await getHandedIn(TRIP);
        expect([answers['Did you come along?'], answers['What did you see?'], others]).toEqual(['No', undefined, []]);
    });

    it('ask offline no question that follows from another which is not asked any more', async () => {
        const pagebreak = { typ: 'pagebreak', name: '', presentation: '' };
        const ask = (name: string, onlyIf?: string[]) => ({ typ: 'textfield', name, presentation: '30|255', onlyIf });
        const items = [
            ask('Did you come?'),
            pagebreak,
            ask('Did you see a seal?', ['Did you come?', 'Yes']),
            pagebreak,
            ask('What did it do?', ['Did you see a seal?', 'Yes']),
            pagebreak,
            ask('Anything else?'),
        ];
        tests.site.control.changeModule(tests.site.control.findModule(TRIP), { settings: { items } });
        const form = await openForm(TRIP);
        setOnline(false);
        await form.send(0, { 'Did you come?': 'Yes' });
        await form.send(1, { 'Did you see a seal?': 'Yes' });
        await form.send(2, { 'What did it do?': 'It slept.' });

        expect(await form.send(0, { 'Did you come?': 'No' })).toMatchObject({ jumpto: 3 });
        expect(await form.send(3)).toMatchObject({ completed: true });
        setOnline(true);
        await syncNow();
        expect(await getHandedIn(TRIP)).toEqual([{ 'Did you come?': 'No', 'Anything else?': '' }]);
    });

    it('never make another number of what was typed', async () => {
        const form = await openForm(TRIP);
        const question = 'How many kilometres did you walk?';
        const getNumber = async () => (await form.read(2)).find(({ name }) => name === question);
        await form.send(0, CAME);
        setOnline(false);
        for (const [typed, kept] of [
            ['1.50', 1.5],
            ['0', 0],
            ['', ''],
            // It is a thousand to some.
            ['1,250', '1,250'],
            ['12 or 13', '12 or 13'],
        ]) {
            await form.send(2, { [question]: typed }, true);
            expect(await getNumber()).toMatchObject({ value: kept });
        }
        // Nobody hands that in.
        expect(await form.send(2)).toMatchObject({ jumpto: 2, completed: false });
    });

    it('keep newer answers from elsewhere, and give back those that were written here', async () => {
        const form = await openForm(TRIP);
        await form.send(0, CAME);
        await TestBed.inject(AddonModFeedbackSyncProvider).noteSeen(form.id, tests.siteId);
        setOnline(false);
        await form.send(1, { 'Where do you live?': 'In a tent' });
        const [{ id }] = await form.read(1);
        await answerElsewhere(form.id, 1, { [`textfield_${id}`]: 'On a boat' });
        await answerElsewhere(form.id, 1, {});
        await answerElsewhere(form.id, 1, {});
        setOnline(true);
        await syncNow();
        expect(await getWarnings(form.id)).toEqual([expect.stringMatching(/Newer answers were given elsewhere.*In a tent/s)]);
    });

    it('arrive, although an earlier request with one of their pages reached the site late', async () => {
        const form = await openForm(TRIP);
        const feedbacks = TestBed.inject(AddonModFeedbackProvider);
        const online = vi.spyOn(feedbacks, 'processPageOnline');
        await form.read(0);
        await form.send(0, CAME);
        const [[, , page]] = online.mock.calls;
        await TestBed.inject(AddonModFeedbackSyncProvider).noteSeen(form.id, tests.siteId);
        await feedbacks.getCurrentValues(form.id, { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork });
        setOnline(false);
        await form.send(1, { 'Where do you live?': 'In a tent' });
        // Each makes the site's copy a second newer.
        for (let late = 0; late < 3; late++) {
            await answerElsewhere(form.id, 0, page);
        }
        setOnline(true);
        await syncNow();
        expect([await getWaitingPages(), await getWarnings(form.id)]).toEqual([[], []]);
        expect((await form.read(1))[0].value).toBe('In a tent');
    });

    it('are not handed in while they are half-changed', async () => {
        const form = await openForm(TRIP);
        const isComplete = () => TestBed.inject(AddonModFeedbackProvider).isCompletedOffline(form.id);
        setOnline(false);
        await form.send(0, { 'Did you come along?': 2 });
        await form.send(1, { 'Where do you live?': 'Here' });
        await form.send(3);
        await form.send(4, { 'What should we do better?': 'Nothing' });
        expect(await isComplete()).toBe(true);
        await form.send(1, { 'Where do you live?': 'There' });
        expect(await isComplete()).toBe(false);
        setOnline(true);
        await syncNow();
        expect([await getWaitingPages(), await getHandedIn(TRIP)]).toEqual([[], []]);
        expect(await form.send(4)).toMatchObject({ completed: true });
        expect(await getHandedIn(TRIP)).toEqual([
            expect.objectContaining({ 'Where do you live?': 'There', 'What should we do better?': 'Nothing' }),
        ]);
    });

    it('are handed in once, also when the site’s reply is lost, and tell who came too late', async () => {
        const form = await openForm(COURSE);
        const count = async () => {
            const { completedcount } = await TestBed.inject(AddonModFeedbackProvider).getAnalysis(form.id);

            return completedcount;
        };
        tests.site.control.fail('truncated', 'mod_feedback_process_page', 1);
        expect(await form.send(0, { 'How is the pace?': 2 })).toMatchObject({ completed: true, offline: true });
        await syncNow();
        expect([await getWaitingPages(), await getWarnings(form.id), await count()]).toEqual([[], [], 18]);

        setOnline(false);
        await form.send(0, { 'How is the pace?': 3, 'Anything else?': 'Too late?' });
        setOnline(true);
        await syncNow();
        expect(await getWarnings(form.id)).toEqual([expect.stringMatching(/answered this already.*Too late\?/s)]);
    });

    it.each([true, false])(
        'are not handed in while a question is open that came to an earlier page (all offline: %s)',
        async (all) => {
            const module = await tests.getModule(COURSE);
            const change = (first: object) => {
                const ask = (name: string) => ({ typ: 'textfield', name, presentation: '30|255' });
                const items = [
                    { ...ask('Since when?'), ...first },
                    ask('Why?'),
                    { ...ask(''), typ: 'pagebreak' },
                    ask('And then?'),
                ];
                tests.site.control.changeModule(module.id, { settings: { items, isAnonymous: false } });
            };
            change({ typ: 'label' });
            const form = await openForm(COURSE);
            const end = () => form.send(1, { 'And then?': 'Nothing.' });
            setOnline(false);
            await form.send(0, { 'Why?': 'Because.' });
            if (all) {
                expect(await end()).toMatchObject({ completed: true });
            }

            change({ required: true });
            setOnline(true);
            if (all) {
                await syncNow();
            } else {
                expect(await end()).toMatchObject({ jumpto: 0, completed: false });
            }
            expect([await getWaitingPages(), await getHandedIn(COURSE)]).toEqual([[], []]);
            expect(await getWarnings(form.id)).toEqual([expect.stringMatching(/did not accept.*Because/s)]);
            const fixture = TestBed.createComponent(AddonModFeedbackFormPage);
            Object.entries({ module, courseId: module.course }).forEach(([name, value]) =>
                fixture.componentRef.setInput(name, value),
            );
            fixture.autoDetectChanges();
            const element = fixture.nativeElement as HTMLElement;
            await vi.waitUntil(() => element.textContent.includes('Since when?'));

            expect(await form.send(0, { 'Since when?': 'May' })).toMatchObject({ jumpto: 1 });
            expect(await form.send(1)).toMatchObject({ completed: true });
            expect(await getHandedIn(COURSE)).toEqual([{ 'Since when?': 'May', 'Why?': 'Because.', 'And then?': 'Nothing.' }]);
        },
    );

    it('are handed in again though they say the same as last time, and once, whatever becomes of the replies', async () => {
        const module = await tests.getModule(COURSE);
        const items = [{ typ: 'textfield', name: 'Why?', presentation: '30|255' }];
        tests.site.control.changeModule(module.id, { settings: { items, canRepeat: true } });
        const form = await openForm(COURSE);
        const before = await countHandedIn(form.id);
        const answer = { 'Why?': 'Because.' };
        await form.send(0, answer);
        for (const [failure, expected] of [
            ['cut', 2],
            ['truncated', 3],
        ] as const) {
            tests.site.control.fail(failure, 'mod_feedback_process_page', 1);
            expect(await form.send(0, answer)).toMatchObject({ offline: true });
            await syncNow();
            expect([await getWaitingPages(), await countHandedIn(form.id)]).toEqual([[], before + expected]);
        }
    });

    it.each([
        [false, 'cut'],
        [false, 'truncated'],
        [true, 'cut'],
        [true, 'truncated'],
    ] as const)(
        'are handed in once where a site does not tell what was answered without a name (may be repeated: %s, reply: %s)',
        async (canRepeat, failure) => {
            tests.site.control['site'].state.habits.add('strict');
            const ask = (name: string) => ({ typ: 'textfield', name, presentation: '30|255' });
            const items = [ask('Why?'), { ...ask(''), typ: 'pagebreak' }, ask('And then?')];
            const module = await tests.getModule(COURSE);
            tests.site.control.changeModule(module.id, { settings: { items, canRepeat, isAnonymous: true } });
            const form = await openForm(COURSE);
            const before = await countHandedIn(form.id);
            await form.send(0, { 'Why?': 'Because.' });
            tests.site.control.fail(failure, 'mod_feedback_process_page', 1);
            expect(await form.send(1, { 'And then?': 'Nothing.' })).toMatchObject({ completed: true, offline: true });
            await syncNow();
            expect([await getWaitingPages(), await getWarnings(form.id), await countHandedIn(form.id)]).toEqual([
                [],
                [],
                before + 1,
            ]);
        },
    );

    it('begin with what was handed in last for who answers again, also right after it and without a connection', async () => {
        const items = ['Why?', 'And then?'].map((name) => ({ typ: 'textfield', name, presentation: '30|255' }));
        tests.site.control.changeModule((await tests.getModule(COURSE)).id, { settings: { items, canRepeat: true } });
        const form = await openForm(COURSE);
        const read = async () => (await form.read(0)).map(({ value }) => value);
        await form.send(0, { 'Why?': 'Because.', 'And then?': "I don't know: a < b." });
        expect(await read()).toEqual(['Because.', "I don't know: a < b."]);
        await form.send(0, { 'Why?': 'For "fun".' });
        setOnline(false);
        expect(await read()).toEqual(['For "fun".', "I don't know: a < b."]);
    });

    it('keep the rest of a page whose captcha needs a connection, without handing it in', async () => {
        const module = await tests.getModule(COURSE);
        const items = [
            { typ: 'textfield', name: 'Why?', presentation: '30|255' },
            { typ: 'captcha', name: 'Are you a person?', presentation: '', required: true },
        ];
        tests.site.control.changeModule(module.id, { settings: { items } });
        const form = await openForm(COURSE);
        setOnline(false);
        await expect(form.send(0, { 'Why?': 'Because.', 'Are you a person?': 'a person' })).rejects.toThrow(
            AddonModFeedbackCaptchaError,
        );
        setOnline(true);
        await syncNow();
        expect(await getWaitingPages()).toEqual([]);
        expect((await form.read(0))[0].value).toBe('Because.');
        expect(await form.send(0, { 'Are you a person?': 'a person' })).toMatchObject({ completed: true });
    });

    it('are answered offline after a download, which itself answers nothing', async () => {
        const module = await tests.getModule(TRIP);
        await TestBed.inject(CoreCourseModulePrefetchDelegate).prefetchModule(module, module.course!);
        expect(tests.site.control.calls()).not.toContain('mod_feedback_process_page');
        setOnline(false);
        const form = await openForm(TRIP);
        expect(await form.send(0, CAME)).toMatchObject({ jumpto: 1 });
        expect(await TestBed.inject(AddonModFeedbackProvider).getResumePage(form.id)).toBe(1);
    });

    it('show offline what all answers come to, in each group, to a student who has answered', async () => {
        const form = await openForm(COURSE);
        expect(await form.send(0, { 'How is the pace?': 1 })).toMatchObject({ completed: true });
        const module = await tests.getModule(COURSE);
        await TestBed.inject(CoreCourseModulePrefetchDelegate).prefetchModule(module, module.course!);
        setOnline(false);
        const { groups } = await TestBed.inject(CoreGroupsProvider).getActivityGroupInfo(module.id);
        expect(groups.length).toBeGreaterThan(1);
        const read = ({ id }: { id: number }) =>
            TestBed.inject(AddonModFeedbackProvider).getAnalysis(form.id, { cmId: module.id, groupId: id });
        await expect(Promise.all(groups.map(read))).resolves.toBeDefined();
    });

    it('open from notifications about answers to them, and from no others', async () => {
        const handler = TestBed.inject(AddonModFeedbackPushClickHandler);
        const about = { notif: 1, brelvocomponent: 'mod_feedback', name: 'submission', site: tests.siteId };
        const cases = [about, { ...about, name: 'message' }, { ...about, name: 'grade' }, { ...about, notif: 0 }];
        const others = [{ ...about, brelvocomponent: 'mod_assign' }];
        expect(await Promise.all([...cases, ...others].map((entry) => handler.handles(entry)))).toEqual([
            true,
            true,
            false,
            false,
            false,
        ]);

        const open = vi.spyOn(TestBed.inject(CoreContentLinksHelperProvider), 'goInSite').mockResolvedValue();
        const { id } = await tests.getModule(TRIP);
        vi.spyOn(TestBed.inject(AddonModFeedbackProvider), 'getResponsesAnalysis').mockResolvedValue({
            attempts: [{ id: 7, courseid: 0, responses: [] }],
            totalattempts: 1,
            anonattempts: [],
            totalanonattempts: 0,
        });
        const contexturl = `${tests.site.url}/mod/feedback/show_entries.php?id=${id}`;
        await handler.handleClick({ ...about, contexturl });
        await handler.handleClick({ ...about, contexturl: `${contexturl}&showcompleted=7` });
        expect(open.mock.calls.map(([, page, params]) => [page, (params as { attempt?: { id: number } }).attempt?.id])).toEqual([
            ['AddonModFeedbackRespondentsPage', undefined],
            ['AddonModFeedbackAttemptPage', 7],
        ]);
    });

    it('list no longer who has just answered', async () => {
        const module = await tests.getModule(COURSE);
        tests.site.control.changeModule(module.id, { settings: { isAnonymous: false } });
        await logIn(tests.site.url, 'teacher');
        const open = async () => {
            const fixture = TestBed.createComponent(AddonModFeedbackNonRespondentsPage);
            Object.entries({ module, courseId: module.course }).forEach(([name, value]) =>
                fixture.componentRef.setInput(name, value),
            );
            fixture.autoDetectChanges();
            await vi.waitUntil(() => fixture.componentInstance['content'].isLoaded());

            return fixture.componentInstance['list']()!.entries;
        };
        const isListed = (entries: Awaited<ReturnType<typeof open>>) => entries().some(({ userid }) => userid === 2);
        expect(isListed(await open())).toBe(true);
        const id = Number(module.instance);
        const pace = (await TestBed.inject(AddonModFeedbackProvider).getItems(id)).find(
            ({ name }) => name === 'How is the pace?',
        )!;
        await answerElsewhere(id, 0, { [`${pace.typ}_${pace.id}`]: 2 });
        const entries = await open();
        await vi.waitUntil(() => !isListed(entries));
    });

    it('count those of the group that was chosen last, though another answer comes later', async () => {
        const module = await tests.getModule(COURSE);
        const all = Promise.withResolvers<void>();
        vi.spyOn(TestBed.inject(AddonModFeedbackProvider), 'getNonRespondents').mockImplementation(
            async (_id, { groupId = 0 } = {}) => {
                await (groupId ? undefined : all.promise);

                return { users: [], total: groupId || 200 };
            },
        );
        const fixture = TestBed.createComponent(AddonModFeedbackNonRespondentsPage);
        Object.entries({ module, courseId: module.course, group: 31 }).forEach(([name, value]) =>
            fixture.componentRef.setInput(name, value),
        );
        fixture.autoDetectChanges();
        const page = fixture.componentInstance;
        await vi.waitUntil(() => page['content'].isLoaded());
        const choosing = page['chooseGroup'](0);
        await page['chooseGroup'](32);
        all.resolve();
        await choosing;
        await fixture.whenStable();
        expect((fixture.nativeElement as HTMLElement).querySelector('h2')?.textContent).toContain('32');
    });

    it('say that they are answered also when what everybody did does not come', async () => {
        await (await openForm(COURSE)).send(0, { 'How is the pace?': 2 });
        tests.site.control.fail('cut', 'mod_feedback_get_analysis');
        const { element, screen } = await tests.open<AddonModFeedbackIndexComponent>(COURSE);
        expect(screen.loadError()).toBe('');
        expect(element.textContent).toContain('You have answered this already.');
        tests.site.control.behave();
        const press = (selector: string, text: string) =>
            [...element.querySelectorAll<HTMLElement>(selector)].find(({ textContent }) => textContent.includes(text))!.click();
        press('[role=tab]', 'Analysis');
        await vi.waitUntil(() => element.querySelector('core-load-error ion-button'));
        press('core-load-error ion-button', 'Try again');
        await vi.waitUntil(() => element.querySelector('core-chart'));
    });

    it('show those who have answered what everybody did, and keep nothing that was begun', async () => {
        const form = await openForm(COURSE);
        await form.send(0, { 'How is the pace?': 2 });
        const { drafts } = TestBed.inject(AddonModFeedbackOfflineProvider);
        const { instance } = await tests.getModule(COURSE);
        await drafts.put({ feedbackid: Number(instance), page: 0, responses: { 7: { value: 'Too' } } });
        const { element } = await tests.open<AddonModFeedbackIndexComponent>(COURSE);
        [...element.querySelectorAll<HTMLElement>('[role=tab]')]
            .find(({ textContent }) => textContent.includes('Analysis'))!
            .click();
        await vi.waitUntil(() => element.querySelector('core-chart'));
        await vi.waitFor(() => expect(element.textContent).toContain('Average: 2.5'));
        expect(await drafts.getAll({})).toEqual([]);
    });
});
