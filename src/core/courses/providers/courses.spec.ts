import { TestBed } from '@angular/core/testing';

import { CoreCourseProvider } from '@core/course/providers/course';
import { DatabaseError } from '@device/databases';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreSite } from '@providers/site';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { provideTesting } from '@testing/providers';

import { CoreCourses, CoreCoursesProvider } from './courses';
import { CoreCoursesUserCourse } from './records';

describe('CoreCoursesProvider', () => {
    let demo: RunningDemoSite;
    let courses: CoreCoursesProvider;
    let site: CoreSite;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        courses = TestBed.inject(CoreCoursesProvider);
        site = await TestBed.inject(CoreSitesProvider).getSite(await logIn(demo.url));
    });

    afterEach(() => vi.restoreAllMocks());

    const answer = (...answers: unknown[]) => {
        const read = vi.spyOn(CoreSite.prototype, 'read');
        answers.forEach((value) => read.mockResolvedValueOnce(value));

        return read;
    };

    it('tells which courses came and went, for each account by itself', async () => {
        const changes: unknown[] = [];
        TestBed.inject(CoreEventsProvider).on(CoreCoursesProvider.EVENT_MY_COURSES_CHANGED, (data) => changes.push(data));
        const list = (...ids: number[]) => ids.map((id) => ({ id, fullname: `Course ${id}` }));
        answer(list(2, 3), list(2, 3));
        await courses.getUserCourses();
        await courses.getUserCourses();
        expect(changes).toEqual([]);

        // Another account of the same site has other courses, and that is no change.
        const studentId = site.getId();
        vi.restoreAllMocks();
        const teacherId = await logIn(demo.url, 'teacher');
        answer(list(7), list(3, 5), list(3, 4, 5));
        await courses.getUserCourses(false, teacherId);
        expect(changes).toEqual([]);

        await courses.getUserCourses(false, studentId);
        await courses.getUserCourses(false, studentId);
        expect(changes).toEqual([
            { added: [5], removed: [2], siteId: studentId },
            { added: [4], removed: [], siteId: studentId },
        ]);
    });

    it('keeps the list of courses on a full device', async () => {
        const table = CoreSite.WS_CACHE_TABLE;
        const db = site.getDb();
        await TestBed.inject(CoreFilepoolPackages).getPackageStatus(site.getId(), 'bvaModTest', 1);
        const whenStored = (key: string) => vi.waitFor(async () => expect(await db.countRecords(table, { key })).toBe(1));
        const mine = await courses.getUserCourses();
        await whenStored(courses.getUserCoursesCacheKey());

        vi.spyOn(db, 'executeBatch').mockRejectedValueOnce(new DatabaseError('Full', { fault: 'full' }));
        await courses.getCoursesByField();
        await whenStored(courses['getCoursesByFieldCacheKey']());
        setOnline(false);
        await expect(courses.getUserCourses()).resolves.toEqual(mine);
    });

    it('asks the catalogue for one course alone, and for several with the site home, whatever their order', async () => {
        const mine = (await courses.getUserCourses()).map(({ id }) => id);
        const read = vi.spyOn(CoreSite.prototype, 'read');
        const [wanted, other] = mine;
        expect((await courses.getCoursesByField('id', wanted)).map(({ id }) => id)).toEqual([wanted]);
        expect(read.mock.lastCall!.slice(0, 2)).toEqual(['core_course_get_courses_by_field', { field: 'id', value: wanted }]);
        const invalidate = vi.spyOn(site, 'invalidateWsCacheForKey');
        await courses.invalidateCoursesByField('id', wanted);
        expect(invalidate).toHaveBeenCalledWith(read.mock.lastCall![2]!.cacheKey);

        const found = await courses.getCoursesByField('ids', `${wanted},${other}`);
        expect(found.map(({ id }) => id).sort()).toEqual([wanted, other].sort());
        const ids = [wanted, other, site.getSiteHomeId()].sort((a, b) => b - a).join(',');
        expect(read.mock.lastCall![1]).toEqual({ field: 'ids', value: ids });
        const key = read.mock.lastCall![2]!.cacheKey;
        await courses.getCoursesByField('ids', `${other},${wanted}`);
        expect(read.mock.lastCall![2]!.cacheKey).toBe(key);

        await courses.getCoursesByField();
        expect(read.mock.lastCall![1]).toEqual({ field: '', value: '' });
    });

    it('keeps the order of the site, and puts courses without a place last', async () => {
        answer({ courses: [{ id: 7 }, { id: 1, sortorder: 2 }, { id: 9 }, { id: 2, sortorder: 1 }] });
        expect((await courses.getCoursesByField('category', 3)).map(({ id }) => id)).toEqual([2, 1, 9, 7]);
    });

    it('sends what each request needs, and nothing for an empty list', async () => {
        const read = vi.spyOn(CoreSite.prototype, 'read').mockResolvedValue([]);
        await courses.getCategories(0, true);
        expect(read.mock.lastCall![1]).toEqual({ criteria: [{ key: 'parent', value: 0 }], addsubcategories: 1 });
        await courses.getCategories(4);
        expect(read.mock.lastCall![1]).toEqual({ criteria: [{ key: 'id', value: 4 }], addsubcategories: 0 });
        await courses.search('tides');
        expect(read.mock.lastCall![1]).toMatchObject({ criteriavalue: 'tides', page: 0, perpage: 20 });

        vi.spyOn(site, 'isVersionGreaterEqualThan').mockReturnValue(false);
        await courses.getUserCourses();
        expect(read.mock.lastCall![1]).toEqual({ userid: site.getUserId() });

        read.mockClear();
        await expect(courses.getUserNavigationOptions([])).resolves.toEqual({});
        await expect(courses.getCourses([])).resolves.toEqual([]);
        expect(read).not.toHaveBeenCalled();
    });

    it('gives what the user may do in each course, and an empty list for what cannot be read', async () => {
        vi.spyOn(courses, 'getUserAdministrationOptions').mockRejectedValue(new Error());
        const [{ id }] = await courses.getUserCourses();
        const { navOptions, admOptions } = await courses.getCoursesAdminAndNavOptions([id]);
        expect(navOptions[id]).toMatchObject({ participants: true });
        expect(admOptions).toEqual({});
    });

    it('enrols with the right key, and says what is wrong with another', async () => {
        const german = (await courses.search('German')).courses[0].id;
        await expect(courses.getUserCourse(german)).rejects.toBeDefined();
        for (const key of ['', 'hello']) {
            await expect(courses.selfEnrol(german, key)).rejects.toMatchObject({
                code: CoreCoursesProvider.ENROL_INVALID_KEY,
                message: expect.stringMatching(/key/i),
            });
        }
        await expect(courses.selfEnrol(german, 'moin')).resolves.toBe(true);
        await courses.invalidateUserCourses();
        await expect(courses.getUserCourse(german)).resolves.toMatchObject({ id: german });

        vi.spyOn(site, 'write').mockResolvedValue({
            status: false,
            warnings: [{ warningcode: '1', message: 'The course is full' }],
        });
        await expect(courses.selfEnrol(german)).rejects.toMatchObject({ code: undefined, message: 'The course is full' });
    });

    it('shows no locks of guests after an enrolment, and stars and hidden courses wherever they were set', async () => {
        const readAgain = async (id: number) => {
            demo.control.forgetRequests();
            await TestBed.inject(CoreCourseProvider).getSections(id);

            return demo.control.calls().includes('core_course_get_contents');
        };
        const guest = (await courses.search('How to learn')).courses[0].id;
        expect([await readAgain(guest), await readAgain(guest)]).toEqual([true, false]);
        await courses.selfEnrol(guest);
        expect(await readAgain(guest)).toBe(true);

        const [{ id }] = await courses.getUserCourses();
        await courses.setFavouriteCourse(id, true);
        await courses.enterState(id, { hidden: true });
        setOnline(false);
        expect(await courses.getUserCourse(id)).toMatchObject({ isfavourite: true, hidden: true });
        setOnline(true);
    });

    it('answers nobody with a list of courses that was asked for before the last change', async () => {
        const before = Promise.withResolvers<CoreCoursesUserCourse[]>();
        const course = { id: 7, fullname: 'New' };
        vi.spyOn(courses, 'getUserCourses').mockReturnValueOnce(before.promise).mockResolvedValueOnce([course]);
        const early = courses.getUserCourse(7);
        await courses.invalidateUserCourses();
        await expect(courses.getUserCourse(7)).resolves.toEqual(course);
        before.resolve([]);
        await expect(early).rejects.toBeDefined();
    });

    it('is there for code without an injector', () => expect(CoreCourses.instance).toBe(courses));
});
