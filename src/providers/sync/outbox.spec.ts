import { inject, Service } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { DatabaseError, DatabaseResult, DatabaseStatement, DeviceDatabases } from '@device/databases';
import { CoreAppProvider } from '../app';
import { CoreDbProvider } from '../db';
import { CoreEventsProvider } from '../events';
import { CoreSiteClockProvider } from '../site-clock';
import { CoreSitesProvider } from '../sites';
import { CoreFileProvider } from '../file';
import { CoreSyncProvider } from '../sync';
import { promiseWorks } from '../utils/promises';
import { uploadsEnd } from '../ws/transfers';
import { OUTBOX_NOTES_TABLE, outboxSchema, REFUSED_WORK_TABLE, syncSchema } from './tables';
import { MemoryDatabases } from '@testing/databases';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { CoreSyncBaseProvider, CoreSyncBlockedError } from './base-sync';
import { CoreOfflineTable, integer, text } from './offline-table';
import { CoreOutboxOptions, CoreOutboxSending } from './outbox';
import { CoreWorkUnderWay } from './under-way';
import { CoreWaitingWork } from './waiting-work';

interface Post {
    topic: number;
    name: string;
    text: string;
    time?: number | null;
}

const refusal = { errorcode: 'nopermission', message: 'Not allowed' };

/** The site, and what stops the app: it outlives every run of the app. */
const world = {
    /** Texts that the site has, by account. */
    posts: {} as Record<string, string[]>,
    uploads: 0,
    files: new Set<string>(),
    /** How many steps the app may still take before it is stopped. */
    stepsLeft: Infinity,
    steps: 0,
    isFull: false,

    /** Never completes once the app was stopped. */
    async step(): Promise<void> {
        if (world.stepsLeft-- <= 0) {
            await new Promise(() => undefined);
        }
        world.steps++;
    },
};

class MortalDatabases extends MemoryDatabases {
    override async run(name: string, statements: readonly DatabaseStatement[]): Promise<DatabaseResult[]> {
        await world.step();
        if (world.isFull && statements.some(([sql]) => !sql.startsWith('SELECT'))) {
            throw new DatabaseError('Full', { fault: 'full' });
        }

        return super.run(name, statements);
    }
}

/** What the tests change of how posts are sent. */
const behaviour: { send?: (post: Post, sending: CoreOutboxSending<Post>) => Promise<unknown> } & Partial<
    Omit<CoreOutboxOptions<Post>, 'send'>
> = {};

@Service()
class PostSync extends CoreSyncBaseProvider {
    readonly sites = inject(CoreSitesProvider);
    readonly outbox = this.createOutbox<Post, unknown>({
        getLabel: () => 'Forum',
        table: new CoreOfflineTable<Post>('posts', { topic: integer, name: text, text, time: integer }, ['topic', 'name']),
        getItemId: ({ topic }) => topic,
        getActivityId: () => 'forum',
        describe: ({ topic, text }) => ({ name: `Topic ${topic}`, text }),
        cleanUp: async ({ name }) => {
            await world.step();
            world.files.delete(name);
        },
        event: 'test_synced',
        getEventData: ({ topic }) => ({ topic }),
        ...behaviour,
        send: behaviour.send ?? post,
    });

    constructor() {
        super('PostSync', 'forum');
    }
}

/** Whom the account tells that a request leaves which changes something. */
const departures = new Set<() => Promise<void>>();
const leave = async () => void (await Promise.all([...departures].map((note) => note())));

async function post({ text }: Post, { siteId }: CoreOutboxSending<Post>): Promise<number> {
    await leave();
    await world.step();
    (world.posts[siteId] ??= []).push(text);
    await world.step();

    return world.posts[siteId].length;
}

/** What the site has, beside a text that may be one of them. */
const listPosts = (text: string, siteId = 'a') => ({
    sent: { userId: 1, texts: [text] },
    found: (world.posts[siteId] ?? []).map((found, index) => ({
        id: index + 1,
        time: undefined,
        userId: 1,
        texts: [found],
        answer: index + 1,
    })),
});

