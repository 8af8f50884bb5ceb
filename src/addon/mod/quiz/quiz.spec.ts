import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { AddonQbehaviourModule } from '@addon/qbehaviour/qbehaviour.module';
import { AddonQtypeModule } from '@addon/qtype/qtype.module';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import { CoreQuestionProvider } from '@core/question/providers/question';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { DeviceDatabases } from '@device/databases';
import { DeviceFileError, DeviceFiles } from '@device/files';
import { CoreModals } from '@navigation/modals';
import { CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreFileProvider } from '@providers/file';
import { CoreFileSessionFile, CoreFileSessionProvider } from '@providers/file-session';
import { CoreEventsProvider } from '@providers/events';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { convertToElement } from '@providers/utils/dom-html';
import { useActivities } from '@testing/activities';
import { MemoryFile } from '@testing/files';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';
import { TestStackModule } from '@testing/stack';

import { AddonModQuizAccessRulesModule } from './accessrules/accessrules.module';
import { AddonModQuizAccessPasswordHandler } from './accessrules/password/handler';
import type { AddonModQuizQuestionsComponent } from './components/questions/questions';
import { AddonModQuizAttemptPage } from './pages/attempt/attempt';
import { AddonModQuizAnswers } from './pages/player/answers';
import { AddonModQuizAttemptSender } from './providers/attempt-sender';
import { AddonModQuizFoundAnswers } from './providers/found-answers';
import { AddonModQuizLateAnswers } from './providers/late-answers';
import { AddonModQuizProvider } from './providers/quiz';
import { AddonModQuizHelperProvider } from './providers/quiz-helper';
import { AddonModQuizOfflineProvider, getChecks } from './providers/quiz-offline';
import { AddonModQuizSyncProvider } from './providers/quiz-sync';
import type { AddonModQuizPlay, AddonModQuizQuestionWSData, AddonModQuizReview } from './providers/records';
import { CoreSiteClockProvider } from '@providers/site-clock';
import { AddonModQuizModule } from './quiz.module';
import { AddonModQuizSyncProviderForScripts } from './providers/quiz-sync-for-scripts';

/** Two pages, with two questions each. */
const LIGHTS = 'Lights and buoys';

