import { TestBed } from '@angular/core/testing';

import { AddonCalendarOfflineProvider } from '@addon/calendar/providers/calendar-offline';
import { AddonCalendarProvider } from '@addon/calendar/providers/calendar';
import { AddonCalendarSyncProvider } from '@addon/calendar/providers/calendar-sync';
import { AddonCalendarDuration } from '@addon/calendar/providers/records';
import { AddonMessagesOfflineProvider } from '@addon/messages/providers/messages-offline';
import { AddonMessagesProvider } from '@addon/messages/providers/messages';
import { AddonMessagesSyncProvider } from '@addon/messages/providers/messages-sync';
import { AddonModAssignModule } from '@addon/mod/assign/assign.module';
import { AddonModAssignProvider } from '@addon/mod/assign/providers/assign';
import { AddonModAssignOfflineProvider } from '@addon/mod/assign/providers/assign-offline';
import { AddonModAssignSyncProvider } from '@addon/mod/assign/providers/assign-sync';
import { AddonModAssignSubmissionModule } from '@addon/mod/assign/submission/submission.module';
import { AddonModDataModule } from '@addon/mod/data/data.module';
import { AddonModDataProvider } from '@addon/mod/data/providers/data';
import { writeSubfields } from '@addon/mod/data/providers/data-offline';
import { AddonModDataSyncProvider } from '@addon/mod/data/providers/data-sync';
import { AddonModForumModule } from '@addon/mod/forum/forum.module';
import { AddonModForumProvider } from '@addon/mod/forum/providers/forum';
import { AddonModForumSyncProvider } from '@addon/mod/forum/providers/forum-sync';
import { AddonModGlossaryModule } from '@addon/mod/glossary/glossary.module';
import { AddonModGlossaryProvider } from '@addon/mod/glossary/providers/glossary';
import { NEWEST_FIRST } from '@addon/mod/glossary/providers/browse-modes';
import { AddonModGlossarySyncProvider } from '@addon/mod/glossary/providers/glossary-sync';
import { AddonModWikiProvider } from '@addon/mod/wiki/providers/wiki';
import { AddonModWikiSyncProvider } from '@addon/mod/wiki/providers/wiki-sync';
import { AddonModWikiModule } from '@addon/mod/wiki/wiki.module';
import { AddonModWorkshopProvider } from '@addon/mod/workshop/providers/workshop';
import { AddonModWorkshopSyncProvider } from '@addon/mod/workshop/providers/workshop-sync';
import { AddonModWorkshopModule } from '@addon/mod/workshop/workshop.module';
import { CoreCommentsOfflineProvider } from '@core/comments/providers/offline';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreCommentsSyncProvider } from '@core/comments/providers/sync';
import { CoreSitesProvider } from '@providers/sites';
import { describeFates, SentWorkKind } from '@testing/sent-work';

const noFiles = { online: [], offline: 0 };
const timecreated = 1_760_000_000_000;

