import { TestBed } from '@angular/core/testing';

import { AddonModAssignModule } from '@addon/mod/assign/assign.module';
import { AddonModAssignSubmissionDelegate } from '@addon/mod/assign/providers/submission-delegate';
import { AddonModAssignSubmissionModule } from '@addon/mod/assign/submission/submission.module';
import { CoreEventsProvider } from '@providers/events';
import { CoreWaitingWork } from '@providers/sync/waiting-work';
import { useActivities } from '@testing/activities';
import { logIn } from '@testing/demo-site';
import { setOnline } from '@testing/network';

import { CoreCompileProvider } from './compile';

/** An account, what a script does in it, and what it gets. The script may use `find`, which gives a module's id and course. */
type Call = [name: string, account: 'student' | 'teacher', script: string, expected: unknown];

const EVENT = `{
    name: 'Boats', timestart: 1893491000, eventtype: this.AddonCalendarProvider.constructor.TYPE_USER,
    description: { text: '<p>Bring a coat</p>', format: 1 }, location: '', duration: 0, repeat: false, repeats: '1',
}`;

const FORUM = `
    const { id, course } = find('What did you find?');
    const forums = this.AddonModForumProvider;
    const forum = await forums.getForum(course, id);
    const { discussions: [{ id: first, discussion }] } = await forums.getDiscussions(forum.id);`;

const RATED = `'mod_forum', 'post', 'module', id`;

const WORK = `
    const { id, course } = find('A letter to the harbour master');
    const assignments = this.AddonModAssignProvider;
    const assign = await assignments.getAssignment(course, id);
    const read = async () => (await assignments.getSubmissionStatusWithRetry(assign, { readingStrategy: 3 })).lastattempt.submission;`;

