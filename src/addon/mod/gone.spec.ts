import { TestBed } from '@angular/core/testing';

import { CoreQuestionProvider } from '@core/question/providers/question';
import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { CoreWaitingWork } from '@providers/sync/waiting-work';
import { useActivities } from '@testing/activities';

import { AddonModAssignModule } from './assign/assign.module';
import { AddonModAssignOfflineProvider } from './assign/providers/assign-offline';
import { AddonModDataModule } from './data/data.module';
import { AddonModDataProvider } from './data/providers/data';
import { AddonModDataOfflineProvider, writeSubfields } from './data/providers/data-offline';
import { AddonModFeedbackModule } from './feedback/feedback.module';
import { AddonModFeedbackProvider } from './feedback/providers/feedback';
import { AddonModFeedbackOfflineProvider } from './feedback/providers/feedback-offline';
import { AddonModForumModule } from './forum/forum.module';
import { AddonModForumOfflineProvider } from './forum/providers/forum-offline';
import { AddonModLessonModule } from './lesson/lesson.module';
import { AddonModLessonOfflineProvider, LessonStep } from './lesson/providers/lesson-offline';
import { AddonModQuizProvider } from './quiz/providers/quiz';
import { AddonModQuizOfflineProvider } from './quiz/providers/quiz-offline';
import { AddonModQuizModule } from './quiz/quiz.module';
import { AddonModWorkshopOfflineProvider } from './workshop/providers/workshop-offline';
import { AddonModWorkshopModule } from './workshop/workshop.module';

const WRITTEN = 'From the train';

/** Where work waits: its activity, its account, and who wrote it. */
interface Place {
    id: number;
    courseid: number;
    siteId: string;
    userid: number;
}

/** Stores work that waits for an activity of a kind. Gives the folder of its files, if it brings any. */
const kinds: Record<string, (place: Place) => Promise<string | undefined>> = {
    'A forum': async ({ id, courseid, siteId, userid }) => {
        const offline = TestBed.inject(AddonModForumOfflineProvider);
        const row = {
            forumid: id,
            courseid,
            userid,
            name: 'A forum',
            timecreated: 5,
            subject: 'Hello',
            message: WRITTEN,
            groupid: 0,
            options: { discussionsubscribe: false, attachmentsid: { online: [], offline: 1 } },
        };
        await offline.discussions.put(row, siteId);

        return offline.files.getFolder(row, siteId);
    },
    'An assignment': async ({ id, courseid, siteId, userid }) => {
        const offline = TestBed.inject(AddonModAssignOfflineProvider);
        const times = { onlinetimemodified: 0, seen: null, timecreated: 5, timemodified: 5 };
        const plugindata = { onlinetext_editor: { text: WRITTEN, format: 1, itemid: 0 } };
        await offline.submissions.put(
            { assignid: id, courseid, userid, plugindata, sources: {}, ...times, submitted: 0, submissionstatement: 0 },
            siteId,
        );

        return offline.getSubmissionFolder(id, userid, siteId);
    },
    'A workshop': async ({ id, courseid, siteId }) => {
        const { submissionFiles, submissions } = TestBed.inject(AddonModWorkshopOfflineProvider);
        const row = {
            workshopid: id,
            submissionid: -7,
            action: 'add' as const,
            courseid,
            title: 'Pebbles',
            content: WRITTEN,
            sitemodified: 0,
            timemodified: 7,
            shown: null,
            files: { online: [], offline: 1 },
        };
        await submissions.put(row, siteId);

        return submissionFiles.getFolder(row, siteId);
    },
    'A database': async ({ id, courseid, siteId }) => {
        const [field] = await TestBed.inject(AddonModDataProvider).getFields(id);
        const offline = TestBed.inject(AddonModDataOfflineProvider);
        const fields = writeSubfields(field.id, { '': WRITTEN });
        const row = { dataid: id, courseid, groupid: 0, action: 'add' as const, entryid: -5, fields, timemodified: 5 };
        await offline.actions.put({ ...row, shown: null }, siteId);

        return offline.getEntryFolder(row, siteId);
    },
    'A lesson': async ({ id, courseid, siteId }) => {
        const { attempts } = TestBed.inject(AddonModLessonOfflineProvider);
        for (const pageid of [1, 2]) {
            await attempts.put(
                {
                    lessonid: id,
                    courseid,
                    retake: 0,
                    pageid,
                    timemodified: pageid,
                    type: LessonStep.question,
                    data: {},
                    newpageid: 2,
                    correct: 1,
                    answerid: 1,
                    useranswer: null,
                    earlier: 0,
                    outoftime: 0,
                    unsure: 0,
                    shown: pageid === 1 ? WRITTEN : ', on time',
                },
                siteId,
            );
        }

        return undefined;
    },
    'A quiz': async ({ id, courseid, siteId, userid }) => {
        const times = { timecreated: 5, timemodified: 5 };
        await TestBed.inject(AddonModQuizOfflineProvider).attempts.put(
            {
                id: 77,
                attempt: 1,
                courseid,
                userid,
                quizid: id,
                currentpage: 0,
                ...times,
                finished: 1,
                isonline: null,
                checks: null,
            },
            siteId,
        );
        const store = TestBed.inject(CoreQuestionProvider);
        const owner = { component: AddonModQuizProvider.COMPONENT, componentId: id, attemptId: 77, userId: userid };
        const db = await TestBed.inject(CoreSitesProvider).getSiteDb(siteId);
        for (const record of store.toAnswerRecords(owner, { 'q1:1_answer': WRITTEN, 'q1:1_answerformat': '1' }, 5)) {
            await db.insertRecord(store.answers.name, record);
        }

        return undefined;
    },
    'A feedback form': async ({ id, courseid, siteId }) => {
        const items = await TestBed.inject(AddonModFeedbackProvider).getItems(id);
        const question = items.find(({ typ }) => typ === 'textarea')!;
        await TestBed.inject(AddonModFeedbackOfflineProvider).pages.put(
            {
                feedbackid: id,
                courseid,
                page: 0,
                responses: { [`textarea_${question.id}`]: WRITTEN },
                timemodified: 5,
                goprevious: 0,
            },
            siteId,
        );

        return undefined;
    },
};