describe('An attempt that is made offline', () => {
    const tests = useActivities(
        AddonModQuizModule,
        AddonModQuizAccessRulesModule,
        AddonQtypeModule,
        AddonQbehaviourModule,
        TestStackModule,
    );
    afterEach(() => void (MemoryFile.isDiskFull = false));

    const fresh = { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
    const stored = { readingStrategy: CoreSitesReadingStrategy.PreferCache };
    const quizzes = () => TestBed.inject(AddonModQuizProvider);
    const sync = (play: AddonModQuizPlay) => TestBed.inject(AddonModQuizSyncProvider).syncQuiz(play.quiz);

    /** Downloads a quiz, and goes on with its attempt where there is no network. */
    const takeAway = async (name: string): Promise<AddonModQuizPlay> => {
        const module = await tests.getModule(name);
        await TestBed.inject(CoreCourseModulePrefetchDelegate).prefetchModule(module, module.course!, true);
        setOnline(false);

        return open(name);
    };

    /** The same where the site fails over a part of it: the rest can be answered, and the next download gets what is missing. */
    const takeAwayInPart = async (name: string): Promise<AddonModQuizPlay> => {
        const module = await tests.getModule(name);
        const downloads = TestBed.inject(CoreCourseModulePrefetchDelegate);
        await expect(downloads.prefetchModule(module, module.course!, true)).rejects.toBeDefined();
        expect(await downloads.getModuleStatus(module, module.course!)).toBe('outdated');
        setOnline(false);
        const play = await open(name);
        await answer(play, 1, { '3_answer': '1' });
        expect(await fillIn(play, 1, {})).toMatchObject({ [`q${play.attempt.uniqueid}:3_answer`]: '1' });

        return play;
    };

    const open = async (name: string): Promise<AddonModQuizPlay> => {
        const module = await tests.getModule(name);
        const quiz = await quizzes().getQuiz(module.course!, module.id);
        const accessInfo = await quizzes().getQuizAccessInformation(quiz.id, stored);
        const attempts = await quizzes().getUserAttempts(quiz.id, stored);
        const preflight = { quiz, accessInfo, attempt: attempts.at(-1), preflightData: {}, offline: true };
        const attempt = await TestBed.inject(AddonModQuizHelperProvider).getAndCheckPreflightData(preflight);

        return { ...preflight, attempt };
    };

    /** What the form of a page holds once some of its fields were changed. */
    const fillIn = async ({ attempt, preflightData }: AddonModQuizPlay, page: number, changes: Record<string, string>) => {
        const helper = TestBed.inject(CoreQuestionHelperProvider);
        const offline = TestBed.inject(AddonModQuizOfflineProvider);
        const { questions } = await quizzes().getAttemptData(attempt.id, page, preflightData, stored);
        const local = offline.classifyAnswersInQuestions(await offline.getAnswers(attempt.id));
        for (const question of questions) {
            question.localAnswers = local.get(question.slot)?.answers ?? {};
            helper.loadLocalAnswersInHtml(question);
        }
        const answers = helper.getAnswersFromForm(convertToElement(questions.map(({ html }) => html).join('')));
        for (const [name, value] of Object.entries(changes)) {
            answers[`q${attempt.uniqueid}:${name}`] = value;
        }

        return answers;
    };
    const answer = async (play: AddonModQuizPlay, page: number, changes: Record<string, string>) =>
        quizzes().processAttempt(play, await fillIn(play, page, changes));

    /** A page of an attempt as it is on screen, with choices to answer. */
    const showPage = async (play: AddonModQuizPlay, number = 0) => {
        const { questions } = await quizzes().getAttemptData(play.attempt.id, number, play.preflightData, stored);
        const prefix = `q${play.attempt.uniqueid}:`;
        const sections = questions.map(({ html, slot }) => `<section id="addon-mod_quiz-question-${slot}">${html}</section>`);
        const form = convertToElement(sections.join('')) as HTMLFormElement;
        const isReady = vi.fn(() => true);
        const choose = (slot: number, value: string) =>
            form.querySelectorAll<HTMLInputElement>(`[name="${prefix}${slot}_answer"]`).forEach((radio) => {
                radio.checked = radio.value === value;
            });
        const list = { isReady } as Partial<AddonModQuizQuestionsComponent> as AddonModQuizQuestionsComponent;
        const shown = { play: signal(play), questions: signal(questions), list: signal(list), form: () => form };
        const page = TestBed.runInInjectionContext(() => new AddonModQuizAnswers(shown));
        page.noteReady();
        const check = (slot: number) => ({ id: '', name: `${prefix}${slot}_-submit`, value: 'Check', disabled: false });

        return { check, choose, form, isReady, page, prefix, questions };
    };

    /** The same on another device. */
    const answerElsewhere = (play: AddonModQuizPlay, answers: Record<string, string | number>, finishattempt = 0) =>
        tests.site.control.act('student', 'mod_quiz_process_attempt', {
            attemptid: play.attempt.id,
            data: Object.entries(answers).map(([name, value]) => ({
                name: `q${play.attempt.uniqueid}:${name}`,
                value: String(value),
            })),
            finishattempt,
            preflightdata: [{ name: 'confirmdatasaved', value: '1' }],
        });
    const getStates = async ({ attempt, preflightData }: AddonModQuizPlay) =>
        (await quizzes().getAttemptSummary(attempt.id, preflightData, fresh)).map(({ state }) => state);
    const getMarks = async ({ attempt }: AddonModQuizPlay) =>
        (await quizzes().getAttemptReview(attempt.id, fresh)).questions.map(({ state }) => state);
    const getRefused = ({ quiz }: AddonModQuizPlay) =>
        TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModQuizProvider.COMPONENT, { activityId: quiz.id });

    it('takes no room as long as the quiz was not downloaded', async () => {
        const module = await tests.getModule(LIGHTS);
        const measure = () => TestBed.inject(CoreCourseModulePrefetchDelegate).getModuleStoredSize(module, module.course!);
        // The second time finds what the first one has read.
        expect([await measure(), await measure()]).toEqual([0, 0]);
    });

    it('is marked by the site once it has arrived', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1', '2_answer': '0' });
        await answer(play, 1, { '3_answer': '0', '4_sub0': '1' });
        const summary = await quizzes().getAttemptSummary(play.attempt.id, play.preflightData, { ...stored, loadLocal: true });
        expect(summary.map(({ state }) => state)).toEqual(['complete', 'complete', 'complete', 'invalid']);
        await quizzes().processAttempt(play, {}, { finish: true });

        setOnline(true);
        expect(await sync(play)).toMatchObject({ attemptFinished: true, answersSent: true, warnings: [] });
        expect(await getMarks(play)).toEqual(['gradedright', 'gradedwrong', 'gradedright', 'gradedpartial']);
        expect(await TestBed.inject(AddonModQuizOfflineProvider).getAnswers(play.attempt.id)).toEqual({});
    });

    it('can be looked over until the site has it, and reviewed from the same page then', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1' });
        await quizzes().processAttempt(play, {}, { finish: true });
        const fixture = TestBed.createComponent(AddonModQuizAttemptPage);
        const inputs = { quizId: play.quiz.id, courseId: play.quiz.course, attemptId: play.attempt.id };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        const getText = () => (fixture.nativeElement as HTMLElement).textContent;
        await vi.waitFor(() => expect(getText()).toMatch(/not sent yet.*Question 1\s*Answer saved/s));

        setOnline(true);
        await TestBed.inject(AddonModQuizSyncProviderForScripts).syncAllQuizzes(tests.siteId);
        await vi.waitFor(() => expect(getText()).toMatch(/Finished.*Review/s));
        expect(getText()).not.toContain('Answer saved');
    });

    it('is over also where a newer site has another name for that', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1' });
        await quizzes().processAttempt(play, {}, { finish: true });
        const { getUserAttempts, processAttemptOnline } = AddonModQuizProvider.prototype;
        const rename = (state: string) => (state === 'finished' ? 'submitted' : state);
        vi.spyOn(quizzes(), 'processAttemptOnline').mockImplementation(async (...args) =>
            rename(await processAttemptOnline.apply(quizzes(), args)),
        );
        vi.spyOn(quizzes(), 'getUserAttempts').mockImplementation(async (...args) =>
            (await getUserAttempts.apply(quizzes(), args)).map((attempt) => ({ ...attempt, state: rename(attempt.state) })),
        );
        setOnline(true);
        expect(await sync(play)).toMatchObject({ attemptFinished: true, answersSent: true, warnings: [] });
        expect(await getRefused(play)).toEqual([]);
    });

    it('reaches the site with all pages of a quiz that knows no way back, also when they are answered online', async () => {
        const changeRules = async (settings: object) =>
            tests.site.control.changeModule((await tests.getModule(LIGHTS)).id, {
                settings: { allowofflineattempts: true, navmethod: 'sequential', ...settings },
            });
        await changeRules({});
        const play = await takeAway(LIGHTS);
        setOnline(true);
        await quizzes().logViewAttempt(play, 0);
        await answer(play, 0, { '1_answer': '1', '2_answer': '0' });
        await quizzes().logViewAttempt(play, 1);
        await sync(play);
        // The attempt goes on where it was left, for good.
        const [attempt] = await quizzes().getUserAttempts(play.quiz.id, fresh);
        expect([await getRefused(play), await getStates(play)]).toEqual([[], ['complete', 'complete', 'todo', 'todo']]);
        expect(attempt.currentpage).toBe(1);

        await answer(play, 1, { '3_answer': '0', '4_sub0': '1' });
        await quizzes().processAttempt(play, {}, { finish: true });
        expect(await sync(play)).toMatchObject({ attemptFinished: true, warnings: [] });
        expect(await getMarks(play)).toEqual(['gradedright', 'gradedwrong', 'gradedright', 'gradedpartial']);
    });

    it('keeps the newest answer when nobody knows whether an older one arrived', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '0' });
        setOnline(true);
        tests.site.control.fail('truncated', 'mod_quiz_process_attempt');
        await expect(sync(play)).rejects.toThrow();
        tests.site.control.behave();
        setOnline(false);
        await answer(play, 0, { '1_answer': '1' });
        setOnline(true);
        expect(await sync(play)).toMatchObject({ warnings: [] });
        await quizzes().processAttemptOnline(play.attempt.id, {}, play.preflightData, { finish: true });
        expect((await getMarks(play))[0]).toBe('gradedright');
    });

    it('is known to be handed in although the site’s reply got lost', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1' });
        await quizzes().processAttempt(play, {}, { finish: true });
        setOnline(true);
        tests.site.control.fail('truncated', 'mod_quiz_process_attempt');
        await expect(sync(play)).rejects.toThrow();
        tests.site.control.behave();
        expect(await sync(play)).toMatchObject({ attemptFinished: true, warnings: [] });
        expect([await getRefused(play), (await getMarks(play))[0]]).toEqual([[], 'gradedright']);
    });

    it('is known to be handed in although it was sent again before the first time arrived', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1' });
        await quizzes().processAttempt(play, {}, { finish: true });
        setOnline(true);
        const handIn = quizzes().processAttemptOnline.bind(quizzes());
        const handingIn = vi.spyOn(quizzes(), 'processAttemptOnline').mockImplementation(async (...args) => {
            await handIn(...args);

            return handIn(...args);
        });
        await sync(play).catch(() => undefined);
        handingIn.mockRestore();
        expect(await sync(play)).toMatchObject({ warnings: [] });
        expect([await getRefused(play), (await getMarks(play))[0]]).toEqual([[], 'gradedright']);
    });

    it('gives way to newer answers of another device, says so, and is not handed in then', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '0', '2_answer': '0' });
        await quizzes().processAttempt(play, {}, { finish: true });
        await answerElsewhere(play, { '1_:sequencecheck': 1, '1_answer': 1 });
        setOnline(true);
        const result = await sync(play);
        expect(result).toMatchObject({ attemptFinished: false, warnings: [expect.stringContaining('another device')] });
        expect(await getRefused(play)).toHaveLength(1);
        expect(await getStates(play)).toEqual(['complete', 'complete', 'todo', 'todo']);
        // From now on the user sees the newer answer, also without a network.
        setOnline(false);
        const [first, second] = ['1_answer', '2_answer'].map((name) => `q${play.attempt.uniqueid}:${name}`);
        expect(await fillIn(play, 0, {})).toMatchObject({ [first]: '1', [second]: '0' });
        setOnline(true);
        await quizzes().processAttemptOnline(play.attempt.id, {}, play.preflightData, { finish: true });
        expect((await getMarks(play)).slice(0, 2)).toEqual(['gradedright', 'gradedwrong']);
    });

    it('goes on with what the site makes of an answer that was checked there on the way', async () => {
        const name = 'Who checks as they go?';
        tests.site.control.changeModule((await tests.getModule(name)).id, { settings: { allowofflineattempts: true } });
        const play = await takeAway(name);
        await answer(play, 0, { '1_answer': '0', '2_answer': '0' });
        const { check, choose, page } = await showPage(play);
        choose(1, '1');

        setOnline(true);
        tests.site.control.fail('truncated', 'mod_quiz_process_attempt');
        await expect(page.press(check(1))).rejects.toThrow();
        tests.site.control.behave();
        await sync(play);
        expect([await getRefused(play), (await getStates(play))[0]]).toEqual([[], 'gradedright']);

        await page.press(check(2));
        expect(await TestBed.inject(AddonModQuizOfflineProvider).getAnswers(play.attempt.id)).toEqual({});
        expect(await sync(play)).toMatchObject({ warnings: [] });
    });

    it('counts a button once whose answer got lost, also when the page can be read anew only later', async () => {
        const play = { ...(await takeAway('Three tries for each')), offline: false };
        setOnline(true);
        const { check, choose, page } = await showPage(play);
        choose(1, '0');
        tests.site.control.fail('truncated', 'mod_quiz_process_attempt', 1);
        await page.press(check(1));

        choose(2, '0');
        tests.site.control.fail('truncated', 'mod_quiz_process_attempt', 1);
        tests.site.control.fail('error500', 'mod_quiz_get_attempt_data');
        await expect(page.press(check(2))).rejects.toThrow();
        tests.site.control.behave();
        await page.handInOnTheWay();
        await page.press(check(2));
        const { questions } = await quizzes().getAttemptData(play.attempt.id, 0, play.preflightData, fresh);
        expect(questions.map(({ status }) => status).slice(0, 2)).toEqual(['Tries remaining: 2', 'Tries remaining: 2']);
    });

    it('keeps the other answers of a page when one is checked', async () => {
        const name = 'Who checks as they go?';
        tests.site.control.changeModule((await tests.getModule(name)).id, { settings: { allowofflineattempts: true } });
        const play = await takeAway(name);
        const { check, choose, page, prefix } = await showPage(play);
        choose(1, '1');
        choose(2, '0');
        setOnline(true);
        await page.press(check(2));
        const left = await TestBed.inject(AddonModQuizOfflineProvider).getAnswers(play.attempt.id);
        expect([left[`${prefix}1_answer`], left[`${prefix}2_answer`]]).toEqual(['1', undefined]);

        expect(await sync(play)).toMatchObject({ answersSent: true, warnings: [] });
        expect((await getStates(play)).slice(0, 2)).toEqual(['complete', expect.stringMatching(/^graded/)]);
    });

    it('is handed in online with what was only saved before, unless nobody asks and another device has a newer answer', async () => {
        const play = { ...(await takeAway(LIGHTS)), offline: false };
        setOnline(true);
        const { choose, page } = await showPage(play);
        const saveNow = async () => {
            page.autoSave.noteChange();
            await page.autoSave.saveNow();
        };
        const save = vi.spyOn(quizzes(), 'saveAttemptOnline');
        choose(1, '1');
        await saveNow();
        choose(2, '0');
        await saveNow();
        expect(save.mock.calls.map(([, answers]) => Object.keys(answers).filter((name) => name.endsWith('_answer')))).toEqual(
            [1, 2].map((slot) => [`q${play.attempt.uniqueid}:${slot}_answer`]),
        );
        const process = vi.spyOn(quizzes(), 'processAttemptOnline');
        const getSent = () => Object.keys(process.mock.lastCall![1]).filter((name) => name.endsWith('_answer')).length;
        await page.handIn();
        expect(getSent()).toBe(2);
        await page.handIn();
        expect(getSent()).toBe(0);

        // The site has the second thought, which was taken back.
        choose(2, '1');
        await saveNow();
        choose(2, '0');
        await page.handIn();
        expect(getSent()).toBe(1);

        vi.spyOn(TestBed.inject(CoreSiteClockProvider), 'now').mockReturnValue(0);
        choose(1, '0');
        await saveNow();
        const { sequencecheck } = (await quizzes().getAttemptSummary(play.attempt.id, play.preflightData, fresh))[0];
        await answerElsewhere(play, { '1_:sequencecheck': sequencecheck!, '1_answer': '2' });
        await page.handInOnTheWay();
        expect(getSent()).toBe(0);

        // The same after a hand-in that never got there: the page follows the site by itself, and its answers with it.
        choose(1, '1');
        const [question] = await quizzes().getAttemptSummary(play.attempt.id, play.preflightData, fresh);
        await answerElsewhere(play, { '1_:sequencecheck': question.sequencecheck!, '1_answer': '0' });
        tests.site.control.fail('cut', 'mod_quiz_process_attempt', 1);
        await expect(page.handIn()).rejects.toThrow();
        await page.catchUp();
        await page.handInOnTheWay();
        expect(getSent()).toBe(0);
    });

    it('hands in what the site may not have: after a lost reply, of a question that is not all there, and what only a script knows', async () => {
        const play = { ...(await takeAway(LIGHTS)), offline: false };
        setOnline(true);
        const { choose, form, isReady, page, prefix, questions } = await showPage(play);
        const process = vi.spyOn(quizzes(), 'processAttemptOnline');
        const handIn = async () => {
            await page.handIn();
            const given = Object.entries(process.mock.lastCall![1]);

            return Object.fromEntries(given.filter(([name]) => name.endsWith('_answer')));
        };
        const [first, second] = [1, 2].map((slot) => `${prefix}${slot}_answer`);

        // What was taken back is still on the site if its reply got lost.
        choose(1, '0');
        await handIn();
        choose(1, '1');
        tests.site.control.fail('truncated', 'mod_quiz_process_attempt', 1);
        await expect(page.handIn()).rejects.toThrow();
        choose(1, '0');
        expect(await handIn()).toEqual({ [first]: '0' });
        expect(await handIn()).toEqual({});

        // What was saved is there, whatever becomes of the hand-in.
        page.autoSave.startCheckChangesProcess();
        choose(1, '1');
        await page.autoSave.saveNow();
        tests.site.control.fail('cut', 'mod_quiz_process_attempt', 1);
        await expect(page.handIn()).rejects.toThrow();
        expect(page.getUnsent()).toEqual([]);
        choose(1, '0');
        expect(page.getUnsent()).toHaveLength(1);
        expect(await handIn()).toEqual({ [first]: '0' });
        page.autoSave.stopCheckChangesProcess();

        // A script adds the answer to the second question when that is sent.
        const types = TestBed.inject(CoreQuestionDelegate);
        vi.spyOn(types, 'hidesAnswers').mockImplementation(({ slot }) => slot === 2);
        let drawn = '';
        vi.spyOn(types, 'prepareAnswers').mockImplementation(async ({ slot }, answers) => {
            if (slot === 2 && drawn) {
                answers[second] = drawn;
            }
        });
        const touch = () => page.noteTouch({ target: form.querySelector(`[name="${second}"]`) } as unknown as Event);
        touch();
        expect(await handIn()).toEqual({});
        drawn = '1';
        touch();
        expect(await handIn()).toEqual({ [second]: '1' });
        touch();
        expect(await handIn()).toEqual({});

        // Fields that have not come yet are left as they are, but for what a script knows of them.
        isReady.mockReturnValue(false);
        questions[1].html += `<input type="hidden" name="${second}" value="">`;
        drawn = '0';
        touch();
        expect(await handIn()).toEqual({ [second]: '0' });
        choose(1, '1');
        questions[0].html += `<input type="hidden" name="${prefix}1_unit" value="m">`;
        await page.handIn();
        expect(process.mock.lastCall![1]).toMatchObject({ [first]: '1', [`${prefix}1_unit`]: 'm' });
    });

    it('is handed in with what questions of plug-ins came with, once, and not where another device has answered them', async () => {
        vi.spyOn(TestBed.inject(CoreQuestionDelegate), 'mayBeFilledIn').mockImplementation(({ slot }) => slot === 2);
        const play = { ...(await takeAway(LIGHTS)), offline: false };
        setOnline(true);
        const process = vi.spyOn(quizzes(), 'processAttemptOnline');
        const handIn = async ({ page, prefix }: Awaited<ReturnType<typeof showPage>>, isOnTheWay = false) => {
            await (isOnTheWay ? page.handInOnTheWay() : page.handIn());
            const names = Object.keys(process.mock.lastCall![1]).filter((name) => name.endsWith(':sequencecheck'));

            return names.map((name) => name.replace(prefix, ''));
        };
        const shown = await showPage(play);
        const left = await showPage(play);
        expect(shown.page.getUnsent()).toEqual([]);
        expect(await handIn(shown)).toEqual(['2_:sequencecheck']);
        expect(await handIn(shown)).toEqual([]);

        const [, { sequencecheck = 0 }] = await quizzes().getAttemptSummary(play.attempt.id, play.preflightData, fresh);
        await answerElsewhere(play, { '2_:sequencecheck': sequencecheck, '2_answer': 1 });
        left.choose(1, '1');
        expect(await handIn(left, true)).toEqual(['1_:sequencecheck']);
        // Nothing that was given there is lost.
        expect(TestBed.inject(TestOverlays).alerts).toEqual([]);
    });

    it('goes on after its sending although the network is gone at once', async () => {
        let play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '0', '2_answer': '0' });
        setOnline(true);
        // Nothing can be read again once the answers are there.
        tests.site.control.fail('cut', 'mod_quiz_get_attempt_data');
        await expect(sync(play)).rejects.toThrow();
        tests.site.control.behave();
        setOnline(false);
        play = await open(LIGHTS);
        expect(await fillIn(play, 0, {})).toMatchObject({ [`q${play.attempt.uniqueid}:2_answer`]: '0' });

        await answer(play, 0, { '1_answer': '1' });
        setOnline(true);
        await sync(play);
        await quizzes().processAttemptOnline(play.attempt.id, {}, play.preflightData, { finish: true });
        expect([await getRefused(play), (await getMarks(play)).slice(0, 2)]).toEqual([[], ['gradedright', 'gradedwrong']]);
    });

    /** Takes a quiz elsewhere. */
    const practise = async (quizid: number) => {
        const preflightdata = [{ name: 'confirmdatasaved', value: '1' }];
        const { attempt } = (await tests.site.control.act('student', 'mod_quiz_start_attempt', {
            quizid,
            preflightdata,
        })) as { attempt: { id: number } };
        await tests.site.control.act('student', 'mod_quiz_process_attempt', {
            attemptid: attempt.id,
            finishattempt: 1,
            preflightdata,
        });

        return attempt;
    };

    it.each([
        ['is there to practise with after the download of a course', { attempts: 0, grademethod: 1 }, 'downloaded', 2],
        ['is not begun by that where the last one counts', { attempts: 0, grademethod: 4 }, 'not_downloaded', 1],
        ['is not begun by that where tries are few', { attempts: 3, grademethod: 1 }, 'not_downloaded', 1],
    ])('%s', async (_what, settings, status, count) => {
        const { id } = await tests.getModule(LIGHTS);
        tests.site.control.changeModule(id, { settings: { allowofflineattempts: true, ...settings } });
        const module = await tests.getModule(LIGHTS);
        await practise(module.instance!);
        const downloads = TestBed.inject(CoreCourseModulePrefetchDelegate);
        await downloads.prefetchModule(module, module.course!);
        expect(await downloads.getModuleStatus(module, module.course!)).toBe(status);
        expect(await quizzes().getUserAttempts(module.instance!, stored)).toHaveLength(count);
    });

    it('does not wait for films that are on their way, and begins once the description is there', async () => {
        const { control } = tests.site;
        const films = ['one.mp4', 'two.mp4'].map((name) => {
            control.fail('silence', name);

            return control.addFile('A folder', `mod_folder/content/0/${name}`);
        });
        const picture = control.addFile(LIGHTS, 'mod_quiz/intro/buoy.png');
        control.changeModule(control.findModule(LIGHTS), { intro: `<img src="${picture}">` });
        const module = await tests.getModule(LIGHTS);
        const course = films.map((url) =>
            TestBed.inject(CoreFilepoolFiles).addToQueueByUrl({ siteId: tests.siteId, url, component: 'folder', componentId: 1 }),
        );
        await vi.waitUntil(() => control.requests().some(({ path }) => path.includes('one.mp4')));

        const steps: string[] = [];
        TestBed.inject(CoreEventsProvider).on(
            CoreEventsProvider.COMPONENT_FILE_ACTION,
            ({ action, componentId }) => componentId === module.id && steps.push(action),
        );
        const start = vi.spyOn(quizzes(), 'startAttempt');
        start.mockImplementationOnce((...args) => {
            steps.push('start');

            return quizzes().startAttempt(...args);
        });
        control.slow(200, 'buoy.png');
        await TestBed.inject(CoreCourseModulePrefetchDelegate).prefetchModule(module, module.course!, true);
        expect(steps).toEqual(['downloading', 'download', 'start']);
        expect(await TestBed.inject(CoreFilepoolFiles).getFileStateByUrl({ siteId: tests.siteId, url: films[1] })).toBe(
            'downloading',
        );
        control.behave();
        await TestBed.inject(CoreFilepoolLists).deleteAllFiles(tests.siteId);
        await Promise.allSettled(course);
    });

    it('is on the device although the site fails over a picture of the description', async () => {
        const { control } = tests.site;
        const picture = control.addFile(LIGHTS, 'mod_quiz/intro/buoy.png');
        control.changeModule(control.findModule(LIGHTS), { intro: `<img src="${picture}">` });
        control.fail('error500', 'buoy.png');
        await takeAwayInPart(LIGHTS);
    });

    it('is on the device although an earlier one got lost on its way', async () => {
        const module = await tests.getModule(LIGHTS);
        const attempt = await practise(module.instance!);
        tests.site.control.fail('cut', 'mod_quiz_get_attempt_review');
        expect((await takeAwayInPart(LIGHTS)).attempt.id).not.toBe(attempt.id);
    });

    it('can be gone on with as soon as the site has it, whenever its pictures come', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1' });
        setOnline(true);
        const fetchPictures = vi.spyOn(TestBed.inject(CoreFilepoolLists), 'downloadOrPrefetchFiles');
        fetchPictures.mockReturnValue(new Promise(() => undefined));
        expect(await sync(play)).toMatchObject({ answersSent: true, warnings: [] });
        expect(fetchPictures).toHaveBeenCalled();
    });

    it('shows what was answered on another device since the download', async () => {
        const play = await takeAway(LIGHTS);
        setOnline(true);
        await answerElsewhere(play, { '1_:sequencecheck': 1, '1_answer': 1 });
        const synchronisation = TestBed.inject(AddonModQuizSyncProvider);
        const { id } = play.quiz;
        // What has just been downloaded is not asked for again.
        await vi.waitUntil(() => synchronisation.getSyncTime(id));
        await TestBed.inject(CoreSyncProvider).updateSyncRecord(synchronisation.component, id, { time: 1 });
        await sync(play);
        await vi.waitUntil(async () => (await synchronisation.getSyncTime(id)) > 1);
        setOnline(false);
        expect(await fillIn(play, 0, {})).toMatchObject({ [`q${play.attempt.uniqueid}:1_answer`]: '1' });
    });

    it('stays handed in, whatever is saved after that', async () => {
        const play = await takeAway(LIGHTS);
        const late = await fillIn(play, 0, { '1_answer': '1' });
        await quizzes().processAttempt(play, {}, { timeUp: true });
        await quizzes().saveAttempt(play, late);
        const attempts = [{ ...play.attempt }];
        await quizzes().loadFinishedOfflineData(attempts);
        expect(attempts[0].finishedOffline).toBe(true);
        // Where there is an end, the answers must arrive before it.
        const describe = (timelimit: number) => quizzes().getAttemptReadableState({ ...play.quiz, timelimit }, attempts[0]);
        expect(describe(0)).toEqual([expect.stringContaining('not sent yet')]);
        expect(describe(600)[1]).toContain('must reach the site by');
    });

    it('waits for its user when the password was changed', async () => {
        const { id } = await tests.getModule(LIGHTS);
        const setPassword = (password: string) =>
            tests.site.control.changeModule(id, { settings: { allowofflineattempts: true, password } });
        const ask = vi.spyOn(TestBed.inject(CoreModals), 'open');
        setPassword('seagull');
        ask.mockResolvedValueOnce({ quizpassword: 'seagull' });
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1' });
        setPassword('gannet');
        setOnline(true);
        await expect(sync(play)).rejects.toThrow('asks for its password');
        await expect(sync(play)).rejects.toThrow('asks for its password');

        ask.mockResolvedValueOnce({ quizpassword: 'gannet' });
        const result = await TestBed.inject(AddonModQuizSyncProvider).syncQuiz(play.quiz, true);
        expect(result).toMatchObject({ answersSent: true, warnings: [] });
        expect(ask).toHaveBeenCalledTimes(2);
        const [{ password }] = await (
            await TestBed.inject(CoreSitesProvider).getSiteDb()
        ).getRecords<{ password: string }>(AddonModQuizAccessPasswordHandler.PASSWORD_TABLE);
        expect(password).toBe('gannet');
    });

    it('waits for the plug-in that knows a rule of the site', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1' });
        const { id } = await tests.getModule(LIGHTS);
        tests.site.control.changeModule(id, { settings: { allowofflineattempts: true, oath: true } });
        setOnline(true);
        await expect(sync(play)).rejects.toThrow('still on this device');
        expect(await getRefused(play)).toEqual([]);
        expect(await TestBed.inject(AddonModQuizOfflineProvider).getAnswers(play.attempt.id)).not.toEqual({});
    });

    it('waits for a plug-in that failed to load, and for none that the site no longer has', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1' });
        const { questions } = await quizzes().getAttemptData(play.attempt.id, 0, play.preflightData, stored);
        const { type } = questions.find(({ slot }) => slot === 1)!;
        const plugins = TestBed.inject(CoreSitePluginsLoading);
        vi.spyOn(TestBed.inject(CoreQuestionDelegate), 'isTypeKnown').mockImplementation((other) => other !== type);
        setOnline(true);
        plugins.setPluginsFetched(false);
        await expect(sync(play)).rejects.toThrow('still on this device');

        plugins.setPluginsFetched();
        const isListed = vi.spyOn(plugins, 'sitePluginPromiseExists');
        isListed.mockImplementation((component) => component === `qtype_${type}`);
        await expect(sync(play)).rejects.toThrow('still on this device');
        expect(await TestBed.inject(AddonModQuizOfflineProvider).getAnswers(play.attempt.id)).not.toEqual({});

        isListed.mockReturnValue(false);
        expect(await sync(play)).toMatchObject({ answersSent: true, warnings: [] });
    });

    it('loses no other answers to a plug-in that fails at every start, and says which work waits for it', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1', '2_answer': '0' });
        await answer(play, 1, { '3_answer': '0', '4_sub0': '1' });
        await quizzes().processAttempt(play, {}, { finish: true });
        const plugins = TestBed.inject(CoreSitePluginsLoading);
        const isKnown = vi.spyOn(TestBed.inject(CoreQuestionDelegate), 'isTypeKnown');
        isKnown.mockImplementation((type) => type !== 'match');
        vi.spyOn(plugins, 'sitePluginPromiseExists').mockImplementation((component) => component === 'qtype_match');
        plugins.setPluginsFetched();
        setOnline(true);
        await expect(sync(play)).rejects.toThrow('still on this device');
        expect(await getStates(play)).toEqual(['complete', 'complete', 'complete', 'todo']);
        await expect(sync(play)).rejects.toThrow('still on this device');
        await expect(sync(play)).rejects.toThrow('still on this device');
        expect(await getRefused(play)).toEqual([
            expect.objectContaining({ warning: expect.stringContaining('still on this device') }),
        ]);

        isKnown.mockReturnValue(true);
        expect(await sync(play)).toMatchObject({ attemptFinished: true, warnings: [] });
        expect([await getRefused(play), await getMarks(play)]).toEqual([
            [],
            ['gradedright', 'gradedwrong', 'gradedright', 'gradedpartial'],
        ]);
    });

    it('needs no plug-in for a rule that asks nothing of it', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1' });
        const read = quizzes().getQuizAccessInformation.bind(quizzes());
        vi.spyOn(quizzes(), 'getQuizAccessInformation').mockImplementation(async (...params) => {
            const info = await read(...params);

            return { ...info, activerulenames: [...info.activerulenames, 'quizaccess_flag'] };
        });
        const plugins = TestBed.inject(CoreSitePluginsLoading);
        vi.spyOn(plugins, 'sitePluginPromiseExists').mockImplementation((component) => component === 'quizaccess_flag');
        setOnline(true);
        expect(await sync(play)).toMatchObject({ answersSent: true, warnings: [] });
    });

    it('is handed in with what the site has when its time was over before the last answers arrived', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1' });
        setOnline(true);
        await sync(play);
        setOnline(false);
        await answer(play, 0, { '2_answer': '1' });
        await quizzes().processAttempt(play, {}, { finish: true });
        const timeclose = Math.floor(Date.now() / 1000) - 120;
        tests.site.control.changeModule(play.quiz.coursemodule, {
            settings: { timeclose, overduehandling: 'graceperiod', graceperiod: 3600 },
        });
        setOnline(true);
        expect(await sync(play)).toMatchObject({ attemptFinished: true, warnings: [expect.stringContaining('time')] });
        expect((await getMarks(play)).slice(0, 2)).toEqual(['gradedright', 'gaveup']);
    });

    it.each(['autosubmit', 'autoabandon'])(
        'is kept at hand when its time runs out on its way, and %s follows',
        async (overduehandling) => {
            const play = await takeAway(LIGHTS);
            await answer(play, 0, { '1_answer': '1' });
            await quizzes().processAttempt(play, {}, { finish: true });
            const offline = TestBed.inject(AddonModQuizOfflineProvider);
            const noteSending = offline.noteSending.bind(offline);
            vi.spyOn(offline, 'noteSending').mockImplementation((...note) => {
                const timeclose = Math.floor(Date.now() / 1000) - 120;
                tests.site.control.changeModule(play.quiz.coursemodule, { settings: { timeclose, overduehandling } });

                return noteSending(...note);
            });
            // The app has read the new end by the time it looks for the answers.
            vi.spyOn(quizzes(), 'getAttemptDueDate').mockReturnValue(Date.now() - 120_000);
            setOnline(true);
            expect((await sync(play)).warnings).toEqual([expect.stringContaining('did not take them')]);
            expect(await getRefused(play)).toHaveLength(1);
        },
    );

    it.each([
        ['takes what was on its way', 60, 0],
        ['takes nothing any more', 0, 1],
    ])('is sent as its time ends, and kept at hand where the site %s', async (_case, latest, lost) => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1', '2_answer': '0' });
        await quizzes().processAttempt(play, {}, { finish: true });
        const timeclose = Math.floor(Date.now() / 1000) - 3;
        tests.site.control.changeModule(play.quiz.coursemodule, { settings: { timeclose, latest } });
        const info = { endtime: timeclose, isfinished: false, preventnewattemptreasons: [], warnings: [] };
        vi.spyOn(quizzes(), 'getAttemptAccessInformation').mockResolvedValue(info);
        setOnline(true);
        expect((await sync(play)).warnings).toHaveLength(lost);
        expect((await getMarks(play))[0]).toBe(lost ? 'gaveup' : 'gradedright');
        expect(await getRefused(play)).toHaveLength(lost);

        // The same for the last answers of one that is made online.
        const questions = await quizzes().getAttemptSummary(play.attempt.id, {}, stored);
        const last = [{ question: questions[0], answers: { answer: '1' } }];
        const late = TestBed.inject(AddonModQuizLateAnswers);
        expect(await late.keep(play, last, true)).toBe(!!lost);
        tests.site.control.changeModule(play.quiz.coursemodule, { settings: { timeclose, hasReview: false } });
        expect(await late.keep(play, last, true)).toBe(false);
    });

    it.each([
        ['handed in although there is more time, if its user did so before the old end', 'autosubmit', { finish: true }, 3, true],
        ['left open if there is more time, and only the old end had come', 'autosubmit', { timeUp: true }, 3, false],
        ['the same when the line is back some minutes later', 'autosubmit', { timeUp: true }, 120, false],
        ['handed in then where the site would give it up if nobody came back', 'autoabandon', { timeUp: true }, 120, true],
        ['handed in also where the site would only wait for that', 'graceperiod', { timeUp: true }, 120, true],
    ])('is %s', async (_case, overduehandling, handIn, age, isOver) => {
        const { id } = await tests.getModule(LIGHTS);
        tests.site.control.changeModule(id, { settings: { overduehandling } });
        const play = await takeAway(LIGHTS);
        const { attempt, quiz } = play;
        await answer(play, 0, { '1_answer': '1' });
        await quizzes().processAttempt(play, {}, handIn);
        await quizzes().processAttempt(play, {}, { finish: true, timeUp: true });
        const now = Math.floor(Date.now() / 1000);
        tests.site.control.changeModule(quiz.coursemodule, { settings: { timeclose: now + 600 } });
        const site = await TestBed.inject(CoreSitesProvider).getSite();
        const key = quizzes().records.getAnswerKey(quiz.id, 'mod_quiz_get_attempt_access_information');
        await site.changeStored<{ endtime: number }>(key, (answer) => (answer.endtime = now - age));
        setOnline(true);
        expect(await sync(play)).toMatchObject({ answersSent: true, attemptFinished: isOver, warnings: [] });
        const attempts = await quizzes().getUserAttempts(quiz.id, fresh);
        expect(attempts.find(({ id }) => id === attempt.id)?.state).toBe(isOver ? 'finished' : 'inprogress');
        expect(await quizzes().isAttemptFinishedOffline(attempt.id)).toBe(false);
    });

    it('is closed by nobody who asks the site about it before its last answers are there', async () => {
        const play = await takeAway(LIGHTS);
        const { attempt, quiz } = play;
        await answer(play, 0, { '1_answer': '1' });
        await quizzes().processAttempt(play, {}, { finish: true });
        const timeclose = Math.floor(Date.now() / 1000) - 5;
        tests.site.control.changeModule(quiz.coursemodule, { settings: { timeclose } });
        const site = await TestBed.inject(CoreSitesProvider).getSite();
        const key = quizzes().records.getAnswerKey(quiz.id, 'mod_quiz_get_attempt_access_information');
        await site.changeStored<{ endtime: number }>(key, (answer) => (answer.endtime = timeclose));
        setOnline(true);
        tests.site.control.forgetRequests();

        const attemptid = attempt.id;
        const ask = (method: string, data: object) => site.read(`mod_quiz_${method}`, data, { getFromCache: false });
        const latest = { readingStrategy: CoreSitesReadingStrategy.PreferNetwork };
        const [attempts, ...others] = await Promise.allSettled([
            // Screens show what is stored.
            quizzes().getUserAttempts(quiz.id, latest),
            quizzes().getAttemptAccessInformation(quiz.id, 0, latest),
            quizzes().getCombinedReviewOptions(quiz.id, latest),
            quizzes().getAttemptSummary(attemptid, {}, latest),
            quizzes().getUserAttempts(quiz.id, fresh),
            quizzes().getAttemptReview(attemptid),
            quizzes().startAttempt(quiz.id),
            quizzes().turnPage(attemptid, 0, {}),
            quizzes().processAttemptOnline(attemptid, {}, {}),
            // Scripts of sites go past the services.
            ask('get_user_attempts', { quizid: quiz.id, status: 'unfinished' }),
            ask('get_attempt_data', { attemptid, page: 0, preflightdata: [] }),
        ]);
        expect(attempts).toMatchObject({ value: [{ id: attemptid, state: 'inprogress' }] });
        expect(others.map(({ status }) => status)).toEqual([...Array(3).fill('fulfilled'), ...Array(7).fill('rejected')]);
        expect(tests.site.control.calls()).toEqual([]);

        expect(await sync(play)).toMatchObject({ attemptFinished: true, warnings: [] });
        expect((await getMarks(play))[0]).toBe('gradedright');
    });

    it('is not taken for handed in when it was abandoned before it came', async () => {
        const play = await takeAway(LIGHTS);
        await answer(play, 0, { '1_answer': '1' });
        await quizzes().processAttempt(play, {}, { finish: true });
        setOnline(true);
        tests.site.control.fail('cut', 'mod_quiz_process_attempt');
        await expect(sync(play)).rejects.toThrow();
        tests.site.control.behave();
        tests.site.control.changeModule(play.quiz.coursemodule, {
            settings: { timeclose: Math.floor(Date.now() / 1000) - 120, overduehandling: 'autoabandon', hasReview: false },
        });
        expect((await sync(play)).warnings).toEqual([expect.stringContaining('cannot be seen')]);
        expect(await getRefused(play)).toHaveLength(1);
    });

    describe('with a text and a file', () => {
        const name = 'Every kind of question';
        /** An essay as the review of an attempt shows it. */
        const showWith = (question: AddonModQuizQuestionWSData, text: string, filename: string): AddonModQuizQuestionWSData => ({
            ...question,
            html: `<p>${text}</p>`,
            responsefileareas: [{ area: 'attachments', files: [{ filename, filepath: '/', filesize: 3, fileurl: filename }] }],
        });
        const write = async (text = '<p>The <b>tide</b> table</p>') => {
            tests.site.control.changeModule((await tests.getModule(name)).id, { settings: { allowofflineattempts: true } });
            const play = await takeAway(name);
            const questions = await quizzes().getAttemptSummary(play.attempt.id, play.preflightData, stored);
            const { page, slot, ...essay } = questions.find(
                ({ type, html }) => type === 'essay' && html.includes('attachments'),
            )!;
            const owner = {
                component: AddonModQuizProvider.COMPONENT,
                componentId: play.quiz.coursemodule,
                siteId: tests.siteId,
            };
            const folder = TestBed.inject(CoreQuestionHelperProvider).getQuestionFolder({ ...essay, slot }, owner);
            await TestBed.inject(CoreFileProvider).writeFile(`${folder}/tide.txt`, 'High at noon');
            await answer(play, page, {
                [`${slot}_answer`]: text,
                [`${slot}_answerformat`]: '1',
                [`${slot}_attachments_offline`]: '{"online":[],"offline":1,"stored":[{"filename":"tide.txt","filesize":12}]}',
            });

            return { folder, owner, play, questions, slot };
        };
        const getFilesBack = async (play: AddonModQuizPlay) => {
            const [refused] = await getRefused(play);
            const files = await TestBed.inject(CoreSyncProvider).getRefusedFiles(refused);

            return files.map((file) => file.name);
        };

        it('brings both to the site, also when its first reply gets lost', async () => {
            const { play, slot } = await write();
            setOnline(true);
            tests.site.control.fail('truncated', 'mod_quiz_process_attempt');
            await expect(sync(play)).rejects.toThrow();
            tests.site.control.behave();
            await sync(play);
            expect(await getRefused(play)).toEqual([]);
            const questions = await quizzes().getAttemptSummary(play.attempt.id, play.preflightData, fresh);
            const { html, responsefileareas } = questions.find((question) => question.slot === slot)!;
            expect(html).toContain('tide');
            const files = responsefileareas?.find(({ area }) => area === 'attachments')?.files;
            expect(files?.map(({ filename }) => filename)).toEqual(['tide.txt']);
        });

        it.each([
            ['its review shows that they are missing', true, 'closed on the site'],
            ['there is no review', false, 'cannot be seen'],
        ])('leaves them at hand when the hand-in broke off, time ran out and %s', async (_case, hasReview, reason) => {
            const { play } = await write();
            await quizzes().processAttempt(play, {}, { finish: true });
            setOnline(true);
            tests.site.control.fail('cut', 'mod_quiz_process_attempt');
            await expect(sync(play)).rejects.toThrow();
            tests.site.control.behave();
            tests.site.control.changeModule(play.quiz.coursemodule, {
                settings: { allowofflineattempts: true, hasReview, timeclose: Math.floor(Date.now() / 1000) - 120 },
            });
            expect((await sync(play)).warnings).toEqual([expect.stringContaining(reason)]);
            const [refused] = await getRefused(play);
            expect(refused.text).toContain('<b>tide</b>');
        });

        it.each([
            ['and its review shows them', true],
            ['and there is no review', false],
        ])('knows them to be there when only the reply to the hand-in got lost, %s', async (_case, hasReview) => {
            const { play } = await write();
            await quizzes().processAttempt(play, {}, { finish: true });
            tests.site.control.changeModule(play.quiz.coursemodule, { settings: { allowofflineattempts: true, hasReview } });
            setOnline(true);
            tests.site.control.fail('truncated', 'mod_quiz_process_attempt');
            await expect(sync(play)).rejects.toThrow();
            tests.site.control.behave();
            // A site that cannot be asked has not said anything.
            tests.site.control.fail('error500', 'mod_quiz_get_attempt_review');
            await expect(sync(play)).rejects.toThrow();
            tests.site.control.behave();
            expect(await sync(play)).toMatchObject({ attemptFinished: true, warnings: [] });
            expect(await getRefused(play)).toEqual([]);
        });

        it.each([
            ['once', 1],
            ['twice', 2],
            ['once, also where the site cannot store emoji', 1, '<p>The tide 🌊</p>'],
        ])(
            'brings the text at once while uploads break off, and both when they did so %s',
            async (_case, tries, text?: string) => {
                const { play, slot } = await write(text);
                if (text) {
                    tests.site.control['site'].state.habits.add('narrow');
                }
                await quizzes().processAttempt(play, {}, { finish: true });
                setOnline(true);
                tests.site.control.fail('cut', '/webservice/upload.php');
                for (let count = 0; count < tries; count++) {
                    await expect(sync(play)).rejects.toThrow();
                }
                const questions = await quizzes().getAttemptSummary(play.attempt.id, play.preflightData, fresh);
                expect(questions.find((question) => question.slot === slot)!.html).toContain('tide');

                tests.site.control.behave();
                expect(await sync(play)).toMatchObject({ attemptFinished: true, warnings: [] });
                const review = await quizzes().getAttemptReview(play.attempt.id, fresh);
                const { responsefileareas } = review.questions.find((question) => question.slot === slot)!;
                const files = responsefileareas?.find(({ area }) => area === 'attachments')?.files;
                expect(files?.map(({ filename }) => filename)).toEqual(['tide.txt']);
            },
        );

        it('gives back a file that came too late, although the site has the text', async () => {
            const { play } = await write();
            await quizzes().processAttempt(play, {}, { finish: true });
            setOnline(true);
            tests.site.control.fail('cut', '/webservice/upload.php');
            await expect(sync(play)).rejects.toThrow();
            tests.site.control.behave();

            const timeclose = Math.floor(Date.now() / 1000) - 5;
            tests.site.control.changeModule(play.quiz.coursemodule, {
                settings: { allowofflineattempts: true, timeclose, latest: 0 },
            });
            const info = { endtime: timeclose, isfinished: false, preventnewattemptreasons: [], warnings: [] };
            vi.spyOn(quizzes(), 'getAttemptAccessInformation').mockResolvedValue(info);
            expect((await sync(play)).warnings).toEqual([expect.stringContaining('did not take them')]);
            expect(await getFilesBack(play)).toEqual(['tide.txt']);
        });

        it('keeps nobody waiting for a file that hangs who goes on with it', async () => {
            const { play } = await write();
            setOnline(true);
            const upload = vi.spyOn(CoreSite.prototype, 'uploadFile');
            tests.site.control.fail('silence', '/webservice/upload.php');
            const sending = sync(play);
            sending.catch(() => undefined);
            await vi.waitUntil(() => upload.mock.results.length);
            const editing = TestBed.inject(AddonModQuizSyncProvider).startEditing(play.quiz.id);
            await editing.ready;
            // Its line is free for what follows.
            await expect(upload.mock.results[0].value).rejects.toBeDefined();
            await expect(sending).rejects.toBeDefined();
            editing.end();
        });

        it('can be opened again with the text when its file never gets through', async () => {
            const { play } = await write();
            await quizzes().processAttempt(play, {}, { finish: true });
            setOnline(true);
            tests.site.control.fail('cut', '/webservice/upload.php');
            await expect(sync(play)).rejects.toThrow();
            await expect(sync(play)).rejects.toThrow();
            expect((await sync(play)).warnings).toEqual([expect.stringContaining('not handed in yet')]);
            const [refused] = await getRefused(play);
            expect(await TestBed.inject(CoreSyncProvider).getRefusedFiles(refused)).toHaveLength(1);
        });

        describe('goes without the file', () => {
            /** @param left Seconds until the end when the site is reached. */
            const sendWithoutFile = async (left: number, settings: object) => {
                const { play, slot } = await write();
                await quizzes().processAttempt(play, {}, { finish: true });
                const timeclose = Math.floor(Date.now() / 1000) + left;
                const info = { endtime: timeclose, isfinished: false, preventnewattemptreasons: [], warnings: [] };
                vi.spyOn(quizzes(), 'getAttemptAccessInformation').mockResolvedValue(info);
                tests.site.control.changeModule(play.quiz.coursemodule, {
                    settings: { allowofflineattempts: true, timeclose, ...settings },
                });
                setOnline(true);
                const { warnings } = await sync(play);
                const [refused] = await getRefused(play);
                const files = await TestBed.inject(CoreSyncProvider).getRefusedFiles(refused);
                expect(files.map((file) => file.name)).toEqual(['tide.txt']);
                const { html = '' } =
                    (
                        await quizzes()
                            .getAttemptReview(play.attempt.id, fresh)
                            .catch(() => undefined)
                    )?.questions.find((question) => question.slot === slot) ?? {};

                return { warnings, html };
            };
            const refuseFile = () => {
                const error = Object.assign(new Error('Too large'), { errorcode: 'maxbytes' });
                vi.spyOn(TestBed.inject(CoreFileUploaderProvider), 'uploadFiles').mockRejectedValue(error);
            };

            it('that hangs as the time ends', async () => {
                tests.site.control.fail('silence', '/webservice/upload.php');
                const { html, warnings } = await sendWithoutFile(-29, {});
                expect(warnings).toEqual([expect.stringContaining('not all of your files')]);
                expect(html).toContain('tide');
            });

            it.each([
                ['but says nothing of it where it comes too late itself', -55, { latest: 0 }, 'did not take them'],
                ['and stays open while there is time to add another', 3600, {}, 'not handed in yet'],
            ])('that the site refuses, %s', async (_case, left, settings, warning) => {
                refuseFile();
                const { html, warnings } = await sendWithoutFile(left, settings);
                expect(warnings).toEqual([expect.stringContaining(warning)]);
                expect(html).not.toContain('tide');
            });
        });

        it.each(['answers', 'no questions', 'the text with the file that was replaced'])(
            'leaves them at hand when it was closed elsewhere, and its review shows %s',
            async (shown) => {
                const { play, slot } = await write();
                await answerElsewhere(play, {}, 1);
                setOnline(true);
                if (shown !== 'answers') {
                    const review = await quizzes().getAttemptReview(play.attempt.id, fresh);
                    const questions = review.questions
                        .filter((question) => shown !== 'no questions' && question.slot === slot)
                        .map((question) => showWith(question, 'The tide table', 'old.txt'));
                    vi.spyOn(quizzes(), 'getAttemptReview').mockResolvedValue({ ...review, questions });
                    const offline = TestBed.inject(AddonModQuizOfflineProvider);
                    const answers = await offline.getAnswers(play.attempt.id);
                    const others = [...offline.classifyAnswersInQuestions(answers).keys()].filter((other) => other !== slot);
                    await offline.removeQuestionsAndAnswers(play.attempt.id, others);
                }
                expect((await sync(play)).warnings).toEqual([expect.stringContaining('closed on the site')]);
                const [refused] = await getRefused(play);
                expect(refused.text).toContain('<b>tide</b>');
                expect(await getFilesBack(play)).toEqual(['tide.txt']);
            },
        );

        it('is stored with a film for which there is no second room, and without a file that is gone, which it names', async () => {
            const { owner, play, questions, slot } = await write();
            const question = questions.find((entry) => entry.slot === slot)!;
            const { form, page, prefix } = await showPage(play, question.page);
            const [film, photo] = await Promise.all(
                ['film.mp4', 'photo.jpg'].map((file) => TestBed.inject(CoreFileProvider).writeFile(`tmp/${file}`, file)),
            );
            const id = TestBed.inject(CoreQuestionProvider).getQuestionComponentId(question, owner.componentId);
            const onScreen = [film];
            TestBed.inject(CoreFileSessionProvider).setFiles(owner.component, id, onScreen, owner.siteId);
            const field = form.querySelector<HTMLTextAreaElement>(`[name="${prefix}${slot}_answer"]`)!;
            const change = (text: string) => {
                field.value = text;
                page.noteFiles({ target: field } as unknown as Event);
            };
            const getStored = async () => {
                const answers = await TestBed.inject(AddonModQuizOfflineProvider).getAnswers(play.attempt.id);
                const { stored: names } = JSON.parse(String(answers[`${prefix}${slot}_attachments_offline`]));

                return [answers[`${prefix}${slot}_answer`], ...names.map(({ filename }: { filename: string }) => filename)];
            };

            MemoryFile.isDiskFull = true;
            change('High at noon');
            await page.handIn();
            expect(await getStored()).toEqual(['<p>High at noon</p>', 'film.mp4']);
            // It still opens on screen.
            expect(await (await TestBed.inject(CoreFileProvider).getExternalFile(film.toURL())).file()).toHaveProperty('size', 8);

            await photo.remove();
            onScreen.push(photo);
            change('Low at six');
            await expect(page.handIn()).rejects.toThrow('photo.jpg');
            expect(await getStored()).toEqual(['<p>Low at six</p>', 'film.mp4']);

            change('Low at seven');
            await page.handIn({ timeUp: true });
            expect(await getStored()).toEqual(['<p>Low at seven</p>', 'film.mp4']);
            expect((await TestBed.inject(TestOverlays).nextAlert()).textContent).toContain('photo.jpg');
        });

        it('leaves the file at hand on a full device, and where it was if the attempt is changed meanwhile', async () => {
            const { folder, play } = await write();
            await answerElsewhere(play, {}, 1);
            setOnline(true);
            const full = new DeviceFileError(DeviceFileError.QUOTA_EXCEEDED, 'Full');
            vi.spyOn(TestBed.inject(DeviceFiles), 'copyDir').mockRejectedValue(full);
            const sender = TestBed.inject(AddonModQuizAttemptSender);
            const describe = sender.describe.bind(sender);
            vi.spyOn(sender, 'describe').mockImplementationOnce(async (...refused) => {
                const description = await describe(...refused);
                await quizzes().processAttempt(play, {}, { finish: true });

                return description;
            });
            await sync(play).catch(() => undefined);
            expect(await getRefused(play)).toEqual([]);
            expect(await TestBed.inject(CoreFileProvider).getDirectoryContents(folder)).toHaveLength(1);
            await sync(play);
            expect(await getFilesBack(play)).toEqual(['tide.txt']);
        });

        it.each([
            ['', false],
            [', also from a full device', true],
        ])(
            'gives back the new files of an online attempt that came too late, beside an essay whose file the site has%s',
            async (_case, isFull) => {
                const { owner, play, questions, slot } = await write();
                setOnline(true);
                const second = questions.find((question) => question.slot === slot)!;
                const first = { ...second, slot: 99, html: second.html.replaceAll(`:${slot}_`, ':99_') };
                const shown = [first, second].map((question) => showWith(question, 'Low at six', 'old.txt'));
                const review = { questions: shown } as Partial<AddonModQuizReview> as AddonModQuizReview;
                vi.spyOn(quizzes(), 'getAttemptReview').mockResolvedValue(review);
                const session = TestBed.inject(CoreFileSessionProvider);
                const setFiles = (question: AddonModQuizQuestionWSData, files: CoreFileSessionFile[]) => {
                    const id = TestBed.inject(CoreQuestionProvider).getQuestionComponentId(question, owner.componentId);
                    session.setFiles(owner.component, id, files, owner.siteId);
                };
                setFiles(first, shown[0].responsefileareas![0].files!);
                setFiles(second, [await TestBed.inject(CoreFileProvider).writeFile('tmp/new.txt', 'Low at seven')]);
                MemoryFile.isDiskFull = isFull;
                const late = TestBed.inject(AddonModQuizLateAnswers);
                const last = [
                    { question: first, answers: { answer: 'High at noon', attachments: '1' } },
                    { question: second, answers: { answer: 'Low at six', attachments: '2' } },
                ];
                expect(await late.keep({ ...play, offline: false, siteId: owner.siteId }, last)).toBe(true);
                expect(await getFilesBack(play)).toEqual(['new.txt']);
            },
        );
    });

    describe('as long as the site lacks something, also of one that is made online,', () => {
        const offline = () => TestBed.inject(AddonModQuizOfflineProvider);
        const begin = async () => {
            const play = { ...(await takeAway(LIGHTS)), offline: false };
            setOnline(true);
            const { choose, page, prefix } = await showPage(play);
            const getKept = async () => (await offline().getAnswers(play.attempt.id))[`${prefix}1_answer`];
            const answerAndWait = async (value: string) => {
                choose(1, value);
                page.autoSave.noteChange();
                await vi.waitFor(async () => expect(await getKept()).toBe(value));
            };

            return { answer: answerAndWait, page, play, prefix };
        };
        const isForgotten = async ({ attempt, quiz }: AddonModQuizPlay) =>
            vi.waitFor(async () =>
                expect([
                    await offline().getAttemptsOfQuiz(quiz.id),
                    await offline().getAnswers(attempt.id),
                    await offline().getSent(attempt.id),
                ]).toEqual([[], {}, []]),
            );

        it('keeps that, and nothing afterwards', async () => {
            const { answer: choose, page, play } = await begin();
            await choose('1');
            expect(await quizzes().isLastAttemptOfflineUnfinished(play.quiz)).toBe(false);
            await page.autoSave.saveNow();
            await isForgotten(play);
            page.autoSave.stopCheckChangesProcess();
        });

        it('brings the last answer there after the app was killed, also if an earlier one had arrived unheard', async () => {
            const { answer: choose, page, play, prefix } = await begin();
            await choose('0');
            tests.site.control.fail('truncated', 'mod_quiz_save_attempt');
            await page.autoSave.saveNow();
            await choose('1');
            page.autoSave.stopCheckChangesProcess();
            tests.site.control.behave();
            expect(await sync(play)).toMatchObject({ warnings: [] });
            const { questions } = await quizzes().getAttemptData(play.attempt.id, 0, play.preflightData, fresh);
            const chosen = convertToElement(questions[0].html).querySelector(`[name="${prefix}1_answer"][checked]`);
            expect(chosen?.getAttribute('value')).toBe('1');
            await isForgotten(play);
        });

        it('holds up nobody who goes on with it while the page that was handed in last is stuck on its way', async () => {
            const { answer: choose, page, play } = await begin();
            await choose('1');
            page.autoSave.stopCheckChangesProcess();
            const stuck = vi.spyOn(quizzes(), 'awaitHandIns').mockReturnValue(new Promise(() => undefined));
            const sending = sync(play);
            await vi.waitUntil(() => stuck.mock.calls.length);
            const editing = TestBed.inject(AddonModQuizSyncProvider).startEditing(play.quiz.id);
            await editing.ready;
            await sending;
            await isForgotten(play);
            editing.end();
        });
    });

    it('is given back by the words of what was chosen when the quiz is hidden before it arrives', async () => {
        const play = await takeAway(LIGHTS);
        const questions = await quizzes().getAttemptSummary(play.attempt.id, play.preflightData, stored);
        await answer(play, 0, { '1_answer': '1' });
        await answer(play, 1, { '4_sub0': '1' });
        tests.site.control.changeModule(play.quiz.coursemodule, { visible: false });
        setOnline(true);
        await TestBed.inject(AddonModQuizSyncProvider).syncWaiting(tests.siteId);
        const [{ text = '' }] = await getRefused(play);
        const given = [...convertToElement(text).querySelectorAll('li')].map((item) => item.textContent);
        const [first, , , last] = questions.map(({ html }) => convertToElement(html));
        expect(given).toEqual([
            first.querySelector('input[value="1"] + label')!.textContent,
            expect.stringMatching(`: ${last.querySelector('option[value="1"]')!.textContent}$`),
        ]);
        expect(text).toContain(first.querySelector('.qtext')!.textContent.trim());
    });

    it('is given back with the numbers that were typed, and without those of choices', () => {
        const found = TestBed.inject(AddonModQuizFoundAnswers);
        const describeAnswer = (field: string, answer: string) =>
            convertToElement(found.toHtml({ answer }, { html: `<div class="qtext">How deep?</div>${field}` })).textContent;
        const line = '<input type="text" name="q1:1_answer" value="">';
        const choice = '<input type="radio" name="q1:1_answer" value="4217">';
        expect(describeAnswer(line, '4217')).toBe('How deep?4217');
        expect(describeAnswer(line, '-7351')).toBe('How deep?-7351');
        expect(describeAnswer(choice, '4217')).not.toContain('4217');
        expect(describeAnswer('<textarea name="q1:1_answer"></textarea>', 'Not very')).toBe('Not very');
    });

    it('is known again by a typed line whose site leaves out the space that a keyboard put after it', () => {
        const found = TestBed.inject(AddonModQuizFoundAnswers);
        const line = {
            slot: 1,
            page: 0,
            type: 'shortanswer',
            html: '<input type="text" name="q1:1_answer" value="New York" readonly>',
        };
        const holds = (answer: string) => found.holds(line, { answer }, { component: '', componentId: 0 });
        expect(['New York ', 'New York', 'NewYork', 'New'].filter(holds)).toEqual(['New York ', 'New York']);
    });

    it('is known again by an essay whose pictures have new addresses, and by one that the site stored without its emoji', async () => {
        const found = TestBed.inject(AddonModQuizFoundAnswers);
        const holds = (onSite: string, answer: string, isExact = false) => {
            const html = `<textarea name="q1:1_answer">${onSite}</textarea>`;

            return found.holds({ slot: 1, page: 0, type: 'essay', html }, { answer }, { component: '', componentId: 0 }, isExact);
        };
        const draw = (place: string) => `<p>North <img src="https://school.example/${place}"></p>`;
        const onSite = draw('draftfile.php/5/user/draft/72/my%20map.png');
        const same = ['draftfile.php/5/user/draft/71/my%20map.png', 'webservice/pluginfile.php/9/question/a/1/my%20map.png?x=1'];
        expect(same.map((place) => holds(onSite, draw(place), true))).toEqual([true, true]);
        expect(holds(onSite, draw('draftfile.php/5/user/draft/71/chart.png'))).toBe(false);

        expect(['North 🧭', 'North', 'South 🧭'].map((text) => holds('North', text))).toEqual([true, true, false]);
        // What some sites could store is still to be sent, and an answer of nothing else is missed.
        expect([holds('North', 'North 🧭', true), holds('', '🧭')]).toEqual([false, false]);

        // The work of all accounts is sent also while none is open.
        const redrawn = '<textarea name="q1:1_answer">North</textarea><input type="hidden" name="q1:1_answer:itemid" value="72">';
        const own = { answer: 'North', 'answer:itemid': '71' };
        const isKnown = () =>
            found.holds({ slot: 1, page: 0, type: 'essay', html: redrawn }, own, { component: '', componentId: 0 });
        expect(isKnown()).toBe(true);
        await TestBed.inject(CoreSitesProvider).logout();
        await TestBed.inject(CoreQuestionDelegate).updateHandlers();
        expect(isKnown()).toBe(true);
    });

    it.each([
        { since: 'nothing has happened since', state: 'finished' },
        {
            since: 'the site has had it all along, and shows nothing of it',
            happen: async (play: AddonModQuizPlay) => {
                tests.site.control.changeModule(play.quiz.coursemodule, { settings: { hasReview: false } });
                await answerElsewhere(play, {}, 1);
            },
            state: 'finished',
        },
        {
            since: 'another device has gone on',
            happen: (play: AddonModQuizPlay) => answerElsewhere(play, { '1_:sequencecheck': 1, '1_answer': 1 }),
            state: 'inprogress',
            warning: 'answered on another device',
        },
        {
            since: 'the site lets nothing be stored',
            happen: async () => void vi.spyOn(CoreSite.prototype, 'isOfflineDisabled').mockReturnValue(true),
            state: 'inprogress',
            warning: 'hand it in again',
        },
        {
            since: 'its user has gone on',
            happen: ({ attempt, quiz }: AddonModQuizPlay) =>
                TestBed.inject(AddonModQuizSyncProvider).takeOver(quiz.id, attempt.id, tests.siteId),
            state: 'inprogress',
        },
        { since: 'its time was up, and its user has been given more', isTimeUp: true, state: 'inprogress' },
    ])('or handed in online as the app was closed, is $state when $since', async ({ happen, isTimeUp, state, warning }) => {
        const play = { ...(await takeAway(LIGHTS)), offline: false };
        setOnline(true);
        const questions = await quizzes().getAttemptSummary(play.attempt.id, play.preflightData, fresh);
        await TestBed.inject(AddonModQuizOfflineProvider).keepAnswers(play, {}, [], isTimeUp ? {} : getChecks(questions));
        await happen?.(play);
        await sync(play);
        const attempts = await quizzes().getUserAttempts(play.quiz.id, fresh);
        expect(attempts.map((attempt) => attempt.state)).toEqual([state]);
        const refused = await getRefused(play);
        expect(refused.map((work) => work.warning)).toEqual(warning ? [expect.stringContaining(warning)] : []);
        expect(await TestBed.inject(AddonModQuizOfflineProvider).getAllAttempts()).toEqual([]);
    });

    it('loses no answer that was saved, however often the app is killed', async () => {
        let play = await takeAway(LIGHTS);
        const { id } = play.attempt;
        /** What was saved last in each field, and what was being saved when the app was killed. */
        const saved = new Map<string, (string | undefined)[]>();
        const fields = ['1_answer', '2_answer', '3_answer', '4_sub0'];

        for (let round = 0; round < 40; round++) {
            const field = fields[round % 4];
            const value = String(Math.floor(Math.random() * 2) + Number(field === '4_sub0'));
            // Three times in four there is a network, and it is a bad one.
            const isConnected = round % 4 > 0;
            setOnline(isConnected);
            tests.site.control.behave();
            if (isConnected && Math.random() < 0.5) {
                tests.site.control.fail(Math.random() < 0.5 ? 'truncated' : 'error500', 'mod_quiz_process_attempt', 1);
            }

            let isKilled = false;
            const databases = TestBed.inject(DeviceDatabases);
            const run = databases.run.bind(databases);
            let left = Math.floor(Math.random() * 60);
            vi.spyOn(databases, 'run').mockImplementation((...query) => {
                isKilled ||= left-- <= 0;

                return isKilled ? new Promise(() => undefined) : run(...query);
            });
            saved.set(field, [...(saved.get(field) ?? [undefined]), value]);
            const work = async () => {
                await answer(play, Number(field[0]) > 2 ? 1 : 0, { [field]: value });
                saved.set(field, [value]);
                await sync(play).catch(() => undefined);
            };
            await Promise.race([work(), vi.waitUntil(() => isKilled, { interval: 1 })]);
            await tests.restart();
            setOnline(false);
            play = await open(LIGHTS);
        }

        tests.site.control.behave();
        setOnline(true);
        await sync(play);
        expect(await getRefused(play)).toEqual([]);
        const questions = await quizzes().getAttemptSummary(id, play.preflightData, fresh);
        const answers = TestBed.inject(CoreQuestionHelperProvider).getAnswersFromForm(
            convertToElement(questions.map(({ html }) => html).join('')),
        );
        for (const [field, values] of saved) {
            expect(values, field).toContain(answers[`q${id}:${field}`]);
        }
    });
});