const CALLS: Call[] = [
    [
        'an event with a formatted description is created, and read again',
        'student',
        `const { sent, event } = await this.AddonCalendarProvider.submitEvent(undefined, ${EVENT});
        return [sent, (await this.AddonCalendarProvider.getEvent(event.id)).description]`,
        [true, '<p>Bring a coat</p>'],
    ],
    [
        'an event that is to wait does, and tells when it was sent',
        'student',
        `const { sent, event } = await this.AddonCalendarProvider.submitEvent(undefined, ${EVENT}, undefined, true);
        const told = new Promise((resolve) => this.CoreEventsProvider.on('addon_calendar_autom_synced', resolve));
        const before = await this.AddonCalendarOfflineProvider.getAllEventsIds();
        await sendAll();
        const { events, deleted } = await told;
        return [sent, before.length, event.description, events[0].name, deleted]`,
        [false, 1, '<p>Bring a coat</p>', 'Boats', []],
    ],
    [
        'events that a script has sent are told to all',
        'student',
        `await this.AddonCalendarProvider.submitEvent(undefined, ${EVENT}, undefined, true);
        const told = new Promise((resolve) => this.CoreEventsProvider.on('addon_calendar_autom_synced', resolve));
        await this.AddonCalendarSyncProvider.syncAllEvents();
        return (await told).events.map(({ name }) => name)`,
        ['Boats'],
    ],
    [
        'changed events are handed to who refreshes the calendar, with the length of their series',
        'student',
        `const { AddonCalendarProvider: calendar, AddonCalendarSyncProvider: sync } = this;
        const { event } = await calendar.submitEvent(undefined, { ...${EVENT}, repeat: true, repeats: '3' });
        await calendar.submitEvent(undefined, ${EVENT}, undefined, true);
        await calendar.deleteEvent(event.id, event.name, true, true);
        const { toinvalidate } = await sync.syncEvents();
        await this.AddonCalendarHelperProvider.refreshAfterChangeEvents(toinvalidate);
        return toinvalidate.map(({ event, repeated }) => [event.name, repeated])`,
        [
            ['Boats', 3],
            ['Boats', 1],
        ],
    ],
    [
        'an event that is to be deleted later stays on the site',
        'student',
        `const { event } = await this.AddonCalendarProvider.submitEvent(undefined, ${EVENT});
        const isDone = await this.AddonCalendarProvider.deleteEvent(event.id, event.name, false, true);
        return [isDone, (await this.AddonCalendarProvider.getEvent(event.id)).name]`,
        [false, 'Boats'],
    ],
    [
        'posts and discussions say what became of them',
        'teacher',
        `${FORUM}
        const post = await forums.replyPostOnline(first, 'Re', 'Yes', {});
        return [
            await forums.updatePost(post, 'Re', 'No', {}),
            (await forums.deletePost(post)).status,
            (await forums.setLockState(forum.id, discussion, true)).locked,
            (await forums.setPinState(discussion, true)).pinned,
            (await forums.toggleFavouriteState(discussion, true)).userstate,
        ]`,
        [true, true, true, true, { favourited: true }],
    ],
    [
        'posts are rated at once, and the ratings read',
        'teacher',
        `${FORUM}
        const { CoreRatingProvider: ratings } = this;
        const { posts } = await forums.getDiscussionPosts(discussion);
        const { id: item, author } = posts.find((post) => post.author.id !== this.CoreSitesProvider.getCurrentSiteUserId());
        await ratings.addRatingOnline(${RATED}, item, 10, 7, author.id, 1);
        const of = ['module', id, 'mod_forum', 'post', item, 10];
        const before = await ratings.getItemRatings(...of);
        await ratings.addRating(${RATED}, item, discussion, course, 10, 8, author.id, 1);
        await ratings.invalidateRatingItems(...of);
        return [...before, ...(await ratings.getItemRatings(...of, undefined, course, undefined, true))].map(({ rating }) => rating)`,
        ['7', '8'],
    ],
    [
        'ratings wait, and are sent by their items',
        'teacher',
        `${FORUM}
        const { CoreRatingOfflineProvider: offline, CoreRatingSyncProvider: sync } = this;
        const { posts } = await forums.getDiscussionPosts(discussion);
        const { id: item, author } = posts.find((post) => post.author.id !== this.CoreSitesProvider.getCurrentSiteUserId());
        await offline.addRating(${RATED}, item, discussion, course, 10, 5, author.id, 1);
        const set = [${RATED}, discussion];
        const before = [await offline.hasRatings(...set), (await offline.getRating('module', id, 'mod_forum', 'post', item)).rating];
        const [{ itemSet, updated }] = await sync.syncRatings('mod_forum', 'post', 'module', id);
        return [...before, itemSet.itemSetId === discussion, updated[0] === item, await offline.hasRatings(...set)]`,
        [true, 5, true, true, false],
    ],
    [
        'a teacher reads the attempts of a learner',
        'teacher',
        `const { id, course } = find('A quiz');
        const quiz = await this.AddonModQuizProvider.getQuiz(course, id);
        const [own, theirs] = await Promise.all(
            [{}, { userId: student }].map((options) => this.AddonModQuizProvider.getUserAttempts(quiz.id, options)),
        );
        await this.AddonModQuizProvider.getUserBestGrade(quiz.id, { userId: student });
        return [own.length, theirs.every(({ userid }) => userid === student) && theirs.length > 0]`,
        [0, true],
    ],
    [
        'files that a script has uploaded are handed in',
        'student',
        `${WORK}
        const data = { files_filemanager: draft, onlinetext_editor: { text: '<p>See there</p>', format: 1, itemid: draft } };
        const isSent = await assignments.saveSubmission(assign.id, course, data, true, (await read()).timemodified, true);
        const files = assignments.getSubmissionPluginAttachments((await read()).plugins.find(({ type }) => type === 'file'));
        return [isSent, files.map(({ filename }) => filename)]`,
        [true, ['crab.txt']],
    ],
    [
        'work is submitted for grading later, or at once',
        'student',
        `${WORK}
        const data = { onlinetext_editor: { text: '<p>Dear Sir</p>', format: 1, itemid: 0 } };
        await assignments.saveSubmission(assign.id, course, data, true, (await read()).timemodified, true);
        const { timemodified } = await read();
        const isSentLater = await assignments.submitForGrading(assign.id, course, true, timemodified, true);
        const before = (await read()).status;
        const isSent = await assignments.submitForGrading(assign.id, course, true, timemodified, false);
        return [isSentLater, before, isSent, (await read()).status]`,
        [false, 'draft', true, 'submitted'],
    ],
    [
        'what waited and was sent is told with the ids of its activity',
        'student',
        `const { id, course } = find('A glossary');
        const glossary = await this.AddonModGlossaryProvider.getGlossary(course, id);
        const told = new Promise((resolve) =>
            this.CoreEventsProvider.on(this.AddonModGlossarySyncProvider.constructor.AUTO_SYNCED, resolve),
        );
        await this.AddonModGlossaryOfflineProvider.addNewEntry(glossary.id, 'Buoy', '<p>It floats</p>', course);
        await sendAll();
        const { glossaryId, userId } = await told;
        return [glossaryId === glossary.id, userId === this.CoreSitesProvider.getCurrentSiteUserId()]`,
        [true, true],
    ],
    [
        'what a package has reported is told when the site has it',
        'student',
        `const { id, course } = find('A course package');
        const { AddonModScormProvider: scorms, AddonModScormSyncProvider: sync } = this;
        const scorm = await scorms.getScorm(course, id);
        const [sco] = (await scorms.getScos(scorm.id)).filter(({ launch }) => launch);
        const names = ['addon_mod_scorm_data_sent', sync.constructor.AUTO_SYNCED];
        const told = names.map((name) => new Promise((resolve) => this.CoreEventsProvider.on(name, resolve)));
        await scorms.saveTracks(sco.id, 1, [{ element: 'cmi.core.lesson_status', value: 'incomplete' }], scorm, true);
        await sendAll();
        const [sent, synced] = await Promise.all(told);
        return [sent.scormId === scorm.id, sent.scoId === sco.id, synced.scormId === scorm.id, synced.attemptFinished]`,
        [true, true, true, false],
    ],
    [
        'what a script reports of a package itself is told, too',
        'student',
        `const { id, course } = find('A course package');
        const scorms = this.AddonModScormProvider;
        const scorm = await scorms.getScorm(course, id);
        const [sco] = (await scorms.getScos(scorm.id)).filter(({ launch }) => launch);
        const told = new Promise((resolve) => this.CoreEventsProvider.on(scorms.constructor.DATA_SENT_EVENT, resolve));
        await scorms.saveTracks(sco.id, 1, [{ element: 'cmi.core.lesson_status', value: 'incomplete' }], scorm);
        const { scormId, scoId, attempt } = await told;
        return [scormId === scorm.id, scoId === sco.id, attempt]`,
        [true, true, 1],
    ],
    [
        'an entry that waited is told with both its ids, and then its database',
        'student',
        `const { id, course } = find('A database');
        const { AddonModDataProvider: databases, AddonModDataSyncProvider: sync } = this;
        const database = await databases.getDatabase(course, id);
        const [field] = await databases.getFields(database.id);
        const told = [];
        this.CoreEventsProvider.on(sync.constructor.AUTO_SYNCED, (data) => data.dataId === database.id && told.push(data));
        const contents = [{ fieldid: field.id, value: JSON.stringify('Tides') }];
        await databases.addEntry(database.id, -5000, course, contents, 0, { [field.id]: field }, undefined, true);
        await sendAll();
        const [{ entryId, offlineEntryId }, whole] = told;
        const { entry } = await databases.getEntry(database.id, entryId);
        return [entry.id === entryId, offlineEntryId, whole.entryId, whole.warnings, told.length]`,
        [true, -5000, undefined, [], 2],
    ],
    [
        'pages of wikis that waited are told by what became of each',
        'student',
        `const { id, course } = find('A wiki');
        const { AddonModWikiOfflineProvider: offline, AddonModWikiProvider: wikis, AddonModWikiSyncProvider: sync } = this;
        const wiki = await wikis.getWiki(course, id);
        const [{ id: subwiki, wikiid, userid, groupid }] = await wikis.getSubwikis(wiki.id);
        const [{ title: taken }] = await wikis.getWikiPageList(wiki);
        const keep = (title) => offline.saveNewPage(title, '<p>Ebb</p>', subwiki, wikiid, userid, groupid);
        const told = new Promise((resolve) => this.CoreEventsProvider.on(sync.constructor.AUTO_SYNCED, resolve));
        const made = new Promise((resolve) => this.CoreEventsProvider.on(wikis.constructor.PAGE_CREATED_EVENT, resolve));
        await Promise.all([keep('Tides'), keep(taken)]);
        await sendAll();
        const { created, discarded } = await told;
        const { pageId, subwikiId, pageTitle } = await made;
        await keep('Moon');
        const { subwikis } = await sync.syncWiki(wikiid, course, id);
        return [
            created.map(({ pageId, title }) => [title, pageId > 0]),
            discarded.map(({ title, warning }) => title === taken && warning.includes(taken)),
            subwikis[subwiki].created.map(({ title }) => title),
            [pageId === created[0].pageId, subwikiId === subwiki, pageTitle],
        ]`,
        [[['Tides', true]], [true], ['Moon'], [true, true, 'Tides']],
    ],
    [
        'a grade that a script stores waits, and arrives with its comment',
        'teacher',
        `const { id, course } = find('Sketches of a stone');
        const { AddonModAssignOfflineProvider: offline, AddonModAssignProvider: assignments } = this;
        const assign = await assignments.getAssignment(course, id);
        const read = () => assignments.getSubmissionStatus(assign.id, { userId: student, readingStrategy: 3 });
        await read();
        const comment = { assignfeedbackcomments_editor: { text: '<p>Deep</p>', format: 1 } };
        const keep = (grade) => offline.submitGradingForm(assign.id, student, course, grade, -1, false, '', false, {}, comment);
        await keep(7);
        await keep(9);
        const waiting = await offline.getAssignSubmissionsGrade(assign.id);
        await sendAll();
        const { feedback } = await read();
        return [
            waiting.map(({ grade }) => grade),
            Number(feedback.grade.grade),
            JSON.stringify(feedback.plugins).includes('Deep'),
            await offline.hasAssignOfflineData(assign.id),
        ]`,
        [[9], 9, true, false],
    ],
    [
        'an answer in a lesson is told with its page',
        'student',
        `const { id, course } = find('Into the harbour at night');
        const lessons = this.AddonModLessonProvider;
        const told = [];
        this.CoreEventsProvider.on(lessons.constructor.DATA_SENT_EVENT, (data) => told.push(data));
        const lesson = await lessons.getLesson(course, id);
        await lessons.launchRetake(lesson.id);
        const pages = await lessons.getPages(lesson.id, { cmId: id });
        const { page } = pages.find(({ page }) => page.qtype === lessons.constructor.LESSON_PAGE_NUMERICAL);
        const shown = await lessons.getPageData(lesson, page.id, { includeContents: true });
        await lessons.processPage(lesson, course, shown, { answer: '5' }, {});
        return told.map(({ type, lessonId, courseId, pageId, review }) =>
            [type, lessonId === lesson.id, courseId === course, pageId === page.id, review])`,
        [
            ['launch', true, false, false, undefined],
            ['process', true, true, true, false],
        ],
    ],
    [
        'frames get addresses that browsers show',
        'student',
        `const src = await this.AddonModImscpProvider.getIframeSrc(find('A content package'));
        return [src.includes('/tokenpluginfile.php/'), src.includes('forcedownload')]`,
        [true, false],
    ],
    [
        'pages of wikis come with their texts where these are asked for',
        'student',
        `const { id, course } = find('A wiki');
        const wiki = await this.AddonModWikiProvider.getWiki(course, id);
        const read = (options) => this.AddonModWikiProvider.getWikiPageList(wiki, options);
        const [bare, full] = await Promise.all([read(), read({ includeContent: true, sortDirection: 'DESC' })]);
        return [bare.some((page) => page.cachedcontent), full.every((page) => page.cachedcontent), full.length > 0]`,
        [false, true, true],
    ],
    [
        'a work shows as it was changed offline',
        'student',
        `const { id, course } = find('A workshop');
        const workshop = await this.AddonModWorkshopProvider.getWorkshop(course, id);
        const row = { workshopid: workshop.id, courseid: course, files: { online: [], offline: 0 }, timemodified: 9 };
        const apply = (...rows) => this.AddonModWorkshopHelperProvider.applyOfflineData(false, rows);
        const { title, content, offline, submissionmodified, attachmentfiles } =
            await apply({ ...row, submissionid: -5, action: 'add', title: 'Crabs', content: 'Ten legs' });
        return [title, content, offline, submissionmodified, attachmentfiles, await apply(), (await apply({ ...row, action: 'delete' })).deleted]`,
        ['Crabs', 'Ten legs', true, 9, [], false, true],
    ],
    [
        'what screens are made of is found in helpers',
        'student',
        `const { id, course } = find('A database');
        const { AddonModDataProvider: databases, AddonModDataHelperProvider: helper } = this;
        const database = await databases.getDatabase(course, id);
        const fields = await databases.getFields(database.id);
        const [entry] = Object.values((await databases.getEntries(database.id)).entries);
        const waiting = { dataid: database.id, entryid: entry.id, courseid: course, action: 'delete', fields: [], timemodified: 9000 };
        const gone = await helper.applyOfflineActions(entry, [waiting], fields);
        const access = await databases.getDatabaseAccessInformation(database.id);
        const { edit, comments, more } = helper.getActions(database, access, { ...gone, canmanageentry: true });
        const works = [{ submissionid: -5 }, { submissionid: 3 }];
        const select = (submission) => this.AddonModWorkshopHelperProvider.filterSubmissionActions(works, submission);
        const answers = this.AddonModQuizOfflineProvider.classifyAnswersInQuestions({ 'q7:2_answer': 'x', 'q7:2_:flagged': '' });
        return [gone.deleted, edit, comments === !!database.comments, more, select(false), select(3), answers[2]]`,
        [
            true,
            false,
            true,
            true,
            [{ submissionid: -5 }],
            [{ submissionid: 3 }],
            { prefix: 'q7:2_', answers: { answer: 'x', ':flagged': '' } },
        ],
    ],
    [
        'a file is queued by its id and address, for who uses it',
        'student',
        `const file = find('A content package').contents.find(({ type }) => type === 'file');
        const { CoreFilepoolProvider: pool, CorePluginFileDelegate: delegate } = this;
        const siteId = this.CoreSitesProvider.getCurrentSiteId();
        const { fileurl: url } = await pool.fixPluginfileURL(siteId, file.fileurl);
        const before = await delegate.getFilesDownloadSize([file]);
        const seen = [];
        await pool.addToQueue(siteId, pool.getFileIdByUrl(url), url, 1, 0, file.timemodified, undefined,
            ({ loaded }) => seen.push(loaded), {}, { component: 'reader', componentId: 3 });
        const files = await pool.getFilesByComponent(siteId, 'reader', 3);
        return [before.size === file.filesize, files.length, seen.length > 0, await delegate.getFilesDownloadSize([file])]`,
        [true, 1, true, { size: 0, total: true }],
    ],
    [
        'reports of grades are read from a page on',
        'teacher',
        `const { id, course } = find('A workshop');
        const workshops = this.AddonModWorkshopProvider;
        const { id: workshop } = await workshops.getWorkshop(course, id);
        const all = await workshops.fetchAllGradeReports(workshop, { cmId: id });
        const options = { page: 1, perPage: 1, cmId: id };
        const rows = await workshops.fetchGradeReportsRecursive(workshop, all.slice(0, 1), options);
        return [rows.length > 2, rows.map(({ userid }) => userid).join() === all.map(({ userid }) => userid).join(), options.page + 1 === all.length]`,
        [true, true, true],
    ],
    [
        'entries of databases are read from a page on',
        'student',
        `const { id, course } = find('A database');
        const databases = this.AddonModDataProvider;
        const { id: database } = await databases.getDatabase(course, id);
        const all = await databases.fetchAllEntries(database);
        const rows = await databases.fetchEntriesRecursive(database, [], { perPage: 1, page: 1 });
        return [rows.length > 1, rows.map(({ id }) => id).join() === all.slice(1).map(({ id }) => id).join()]`,
        [true, true],
    ],
    [
        'a reply brings the files that a script has uploaded, and waits only where it may',
        'student',
        `${FORUM}
        const reply = (...rest) => forums.replyPost(first, discussion, forum.id, forum.name, course, 'Re', 'See there', ...rest);
        const isSent = await reply({ attachmentsid: draft }, undefined, false);
        const { posts } = await forums.getDiscussionPosts(discussion, { readingStrategy: 3 });
        return [isSent, posts.flatMap(({ attachments }) => attachments ?? []).some(({ filename }) => filename === 'crab.txt')]`,
        [true, true],
    ],
    [
        'events stand on their days, with what a calendar shows of them',
        'student',
        `const { AddonCalendarHelperProvider: helper, AddonCalendarProvider: calendar } = this;
        const late = new Date(2026, 0, 31, 23).getTime() / 1000;
        const event = { id: 1, eventtype: 'course', courseid: 7, timestart: late, timeduration: 7200, name: 'Night' };
        helper.formatEventData(event);
        const months = helper.classifyIntoMonths([event]);
        const day = {};
        helper.calculateDayData(day, months[helper.getMonthId(2026, 2)][1]);
        const { weeks } = await helper.getOfflineMonthWeeks(2026, 1);
        return [
            event.contextLevel,
            months[helper.getMonthId(2026, 1)][31].length,
            day.calendareventtypes,
            helper.shouldDisplayEvent(event, 7, undefined, {}),
            helper.shouldDisplayEvent(event, 8, undefined, {}),
            helper.getEventTypeOptions({ site: true, user: true }).map(({ value }) => value),
            weeks.flatMap(({ days }) => days).filter(({ isweekend }) => isweekend).length,
            calendar.getWeekDays(1).length,
        ]`,
        ['course', 1, ['course'], true, false, ['user', 'site'], 9, 7],
    ],
    [
        'forms get the texts for their errors',
        'student',
        `return Object.keys(this.CoreLoginHelperProvider.getErrorMessages('core.required', '', '', 'core.login.invalidurl'))`,
        ['required', 'requiredTrue', 'url'],
    ],
    [
        'a script waits for another plug-in',
        'student',
        `const plugins = this.CoreSitePluginsProvider;
        return [plugins.hasSitePluginsLoaded, plugins.sitePluginPromiseExists('local_tides'), await plugins.sitePluginLoaded('local_tides')]`,
        [false, false, undefined],
    ],
    [
        'the tabs of a course are found by how it is seen',
        'student',
        `const { course } = find('A quiz');
        const { CoreCourseOptionsDelegate: delegate, CoreCourseProvider: courses } = this;
        delegate.registerHandler({ name: 'Tides', isEnabled: () => true, isEnabledForCourse: (id, { type }, { tides }) =>
            id === course && type === courses.constructor.ACCESS_DEFAULT && tides });
        await delegate.updateHandlers();
        const ask = async (type, tides) => (await delegate.getHandlersForAccess(course, false, { type }, { tides }, {})).map(({ name }) => name);
        return [await ask(courses.constructor.ACCESS_GUEST, true), await ask(courses.constructor.ACCESS_DEFAULT, true)]`,
        [[], ['Tides']],
    ],
    [
        'what changes comes in streams',
        'student',
        `const seen = [];
        this.CoreMainMenuDelegate.getHandlers().subscribe((entries) => seen.push(entries.length));
        this.CoreUserDelegate.getProfileHandlersFor({ id: student }).subscribe((entries) => seen.push(entries.length));
        return seen`,
        [0, 0],
    ],
];

