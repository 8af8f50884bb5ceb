// A plug-in that works with the activities of a course through the services of the app: it reads, writes, and reads afresh.
import { type SitePlugin, template } from '../plugins.ts';
import type { SiteState } from '../state.ts';

/** Where it goes, by the kind of the activity. */
const stops = {
    page: 'A page',
    book: 'A book',
    resource: 'A file',
    folder: 'A folder',
    url: 'A link',
    imscp: 'A content package',
    lti: 'A tool from elsewhere',
    forum: 'What did you find?',
    chat: 'A chat',
    wiki: 'A wiki',
    glossary: 'A glossary',
    data: 'A database',
    quiz: 'A quiz',
    lesson: 'A lesson',
    workshop: 'A workshop',
    h5p: 'An interactive exercise',
    scorm: 'A course package',
    choice: 'Which beach shall we clean?',
    feedback: 'A feedback form',
    survey: 'A survey',
};

/**
 * Makes the list of stops for one site, in the order in which the kinds are written above, and
 * that is also the order on the screen. It is worked out anew for each call of the view, since the
 * ids belong to the site that was passed in. To add a stop takes an entry in stops, an activity of
 * that title on the site, and an entry of the same kind in the script's kinds.
 */
const stopsOf = (site: SiteState) =>
    Object.entries(stops).map(([kind, name]) => {
        // The title is the only link between a kind and its activity, so it must match the one on
        // the site to the letter, and a renamed activity has to be renamed in stops as well. The
        // kind is not part of the search: for forum, the lookup is for 'What did you find?' and
        // nothing else. The id is that of the course module, which the script later passes on as
        // cmId, and not the id of the forum or quiz itself; that one comes from the activity which
        // the service finds.
        const { id, course } = site.moduleCalled(name);

        // What the script needs to know of a stop. The kind picks the service from kinds and is
        // the key under which found and written keep their messages; the name is the heading on
        // the screen; course and id are the two arguments, in that order, with which the service
        // finds the activity. A kind that is missing from kinds does not stop the round: taking
        // service out of undefined throws inside the try, and the message appears at that stop as
        // 'Failed: …'.
        return { kind, name, id, course };
    });

/**
 * One entry in the main menu with one screen. The site contributes the list of stops, and
 * everything after that happens in the app: on opening, look reads all activities and fills found;
 * the first button runs write, and the second lookAgain, both of which put their results into
 * written. The three share the function round, which sets busy while it works, and busy disables
 * both buttons, so a tap cannot start a second round in the middle of the first. The key of the
 * handler and the name of the method are independent of each other; method must match the name in
 * methods.
 */