describe('Work for an activity that is gone', () => {
    const tests = useActivities(
        AddonModAssignModule,
        AddonModDataModule,
        AddonModFeedbackModule,
        AddonModForumModule,
        AddonModLessonModule,
        AddonModQuizModule,
        AddonModWorkshopModule,
    );

    it.each(Object.keys(kinds))('goes back to whoever wrote it, with its files: %s', async (name) => {
        const { siteId, site } = tests;
        const { course: courseid = 0, id: cmId, instance } = await tests.getModule(name);
        const account = await TestBed.inject(CoreSitesProvider).getSite(siteId);
        const folder = await kinds[name]({ id: Number(instance), courseid, siteId, userid: account.getUserId() });
        const files = TestBed.inject(CoreFileProvider);
        if (folder) {
            await files.writeFile(`${folder}/photo.txt`, 'o');
        }

        site.control.changeModule(cmId, { visible: false });
        await account.invalidateWsCache();
        await TestBed.inject(CoreWaitingWork).execute(siteId, true);

        const sync = TestBed.inject(CoreSyncProvider);
        const refused = await sync.getAllRefusedWork(siteId);
        expect(refused.map(({ warning }) => warning)).toEqual([expect.stringContaining(`"${name}"`)]);
        expect(refused[0].text).toContain(WRITTEN);
        expect((await sync.getRefusedFiles(refused[0], siteId)).map((file) => file.name)).toEqual(folder ? ['photo.txt'] : []);
        // Until it is dismissed it would be lost with the account.
        await sync.removeRefusedWork(refused[0], siteId);
        expect(await TestBed.inject(CoreWaitingWork).find(siteId)).toEqual([]);
    });

    it('is no different from work that a firewall turns away, while one that turns away everything only delays it', async () => {
        const { siteId, site } = tests;
        const { course: courseid = 0, instance } = await tests.getModule('A forum');
        const userid = TestBed.inject(CoreSitesProvider).getCurrentSiteUserId();
        await kinds['A forum']({ id: Number(instance), courseid, siteId, userid });
        const sync = TestBed.inject(CoreSyncProvider);
        const waiting = TestBed.inject(CoreWaitingWork);
        site.control.fail('error403');
        await expect(waiting.execute(siteId, true)).rejects.toBeDefined();
        expect(await sync.getAllRefusedWork(siteId)).toEqual([]);

        site.control.behave();
        site.control.fail('error403', 'mod_forum_add_discussion');
        await waiting.execute(siteId, true);
        expect((await sync.getAllRefusedWork(siteId)).map(({ text }) => text)).toEqual([expect.stringContaining(WRITTEN)]);
    });
});