const MODULES = [
    'What did you find?',
    'A quiz',
    'A letter to the harbour master',
    'Sketches of a stone',
    'A glossary',
    'A course package',
    'A content package',
    'A wiki',
    'A workshop',
    'A database',
    'Into the harbour at night',
];

describe('Scripts of sites', () => {
    const tests = useActivities(AddonModAssignModule, AddonModAssignSubmissionModule);

    it.each(CALLS)('find that %s', async (_name, account, script, expected) => {
        await TestBed.inject(AddonModAssignSubmissionDelegate).handlersInitPromise;
        const { control } = tests.site;
        const { attempt } = (await control.act('student', 'mod_quiz_start_attempt', {
            quizid: Number((await tests.getModule('A quiz')).instance),
        })) as { attempt: { userid: number } };
        const found = new Map(await Promise.all(MODULES.map(async (name) => [name, await tests.getModule(name)] as const)));
        const siteId = account === 'student' ? tests.siteId : await logIn(tests.site.url, account);
        const scope = {
            find: (name: string) => found.get(name),
            sendAll: () => TestBed.inject(CoreWaitingWork).execute(siteId, true),
            student: attempt.userid,
            draft: control.fillDraft('student', { '/crab.txt': 'crab' }),
        };
        setOnline(true);
        const compile = TestBed.inject(CoreCompileProvider);
        await compile.load();
        compile.injectLibraries(scope, [CoreEventsProvider]);

        const names = '{ find, sendAll, student, draft }';
        expect(await compile.executeJavascript(scope, `(async (${names}) => { ${script} })(this)`)).toEqual(expected);
    });
});