const kinds: Record<string, SentWorkKind> = {
    'forum discussion': {
        activity: 'What did you find?',
        sentBy: 'mod_forum_add_discussion',
        isRepeatable: true,
        make: (forumid, courseid) => {
            const sync = TestBed.inject(AddonModForumSyncProvider);
            const options = { discussionsubscribe: true };
            const common = {
                forumid,
                courseid,
                name: 'F',
                subject: 'A find',
                options,
                groupid: 0,
                userid: 2,
                timecreated,
            };

            return {
                sync,
                outbox: sync.discussions as never,
                write: (text) => ({ ...common, message: `<p>${text}</p>` }),
                read: ['mod_forum_get_forum_discussions', { forumid }],
                show: async () => (await TestBed.inject(AddonModForumProvider).getDiscussions(forumid)).discussions,
                tryAgain: (row: { timecreated: number }) => ({ ...row, timecreated: row.timecreated + 1 }),
            };
        },
    },
    'forum reply': {
        activity: 'What did you find?',
        sentBy: 'mod_forum_add_discussion_post',
        isRepeatable: true,
        make: async (forumid, courseid) => {
            const sync = TestBed.inject(AddonModForumSyncProvider);
            const forums = TestBed.inject(AddonModForumProvider);
            const { discussions } = await forums.getDiscussions(forumid);
            const discussionid = Number(discussions[0].discussion);
            const { posts } = await forums.getDiscussionPosts(discussionid);
            const postid = Number(posts.find(({ parentid }) => !Number(parentid))!.id);
            const common = { forumid, courseid, discussionid, postid, name: 'F', subject: 'Re', userid: 2, timecreated };

            return {
                sync,
                outbox: sync.replies as never,
                write: (text) => ({ ...common, options: {}, message: `<p>${text}</p>` }),
                read: ['mod_forum_get_discussion_posts', { discussionid }],
                show: async () => (await forums.getDiscussionPosts(discussionid)).posts,
                tryAgain: (row: { timecreated: number }) => ({ ...row, timecreated: row.timecreated + 1 }),
            };
        },
    },
    'glossary entry': {
        activity: 'A glossary',
        sentBy: 'mod_glossary_add_entry',
        // Apps cannot change entries of the site.
        later: 'refused',
        isRepeatable: true,
        make: (glossaryid, _courseid, { site }) => {
            const settings = { allowduplicatedentries: true };
            site.control.changeModule(site.control.findModule('A glossary'), { settings });
            const sync = TestBed.inject(AddonModGlossarySyncProvider);
            const options = { aliases: '', categories: [] };

            return {
                sync,
                outbox: sync.outbox as never,
                write: (text) => ({
                    ...{ glossaryid, userid: 2, timecreated, concept: 'Limpet', definition: `<p>${text}</p>`, options },
                    files: noFiles,
                }),
                read: ['mod_glossary_get_entries_by_date', { id: glossaryid }],
                show: async () =>
                    (await TestBed.inject(AddonModGlossaryProvider).getEntries(glossaryid, NEWEST_FIRST, 0)).entries,
                tryAgain: (row: { timecreated: number }) => ({ ...row, timecreated: row.timecreated + 1 }),
            };
        },
    },
    'wiki page': {
        activity: 'A wiki that nobody has begun',
        sentBy: 'mod_wiki_new_page',
        make: (wikiid) => {
            const sync = TestBed.inject(AddonModWikiSyncProvider);

            return {
                sync,
                outbox: sync.outbox as never,
                write: (text) => ({
                    ...{ wikiid, userid: 0, groupid: 0, subwikiid: 0, title: 'Soup', timecreated },
                    cachedcontent: `<p>${text}</p>`,
                }),
                read: ['mod_wiki_get_subwiki_pages', { wikiid, groupid: 0, userid: 0 }],
                show: async () => {
                    const wikis = TestBed.inject(AddonModWikiProvider);
                    const pages = await wikis.getSubwikiPages({ wikiid, groupid: 0, userid: 0 });

                    return Promise.all(pages.map(({ id }) => wikis.getPageContents(id)));
                },
            };
        },
    },
    'database entry': {
        activity: 'A database',
        sentBy: 'mod_data_add_entry',
        isRepeatable: true,
        make: async (dataid, courseid) => {
            const sync = TestBed.inject(AddonModDataSyncProvider);
            const [{ id }] = await TestBed.inject(AddonModDataProvider).getFields(dataid);

            return {
                sync,
                outbox: sync.outbox as never,
                write: (text) => ({
                    ...{ dataid, courseid, groupid: 0, action: 'add', entryid: -timecreated, timemodified: timecreated },
                    fields: writeSubfields(id, { '': text }),
                    shown: null,
                }),
                read: ['mod_data_get_entries', { databaseid: dataid, returncontents: 1 }],
                show: async () => (await TestBed.inject(AddonModDataProvider).getEntries(dataid)).entries,
                tryAgain: (row: { entryid: number }) => ({ ...row, entryid: row.entryid - 1 }),
            };
        },
    },
    'workshop submission': {
        activity: 'Explain an idea with pebbles',
        sentBy: 'mod_workshop_add_submission',
        make: (workshopid, courseid) => {
            const sync = TestBed.inject(AddonModWorkshopSyncProvider);
            const common = { workshopid, courseid, submissionid: -7, action: 'add', title: 'Pebbles', files: noFiles };

            return {
                sync,
                outbox: sync.submissions as never,
                write: (text) => ({
                    ...common,
                    content: `<p>${text}</p>`,
                    sitemodified: 0,
                    timemodified: 7,
                    shown: null,
                }),
                read: ['mod_workshop_get_submissions', { workshopid }],
                show: () => TestBed.inject(AddonModWorkshopProvider).getSubmissions(workshopid),
                tryAgain: (row: { submissionid: number }) => ({ ...row, submissionid: row.submissionid - 1 }),
            };
        },
    },
    assignment: {
        activity: 'A letter to the harbour master',
        sentBy: 'mod_assign_save_submission',
        make: async (assignid, courseid) => {
            const sync = TestBed.inject(AddonModAssignSyncProvider);
            const assignments = TestBed.inject(AddonModAssignProvider);
            const assign = await assignments.getAssignmentById(courseid, assignid);
            const { lastattempt } = await assignments.getSubmissionStatusWithRetry(assign);
            const time = Number(lastattempt?.submission?.timemodified ?? 0);
            const written = (text: string) => ({ onlinetext_editor: { text: `<p>${text}</p>`, format: 1, itemid: 0 } });

            return {
                sync,
                outbox: sync.submissions as never,
                write: (text) =>
                    TestBed.inject(AddonModAssignOfflineProvider).createSubmission(
                        assignid,
                        courseid,
                        written(text),
                        time,
                        false,
                    ),
                read: ['mod_assign_get_submission_status', { assignid }],
                show: async () => [await TestBed.inject(AddonModAssignProvider).getSubmissionStatus(assignid)],
            };
        },
    },
    comment: {
        sentBy: 'core_comment_add_comments',
        isRepeatable: 'later',
        make: () => {
            const sync = TestBed.inject(CoreCommentsSyncProvider);
            const item = { contextlevel: 'user', instanceid: 3, component: 'blog', itemid: 2, area: 'format_blog' };

            return {
                sync,
                outbox: sync.comments as never,
                write: (text) => TestBed.inject(CoreCommentsOfflineProvider).createComment(text, item),
                read: ['core_comment_get_comments', item],
                show: async () =>
                    (await TestBed.inject(CoreCommentsProvider).getComments('user', 3, 'blog', 2, 'format_blog')).comments,
            };
        },
    },
    event: {
        sentBy: 'core_calendar_submit_create_update_form',
        isRepeatable: true,
        make: async () => {
            const sync = TestBed.inject(AddonCalendarSyncProvider);
            const day = { year: 2027, month: 3, day: 9 };
            const data = {
                ...{
                    eventtype: 'user' as const,
                    timestart: Date.UTC(2027, 2, 9, 12) / 1000,
                    description: '',
                    location: '',
                },
                duration: AddonCalendarDuration.none,
            };
            const row = await TestBed.inject(AddonCalendarOfflineProvider).createEvent(undefined, { ...data, name: '' });

            return {
                sync,
                outbox: sync['events'] as never,
                write: (name) => ({ ...row, name }),
                read: ['core_calendar_get_calendar_day_view', day],
                show: () => TestBed.inject(AddonCalendarProvider).getDayEvents(2027, 3, 9),
                tryAgain: ({ id, ...others }: { id: number }) => ({ ...others, id: id - 1 }),
            };
        },
    },
    'message to a conversation': {
        sentBy: 'core_message_send_messages_to_conversation',
        isRepeatable: true,
        // Each is said for itself.
        later: 'another',
        make: async () => {
            const sync = TestBed.inject(AddonMessagesSyncProvider);
            const messages = TestBed.inject(AddonMessagesProvider);
            const [conversation] = (await messages.getConversations(1)).conversations;
            const about = { currentuserid: 2, convid: conversation.id };

            return {
                sync,
                outbox: sync.toConversations as never,
                write: (text) => TestBed.inject(AddonMessagesOfflineProvider).createConversationMessage(conversation, text),
                read: ['core_message_get_conversation_messages', { ...about, limitnum: 50, newest: 1 }],
                show: async () => (await messages.getConversationMessages(conversation.id)).messages,
            };
        },
    },
    'message where there are no conversations': {
        sentBy: 'core_message_send_instant_messages',
        isRepeatable: true,
        later: 'another',
        make: async (_id, _courseid, { site, siteId }) => {
            site.control.olderMessaging();
            await TestBed.inject(CoreSitesProvider).updateSiteInfo(siteId);
            const sync = TestBed.inject(AddonMessagesSyncProvider);
            const offline = TestBed.inject(AddonMessagesOfflineProvider);

            return {
                sync,
                outbox: sync.toUsers as never,
                write: (text) => offline.createMessage(11, text),
                read: ['core_message_get_messages', { useridto: 11, useridfrom: 2, type: 'conversations', read: 2 }],
                repeats: 4,
                show: async () => (await TestBed.inject(AddonMessagesProvider).getDiscussion(11)).messages,
            };
        },
    },
};

describe('What was sent has one fate:', () => {
    describeFates(
        [
            AddonModAssignModule,
            AddonModAssignSubmissionModule,
            AddonModDataModule,
            AddonModForumModule,
            AddonModGlossaryModule,
            AddonModWikiModule,
            AddonModWorkshopModule,
        ],
        kinds,
    );
});
