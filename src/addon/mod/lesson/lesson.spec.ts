import { TestBed } from '@angular/core/testing';

import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseNavigation } from '@core/course/opening/navigation';
import { CoreCourseHelperProvider } from '@core/course/providers/course-helper-for-scripts';
import { CoreCourseLogHelperProvider } from '@core/course/providers/log-helper';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import type { CoreCoursesUserCourse } from '@core/courses/providers/records';
import { DeviceCredentials } from '@device/credentials';
import { NAV_PAGE } from '@navigation/nav-controller';
import { CoreReturns } from '@navigation/returns';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtils } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreWSError } from '@providers/ws';
import { useActivities } from '@testing/activities';
import { logIn } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';
import { TestStack, TestStackModule } from '@testing/stack';

import { AddonModLessonFeedback, readFeedback } from './classes/feedback';
import { readButtons, readContents, readQuestion } from './classes/page-html';
import { AddonModLessonFeedbackComponent } from './components/feedback/feedback';
import type { AddonModLessonIndexComponent } from './components/index/index';
import { LessonJump } from './constants';
import { AddonModLessonModule } from './lesson.module';
import { AddonModLessonPlayerPage } from './pages/player/player';
import { AddonModLessonRetake } from './pages/player/retake';
import { AddonModLessonProvider } from './providers/lesson';
import { AddonModLessonPrefetchHandler } from './providers/lesson-download';
import { AddonModLessonEngine } from './providers/lesson-engine';
import type { AddonModLessonShownPage } from './providers/lesson-engine';
import { AddonModLessonOfflineProvider } from './providers/lesson-offline';
import { AddonModLessonSyncProvider } from './providers/lesson-sync';
import { AddonModLessonPushClickHandler } from './providers/push-click-handler';
import type { AddonModLessonFormData } from './providers/records';

const NIGHT = 'Into the harbour at night';
const POINTS = 'Into the harbour, for points';

/** What a learner gives on each page, one try after another: texts of buttons and choices, or what they type. */
type Script = Record<string, string[][]>;

const script: Script = {
    'Into the harbour': [['The charts']],
    'On the chart': [['four'], ['4'], ['5.05 m'], ['5']],
    'Back to the start?': [['True'], ['False']],
    'What the lights say': [['Ask me something']],
    'Port side': [['Green'], ['Red']],
    'Seen at night': [[], ['A ferry', 'A gull'], ['A ferry', 'A buoy']],
    'The rope': [['  '], ['noose'], ['granny <b>knot</b>'], ['Bowline, of course']],
    'The colour of the buoy': [['I like any Color & <i>colour</i>'], ['RED and Black']],
    'Who does what?': [
        ['makes soup & bread', ''],
        ['keeps the log', 'makes soup & bread'],
        ['makes soup & bread', 'keeps the log'],
    ],
    'In your own words': [['<p>Mind the <em>rocks</em>.</p>']],
    'On land': [['Go ashore']],
    'Before you begin': [['Go on']],
    'One question': [['True']],
};