describe('CoreOutbox', () => {
    let databases: MortalDatabases;
    let sync: PostSync;
    let events: unknown[];
    let isOnline: boolean;
    let isOfflineDisabled: boolean;
    let isSilent: boolean;

    const getDb = (siteId = 'a') => TestBed.inject(CoreDbProvider).getDB(`Site-${siteId}`);
    const write = (topic: number, name: string, text = name, siteId = 'a') =>
        getDb(siteId).insertRecord('posts', { topic, name, text, time: null });
    const getWaiting = async (siteId = 'a') => (await getDb(siteId).getAllRecords<Post>('posts')).map(({ text }) => text);
    const count = (table: string, siteId = 'a') => getDb(siteId).countRecords(table);
    const getRefused = (siteId = 'a') =>
        TestBed.inject(CoreSyncProvider).getRefusedWork('forum', { activityId: 'forum' }, siteId);

    /** Starts the app, over the databases that an earlier run left. */
    const start = (changes: typeof behaviour = {}) => {
        TestBed.resetTestingModule();
        for (const key of Object.keys(behaviour)) {
            delete behaviour[key as keyof typeof behaviour];
        }
        Object.assign(behaviour, changes);
        departures.clear();
        world.stepsLeft = Infinity;
        isOnline = true;
        isOfflineDisabled = false;
        isSilent = false;
        events = [];

        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: DeviceDatabases, useValue: databases },
                {
                    provide: CoreSitesProvider,
                    useValue: {
                        getCurrentSiteId: () => 'a',
                        getSiteDb: async (siteId = 'a') => dbProvider.getDB(`Site-${siteId}`),
                        getSite: async () => ({
                            isOfflineDisabled: () => isOfflineDisabled,
                            letsIn: async () => true,
                            watchChanges: async (listener: () => Promise<void>, work: () => Promise<unknown>) => {
                                departures.add(listener);

                                return work().finally(() => departures.delete(listener));
                            },
                            outlasts: async (answer: Promise<unknown>) => {
                                const isLate = promiseWorks(answer).then(() => false);

                                return isSilent
                                    ? Promise.race([isLate, new Promise<true>((resolve) => setTimeout(resolve, 20, true))])
                                    : isLate;
                            },
                        }),
                        getLoggedInSitesIds: async () => ['a', 'b'],
                        registerSiteSchema: async () => undefined,
                    },
                },
            ],
        });
        // Work that is tried again later, even after the test, must not reach into the databases of the next one.
        const dbProvider = TestBed.inject(CoreDbProvider);
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockImplementation(() => isOnline);
        TestBed.inject(CoreEventsProvider).on('test_synced', (data) => events.push(data));
        sync = TestBed.inject(PostSync);
    };

    beforeEach(async () => {
        vi.spyOn(console, 'debug').mockReturnValue();
        vi.spyOn(console, 'error').mockReturnValue();
        Object.assign(world, { posts: {}, uploads: 0, files: new Set(), isFull: false });
        databases = new MortalDatabases();
        start();
        for (const siteId of ['a', 'b']) {
            await getDb(siteId).createTablesFromSchema([
                ...(syncSchema.tables ?? []),
                ...(outboxSchema.tables ?? []),
                {
                    name: 'posts',
                    columns: [
                        { name: 'topic', type: 'INTEGER' },
                        { name: 'name', type: 'TEXT' },
                        { name: 'text', type: 'TEXT' },
                        { name: 'time', type: 'INTEGER' },
                    ],
                    primaryKeys: ['topic', 'name'],
                },
            ]);
        }
    });

    afterEach(() => vi.restoreAllMocks());

    it('sends what waits in every account, and tells each account’s screens', async () => {
        await write(1, 'one');
        await write(1, 'two');
        await write(2, 'three');
        await write(1, 'four', 'four', 'b');

        await sync.outbox.syncAll();

        expect(world.posts).toEqual({ a: expect.arrayContaining(['one', 'two', 'three']), b: ['four'] });
        expect([await getWaiting(), await getWaiting('b'), await count(OUTBOX_NOTES_TABLE)]).toEqual([[], [], 0]);
        expect(events).toHaveLength(3);
        expect(events).toContainEqual({
            activityId: 'forum',
            topic: 1,
            warnings: [],
            updated: true,
            remains: false,
            siteId: 'b',
        });

        // What came since the last time is due at once.
        expect(await sync.isSyncNeeded(2)).toBe(false);
        await write(2, 'later');
        expect(await sync.isSyncNeeded(2)).toBe(true);
        await sync.outbox.syncAll();
        expect(await getWaiting()).toEqual([]);
    });

    it('drops only what the site refuses, with the text at hand, and keeps what could not be sent', async () => {
        start({
            send: async (row, sending) => {
                if (row.name === 'refused') {
                    throw refusal;
                }
                if (row.name === 'offline') {
                    throw { message: 'No connection' };
                }

                return post(row, sending);
            },
        });
        world.files.add('refused').add('offline').add('fine');
        await write(1, 'refused', '<p>Long thought</p>');
        await write(1, 'offline');
        await write(1, 'fine');

        await expect(sync.outbox.sync(1)).rejects.toEqual({ message: 'No connection' });

        expect([world.posts['a'], await getWaiting()]).toEqual([['fine'], ['offline']]);
        expect([...world.files]).toEqual(['offline']);
        expect(await getRefused()).toMatchObject([
            { itemid: '1', text: '<p>Long thought</p>', warning: 'core.warningofflinedatadeleted' },
        ]);
        // Though the synchronisation failed, screens hear of what did change.
        expect(events).toMatchObject([{ topic: 1, updated: true, warnings: ['core.warningofflinedatadeleted'] }]);
        expect(await sync.getSyncTime(1)).toBe(0);

        const [work] = await getRefused();
        await TestBed.inject(CoreSyncProvider).removeRefusedWork(work);
        expect(await getRefused()).toEqual([]);
    });

    it('keeps the files of refused work: for the form that shows them, or until the user has seen the warning', async () => {
        start({
            send: () => Promise.reject(refusal),
            describe: ({ name }) => ({ name, folder: `sites/a/posts/${name}` }),
            cleanUp: ({ name }) => files.removeDir(`sites/a/posts/${name}`),
        });
        const files = TestBed.inject(CoreFileProvider);
        const refused = TestBed.inject(CoreSyncProvider);
        await files.writeFile('sites/a/posts/open/film.webm', 'film');
        const editing = sync.startEditing(1, 'a');
        await expect(sync.outbox.submit({ topic: 1, name: 'open', text: '', time: null })).rejects.toBe(refusal);
        await sync.outbox.syncAll();
        expect(await files.getDirectoryContents('sites/a/posts/open')).toHaveLength(1);
        editing.end();
        await sync.outbox.syncAll();
        await expect(files.getDirectoryContents('sites/a/posts/open')).rejects.toBeTruthy();

        await files.writeFile('sites/a/posts/later/film.webm', 'film');
        await write(1, 'later');
        await sync.outbox.syncAll();
        const [work] = await getRefused();
        const [film] = await refused.getRefusedFiles(work, 'a');
        expect([film.name, await (await film.file()).text()]).toEqual(['film.webm', 'film']);
        // New work of the same name has its folder to itself.
        expect(await files.getDirectoryContents('sites/a/posts')).toEqual([]);
        await refused.removeRefusedWork(work, 'a');
        expect(await refused.getRefusedFiles(work, 'a')).toEqual([]);
    });

    it('keeps an edit that was made while the row was being sent, and knows it for an edit', async () => {
        const wasTaken: boolean[] = [];
        start({
            send: async (row, sending) => {
                wasTaken.push(sending.wasTaken);
                if (row.text === 'first') {
                    await write(1, 'row', 'second');
                    world.files.add('row');
                }

                return post(row, sending);
            },
        });
        await write(1, 'row', 'first');

        expect(await sync.outbox.sync(1)).toMatchObject({ updated: true, remains: true });
        expect([await getWaiting(), world.files.has('row'), await sync.isSyncNeeded(1)]).toEqual([['second'], true, true]);

        await sync.outbox.sync(1);
        expect([world.posts['a'], await getWaiting(), wasTaken]).toEqual([['first', 'second'], [], [false, true]]);
    });

    it('keeps what the site has taken until it was read again, and sends it only once', async () => {
        const answers: unknown[] = [];
        let failure: object | undefined = new Error('Lost connection');
        const readBack = async (_row: Post, _siteId: string, answer: unknown) => {
            answers.push(answer);
            if (failure) {
                throw failure;
            }
        };
        const wasTaken: boolean[] = [];
        const send = (row: Post, sending: CoreOutboxSending<Post>) => (wasTaken.push(sending.wasTaken), post(row, sending));
        // Somebody else has changed it since, so that nobody could find it there.
        start({ readBack, send, hasArrived: async () => false });
        await write(1, 'first');
        await sync.syncWaiting('a').catch(() => undefined);
        await sync.syncWaiting('a').catch(() => undefined);
        expect([world.posts['a'], await getWaiting()]).toEqual([['first'], ['first']]);

        // Whoever goes on with it corrects their own work.
        await write(1, 'first', 'corrected');
        failure = undefined;
        await sync.syncWaiting('a');
        expect([world.posts['a'], await getWaiting(), wasTaken]).toEqual([['first', 'corrected'], [], [false, true]]);
        expect(answers).toEqual([1, 1, 1, 2]);

        // What the site refuses to tell now it will not tell later.
        failure = refusal;
        await write(2, 'second');
        await sync.syncWaiting('a');
        expect([await getWaiting(), await getRefused()]).toEqual([[], []]);
    });

    it('does not blame an edit for what was refused before it', async () => {
        start({
            send: async (row, sending) => {
                if (row.text === 'bad') {
                    await write(1, 'row', 'good');
                    throw refusal;
                }

                return post(row, sending);
            },
        });
        await write(1, 'row', 'bad');

        expect(await sync.outbox.sync(1)).toMatchObject({ warnings: [], remains: true });
        expect([await getWaiting(), await getRefused()]).toEqual([['good'], []]);
        await sync.outbox.sync(1);
        expect(world.posts['a']).toEqual(['good']);
    });

    it('has a version wait again whose correction was refused', async () => {
        start({ send: (row, sending) => (row.text === 'bad' ? Promise.reject(refusal) : post(row, sending)) });
        isOnline = false;
        await sync.outbox.submit({ topic: 1, name: 'row', text: 'good', time: null });
        isOnline = true;
        await expect(sync.outbox.submit({ topic: 1, name: 'row', text: 'bad', time: null })).rejects.toBe(refusal);
        expect(await getWaiting()).toEqual(['good']);
        await sync.outbox.sync(1);
        expect([world.posts['a'], await getWaiting()]).toEqual([['good'], []]);
    });

    it('uploads again only if the row has changed, when the call after the upload fails', async () => {
        let isDown = true;
        start({
            send: async (row, sending) => {
                const draft = await sending.once('files', async () => ++world.uploads);
                if (isDown) {
                    throw { message: 'No connection' };
                }

                return post({ ...row, text: `${row.text} with draft ${draft}` }, sending);
            },
        });
        await write(1, 'same');
        await sync.outbox.sync(1).catch(() => undefined);
        isDown = false;
        await sync.outbox.sync(1);
        expect(world.posts['a']).toEqual(['same with draft 1']);

        isDown = true;
        await write(1, 'edited', 'old');
        await sync.outbox.sync(1).catch(() => undefined);
        await write(1, 'edited', 'new');
        isDown = false;
        await sync.outbox.sync(1);
        expect(world.posts['a'][1]).toBe('new with draft 3');
    });

    it('sends nothing that is open in an editor, and lets the editor wait for what is on its way', async () => {
        const arrival = Promise.withResolvers<void>();
        start({ send: (row, sending) => arrival.promise.then(() => post(row, sending)), compare: () => 0 });
        await write(1, 'first');
        await write(1, 'second');
        const running = sync.outbox.sync(1);
        await vi.waitFor(async () => expect(await count(OUTBOX_NOTES_TABLE)).toBe(1));

        const editing = sync.startEditing(1);
        const other = sync.startEditing(1);
        let isReady = false;
        void editing.ready.then(() => (isReady = true));
        await count('posts');
        expect(isReady).toBe(false);

        arrival.resolve();
        await editing.ready;
        expect([await getWaiting(), await running]).toEqual([['second'], expect.objectContaining({ remains: true })]);

        other.end();
        await expect(sync.outbox.sync(1)).rejects.toBeInstanceOf(CoreSyncBlockedError);
        await sync.outbox.syncAll('a');
        expect(await getWaiting()).toEqual(['second']);

        // What was kept from leaving goes by itself then.
        const sendLater = vi.spyOn(TestBed.inject(CoreWaitingWork), 'sendLater').mockReturnValue();
        editing.end();
        await vi.waitFor(() => expect(sendLater).toHaveBeenCalledWith('a'));
        await sync.outbox.sync(1);
        expect(await getWaiting()).toEqual([]);
    });

    it('ends the upload of what is taken back or changed, of which the site has nothing then', async () => {
        const tries: string[] = [];
        const upload = async (name: string) => {
            const { promise, reject } = Promise.withResolvers<never>();
            const end = uploadsEnd.get();
            end?.addEventListener('abort', () => reject(end.reason));
            tries.push(name);
            await promise;
        };
        start({
            send: async (row, sending) => {
                await sending.once('files', () => upload(row.name));

                return post(row, sending);
            },
        });
        const row = (name: string) => ({ topic: 1, name, text: name, time: null });
        const wrong = sync.outbox.submit(row('wrong film'));
        const other = sync.outbox.submit(row('other film'));
        await vi.waitFor(() => expect(tries).toHaveLength(2));

        expect(await sync.outbox.withdraw(row('wrong film'))).toBe(true);
        expect([await wrong, await other]).toEqual([{ sent: false }, { sent: false }]);
        expect(await getWaiting()).toEqual(['other film']);

        const again = sync.outbox.sync(1);
        await vi.waitFor(() => expect(tries).toHaveLength(3));
        const editing = sync.outbox.edit(row('other film'), 'a');
        expect(await editing.row).toEqual(row('other film'));
        await expect(again).rejects.toThrow('core.errorsyncblocked');
        expect([tries[2], world.posts]).toEqual(['other film', {}]);
        editing.end();
    });

    it('lets nothing leave any more that somebody has begun to change, and all else', async () => {
        const answer = Promise.withResolvers<void>();
        start({ send: (row, sending) => (row.topic === 1 ? answer.promise : Promise.resolve()).then(() => post(row, sending)) });
        const row = { topic: 1, name: 'row', text: 'row', time: null };
        const submission = sync.outbox.submit(row);
        await vi.waitFor(async () => expect(await count(OUTBOX_NOTES_TABLE)).toBe(1));

        const editing = sync.outbox.edit(row, 'a');
        expect(await sync.outbox.submit({ ...row, topic: 2, text: 'other' })).toMatchObject({ sent: true });
        answer.resolve();
        expect([await editing.row, await submission]).toEqual([row, { sent: false }]);
        expect(world.posts).toEqual({ a: ['other'] });
    });

    it('keeps nobody waiting who takes back what a silent site may have, and leaves it', async () => {
        const arrival = Promise.withResolvers<void>();
        let hasLeft = false;
        start({
            send: async ({ text }) => {
                await leave();
                hasLeft = true;
                await arrival.promise;
                world.posts = { a: [text] };
            },
        });
        await write(1, 'row');
        const running = sync.outbox.sync(1);
        await vi.waitUntil(() => hasLeft);

        isSilent = true;
        const row = { topic: 1, name: 'row', text: 'row', time: null };
        await expect(sync.outbox.withdraw(row)).rejects.toThrow('core.serverconnection');
        expect(await getWaiting()).toEqual(['row']);
        isSilent = false;
        arrival.resolve();
        await running;
        expect(world.posts).toEqual({ a: ['row'] });
    });

    it('leaves the next upload alone once it was given up to take back what a silent site may have', async () => {
        const answer = Promise.withResolvers<void>();
        const uploads: (AbortSignal | undefined)[] = [];
        start({
            send: async (row, sending) => {
                if (uploads.push(uploadsEnd.get()) === 1) {
                    await leave();
                    await answer.promise;
                }

                return post(row, sending);
            },
        });
        const row = { topic: 1, name: 'row', text: 'row', time: null };
        const first = sync.outbox.submit(row);
        await vi.waitFor(() => expect(uploads).toHaveLength(1));
        // Goes as soon as it is known what became of the first.
        const second = sync.outbox.submit({ ...row, text: 'corrected' });
        await vi.waitFor(async () => expect(await getWaiting()).toEqual(['corrected']));

        isSilent = true;
        await expect(sync.outbox.withdraw(row)).rejects.toThrow('core.serverconnection');
        isSilent = false;
        answer.reject(new Error('Lost'));
        await Promise.all([first, second]);
        expect(uploads.map((upload) => upload?.aborted)).toEqual([true, false]);
    });

    it('deletes the files of a row later if that fails, but never those of a new row', async () => {
        let isBroken = true;
        start({
            cleanUp: async ({ name }) => {
                if (isBroken) {
                    throw new Error('Busy');
                }
                world.files.delete(name);
            },
        });
        world.files.add('edited').add('again').add('gone');
        for (const name of ['edited', 'again', 'gone']) {
            await write(name === 'edited' ? 1 : 2, name);
        }
        await sync.outbox.syncAll('a');
        expect([await getWaiting(), world.files.size]).toEqual([[], 3]);

        isBroken = false;
        const editing = sync.startEditing(1);
        isOnline = false;
        await write(2, 'again');
        await sync.outbox.syncSite('a').catch(() => undefined);
        expect([...world.files]).toEqual(['edited', 'again']);

        editing.end();
        await sync.outbox.syncSite('a').catch(() => undefined);
        expect([...world.files]).toEqual(['again']);
    });

    it('sends a row once when several ask for it', async () => {
        await write(1, 'row');
        const [first, second] = await Promise.all([
            sync.outbox.sync(1),
            sync.outbox.sync(1),
            getDb()
                .getAllRecords<Post>('posts')
                .then((rows) => sync.outbox.sendRows(rows, 'a')),
        ]);

        expect(world.posts['a']).toEqual(['row']);
        expect(first).toBe(second);
    });

    it('stops at a row that must wait, where the order matters', async () => {
        start({
            compare: (a, b) => (a.time ?? 0) - (b.time ?? 0),
            send: async (row, sending) => {
                if (row.name === 'b') {
                    throw { message: 'No connection' };
                }

                return post(row, sending);
            },
        });
        await getDb().insertRecords('posts', [
            { topic: 1, name: 'c', text: 'c', time: 3 },
            { topic: 1, name: 'a', text: 'a', time: 1 },
            { topic: 1, name: 'b', text: 'b', time: 2 },
        ]);

        await expect(sync.outbox.sync(1)).rejects.toBeTruthy();
        expect(world.posts['a']).toEqual(['a']);
    });

    it('passes over what was kept waiting three times, where the others can do without it, and says so at that row', async () => {
        let uploads = 0;
        let isTurnedAway = true;
        start({
            compare: (a, b) => (a.time ?? 0) - (b.time ?? 0),
            getStuckId: ({ name }) => name,
            send: async (row, sending) => {
                if (row.name.startsWith('photo') && isTurnedAway) {
                    uploads++;
                    throw { errorcode: 'uploadbroken', message: 'Turned away' };
                }

                return post(row, sending);
            },
        });
        const row = (name: string, time: number) => ({ topic: 1, name, text: name, time });
        await getDb().insertRecords('posts', [row('photo', 1), row('plain', 2)]);
        for (const posts of [undefined, undefined, ['plain']]) {
            await expect(sync.outbox.sync(1)).rejects.toBeTruthy();
            expect(world.posts['a']).toEqual(posts);
        }
        expect(await sync.outbox.submit(row('next', 3))).toMatchObject({ sent: true });
        expect([uploads, await getWaiting()]).toEqual([3, ['photo']]);
        expect(await getRefused()).toEqual([expect.objectContaining({ itemid: 'photo', text: '' })]);

        // The next one waits for the same reason, and must not seem to be lost.
        await getDb().insertRecords('posts', [row('photo 2', 4)]);
        for (let time = 0; time < 3; time++) {
            await expect(sync.outbox.sync(1)).rejects.toBeTruthy();
        }
        expect((await getRefused()).map(({ itemid }) => itemid)).toEqual(['photo', 'photo 2']);

        isTurnedAway = false;
        await sync.outbox.sync(1);
        expect([await getWaiting(), await getRefused()]).toEqual([[], []]);
    });

    it('sends no edit before earlier rows, which its own editor holds back', async () => {
        start({ compare: (a, b) => (a.time ?? 0) - (b.time ?? 0) });
        const row = (name: string, time: number, text = name) => ({ topic: 1, name, text, time });
        await getDb().insertRecords('posts', [row('a', 1), row('b', 2)]);
        const editing = sync.outbox.edit(row('b', 2), 'a');
        await editing.row;

        expect(await sync.outbox.submit(row('b', 2, 'changed'), 'a')).toEqual({ sent: false });
        editing.end();
        await sync.outbox.sync(1);
        expect(world.posts['a']).toEqual(['a', 'changed']);
    });

    it('finds the one to blame when a call for many is refused, and hears what the site says of each', async () => {
        const calls: string[][] = [];
        start({
            getParcelId: ({ topic }) => String(topic),
            send: async (_, { rows, refuse }) => {
                const names = rows.map(({ name }) => name);
                calls.push(names);
                if (names.includes('poison')) {
                    throw refusal;
                }
                rows.filter(({ name }) => name === 'refused').forEach((row) => refuse(row, refusal));
            },
        });
        for (const name of ['poison', 'fine', 'refused']) {
            await write(1, name);
        }

        expect(await sync.outbox.sync(1)).toMatchObject({ updated: true, warnings: ['core.warningofflinedatadeleted'] });
        expect(calls).toEqual([['poison', 'fine', 'refused'], ['poison'], ['fine'], ['refused']]);
        expect((await getRefused()).map(({ text }) => text)).toEqual(['poison', 'refused']);
    });

    it('keeps what the user sends at once until the site has it', async () => {
        const row = (text: string) => ({ topic: 1, name: 'row', text });
        expect(await sync.outbox.submit(row('online'))).toEqual({ sent: true, answer: 1 });

        isOnline = false;
        expect(await sync.outbox.submit(row('offline'))).toEqual({ sent: false });
        expect(await getWaiting()).toEqual(['offline']);

        // A synchronisation may be faster than the one who stored the row.
        isOnline = true;
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockImplementationOnce(() => {
            void sync.outbox.sendRows([row('raced')], 'a');

            return true;
        });
        expect(await sync.outbox.submit(row('raced'))).toMatchObject({ sent: true });
        expect(world.posts['a']).toEqual(['online', 'raced']);

        start({
            send: async () => {
                expect(await getWaiting()).toEqual(['refused']);
                throw refusal;
            },
        });
        await expect(sync.outbox.submit(row('refused'))).rejects.toBe(refusal);
        expect([await getWaiting(), await getRefused()]).toEqual([[], []]);
    });

    it('sends without storing on a full device, and where the site forbids to store', async () => {
        const sent: Post[] = [];
        const send = async (post: Post) => sent.push(post);
        const post = { topic: 1, name: 'row', text: 'new' };
        const fillDevice = () => vi.spyOn(getDb(), 'executeBatch').mockRejectedValue(new Error('SQLITE_FULL'));
        for (const isFull of [true, false]) {
            start({ send });
            isOfflineDisabled = !isFull;
            const store = fillDevice();
            world.files.add('row');
            expect(await sync.outbox.submit(post)).toEqual({ sent: true, answer: expect.any(Number) });
            expect([store.mock.calls.length, world.files.size, await getWaiting()]).toEqual([Number(isFull), 0, []]);

            // Nobody is told that something was kept which was not.
            start({ send: () => Promise.reject({ message: 'Lost' }) });
            isOfflineDisabled = !isFull;
            fillDevice();
            await expect(sync.outbox.submit(post)).rejects.toEqual({ message: 'Lost' });
        }
        expect(sent).toHaveLength(2);

        // An older version would be sent after the new one.
        start({ send });
        await write(1, 'row', 'old');
        fillDevice();
        await expect(sync.outbox.submit(post)).rejects.toThrow('SQLITE_FULL');
        expect(await getWaiting()).toEqual(['old']);
    });

    it('sends what waits once a full device has room to note it', async () => {
        await write(1, 'one');
        world.isFull = true;
        await expect(sync.outbox.syncAll('a')).rejects.toThrow('Full');
        expect([world.posts['a'] ?? [], await getWaiting()]).toEqual([[], ['one']]);

        world.isFull = false;
        await sync.outbox.syncAll('a');
        expect([world.posts['a'], await getWaiting()]).toEqual([['one'], []]);
    });

    it('does not keep the user waiting for a silent site, and tells in the end what came of it', async () => {
        const answers: PromiseWithResolvers<void>[] = [];
        start({
            send: () => {
                answers.push(Promise.withResolvers());

                return answers.at(-1)!.promise;
            },
        });
        isSilent = true;
        const names = ['taken', 'refused'];
        for (const name of names) {
            expect(await sync.outbox.submit({ topic: 1, name, text: name })).toEqual({ sent: false });
        }
        await expect(sync.outbox.sync(1)).rejects.toThrow('core.serverconnection');
        expect(await getWaiting()).toEqual(names);

        await vi.waitUntil(() => answers.length === 2);
        answers[0].resolve();
        answers[1].reject(refusal);
        await vi.waitUntil(() => events.length);
        expect(events[0]).toMatchObject({ topic: 1, updated: true });
        await vi.waitFor(async () => expect((await getRefused()).map(({ text }) => text)).toEqual(['refused']));
        expect(await getWaiting()).toEqual([]);
    });

    it('says of work that it is being sent as long as it is, and then that it was not', async () => {
        const answer = Promise.withResolvers<void>();
        start({ send: () => answer.promise });
        isSilent = true;
        const tell = (id?: number) => TestBed.inject(CoreWorkUnderWay).tell('core.notsent', 'forum', id, 'a');
        await sync.outbox.submit({ topic: 1, name: 'late', text: 'late' });
        expect([tell(), tell(1), tell(2)]).toEqual(['core.sending', 'core.sending', 'core.notsent']);
        answer.reject(new Error('No connection'));
        await vi.waitUntil(() => tell() === 'core.notsent');
        expect(await getWaiting()).toEqual(['late']);
        // Nor does it count as arrived when it fails while people still wait.
        isSilent = false;
        expect(await sync.outbox.submit({ topic: 2, name: 'next', text: 'next' })).toEqual({ sent: false });
        expect(tell(2)).toBe('core.notsent');
    });

    it('says of work that it waits where there is no connection, however lately something else has arrived', async () => {
        const tell = () => TestBed.inject(CoreWorkUnderWay).tell('core.notsent', 'forum', 1, 'a');
        await sync.outbox.submit({ topic: 1, name: 'one', text: 'one' });
        expect(tell()).toBe('core.sending');
        isOnline = false;
        expect(tell()).toBe('core.notsent');
    });

    it('has the app read anew what a slow site took after all', async () => {
        const answer = Promise.withResolvers<void>();
        const refreshed: string[] = [];
        start({ send: () => answer.promise, refresh: async ([{ name }]) => void refreshed.push(name) });
        isSilent = true;
        await sync.outbox.submit({ topic: 1, name: 'late', text: 'late' });
        answer.resolve();
        await vi.waitUntil(() => events.length);
        expect(refreshed).toEqual(['late']);
    });

    it('does not keep the user in front of a device that does not store, nor sends later what it said was not kept', async () => {
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
        const isStored = Promise.withResolvers<void>();
        const run = databases.run.bind(databases);
        vi.spyOn(databases, 'run').mockImplementation(async (...query) => isStored.promise.then(() => run(...query)));
        const submission = expect(sync.outbox.submit({ topic: 1, name: 'row', text: 'row', time: null })).rejects.toThrow(
            'core.errorstoragesilent',
        );
        await vi.advanceTimersByTimeAsync(20_000);
        await submission;
        vi.useRealTimers();
        isStored.resolve();
        await vi.waitFor(async () => expect(await getWaiting()).toEqual([]));
        expect(world.posts['a']).toBeUndefined();
    });

    it('tells the user when a mistake of the app, and no lost connection, keeps work on the device', async () => {
        start({
            send: async () => {
                throw new TypeError('row.filter is not a function');
            },
        });
        expect(await sync.outbox.submit({ topic: 1, name: 'row', text: 'row' })).toEqual({ sent: false });
        const alert = await TestBed.inject(TestOverlays).nextAlert();
        expect(alert.options.message).toBe('core.errornotsentfault');
        expect(console.error).toHaveBeenCalledWith(expect.anything(), expect.stringContaining('row.filter'));
        expect(await getWaiting()).toEqual(['row']);
    });

    it('takes what was there before for nothing else, although it says the same', async () => {
        let breaksOff: 'before' | 'after' | undefined;
        let time = 0;
        start({
            findOnSite: async ({ text }, { siteId }) => listPosts(text, siteId),
            send: async (row, sending) => {
                await leave();
                const answer = breaksOff === 'before' ? undefined : await post(row, sending);
                if (breaksOff) {
                    throw { message: 'Lost' };
                }

                return answer;
            },
        });
        const submit = (name: string) => sync.outbox.submit({ topic: 1, name, text: 'Thanks!', time: ++time });
        await submit('first');
        breaksOff = 'before';
        expect(await submit('second')).toEqual({ sent: false });
        breaksOff = undefined;
        await sync.outbox.sync(1);
        expect(world.posts['a']).toHaveLength(2);

        breaksOff = 'after';
        await submit('third');
        // Said again in its place: the first of the two is there, the second is not.
        breaksOff = 'before';
        await submit('third');
        breaksOff = undefined;
        await sync.outbox.sync(1);
        expect([world.posts['a'].length, await getWaiting()]).toEqual([4, []]);
    });

    describe('a post whose answer got lost', () => {
        let breaksOff: 'before' | 'after' | undefined;
        let canAsk: boolean;
        const posts = () => world.posts['a'] ?? [];
        const row = (text: string) => ({ topic: 1, name: 'row', text, time: null });
        const changes: typeof behaviour = {
            findOnSite: async ({ text }) => {
                if (!canAsk) {
                    throw { message: 'No connection' };
                }

                return listPosts(text);
            },
            amend: async ({ text }, earlier) => {
                if (breaksOff) {
                    throw { message: 'Lost' };
                }
                posts()[Number(earlier) - 1] = text;

                return earlier;
            },
            send: async (written, sending) => {
                await leave();
                const answer = breaksOff === 'before' ? undefined : await post(written, sending);
                if (breaksOff) {
                    throw { message: 'Lost' };
                }

                return answer;
            },
        };

        beforeEach(() => {
            start(changes);
            [breaksOff, canAsk] = ['after', true];
        });

        it('is on the site once, as it was changed last, and "sent" only then', async () => {
            expect(await sync.outbox.submit(row('A'))).toEqual({ sent: false });
            expect(await sync.outbox.submit(row('B'))).toEqual({ sent: false });
            expect([posts(), await getWaiting()]).toEqual([['A'], ['B']]);

            // Also across a restart.
            start(changes);
            breaksOff = undefined;
            await sync.outbox.sync(1);
            expect([posts(), await getWaiting()]).toEqual([['B'], []]);
        });

        it.each([
            ['has arrived', 'after', true, 'gone', false],
            ['was lost', 'before', true, 'there', true],
            ['cannot be asked about', 'after', false, 'there', 'core.serverconnection'],
        ] as const)(
            'and which %s can be changed and taken back accordingly',
            async (_, moment, isReachable, edited, withdrawn) => {
                breaksOff = moment;
                await sync.outbox.submit(row('A'));
                canAsk = isReachable;
                const editing = sync.outbox.edit(row('A'), 'a');
                expect((await editing.row) ? 'there' : 'gone').toBe(edited);
                editing.end();
                const outcome = sync.outbox.withdraw(row('A'), 'a').catch(({ message }: Error) => message);
                expect(await outcome).toBe(withdrawn);
                expect(await getWaiting()).toHaveLength(Number(!isReachable));
                expect(await count(OUTBOX_NOTES_TABLE)).toBe(Number(!isReachable));
            },
        );

        it('can be changed while the site is silent', async () => {
            await sync.outbox.submit(row('A'));
            start({ ...changes, findOnSite: () => new Promise(() => undefined) });
            isSilent = true;
            const editing = sync.startEditing(1, 'a');
            await sync.waitUntilReady(editing, 'a');
            expect(await getWaiting()).toEqual(['A']);
            editing.end();
        });

        it('does not go again because its correction is refused when nobody waits any more', async () => {
            const answer = Promise.withResolvers<void>();
            start({ ...changes, amend: () => answer.promise.then(() => Promise.reject(refusal)) });
            await sync.outbox.submit(row('A'));
            isSilent = true;
            expect(await sync.outbox.submit(row('B'))).toEqual({ sent: false });
            answer.resolve();
            await vi.waitUntil(() => !sync.outbox['submissions'].size);
            expect((await getRefused()).map(({ text }) => text)).toEqual(['B']);
            expect([posts(), await getWaiting()]).toEqual([['A'], []]);
        });

        it('is not said twice by a second tap where nothing may be stored', async () => {
            isOfflineDisabled = true;
            // It has arrived, so nobody needs to tap again.
            expect(await sync.outbox.submit(row('A'))).toEqual({ sent: true, answer: 1 });

            // The line is dead by the time anybody could ask.
            const { send } = changes;
            start({ ...changes, send: (...args) => send!(...args).finally(() => (canAsk = false)) });
            isOfflineDisabled = true;
            await expect(sync.outbox.submit({ ...row('B'), name: 'first tap' })).rejects.toEqual({ message: 'Lost' });
            canAsk = true;
            expect(await sync.outbox.submit({ ...row('B'), name: 'second tap' })).toEqual({ sent: true, answer: 2 });
            expect(posts()).toEqual(['A', 'B']);

            // Nor is it lost to what the user says next.
            breaksOff = 'after';
            start({ ...changes, send: (...args) => send!(...args).finally(() => (canAsk = false)) });
            isOfflineDisabled = true;
            canAsk = true;
            await expect(sync.outbox.submit(row('C'))).rejects.toEqual({ message: 'Lost' });
            [canAsk, breaksOff] = [true, undefined];
            expect(await sync.outbox.submit(row('D'))).toMatchObject({ sent: true });
            expect(posts()).toEqual(['A', 'B', 'C', 'D']);
        });
    });

    it.each([
        ['', 0, false],
        [', though the site tells its time only now', 0, true],
        [', at a later try', 300, false],
    ])(
        'sends nothing anew that may still arrive since the app was closed while the line was gone%s',
        async (_, after, isTold) => {
            vi.useFakeTimers({ toFake: ['Date'] });
            const begun = Date.now();
            const setTime = (seconds: number) => vi.setSystemTime(begun + (after + seconds) * 1000);
            const findOnSite = async ({ text }: Post) => listPosts(text);
            const departure = Promise.withResolvers<void>();
            let isCut = after > 0;
            const send = async () => {
                await leave();
                if (isCut) {
                    throw new Error('Cut');
                }
                departure.resolve();
                await new Promise(() => undefined);
            };
            start({ findOnSite, send });
            await write(1, 'A');
            if (isCut) {
                await expect(sync.outbox.sync(1)).rejects.toThrow('Cut');
                isCut = false;
                setTime(0);
            }
            void sync.outbox.sync(1);
            await departure.promise;

            start({ findOnSite });
            const syncAt = (seconds: number) => {
                setTime(seconds);
                if (isTold) {
                    TestBed.inject(CoreSiteClockProvider).noteDate(new Date().toUTCString(), 'a', Date.now());
                }

                return sync.outbox.sync(1);
            };
            await expect(syncAt(40)).rejects.toThrow();
            await expect(syncAt(78)).rejects.toThrow();
            expect(world.posts).toEqual({});
            await syncAt(82);
            expect([world.posts['a'], await getWaiting()]).toEqual([['A'], []]);
            vi.useRealTimers();
        },
    );

    it('goes on when the site refuses to say whether something arrived', async () => {
        for (const question of ['hasArrived', 'findOnSite'] as const) {
            let isLost = true;
            start({
                compare: () => 0,
                [question]: async () => {
                    throw refusal;
                },
                send: async (row, sending) => {
                    await leave();
                    if (isLost) {
                        throw { message: 'Lost' };
                    }
                    if (row.name === 'gone') {
                        throw refusal;
                    }

                    return post(row, sending);
                },
            });
            world.posts = {};
            await write(1, 'gone', 'A long reply');
            await write(1, 'next');
            await expect(sync.outbox.sync(1)).rejects.toEqual({ message: 'Lost' });
            isLost = false;
            await sync.outbox.sync(1);
            expect([world.posts['a'], await getWaiting()]).toEqual([['next'], []]);
            expect((await getRefused()).at(-1)?.text).toBe('A long reply');
        }
    });

    it.each([
        ['sent once, where the site can be asked', true],
        ['sent at least once, where it cannot', false],
    ])('loses nothing when the app is stopped at any moment: every row is %s', async (_, canAsk) => {
        const send: typeof behaviour.send = async (row, sending) => {
            if (row.name === 'refused') {
                await world.step();
                throw refusal;
            }
            await sending.once('files', async () => ++world.uploads);

            return post(row, sending);
        };
        const hasArrived = async ({ text }: Post, siteId: string) => !!world.posts[siteId]?.includes(text);
        const changes = { send, compare: () => 0, ...(canAsk && { hasArrived }) };

        let stopAt = 0;
        for (let isStopped = true; isStopped; stopAt++) {
            world.posts = {};
            start(changes);
            for (const name of ['one', 'refused', 'two']) {
                world.files.add(name);
                await write(1, name);
            }

            world.stepsLeft = stopAt;
            isStopped = await Promise.race([
                sync.outbox.sync(1).then(() => false),
                vi.waitFor(() => expect(world.stepsLeft).toBeLessThan(0), { interval: 1 }).then(() => true),
            ]);

            start(changes);
            await sync.outbox.syncAll('a');

            const { a: posts } = world.posts;
            expect(canAsk ? posts.toSorted() : [...new Set(posts)].toSorted(), `stopped at ${stopAt}`).toEqual(['one', 'two']);
            expect(posts.length).toBeLessThanOrEqual(3);
            expect((await getRefused()).map(({ text }) => text)).toEqual(['refused']);
            expect([await getWaiting(), [...world.files], await count(OUTBOX_NOTES_TABLE)]).toEqual([[], [], 0]);
            await getDb().deleteRecords(REFUSED_WORK_TABLE);
        }

        expect(stopAt).toBeGreaterThan(20);
    });
});
