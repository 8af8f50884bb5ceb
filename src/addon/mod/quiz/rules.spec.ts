import { TestBed } from '@angular/core/testing';

import { AddonQtypeModule } from '@addon/qtype/qtype.module';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreModals } from '@navigation/modals';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreConstants } from '@singletons/constants';
import { useActivities } from '@testing/activities';
import { TestOverlays } from '@testing/overlays';

import { AddonModQuizAccessRulesModule } from './accessrules/accessrules.module';
import { AddonModQuizAccessRuleDelegate } from './providers/access-rules-delegate';
import { AddonModQuizProvider } from './providers/quiz';
import { AddonModQuizHelperProvider } from './providers/quiz-helper';
import type { AddonModQuizAttemptWSData, AddonModQuizQuizWSData } from './providers/records';
import { CoreSiteClockProvider } from '@providers/site-clock';
import { AddonModQuizModule } from './quiz.module';

const PASSWORD = 'The harbour master’s test';
const LIGHTS = 'Lights and buoys';

describe('The rules of quizzes', () => {
    const tests = useActivities(AddonModQuizModule, AddonModQuizAccessRulesModule, AddonQtypeModule);
    const fresh = { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
    const rules = () => TestBed.inject(AddonModQuizAccessRuleDelegate);
    const quizzes = () => TestBed.inject(AddonModQuizProvider);
    const answerForm = (...answers: unknown[]) => {
        const open = vi.spyOn(TestBed.inject(CoreModals), 'open').mockResolvedValue(undefined);
        answers.forEach((answer) => open.mockResolvedValueOnce(answer));

        return open;
    };

    const start = async (name: string, attempt?: AddonModQuizAttemptWSData, isLeft = () => false) => {
        const module = await tests.getModule(name);
        const quiz = await quizzes().getQuiz(module.course!, module.id);
        const accessInfo = await quizzes().getQuizAccessInformation(quiz.id, fresh);

        return TestBed.inject(AddonModQuizHelperProvider).getAndCheckPreflightData({
            quiz,
            accessInfo,
            attempt,
            preflightData: {},
            isLeft,
        });
    };

    it('ask for a password until it is right, remember it, and ask again once it has changed', async () => {
        const ask = answerForm({ quizpassword: 'gull' }, { quizpassword: 'seagull' });
        const starting = start(PASSWORD);
        const alert = await TestBed.inject(TestOverlays).nextAlert();
        expect(alert.options.message).toContain('incorrect');
        expect(ask).toHaveBeenCalledTimes(1);
        await alert.press('OK');
        const attempt = await starting;
        expect(ask).toHaveBeenCalledTimes(2);

        const quiz = { id: attempt.quiz } as AddonModQuizQuizWSData;
        await vi.waitUntil(async () => !(await rules().isPreflightCheckRequired(['quizaccess_password'], quiz)));

        await tests.restart();
        await start(PASSWORD, attempt);
        const askAgain = answerForm({ quizpassword: 'gannet' });
        tests.site.control.changeModule(tests.site.control.findModule(PASSWORD), { settings: { password: 'gannet' } });
        const continuing = start(PASSWORD, attempt);
        await (await TestBed.inject(TestOverlays).nextAlert()).press('OK');
        expect(await continuing).toEqual(attempt);
        expect(askAgain).toHaveBeenCalledTimes(1);
    });

    it('lead into the attempt that the site has begun although its reply got lost: the clock runs', async () => {
        const ask = answerForm({}, {});
        const { control } = tests.site;
        control.fail('truncated', 'mod_quiz_start_attempt', 1);
        // Nor can it be asked at first.
        control.fail('error500', 'mod_quiz_get_user_attempts', 1);
        const starting = start('Ten minutes of knots');
        await (await TestBed.inject(TestOverlays).nextAlert()).press('OK');
        expect((await starting).state).toBe(AddonModQuizProvider.ATTEMPT_IN_PROGRESS);
        expect(ask).toHaveBeenCalledTimes(2);
    });

    it('end the start when the user closes the form, or when nobody could fill it in', async () => {
        answerForm();
        await expect(start(PASSWORD)).rejects.toMatchObject({ coreCanceled: true });
        // Who has left by the time the site answers is told nothing, and asked nothing more.
        answerForm({ quizpassword: 'gull' });
        await expect(start(PASSWORD, undefined, () => true)).rejects.toMatchObject({ coreCanceled: true });
        expect(TestBed.inject(TestOverlays).alerts).toHaveLength(0);
        vi.spyOn(rules(), 'isAccessRuleSupported').mockReturnValue(false);
        await expect(start(PASSWORD)).rejects.toThrow('["quizaccess_password"]');
    });

    it.each([
        ['quizaccess_numattempts', 100, 0, false],
        ['quizaccess_timelimit', 10_000, 0, true],
        ['quizaccess_timelimit', -1, 0, true],
        ['quizaccess_timelimit', -1, 1, false],
        ['quizaccess_openclosedate', 3600, 0, false],
        ['quizaccess_openclosedate', 3599, 0, true],
        ['quizaccess_openclosedate', -1, 1, false],
        ['quizaccess_unknown', 100, 0, false],
    ])('%s, %i seconds before the end, preview %i: shows the time left: %s', (rule, left, preview, isShown) => {
        const attempt = { preview } as AddonModQuizAttemptWSData;
        // The clock of the device is an hour slow, and the site's counts.
        const now = Math.floor(Date.now() / 1000) + 3600;
        TestBed.inject(CoreSiteClockProvider).set(now);
        expect(quizzes().shouldShowTimeLeft(['quizaccess_ipaddress', rule], attempt, now + left)).toBe(isShown);
    });

    it('never show time that is not there, however slow the site is to start an attempt, and know it from its next word on', () => {
        vi.useFakeTimers({ now: 1_000_000_000 });
        try {
            const clock = TestBed.inject(CoreSiteClockProvider);
            const getDifference = () => Math.round((clock.now() - Date.now()) / 1000);
            // It starts the attempt at once, and says so 25 seconds later.
            const sentAt = Date.now();
            vi.advanceTimersByTime(25_000);
            clock.set(1_000_000, undefined, sentAt);
            expect([getDifference(), clock.isKnown()]).toEqual([0, false]);
            // Another site counts 20 seconds more, and is slow before it starts.
            clock.set(1_000_045, undefined, sentAt);
            expect(getDifference()).toBe(45);
            clock.noteChange(7, 1_000_045);
            clock.noteHandIn(7, Date.now());
            vi.advanceTimersByTime(1000);
            clock.noteChange(7, 1_000_045 + 1);
            expect([getDifference(), clock.isKnown()]).toEqual([21, true]);
        } finally {
            vi.useRealTimers();
        }
    });

    it.each([
        [undefined, undefined, false, true],
        [undefined, undefined, true, false],
        [200_000, {}, false, false],
        [400_000, {}, false, true],
        [undefined, {}, false, false],
    ])(
        'confirm to go on offline, synchronised %s ms ago, attempt %j, download %s: %s',
        async (age, attempt, prefetch, isAsked) => {
            const quiz = { ...(age && { syncTime: Date.now() - age }) } as AddonModQuizQuizWSData;
            const names = ['quizaccess_offlineattempts'];
            const open = attempt as AddonModQuizAttemptWSData | undefined;
            expect(await rules().isPreflightCheckRequired(names, quiz, open, prefetch)).toBe(isAsked);
            const data = {};
            await rules().getFixedPreflightData(names, quiz, data, open, prefetch);
            expect(data).toEqual({ confirmdatasaved: 1 });
        },
    );

    it('let no clock run that nobody has started: a course is downloaded without a new attempt', async () => {
        tests.site.control.changeModule(tests.site.control.findModule(LIGHTS), { settings: { timelimit: 600 } });
        const module = await tests.getModule(LIGHTS);
        const downloads = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const getAttempts = () => quizzes().getUserAttempts(Number(module.instance), fresh);
        const getStatus = () => downloads.getModuleStatus(module, module.course!, false, true);

        await downloads.prefetchModules('course', [module], module.course!);
        expect([(await getAttempts()).length, await getStatus()]).toEqual([0, CoreConstants.NOT_DOWNLOADED]);

        const ask = answerForm({});
        await downloads.prefetchModule(module, module.course!, true);
        expect(ask).toHaveBeenCalledTimes(1);
        expect([(await getAttempts()).length, await getStatus()]).toEqual([1, CoreConstants.DOWNLOADED]);
    });

    it.each([
        ['has closed', 0, { timeclose: 1_000_000 }],
        ['was handed in, though it may be taken once more', 1, { attempts: 2 }],
        ['was begun elsewhere with a password', 1, { password: 'seagull' }],
    ])('let a course be downloaded in which a quiz %s, and begin no other attempt at it', async (_case, count, settings) => {
        const { control } = tests.site;
        control.changeModule(control.findModule(LIGHTS), { settings: { allowofflineattempts: true, ...settings } });
        const module = await tests.getModule(LIGHTS);
        const preflightdata = Object.entries({ confirmdatasaved: '1', quizpassword: 'seagull' }).map(([name, value]) => ({
            name,
            value,
        }));
        if (count) {
            const started = await control.act('student', 'mod_quiz_start_attempt', { quizid: module.instance, preflightdata });
            const attemptid = (started as { attempt: { id: number } }).attempt.id;
            const finishattempt = Number(!('password' in settings));
            await control.act('student', 'mod_quiz_process_attempt', { attemptid, finishattempt, preflightdata });
        }
        const downloads = TestBed.inject(CoreCourseModulePrefetchDelegate);
        await downloads.prefetchModules('course', [module], module.course!);
        expect(await quizzes().getUserAttempts(Number(module.instance), fresh)).toHaveLength(count);
        expect(await downloads.getModuleStatus(module, module.course!, false, true)).toBe(CoreConstants.NOT_DOWNLOADED);
    });

    it.each([
        [{ timelimit: 600 }, 'inprogress', 1600],
        [{ timelimit: 600, graceperiod: 60 }, 'overdue', 1660],
        [{ timelimit: 600, timeclose: 1500 }, 'inprogress', 1500],
        [{ timelimit: 600 }, 'finished', 0],
        [{}, 'inprogress', 0],
    ])('end an attempt of a quiz with %j, %s, at second %i', (quiz, state, due) => {
        const attempt = { state, timestart: 1000 } as AddonModQuizAttemptWSData;
        const found = TestBed.inject(AddonModQuizProvider).getAttemptDueDate(quiz as AddonModQuizQuizWSData, attempt);
        expect(found).toBe(due * 1000);
    });
});
