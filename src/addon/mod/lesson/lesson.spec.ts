import { TestBed } from '@angular/core/testing';

import { CoreAppProvider } from '@providers/app';
import { CoreTextUtils } from '@providers/utils/text';
import { useActivities } from '@testing/activities';

import { AddonModLessonFeedback } from './classes/feedback';
import { readButtons, readContents, readQuestion } from './classes/page-html';
import { LessonJump } from './constants';
import { AddonModLessonModule } from './lesson.module';
import { AddonModLessonRetake } from './pages/player/retake';
import { AddonModLessonProvider } from './providers/lesson';
import { AddonModLessonPrefetchHandler } from './providers/lesson-download';
import type { AddonModLessonShownPage } from './providers/lesson-engine';
import { AddonModLessonOfflineProvider } from './providers/lesson-offline';
import { AddonModLessonSyncProvider } from './providers/lesson-sync';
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
};

describe('Lessons', () => {
    const tests = useActivities(AddonModLessonModule);
    const lessons = () => TestBed.inject(AddonModLessonProvider);
    const setOnline = (isOnline: boolean) => vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(isOnline);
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
        await TestBed.inject(AddonModLessonPrefetchHandler).prefetch(module, module.course, true);
    };

    const say = (html = '') => CoreTextUtils.instance.cleanTags(html, true).replace(/\s+/g, ' ').trim();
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
        const left = structuredClone(tries);
        const seen: unknown[] = [];
        let next = retake.play.accessInfo.firstpageid;
        for (let page = await retake.getPage(next); page && seen.length < 60; page = await retake.getPage(next)) {
            const given = left[page.page.title!].shift() ?? tries[page.page.title!].at(-1)!;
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
        const { data } = await retake.finish();

        return [
            ...seen,
            Object.values(data)
                .map(({ message }) => message)
                .filter(Boolean),
        ];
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
        const offline = await playThrough(await begin(name, true));
        expect(offline).toEqual(online);
        expect(online.length).toBeGreaterThan(18);

        setOnline(true);
        await syncNow();
        expect(await getGiven(name, 1)).toEqual(await getGiven(name, 0));
        expect(await TestBed.inject(AddonModLessonOfflineProvider).hasOfflineData((await begin(name)).play.lesson.id)).toBe(
            false,
        );
    });
});
