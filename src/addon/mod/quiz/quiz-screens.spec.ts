import { TestBed } from '@angular/core/testing';

import { AddonQbehaviourModule } from '@addon/qbehaviour/qbehaviour.module';
import { AddonQtypeEssayFiles } from '@addon/qtype/classes/essay-files';
import { AddonQtypeModule } from '@addon/qtype/qtype.module';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseNavigation } from '@core/course/opening/navigation';
import { getAnswersFromForm } from '@core/question/classes/question-html';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { DatabaseError } from '@device/databases';
import { CoreModals } from '@navigation/modals';
import { NAV_PAGE } from '@navigation/nav-controller';
import type { CoreScreen } from '@navigation/screen';
import { CoreFileProvider } from '@providers/file';
import { CoreSite } from '@providers/site';
import { CoreSiteClockProvider } from '@providers/site-clock';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { convertToElement } from '@providers/utils/dom-html';
import { useActivities } from '@testing/activities';
import { logIn } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';
import { TestStack, TestStackModule } from '@testing/stack';

import { AddonModQuizAccessRulesModule } from './accessrules/accessrules.module';
import type { AddonModQuizIndexComponent } from './components/index/index';
import { AddonModQuizQuestionsComponent } from './components/questions/questions';
import { AddonModQuizAttemptPage } from './pages/attempt/attempt';
import { AddonModQuizAttemptOpener } from './pages/player/attempt-opener';
import { AddonModQuizPlayerPage } from './pages/player/player';
import { AddonModQuizReviewPage } from './pages/review/review';
import { AddonModQuizReviewSummary } from './pages/review/review-summary';
import { AddonModQuizAccessTimeLimitComponent } from './accessrules/timelimit/form';
import { AddonModQuizEndings } from './providers/endings';
import { AddonModQuizProvider } from './providers/quiz';
import { AddonModQuizHelperProvider } from './providers/quiz-helper';
import { AddonModQuizOfflineProvider } from './providers/quiz-offline';
import { AddonModQuizSyncProvider } from './providers/quiz-sync';
import type { AddonModQuizAttemptWSData, AddonModQuizQuizWSData, AddonModQuizReview } from './providers/records';
import { AddonModQuizModule } from './quiz.module';

