import { TestBed } from '@angular/core/testing';

import { AddonCalendarOfflineProvider } from '@addon/calendar/providers/calendar-offline';
import { AddonCalendarSyncProvider } from '@addon/calendar/providers/calendar-sync';
import { AddonCalendarDuration } from '@addon/calendar/providers/records';
import { AddonMessagesOfflineProvider } from '@addon/messages/providers/messages-offline';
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
import { AddonModGlossarySyncProvider } from '@addon/mod/glossary/providers/glossary-sync';
import { AddonModWikiSyncProvider } from '@addon/mod/wiki/providers/wiki-sync';
import { AddonModWikiModule } from '@addon/mod/wiki/wiki.module';
import { AddonModWorkshopSyncProvider } from '@addon/mod/workshop/providers/workshop-sync';
import { AddonModWorkshopModule } from '@addon/mod/workshop/workshop.module';
import { CoreCommentsOfflineProvider } from '@core/comments/providers/offline';
import { CoreCommentsSyncProvider } from '@core/comments/providers/sync';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreSyncBaseProvider } from '@providers/sync/base-sync';
import type { CoreOutbox } from '@providers/sync/outbox';
import { REFUSED_WORK_TABLE } from '@providers/sync/tables';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';

/** One kind of work, about something that the site has. */
interface Work {
    sync: CoreSyncBaseProvider;
    outbox: CoreOutbox<never>;
    /** The same piece of work each time, with another text. */
    write(text: string): Promise<object> | object;
    /** What the site has where it would be. */
    read: [method: string, params: Record<string, unknown>];
    /** How often a text stands in that for each time that the site has it; once by default. */
    repeats?: number;
}

/** What is stored cannot be changed on the site by an app, so a later version comes back to its writer. */
const FIXED = ['glossary entry'];

const noFiles = { online: [], offline: 0 };
const timecreated = 1_760_000_000_000;

