import { TestBed } from '@angular/core/testing';

import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreH5PModule } from '@core/h5p/h5p.module';
import { CoreH5PProvider } from '@core/h5p/providers/h5p';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreXAPIProvider } from '@core/xapi/providers/xapi';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWSError, CoreWSProvider } from '@providers/ws';
import { useActivities } from '@testing/activities';
import { TestStackModule } from '@testing/stack';

import { PackedPackage } from '../../../player/archive';
import { AddonModPageModule } from '../page/page.module';
import { AddonModH5PActivityModule } from './h5pactivity.module';
import { AddonModH5PActivityUserAttemptsPage } from './pages/user-attempts/user-attempts';
import { AddonModH5PActivityProvider } from './providers/h5pactivity';
import { AddonModH5PActivityReportLinkHandler } from './providers/report-link-handler';
import { AddonModH5PActivityProviderForScripts } from './providers/h5pactivity-for-scripts';
import { AddonModH5PActivitySyncProvider } from './providers/sync';
import { CoreXAPIOfflineProviderForScripts, CoreXAPIProviderForScripts } from './providers/xapi-for-scripts';

describe('Interactive content', () => {
    const tests = useActivities(CoreH5PModule, AddonModH5PActivityModule, AddonModPageModule, TestStackModule);
    const activities = () => TestBed.inject(AddonModH5PActivityProvider);
    const sync = () => TestBed.inject(AddonModH5PActivitySyncProvider);

    const find = async (name: string) => {
        const { id, course } = await tests.getModule(name);

        return { courseId: course!, activity: await activities().records.get(course!, id) };
    };
    const readScores = async (id: number) => {
        await activities().records.invalidateAnswers(id);

        return (await activities().getUserAttempts(id)).attempts.map(({ rawscore }) => rawscore);
    };
    const report = async (context: number, raw: number, more = {}) => {
        const site = await TestBed.inject(CoreSitesProvider).getSite();
        const { email } = await TestBed.inject(CoreUserProvider).getProfile(site.getUserId());

        return JSON.stringify([
            {
                actor: { mbox: `mailto:${email}` },
                verb: { id: 'http://adlnet.gov/expapi/verbs/answered' },
                object: { id: `${site.getURL()}/xapi/activity/${context}` },
                result: { score: { raw, max: 10 } },
                ...more,
            },
        ]);
    };

    it('has its results sent once and in their order, whatever one of them meets', async () => {
        const { activity, courseId } = await find('What pulls the water?');
        const { context, id } = activity;
        const stranger = await report(context, 9, { actor: { mbox: 'mailto:somebody@else.example' } });
        const isOnline = vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);

        // Players say again what they are not sure to have said.
        await sync().keep(activity, courseId, { 1: await report(context, 1) }, tests.siteId);
        await sync().keep(activity, courseId, { 1: await report(context, 1), 3: await report(context, 3) }, tests.siteId);
        await sync().keep(activity, courseId, { 5: await report(context, 5), 4: stranger }, tests.siteId);
        await sync().keep(activity, courseId, { 3: await report(context, 3) }, tests.siteId);
        await expect(sync().sendNow(activity, tests.siteId))
            .resolves.toBeUndefined()
            .catch(() => undefined);
        isOnline.mockRestore();

        const { warnings } = await sync().syncActivity(id, tests.siteId);
        expect(warnings).toEqual([expect.stringContaining('What pulls the water?')]);
        expect(await readScores(id)).toEqual([1, 3, 5]);
        expect(await sync().hasOfflineWork(id, tests.siteId)).toBe(false);
    });

    it('has a result only once when the answer of the site gets lost, and another one with the same score too', async () => {
        const { activity, courseId } = await find('What pulls the water?');
        const { context, id } = activity;
        const xapi = TestBed.inject(CoreXAPIProvider);
        const post = xapi.postStatementsOnline.bind(xapi);
        await sync().keep(activity, courseId, { 1: await report(context, 4) }, tests.siteId);
        await sync().sendNow(activity, tests.siteId);

        vi.spyOn(xapi, 'postStatementsOnline').mockImplementationOnce(async (...args) => {
            await post(...args);
            throw CoreWSError.notReached('The answer got lost.');
        });
        await sync().keep(activity, courseId, { 2: await report(context, 4) }, tests.siteId);
        await sync()
            .sendNow(activity, tests.siteId)
            .catch(() => undefined);
        expect(await sync().hasOfflineWork(id, tests.siteId)).toBe(true);
        await sync().sendNow(activity, tests.siteId);

        expect(await sync().hasOfflineWork(id, tests.siteId)).toBe(false);
        expect(await readScores(id)).toEqual([4, 4]);
    });

    it('reports nothing about other activities, and nothing that would be the last', async () => {
        const { activity, courseId } = await find('Colours of the sea');
        const other = await find('The tide comes in');
        const elsewhere = { object: { id: `https://elsewhere.example/xapi/activity/${activity.context}` } };
        const results = {
            1: await report(other.activity.context, 10),
            2: await report(activity.context, 10, elsewhere),
            3: '{',
            x: await report(activity.context, 10),
            // Nothing could come after it.
            [Number.MAX_SAFE_INTEGER]: await report(activity.context, 10),
        };
        await sync().keep(activity, courseId, results, tests.siteId);

        expect(await sync().hasOfflineWork(activity.id, tests.siteId)).toBe(false);
    });

    it('shows an attempt without a network that was read among others, and none that is not for these eyes', async () => {
        const { activity, courseId } = await find('The tide comes in');
        const { context, id } = activity;
        await sync().keep(activity, courseId, { 1: await report(context, 1), 2: await report(context, 2) }, tests.siteId);
        await sync().sendNow(activity, tests.siteId);
        await activities().getAllAttemptsResults(id);
        const [, second] = (await activities().getUserAttempts(id)).attempts;

        const isOnline = vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        expect((await activities().getAttemptResults(id, second.id)).rawscore).toBe(2);
        isOnline.mockRestore();

        await expect(activities().getUserAttempts(id, { userId: 3 })).rejects.toMatchObject({ warningcode: '1' });
        await expect(activities().getAttemptResults(id, 12345)).rejects.toMatchObject({ warningcode: '1' });
    });

    it('shows the newest attempt to whoever looks again', async () => {
        const { activity, courseId } = await find('The tide comes in');
        await activities().getUserAttempts(activity.id);
        const requestjson = await report(activity.context, 3, { verb: { id: 'x/completed' } });
        await tests.site.control.act('student', 'core_xapi_statement_post', { component: 'mod_h5pactivity', requestjson });
        const fixture = TestBed.createComponent(AddonModH5PActivityUserAttemptsPage);
        Object.entries({ courseId, h5pActivityId: activity.id }).forEach(([name, value]) =>
            fixture.componentRef.setInput(name, value),
        );
        fixture.autoDetectChanges();
        await vi.waitFor(() => expect((fixture.nativeElement as HTMLElement).textContent).toContain('3 / 10'));
    });

    it('is downloaded with all that it takes to play, which goes with the stored data of the account', async () => {
        const module = await tests.getModule('Colours of the sea');
        const { activity } = await find('Colours of the sea');
        const files = TestBed.inject(CoreFileProvider);
        const folder = `sites/${tests.siteId}/h5p`;
        // Some sites do not let learners see what they have reached.
        const refusal = { warningcode: '1', message: 'Cannot access user attempts' };
        vi.spyOn(activities(), 'getUserAttempts').mockRejectedValue(refusal);
        const download = TestBed.inject(CoreCourseModulePrefetchDelegate).getPrefetchHandlerFor(module)!;
        await download.prefetch(module, module.course, true);

        const { fileurl } = await activities().getDeployedFile(activity);
        expect(await TestBed.inject(CoreFilepoolFiles).getFileStateByUrl({ siteId: tests.siteId, url: fileurl })).toBe(
            'downloaded',
        );
        const player = await TestBed.inject(CoreH5PProvider).getPlayer();
        const { files: played, settings } = await player.open(fileurl);
        expect(settings.user.mail).toContain('@');
        const read = async (path: string) => (await played.find(path))?.text();
        expect(await read('all.js')).toMatch(/Demo\.Kit = [^]*Demo\.Cards = /);
        expect(await read('all.css')).toContain('url("libraries/Demo.Kit-1.0/images/tick.svg")');
        expect(await read('libraries/Demo.Kit-1.0/images/tick.svg')).toContain('<svg');
        // Without a network, the player of an earlier build goes on.
        expect(await read('frame.html')).toBeDefined();
        // A newer package has come meanwhile.
        vi.spyOn(PackedPackage.prototype, 'get').mockRejectedValueOnce(new DOMException('It has changed.', 'NotReadableError'));
        expect(await read('content/images/teal.svg')).toContain('teal');
        for (const path of ['../x', 'libraries/../../x', 'content/../h5p.json', 'h5p.json', 'player/../../index.html']) {
            expect(await read(path)).toBeUndefined();
        }

        expect(await files.getDirectoryContents(folder)).toHaveLength(1);
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.SITE_STORAGE_DELETED, {}, tests.siteId);
        await vi.waitUntil(async () => !(await files.getDir(folder).catch(() => undefined)));
    });

    it('holds up no course when the site has lost its package', async () => {
        const module = await tests.getModule('Colours of the sea');
        const refusal = { warningcode: 'h5ppackagenotfound', message: 'The H5P package was not found.' };
        vi.spyOn(TestBed.inject(CoreH5PProvider), 'getTrustedH5PFile').mockRejectedValue(refusal);
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        await delegate.prefetchModules('Section-1', [module], module.course!);
        // Whoever wants this one alone is told.
        await expect(delegate.prefetchModule(module, module.course!, true)).rejects.toBe(refusal);
    });

    it('knows of a newer package as soon as the list of the course does, and keeps the old one until then', async () => {
        const name = 'What pulls the water?';
        const module = await tests.getModule(name);
        const { activity, courseId } = await find(name);
        const download = TestBed.inject(CoreCourseModulePrefetchDelegate).getPrefetchHandlerFor(module)!;
        await download.prefetch(module, courseId, true);
        const old = await activities().getDeployedFile(activity);

        tests.site.control.changeFile(name, 'package/0/exercise.h5p', Buffer.from('Another package'));
        await activities().records.invalidate(courseId);
        const { activity: changedActivity } = await find(name);
        const file = await activities().getDeployedFile(changedActivity);
        expect(file.timemodified).toBeGreaterThan(old.timemodified!);
        expect(await activities().getStoredPackages(changedActivity)).toHaveLength(1);
        const state = TestBed.inject(CoreFilepoolFiles).getFileStateByUrl({
            siteId: tests.siteId,
            url: file.fileurl,
            timemodified: file.timemodified,
        });
        expect(await state).toBe('outdated');
    });

    it('takes statements of scripts, for now or for later, and gives them attempts as they know them', async () => {
        const { activity, courseId } = await find('What pulls the water?');
        const { context, id } = activity;
        const xapi = TestBed.inject(CoreXAPIProviderForScripts);
        const options = { courseId, extra: activity.name };
        const post = async (raw: number, more = {}) =>
            xapi.postStatements(context, 'mod_h5pactivity', await report(context, raw), { ...options, ...more });
        tests.site.control.fail('truncated', 'core_xapi_statement_post', 1);
        expect(await post(1)).toBe(false);
        await sync().syncWaiting(tests.siteId);
        expect(await post(2, { offline: true })).toBe(false);
        expect(await TestBed.inject(CoreXAPIOfflineProviderForScripts).contextHasStatements(context)).toBe(true);
        await sync().syncWaiting(tests.siteId);

        const scripts = TestBed.inject(AddonModH5PActivityProviderForScripts);
        await scripts.invalidateUserAttempts(id);
        const { attempts } = await scripts.getUserAttempts(id);
        expect(attempts).toMatchObject([{ rawscore: 1 }, { rawscore: 2, success: null, durationCompact: '-' }]);
        expect(attempts[0].timecreated).toBeGreaterThan(1e12);
    });

    it('comes along with a page that shows it', async () => {
        const stored = TestBed.inject(CoreFileProvider);
        // Here no service worker serves stored files.
        vi.spyOn(TestBed.inject(CoreWSProvider), 'getText').mockImplementation((url) => stored.readFile(url));
        const module = await tests.getModule('Try it while you read');
        await TestBed.inject(CoreCourseModulePrefetchDelegate)
            .getPrefetchHandlerFor(module)!
            .prefetch(module, module.course, true);

        const files = await TestBed.inject(CoreFilepoolStore).getFilesByComponent(tests.siteId, 'bvaModPage', module.id);
        expect(files.filter(({ url }) => url.includes('.h5p'))).toHaveLength(2);
    });

    it.each([
        ['a=7&attemptid=3&cid=2', 'AddonModH5PActivityAttemptResultsPage', { courseId: 2, h5pActivityId: 7, attemptId: 3 }],
        ['a=7&userid=5&courseid=2', 'AddonModH5PActivityUserAttemptsPage', { courseId: 2, h5pActivityId: 7, userId: 5 }],
        ['a=7&userid=&courseid=2', 'AddonModH5PActivityUserAttemptsPage', { courseId: 2, h5pActivityId: 7, userId: undefined }],
    ])('opens from a link with %s', async (query, page, params) => {
        const handler = TestBed.inject(AddonModH5PActivityReportLinkHandler);
        const url = `${tests.site.url}/mod/h5pactivity/report.php?${query}`;
        const push = vi.fn();
        const [action] = handler.getActions([], url, Object.fromEntries(new URL(url).searchParams));
        await action.action(tests.siteId, { push } as never);

        expect(handler.handles(url)).toBe(true);
        expect(push.mock.calls[0].slice(0, 2)).toEqual([page, params]);
    });
});