describe('The screens of quizzes', () => {
    const tests = useActivities(
        AddonModQuizModule,
        AddonModQuizAccessRulesModule,
        AddonQbehaviourModule,
        AddonQtypeModule,
        TestStackModule,
    );

    it.each([
        ['Do you know the tides?', 'Start the quiz', ''],
        ['The log of the voyage', 'Go on with your attempt', 'Overdue'],
        ['Birds, once a day', '', 'You must wait before you may re-attempt this quiz'],
        ['The winter exam', '', 'This quiz closed on'],
        ['The spring exam', '', 'The quiz will not be available until'],
    ])('say of "%s" what can be done', async (name, button, text) => {
        const { element } = await tests.open<AddonModQuizIndexComponent>(name);
        expect(element.querySelector('.addon-mod-quiz > ion-button')?.textContent?.trim() ?? '').toBe(button);
        await vi.waitFor(() => expect(element.textContent).toContain(text));
    });

    it('offer nothing that the app cannot do', async () => {
        tests.site.control.changeModule(tests.site.control.findModule('Do you know the tides?'), {
            settings: { preferredbehaviour: 'telepathy' },
        });
        const { element } = await tests.open<AddonModQuizIndexComponent>('Do you know the tides?');
        expect(element.querySelector('.addon-mod-quiz > ion-button')).toBeNull();
        await vi.waitFor(() => expect(element.textContent).toContain('(telepathy)'));
    });

    it('take no outcome for the grade where that is kept back', async () => {
        const { id, course } = await tests.getModule('Do you know the tides?');
        const outcomes = [{ id: 5, name: 'Reads a chart', scale: ['Not yet', 'Well'] }];
        const getGrade = () => TestBed.inject(AddonModQuizProvider).getGradeFromGradebook(course!, id, true);
        tests.site.control.changeModule(id, { settings: { outcomes } });
        await expect(getGrade()).resolves.toMatchObject({ graderaw: 8.5 });
        tests.site.control.changeModule(id, { settings: { keepsGrades: true } });
        await expect(getGrade()).rejects.toBeDefined();
    });

    it('open no attempt for those who went elsewhere while it was downloaded', async () => {
        const { controller } = TestBed.inject(TestStack);
        const [page, other] = [TestBed.inject(NAV_PAGE), { name: 'Other', params: {} }];
        controller.setShown([page]);
        const { element } = await tests.open<AddonModQuizIndexComponent>('Lights and buoys');
        const download = Promise.withResolvers<void>();
        vi.spyOn(TestBed.inject(CoreCourseModulePrefetchDelegate), 'prefetchModule').mockReturnValue(download.promise);
        const push = vi.spyOn(controller, 'push');
        const start = () => element.querySelector<HTMLElement>('.addon-mod-quiz > ion-button')!.click();
        start();
        await vi.waitUntil(() => element.querySelector('.addon-mod-quiz ion-spinner'));
        controller.setShown([page, other]);
        download.resolve();
        await vi.waitUntil(() => !element.querySelector('.addon-mod-quiz ion-spinner'));
        await controller.settled();
        expect(push).not.toHaveBeenCalled();

        controller.setShown([page]);
        start();
        await vi.waitFor(() => expect(push).toHaveBeenCalledOnce());
    });

    it('open an attempt with the site where there is no download, and not without it or without room for answers', async () => {
        const { controller } = TestBed.inject(TestStack);
        controller.setShown([TestBed.inject(NAV_PAGE)]);
        const { screen } = await tests.open<AddonModQuizIndexComponent>('Lights and buoys');
        const download = vi.spyOn(TestBed.inject(CoreCourseModulePrefetchDelegate), 'prefetchModule');
        const push = vi.spyOn(controller, 'push');
        download.mockRejectedValueOnce(new DatabaseError('Full', { fault: 'full' }));
        await screen['attemptQuiz']();
        download.mockRejectedValue(new Error('No copy'));
        screen.isOnline.set(false);
        await screen['attemptQuiz']();
        expect(push).not.toHaveBeenCalled();
        screen.isOnline.set(true);
        await screen['attemptQuiz']();
        expect(push).toHaveBeenCalledOnce();
    });

    it('show what came of an attempt that was begun while they were still coming back from the last one', async () => {
        const { controller } = TestBed.inject(TestStack);
        controller.setShown([TestBed.inject(NAV_PAGE)]);
        const { element, screen } = await tests.open<AddonModQuizIndexComponent>('Do you know the tides?');
        const shown = Promise.withResolvers<boolean>();
        const push = vi.spyOn(controller, 'push').mockReturnValue(shown.promise);
        element.querySelector<HTMLElement>('.addon-mod-quiz > ion-button')!.click();
        await vi.waitUntil(() => push.mock.calls.length);
        screen.ionViewDidEnter();
        await vi.waitUntil(() => screen.loaded());
        shown.resolve(true);
        await new Promise((resolve) => setTimeout(resolve));

        screen.ionViewDidEnter();
        expect(screen.loaded()).toBe(false);
        await vi.waitUntil(() => screen.loaded());
    });

    it.each(['Do you know the tides?', 'Lights and buoys'])(
        'lead those who go on with an attempt into no other one when it is over by then: %s',
        async (name) => {
            const { controller } = TestBed.inject(TestStack);
            const page = TestBed.inject(NAV_PAGE);
            controller.setShown([page]);
            const { instance } = await tests.getModule(name);
            const preflightdata = [{ name: 'confirmdatasaved', value: '1' }];
            const act = (method: string, params: object) =>
                tests.site.control.act('student', `mod_quiz_${method}`, { preflightdata, ...params });
            const { attempt } = (await act('start_attempt', { quizid: instance })) as { attempt: { id: number } };
            const { element } = await tests.open<AddonModQuizIndexComponent>(name);
            await act('process_attempt', { attemptid: attempt.id, finishattempt: 1 });
            const now = Date.now.bind(Date);
            vi.spyOn(Date, 'now').mockImplementation(() => now() + 60_000);
            const push = vi.spyOn(controller, 'push');
            element.querySelector<HTMLElement>('.addon-mod-quiz > ion-button')!.click();
            await vi.waitUntil(() => push.mock.calls.length);

            controller.setShown([{ name: 'Quiz', params: {} }, page]);
            const fixture = TestBed.createComponent(AddonModQuizPlayerPage);
            Object.entries(push.mock.lastCall![1] as object).forEach(([key, value]) => fixture.componentRef.setInput(key, value));
            fixture.autoDetectChanges();
            await vi.waitUntil(() => controller.pages().length === 1);
            const fresh = { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
            expect(await TestBed.inject(AddonModQuizProvider).getUserAttempts(Number(instance), fresh)).toHaveLength(1);
            expect(TestBed.inject(TestOverlays).toasts.at(-1)?.options.message).toContain('closed on the site');
        },
    );

    it('offer the start once the quiz has opened, to those who wait for it and to those who come back', async () => {
        const name = 'Do you know the tides?';
        const opens = Math.floor(Date.now() / 1000) + 3600;
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { timeopen: opens } });
        const { element } = await tests.open<AddonModQuizIndexComponent>(name);
        const hasButton = (screen: HTMLElement) => !!screen.querySelector('.addon-mod-quiz > ion-button');
        expect(hasButton(element)).toBe(false);
        const clock = vi.spyOn(Date, 'now').mockReturnValue(opens * 1000);
        const later = await tests.open<AddonModQuizIndexComponent>(name);
        await vi.waitUntil(() => hasButton(later.element));
        document.dispatchEvent(new Event('visibilitychange'));
        await vi.waitUntil(() => hasButton(element));
        clock.mockRestore();
    });

    it('ask for a password that was changed during an attempt, and bring the answers to the site with it', async () => {
        const name = 'The harbour master’s test';
        const { course, instance } = await tests.getModule(name);
        const ask = vi.spyOn(TestBed.inject(CoreModals), 'open').mockResolvedValue(undefined);
        ask.mockResolvedValueOnce({ quizpassword: 'seagull' });
        const fixture = TestBed.createComponent(AddonModQuizPlayerPage);
        fixture.componentRef.setInput('quizId', instance);
        fixture.componentRef.setInput('courseId', course);
        fixture.autoDetectChanges();
        const getChoice = () => (fixture.nativeElement as HTMLElement).querySelector<HTMLElement>('input[type=radio]');
        (await vi.waitUntil(getChoice))!.click();
        const changePassword = (password: string) =>
            tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { password } });
        changePassword('gannet');
        const player = fixture.componentInstance;
        // Who does not know it yet is not held up again and again.
        await player['autoSave'].saveNow();
        await vi.waitUntil(() => ask.mock.calls.length === 2);
        await player['autoSave'].saveNow();
        expect(player['autoSave'].hasFailed()).toBe(true);
        changePassword('seagull');
        await player['autoSave'].saveNow();
        expect(player['autoSave'].hasFailed()).toBe(false);

        changePassword('gannet');
        ask.mockResolvedValueOnce({ quizpassword: 'gannet' });
        await player['changePage'](-1);
        expect(player['summary']()?.[0].state).toBe('complete');
        expect(ask).toHaveBeenCalledTimes(3);
    });

    it('tell of an attempt also without what a teacher says to its grade', async () => {
        const name = 'Do you know the tides?';
        const { course, instance } = await tests.getModule(name);
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { feedback: [[0, 'Well done']] } });
        const { attempt } = (await tests.site.control.act('student', 'mod_quiz_start_attempt', { quizid: instance })) as {
            attempt: { id: number };
        };
        await tests.site.control.act('student', 'mod_quiz_process_attempt', { attemptid: attempt.id, finishattempt: 1 });
        const getFeedback = vi.spyOn(TestBed.inject(AddonModQuizProvider), 'getFeedbackForGrade');
        getFeedback.mockRejectedValue(new Error('Not stored'));
        const fixture = TestBed.createComponent(AddonModQuizAttemptPage);
        const inputs = { quizId: instance, courseId: course, attemptId: attempt.id };
        Object.entries(inputs).forEach(([key, value]) => fixture.componentRef.setInput(key, value));
        fixture.autoDetectChanges();
        await vi.waitFor(() => expect((fixture.nativeElement as HTMLElement).textContent).toContain('Handed in'));
        expect(getFeedback).toHaveBeenCalled();
    });

    it('show the page of a review that was chosen last, also when an older one is read anew', async () => {
        const { course, instance } = await tests.getModule('Do you know the tides?');
        const questions = [0, 1].map((page) => ({ slot: page + 1, page, type: 'telepathy', html: '' }));
        const getReview = (page = -1) =>
            ({
                attempt: { id: 1, state: 'finished' },
                questions: questions.filter((question) => page < 0 || question.page === page),
            }) as unknown as AddonModQuizReview;
        const read = vi
            .spyOn(TestBed.inject(AddonModQuizProvider), 'getAttemptReview')
            .mockImplementation(async (_id, options) => getReview(options?.page));
        const fixture = TestBed.createComponent(AddonModQuizReviewPage);
        const inputs = { quizId: instance, courseId: course, attemptId: 1, page: 0 };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        const element = fixture.nativeElement as HTMLElement;
        await vi.waitUntil(() => element.textContent.includes('Question 1'));

        const older = Promise.withResolvers<AddonModQuizReview>();
        read.mockImplementation((_id, options) =>
            options?.page === 0 ? older.promise : Promise.resolve(getReview(options?.page)),
        );
        read.mockClear();
        const refreshing = fixture.componentInstance['refresh']();
        await vi.waitUntil(() => read.mock.calls.some(([, options]) => options?.page === 0));
        await fixture.componentInstance['changePage'](1);
        older.resolve(getReview(0));
        await refreshing;
        await fixture.whenStable();
        await vi.waitFor(() => expect(element.textContent).toContain('Question 2'));
    });

    it('show a review as soon as a link tells that there is more to see, and ask for it once', async () => {
        const { course, id, instance } = await tests.getModule('Birds, once a day');
        const quizzes = TestBed.inject(AddonModQuizProvider);
        const [{ id: attemptId }] = await quizzes.getUserAttempts(Number(instance));
        const { control } = tests.site;
        control.changeModule(id, { settings: { hasReview: false } });
        await expect(quizzes.getAttemptReview(attemptId)).rejects.toMatchObject({ errorcode: 'noreview' });
        control.changeModule(id, { settings: { hasReview: true } });
        control.forgetRequests();
        const open = vi.spyOn(TestBed.inject(CoreContentLinksHelperProvider), 'goInSite').mockResolvedValue(undefined);
        await TestBed.inject(AddonModQuizHelperProvider).handleReviewLink(undefined, attemptId, undefined, course);
        const fixture = TestBed.createComponent(AddonModQuizReviewPage);
        const inputs = open.mock.calls[0][2] as Record<string, unknown>;
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        await vi.waitFor(() => expect((fixture.nativeElement as HTMLElement).textContent).toMatch(/Grade.* out of /));
        await vi.waitUntil(() => control.calls().includes('mod_quiz_view_attempt_review'));
        expect(control.calls().filter((call) => call === 'mod_quiz_get_attempt_review')).toHaveLength(1);
    });

    it('show a teacher what became of an attempt, as far as the learner may see it', async () => {
        const { course, instance } = await tests.getModule('Birds, once a day');
        const { attempts } = (await tests.site.control.act('student', 'mod_quiz_get_user_attempts', { quizid: instance })) as {
            attempts: { id: number }[];
        };
        await logIn(tests.site.url, 'teacher');
        const fixture = TestBed.createComponent(AddonModQuizReviewPage);
        const inputs = { quizId: instance, courseId: course, attemptId: attempts[0].id };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        await vi.waitFor(() => expect((fixture.nativeElement as HTMLElement).textContent).toMatch(/Grade.* out of /));
    });

    /** Answers the first question of an attempt that is made online. */
    const answer = async () => {
        const stack = TestBed.inject(TestStack);
        const [page, quiz] = [TestBed.inject(NAV_PAGE), { name: 'Quiz', params: {} }];
        const { course, instance } = await tests.getModule('Do you know the tides?');
        const fixture = TestBed.createComponent(AddonModQuizPlayerPage);
        fixture.componentRef.setInput('quizId', instance);
        fixture.componentRef.setInput('courseId', course);
        stack.hooks = { [page.name]: fixture.componentInstance };
        stack.controller.setShown([quiz, page]);
        fixture.autoDetectChanges();
        const element = fixture.nativeElement as HTMLElement;
        await vi.waitUntil(() => element.querySelector('input[type=radio]'));
        element.querySelector<HTMLElement>('input[type=radio]')!.click();

        return { fixture, page, stack };
    };

    it.each([
        ['the device keeps them', () => undefined, false],
        ['the site forbids that', () => vi.spyOn(CoreSite.prototype, 'isOfflineDisabled').mockReturnValue(true), true],
        [
            'the device is full',
            () => vi.spyOn(TestBed.inject(AddonModQuizOfflineProvider), 'keepAnswers').mockRejectedValue(new Error('Full')),
            true,
        ],
    ])(
        'ask those who leave answers that the site does not take only if they would be lost: %s',
        async (_case, prepare, isAsked) => {
            const { page, stack } = await answer();
            const overlays = TestBed.inject(TestOverlays);
            tests.site.control.fail('error500', 'mod_quiz_process_attempt');
            prepare();
            const leaving = stack.controller.leave(page);
            if (isAsked) {
                await (await overlays.nextAlert()).press('Cancel');
            }
            expect([await leaving, overlays.alerts.length]).toEqual([!isAsked, Number(isAsked)]);
        },
    );

    it('turn the page though the line was gone for a moment', async () => {
        const { fixture } = await answer();
        const handIn = vi.spyOn(TestBed.inject(AddonModQuizProvider), 'processAttempt');
        setOnline(false);
        const turning = fixture.componentInstance['changePage'](1);
        await vi.waitUntil(() => handIn.mock.settledResults[0]?.type === 'rejected');
        setOnline(true);
        window.dispatchEvent(new Event('online'));
        await turning;
        expect(TestBed.inject(TestOverlays).alerts).toEqual([]);
        expect(fixture.componentInstance['play']()?.attempt.currentpage).toBe(1);
    });

    it.each([
        ['nothing but the hand-in once the time is up', -2, []],
        ['what counts also when it comes after the end, in the last seconds', 2, ['mod_quiz_process_attempt']],
    ])('send, when the app is left, %s', async (_case, left, expected) => {
        const { fixture } = await answer();
        fixture.componentInstance['takeEnd'](Math.floor(Date.now() / 1000) + left);
        tests.site.control.forgetRequests();
        vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
        document.dispatchEvent(new Event('visibilitychange'));
        await fixture.componentInstance['autoSave'].saveNow();
        expect(tests.site.control.calls().filter((name) => /_(save|process)_attempt/.test(name))).toEqual(expected);
    });

    /** Has the time for an attempt be up since a moment ago. */
    const runOut = (player: AddonModQuizPlayerPage, wasAsked: boolean) => {
        const { attempt, quiz } = player['play']()!;
        const timeclose = Math.floor(Date.now() / 1000) - 3;
        tests.site.control.changeModule(quiz.coursemodule, { settings: { timeclose } });
        player['takeEnd'](timeclose);
        if (wasAsked) {
            TestBed.inject(AddonModQuizEndings).noteAsked(attempt.id, tests.siteId);
        }

        return attempt;
    };

    it.each([
        ['at once where the site was asked for the end a moment ago', 'autosubmit', 'asked', [true]],
        ['at once where the site would give them up', 'autoabandon', 'unheard', [true]],
        ['at once when their user did so before', 'autosubmit', 'handed in', [true]],
        ['by the question whether there is more time', 'autosubmit', 'unheard', [false]],
        ['after that question, where the site leaves it to their user', 'graceperiod', 'unheard', [false, true]],
    ])('hand in the last answers %s', async (_case, overduehandling, before, expected) => {
        const name = 'Do you know the tides?';
        tests.site.control.changeModule(tests.site.control.findModule(name), {
            settings: { overduehandling, graceperiod: 3600 },
        });
        const { fixture, stack } = await answer();
        const player = fixture.componentInstance;
        const attempt = runOut(player, before === 'asked');
        player['wasHandedIn'] = before === 'handed in';
        const process = vi.spyOn(TestBed.inject(AddonModQuizProvider), 'processAttemptOnline');
        await player['endByTime']();
        expect(process.mock.calls.map(([, , , handIn]) => !!handIn?.finish)).toEqual(expected);
        await vi.waitUntil(() => stack.names.length === 1);
        const { questions } = (await tests.site.control.act('student', 'mod_quiz_get_attempt_review', {
            attemptid: attempt.id,
        })) as AddonModQuizReview;
        expect(questions.map(({ html }) => html).join('')).toContain('checked');
    });

    it.each(['asked', 'unheard'])(
        'lead on at once when the time is up, however long the site takes to show a review (%s)',
        async (before) => {
            const { fixture, stack } = await answer();
            const player = fixture.componentInstance;
            runOut(player, before === 'asked');
            vi.spyOn(TestBed.inject(AddonModQuizProvider), 'getAttemptReview').mockReturnValue(new Promise(() => undefined));
            void player['endByTime']();
            await vi.waitUntil(() => stack.names.length === 1);
        },
    );

    it.each([true, false])(
        'let those who go back when the time is up see what came of the attempt (asked before: %s)',
        async (wasAsked) => {
            const { fixture, page, stack } = await answer();
            const handIn = Promise.withResolvers<void>();
            const quizzes = TestBed.inject(AddonModQuizProvider);
            const process = wasAsked
                ? vi.spyOn(quizzes, 'processAttempt').mockReturnValue(handIn.promise)
                : vi.spyOn(quizzes, 'processAttemptOnline').mockImplementation(() => handIn.promise.then(() => 'finished'));
            if (wasAsked) {
                TestBed.inject(AddonModQuizEndings).noteAsked(fixture.componentInstance['play']()!.attempt.id, tests.siteId);
            }
            fixture.componentInstance['takeEnd'](1);
            void fixture.componentInstance['endByTime']();
            const leaving = stack.controller.leave(page);
            await vi.waitUntil(() => process.mock.calls.length);
            handIn.resolve();
            expect(await leaving).toBe(true);
            expect([stack.names, process.mock.calls.length]).toEqual([['Quiz'], 1]);
        },
    );

    it('ask the site whether the time is up although what was handed in before is stuck', async () => {
        const { fixture } = await answer();
        const player = fixture.componentInstance;
        const quizzes = TestBed.inject(AddonModQuizProvider);
        const turnPage = vi.spyOn(quizzes, 'processAttempt').mockReturnValue(new Promise(() => undefined));
        void player['changePage'](1);
        await vi.waitUntil(() => turnPage.mock.calls.length);
        vi.spyOn(TestBed.inject(CoreSiteClockProvider), 'isKnown').mockReturnValue(false);
        const ask = vi.spyOn(quizzes, 'processAttemptOnline');
        void player['endByTime']();
        await vi.waitFor(() => expect(ask).toHaveBeenCalled());
    });

    it.each([
        [300, false],
        [100, true],
    ])('give up what is lost in time to send it again, with %i seconds left: %s', async (left, isUrgent) => {
        const { fixture } = await answer();
        const player = fixture.componentInstance;
        player['takeEnd'](Math.floor(Date.now() / 1000) + left);
        const write = vi.spyOn(CoreSite.prototype, 'write');
        await player['autoSave'].saveNow();
        await player['changePage'](1);
        const getWay = (name: string) => write.mock.calls.find(([method]) => method === name)?.[2];
        expect(getWay('mod_quiz_save_attempt')).toEqual({ isUrgent });
        expect(getWay('mod_quiz_process_attempt')).toEqual({ isUrgent });
    });

    it('hand in and close an attempt also if the device never stores anything of it', async () => {
        const { fixture, stack } = await answer();
        vi.spyOn(TestBed.inject(AddonModQuizOfflineProvider), 'keepAnswers').mockReturnValue(new Promise(() => undefined));
        void fixture.componentInstance['finishAttempt']();
        await (await TestBed.inject(TestOverlays).nextAlert()).press('OK');
        await vi.waitUntil(() => stack.names.length === 1);
    });

    it('offer to go on with an attempt that a busy site began only once people had gone back', async () => {
        const name = 'Do you know the tides?';
        const { element, module } = await tests.open<AddonModQuizIndexComponent>(name);
        const quizzes = TestBed.inject(AddonModQuizProvider);
        const start = quizzes.startAttempt.bind(quizzes);
        const busy = Promise.withResolvers<void>();
        const starting = vi.spyOn(quizzes, 'startAttempt').mockImplementation(async (...args) => {
            await busy.promise;

            return start(...args);
        });
        const fixture = TestBed.createComponent(AddonModQuizPlayerPage);
        fixture.componentRef.setInput('quizId', module.instance);
        fixture.componentRef.setInput('courseId', module.course);
        fixture.autoDetectChanges();
        await vi.waitUntil(() => starting.mock.calls.length);
        fixture.destroy();
        busy.resolve();
        const getButton = () => element.querySelector('.addon-mod-quiz > ion-button')?.textContent;
        await vi.waitFor(() => expect(getButton()).toContain('Go on with your attempt'));
    });

    it.each([
        ['begun', 'Go on with your attempt', 'In progress'],
        ['ended', '', 'Finished'],
    ])('tell without a line of an attempt that the site has just %s', async (what, button, state) => {
        const name = 'Ten minutes of knots';
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { attempts: 1 } });
        const { fixture, module } = await tests.open<AddonModQuizIndexComponent>(name);
        fixture.destroy();
        const quizzes = TestBed.inject(AddonModQuizProvider);
        const quiz = await quizzes.getQuiz(module.course!, module.id);
        const play = {
            attempt: await quizzes.startAttempt(quiz.id),
            offline: false,
            preflightData: {},
            quiz,
            siteId: tests.siteId,
        };
        if (what === 'ended') {
            // Whoever goes on with an attempt has just read the list.
            await quizzes.getUserAttempts(quiz.id);
            await quizzes.processAttempt(play, {}, { finish: true });
            await quizzes.invalidateAllQuizData(quiz.id, quiz.course, play.attempt.id);
        }
        setOnline(false);
        const { element } = await tests.open<AddonModQuizIndexComponent>(name);
        expect(element.querySelector('.addon-mod-quiz > ion-button')?.textContent?.trim() ?? '').toBe(button);
        expect(element.querySelector('ion-list')?.textContent).toContain(state);
    });

    it('tell without a line that an attempt is over which the site ended when it was asked for more time', async () => {
        const name = 'Do you know the tides?';
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { attempts: 1 } });
        (await tests.open<AddonModQuizIndexComponent>(name)).fixture.destroy();
        const { fixture } = await answer();
        const player = fixture.componentInstance;
        const timeclose = Math.floor(Date.now() / 1000) - 3;
        tests.site.control.changeModule(player['play']()!.quiz.coursemodule, { settings: { timeclose } });
        player['takeEnd'](timeclose);
        await player['endByTime']();
        setOnline(false);
        const { element } = await tests.open<AddonModQuizIndexComponent>(name);
        expect(element.querySelector('.addon-mod-quiz > ion-button')).toBeNull();
        expect(element.querySelector('ion-list')?.textContent).toContain('Finished');
    });

    it('save answers on the way until the end that the site knows, also if more time was granted before the start', async () => {
        const name = 'Ten minutes of knots';
        const change = (timelimit: number) =>
            tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { timelimit } });
        change(1);
        const { course, id, instance } = await tests.getModule(name);
        const { id: quizid } = await TestBed.inject(AddonModQuizProvider).getQuiz(course!, id);
        change(600);
        await tests.site.control.act('student', 'mod_quiz_start_attempt', { quizid });
        const fixture = TestBed.createComponent(AddonModQuizPlayerPage);
        fixture.componentRef.setInput('quizId', instance);
        fixture.componentRef.setInput('courseId', course);
        fixture.autoDetectChanges();
        await vi.waitUntil(() => fixture.componentInstance['endTime']());
        expect(fixture.componentInstance['answers']['getSaveDelay']()).toBe(10);
    });

    it('promise before the start no more time than is left until the quiz closes', async () => {
        const name = 'Ten minutes of knots';
        const change = (settings: Record<string, unknown>) =>
            tests.site.control.changeModule(tests.site.control.findModule(name), { settings });
        change({ timelimit: 7200, timeclose: 0 });
        const { course, id, instance } = await tests.getModule(name);
        await TestBed.inject(AddonModQuizProvider).getQuiz(course!, id);
        change({ timeclose: Math.floor(Date.now() / 1000) + 3630 });
        const ask = vi.spyOn(TestBed.inject(CoreModals), 'open').mockResolvedValue(undefined);
        const fixture = TestBed.createComponent(AddonModQuizPlayerPage);
        fixture.componentRef.setInput('quizId', instance);
        fixture.componentRef.setInput('courseId', course);
        fixture.autoDetectChanges();
        await vi.waitUntil(() => ask.mock.calls.length);

        const dialog = TestBed.createComponent(AddonModQuizAccessTimeLimitComponent);
        const getQuiz = () => (ask.mock.lastCall![1] as { quiz: AddonModQuizQuizWSData }).quiz;
        const read = () => {
            dialog.componentRef.setInput('quiz', getQuiz());
            dialog.detectChanges();

            return (dialog.nativeElement as HTMLElement).textContent;
        };
        expect(read()).toContain('The time for this attempt is 1 hour.');
        // A teacher tries what has closed.
        const closed = { ...getQuiz(), timeclose: getQuiz().timeclose! - 7200 };
        await expect(
            TestBed.inject(AddonModQuizHelperProvider).getPreflightData({ quiz: closed, preflightData: {} }),
        ).rejects.toBeDefined();
        expect(read()).toContain('The time for this attempt is 2 hours.');
    });

    const openOfflineAttempt = async () => {
        const stack = TestBed.inject(TestStack);
        const name = 'Ten minutes of knots';
        const change = (settings: Record<string, unknown>) =>
            tests.site.control.changeModule(tests.site.control.findModule(name), { settings });
        const { course, instance } = await tests.getModule(name);
        await tests.site.control.act('student', 'mod_quiz_start_attempt', { quizid: instance });
        change({ allowofflineattempts: true });
        const fixture = TestBed.createComponent(AddonModQuizPlayerPage);
        fixture.componentRef.setInput('quizId', instance);
        fixture.componentRef.setInput('courseId', course);
        stack.controller.setShown([{ name: 'Quiz', params: {} }, TestBed.inject(NAV_PAGE)]);
        vi.spyOn(TestBed.inject(CoreModals), 'open').mockResolvedValue({ confirmdatasaved: 1 } as never);
        // When it was opened, the site could not be asked.
        tests.site.control.fail('error500', 'mod_quiz_process_attempt', 1);
        fixture.autoDetectChanges();
        await vi.waitUntil(() => (fixture.nativeElement as HTMLElement).querySelector('input'));
        await vi.waitUntil(() => tests.site.control.calls().includes('mod_quiz_process_attempt'));
        change({ allowofflineattempts: true, timeclose: Math.floor(Date.now() / 1000) - 1 });

        return { fixture, instance, stack };
    };

    it('end an attempt that is made offline when its time is up, also if nothing was answered and the time was not known', async () => {
        const { fixture, stack } = await openOfflineAttempt();
        await fixture.componentInstance['endByTime']();
        await vi.waitUntil(() => stack.names.length === 1);
    });

    it('hold back nothing for those who leave while an attempt that was made offline is sent', async () => {
        const { fixture, instance } = await openOfflineAttempt();
        const sync = TestBed.inject(AddonModQuizSyncProvider);
        vi.spyOn(sync, 'syncActivity').mockImplementation(async () => {
            fixture.destroy();
            throw new Error('The site is silent.');
        });
        await fixture.componentInstance['endByTime']();
        expect(TestBed.inject(CoreSyncProvider).isBlocked(sync.itemComponent, instance)).toBe(false);
    });

    const show = async (name = 'Do you know the tides?') => {
        const { course, instance } = await tests.getModule(name);
        const fixture = TestBed.createComponent(AddonModQuizPlayerPage);
        fixture.componentRef.setInput('quizId', instance);
        fixture.componentRef.setInput('courseId', course);
        fixture.autoDetectChanges();

        return { element: fixture.nativeElement as HTMLElement, quizId: Number(instance) };
    };
    const isWaiting = (quizId: number) => TestBed.inject(AddonModQuizSyncProvider).hasDataToSync(quizId);

    it('bring a photo that was left of an attempt, also if another device has moved on to another page since', async () => {
        const name = 'Every kind of question';
        const { course, id } = await tests.getModule(name);
        const quizzes = TestBed.inject(AddonModQuizProvider);
        const quiz = await quizzes.getQuiz(course!, id);
        const { attempt } = (await tests.site.control.act('student', 'mod_quiz_start_attempt', { quizid: quiz.id })) as {
            attempt: AddonModQuizAttemptWSData;
        };
        const page = 3;
        const fresh = { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const readEssay = async () => (await quizzes.getAttemptData(attempt.id, page, {}, fresh)).questions[0];
        const essay = await readEssay();
        const helper = TestBed.inject(CoreQuestionHelperProvider);
        const owner = { component: AddonModQuizProvider.COMPONENT, componentId: quiz.coursemodule, siteId: tests.siteId };
        await TestBed.inject(CoreFileProvider).writeFile(`${helper.getQuestionFolder(essay, owner)}/chart.jpg`, 'chart');
        const fields = helper.getAnswersFromForm(convertToElement(essay.html));
        const files = { online: [], offline: 1, stored: [{ filename: 'chart.jpg', filesize: 5 }], removed: [] };
        const play = {
            quiz,
            attempt: { ...attempt, currentpage: page },
            preflightData: {},
            offline: false,
            siteId: tests.siteId,
        };
        await TestBed.inject(AddonModQuizOfflineProvider).keepAnswers(
            play,
            { ...fields, [`q${attempt.uniqueid}:${essay.slot}_attachments_offline`]: JSON.stringify(files) },
            [fields],
        );

        await tests.site.control.act('student', 'mod_quiz_view_attempt', { attemptid: attempt.id, page: 1 });
        await show(name);
        await vi.waitUntil(async () => !(await isWaiting(quiz.id)));
        expect(helper.getResponseFileAreaFiles(await readEssay(), 'attachments')).toMatchObject([{ filename: 'chart.jpg' }]);
    });

    describe('bring what the site has not got of an attempt that is made online', () => {
        beforeEach(async () => {
            const { element, quizId } = await show();
            (await vi.waitUntil(() => element.querySelector<HTMLElement>('input[type=radio]')))!.click();
            await vi.waitUntil(() => isWaiting(quizId));
            await tests.restart();
        });

        it('before they show it again, also when a request gets lost', async () => {
            tests.site.control.fail('error500', 'mod_quiz_process_attempt', 1);
            const { element, quizId } = await show();
            const choice = await vi.waitUntil(() => element.querySelector<HTMLInputElement>('input[type=radio]'));
            expect(choice!.checked).toBe(true);
            expect(await isWaiting(quizId)).toBe(false);
        });

        it('with its page, if the site did not take it before', async () => {
            tests.site.control.fail('error500', 'mod_quiz_process_attempt');
            const { element, quizId } = await show();
            const choice = await vi.waitUntil(() => element.querySelector<HTMLInputElement>('input[type=radio]'));
            expect(choice!.checked).toBe(true);
            await vi.waitUntil(async () => !(await isWaiting(quizId)));
            expect(tests.site.control.calls()).toContain('mod_quiz_save_attempt');
        });

        it('while they cannot show it', async () => {
            tests.site.control.fail('error500', 'mod_quiz_get_attempt_data');
            const { element, quizId } = await show();
            await vi.waitUntil(() => element.querySelector('core-load-error'));
            tests.site.control.behave();
            await TestBed.inject(AddonModQuizSyncProvider).syncActivity(quizId);
            expect(await isWaiting(quizId)).toBe(false);
        });
    });

    it('leave the countdown, and so the questions below it, in their place when the site tells its time', async () => {
        const { course, instance } = await tests.getModule('Ten minutes of knots');
        await tests.site.control.act('student', 'mod_quiz_start_attempt', { quizid: instance });
        const quizzes = TestBed.inject(AddonModQuizProvider);
        const process = quizzes.processAttemptOnline.bind(quizzes);
        const seen = Promise.withResolvers<void>();
        vi.spyOn(quizzes, 'processAttemptOnline').mockImplementation((...args) => seen.promise.then(() => process(...args)));
        const fixture = TestBed.createComponent(AddonModQuizPlayerPage);
        fixture.componentRef.setInput('quizId', instance);
        fixture.componentRef.setInput('courseId', course);
        fixture.autoDetectChanges();
        const getTimer = () => (fixture.nativeElement as HTMLElement).querySelector('core-timer');
        const timer = await vi.waitUntil(getTimer);
        const learn = vi.spyOn(TestBed.inject(CoreSiteClockProvider), 'noteChange');
        seen.resolve();
        await vi.waitUntil(() => learn.mock.calls.length);
        await fixture.whenStable();
        expect(getTimer()).toBe(timer);
    });

    it.each([
        ['ends', 'autosubmit'],
        ['gives up', 'autoabandon'],
        ['has its learner hand in', 'graceperiod'],
    ])(
        'keep the last answers at hand when a site that is asked for its time %s the attempt without them',
        async (_case, overduehandling) => {
            const stack = TestBed.inject(TestStack);
            const name = 'Do you know the tides?';
            const { course, instance } = await tests.getModule(name);
            const fixture = TestBed.createComponent(AddonModQuizPlayerPage);
            fixture.componentRef.setInput('quizId', instance);
            fixture.componentRef.setInput('courseId', course);
            stack.controller.setShown([{ name: 'Quiz', params: {} }, TestBed.inject(NAV_PAGE)]);
            fixture.autoDetectChanges();
            const getChoice = () => (fixture.nativeElement as HTMLElement).querySelector<HTMLElement>('input[type=radio]');
            (await vi.waitUntil(getChoice))!.click();
            vi.spyOn(TestBed.inject(CoreSiteClockProvider), 'isKnown').mockReturnValue(false);
            const timeclose = Math.floor(Date.now() / 1000) - 5;
            tests.site.control.changeModule(tests.site.control.findModule(name), {
                settings: { timeclose, latest: 0, overduehandling, graceperiod: 3600 },
            });
            await fixture.componentInstance['endByTime']();
            await vi.waitUntil(() => stack.names.length === 1);
            const sync = TestBed.inject(CoreSyncProvider);
            const place = { activityId: instance };
            await vi.waitFor(async () =>
                expect(await sync.getRefusedWork(AddonModQuizProvider.COMPONENT, place)).toHaveLength(1),
            );
        },
    );

    it('show above the questions of an attempt what became of its own answers, and of others on the page of the quiz', async () => {
        const name = 'Do you know the tides?';
        const { instance } = await tests.getModule(name);
        const quizzes = TestBed.inject(AddonModQuizProvider);
        const begin = async () => (await quizzes.startAttempt(Number(instance))).id;
        const earlier = await begin();
        await tests.site.control.act('student', 'mod_quiz_process_attempt', { attemptid: earlier, finishattempt: 1 });
        const later = await begin();
        const sync = TestBed.inject(CoreSyncProvider);
        for (const [attempt, warning] of [
            [earlier, 'Too late'],
            [later, 'Answered elsewhere'],
        ] as const) {
            const place = { itemId: quizzes.getNoticeItem(attempt), activityId: instance! };
            await sync.addNotice({ component: AddonModQuizProvider.COMPONENT, ...place, warning });
        }
        const read = (element: HTMLElement) =>
            [...element.querySelectorAll('.core-refused-work-warning')].map(({ textContent }) => textContent.trim());
        const { element } = await show(name);
        await vi.waitFor(() => expect(read(element)).toEqual(['Answered elsewhere']));
        const quiz = await tests.open(name);
        await vi.waitFor(() => expect(read(quiz.element)).toEqual(['Too late', 'Answered elsewhere']));
    });

    it('close an attempt that was handed in although the answer to that got lost', async () => {
        const stack = TestBed.inject(TestStack);
        const page = TestBed.inject(NAV_PAGE);
        const { course, instance } = await tests.getModule('Do you know the tides?');
        const fixture = TestBed.createComponent(AddonModQuizPlayerPage);
        fixture.componentRef.setInput('quizId', instance);
        fixture.componentRef.setInput('courseId', course);
        stack.controller.setShown([{ name: 'Quiz', params: {} }, page]);
        fixture.autoDetectChanges();
        await vi.waitUntil(() => (fixture.nativeElement as HTMLElement).querySelector('input[type=radio]'));
        // Nor can it be asked at first.
        tests.site.control.fail('truncated', 'mod_quiz_process_attempt', 1);
        tests.site.control.fail('error500', 'mod_quiz_get_user_attempts', 1);
        const finish = async () => {
            const finished = fixture.componentInstance['finishAttempt']();
            await (await overlays.nextAlert()).press('OK');
            await finished;
        };
        const overlays = TestBed.inject(TestOverlays);
        await finish();
        expect(stack.names).toHaveLength(2);
        await (await overlays.nextAlert()).press('OK');
        await finish();
        await vi.waitUntil(() => stack.names.length === 1);
        expect(overlays.alerts.at(-1)?.isOpen).toBe(false);
    });

    it('have all of an open attempt after the answer that proves it can be gone on with', async () => {
        const { course, id } = await tests.getModule('Do you know the tides?');
        const quiz = await TestBed.inject(AddonModQuizProvider).getQuiz(course!, id);
        await tests.site.control.act('student', 'mod_quiz_start_attempt', { quizid: quiz.id });
        const { access, page } = await TestBed.inject(AddonModQuizAttemptOpener).open(quiz, tests.siteId, {
            isGone: false,
        } as CoreScreen);
        await access;
        const asked = tests.site.control.calls();

        expect(page?.questions).not.toHaveLength(0);
        expect(asked.filter((name) => /^mod_quiz_get_attempt_/.test(name)).sort()).toEqual([
            'mod_quiz_get_attempt_access_information',
            'mod_quiz_get_attempt_data',
        ]);
    });

    it('begin with what was read of them seconds ago, and ask again once the site refuses that', async () => {
        const { course, id } = await tests.getModule('Do you know the tides?');
        const quizzes = TestBed.inject(AddonModQuizProvider);
        const quiz = await quizzes.getQuiz(course!, id);
        await Promise.all([quizzes.getQuizAccessInformation(quiz.id), quizzes.getUserAttempts(quiz.id)]);
        const open = () => TestBed.inject(AddonModQuizAttemptOpener).open(quiz, tests.siteId, { isGone: false } as CoreScreen);
        tests.site.control.changeModule(id, { settings: { password: 'seagull' } });
        tests.site.control.forgetRequests();
        await expect(open()).rejects.toMatchObject({ errorcode: 'passworderror' });
        expect(tests.site.control.calls()[0]).toBe('mod_quiz_start_attempt');

        vi.spyOn(TestBed.inject(AddonModQuizHelperProvider), 'getPreflightData').mockResolvedValue({ quizpassword: 'seagull' });
        const { access, play } = await open();
        await access;
        expect(play.attempt.state).toBe('inprogress');
    });

    it('give every question of a long page its place at once, and its fields soon after', async () => {
        const { course, id } = await tests.getModule('Do you know the tides?');
        const quiz = await TestBed.inject(AddonModQuizProvider).getQuiz(course!, id);
        const getQuestions = () =>
            Array.from({ length: 20 }, (_, index) => ({
                slot: index + 1,
                type: 'gapselect',
                preferredBehaviour: 'deferredfeedback',
                html: `<div class="formulation"><input type="hidden" name="q1:${index + 1}_:sequencecheck" value="1">
                    <div class="qtext">High <select name="q1:${index + 1}_p1"><option value="2">tide</option></select></div></div>`,
            }));
        const fixture = TestBed.createComponent(AddonModQuizQuestionsComponent);
        const element = fixture.nativeElement as HTMLElement;
        const count = (selector: string) => element.querySelectorAll(selector).length;
        const inputs = { questions: getQuestions(), quiz, attempt: { id: 1, uniqueid: 1 } };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.detectChanges();
        expect(count('section[id]')).toBe(20);
        expect(count('core-question')).toBeLessThan(10);

        fixture.autoDetectChanges();
        await fixture.componentInstance.complete();
        expect(Object.keys(getAnswersFromForm(element))).toHaveLength(40);

        // They come again after a check: the one that was checked must not move.
        fixture.componentRef.setInput('questions', getQuestions());
        fixture.detectChanges();
        expect(count('core-question')).toBe(20);
    });

    it('count a page as whole only with the files that its essays have, and show nothing of another account', async () => {
        const { course, id } = await tests.getModule('Do you know the tides?');
        const quiz = await TestBed.inject(AddonModQuizProvider).getQuiz(course!, id);
        const files = Promise.withResolvers<[]>();
        vi.spyOn(TestBed.inject(AddonQtypeEssayFiles), 'open').mockReturnValue(files.promise);
        const questions = Array.from({ length: 20 }, (_, index) => ({
            slot: index + 1,
            type: 'essay',
            preferredBehaviour: 'deferredfeedback',
            settings: { responseformat: 'noinline', attachments: '1' },
            responsefileareas: [],
            html: `<div class="formulation"><input type="hidden" name="q1:${index + 1}_:sequencecheck" value="1">
                <div class="qtext">Draw it</div>
                <div class="attachments"><input type="hidden" name="q1:${index + 1}_attachments" value="5"></div></div>`,
        }));
        const fixture = TestBed.createComponent(AddonModQuizQuestionsComponent);
        const element = fixture.nativeElement as HTMLElement;
        const inputs = { questions, quiz, attempt: { id: 1, uniqueid: 1 } };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.detectChanges();
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSiteId').mockReturnValue('another');
        fixture.autoDetectChanges();
        let isComplete = false;
        const completing = fixture.componentInstance.complete().then(() => (isComplete = true));
        await vi.waitFor(() => expect(Object.keys(getAnswersFromForm(element))).toHaveLength(8));
        await new Promise((resolve) => setTimeout(resolve, 50));
        expect(isComplete).toBe(false);

        files.resolve([]);
        await completing;
        expect(Object.keys(getAnswersFromForm(element))).toHaveLength(8);
    });

    it('sum up what a review is about', () => {
        const attempt = { state: 'finished', timestart: 1000, timefinish: 1661, sumgrades: 3 };
        const quiz = { grade: 10, sumgrades: 4, timelimit: 600, decimalpoints: 1 } as AddonModQuizQuizWSData;
        const describeReview = (changes: object = {}, quizChanges: object = {}, marks = 2) =>
            TestBed.inject(AddonModQuizReviewSummary)
                .describe({ ...quiz, ...quizChanges }, { someoptions: { marks }, alloptions: {} }, {
                    attempt,
                    questions: [],
                    grade: '7.5',
                    additionaldata: [{ id: '1', title: 'Feedback', content: '<i class="helptooltip">?</i>Good' }],
                    ...changes,
                } as unknown as AddonModQuizReview)
                .map(({ name, html, text }) => `${name.replace('addon.mod_quiz.', '')}: ${html ?? text}`.trim())
                .filter((row) => !row.startsWith('completedon'));

        expect(describeReview()).toEqual([
            'grade: 7.5 out of 10.0 (75%)',
            'marks: 3.0 of 4.0',
            'status: Finished',
            'timetaken: 11 mins 1 sec',
            'overdue: 1 min 1 sec',
            'Feedback: Good',
        ]);
        // A minute more than allowed is not worth a word, and who may not see marks sees none.
        expect(describeReview({ attempt: { ...attempt, timefinish: 1660 } }, {}, 1)).toEqual([
            'status: Finished',
            'timetaken: 11 mins',
            'Feedback: Good',
        ]);
        expect(describeReview({ grade: null }, { timelimit: 0 })[0]).toBe('grade: Not yet graded');
        expect(describeReview({ attempt: { ...attempt, state: 'abandoned' } })).toEqual(['status: Never submitted']);
    });

    it('open where links and notifications lead', async () => {
        const openReview = vi.spyOn(TestBed.inject(AddonModQuizHelperProvider), 'handleReviewLink').mockResolvedValue();
        const openModule = vi.spyOn(TestBed.inject(CoreCourseNavigation), 'navigateToModule').mockResolvedValue();
        const { url } = tests.site;

        const actions = await TestBed.inject(CoreContentLinksDelegate).getActionsFor(
            `${url}/mod/quiz/review.php?attempt=7&page=2`,
        );
        await actions[0].action(tests.siteId);
        expect(openReview).toHaveBeenLastCalledWith(undefined, 7, 2, undefined, undefined, tests.siteId);

        const pushes = TestBed.inject(CorePushNotificationsDelegate);
        const about = { site: tests.siteId, notif: 1, brelvocomponent: 'mod_quiz', courseid: 2 };
        await pushes.clicked({
            ...about,
            name: 'submission',
            contexturl: `${url}/mod/quiz/review.php?attempt=8`,
            customdata: { instance: '5' },
        });
        expect(openReview).toHaveBeenLastCalledWith(undefined, 8, NaN, 2, 5, tests.siteId);
        await pushes.clicked({ ...about, name: 'attempt_overdue', contexturl: `${url}/mod/quiz/view.php?id=12` });
        await vi.waitFor(() => expect(openModule).toHaveBeenLastCalledWith(12, { siteId: tests.siteId, courseId: 2 }));
    });
});
