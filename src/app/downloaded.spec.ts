import { TestBed } from '@angular/core/testing';

import { AddonModDataModule } from '@addon/mod/data/data.module';
import { AddonModFolderModule } from '@addon/mod/folder/folder.module';
import { AddonModForumModule } from '@addon/mod/forum/forum.module';
import { AddonModGlossaryModule } from '@addon/mod/glossary/glossary.module';
import { AddonModImscpModule } from '@addon/mod/imscp/imscp.module';
import { AddonModLessonModule } from '@addon/mod/lesson/lesson.module';
import { AddonModLessonProvider } from '@addon/mod/lesson/providers/lesson';
import { AddonModPageModule } from '@addon/mod/page/page.module';
import { AddonModPageProvider } from '@addon/mod/page/providers/page';
import { AddonModQuizAccessRulesModule } from '@addon/mod/quiz/accessrules/accessrules.module';
import { AddonModQuizModule } from '@addon/mod/quiz/quiz.module';
import { AddonModQuizProvider } from '@addon/mod/quiz/providers/quiz';
import { AddonModResourceModule } from '@addon/mod/resource/resource.module';
import { AddonModResourceHelperProvider } from '@addon/mod/resource/providers/resource-helper';
import { AddonModScormProvider } from '@addon/mod/scorm/providers/scorm';
import { AddonModScormModule } from '@addon/mod/scorm/scorm.module';
import { AddonQbehaviourModule } from '@addon/qbehaviour/qbehaviour.module';
import { AddonQtypeModule } from '@addon/qtype/qtype.module';
import { CoreCanceledError } from '@classes/canceled-error';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseHelperProvider } from '@core/course/providers/course-helper-for-scripts';
import type { CoreCourseSection } from '@core/course/providers/records';
import { DeviceDatabases } from '@device/databases';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSExternalFile } from '@providers/ws/records';
import { CoreWSError } from '@providers/ws';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';

