import { TestBed } from '@angular/core/testing';

import { CoreFilepoolFiles } from './filepool/files';
import { CoreSite, CoreSiteInfo, CoreSiteLocalMobileResult } from './site';
import { SQLiteDB } from '@classes/sqlitedb';
import { DeviceCredentials } from '@device/credentials';
import { DatabaseError, DatabaseResult, DatabaseStatement, DeviceDatabases } from '@device/databases';
import { MemoryDatabases } from '@testing/databases';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { CoreAppProvider } from './app';
import { CoreEventsProvider } from './events';
import { CoreFileProvider } from './file';
import { CoreSitesProvider } from './sites';
import { withOwnAddress } from './sites/identity';
import { CoreSiteRegistry } from './sites/registry';

const original = SQLiteDB.prototype.updateRecords;

/** The databases as an app sees them that is killed after some more transactions. */
class DyingDatabases extends DeviceDatabases {
    private readonly death = Promise.withResolvers<void>();
    readonly died = this.death.promise;

    constructor(
        private readonly databases: MemoryDatabases,
        private transactionsLeft: number,
    ) {
        super();
    }

    open(name: string): Promise<void> {
        return this.live(() => this.databases.open(name));
    }

    run(name: string, statements: readonly DatabaseStatement[]): Promise<DatabaseResult[]> {
        return this.live(() => this.databases.run(name, statements), 1);
    }

    close(): Promise<void> {
        return this.live(() => this.databases.close());
    }

    delete(name: string): Promise<void> {
        return this.live(() => this.databases.delete(name), 1);
    }

    private async live<T>(work: () => Promise<T>, cost = 0): Promise<T> {
        this.transactionsLeft -= cost;
        if (this.transactionsLeft < 0) {
            this.death.resolve();
            await new Promise(() => undefined);
        }

        return work();
    }
}