describe('What was sent has one fate:', () => {
    const tests = useActivities(
        AddonModAssignModule,
        AddonModAssignSubmissionModule,
        AddonModDataModule,
        AddonModForumModule,
        AddonModGlossaryModule,
        AddonModWikiModule,
        AddonModWorkshopModule,
    );

    const kinds: Record<string, { activity?: string; sentBy: string; make(id: number, courseid: number): Promise<Work> | Work }> =
        {
            'forum discussion': {
                activity: 'What did you find?',
                sentBy: 'mod_forum_add_discussion',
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
                    };
                },
            },
            'forum reply': {
                activity: 'What did you find?',
                sentBy: 'mod_forum_add_discussion_post',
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
                    };
                },
            },
            'glossary entry': {
                activity: 'A glossary',
                sentBy: 'mod_glossary_add_entry',
                make: (glossaryid) => {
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
                    };
                },
            },
            'database entry': {
                activity: 'A database',
                sentBy: 'mod_data_add_entry',
                make: async (dataid, courseid) => {
                    const sync = TestBed.inject(AddonModDataSyncProvider);
                    const [{ id }] = await TestBed.inject(AddonModDataProvider).getFields(dataid);

                    return {
                        sync,
                        outbox: sync.outbox as never,
                        write: (text) => ({
                            ...{ dataid, courseid, groupid: 0, action: 'add', entryid: -timecreated, timemodified: timecreated },
                            fields: writeSubfields(id, { '': text }),
                        }),
                        read: ['mod_data_get_entries', { databaseid: dataid, returncontents: 1 }],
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
                    };
                },
            },
            assignment: {
                activity: 'A letter to the harbour master',
                sentBy: 'mod_assign_save_submission',
                make: async (assignid, courseid) => {
                    const sync = TestBed.inject(AddonModAssignSyncProvider);
                    const { lastattempt } = await TestBed.inject(AddonModAssignProvider).getSubmissionStatus(assignid);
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
                    };
                },
            },
            comment: {
                sentBy: 'core_comment_add_comments',
                make: () => {
                    const sync = TestBed.inject(CoreCommentsSyncProvider);
                    const item = { contextlevel: 'user', instanceid: 3, component: 'blog', itemid: 2, area: 'format_blog' };

                    return {
                        sync,
                        outbox: sync.comments as never,
                        write: (text) => TestBed.inject(CoreCommentsOfflineProvider).createComment(text, item),
                        read: ['core_comment_get_comments', item],
                    };
                },
            },
            event: {
                sentBy: 'core_calendar_submit_create_update_form',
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
                    };
                },
            },
            message: {
                sentBy: 'core_message_send_instant_messages',
                make: async () => {
                    const sync = TestBed.inject(AddonMessagesSyncProvider);
                    const offline = TestBed.inject(AddonMessagesOfflineProvider);

                    return {
                        sync,
                        outbox: sync.toUsers as never,
                        write: (text) => offline.createMessage(11, text),
                        read: ['core_message_get_messages', { useridto: 11, useridfrom: 2, type: 'conversations', read: 2 }],
                        repeats: 4,
                    };
                },
            },
        };

    const open = async (kind: string) => {
        const { activity, make } = kinds[kind];
        const module = activity ? await tests.getModule(activity) : undefined;
        const { sync, outbox, write, read, repeats = 1 } = await make(Number(module?.instance), module?.course ?? 0);
        const { siteId } = tests;
        const db = await TestBed.inject(CoreSitesProvider).getSiteDb(siteId);
        const rows: object[] = [];

        return {
            submit: async (text: string) => {
                rows.unshift(await write(text));

                return outbox.submit(rows[0] as never, siteId).then(
                    ({ sent }) => (sent ? 'sent' : 'kept'),
                    ({ message }: Error) => message,
                );
            },
            withdraw: () => outbox.withdraw(rows[0] as never, siteId),
            syncNow: () => sync.syncWaiting(siteId).catch(() => undefined),
            /** How often each version is on the site, and what waits or was given back. */
            look: async () => {
                const answer = JSON.stringify(await tests.site.control.act('student', ...read));
                const refused = await db.getAllRecords<{ text: string }>(REFUSED_WORK_TABLE);
                const count = (text: string) => (answer.split(text).length - 1) / repeats;

                return {
                    onSite: [count('Alpha'), count('Omega')],
                    waiting: (await (await outbox['openRows'](siteId)).getAll()).length > 0,
                    refused: refused.map(({ text }) => /Alpha|Omega/.exec(text)?.[0]),
                };
            },
            getWarnings: async () =>
                (await db.getAllRecords<{ warning: string }>(REFUSED_WORK_TABLE)).map(({ warning }) => warning),
            hide: (visible = false) => tests.site.control.changeModule(module!.id, { visible }),
        };
    };
    const is = (alpha: number, omega = 0, refused: string[] = []) => ({ onSite: [alpha, omega], waiting: false, refused });

    describe.each(Object.keys(kinds))('%s', (kind) => {
        const { activity, sentBy } = kinds[kind];
        const isFixed = FIXED.includes(kind);
        const loseAnswer = () => tests.site.control.fail('truncated', sentBy, 1);

        it('taken', async () => {
            const work = await open(kind);
            expect([await work.submit('Alpha'), await work.look()]).toEqual(['sent', is(1)]);
        });

        it('answer lost, and taken back too late', async () => {
            const work = await open(kind);
            loseAnswer();
            expect(await work.submit('Alpha')).toBe('kept');
            expect([await work.withdraw(), await work.look()]).toEqual([false, is(1)]);
            await work.syncNow();
            expect(await work.look()).toEqual(is(1));
        });

        it('never arrived, and sent later', async () => {
            const work = await open(kind);
            tests.site.control.fail('cut', sentBy, 1);
            expect([await work.submit('Alpha'), (await work.look()).onSite]).toEqual(['kept', [0, 0]]);
            await work.syncNow();
            expect(await work.look()).toEqual(is(1));
        });

        it('kept waiting by a function that is switched off, of which people hear', async () => {
            const work = await open(kind);
            tests.site.control.allow(sentBy, false);
            expect(await work.submit('Alpha')).toBe('kept');
            await work.syncNow();
            await work.syncNow();
            await work.syncNow();
            expect(await work.getWarnings()).toEqual([expect.stringContaining('They stay on this device')]);
            tests.site.control.allow(sentBy, true);
            await work.syncNow();
            expect(await work.look()).toEqual(is(1));
        });

        // Each message is said for itself.
        it.skipIf(kind === 'message')('changed meanwhile', async () => {
            const work = await open(kind);
            loseAnswer();
            await work.submit('Alpha');
            setOnline(false);
            expect(await work.submit('Omega')).toBe('kept');
            setOnline(true);
            await work.syncNow();
            expect(await work.look()).toEqual(isFixed ? is(1, 0, ['Omega']) : is(0, 1));
        });

        it.skipIf(!activity)('refused, and activity gone', async () => {
            const work = await open(kind);
            setOnline(false);
            await work.submit('Alpha');
            setOnline(true);
            work.hide();
            await work.syncNow();
            work.hide(true);
            expect(await work.look()).toEqual(is(0, 0, ['Alpha']));
            work.hide();
            // Who waits hears it at once, and has the text in the form.
            expect(await work.submit('Omega')).not.toMatch(/^(sent|kept)$/);
            work.hide(true);
            expect(await work.look()).toEqual(is(0, 0, ['Alpha']));
        });
    });
});