describe('What was downloaded opens without a network', () => {
    const tests = useActivities(
        AddonModDataModule,
        AddonModFolderModule,
        AddonModForumModule,
        AddonModGlossaryModule,
        AddonModImscpModule,
        AddonModLessonModule,
        AddonModPageModule,
        AddonModQuizModule,
        AddonModQuizAccessRulesModule,
        AddonModResourceModule,
        AddonModScormModule,
        AddonQbehaviourModule,
        AddonQtypeModule,
    );
    const prefetch = async (name: string) => {
        const module = await tests.getModule(name);
        await TestBed.inject(CoreCourseModulePrefetchDelegate).prefetchModule(module, module.course!);

        return module;
    };

    it.each([
        ['was changed', undefined],
        ['got another name', 'tides-2027.pdf'],
    ])('a file that %s since, which says how old the copy is', async (_case, name) => {
        const module = await tests.getModule('A file');
        const courses = TestBed.inject(CoreCourseProvider);
        await TestBed.inject(CoreCourseModulePrefetchDelegate).downloadModule(module, module.course!);
        const opened: string[] = [];
        vi.spyOn(TestBed.inject(CoreUtilsProvider), 'openFile').mockImplementation(async (path) => void opened.push(path));
        const toast = vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showToast').mockReturnValue(undefined as never);
        const alert = vi
            .spyOn(TestBed.inject(CoreDomUtilsProvider), 'showErrorModalDefault')
            .mockResolvedValue(undefined as never);

        tests.site.control.changeFile('A file', 'content/0/tide-calendar.pdf', Buffer.from('A newer one'), name);
        await courses.loadModuleContents(module, module.course!, undefined, false, true);
        setOnline(false);
        await TestBed.inject(AddonModResourceHelperProvider).openModuleFile(module, module.course!);

        expect(alert).not.toHaveBeenCalled();
        expect(opened).toEqual([expect.stringContaining('tide-calendar')]);
        expect(toast).toHaveBeenCalledWith(expect.stringContaining('The site has something newer'), false, expect.anything());
    });

    it.each([
        ['a document that was downloaded', 'A file', 'tide-calendar.pdf', 'tides-2027.pdf', true],
        ['a document that was only seen', 'A file', 'tide-calendar.pdf', 'tides-2027.pdf', false],
        ['a film', 'A film', 'tides.webm', 'harbour.webm', true],
    ])('%s, and the new one online once the teacher has replaced it by another', async (_case, name, path, newName, isStored) => {
        const module = await tests.getModule(name);
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        if (isStored) {
            await delegate.downloadModule(module, module.course!);
        }
        const opened: string[] = [];
        const utils = TestBed.inject(CoreUtilsProvider);
        vi.spyOn(utils, 'openFile').mockImplementation(async (file) => void opened.push(file));
        vi.spyOn(utils, 'openOnlineFile').mockImplementation(async (url) => void opened.push(url));
        tests.site.control.changeFile(name, `content/0/${path}`, Buffer.alloc(12_000_000, 'A newer one'), newName);
        tests.site.control.changeModule(module.id, {});
        await delegate.invalidateModules([module], module.course!);
        await TestBed.inject(AddonModResourceHelperProvider).openModuleFile(module, module.course!);

        expect(opened).toEqual([expect.stringContaining(newName.split('.')[0])]);
    });

    it('a file of a list whose update was interrupted', async () => {
        const module = await tests.getModule('A folder');
        await TestBed.inject(CoreCourseModulePrefetchDelegate).downloadModule(module, module.course!);
        const opened: string[] = [];
        vi.spyOn(TestBed.inject(CoreUtilsProvider), 'openFile').mockImplementation(async (path) => void opened.push(path));
        const [file] = module.contents!.filter(({ type }) => type === 'file');
        setOnline(false);
        await TestBed.inject(CoreFileHelperProvider).downloadAndOpenFile(file, 'bvaModFolder', module.id, 'downloading');
        expect(opened).toHaveLength(1);
    });

    it.each(['Into the harbour at night', 'Do you know the tides?'])(
        '%s, of which a picture is gone from the site',
        async (name) => {
            const { url, control } = tests.site;
            control.addToTexts(`<img src="${url}/webservice/pluginfile.php/1/mod_page/content/1/gone.png">`);
            const module = await prefetch(name);
            expect(control.requests().some(({ path }) => path.includes('gone.png'))).toBe(true);
            const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
            expect(await delegate.getModuleStatus(module, module.course!)).toBe('downloaded');
        },
    );

    it.each<[string, boolean, (error: CoreWSError) => void]>([
        [
            'Why there are tides',
            false,
            (error) => vi.spyOn(TestBed.inject(AddonModPageProvider).records, 'get').mockRejectedValue(error),
        ],
        [
            'Birds, once a day',
            true,
            (error) => vi.spyOn(TestBed.inject(AddonModQuizProvider), 'getAttemptReview').mockRejectedValue(error),
        ],
        [
            'Into the harbour at night',
            true,
            (error) => {
                const lessons = TestBed.inject(AddonModLessonProvider);
                const read = lessons.getAccessInformation.bind(lessons);
                const access = vi.spyOn(lessons, 'getAccessInformation');
                access.mockImplementation(async (...args) => ({ ...(await read(...args)), attemptscount: 1 }));
                vi.spyOn(lessons, 'getUserRetake').mockRejectedValue(error);
            },
        ],
        [
            'Safe on the shore',
            true,
            (error) => {
                const scorms = TestBed.inject(AddonModScormProvider);
                const read = scorms.getScormUserDataOnline.bind(scorms);
                vi.spyOn(scorms, 'getAttemptCountOnline').mockResolvedValue(2);
                vi.spyOn(scorms, 'getScormUserDataOnline').mockImplementation((id, attempt, options) =>
                    attempt === 1 ? Promise.reject(error) : read(id, 1, options),
                );
            },
        ],
    ])(
        '%s, without what the site refuses, but it does not count when a request got lost',
        async (name, isOldAttempt, failWith) => {
            const lost = CoreWSError.notReached('Lost');
            failWith(lost);
            await expect(prefetch(name)).rejects.toBe(lost);
            vi.restoreAllMocks();
            failWith(CoreWSError.refused('Not for you'));
            await expect(prefetch(name)).resolves.toMatchObject({ name });
            vi.restoreAllMocks();
            // The site breaks down over it, each time anew.
            failWith(new CoreWSError({ exception: 'TypeError', message: 'Broken' }));
            const outcome = prefetch(name).then(
                () => 'there',
                () => 'missing',
            );
            expect(await outcome).toBe(isOldAttempt ? 'there' : 'missing');
        },
    );

    it('a quiz with an old attempt that the site cannot show, but not one whose review got lost', async () => {
        const review = 'mod_quiz_get_attempt_review';
        tests.site.control.fail('cut', review);
        await expect(prefetch('Birds, once a day')).rejects.toBeDefined();
        tests.site.control.behave();
        tests.site.control.fail('error500', review);
        await prefetch('Birds, once a day');
        expect(tests.site.control.calls()).toContain(review);
    });

    it('a section of a site that has no function for what some of its activities are', async () => {
        ['mod_lesson_get_lessons_by_courses', 'mod_page_get_pages_by_courses'].forEach((name) =>
            tests.site.control.allow(name, false),
        );
        await TestBed.inject(CoreSitesProvider).updateSiteInfo(tests.siteId);
        const page = await tests.getModule('Why there are tides');
        const modules = [page, await tests.getModule('Into the harbour at night')];
        const section = { id: -1, name: '', modules } as CoreCourseSection;
        await TestBed.inject(CoreCourseHelperProvider).prefetchSection(section, page.course!);
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        expect(await delegate.getModuleStatus(page, page.course!)).toBe('downloaded');
    });

    it('a page with a picture that is gone, by itself and without a warning', async () => {
        const fileLists = TestBed.inject(CoreFilepoolLists);
        const module = await tests.getModule('Why there are tides');
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const files = await delegate.getModuleFiles(module, module.course!);
        const gone = { fileurl: `${tests.site.url}/webservice/pluginfile.php/1/mod_page/content/1/gone.png` };
        const download = (list: CoreWSExternalFile[]) =>
            fileLists.downloadOrPrefetchPackage({
                siteId: tests.siteId,
                files: list,
                prefetch: false,
                component: 'bvaModPage',
                componentId: module.id,
            });

        await expect(download([gone])).rejects.toBeDefined();
        await download([...files, gone]);
        expect(await delegate.getModuleStatus(module, module.course!)).toBe('downloaded');
    });

    it('after a question for its size that does not read ten years of posts first', async () => {
        const module = await tests.getModule('Ten years of questions');
        tests.site.control.forgetRequests();
        const size = await TestBed.inject(CoreCourseModulePrefetchDelegate).getModuleDownloadSize(module, module.course!);
        expect(size.total).toBe(false);
        expect(tests.site.control.calls().filter((name) => /discussions?(_posts)?/.test(name)).length).toBe(1);
    });

    it('and frees of several activities what it says of them together, although they show the same picture', async () => {
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const fileStore = TestBed.inject(CoreFilepoolStore);
        const folder = await tests.getModule('A folder');
        const [{ fileurl }] = await delegate.getModuleFiles(folder, folder.course!);
        tests.site.control.addToTexts(`<img src="${fileurl}">`);
        const modules = [await prefetch('A glossary'), await prefetch('A content package'), await prefetch('A folder')];
        const size = await delegate.getModulesDownloadedSize(modules, folder.course!);
        const total = await fileStore.getTotalSize(tests.siteId);
        await Promise.all(modules.map((module) => delegate.removeModuleFiles(module, folder.course!)));

        expect(await delegate.getSharedFiles(modules)).toEqual([]);
        expect(total - (await fileStore.getTotalSize(tests.siteId))).toBe(size);
    });

    it('until its course is deleted, for which nobody waits for the site, and for others only once', async () => {
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const courses = TestBed.inject(CoreCourseProvider);
        const modules = [await prefetch('A glossary'), await prefetch('A folder'), await prefetch('A content package')];
        const courseId = modules[0].course!;
        const site = await TestBed.inject(CoreSitesProvider).getSite(tests.siteId);
        await courses.getSections(courseId, false, true);
        await site.invalidateWsCache();
        tests.site.control.forgetRequests();
        const run = vi.spyOn(TestBed.inject(DeviceDatabases), 'run');
        await TestBed.inject(CoreCourseHelperProvider).deleteCourseFiles(courseId);

        expect(tests.site.control.calls()).toEqual([]);
        const deletions = run.mock.calls.filter(([, statements]) => statements.some(([sql]) => /^DELETE FROM wscache/.test(sql)));
        expect(deletions).toHaveLength(1);
        expect(await delegate.getModulesStoredSize(modules, courseId)).toBe(0);
        expect(await courses.getCourseStatus(courseId)).toBe('not_downloaded');
    });

    it.each(['the activity', 'all files'])('and counts as that no more when %s was deleted while it came', async (what) => {
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const fileStore = TestBed.inject(CoreFilepoolStore);
        const module = await tests.getModule('A folder');
        const first = Promise.withResolvers<void>();
        const { COMPONENT_FILE_ACTION } = CoreEventsProvider;
        TestBed.inject(CoreEventsProvider).on(COMPONENT_FILE_ACTION, ({ action }) => action === 'download' && first.resolve());
        const download = delegate.prefetchModule(module, module.course!).catch((error: unknown) => error);
        await first.promise;
        await (what === 'all files'
            ? TestBed.inject(CoreFilepoolLists).deleteAllFiles(tests.siteId)
            : TestBed.inject(CoreCourseHelperProvider).removeModuleStoredData(module, module.course!, tests.siteId));

        expect(await download).toBeInstanceOf(CoreCanceledError);
        expect(await delegate.getModuleStatus(module, module.course!, undefined, true)).toBe('not_downloaded');
        expect(await fileStore.getTotalSize(tests.siteId)).toBe(0);
    });

    it.each(['A content package', 'A glossary', 'A little website', 'Plants of the shore'])(
        'and frees what it says: %s',
        async (name) => {
            const module = await prefetch(name);
            const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
            const fileStore = TestBed.inject(CoreFilepoolStore);
            const size = await delegate.getModuleDownloadedSize(module, module.course!);
            const total = await fileStore.getTotalSize(tests.siteId);
            expect(size).toBeGreaterThan(100);
            await delegate.removeModuleFiles(module, module.course!);
            expect(total - (await fileStore.getTotalSize(tests.siteId))).toBe(size);
        },
    );
});