describe('CoreSitesProvider', () => {
    let school: RunningDemoSite;
    let college: RunningDemoSite;
    let databases: MemoryDatabases;
    let sites: CoreSitesProvider;
    /** The events of accounts since the app started, as "name siteId". */
    let events: string[];

    /** Starts the app: again, with what it stored, when it ran before. */
    function startApp(view: DeviceDatabases = databases): void {
        TestBed.resetTestingModule();
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: DeviceDatabases, useValue: view }],
        });
        sites = TestBed.inject(CoreSitesProvider);
        events = [];
        for (const name of ['site_added', 'site_updated', 'site_deleted', 'login', 'logout', 'session_expired'] as const) {
            TestBed.inject(CoreEventsProvider).on(name, (data) => events.push(`${name} ${data?.siteId}`));
        }
    }

    const appDb = () => TestBed.inject(CoreAppProvider).getDB();

    beforeAll(async () => {
        school = await startDemoSite({ port: 0, quiet: true });
        college = await startDemoSite({ port: 0, quiet: true });
    });

    afterAll(() => Promise.all([school.close(), college.close()]));

    beforeEach(() => {
        school.control.reset();
        college.control.reset();
        databases = new MemoryDatabases();
        startApp();
    });

    it('logs in and is in the same account after a restart', async () => {
        await expect(sites.restoreSession()).resolves.toBeUndefined();
        const check = await sites.checkSite(school.url.replace('http://', ''));
        expect(check).toMatchObject({ siteUrl: school.url, code: 1, service: 'brelvo_mobile_app', warning: undefined });

        const id = await logIn(check.siteUrl);
        expect(sites.getCurrentSiteId()).toBe(id);
        expect(events).toEqual([`site_added ${id}`, `login ${id}`]);

        startApp();
        expect(sites.isLoggedIn()).toBe(false);
        await expect(sites.getStoredCurrentSiteId()).resolves.toBe(id);
        await expect(sites.restoreSession()).resolves.toBe(true);
        expect(sites.getCurrentSite()?.getInfo()?.username).toBe('student');
        expect(events[0]).toBe(`login ${id}`);
        await expect(sites.restoreSession()).rejects.toThrow();
    });

    it('keeps accounts apart: two on one site, and one on another', async () => {
        const student = await logIn(school.url);
        await logIn(school.url);
        const teacher = await logIn(school.url, 'teacher');
        expect(events.filter((event) => event.startsWith('log'))).toEqual([
            `login ${student}`,
            `login ${student}`,
            `logout ${student}`,
            `login ${teacher}`,
        ]);
        const other = await logIn(college.url);

        expect(new Set([student, teacher, other]).size).toBe(3);
        await (await sites.getSite(student)).setLocalSiteConfig('mine', 'student');
        await expect((await sites.getSite(teacher)).getLocalSiteConfig('mine', 'none')).resolves.toBe('none');

        const page = `${school.url}/course/view.php?id=2`;
        await expect(sites.getSiteIdsFromUrl(page)).resolves.toEqual([student, teacher]);
        await expect(sites.getSiteIdsFromUrl(page, false, 'teacher')).resolves.toEqual([teacher]);
        await expect(sites.getSiteIdsFromUrl('/course/view.php', true)).resolves.toEqual([other]);
        await expect(sites.getSiteIdsFromUrl('mailto:a@b.example')).resolves.toEqual([]);
        await expect(sites.isStoredRootURL(`${school.url}/`, 'teacher')).resolves.toMatchObject({ siteIds: [teacher] });
        expect((await sites.isStoredRootURL(`${school.url}/`, 'teacher')).site?.getId()).toBe(teacher);
        expect((await sites.isStoredRootURL(page)).site).toBeUndefined();

        // Logging in again renews the account, and its object.
        const before = await sites.getSite(student);
        const oldToken = before.getToken();
        school.control.expireTokens('student');
        await expect(logIn(school.url)).resolves.toBe(student);
        expect(await sites.getSite(student)).toBe(before);
        expect(before.getToken()).not.toBe(oldToken);
        await expect(sites.getSitesIds()).resolves.toHaveLength(3);
    });

    it('takes all along that is stored of an account whose site moves, and its session', async () => {
        const id = await logIn(school.url);
        const pool = TestBed.inject(CoreFilepoolFiles);
        const file = '/pluginfile.php/5/mod_resource/content/1/tides.pdf';
        const path = await pool.getFilePathByUrl(id, school.url + file);
        const textOf = (url: string) =>
            `<img src="${url}/draftfile.php/1/a.png"> ${JSON.stringify(`${url}/b`).replaceAll('/', '\\/')}`;
        const mail = `${school.url}.example/`;
        await (await sites.getSite(id)).setLocalSiteConfig('draft', textOf(school.url) + mail);

        const address = school.control.move();
        const { siteUrl } = await sites.checkSite(school.url);
        expect(siteUrl).toBe(address);
        await expect(sites.followSite(id, siteUrl)).resolves.toBe(true);

        startApp();
        const site = await sites.getSite(id);
        expect(site.getURL()).toBe(address);
        await expect(site.getLocalSiteConfig('draft')).resolves.toBe(textOf(address) + mail);
        await expect(TestBed.inject(CoreFilepoolFiles).getFilePathByUrl(id, address + file)).resolves.toBe(path);
        await expect(site.fetchSiteInfo()).resolves.toMatchObject({ username: 'student' });
    });

    it.each([
        ['to another host', '', ''],
        ['into a folder', '', '/learn'],
        ['out of a folder', '/learn', ''],
    ])('finds what was downloaded after a site had moved %s, before its account went along', async (_, oldFolder, folder) => {
        const id = await logIn(school.url);
        const old = `https://school.example${oldFolder}`;
        const address = folder || oldFolder ? `https://school.example${folder}` : 'https://new.example';
        const file = '/webservice/pluginfile.php/5/mod_resource/content/1/tides.pdf';
        const pool = () => TestBed.inject(CoreFilepoolFiles);
        await appDb().updateRecords('sites_2', { siteUrl: old }, { id });
        startApp();

        // The site has told the object, and nobody else.
        let site = await sites.getSite(id);
        site.siteUrl = address;
        const fileId = await pool().getFilePathByUrl(id, address + file);
        await site.getDb().insertRecord('filepool_files', {
            fileId,
            url: address + file,
            stale: 0,
            downloadTime: 1,
            isexternalfile: 0,
            path: fileId,
        });
        await site.setLocalSiteConfig('draft', `${old}/a ${address}/b`);
        await TestBed.inject(CoreSiteRegistry).move(id, address);

        startApp();
        site = await sites.getSite(id);
        expect(site.getURL()).toBe(address);
        await expect(pool().getFilePathByUrl(id, address + file)).resolves.toBe(fileId);
        await expect(site.getLocalSiteConfig('draft')).resolves.toBe(`${address}/a ${address}/b`);
    });

    it('finds downloads from before a move that was stopped halfway', async () => {
        const id = await logIn(school.url);
        const file = '/webservice/pluginfile.php/5/mod_resource/content/1/tides.pdf';
        const path = await TestBed.inject(CoreFilepoolFiles).getFilePathByUrl(id, school.url + file);
        const entry = { fileId: path, url: school.url + file, stale: 0, downloadTime: 1, isexternalfile: 0, path };
        await (await sites.getSite(id)).getDb().insertRecord('filepool_files', entry);

        const address = 'https://new.example/learn';
        const update = vi.spyOn(SQLiteDB.prototype, 'updateRecords').mockImplementation(function (this: SQLiteDB, ...args) {
            return 'siteUrl' in args[1] && args[1]['siteUrl'] ? Promise.reject(new Error('Killed')) : original.apply(this, args);
        });
        await expect(TestBed.inject(CoreSiteRegistry).move(id, address)).rejects.toThrow('Killed');
        update.mockRestore();

        startApp();
        await TestBed.inject(CoreSiteRegistry).move(id, address);
        await expect(TestBed.inject(CoreFilepoolFiles).getFilePathByUrl(id, address + file)).resolves.toBe(path);
    });

    it('finds the account of an archive that lies below another site', async () => {
        const main = await logIn(school.url);
        const archive = `${school.url}/old/2023`;
        const page = `${archive}/mod/page/view.php?id=1`;
        await expect(sites.getSiteIdsFromUrl(page, true)).resolves.toEqual([]);

        await appDb().insertRecord('sites_2', { id: 'archive', siteUrl: archive, token: '', loggedOut: 1 });
        for (const url of [page, archive, `${archive}/`]) {
            await expect(sites.getSiteIdsFromUrl(url, true)).resolves.toEqual(['archive']);
        }
        await expect(sites.getSiteIdsFromUrl(`${school.url}/mod/page/view.php?id=1`)).resolves.toEqual([main]);
        await expect(sites.getSiteIdsFromUrl(`${school.url}/old`, true)).resolves.toEqual([main]);
    });

    it('leaves an account, and erases its token when the site wants that', async () => {
        const id = await logIn(school.url);
        await sites.logout();
        expect(sites.getCurrentSite()).toBeUndefined();
        await expect(sites.getStoredCurrentSiteId()).rejects.toThrow();
        await expect(sites.getLoggedInSitesIds()).resolves.toEqual([id]);

        school.control.forceLogout();
        await logIn(school.url);
        await sites.logout();
        await expect(sites.getLoggedInSitesIds()).resolves.toEqual([]);
        await expect(appDb().getRecord('sites_2', { id })).resolves.toMatchObject({ token: '', loggedOut: 1 });

        events.length = 0;
        await expect(sites.loadSite(id, 'Page')).resolves.toBe(false);
        expect(events).toEqual([`session_expired ${id}`]);
        await sites.updateSiteToken(school.url, 'student', 'new', 'private');
        await expect(sites.getLoggedInSitesIds()).resolves.toEqual([id]);
    });

    it('goes on with the account that its tab showed, and knows when people may take it for another one', async () => {
        const student = await logIn(school.url);
        const teacher = await logIn(school.url, 'teacher');
        const restart = async (shownId?: string) => {
            startApp();
            await sites.restoreSession(shownId);

            return [sites.getCurrentSiteId(), sites.hasRestoredOther];
        };
        await expect(restart()).resolves.toEqual([teacher, false]);
        await expect(restart(teacher)).resolves.toEqual([teacher, false]);
        await expect(restart(student)).resolves.toEqual([student, true]);

        await sites.loadSite(teacher);
        await sites.setSiteLoggedOut(student, true);
        await expect(restart(student)).resolves.toEqual([teacher, true]);
        await sites.deleteSite(student);
        await expect(restart(student)).resolves.toEqual([teacher, true]);
    });

    it('is not in an account that was left on a device without any room', async () => {
        school.control.forceLogout();
        const id = await logIn(school.url);
        const run = databases.run.bind(databases);
        const full = vi
            .spyOn(databases, 'run')
            .mockImplementation((name, statements) =>
                statements.every(([sql]) => sql.startsWith('SELECT'))
                    ? run(name, statements)
                    : Promise.reject(new DatabaseError('Full', { fault: 'full' })),
            );
        await sites.logout();
        full.mockRestore();

        startApp();
        await expect(sites.restoreSession()).resolves.toBe(false);
        expect([sites.getCurrentSite()?.getToken(), events]).toEqual(['', [`session_expired ${id}`]]);

        // There is room again, so the next way out takes the token along.
        await sites.logout();
        await expect(appDb().getRecord('sites_2', { id })).resolves.toMatchObject({ token: '', loggedOut: 1 });
        await logIn(school.url);
        startApp();
        await expect(sites.restoreSession()).resolves.toBe(true);
    });

    it('deletes an account and leaves nothing of it', async () => {
        const kept = await logIn(college.url);
        const id = await logIn(school.url);
        const names = databases.getNames();
        const db = await sites.getSiteDb(id);
        const files = TestBed.inject(CoreFileProvider);
        for (const siteId of [kept, id]) {
            await files.writeFile(`${files.getSiteFolder(siteId)}/filepool/a.txt`, 'A');
        }
        events.length = 0;

        await sites.deleteSite(id);

        expect(events).toEqual([`site_deleted ${id}`, `logout ${id}`]);
        expect(sites.isLoggedIn()).toBe(false);
        await expect(sites.getSite(id)).rejects.toThrow();
        await expect(sites.getSitesIds()).resolves.toEqual([kept]);
        expect(databases.getNames()).toHaveLength(names.length - 1);
        expect(databases.getNames().join()).not.toContain(id);
        // What was under way for the account must not bring its database back.
        await expect(db.countRecords('wscache_2')).rejects.toThrow('deleted');
        await expect(appDb().countRecords('deleted_sites')).resolves.toBe(0);
        await expect(files.getDir(files.getSiteFolder(id))).rejects.toBeDefined();
        await expect(files.getDir(files.getSiteFolder(kept))).resolves.toBeDefined();
    });

    it('finishes a deletion at the next start when the app was closed in the middle', async () => {
        const id = await logIn(school.url);
        const deletion = vi.spyOn(databases, 'delete').mockRejectedValueOnce(new Error('closed'));
        await sites.deleteSite(id);
        await expect(sites.hasSites()).resolves.toBe(false);
        expect(databases.getNames().join()).toContain(id);

        deletion.mockRestore();
        startApp();
        await sites.restoreSession();
        await vi.waitFor(() => expect(databases.getNames().join()).not.toContain(id));
    });

    it('keeps an account that cannot be opened just now, although people log in to it again', async () => {
        const id = await logIn(school.url);
        startApp();
        const open = databases.open.bind(databases);
        const opening = vi
            .spyOn(databases, 'open')
            .mockImplementation((name) => (name.includes(id) ? Promise.reject(new Error('No room')) : open(name)));
        await expect(logIn(school.url)).rejects.toThrow('No room');
        await expect(logIn(school.url)).rejects.toThrow('No room');
        opening.mockRestore();

        await expect(appDb().countRecords('deleted_sites')).resolves.toBe(0);
        await expect(sites.getSitesIds()).resolves.toEqual([id]);
    });

    it('has every account whole or not at all, whenever it is killed', async () => {
        const student = await logIn(school.url);
        const exists = async (siteId: string) => (await sites.getSitesIds()).includes(siteId);
        const teacher = sites.createSiteID(college.url, 'teacher');
        let kills = 0;

        for (let wasKilled = true; wasKilled; kills++) {
            const view = new DyingDatabases(databases, kills);
            startApp(view);
            const life = logIn(college.url, 'teacher').then((id) => sites.deleteSite(id));
            wasKilled = await Promise.race([view.died.then(() => true), life.then(() => false)]);

            startApp();
            await sites.restoreSession();
            await expect(exists(student)).resolves.toBe(true);
            for (const { id } of await sites.getSites()) {
                const site = await sites.getSite(id);
                expect(site.getInfo()?.username).toBe(id === student ? 'student' : 'teacher');
                expect(site.getToken()).toBeTruthy();
                await site.getDb().countRecords('wscache_2');
            }

            if (await exists(teacher)) {
                await sites.deleteSite(teacher);
            }
            await vi.waitFor(() => expect(databases.getNames()).toHaveLength(2));
            await sites.loadSite(student);
        }

        expect(kills).toBeGreaterThan(10);
    }, 60_000);

    it('leaves only the feature off whose tables cannot be brought up to date', async () => {
        const migrate = vi.fn().mockRejectedValue(new Error('A mistake'));
        const register = () => {
            for (const [name, step] of [
                ['Broken', migrate],
                ['Sound', undefined],
            ] as const) {
                const tables = [{ name: name.toLowerCase(), columns: [{ name: 'id' }] }];
                void sites.registerSiteSchema({ name, version: 1, tables, migrate: step });
            }
        };
        const tables = [{ name: 'nonsense', columns: [{ name: 'id' }], tableCheck: 'no such column' }];
        void sites.registerSiteSchema({ name: 'Nonsense', version: 1, tables });
        register();
        const id = await logIn(school.url);
        await expect(sites.getSite(id).then((site) => site.getDb().getAllRecords('sound'))).resolves.toEqual([]);
        await expect(sites.getSite(id).then((site) => site.getDb().getAllRecords('broken'))).rejects.toThrow("'Broken'");
        await expect(sites.getSite(id).then((site) => site.getDb().getAllRecords('nonsense'))).rejects.toThrow("'Nonsense'");

        migrate.mockResolvedValue(undefined);
        startApp();
        register();
        await expect(sites.getSite(id).then((site) => site.getDb().getAllRecords('broken'))).resolves.toEqual([]);
    });

    it('finds accounts again whose list was damaged, and has their users log in', async () => {
        const id = await logIn(school.url);
        await vi.waitFor(async () =>
            expect(await (await sites.getSite(id)).getLocalSiteConfig('CoreAccountIdentity', '')).toContain('student'),
        );
        await databases.delete(CoreAppProvider.DBNAME);

        vi.spyOn(databases, 'wasRescued').mockReturnValue(true);
        startApp();
        const [account, ...others] = await sites.getSites();
        expect([account.id, account.fullName, others]).toEqual([id, expect.any(String), []]);
        const site = await sites.getSite(id);
        expect([site.isLoggedOut(), site.getToken()]).toEqual([true, '']);
    });

    it('keeps an account that cannot be taken off the list', async () => {
        const id = await logIn(school.url);
        events.length = 0;
        vi.spyOn(appDb(), 'executeBatch').mockRejectedValueOnce(new Error('full'));

        await expect(sites.deleteSite(id)).rejects.toThrow('full');
        expect(events).toEqual([]);
        expect(sites.getCurrentSiteId()).toBe(id);
    });

    it('adds no account that cannot be stored', async () => {
        await logIn(college.url);
        const current = sites.getCurrentSiteId();
        events.length = 0;
        vi.spyOn(appDb(), 'executeBatch').mockRejectedValueOnce(new Error('full'));

        await expect(logIn(school.url)).rejects.toThrow('full');
        expect([events, sites.getCurrentSiteId()]).toEqual([[], current]);
        // What was made for it goes with the next try.
        const id = await logIn(school.url);
        expect(new Set(await sites.getSitesIds())).toEqual(new Set([current, id]));
    });

    it('asks for a new login when the device has lost its keys', async () => {
        const id = await logIn(school.url);
        await sites.logout();
        startApp();
        vi.spyOn(TestBed.inject(DeviceCredentials), 'reveal').mockRejectedValue(new Error('No such key'));

        await expect(sites.getSites()).resolves.toMatchObject([{ id, fullName: 'Amara Okafor' }]);
        await sites.loadSite(id);
        const reading = sites.getCurrentSite()!.read('core_enrol_get_users_courses', { userid: 1 });
        await expect(reading).rejects.toMatchObject({ errorcode: 'invalidtoken' });
        expect(events).toContain(`session_expired ${id}`);
    });

    it('makes one object for all who look an account up at once', async () => {
        const id = await logIn(school.url);
        startApp();
        const [first, second] = await Promise.all([sites.getSite(id), sites.getSite(id)]);

        expect(first).toBe(second);
    });

    it('does not believe a site that says it is another one', async () => {
        const id = await logIn(school.url);
        const token = sites.getCurrentSite()?.getToken();
        const fetchSiteInfo = CoreSite.prototype.fetchSiteInfo;
        vi.spyOn(CoreSite.prototype, 'fetchSiteInfo').mockImplementation(async function (this: CoreSite) {
            return { ...(await fetchSiteInfo.call(this)), siteurl: school.url };
        });

        const forged = await logIn(college.url);
        vi.restoreAllMocks();

        expect(forged).not.toBe(id);
        const account = await sites.getSite(id);
        expect([account.getURL(), account.getToken()]).toEqual([school.url, token]);
        // A new login of the other account finds that one, not the victim's.
        const { siteurl, username } = (await sites.getSite(forged)).getInfo() ?? { siteurl: '', username: '' };
        expect(sites.createSiteID(siteurl, username)).toBe(forged);
    });

    it('knows a user who was renamed, and lets nobody who got the name into the account', async () => {
        const id = await logIn(school.url);
        school.control.renameUser('student', 'ann.new');
        school.control.renameUser('teacher', 'student');
        const getToken = async (name: string) => (await sites.getUserToken(school.url, name, 'quenlark-demo')).token;

        const other = await logIn(school.url, 'student');
        expect(other).not.toBe(id);
        expect(await logIn(school.url, 'student')).toBe(other);
        expect(await sites.newSite(school.url, await getToken('ann.new'))).toBe(id);
        expect((await sites.getSite(id)).getInfo()?.username).toBe('ann.new');
        expect(await sites.isTokenOf(id, school.url, await getToken('student'))).toBe(false);
        expect(await sites.isTokenOf(id, school.url, await getToken('ann.new'))).toBe(true);
    });

    it('opens the account of nobody else whose id a site that was set up anew gave to this user', async () => {
        const id = await logIn(school.url);
        const fetchSiteInfo = CoreSite.prototype.fetchSiteInfo;
        const answer = vi.spyOn(CoreSite.prototype, 'fetchSiteInfo');
        const answerWith = (changes: Partial<CoreSiteInfo>) =>
            answer.mockImplementation(async function (this: CoreSite) {
                return { ...(await fetchSiteInfo.call(this)), ...changes };
            });

        answerWith({ username: 'ben', fullname: 'Ben Ito', userprivateaccesskey: 'another' });
        const other = await logIn(school.url);
        answerWith({ username: 'amara.ito', fullname: 'Amara Ito' });
        const married = await logIn(school.url);
        answer.mockRestore();

        expect(other).not.toBe(id);
        expect(married).toBe(id);
    });

    it('does not believe a site in another folder of the same host either', () => {
        const info = { siteurl: 'https://www.school.example/learn/', username: 'ann' } as CoreSiteInfo;

        expect(withOwnAddress(info, 'http://school.example/learn').siteurl).toBe(info.siteurl);
        for (const url of ['https://school.example', 'https://school.example/~ann', 'https://school.example:8443/learn']) {
            expect(withOwnAddress(info, url).siteurl).toBe(url);
        }
    });

    it('logs in where a site has no settings for the app', async () => {
        school.control.beOlder('3.1 (Build: 20160523)', '2016052300', ['tool_mobile_get_config']);

        const id = await logIn(school.url);
        await expect(sites.getSite(id)).resolves.toMatchObject({ id });
    });

    it('lets no site take over an account whose address begins like its own', async () => {
        const id = await logIn(school.url);
        const token = sites.getCurrentSite()?.getToken();
        const fetchSiteInfo = CoreSite.prototype.fetchSiteInfo;
        vi.spyOn(CoreSite.prototype, 'fetchSiteInfo').mockImplementation(async function (this: CoreSite) {
            const info = await fetchSiteInfo.call(this);

            return { ...info, siteurl: school.url.slice(0, -1), username: school.url.at(-1) + info.username };
        });
        const real = school.url;
        vi.spyOn(URL, 'parse').mockImplementation(() => new URL(real));

        await expect(logIn(college.url)).rejects.toThrow();
        vi.restoreAllMocks();
        expect((await sites.getSite(id)).getToken()).toBe(token);
    });

    it('logs out only the account whose site needs a newer app', async () => {
        const id = await logIn(school.url);
        const other = await logIn(college.url);

        await expect(sites.checkApplication({ tool_mobile_minimumversion: '3.9.4' })).resolves.toBeUndefined();
        await expect(sites.checkApplication({ tool_mobile_minimumversion: '3.10' })).rejects.toThrow();
        expect(sites.getCurrentSiteId()).toBe(other);

        school.control.minimumAppVersion('3.10');
        // Whoever hears of it may load the app again, so the token must be gone by then.
        const loggedIn = new Promise<string[]>((resolve) =>
            TestBed.inject(CoreEventsProvider).on('logout', () => resolve(sites.getLoggedInSitesIds()), id),
        );
        await sites.loadSite(id);
        await expect(loggedIn).resolves.toEqual([other]);
        expect(sites.isLoggedIn()).toBe(false);
        await expect(sites.getLoggedInSitesIds()).resolves.toEqual([other]);
    });

    it('ends the session of whoever leaves where the site wants that, also when somebody else logs in over it', async () => {
        school.control.forceLogout();
        const student = await logIn(school.url);
        const teacher = await logIn(school.url, 'teacher');
        await expect(sites.getLoggedInSitesIds()).resolves.toEqual([teacher]);
        expect((await sites.getSite(student)).getToken()).toBe('');
        await sites.logout();
        await expect(sites.getLoggedInSitesIds()).resolves.toEqual([]);
    });

    it('refuses a site that became too old, and shrugs at one that does not answer', async () => {
        const id = await logIn(school.url);
        events.length = 0;
        school.control.fail('error500');
        await sites.updateSiteInfo(id);
        expect(events).toEqual([]);

        school.control.behave();
        school.control.beOlder('3.0.5', '2015111605');
        await expect(sites.updateSiteInfo(id)).rejects.toMatchObject({ errorcode: 'invalidbrelvoversion', loggedout: true });
        expect(events).toEqual([]);
        await expect(sites.getLoggedInSitesIds()).resolves.toEqual([]);
    });

    it('does not keep the first screen waiting for a silent site', async () => {
        const id = await logIn(school.url);
        startApp();
        school.control.fail('silence');
        const check = Promise.withResolvers<CoreSiteLocalMobileResult>();
        vi.spyOn(CoreSite.prototype, 'checkIfLocalMobileInstalledAndNotUsed').mockReturnValueOnce(check.promise);
        vi.useFakeTimers({ toFake: ['setTimeout'] });
        try {
            const session = sites.restoreSession();
            await vi.waitFor(() => expect(sites.getCurrentSiteId()).toBe(id));
            await vi.advanceTimersByTimeAsync(1000);
            await expect(session).resolves.toBe(true);

            // What it says in the end still counts.
            check.resolve({ code: 1, service: 'extended' });
            await vi.waitFor(() => expect(events).toContain(`session_expired ${id}`));
        } finally {
            vi.useRealTimers();
        }
    });

    it('has the tables of a feature ready for whoever asks for an account’s database', async () => {
        const stored = await logIn(college.url);
        startApp();
        const id = await logIn(school.url);
        const migrate = vi.fn();
        void sites.registerSiteSchema({
            name: 'Notes',
            version: 1,
            tables: [{ name: 'notes', columns: [{ name: 'id', type: 'INTEGER', primaryKey: true }] }],
            migrate,
        });
        void sites.registerSiteSchema({ name: 'Own', version: 1, onlyCurrentSite: true, canBeCleared: ['own'] });

        for (const siteId of [id, stored]) {
            await expect((await sites.getSiteDb(siteId)).countRecords('notes')).resolves.toBe(0);
        }
        expect(migrate.mock.calls.map(([, version, siteId]) => [version, siteId])).toEqual([
            [0, id],
            [0, stored],
        ]);
        expect(sites.getSiteTableSchemasToClear(await sites.getSite(id))).toEqual(['wscache_2', 'own']);
        expect(sites.getSiteTableSchemasToClear(await sites.getSite(stored))).toEqual(['wscache_2']);
    });

    describe('with accounts of an older installation', () => {
        const account = { id: 'a', siteUrl: 'https://a.example', token: 't', info: null, privateToken: null, config: null };

        async function storeOldAccounts(): Promise<void> {
            await databases.open(CoreAppProvider.DBNAME);
            await databases.run(CoreAppProvider.DBNAME, [
                ['CREATE TABLE sites (id TEXT, siteUrl TEXT, token TEXT, info TEXT, privateToken TEXT, config TEXT)'],
                ...['a', 'b'].map(
                    (id) => ['INSERT INTO sites (id, siteUrl) VALUES (?, ?)', [id, id === 'b' ? null : id]] as const,
                ),
            ]);
        }

        it('moves all of them, or none until it can', async () => {
            databases = new MemoryDatabases();
            await storeOldAccounts();
            startApp();
            // The second has no address, which the new table refuses.
            await expect(sites.getSitesIds()).resolves.toEqual([]);
            await expect(appDb().countRecords('sites')).resolves.toBe(2);

            await appDb().updateRecords('sites', { siteUrl: account.siteUrl });
            startApp();
            await expect(sites.getSitesIds()).resolves.toEqual(['a', 'b']);
            await expect(appDb().tableExists('sites')).rejects.toThrow();
        });
    });
});