const rounds: SitePlugin = {
    component: 'local_rounds',
    addon: 'local_rounds',
    handlers: {
        rounds: {
            delegate: 'CoreMainMenuDelegate',
            method: 'mobile_rounds_view',
            displaydata: { title: 'pluginname', icon: 'footsteps' },
            priority: 4,
        },
    },
    lang: {
        en: { pluginname: 'The warden’s round', write: 'Leave a note', again: 'Look again' },
    },
    methods: {
        // The script is one long table, kinds, and the function round that walks it. In round,
        // each stop has its own try, so a failure is noted there and the others go on; busy ends
        // when the slowest is done. Without read, look shows the name of the activity. Without
        // write, the result is undefined and the line stays empty. The order in lookAgain matters:
        // notes kept offline are sent first, if the app is online, then the stored answers are
        // dropped, and then look reads, so that the fresh reading can include what was just sent.
        mobile_rounds_view: ({ site }) => ({
            templates: template(`
<ion-list>
    <ion-item *ngFor="let stop of CONTENT_OTHERDATA.stops">
        <ion-label><h2>{{ stop.name }}</h2><p>{{ found[stop.kind] }}</p><p>{{ written[stop.kind] }}</p></ion-label>
    </ion-item>
</ion-list>
<div class="ion-padding">
    <ion-button expand="block" [disabled]="busy" (click)="write()">{{ 'plugin.local_rounds.write' | translate }}</ion-button>
    <ion-button expand="block" fill="outline" [disabled]="busy" (click)="lookAgain()">{{ 'plugin.local_rounds.again' | translate }}</ion-button>
</div>`),
            javascript: `
var that = this;
var note = 'The warden was here';

// By kind of activity: the service that knows it, and the operation that finds one by its course and its id there. What else is
// read is told by 'read'. 'write' leaves a note and tells whether the site has it: without a network it waits in the app,
// which sends it when it has time, or at once with 'send'. 'forget' is for services without the operation 'invalidateContent', so that the next reading asks the site.
var kinds = {
    page: { service: this.AddonModPageProvider, find: 'getPageData' },
    book: { service: this.AddonModBookProvider, find: 'getBook' },
    resource: { service: this.AddonModResourceProvider, find: 'getResourceData' },
    folder: { service: this.AddonModFolderProvider, find: 'getFolder' },
    url: { service: this.AddonModUrlProvider, find: 'getUrl' },
    imscp: { service: this.AddonModImscpProvider, find: 'getImscp' },
    lti: { service: this.AddonModLtiProvider, find: 'getLti', forget: (lti, tool, course) => lti.invalidateLti(course) },
    forum: {
        service: this.AddonModForumProvider,
        find: 'getForum',
        read: async (forums, forum, options) => {
            var { discussions } = await forums.getDiscussions(forum.id, options);
            return (await forums.getDiscussionPosts(discussions[0].discussion, options)).posts.length + ' posts';
        },
        write: async (forums, forum, course, options) => {
            var [{ id, discussion }] = (await forums.getDiscussions(forum.id, options)).discussions;
            return forums.replyPost(id, discussion, forum.id, forum.name, course, note, note, {}, undefined, true);
        },
        send: (forum) => this.AddonModForumSyncProvider.syncForumReplies(forum.id),
    },
    chat: {
        service: this.AddonModChatProvider,
        find: 'getChat',
        read: async (chats, chat, options) => (await chats.getSessions(chat.id, 0, true, options)).length + ' sessions',
        write: async (chats, chat) => (await chats.sendMessage(await chats.loginUser(chat.id), note, 0)) > 0,
        forget: (chats, chat) => chats.invalidateAllSessions(chat.id),
    },
    wiki: {
        service: this.AddonModWikiProvider,
        find: 'getWiki',
        read: async (wikis, wiki, options) => (await wikis.getWikiPageList(wiki, options)).length + ' pages',
        write: async (wikis, wiki, course, options) => {
            var [subwiki] = await wikis.getSubwikis(wiki.id, options);
            return (await wikis.newPage(note + ' at ' + Date.now(), note, { subwikiId: subwiki.id, wikiId: wiki.id })) > 0;
        },
        send: (wiki, course) => this.AddonModWikiSyncProvider.syncWiki(wiki.id, course, wiki.coursemodule),
    },
    glossary: {
        service: this.AddonModGlossaryProvider,
        find: 'getGlossary',
        read: async (glossaries, glossary, options) => (await glossaries.getEntriesByLetter(glossary.id, 'ALL', options)).count + ' entries',
        write: (glossaries, glossary, course) =>
            glossaries.addEntry(glossary.id, note + ' at ' + Date.now(), note, course, {}, undefined, { timeCreated: Date.now(), allowOffline: true }),
        send: (glossary) => this.AddonModGlossarySyncProvider.syncGlossaryEntries(glossary.id),
    },
    data: {
        service: this.AddonModDataProvider,
        find: 'getDatabase',
        read: async (databases, database, options) => (await databases.fetchAllEntries(database.id, options)).length + ' entries',
        write: async (databases, database, course, options) => {
            var fields = await databases.getFields(database.id, options);
            var texts = fields.filter((field) => field.type === 'text');
            var contents = texts.map((field) => ({ fieldid: field.id, subfield: '', value: JSON.stringify(note) }));
            var fieldsById = Object.fromEntries(fields.map((field) => [field.id, field]));
            return (await databases.addEntry(database.id, -Date.now(), course, contents, 0, fieldsById)).sent;
        },
        send: (database) => this.AddonModDataSyncProvider.syncDatabase(database.id),
    },
    quiz: {
        service: this.AddonModQuizProvider,
        find: 'getQuiz',
        read: async (quizzes, quiz, options) => (await quizzes.getUserAttempts(quiz.id, options)).length + ' attempts',
    },
    lesson: {
        service: this.AddonModLessonProvider,
        find: 'getLesson',
        read: async (lessons, lesson, options) => (await lessons.getPages(lesson.id, options)).length + ' pages',
        forget: (lessons, lesson) => lessons.invalidatePages(lesson.id),
    },
    workshop: {
        service: this.AddonModWorkshopProvider,
        find: 'getWorkshop',
        read: async (workshops, workshop, options) => Object.keys(await workshops.getUserPlanPhases(workshop.id, options)).length + ' phases',
        forget: (workshops, workshop, course) => workshops.invalidateContentById(workshop.id, course),
    },
    h5p: {
        service: this.AddonModH5PActivityProvider,
        find: 'getH5PActivity',
        read: async (exercises, exercise, options) => (await exercises.getUserAttempts(exercise.id, options)).attempts.length + ' attempts',
        forget: (exercises, exercise) => exercises.invalidateAllUserAttempts(exercise.id),
    },
    scorm: {
        service: this.AddonModScormProvider,
        find: 'getScorm',
        read: async (packages, scorm, options) => (await packages.getScos(scorm.id, options)).length + ' parts',
    },
    choice: {
        service: this.AddonModChoiceProvider,
        find: 'getChoice',
        read: async (choices, choice, options) => {
            var chosen = (await choices.getOptions(choice.id, options)).find((option) => option.checked);
            return chosen ? 'chosen: ' + chosen.text : 'nothing chosen';
        },
        write: async (choices, choice, course, options) => {
            var other = (await choices.getOptions(choice.id, options)).find((option) => !option.checked);
            return choices.submitResponse(choice.id, choice.name, course, [other.id]);
        },
        send: (choice) => this.AddonModChoiceSyncProvider.syncChoice(choice.id),
    },
    feedback: {
        service: this.AddonModFeedbackProvider,
        find: 'getFeedback',
        read: async (forms, form, options) => (await forms.getItems(form.id, options)).items.length + ' items',
    },
    survey: {
        service: this.AddonModSurveyProvider,
        find: 'getSurvey',
        read: async (surveys, survey, options) => (await surveys.getQuestions(survey.id, options)).length + ' questions',
    },
};

// Goes to all activities at once, and notes at each what came of it.
async function round(results, work) {
    that.busy = true;
    await Promise.all(that.CONTENT_OTHERDATA.stops.map(async ({ kind, id, course }) => {
        try {
            var { service, find } = kinds[kind];
            results[kind] = await work(kinds[kind], service, await service[find](course, id), course, { cmId: id }, id);
        } catch (error) {
            results[kind] = 'Failed: ' + ((error && error.message) || error);
        }
    }));
    that.busy = false;
}

function look() {
    return round(that.found, (kind, service, activity, course, options) => (kind.read ? kind.read(service, activity, options) : activity.name));
}

this.found = {};
this.written = {};
this.write = () => round(this.written, async (kind, service, activity, course, options) => {
    if (kind.write) {
        return (await kind.write(service, activity, course, options)) ? 'Sent' : 'Kept for later';
    }
});
this.lookAgain = async () => {
    await round(this.written, async (kind, service, activity, course, options, id) => {
        if (kind.send && this.CoreAppProvider.isOnline()) {
            await kind.send(activity, course);
        }
        await (kind.forget ? kind.forget(service, activity, course) : service.invalidateContent(id, course));
    });
    await look();
};
look();`,
            otherdata: { stops: JSON.stringify(stopsOf(site)) },
        }),
    },
};

/**
 * A list, although it has one member, in the same form as the other files of plug-ins export
 * theirs, so that such lists can be spread together.
 */
export const plugins = [rounds];
