import { TestBed } from '@angular/core/testing';

import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreCoursesCompletion } from './asked';
import { CoreCoursesProvider } from './courses';
import { CoreCoursesHelperProvider } from './courses-helper';
import { CoreCoursesUserCourse } from './records';

describe('CoreCoursesHelperProvider', () => {
    let helper: CoreCoursesHelperProvider;
    let list: CoreCoursesUserCourse[];
    const getCompletion = vi.fn();
    const getCoursesByField = vi.fn();
    const site = { isVersionGreaterEqualThan: () => true, getConfig: async () => ({ core_admin_coursecolor4: '#123456' }) };

    beforeEach(() => {
        getCompletion.mockReset().mockResolvedValue({ completed: true });
        getCoursesByField.mockReset();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreCoursesCompletion, useValue: { getCompletion } },
                {
                    provide: CoreCoursesProvider,
                    useValue: {
                        getUserCourses: async () => list,
                        canGetAdminAndNavOptions: () => false,
                        isGetCoursesByFieldAvailable: () => true,
                        getCoursesByField,
                    },
                },
            ],
        });
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue(site as unknown as CoreSite);
        helper = TestBed.inject(CoreCoursesHelperProvider);
    });

    it('asks how far the user is only for the courses that it returns, and only where nobody knows', async () => {
        list = Array.from({ length: 12 }, (_, index) => ({
            id: index + 1,
            fullname: `Course ${index}`,
            displayname: '',
            lastaccess: index,
            ...(index === 11 ? { completed: false } : index === 10 ? { enablecompletion: 0 } : {}),
        }));
        const recent = await helper.getUserCoursesWithOptions('lastaccess', 10);
        expect(recent.map(({ id }) => id)).toEqual([12, 11, 10, 9, 8, 7, 6, 5, 4, 3]);
        expect(getCompletion.mock.calls.map(([id]) => id)).toEqual([10, 9, 8, 7, 6, 5, 4, 3]);
        expect(recent[2].completed).toBe(true);
        expect(getCoursesByField).not.toHaveBeenCalled();
    });

    it('sorts names as people do, and filters starred courses', async () => {
        list = ['éclair', 'Zebra', 'apple'].map((fullname, id) => ({
            id,
            fullname,
            displayname: fullname,
            isfavourite: id !== 1,
            completed: false,
        }));
        const names = async (filter?: string) =>
            (await helper.getUserCoursesWithOptions('fullname', 0, filter)).map(({ fullname }) => fullname);
        await expect(names()).resolves.toEqual(['apple', 'éclair', 'Zebra']);
        await expect(names('isfavourite')).resolves.toEqual(['apple', 'éclair']);
    });

    it('takes names and pictures from the catalogue where the list lacks them, and colours for the rest', async () => {
        list = [
            { id: 22, fullname: 'A' },
            { id: 23, fullname: 'B' },
            { id: 24, fullname: 'C', displayname: 'gone' },
        ];
        getCoursesByField.mockResolvedValue([
            { id: 22, fullname: 'A', displayname: 'Course A', overviewfiles: [{ fileurl: 'a.png' }], categoryname: 'Cat' },
            { id: 23, fullname: 'B', displayname: 'Course B', overviewfiles: [], categoryname: 'Cat' },
        ]);
        await helper.loadCoursesExtraInfo(list);
        expect(getCoursesByField).toHaveBeenCalledWith('ids', '22,23,24');
        expect(list).toEqual([
            { id: 22, fullname: 'A', displayname: 'Course A', categoryname: null, courseImage: 'a.png' },
            {
                id: 23,
                fullname: 'B',
                displayname: 'Course B',
                categoryname: null,
                courseImage: false,
                colorNumber: 3,
                color: '#123456',
            },
            { id: 24, fullname: 'C', courseImage: false, colorNumber: 4, color: null },
        ]);
        await helper.loadCoursesExtraInfo(list, true);
        expect(list[0].categoryname).toBe('Cat');
    });

    it('puts all courses together at the head of the picker', async () => {
        list = [{ id: 5, fullname: 'E', category: 2 }];
        const { courses, categoryId } = await helper.getCoursesForPopover(5);
        expect(courses.map(({ id }) => id)).toEqual([-1, 5]);
        expect(categoryId).toBe(2);
        expect((await helper.getCoursesForPopover()).categoryId).toBeUndefined();
    });
});
