import { TestBed } from '@angular/core/testing';

import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { DeviceFileTransferError } from '@device/file-transfer';
import { CoreReturns } from '@navigation/returns';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CorePackagePlayer } from '@providers/package-player/package-player';
import { CoreSite } from '@providers/site';
import { CoreSyncProvider } from '@providers/sync';
import { CoreWSProvider } from '@providers/ws';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';
import { TestStackModule } from '@testing/stack';

import { AVERAGEATTEMPT, type AddonModScormMode } from './constants';
import { AddonModScormPlayerPage } from './pages/player/player';
import { AddonModScormAttemptSender } from './providers/attempt-sender';
import { AddonModScormHelperProvider, AddonModScormOpenAttempt } from './providers/scorm-helper';
import type { AddonModScormRecord } from './providers/records';
import { AddonModScormProvider } from './providers/scorm';
import { AddonModScormPrefetchHandler } from './providers/scorm-download';
import { AddonModScormOfflineProvider, AddonModScormTrack } from './providers/scorm-offline';
import { AddonModScormSyncProvider } from './providers/scorm-sync';
import { AddonModScormModule } from './scorm.module';

const SHORE = 'Safe on the shore';

describe('Packages that keep score', () => {
    const tests = useActivities(AddonModScormModule, TestStackModule);
    const offline = () => TestBed.inject(AddonModScormOfflineProvider);
    const scorms = () => TestBed.inject(AddonModScormProvider);
    const sync = () => TestBed.inject(AddonModScormSyncProvider);
    const getScorm = async (name = SHORE): Promise<AddonModScormRecord> => {
        const module = await tests.getModule(name);

        return scorms().records.get(module.course!, module.id);
    };
    /** The object that reports, of a package with one. */
    const getSco = async ({ id }: AddonModScormRecord) =>
        (await scorms().getScos(id)).find(({ scormtype }) => scormtype === 'sco')!.id;
    const report = (scoid: number, values: Record<string, string>): AddonModScormTrack[] =>
        Object.entries(values).map(([name, value]) => ({ scoid, element: `cmi.core.${name}`, value }));
    const open = async (scorm: AddonModScormRecord, mode: AddonModScormMode = 'normal', wantsNew = false) => {
        const opener = TestBed.inject(AddonModScormHelperProvider);

        return opener.begin(scorm, await opener.choose(scorm, mode, wantsNew, tests.siteId), tests.siteId);
    };
    const play = async (scorm: AddonModScormRecord, values: Record<string, string>, wantsNew = false) => {
        const { attempt } = await open(scorm, 'normal', wantsNew);
        await offline().saveTracks(scorm, attempt, report(await getSco(scorm), values), tests.siteId);

        return attempt;
    };
    /** On another device. */
    const playElsewhere = async (scorm: AddonModScormRecord, attempt: number, values: Record<string, string>) => {
        const scoid = await getSco(scorm);
        const tracks = report(scoid, values).map(({ element, value }) => ({ element, value }));
        await tests.site.control.act('student', 'mod_scorm_insert_scorm_tracks', { scoid, attempt, tracks });
    };
    /** What the site has, attempt by attempt. */
    const readSite = async ({ id }: AddonModScormRecord) => {
        const fresh = { readingStrategy: 2 };
        const count = await scorms().getAttemptCountOnline(id, fresh);
        const attempts = Array.from({ length: count }, (_, index) => scorms().getScormUserDataOnline(id, index + 1, fresh));

        return (await Promise.all(attempts)).map((data) =>
            Object.values(data)
                .map(({ userdata }) => userdata['cmi.core.lesson_location'] ?? '')
                .join(''),
        );
    };
    const readNotices = async ({ id }: AddonModScormRecord) =>
        (await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModScormProvider.COMPONENT, { activityId: id })).map(
            ({ warning }) => warning,
        );

    it('let people choose among their courses, also where their parts are not listed', async () => {
        const name = 'A day on the shore';
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { displaycoursestructure: false } });
        const { element } = await tests.open<never>(name);
        const choices = [...element.querySelectorAll('ion-select-option')].map(({ textContent }) => textContent?.trim());
        expect(choices).toEqual(['The whole course', 'In five minutes']);
        expect(element.querySelector('addon-mod-scorm-contents')).toBeNull();
    });

    it('tell plug-ins where an object leads that has ended', async () => {
        const scorm = await getScorm();
        const { id } = (await scorms().getScos(scorm.id)).find(({ scormtype }) => scormtype === 'sco')!;
        const told: string[] = [];
        const { LAUNCH_NEXT_SCO_EVENT: next, LAUNCH_PREV_SCO_EVENT: previous } = AddonModScormProvider;
        ([next, previous] as const).forEach((name) =>
            TestBed.inject(CoreEventsProvider).on(name, ({ scormId }) => told.push(`${name} ${scormId}`)),
        );
        const player = TestBed.runInInjectionContext(() => new AddonModScormPlayerPage());
        player['scorm'].set(scorm);
        player['played'].set([{ sco: { id }, since: 0 } as never]);
        for (const event of ['continue', 'previous', '']) {
            await player['follow']([{ scoid: id, attempt: 1, event, time: 1 }]);
        }
        expect(told).toEqual([`${next} ${scorm.id}`, `${previous} ${scorm.id}`]);
    });

    it('show the object that was chosen last, also while another one is still coming', async () => {
        const player = TestBed.runInInjectionContext(() => new AddonModScormPlayerPage());
        player['scorm'].set(await getScorm('A day on the shore'));
        player['play'].set({ attempt: 0, isNew: false } as AddonModScormOpenAttempt);
        const choose = (title: string) => player['change'](() => player['contents']().find((sco) => sco.title === title));
        const find = vi.spyOn(scorms(), 'getScoSrc').mockResolvedValue('');
        const change = choose('Welcome');
        await choose('What to wear');
        await change;
        expect(player['current']()?.title).toBe('What to wear');

        find.mockImplementationOnce(async () => {
            await choose('Welcome');

            return '';
        });
        await choose('What to wear');
        expect(player['current']()?.title).toBe('Welcome');
    });

    it('send what was done offline, and show it without the site from then on', async () => {
        const { screen, element } = await tests.open<never>(SHORE);
        await vi.waitFor(() => expect(element.textContent).toContain('Start'));
        expect(screen).toBeTruthy();
        const scorm = await getScorm();
        setOnline(false);
        expect(await play(scorm, { lesson_location: '2', 'score.raw': '100', lesson_status: 'passed' })).toBe(1);
        expect(await sync().hasOfflineWork(scorm.id)).toBe(true);
        await tests.restart();
        setOnline(true);
        await sync().syncWaiting(tests.siteId);

        expect(await readSite(scorm)).toEqual(['2']);
        expect(await offline().getAllAttempts()).toEqual([]);
        setOnline(false);
        const data = await scorms().getScormUserData(scorm.id, 1);
        expect(data[await getSco(scorm)].userdata).toMatchObject({ status: 'passed', score_raw: '100' });
    });

    it('never overwrite what was done elsewhere, and say so', async () => {
        const scorm = await getScorm();
        await playElsewhere(scorm, 1, { lesson_location: 'one', lesson_status: 'passed' });
        await playElsewhere(scorm, 2, { lesson_location: 'two', lesson_status: 'incomplete' });
        await tests.open<never>(SHORE);
        setOnline(false);
        // Goes on with the second, and begins a third.
        expect(await play(scorm, { lesson_location: 'two here', lesson_status: 'passed' })).toBe(2);
        expect(await play(scorm, { lesson_location: 'three here', lesson_status: 'passed' }, true)).toBe(3);
        await playElsewhere(scorm, 2, { lesson_location: 'two there' });
        await playElsewhere(scorm, 3, { lesson_location: 'three there' });
        setOnline(true);
        await sync().syncActivity(scorm.id, tests.siteId);

        expect(await readSite(scorm)).toEqual(['one', 'two there', 'three there', 'two here', 'three here']);
        expect(await readNotices(scorm)).toHaveLength(2);
        expect((await readNotices(scorm))[0]).toContain('sent as attempt 4');
    });

    it('go on with no attempt that was finished on another device, and open with what is stored while the site is silent', async () => {
        const scorm = await getScorm();
        const choose = () => TestBed.inject(AddonModScormHelperProvider).choose(scorm, 'normal', false, tests.siteId);
        await playElsewhere(scorm, 1, { lesson_status: 'incomplete' });
        expect(await choose()).toMatchObject({ mode: 'normal', attempt: 1 });
        await playElsewhere(scorm, 1, { lesson_status: 'passed', 'score.raw': '90' });

        vi.spyOn(CoreSite.prototype, 'outlasts').mockResolvedValueOnce(true);
        tests.site.control.forgetRequests();
        expect(await choose()).toMatchObject({ mode: 'normal', attempt: 1, isOffline: true });
        expect(tests.site.control.calls()).not.toContain('mod_scorm_get_scorm_user_data');

        expect(await choose()).toMatchObject({ mode: 'review', attempt: 1 });
    });

    it('go on with the same attempt though an answer was lost', async () => {
        const scorm = await getScorm();
        await play(scorm, { lesson_location: '1' });
        const insert = 'mod_scorm_insert_scorm_tracks';
        tests.site.control.fail('cut', insert);
        await expect(sync().syncActivity(scorm.id, tests.siteId)).rejects.toBeDefined();
        tests.site.control.behave();
        // As if the site had taken it.
        await playElsewhere(scorm, 1, { lesson_location: '1' });
        await offline().saveTracks(scorm, 1, report(await getSco(scorm), { lesson_location: '2' }), tests.siteId);
        await sync().syncActivity(scorm.id, tests.siteId);

        expect(await readSite(scorm)).toEqual(['2']);
        expect(await readNotices(scorm)).toEqual([]);
    });

    it('keep an attempt that the site refuses, until the user gives it up', async () => {
        const scorm = await getScorm();
        await play(scorm, { lesson_location: '1' });
        const id = tests.site.control.findModule(SHORE);
        tests.site.control.changeModule(id, { settings: { locked: 'The course is over.' } });
        await sync().syncActivity(scorm.id, tests.siteId);
        expect(await offline().getAllAttempts()).toMatchObject([{ refusal: 'The course is over.' }]);
        expect(await readNotices(scorm)).toEqual([expect.stringContaining('did not accept it: The course is over.')]);

        // Not in the background, where it would go on for ever.
        tests.site.control.forgetRequests();
        await sync().syncWaiting(tests.siteId);
        expect(tests.site.control.requests()).toEqual([]);

        tests.site.control.changeModule(id, { settings: { locked: '' } });
        await sync().syncActivity(scorm.id, tests.siteId);
        expect([await readSite(scorm), await readNotices(scorm)]).toEqual([['1'], []]);
    });

    it('go on though the teacher has deleted what was done, and bring what is done from then on', async () => {
        const scorm = await getScorm();
        await playElsewhere(scorm, 1, { lesson_location: 'one', lesson_status: 'incomplete' });
        await play(scorm, { 'score.raw': '80' });
        tests.site.control.emptyActivity(SHORE);
        await sync().syncWaiting(tests.siteId);
        await play(scorm, { lesson_location: 'two' });
        await sync().syncWaiting(tests.siteId);
        expect([await readSite(scorm), await readNotices(scorm)]).toEqual([['two'], []]);
    });

    it('that closed before they were sent keep the attempt, and show it', async () => {
        const scorm = await getScorm();
        await tests.open<never>(SHORE);
        setOnline(false);
        await play(scorm, { lesson_location: '1' });
        setOnline(true);
        const module = await tests.getModule(SHORE);
        tests.site.control.changeModule(module.id, { settings: { closed: 'This activity closed yesterday.' } });
        await sync().syncWaiting(tests.siteId);
        await scorms().records.invalidateContent(module.id, module.course!, tests.siteId);
        const { element } = await tests.open<never>(SHORE);
        await vi.waitFor(() => expect(element.textContent).toContain('Attempt 1'));
        await vi.waitFor(() => expect(element.textContent).toContain('did not accept it: This activity closed'));

        tests.site.control.changeModule(module.id, { settings: { closed: '' } });
        await sync().syncActivity(scorm.id, tests.siteId);
        expect(await readSite(scorm)).toEqual(['1']);
    });

    it('begin anew offline, whatever the site repeats of earlier attempts', async () => {
        const scorm = await getScorm();
        await playElsewhere(scorm, 1, { lesson_location: 'end', lesson_status: 'passed' });
        const data = await scorms().getScormUserDataOnline(scorm.id, 1);
        const scoid = await getSco(scorm);
        data[scoid].defaultdata['cmi.core.lesson_location'] = 'end';
        vi.spyOn(scorms(), 'getScormUserDataOnline').mockResolvedValue(data);
        await offline().createNewAttempt(scorm, 2, {}, tests.siteId);
        const { userdata, defaultdata } = (await scorms().getScormUserData(scorm.id, 2))[scoid];
        expect({ ...defaultdata, ...userdata }).not.toHaveProperty(['cmi.core.lesson_location']);
        expect(defaultdata).toHaveProperty(['cmi.core.student_name']);
    });

    it('begin anew offline once the teacher has deleted what was done, and bring all of it to the site', async () => {
        const scorm = await getScorm();
        const done = { lesson_location: 'end', lesson_status: 'passed', 'score.raw': '100' };
        await playElsewhere(scorm, 1, done);
        const scoid = await getSco(scorm);
        await scorms().refreshAttempt(scorm.id, 1, tests.siteId);
        tests.site.control.emptyActivity(SHORE);
        await scorms().getAttemptCountOnline(scorm.id, { readingStrategy: 2 });
        setOnline(false);
        const { attempt, isNew } = await open(scorm);
        expect([attempt, isNew]).toEqual([1, true]);
        expect((await scorms().getScormUserData(scorm.id, 1))[scoid].userdata).toMatchObject({ status: '', score_raw: '' });

        await offline().saveTracks(scorm, 1, report(scoid, done), tests.siteId);
        setOnline(true);
        await sync().syncWaiting(tests.siteId);
        expect(await readSite(scorm)).toEqual(['end']);
    });

    it('are open again to who had no attempt left, and count none that the teacher has deleted', async () => {
        const name = 'Safe on the shore, two tries';
        const done = { lesson_status: 'passed', 'score.raw': '90' };
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { whatgrade: AVERAGEATTEMPT } });
        const scorm = await getScorm(name);
        tests.site.control.emptyActivity(name);
        // Of the first one nothing is left.
        await playElsewhere(scorm, 2, done);
        const news = vi.spyOn(TestBed.inject(CoreReturns), 'renewOld');
        const { element } = await tests.open<never>(name);
        expect(element.textContent).toContain('Attempts left: 0');
        expect([...element.querySelectorAll('h2 + ion-list > ion-item')].map(({ textContent }) => textContent)).toEqual([
            expect.stringMatching(/Attempt 2\s*90%/),
        ]);
        expect(element.textContent).not.toContain('45%');

        // Who opens it again while this screen still asks the site shares its answer.
        await vi.waitFor(() => expect(news).toHaveResolved());
        tests.site.control.emptyActivity(name);
        const { element: later } = await tests.open<never>(name);
        await vi.waitFor(() => expect(later.textContent).toContain('Attempts left: 2'));
    });

    it('of a single part say that somebody has passed, also where they give no score', async () => {
        await playElsewhere(await getScorm(), 1, { lesson_status: 'passed' });
        const { element } = await tests.open<never>(SHORE);
        await vi.waitFor(() =>
            expect(element.querySelector('addon-mod-scorm-contents')?.textContent).toMatch(/Safe on the shore\s*Passed/),
        );
    });

    it('keep what closed windows of several attempts have left, and nothing older than what is known', async () => {
        const scorm = await getScorm();
        await tests.open<never>(SHORE);
        setOnline(false);
        const scoid = await getSco(scorm);
        await play(scorm, { lesson_location: '1', lesson_status: 'passed' });
        await play(scorm, { lesson_location: '1' }, true);
        const left = (attempt: number, value: string) => ({ attempt, scoid, element: 'cmi.core.lesson_location', value });
        await offline().saveLastWords(scorm.id, [left(1, '3'), left(2, '4'), left(7, '5')], 20, tests.siteId);
        await offline().saveLastWords(scorm.id, [left(2, '2')], 10, tests.siteId);
        const read = async (attempt: number) =>
            (await offline().getTracks(scorm.id, attempt)).find(({ element }) => element.endsWith('location'))?.value;
        expect([await read(1), await read(2), await read(7)]).toEqual(['3', '4', undefined]);
    });

    it('are asked again for their last words, which keep nothing else from being sent', async () => {
        const scorm = await getScorm();
        const attempt = await play(scorm, { lesson_location: '1' });
        await offline().updateAttempt({ scormid: scorm.id, attempt }, { played: 'package' }, tests.siteId);
        const collect = vi.spyOn(TestBed.inject(CorePackagePlayer), 'collectChanges');
        collect.mockRejectedValueOnce(new Error('Too slow')).mockResolvedValue();
        await sync().syncWaiting(tests.siteId);
        expect(await readSite(scorm)).toEqual(['1']);
        await sync().syncWaiting(tests.siteId);
        expect(await offline().getAllAttempts()).toEqual([]);
    });

    it('are still whole, and not fetched again, once what was done offline was sent', async () => {
        const module = await tests.getModule(SHORE);
        const downloads = TestBed.inject(AddonModScormPrefetchHandler);
        await downloads.download(module, module.course!);
        const scorm = await getScorm();
        setOnline(false);
        await play(scorm, { lesson_location: '2' });
        setOnline(true);
        vi.spyOn(TestBed.inject(CoreCourseModulePrefetchDelegate), 'getModuleUpdates').mockResolvedValue({
            id: module.id,
            updates: [{ name: 'tracks' }],
        });
        tests.site.control.forgetRequests();
        const update = vi.spyOn(downloads, 'download');
        await sync().syncActivity(scorm.id, tests.siteId);
        await vi.waitUntil(() => update.mock.results.length);
        await update.mock.results[0].value;
        expect(tests.site.control.requests().filter(({ path }) => path.includes('shore.zip'))).toEqual([]);
    });

    it('are fetched once for each edition, and the old one stays until the new one is there', async () => {
        const module = await tests.getModule(SHORE);
        const course = module.course!;
        const downloads = TestBed.inject(AddonModScormPrefetchHandler);
        const path = await scorms().getPackagePath(module.url!, tests.siteId);
        const readPackage = async () => (await TestBed.inject(CoreFileProvider).getFile(path)).file().then((file) => file.text());
        const change = (settings: Record<string, unknown>) => {
            tests.site.control.changeModule(module.id, { settings });

            return downloads.invalidateModule(module, course);
        };
        const countFetched = () =>
            tests.site.control.requests().filter(({ method, path: url }) => method === 'GET' && url.includes('shore.zip')).length;
        await downloads.download(module, course);
        const first = await readPackage();
        await downloads.download(module, course);
        expect(countFetched()).toBe(1);

        await change({ edition: 2 });
        tests.site.control.fail('cut', '*', 1);
        await downloads.download(module, course).catch(() => undefined);
        expect(await readPackage()).toBe(first);
        tests.site.control.behave();
        await downloads.download(module, course);
        expect(await readPackage()).not.toBe(first);

        expect(await downloads.getDownloadedSize(module, course)).toBeGreaterThan(1000);
        await downloads.removeFiles(module, course);
        expect(await downloads.getDownloadedSize(module, course)).toBe(0);
        await change({ version: 'SCORM_1.3' });
        await expect(downloads.download(module, course)).rejects.toThrow('SCORM 1.2');
    });

    it('hold up no course when the site has lost them, as long as nobody has an older one', async () => {
        const module = await tests.getModule(SHORE);
        const course = module.course!;
        const downloads = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const downloadCourse = () => downloads.prefetchModules('Section-1', [module], course);
        const gone = new DeviceFileTransferError(-1, '', '', 404);
        const fetching = vi.spyOn(TestBed.inject(CoreWSProvider), 'downloadFile').mockRejectedValue(gone);
        await downloadCourse();
        const packages = TestBed.inject(CoreFilepoolPackages);
        expect(await packages.getPackageStatus(tests.siteId, AddonModScormProvider.COMPONENT, module.id)).toBe('downloaded');
        // Whoever wants this one alone is told.
        await expect(downloads.prefetchModule(module, course, true)).rejects.toBe(gone);

        fetching.mockRestore();
        await downloadCourse();
        tests.site.control.changeModule(module.id, { settings: { edition: 2 } });
        vi.spyOn(TestBed.inject(CoreWSProvider), 'downloadFile').mockRejectedValue(gone);
        await expect(downloadCourse()).rejects.toBe(gone);
    });

    it('stay one attempt though a full device took no note of what it sent', async () => {
        const scorm = await getScorm();
        const attempt = await play(scorm, { lesson_location: '1' });
        const sent = report(await getSco(scorm), { lesson_location: '3' });
        await TestBed.inject(AddonModScormAttemptSender).sendUnstored(scorm.id, attempt, sent, tests.siteId);
        await play(scorm, { lesson_location: '2' });
        await sync().syncActivity(scorm.id, tests.siteId);
        expect(await readSite(scorm)).toEqual(['2']);
    });

    it('begin no attempt with a preview, and a new one behind all where each opening begins one', async () => {
        const scorm = { ...(await getScorm()), forcenewattempt: 2 };
        expect(await open(scorm, 'browse')).toMatchObject({ mode: 'browse', isNew: false });
        expect(await offline().getAllAttempts()).toEqual([]);

        await playElsewhere(scorm, 1, { lesson_status: 'incomplete' });
        expect(await open(scorm)).toMatchObject({ attempt: 2, isNew: true });
        expect(await open(scorm)).toMatchObject({ attempt: 3, isNew: true });
    });

    it('count as completed once they have a score, where the teacher wants that', async () => {
        const scorm = { ...(await getScorm()), forcecompleted: true };
        await play(scorm, { lesson_status: 'incomplete' });
        const scoid = await getSco(scorm);
        const getStatus = async () => (await scorms().getScormUserData(scorm.id, 1))[scoid].userdata['status'];
        expect(await getStatus()).toBe('incomplete');
        await offline().saveTracks(scorm, 1, report(scoid, { 'score.raw': '10' }), tests.siteId);
        expect(await getStatus()).toBe('completed');
    });

    it.each([
        ['Safe on the shore, of a newer kind', 'SCORM 1.2 only'],
        ['Safe in winter', 'opens on the first of December'],
    ])('that cannot be played say why: %s', async (name, text) => {
        const { element } = await tests.open<never>(name);
        await vi.waitFor(() => expect(element.textContent).toContain(text));
        expect(element.textContent).not.toContain('Start');
    });
});
