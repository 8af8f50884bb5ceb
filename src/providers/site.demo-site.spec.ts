import { TestBed } from '@angular/core/testing';

import { CoreAppProvider } from './app';
import { CoreEventsProvider } from './events';
import { CoreFileProvider } from './file';
import { CoreSitesProvider } from './sites';
import { CoreWSExternalFile, CoreWSProvider } from './ws';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { CoreSite, CoreSiteWSPreSets } from './site';

const getCourses = 'core_enrol_get_users_courses';
const getContents = 'core_course_get_contents';

describe('CoreSite with a real site', () => {
    let demo: RunningDemoSite;
    let site: CoreSite;

    const readContents = (courseid: number, preSets?: CoreSiteWSPreSets) =>
        site.read<object[]>(getContents, { courseid }, preSets);
    const readCourses = (preSets?: CoreSiteWSPreSets) =>
        site.read<{ id: number }[]>(getCourses, { userid: site.getUserId() }, preSets);
    const received = () => demo.control.requests().map(({ functions }) => functions);

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        const sites = TestBed.inject(CoreSitesProvider);
        site = await sites.getSite(await logIn(demo.url));
        demo.control.forgetRequests();
    });

    afterEach(() => vi.restoreAllMocks());

    it('makes one request of ten reads, and none of what is fresh', async () => {
        const [[{ id }]] = await Promise.all([readCourses(), readCourses()]);
        expect(received()).toEqual([[getCourses]]);
        demo.control.forgetRequests();
        const reads = () =>
            Array.from({ length: 10 }, (_, section) =>
                site.read(getContents, { courseid: id, options: [{ name: 'sectionnumber', value: section }] }),
            );
        const answers = await Promise.all(reads());
        expect(received()).toHaveLength(1);
        expect(received()[0]).toHaveLength(10);

        await expect(Promise.all(reads())).resolves.toEqual(answers);
        expect(received()).toHaveLength(1);
    });

    it('shows everything again that was seen, without a network or with a site that fails', async () => {
        const courses = await readCourses();
        const contents = await readContents(courses[0].id);
        await site.invalidateWsCache();
        demo.control.forgetRequests();
        const isOnline = vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);
        await expect(Promise.all([readCourses(), readContents(courses[0].id)])).resolves.toEqual([courses, contents]);
        expect(received()).toEqual([]);

        isOnline.mockReturnValue(true);
        for (const failure of ['error500', 'cut', 'html', 'truncated'] as const) {
            demo.control.fail(failure, '*', 2);
            await expect(readCourses()).resolves.toEqual(courses);
            await expect(readCourses({ getFromCache: false, emergencyCache: false })).rejects.toMatchObject({
                message: 'core.serverconnection',
                errorcode: undefined,
            });
        }
        await expect(readContents(courses[0].id)).resolves.toEqual(contents);
    });

    it('waits for a slow site, and gives up on one that stays silent', async () => {
        const courses = await readCourses();
        await site.invalidateWsCache();
        demo.control.slow(120, getCourses);
        const request = readCourses();
        await expect(request).resolves.toEqual(courses);

        await site.invalidateWsCache();
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isNetworkAccessLimited').mockReturnValue(false);
        demo.control.fail('silence');
        vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval', 'Date'] });
        try {
            const silent = readCourses();
            let isSettled = false;
            void silent.finally(() => (isSettled = true));
            while (!isSettled) {
                await vi.advanceTimersByTimeAsync(1000);
            }
            await expect(silent).resolves.toEqual(courses);
        } finally {
            vi.useRealTimers();
        }
    });

    it('comes back later when the site has too many requests', async () => {
        demo.control.throttle(1, '1');

        await expect(readCourses()).resolves.not.toHaveLength(0);
        expect(demo.control.requests().map(({ status }) => status)).toEqual([429, 200]);
    });

    it.each([
        ['session_expired', 'expireTokens'],
        ['password_change_forced', 'forcePasswordChange'],
        ['site_policy_not_agreed', 'forcePolicy'],
        ['user_not_fully_setup', 'forceProfile'],
    ] as const)('says %s once, for the account that it happened to', async (event, action) => {
        const studentId = site.id;
        const heard: unknown[] = [];
        await logIn(demo.url, 'teacher');
        TestBed.inject(CoreEventsProvider).on(event, (data) => heard.push(data));
        demo.control[action]('student');
        const answers = await Promise.allSettled([2, 3, 4].map((id) => readContents(id)));

        expect(answers.map(({ status }) => status)).toEqual(['rejected', 'rejected', 'rejected']);
        expect(heard).toEqual([{ siteId: studentId }]);
    });

    it('sends files and brings them back, and tells a refusal from a broken way', async () => {
        const files = TestBed.inject(CoreFileProvider);
        const ws = TestBed.inject(CoreWSProvider);
        const path = (await files.writeFile('tmp/essay.txt', 'Tides')).toURL();
        const { itemid } = await site.uploadFile(path, { fileName: 'essay.txt', mimeType: 'text/plain' });
        expect(itemid).toBeGreaterThan(0);

        const courses = await site.read<{ overviewfiles?: CoreWSExternalFile[] }[]>(getCourses, { userid: site.getUserId() });
        const picture = courses.flatMap(({ overviewfiles }) => overviewfiles ?? [])[0];
        const url = await site.checkAndFixPluginfileURL(picture.fileurl!);
        const entry = await ws.downloadFile(url, 'tmp/picture', true);
        expect(entry.path).toBe(`tmp/picture.${entry.extension}`);
        await expect(files.getFileSize(entry.path)).resolves.toBe(picture.filesize);

        await files.writeFile('tmp/picture.png', 'old');
        demo.control.fail('cut', '*', 3);
        await expect(ws.downloadFile(url, 'tmp/picture.png')).rejects.toBeTruthy();
        await expect(files.readFile('tmp/picture.png')).resolves.toBe('old');
        demo.control.behave();

        demo.control.expireTokens('student');
        await expect(site.uploadFile(path, { fileName: 'essay.txt' })).rejects.toMatchObject({ errorcode: 'invalidtoken' });
        demo.control.fail('html');
        await expect(site.uploadFile(path, { fileName: 'essay.txt' })).rejects.toBe('core.errorinvalidresponse');
    });
});