describe('Lessons', () => {
    const tests = useActivities(AddonModLessonModule, TestStackModule);
    const lessons = () => TestBed.inject(AddonModLessonProvider);
    const syncNow = () => TestBed.inject(AddonModLessonSyncProvider).syncWaiting(tests.siteId);

    const begin = async (name: string, isOffline = false) => {
        const { course: courseId = 0, id, instance } = await tests.getModule(name);
        const lesson = await lessons().getLesson(courseId, id);
        const accessInfo = await lessons().getAccessInformation(Number(instance));
        const play = { lesson, courseId, accessInfo, siteId: tests.siteId };

        return TestBed.runInInjectionContext(() => new AddonModLessonRetake(play, isOffline));
    };

    const download = async (name: string) => {
        const module = await tests.getModule(name);
        await TestBed.inject(AddonModLessonPrefetchHandler).prefetch(module, module.course ?? 0, true);
    };

    const say = (html = '') => CoreTextUtils.instance.cleanTags(html).replace(/\s+/g, ' ').trim();
    const sayFeedback = ({ answers, text }: AddonModLessonFeedback = { answers: [], text: '' }) => [
        say(text),
        ...answers.map(({ answer, response }) => `${say(answer)} -> ${say(response)}`),
    ];

    /** Fills the form in as a learner would. */
    const fillIn = (page: AddonModLessonShownPage, given: string[]): AddonModLessonFormData => {
        const button = readButtons(page.pagecontent).find(({ content }) => content === given[0]);
        if (!lessons().isQuestionPage(page.page.type)) {
            return button!.data;
        }
        const { fields, hidden } = readQuestion(page);
        const values = fields.flatMap((field, index) =>
            field.kind === 'choice'
                ? given.includes(say(field.label))
                    ? [[field.name, field.value]]
                    : []
                : [[field.name, given[index] ?? '']],
        );

        return { ...hidden, ...Object.fromEntries(values) };
    };

    /** Takes a lesson to its end, and gives all that the learner saw on the way. */
    const playThrough = async (retake: AddonModLessonRetake, tries: Script = script) => {
        const { seen } = await walk(retake, structuredClone(tries), retake.play.accessInfo.firstpageid);
        const { data } = await retake.finish();

        return [
            ...seen,
            Object.values(data)
                .map(({ message }) => message)
                .filter(Boolean),
        ];
    };

    /** Goes on for some steps, and uses up what the script says. */
    const walk = async (retake: AddonModLessonRetake, left: Script, next: number, steps = 60) => {
        const seen: unknown[] = [];
        for (let page = await retake.getPage(next); page && seen.length < steps; page = await retake.getPage(next)) {
            const given = left[page.page.title!]?.shift() ?? script[page.page.title!].at(-1)!;
            const { correctanswer, feedback, messages, newpageid, ongoingscore, progress } = await retake.process(
                page,
                fillIn(page, given),
            );
            seen.push([
                page.page.title,
                say(readContents(page)),
                page.messages.map(({ message }) => message),
                given,
                !!correctanswer,
                sayFeedback(feedback),
                messages?.map(({ message }) => message),
                ongoingscore,
                progress,
            ]);
            next = newpageid;
            if (next === LessonJump.endOfLesson) {
                break;
            }
        }

        return { seen, next };
    };

    const getGiven = async (name: string, attempt: number) => {
        const lessonid = (await tests.getModule(name)).instance;
        const { attempts } = (await tests.site.control.act('student', 'mod_lesson_get_questions_attempts', {
            lessonid,
            attempt,
        })) as {
            attempts: { pageid: number; answerid: number; correct: number; useranswer: string }[];
        };

        return attempts.map(({ pageid, answerid, correct, useranswer }) => ({ pageid, answerid, correct, useranswer }));
    };

    it.each([NIGHT, POINTS])('show the same offline as online, and come to the same: %s', async (name) => {
        const online = await playThrough(await begin(name));
        await download(name);
        setOnline(false);
        const retake = await begin(name, true);
        const offline = await playThrough(retake);
        expect(offline).toEqual(online);
        // What was answered the last time can still be looked at.
        await expect(lessons().getUserRetake(retake.play.lesson.id, 0)).resolves.toBeDefined();
        expect(online.length).toBeGreaterThan(18);

        setOnline(true);
        await syncNow();
        expect(await getGiven(name, 1)).toEqual(await getGiven(name, 0));
        expect(await TestBed.inject(AddonModLessonOfflineProvider).hasOfflineData((await begin(name)).play.lesson.id)).toBe(
            false,
        );
    });

    it('come to the same when replies get lost, and the app is killed on the way: no answer is missing, or there twice', async () => {
        await playThrough(await begin(NIGHT));
        await download(NIGHT);
        const left = structuredClone(script);
        let retake = await begin(NIGHT);
        let { next } = await walk(retake, left, retake.play.accessInfo.firstpageid, 3);
        expect(retake.isOffline()).toBe(false);
        // The site has this answer, and the app does not know it.
        tests.site.control.fail('truncated', 'mod_lesson_process_page', 1);
        ({ next } = await walk(retake, left, next, 4));
        expect(retake.isOffline()).toBe(true);

        await tests.restart();
        setOnline(false);
        retake = await begin(NIGHT, true);
        const { accessInfo, lesson } = retake.play;
        const from = await TestBed.inject(AddonModLessonEngine).getLastPageSeen(lesson, accessInfo.attemptscount, tests.siteId);
        expect(from).toBe(next);
        await walk(retake, left, next);
        await retake.finish();

        setOnline(true);
        const outbox = TestBed.inject(AddonModLessonOfflineProvider);
        for (let tries = 0; tries < 16; tries++) {
            tests.site.control.fail(tries % 4 ? 'truncated' : 'cut', 'mod_lesson_process_page', 1);
            await syncNow().catch(() => undefined);
        }
        tests.site.control.fail('truncated', 'mod_lesson_finish_attempt', 1);
        await syncNow().catch(() => undefined);
        await syncNow();
        expect(await outbox.hasOfflineData(lesson.id)).toBe(false);
        expect(await getGiven(NIGHT, 1)).toEqual(await getGiven(NIGHT, 0));
        expect((await lessons().getAccessInformation(lesson.id)).attemptscount).toBe(2);
    });

    /** Goes on with a lesson that needs the site. What was answered before is no sign of the next answer. */
    const answerOnce = async () => {
        tests.site.control.changeModule(tests.site.control.findModule(NIGHT), { settings: { allowofflineattempts: false } });
        const first = await begin(NIGHT);
        const { next } = await walk(first, { 'On the chart': [['4']] }, first.play.accessInfo.firstpageid, 2);
        const retake = await begin(NIGHT);
        await retake.launch();

        return { next, page: (await retake.getPage(next))!, retake };
    };

    it.each([
        ['4.8', 'tells', false],
        ['5', 'tells', true],
        ['5', 'does not tell', true],
    ])(
        'need the site, and count %s once when it is given again since the reply got lost, also if the site %s where it leads',
        async (answer, what, isRight) => {
            const { next, page, retake } = await answerOnce();
            if (what === 'does not tell') {
                page.answers.forEach((entry) => delete entry.jumpto);
            }
            const form = fillIn(page, [answer]);
            for (const failure of ['cut', 'truncated'] as const) {
                tests.site.control.fail(failure, 'mod_lesson_process_page');
                await expect(retake.process(page, form)).rejects.toBeDefined();
                tests.site.control.behave();
            }
            const { correctanswer, newpageid } = await retake.process(page, form);

            expect([!!correctanswer, newpageid === next]).toEqual([isRight, !isRight]);
            expect((await getGiven(NIGHT, 0)).map(({ useranswer }) => useranswer)).toEqual(['4', answer]);
            // What is answered anew is another try.
            await retake.process(page, form);
            expect(await getGiven(NIGHT, 0)).toHaveLength(3);
        },
    );

    it('need the site, and give it the answer that was changed after the reply to another got lost', async () => {
        const { page, retake } = await answerOnce();
        tests.site.control.fail('truncated', 'mod_lesson_process_page', 1);
        await expect(retake.process(page, fillIn(page, ['4.8']))).rejects.toBeDefined();
        tests.site.control.fail('cut', 'mod_lesson_process_page', 1);
        await expect(retake.process(page, fillIn(page, ['5']))).rejects.toBeDefined();
        tests.site.control.behave();
        expect(await retake.process(page, fillIn(page, ['5']))).toMatchObject({ correctanswer: true });
        expect((await getGiven(NIGHT, 0)).map(({ useranswer }) => useranswer)).toEqual(['4', '4.8', '5']);
    });

    it.each([true, false])(
        'can be taken again without a connection right after the last time, where that is allowed: %s',
        async (again) => {
            tests.site.control.changeModule(tests.site.control.findModule(NIGHT), { settings: { retake: again } });
            await download(NIGHT);
            const first = await begin(NIGHT);
            await first.launch();
            await walk(first, structuredClone(script), first.play.accessInfo.firstpageid);
            await first.finish();
            await first['upToDate'];
            setOnline(false);
            const next = await begin(NIGHT, true);
            const page = next.getPage(next.play.accessInfo.firstpageid);
            await (again ? expect(page).resolves.toBeDefined() : expect(page).rejects.toBeDefined());
        },
    );

    it('go on where only the site can judge an answer, which arrives once', async () => {
        const name = 'Only once';
        const answers = [{ text: '(?i)blue', score: 1 }];
        const pages = [{ title: 'The sea', kind: 'shortAnswer', option: true, contents: '<p>Its colour?</p>', answers }];
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { pages } });
        await download(name);
        const retake = await begin(name);
        const page = await retake.getPage(retake.play.accessInfo.firstpageid);
        tests.site.control.fail('truncated', 'mod_lesson_process_page', 1);
        const { feedback, newpageid } = await retake.process(page!, fillIn(page!, ['Blue']));
        expect(sayFeedback(feedback)).toEqual([expect.stringContaining('on this device'), 'Blue -> ']);
        expect(newpageid).toBe(LessonJump.endOfLesson);

        await syncNow();
        expect(await getGiven(name, 0)).toEqual([expect.objectContaining({ correct: 1, useranswer: 'Blue' })]);
    });

    it('give the site an answer once that was still on its way there when they went on without it', async () => {
        await download(NIGHT);
        const retake = await begin(NIGHT);
        await retake.launch();
        const { next } = await walk(retake, { 'On the chart': [['4']] }, retake.play.accessInfo.firstpageid, 1);
        const page = (await retake.getPage(next))!;
        tests.site.control.slow(4000, 'mod_lesson_process_page');
        await retake.process(page, fillIn(page, ['4']));
        expect(retake.isOffline()).toBe(true);
        await syncNow();
        expect(await getGiven(NIGHT, 0)).toHaveLength(1);
    });

    it('tell no score while only the site can judge an answer, and promise to send only what is kept', async () => {
        const answers = [{ text: '(?i)blue', score: 1 }];
        const pages = [{ title: 'The sea', kind: 'shortAnswer', option: true, contents: '<p>Its colour?</p>', answers }];
        tests.site.control.changeModule(tests.site.control.findModule(NIGHT), { settings: { pages, ongoing: true } });
        await download(NIGHT);
        setOnline(false);
        const retake = await begin(NIGHT, true);
        const { accessInfo, lesson } = retake.play;
        const page = (await retake.getPage(accessInfo.firstpageid))!;
        const form = fillIn(page, ['Blue']);
        const { ongoingscore } = await retake.process(page, form);
        expect([lesson.ongoing, ongoingscore]).toEqual([expect.toSatisfy(Boolean), '']);
        expect(Object.keys((await retake.finish()).data)).toEqual(['numberofpagesviewed']);

        // Teachers only try the lesson out.
        const play = { ...retake.play, accessInfo: { ...accessInfo, canmanage: true } };
        const { feedback } = await TestBed.inject(AddonModLessonEngine).processPage(play, page, form);
        expect(sayFeedback(feedback)).toEqual(['', 'Blue -> ']);
    });

    it('end for who goes back from the end and answers more, and not before those answers', async () => {
        await download(NIGHT);
        setOnline(false);
        const retake = await begin(NIGHT, true);
        const { firstpageid } = retake.play.accessInfo;
        await walk(retake, structuredClone(script), firstpageid, 3);
        await retake.finish();
        await walk(retake, structuredClone(script), firstpageid, 4);
        expect(await retake.isFinished()).toBe(true);
        setOnline(true);
        await syncNow();
        expect(await getGiven(NIGHT, 0)).toHaveLength(3);
        expect((await lessons().getAccessInformation(retake.play.lesson.id)).attemptscount).toBe(1);
    });

    it('reach the site with all that was answered since, when it replies to an answer late', async () => {
        await download(NIGHT);
        const sync = TestBed.inject(AddonModLessonSyncProvider);
        const reply = Promise.withResolvers<void>();
        const retake = await begin(NIGHT, true);
        const { accessInfo, lesson } = retake.play;
        void sync.sendDirectly(lesson.id, tests.siteId, () => reply.promise);
        await walk(retake, structuredClone(script), accessInfo.firstpageid, 3);
        const runSync = vi.spyOn(sync, 'runSync');
        const syncing = sync.syncLesson(lesson.id);
        await vi.waitFor(() => expect(runSync).toHaveBeenCalled());
        reply.resolve();
        await syncing;
        expect(await TestBed.inject(AddonModLessonOfflineProvider).hasOfflineData(lesson.id)).toBe(false);
    });

    it('need the site, and show the result when they are ended again since the reply got lost', async () => {
        const name = 'Only once';
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { allowofflineattempts: false } });
        const retake = await begin(name);
        await walk(retake, structuredClone(script), retake.play.accessInfo.firstpageid);
        for (const failure of ['cut', 'truncated'] as const) {
            tests.site.control.fail(failure, 'mod_lesson_finish_attempt');
            await expect(retake.finish()).rejects.toBeDefined();
            tests.site.control.behave();
        }

        expect((await retake.finish()).data).toMatchObject({ numberofcorrectanswers: { value: '1' } });
    });

    describe('that changed while the learner was away', () => {
        const answerOffline = async (name: string, steps: number) => {
            await download(name);
            setOnline(false);
            const retake = await begin(name, true);
            await walk(retake, structuredClone(script), retake.play.accessInfo.firstpageid, steps);
            setOnline(true);

            return retake.play.lesson.id;
        };
        const getRefused = async (lessonId: number) => {
            const { COMPONENT } = AddonModLessonProvider;
            const refused = await TestBed.inject(CoreSyncProvider).getRefusedWork(
                COMPONENT,
                { activityId: lessonId },
                tests.siteId,
            );

            return refused.map(({ text, warning }) => [say(text.replaceAll('</p>', ' ')), warning.replace(/^.*offline\. /, '')]);
        };

        const setDeadline = (deadline: number) =>
            tests.site.control.changeModule(tests.site.control.findModule(NIGHT), { settings: { deadline } });

        it('give back all answers at once if the retake was finished elsewhere', async () => {
            const lessonId = await answerOffline(NIGHT, 5);
            await tests.site.control.act('student', 'mod_lesson_finish_attempt', { lessonid: lessonId });
            await syncNow();
            const answers = ['On the chart 4', 'On the chart 5.05', 'Back to the start? True'];
            expect(await getRefused(lessonId)).toEqual([[answers.join(' '), 'This try was finished elsewhere.']]);
            expect(await getGiven(NIGHT, 0)).toEqual([]);
        });

        it('keep the answers that still have a place', async () => {
            const lessonId = await answerOffline('Only once', 2);
            const pages = [{ title: 'Before you begin', kind: 'branchTable', answers: [{ text: 'Go on' }] }];
            tests.site.control.changeModule(tests.site.control.findModule('Only once'), { settings: { pages } });
            await syncNow();
            expect(await getRefused(lessonId)).toEqual([['One question True', 'This page is not in the lesson any more.']]);
        });

        it('wait while they are closed, also if that happens on the way, and arrive once they open again', async () => {
            const lessonId = await answerOffline(NIGHT, 5);
            setDeadline(1);
            await expect(syncNow()).rejects.toThrow('This lesson closed on');
            setDeadline(0);
            const send = lessons().processPageOnline.bind(lessons());
            const sending = vi.spyOn(lessons(), 'processPageOnline').mockImplementation(async (...args) => {
                const result = await send(...args);
                setDeadline(1);

                return result;
            });
            await expect(syncNow()).rejects.toThrow('This lesson closed on');
            sending.mockRestore();
            setDeadline(0);
            await syncNow();
            expect([await getRefused(lessonId), await getGiven(NIGHT, 0)]).toEqual(
                [[], { length: 3 }].map((part) => expect.objectContaining(part)),
            );
        });

        const passDays = (days: number) =>
            vi
                .spyOn(TestBed.inject(CoreTimeUtilsProvider), 'timestamp')
                .mockReturnValue(Math.ceil(Date.now() / 1000) + days * 86400);

        it('take answers that waited, if they were open in between or the learner went on', async () => {
            const lessonId = await answerOffline(NIGHT, 3);
            passDays(1);
            setDeadline(1);
            await expect(syncNow()).rejects.toThrow('This lesson closed on');
            setDeadline(0);
            tests.site.control.fail('cut', 'mod_lesson_process_page');
            await expect(syncNow()).rejects.toBeDefined();
            tests.site.control.behave();
            passDays(40);
            setDeadline(1);
            await expect(syncNow()).rejects.toThrow('This lesson closed on');

            passDays(50);
            setOnline(false);
            const retake = await begin(NIGHT, true);
            const { accessInfo, lesson } = retake.play;
            const engine = TestBed.inject(AddonModLessonEngine);
            const from = await engine.getLastPageSeen(lesson, accessInfo.attemptscount, tests.siteId);
            await walk(retake, structuredClone(script), Number(from), 2);
            setOnline(true);
            passDays(80);
            setDeadline(0);
            await syncNow();
            expect([await getRefused(lessonId), await getGiven(NIGHT, 0)]).toEqual([[], expect.objectContaining({ length: 2 })]);
        });

        it('give the answers back once they were closed for weeks, and leave the next class its try', async () => {
            const lessonId = await answerOffline(NIGHT, 5);
            // The device was away for long, which is no fault of the teacher's.
            passDays(40);
            setDeadline(1);
            await expect(syncNow()).rejects.toThrow('This lesson closed on');
            passDays(60);
            await expect(syncNow()).rejects.toThrow('This lesson closed on');
            expect(await getRefused(lessonId)).toEqual([]);

            passDays(300);
            setDeadline(0);
            tests.site.control.forgetRequests();
            await syncNow();
            const answers = ['On the chart 4', 'On the chart 5.05', 'Back to the start? True'];
            expect(await getRefused(lessonId)).toEqual([
                [answers.join(' '), 'Your answers waited more than four weeks for this lesson.'],
            ]);
            expect(tests.site.control.calls().filter((name) => /launch|process|finish/.test(name))).toEqual([]);
        });
    });

    it('let in who waits for them to open, and who was refused before the teacher moved the end', async () => {
        const { control } = tests.site;
        const opens = Math.floor(Date.now() / 1000) + 3600;
        control.changeModule(control.findModule('The lesson of next spring'), { settings: { available: opens } });
        const news = vi.spyOn(TestBed.inject(CoreReturns), 'renewOld');
        const { element } = await tests.open('The lesson of next spring');
        expect(element.textContent).toContain('This lesson opens');
        const clock = vi.spyOn(Date, 'now').mockReturnValue(opens * 1000);
        document.dispatchEvent(new Event('visibilitychange'));
        await vi.waitFor(() => expect(element.textContent).not.toContain('This lesson opens'));
        clock.mockRestore();

        const closed = 'The lesson of last winter';
        expect((await tests.open(closed)).element.textContent).toContain('This lesson closed');
        // Who opens it again while this screen still asks the site shares its answer.
        await vi.waitFor(() => expect(news).toHaveResolvedTimes(2));
        control.changeModule(control.findModule(closed), { settings: { deadline: 0 } });
        const { element: later } = await tests.open(closed);
        await vi.waitFor(() => expect(later.textContent).not.toContain('This lesson closed'));
    });

    it('ask for a password once, keep it to themselves, and send it with what was done offline', async () => {
        const name = 'The pilot’s lesson';
        const turn = async (secret: string) => [...secret].toReversed().join('');
        vi.spyOn(TestBed.inject(DeviceCredentials), 'protect').mockImplementation(turn);
        vi.spyOn(TestBed.inject(DeviceCredentials), 'reveal').mockImplementation(turn);
        const downloads = TestBed.inject(AddonModLessonPrefetchHandler);
        const module = await tests.getModule(name);
        // The course comes without it.
        expect(await downloads.getDownloadSize(module, module.course ?? 0)).toEqual({ size: 0, total: true });
        await downloads.prefetch(module, module.course ?? 0);
        await expect(lessons().getPages(Number(module.instance), { siteId: tests.siteId })).rejects.toThrow();

        const course = { id: module.course } as CoreCoursesUserCourse;
        const toast = vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showToast');
        const sections = [{ id: 1, name: '', modules: Array.from({ length: 5 }, () => ({ ...module })) }];
        await TestBed.inject(CoreCourseHelperProvider).prefetchCourse(course, sections, [], []);
        const notice = `${name}, ${name}, ${name}, +2: Open this once, type the password, and download the course again.`;
        expect(toast).toHaveBeenCalledWith(notice, false, expect.any(Number), '', false);
        expect(await TestBed.inject(CoreCourseProvider).getCourseStatus(course.id)).toBe('outdated');
        // Another account, which came on screen meanwhile, is told nothing of it.
        toast.mockClear();
        const isCurrent = vi.spyOn(TestBed.inject(CoreSitesProvider), 'isCurrentSite').mockReturnValue(false);
        await TestBed.inject(CoreCourseHelperProvider).prefetchCourse(course, sections, [], [], tests.siteId);
        expect(toast).not.toHaveBeenCalled();
        isCurrent.mockRestore();
        setOnline(false);
        const offline = await tests.open<AddonModLessonIndexComponent>(name);
        expect(offline.element.querySelector('input')).toBeNull();
        offline.fixture.destroy();
        setOnline(true);

        const { element, screen } = await tests.open<AddonModLessonIndexComponent>(name);
        const type = async (password: string) => {
            element.querySelector('input')!.value = password;
            element.querySelector('form')!.dispatchEvent(new Event('submit'));
        };
        await type('gull');
        expect((await TestBed.inject(TestOverlays).nextAlert()).textContent).toContain('This is not the password');
        await type('cormorant');
        await vi.waitUntil(() => element.textContent.includes('Start'));
        const db = await TestBed.inject(CoreSitesProvider).getSiteDb(tests.siteId);
        const readAll = async (table: string) => JSON.stringify(await db.getAllRecords(table));
        expect(await readAll(AddonModLessonProvider.PASSWORD_TABLE)).not.toContain('cormorant');

        // Nor does a password that was changed since hold the course up.
        await lessons().storePassword(Number(module.instance), 'gull', tests.siteId);
        expect(await downloads.getDownloadSize(module, module.course ?? 0)).toEqual({ size: 0, total: true });
        await lessons().storePassword(Number(module.instance), 'cormorant', tests.siteId);

        await download(name);
        setOnline(false);
        await lessons().logViewLesson(screen.activity()!.id);
        expect(await readAll('course_activity_log')).toMatch(/lessonid(?!.*cormorant)/);
        const { course: courseId = 0, instance } = await tests.getModule(name);
        const options = { siteId: tests.siteId, password: 'cormorant' };
        const lesson = await lessons().getLessonWithPassword(Number(instance), options);
        const accessInfo = await lessons().getAccessInformation(lesson.id);
        const play = { lesson, courseId, accessInfo, ...options };
        await playThrough(TestBed.runInInjectionContext(() => new AddonModLessonRetake(play, true)));
        setOnline(true);
        await syncNow();
        expect(await getGiven(name, 0)).toHaveLength(1);
        await TestBed.inject(CoreCourseLogHelperProvider).syncSite(tests.siteId);
        expect(await readAll('course_activity_log')).toBe('[]');
    });

    it('begin with their password while the site is asked for them once more', async () => {
        vi.spyOn(TestBed.inject(DeviceCredentials), 'protect').mockImplementation(async (secret) => secret);
        vi.spyOn(TestBed.inject(DeviceCredentials), 'reveal').mockImplementation(async (secret) => secret);
        const { instance } = await tests.getModule('The pilot’s lesson');
        await lessons().storePassword(Number(instance), 'cormorant', tests.siteId);
        const { screen } = await tests.open<AddonModLessonIndexComponent>('The pilot’s lesson');
        const { controller } = TestBed.inject(TestStack);
        controller.setShown([TestBed.inject(NAV_PAGE)]);
        const push = vi.spyOn(controller, 'push').mockResolvedValue(true);
        vi.spyOn(TestBed.inject(CoreCourseModulePrefetchDelegate), 'prefetchModule').mockResolvedValue();
        const answer = Promise.withResolvers<never>();
        const reading = vi.spyOn(lessons(), 'getLessonWithPassword').mockReturnValue(answer.promise);
        const refreshing = screen.doRefresh();
        await vi.waitUntil(() => reading.mock.calls.length);
        await screen['play']();
        expect(push.mock.lastCall![1]).toMatchObject({ password: 'cormorant' });

        answer.reject(CoreWSError.refused('No'));
        await refreshing;
        expect(screen['isPasswordWanted']()).toBe(true);
        expect(screen['password']()).toBeUndefined();
    });

    it('go on with the clock of their latest start, with and without the site', async () => {
        const name = 'Ten minutes to low tide';
        await download(name);
        const retake = await begin(name);
        await retake.launch();
        const end = await retake.getEndTime();
        setOnline(false);
        vi.spyOn(Date, 'now').mockReturnValue((end - 400) * 1000);
        expect(await (await begin(name, true)).getEndTime()).toBeCloseTo(end, -1);
        setOnline(true);
        await retake.getPage(retake.play.accessInfo.firstpageid);
        await lessons().records.invalidateAnswers(retake.play.lesson.id, tests.siteId);
        expect(await (await begin(name)).getEndTime()).toBeCloseTo(end, -1);
        vi.mocked(Date.now).mockRestore();
    });

    it('count down from the limit that holds when the learner begins', async () => {
        const name = 'Ten minutes to low tide';
        const { course, instance } = await tests.getModule(name);
        await lessons().getLessonById(course!, Number(instance));
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { timelimit: 1200 } });
        const fixture = TestBed.createComponent(AddonModLessonPlayerPage);
        fixture.componentRef.setInput('lessonId', instance);
        fixture.componentRef.setInput('courseId', course);
        fixture.autoDetectChanges();
        const end = await vi.waitUntil(() => fixture.componentInstance['endTime']());
        expect(Math.abs(end - Date.now() / 1000 - 1200)).toBeLessThan(5);
    });

    it.each([
        { allowofflineattempts: true, isLost: false },
        { allowofflineattempts: true, isLost: true },
        { allowofflineattempts: false, isLost: true },
    ])('show what is left by the clock of the site to who had left before the first page came: %o', async (given) => {
        const { allowofflineattempts, isLost } = given;
        const name = 'Ten minutes to low tide';
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { allowofflineattempts } });
        const { course, instance } = await tests.getModule(name);
        await (await begin(name)).launch();
        tests.site.control.setClock(200);
        if (isLost) {
            vi.spyOn(lessons(), 'getTimers').mockRejectedValueOnce(CoreWSError.notReached('Lost'));
        }
        const fixture = TestBed.createComponent(AddonModLessonPlayerPage);
        fixture.componentRef.setInput('lessonId', instance);
        fixture.componentRef.setInput('courseId', course);
        fixture.autoDetectChanges();
        const end = await vi.waitUntil(() => fixture.componentInstance['endTime']());
        expect(Math.abs(end - Date.now() / 1000 - 400)).toBeLessThan(5);
    });

    it.each([
        ['tells its time', -3600],
        ['does not', 0],
    ])('are not ended by a device whose clock is an hour ahead, if the site %s', async (_, lead) => {
        const name = 'Ten minutes to low tide';
        tests.site.control.setClock(lead);
        const first = await begin(name);
        await first.launch();
        await first.getEndTime();
        await first.getPage(first.play.accessInfo.firstpageid);
        await lessons().records.invalidateAnswers(first.play.lesson.id, tests.siteId);
        const now = Date.now();
        if (!lead) {
            // What a start has told of the site's clock is of no use once the device's was set.
            await tests.restart();
            vi.spyOn(Date, 'now').mockReturnValue(now + 3_600_000);
        }
        const second = await begin(name);
        await second.launch();
        const end = await second.getEndTime();
        expect(lead ? Math.abs(end - now / 1000 - 600) < 5 : end === 0).toBe(true);
        expect(second.mayBeOver(CoreWSError.refused('It is over'))).toBe(!lead);
        vi.restoreAllMocks();
    });

    it('run their clock from when the learner begins, not from the download', async () => {
        const name = 'Ten minutes to low tide';
        await download(name);
        const launches = () =>
            tests.site.control.requests().filter(({ functions }) => functions.includes('mod_lesson_launch_attempt'));
        expect(launches()).toHaveLength(0);
        setOnline(false);
        const retake = await begin(name, true);
        const end = await retake.getEndTime();
        expect(Math.abs(end - Date.now() / 1000 - 600)).toBeLessThan(5);
        await walk(retake, {}, retake.play.accessInfo.firstpageid, 1);
        // The clock goes on while the app is closed.
        vi.spyOn(Date, 'now').mockReturnValue((end - 100) * 1000);
        expect(await (await begin(name, true)).getEndTime()).toBe(end);
        const { data } = await retake.finish(true);
        expect(Object.keys(data)).toEqual(['eolstudentoutoftime', 'noattemptrecordsfound']);
        vi.mocked(Date.now).mockRestore();

        setOnline(true);
        tests.site.control.forgetRequests();
        await syncNow();
        expect(launches()).toHaveLength(1);
        const finish = tests.site.control.requests().map(({ params }) => params);
        expect(JSON.stringify(finish)).toMatch(/"outoftime":"?1/);
    });

    it('begin no attempt for those who went elsewhere while it was downloaded', async () => {
        const { controller } = TestBed.inject(TestStack);
        const page = TestBed.inject(NAV_PAGE);
        controller.setShown([page]);
        const { screen } = await tests.open<AddonModLessonIndexComponent>(NIGHT);
        const download = Promise.withResolvers<void>();
        vi.spyOn(TestBed.inject(CoreCourseModulePrefetchDelegate), 'prefetchModule').mockReturnValue(download.promise);
        const push = vi.spyOn(controller, 'push');
        const starting = screen['play']();
        await vi.waitUntil(() => screen['isDownloading']());
        controller.setShown([page, { name: 'Other', params: {} }]);
        download.resolve();
        await starting;
        expect(push).not.toHaveBeenCalled();

        controller.setShown([page]);
        await screen['play']();
        expect(push).toHaveBeenCalledOnce();
    });

    it.each([true, false])(
        'go on where the learner stood when the app was closed, if they can be taken offline: %s',
        async (isKept) => {
            const { control } = tests.site;
            control.changeModule(control.findModule(NIGHT), { settings: { allowofflineattempts: isKept } });
            await download(NIGHT);
            await tests.open(NIGHT);
            const retake = await begin(NIGHT);
            await retake.launch();
            const { accessInfo, lesson } = retake.play;
            const { next } = await walk(retake, { 'On the chart': [['5']] }, accessInfo.firstpageid, 2);
            await vi.waitFor(async () =>
                expect(await lessons().getAccessInformation(lesson.id)).toMatchObject({ lastpageseen: next }),
            );
            await tests.restart();
            setOnline(false);
            const { screen } = await tests.open<AddonModLessonIndexComponent>(NIGHT);
            expect(screen['lastPageId']()).toBe(next);

            // To read all of them again moves nobody on.
            setOnline(true);
            await download(NIGHT);
            expect(
                await control.act('student', 'mod_lesson_get_lesson_access_information', { lessonid: lesson.id }),
            ).toMatchObject({
                lastpageseen: next,
            });
        },
    );

    it('show the result of who ended them offline, and begin no other attempt, if the site has the end by then', async () => {
        const name = 'Only once';
        await download(name);
        setOnline(false);
        const retake = await begin(name, true);
        await walk(retake, structuredClone(script), retake.play.accessInfo.firstpageid);
        await retake.finish();
        const { controller } = TestBed.inject(TestStack);
        const push = vi.spyOn(controller, 'push').mockResolvedValue(true);
        const { element } = await tests.open<AddonModLessonIndexComponent>(name);
        [...element.querySelectorAll('ion-button')].find((button) => say(button.innerHTML) === 'Show the result')!.click();
        setOnline(true);
        await syncNow();

        tests.site.control.forgetRequests();
        const fixture = TestBed.createComponent(AddonModLessonPlayerPage);
        Object.entries(push.mock.lastCall![1] as object).forEach(([key, value]) => fixture.componentRef.setInput(key, value));
        fixture.autoDetectChanges();
        await vi.waitUntil(() => fixture.componentInstance['loaded']());
        expect(fixture.componentInstance['end']()).toMatchObject({ numberofcorrectanswers: { value: '1' } });
        expect(tests.site.control.calls()).not.toContain('mod_lesson_launch_attempt');
    });

    it.each([
        { who: 'has given the last answer', given: 'True', goOn: 'end', start: 'question' },
        { who: 'may try again', given: 'False', goOn: 'question', start: 'question' },
        { who: 'only looks at it', username: 'teacher', given: 'True', start: 'question' },
    ] as const)('go on, after what was said to an answer, for who $who', async ({ given, start, ...expected }) => {
        if ('username' in expected) {
            await logIn(tests.site.url, expected.username);
        }
        const answers = [{ text: 'True', score: 1 }, { text: 'False' }];
        // Who is wrong goes on, too, which only points allow.
        const settings = { pages: [{ title: 'One question', kind: 'trueFalse', answers }], custom: true, review: true };
        tests.site.control.changeModule(tests.site.control.findModule('A lesson'), { settings });
        const { controller } = TestBed.inject(TestStack);
        controller.setShown([TestBed.inject(NAV_PAGE)]);
        const push = vi.spyOn(controller, 'push').mockResolvedValue(true);
        const press = async (name: RegExp) => {
            const { element } = await tests.open<AddonModLessonIndexComponent>('A lesson');
            push.mockClear();
            [...element.querySelectorAll('ion-button')].find((button) => name.test(say(button.innerHTML)))!.click();
            await vi.waitUntil(() => push.mock.calls.length);
            const fixture = TestBed.createComponent(AddonModLessonPlayerPage);
            const params = push.mock.lastCall![1] as object;
            Object.entries(params).forEach(([key, value]) => fixture.componentRef.setInput(key, value));
            fixture.autoDetectChanges();
            await vi.waitUntil(() => fixture.componentInstance['loaded']());
            const player = fixture.componentInstance;

            return {
                shown: player['end']() ? 'end' : 'question',
                answer: async () => {
                    await player['processPage'](fillIn(player['page']()!, [given]));
                    expect(player['outcome']()).toBeDefined();
                    fixture.destroy();
                },
            };
        };
        await (await press(/Start|Preview/)).answer();
        const again = await press(/Start|Preview/);
        expect(again.shown).toBe(start);
        if ('goOn' in expected) {
            await again.answer();
            expect((await press(/Go on/)).shown).toBe(expected.goOn);
        }
    });

    it('lead those who go on with one into no other when it was finished elsewhere', async () => {
        const { control } = tests.site;
        control.changeModule(control.findModule(NIGHT), { settings: { allowofflineattempts: false } });
        const { controller } = TestBed.inject(TestStack);
        const page = TestBed.inject(NAV_PAGE);
        controller.setShown([page]);
        const retake = await begin(NIGHT);
        await retake.launch();
        await walk(retake, {}, retake.play.accessInfo.firstpageid, 2);
        const { element } = await tests.open<AddonModLessonIndexComponent>(NIGHT);
        await control.act('student', 'mod_lesson_finish_attempt', { lessonid: retake.play.lesson.id });
        const push = vi.spyOn(controller, 'push');
        [...element.querySelectorAll('ion-button')].find((button) => say(button.innerHTML) === 'Go on')!.click();
        await vi.waitUntil(() => push.mock.calls.length);

        control.forgetRequests();
        controller.setShown([{ name: 'Lesson', params: {} }, page]);
        const fixture = TestBed.createComponent(AddonModLessonPlayerPage);
        Object.entries(push.mock.lastCall![1] as object).forEach(([key, value]) => fixture.componentRef.setInput(key, value));
        fixture.autoDetectChanges();
        await vi.waitUntil(() => controller.pages().length === 1);
        expect(control.calls()).not.toContain('mod_lesson_launch_attempt');
        expect(TestBed.inject(TestOverlays).toasts.at(-1)?.options.message).toContain('finished elsewhere');
    });

    it('show the next page also to who has selected something on the last one', async () => {
        const { course, instance } = await tests.getModule(NIGHT);
        const fixture = TestBed.createComponent(AddonModLessonPlayerPage);
        fixture.componentRef.setInput('lessonId', instance);
        fixture.componentRef.setInput('courseId', course);
        fixture.autoDetectChanges();
        const element = fixture.nativeElement as HTMLElement;
        const getContents = () => element.querySelector('h2 + core-format-text')!;
        const first = await vi.waitUntil(() => getContents()?.textContent);
        document.getSelection()!.selectAllChildren(getContents());

        [...element.querySelectorAll('ion-button')].find((button) => say(button.innerHTML) === 'The charts')!.click();
        await vi.waitUntil(() => element.querySelector('h2')!.textContent.includes('On the chart'));
        await vi.waitFor(() => expect(getContents().textContent).not.toBe(first));
    });

    it('begin with the site where they cannot be downloaded, and not without it', async () => {
        const { controller } = TestBed.inject(TestStack);
        controller.setShown([TestBed.inject(NAV_PAGE)]);
        const { screen } = await tests.open<AddonModLessonIndexComponent>(NIGHT);
        vi.spyOn(TestBed.inject(CoreCourseModulePrefetchDelegate), 'prefetchModule').mockRejectedValue(new Error('No copy'));
        const push = vi.spyOn(controller, 'push');
        await screen['play']();
        expect(push).toHaveBeenCalledOnce();
        screen.isOnline.set(false);
        await screen['play']();
        expect(push).toHaveBeenCalledOnce();
    });

    it('show again what was answered, in a table or without', () => {
        const draw = (answer: string) =>
            `<div class="correctanswer">Your answer: <div class="studentanswer">${answer}</div></div>`;
        for (const html of ['Blue', '<table><tr><td>Blue</td></tr></table>'].map(draw)) {
            expect(readFeedback(html)).toEqual({ text: '', answers: [{ answer: 'Blue', response: '' }] });
        }
    });

    it('say whether several choices are right, where no response does', async () => {
        const show = async (feedback: AddonModLessonFeedback, correctanswer: boolean, hasUsual = true) => {
            const fixture = TestBed.createComponent(AddonModLessonFeedbackComponent);
            const inputs = { outcome: { feedback, correctanswer }, hasUsual, component: 'x', cmId: 1, courseId: 1 };
            Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
            fixture.autoDetectChanges();
            await fixture.whenStable();

            return (fixture.nativeElement as HTMLElement).textContent;
        };
        const silent = ['A ferry', 'A buoy'].map((answer) => ({ answer, response: '' }));
        expect(await show({ text: '', answers: silent }, true)).toContain('the correct answer');
        expect(await show({ text: '', answers: [] }, false)).toContain('the wrong answer');
        expect(await show({ text: '', answers: silent }, true, false)).not.toContain('answer.');
        expect(await show({ text: '', answers: [{ answer: 'A ferry', response: 'Well seen' }] }, true)).not.toContain('answer.');
    });

    it.each([
        ['view.php?id=ID&userpassword=seal&pageid=3', { modParams: { userpassword: 'seal' } }],
        ['grade.php?id=ID', {}],
        // Learners see no reports of others.
        ['grade.php?id=ID&userid=99', {}],
        ['report.php?id=ID', { modParams: { action: 'report' } }],
    ] as const)('are opened by links: %s', async (address, target) => {
        const id = tests.site.control.findModule(NIGHT);
        const open = vi.spyOn(TestBed.inject(CoreCourseNavigation), 'navigateToModule').mockResolvedValue();
        const url = `${tests.site.url}/mod/lesson/${address.replace('ID', String(id))}`;
        const [{ action }] = await TestBed.inject(CoreContentLinksDelegate).getActionsFor(url);
        action(tests.siteId);
        await vi.waitUntil(() => open.mock.calls.length);
        expect(open).toHaveBeenCalledExactlyOnceWith(id, expect.objectContaining(target));
    });

    it('are known to pushes only for essays that were graded', async () => {
        const handler = TestBed.inject(AddonModLessonPushClickHandler);
        const course = (await tests.getModule(NIGHT)).course;
        const push = { notif: 1, brelvocomponent: 'mod_lesson', name: 'graded_essay', courseid: course, site: tests.siteId };
        expect(await handler.handles(push)).toBe(true);
        for (const other of [{ notif: 0 }, { name: 'x' }, { brelvocomponent: 'mod_quiz' }]) {
            expect(await handler.handles({ ...push, ...other })).toBe(false);
        }
    });
});
