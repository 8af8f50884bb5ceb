import { TestBed } from '@angular/core/testing';

import { CoreCompileProvider } from '@core/compile/providers/compile';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';
import { WRITTEN_TEXT } from '@testing/written-text';

import { AddonModChatModule } from './chat/chat.module';
import { AddonModFeedbackModule } from './feedback/feedback.module';
import { AddonModGlossaryModule } from './glossary/glossary.module';
import { AddonModLessonModule } from './lesson/lesson.module';
import { AddonModScormModule } from './scorm/scorm.module';
import { AddonModWikiModule } from './wiki/wiki.module';
import { AddonModWorkshopModule } from './workshop/workshop.module';

/** What the author of a plug-in writes, who knows no more than the names of the services. */
describe('Scripts of sites', () => {
    const tests = useActivities(
        AddonModChatModule,
        AddonModGlossaryModule,
        AddonModWikiModule,
        AddonModWorkshopModule,
        AddonModFeedbackModule,
        AddonModLessonModule,
        AddonModScormModule,
    );
    const open = async (name: string) => {
        const { id: cmId, course: courseId, instance } = await tests.getModule(name);
        const compile = TestBed.inject(CoreCompileProvider);
        await compile.load();
        const scope: Record<string, unknown> = { cmId, courseId, id: Number(instance) };
        compile.injectLibraries(scope, []);

        return (script: string) => (async () => compile.executeJavascript(scope, `(async () => { ${script} })()`))();
    };

    it('read, write and refresh glossaries', async () => {
        const run = await open('A glossary');
        expect(
            await run(`const glossaries = this.AddonModGlossaryProvider;
                const { id } = await glossaries.getGlossary(this.courseId, this.cmId);
                const all = await glossaries.fetchAllEntries(glossaries.getEntriesByLetter, [id, 'ALL'], { limit: 4 });
                const { entries } = await glossaries.getEntriesByDate(id, 'CREATION', 'DESC', { from: 1, limit: 2 });
                return [all.length, entries.length];`),
        ).toEqual([9, 2]);
        const add = (concept: string) =>
            run(`return this.AddonModGlossaryProvider.addEntry(this.id, '${concept}', '<p>x</p>', this.courseId,
                { aliases: '', categories: '' }, 0, { allowOffline: true, checkDuplicates: true });`);
        expect(await add('Haar')).toBeGreaterThan(0);
        setOnline(false);
        expect(await add('Swell')).toBe(false);
        await expect(add('Swell')).rejects.toBeDefined();
        expect(await run('return this.AddonModGlossaryOfflineProvider.getGlossaryNewEntries(this.id);')).toHaveLength(1);
        setOnline(true);
        expect(
            await run(`await this.AddonModGlossarySyncProvider.syncGlossaryEntries(this.id);
                await this.AddonModGlossaryProvider.invalidateContent(this.cmId, this.courseId);
                return (await this.AddonModGlossaryProvider.getEntriesByLetter(this.id, 'ALL')).count;`),
        ).toBe(11);
    });

    it('take a lesson with and without the site, and send the rest', async () => {
        const run = await open('Into the harbour at night');
        const answer = (text: string, offline: boolean) =>
            run(`const lessons = this.AddonModLessonProvider;
                const lesson = await lessons.getLesson(this.courseId, this.cmId);
                const pages = await lessons.getPages(lesson.id, { cmId: this.cmId });
                await lessons.getPagesPossibleJumps(lesson.id, { cmId: this.cmId });
                await lessons.getContentPagesViewed(lesson.id, 0, { cmId: this.cmId });
                const { page } = pages.find(({ page }) => page.qtype === lessons.constructor.LESSON_PAGE_NUMERICAL);
                const data = await lessons.getPageData(lesson, page.id, { includeContents: true });
                await lessons.getPageAnswers(lesson, page.id);
                const { feedback } = await lessons.processPage(lesson, this.courseId, data, { answer: '${text}' }, { offline: ${offline} });
                return feedback;`);
        const count = () =>
            run(`const { offline, online } = await this.AddonModLessonProvider.getQuestionsAttempts(this.id, 0, {});
                return [online.length, offline.length];`);
        expect(await answer('5', false)).toContain('Enough for your boat.');
        setOnline(false);
        expect(await answer('9', true)).toContain('Add the two.');
        expect(await count()).toEqual([1, 1]);
        expect(await run('return this.AddonModLessonOfflineProvider.getAllLessonsWithData();')).toHaveLength(1);
        setOnline(true);
        await run(`await this.AddonModLessonSyncProvider.syncLesson(this.id, false, false);
            await this.AddonModLessonProvider.invalidateQuestionsAttempts(this.id);`);
        expect(await count()).toEqual([2, 0]);
    });

    it('answer a questionnaire', async () => {
        const run = await open('How is this course for you?');
        expect(
            await run(`const feedbacks = this.AddonModFeedbackProvider;
                const { id } = await feedbacks.getFeedbackDataByKey(this.courseId, 'coursemodule', String(this.cmId));
                const { items } = await feedbacks.getItems(id, { cmId: this.cmId });
                const [kind] = items[0].presentation.split(feedbacks.constructor.MULTICHOICE_TYPE_SEP);
                const helper = this.AddonModFeedbackHelperProvider;
                const elements = items.map((item) => helper.getItemForm(item, false)).filter(Boolean);
                elements[0].value = 2;
                const options = { courseId: this.courseId, cmId: this.cmId };
                const { completed } = await feedbacks.processPage(id, 0, helper.getPageItemsResponses(elements), options);
                await feedbacks.invalidateAllFeedbackData(id);
                return [kind, completed, await feedbacks.isCompleted(id, {})];`),
        ).toEqual(['r', true, true]);
    });

    it('put new pages into the wiki that they name', async () => {
        const run = await open('A wiki');
        const add = (title: string) =>
            run(`const [{ id, wikiid, userid, groupid }] = await this.AddonModWikiProvider.getSubwikis(this.id);
                return this.AddonModWikiProvider.newPage('${title}', '<p>x</p>',
                    { subwikiId: id, wikiId: wikiid, userId: userid, groupId: groupid, cmId: this.cmId });`);
        const count = () =>
            run(`await this.AddonModWikiProvider.invalidateSubwikiPages(this.id);
                const wiki = await this.AddonModWikiProvider.getWiki(this.courseId, this.cmId);
                return (await this.AddonModWikiProvider.getWikiPageList(wiki)).length;`);
        const before = (await count()) as number;
        expect(await add('Herring')).toBeGreaterThan(0);
        setOnline(false);
        expect(await add('Sprat')).toBe(-1);
        await expect(add('Herring')).rejects.toBeDefined();
        setOnline(true);
        await run('await this.AddonModWikiSyncProvider.syncWiki(this.id, this.courseId, this.cmId);');
        expect(await count()).toBe(before + 2);
    });

    it('hand in, change and delete a work in a workshop, and read the rest of it', async () => {
        const run = await open('Explain an idea with pebbles');
        const submission =
            await run(`return this.AddonModWorkshopProvider.addSubmission(this.id, this.courseId, 'One', '<p>o</p>', 0,
            undefined, 0, true);`);
        expect(submission).toBeGreaterThan(0);
        setOnline(false);
        expect(
            await run(`return this.AddonModWorkshopProvider.updateSubmission(this.id, ${submission}, this.courseId, 'Two', '<p>oo</p>', 0,
                undefined, true);`),
        ).toBe(false);
        expect(await run('return this.AddonModWorkshopOfflineProvider.hasWorkshopOfflineData(this.id);')).toBe(true);
        setOnline(true);
        const readTitle = `const own = await this.AddonModWorkshopHelperProvider.getUserSubmission(this.id); return own && own.title;`;
        expect(
            await run(`await this.AddonModWorkshopSyncProvider.syncWorkshop(this.id);
                await this.AddonModWorkshopProvider.invalidateContentById(this.id, this.courseId); ${readTitle}`),
        ).toBe('Two');
        await run(`await this.AddonModWorkshopProvider.deleteSubmission(this.id, ${submission}, this.courseId);`);
        expect(await run(readTitle)).toBe(false);
        expect(await run('return this.AddonModWorkshopProvider.constructor.PHASE_SUBMISSION;')).toBe(20);
    });

    it('lose no language of a text that they bring back as they read it', async () => {
        const run = await open('Explain an idea with pebbles');
        const work = { workshopid: await run('return this.id;'), title: 'One', content: WRITTEN_TEXT };
        const { submissionid } = (await tests.site.control.act('student', 'mod_workshop_add_submission', work)) as {
            submissionid: number;
        };
        const readStored = async <T>(method: string, params: object) =>
            (await tests.site.control.readStored('student', method, { ...params })) as T;
        for (const [title, mayWait] of [
            ['Two', false],
            ['Three', true],
        ] as const) {
            await run(`await this.AddonModWorkshopProvider.invalidateWorkshopWSData(this.id);
                const { content } = await this.AddonModWorkshopProvider.getSubmission(this.id, ${submissionid});
                await this.AddonModWorkshopProvider.updateSubmission(this.id, ${submissionid}, this.courseId, '${title}', content, 0,
                    undefined, ${mayWait});`);
            const { submission } = await readStored<{ submission: object }>('mod_workshop_get_submission', { submissionid });
            expect(submission).toMatchObject({ title, content: WRITTEN_TEXT });
        }

        const change = (id: number, time: number, description: string) =>
            run(`const { event } = await this.AddonCalendarProvider.submitEvent(${id},
                    { name: 'Tea', timestart: ${time}, eventtype: 'user', description: ${description}, location: '', duration: 0 });
                return event.id;`);
        const eventid = (await change(0, 1893491000, JSON.stringify(WRITTEN_TEXT))) as number;
        await change(eventid, 1893494600, `(await this.AddonCalendarProvider.getEvent(${eventid})).description`);
        const { event } = await readStored<{ event: object }>('core_calendar_get_calendar_event_by_id', { eventid });
        expect(event).toMatchObject({ timestart: 1893494600, description: WRITTEN_TEXT });
    });

    it('report for packages, and read what was reached', async () => {
        const run = await open('A day on the shore');
        const report = (attempt: number, isOffline: boolean) =>
            run(`const scorm = await this.AddonModScormProvider.getScorm(this.courseId, this.cmId);
                const toc = this.AddonModScormProvider.formatTocToArray(
                    await this.AddonModScormProvider.getOrganizationToc(scorm.id, ${attempt}, { organization: 'whole', offline: ${isOffline} }));
                const next = this.AddonModScormHelperProvider.getNextScoFromToc(toc, toc[0].id);
                const tracks = [{ element: 'cmi.core.lesson_status', value: 'passed' }];
                await this.AddonModScormProvider.saveTracks(next.id, ${attempt}, tracks, scorm, ${isOffline});
                return [toc.map(({ level }) => level).join(''), next.title,
                    await this.AddonModScormProvider.getAttemptGrade(scorm, ${attempt}, ${isOffline})];`);
        expect(await report(1, false)).toEqual(['0001100', 'What to wear', 1]);
        setOnline(false);
        expect(await report(2, true)).toEqual(['0001100', 'What to wear', 1]);
        expect(await run('return this.AddonModScormOfflineProvider.getScormStoredData(this.id, 2, true);')).toHaveLength(1);
        setOnline(true);
        expect(
            await run(`await this.AddonModScormSyncProvider.syncScorm({ id: this.id });
                await this.AddonModScormProvider.invalidateAllScormData(this.id);
                const { online, offline } = await this.AddonModScormProvider.getAttemptCount(this.id);
                return [online, offline, this.AddonModScormProvider.constructor.MODENORMAL];`),
        ).toEqual([[1, 2], [], 'normal']);
    });

    it('talk in chats', async () => {
        const run = await open('A chat');
        expect(
            await run(`const { id } = await this.AddonModChatProvider.getChat(this.courseId, this.cmId);
                const session = await this.AddonModChatProvider.loginUser(id);
                const message = await this.AddonModChatProvider.sendMessage(session, 'Hello', 0);
                const { users } = await this.AddonModChatProvider.getChatUsers(session, { cmId: this.cmId });
                await this.AddonModChatProvider.invalidateAllSessions(id);
                return [message > 0, users.length];`),
        ).toEqual([true, 1]);
    });
});
