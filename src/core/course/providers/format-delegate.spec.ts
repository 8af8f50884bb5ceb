import { TestBed } from '@angular/core/testing';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { provideTesting } from '@testing/providers';

import { CoreCourseFormatSingleActivityHandler } from '../formats/singleactivity/providers/handler';
import { CoreCourseFormatTopicsHandler } from '../formats/topics/providers/handler';
import { CoreCourseFormatWeeksHandler } from '../formats/weeks/providers/handler';
import { CoreCourseFormatDelegate } from './format-delegate';
import { CoreCourseSection } from './records';

const WEEK = 7 * 86400;
const START = 1_790_000_000;
const HOURS = 3600;

const section = (number: number | undefined, values: Partial<CoreCourseSection> = {}): CoreCourseSection => ({
    id: 10 + (number ?? -12),
    name: `Section ${number}`,
    section: number,
    modules: [],
    ...values,
});
/** As the course page has them: the entry for all of them first. */
const sections = [section(undefined), section(0), section(1), section(2), section(3)];

describe('CoreCourseFormatDelegate', () => {
    let delegate: CoreCourseFormatDelegate;
    let disabled: string[];

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        disabled = [];
        const site = { isFeatureDisabled: (name: string) => disabled.includes(name) };
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue(site as never);
        vi.spyOn(console, 'error').mockReturnValue();
        delegate = TestBed.inject(CoreCourseFormatDelegate);
        for (const handler of [
            CoreCourseFormatTopicsHandler,
            CoreCourseFormatWeeksHandler,
            CoreCourseFormatSingleActivityHandler,
        ]) {
            delegate.registerHandler(TestBed.inject(handler));
        }
    });

    it.each([
        ['before the course', -1, 0, undefined],
        ['before the first week, which starts two hours late', HOURS, 0, undefined],
        ['as the first week starts', 2 * HOURS, 0, 1],
        ['as it ends and the next one starts', WEEK + 2 * HOURS, 0, 2],
        ['in the last week', 3 * WEEK, 0, 3],
        ['after the last week', 4 * WEEK, 0, undefined],
        ['after the end of the course', 2 * WEEK, START + WEEK, undefined],
    ])('a course by weeks opens in the week of today: %s', async (_, time, enddate, expected) => {
        vi.spyOn(TestBed.inject(CoreTimeUtilsProvider), 'timestamp').mockReturnValue(START + time);
        await delegate.updateHandlers();
        const course = { id: 2, format: 'weeks', startdate: START, enddate };

        expect((await delegate.getCurrentSection(course, sections)).section).toBe(expected);
        // Where the site has switched the format off, what the teacher marked counts.
        disabled = ['CoreCourseFormatDelegate_CoreCourseFormatWeeks'];
        await delegate.updateHandlers();
        expect((await delegate.getCurrentSection({ ...course, marker: 3 }, sections)).section).toBe(3);
    });

    it('opens other courses in the marked section, which it looks up if need be, and never fails', async () => {
        await delegate.updateHandlers();
        const courses = TestBed.inject(CoreCoursesProvider);
        const isAvailable = vi.spyOn(courses, 'isGetCoursesByFieldAvailable').mockReturnValue(true);
        const lookUp = vi.spyOn(courses, 'getCourseByField').mockResolvedValue({ marker: 2 } as never);
        const open = async (marker?: number, format = 'topics') =>
            (await delegate.getCurrentSection({ id: 2, format, marker }, sections)).section;

        expect([await open(1), await open(0), await open(9)]).toEqual([1, undefined, undefined]);
        expect(lookUp).not.toHaveBeenCalled();
        expect(await open(undefined, 'of a plugin')).toBe(2);
        lookUp.mockRejectedValue(new Error('offline'));
        expect(await open()).toBeUndefined();
        isAvailable.mockReturnValue(false);
        expect(await open()).toBeUndefined();

        delegate.registerHandler({
            name: 'Broken',
            format: 'broken',
            isEnabled: () => true,
            getCurrentSection: () => Promise.reject(new Error('broken')),
        });
        await delegate.updateHandlers();
        expect(await open(1, 'broken')).toBeUndefined();
    });

    it('shows a course of one activity as that, and names it so once it is known', async () => {
        await delegate.updateHandlers();
        const course = { id: 5, format: 'singleactivity', displayname: '', fullname: 'Safety' };
        const module = { id: 1, name: 'Read this', instance: 1, modname: 'page' };

        expect(delegate.getCourseTitle(course)).toBe('Safety');
        expect(delegate.getCourseTitle(course, [section(0, { modules: [module] })])).toBe('Read this');
        expect([delegate.canViewAllSections(course), delegate.displayEnableDownload(course)]).toEqual([false, false]);
        expect(await delegate.shouldRefreshWhenCompletionChanges(course)).toBe(false);
        expect(await delegate.shouldRefreshWhenCompletionChanges({ ...course, format: 'topics' })).toBe(true);
    });
});
