import { TestBed } from '@angular/core/testing';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { layOutColumns } from './components/course/columns';
import { toShownRows } from './components/course/report';
import { CoreGradesProvider } from './providers/grades';
import { CoreGradesHelperProvider } from './providers/grades-helper';
import { CoreGradesFormattedRow, CoreGradesTableServerRow } from './providers/records';
import { CoreGradesOverviewLinkHandler } from './providers/overview-link-handler';
import { CoreGradesUserHandler } from './providers/user-handler';
import { CoreGradesHelperProviderForScripts } from './providers/grades-helper-for-scripts';

const SHORE = 2;

describe('Grades', () => {
    let demo: RunningDemoSite;
    let site: CoreSite;
    let grades: CoreGradesProvider;
    let helper: CoreGradesHelperProvider;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        site = await TestBed.inject(CoreSitesProvider).getSite(await logIn(demo.url));
        grades = TestBed.inject(CoreGradesProvider);
        helper = TestBed.inject(CoreGradesHelperProvider);
    });

    afterEach(() => vi.restoreAllMocks());

    const countRequests = (name: string) => demo.control.calls().filter((requested) => requested === name).length;

    it('of an activity are found in the items and, where the site fails to give those, in the report; both grow old', async () => {
        const quiz = demo.control.findModule('Do you know the tides?');
        const expected = [expect.objectContaining({ gradeformatted: '8.50' })];
        await expect(helper.getGradeModuleItems(SHORE, quiz)).resolves.toEqual(expected);

        await helper.invalidateGradeModuleItems(SHORE);
        demo.control.fail('error500', 'gradereport_user_get_grade_items');
        await expect(helper.getGradeModuleItems(SHORE, quiz, undefined, undefined, undefined, true)).resolves.toEqual([
            expect.objectContaining({ gradeformatted: '8.50', link: expect.stringContaining(`view.php?id=${quiz}`) }),
        ]);
        await helper.invalidateGradeModuleItems(SHORE);
        await helper.getGradeModuleItems(SHORE, quiz, undefined, undefined, undefined, true);
        expect(countRequests('gradereport_user_get_grades_table')).toBe(2);
    });

    it('of one course grow old without those of a course whose id begins like it', async () => {
        const prefix = vi.spyOn(site, 'invalidateWsCacheForKeyStartingWith').mockResolvedValue();

        await grades.invalidateAllCourseGradesData(1);
        const [key] = prefix.mock.lastCall!;
        expect(grades.getCourseGradesCacheKey(1, 5).startsWith(key)).toBe(true);
        expect(grades.getCourseGradesItemsCacheKey(1, 5).startsWith(key)).toBe(true);
        expect(grades.getCourseGradesCacheKey(12, 5).startsWith(key)).toBe(false);
    });

    it('are read from the report that the site renders', () => {
        const format = (content: string, more: Partial<CoreGradesTableServerRow> = {}) =>
            helper.formatGradeRowForTable({
                itemname: { id: 'row_17_2', class: 'leveleven hidden dimmed_text', colspan: 2, content },
                ...more,
            });
        const cases: [string, CoreGradesFormattedRow][] = [
            ['<span>Essay</span>', { gradeitem: 'Essay<br>' }],
            ['<img src="x/i%2Ffolder">Tests', { itemtype: 'category', icon: 'fa-folder' }],
            ['<img src="x/agg_sum">Total', { itemtype: 'agg_sum', image: 'assets/img/grades/agg_sum.png' }],
            ['<a href="/mod/quiz/view.php?id=3">Q</a>', { itemtype: 'mod', itemmodule: 'quiz' }],
            [
                '<img class="icon" src="x?a=1&amp;b=2"><a href="/mod/pond/view.php">P</a>',
                { itemmodule: 'pond', image: 'x?a=1&b=2' },
            ],
            ['<i class="icon fa fa-anchor"></i>X', { itemtype: 'unknown', icon: 'fa-anchor' }],
            // What its author escaped is never markup.
            ['&lt;img src=x onerror=alert(1)&gt;', { gradeitem: '&lt;img src=x onerror=alert(1)&gt;' }],
        ];
        for (const [content, expected] of cases) {
            expect(format(content)).toMatchObject({ ...expected, id: 17, colspan: 2, rowclass: 'even hidden dimmed_text' });
        }
        expect(helper.formatGradeRowForTable({ itemname: { content: 'Total' } }).id).toBeUndefined();

        const { columns } = helper.formatGradesTable({
            maxdepth: 3,
            tabledata: [
                { itemname: { content: 'Course' } },
                { itemname: { content: 'A' }, percentage: { content: '50 %' }, feedback: { content: '&nbsp;' } },
            ],
        });
        expect(columns).toEqual([
            { name: 'gradeitem', colspan: 3, hiddenPhone: false },
            { name: 'percentage', colspan: 1, hiddenPhone: false },
            { name: 'feedback', colspan: 1, hiddenPhone: true },
        ]);
        expect(helper.formatGradesTable({ maxdepth: 1, tabledata: [] })).toEqual({ columns: [], rows: [] });
    });

    it('show letters where there is nothing else, no lines without a name, and no way into a heading', async () => {
        const cell = (content: string) => ({ content });
        const heading = { itemname: { id: 'cat_17_2', content: '<i class="icon fa fa-folder"></i>Course' } };
        const essay = { itemname: { id: 'row_17_2', content: 'Essay' }, lettergrade: cell('B'), feedback: cell('Good.') };
        const table = helper.formatGradesTable({ maxdepth: 2, tabledata: [heading, {}, essay] });
        const text = TestBed.inject(CoreTextUtilsProvider);
        const rows = toShownRows(table, text);
        expect(rows.map(({ name, row }) => [name, row.id])).toEqual([
            ['Course', undefined],
            ['Essay', 17],
        ]);
        const layOut = (room: number) => layOutColumns(table.columns, rows, (name) => name, room);
        expect(layOut(74).map(({ name }) => name)).toEqual(['gradeitem', 'lettergrade', 'feedback']);
        expect(layOut(20).map(({ name }) => name)).toEqual(['gradeitem', 'lettergrade']);
        expect(rows[1].values.map((value) => value.text)).toEqual(['B', 'Good.']);
    });

    it('show with all that there is room for, also in large letters', () => {
        const cell = (content: string) => ({ content });
        const table = helper.formatGradesTable({
            maxdepth: 3,
            tabledata: [
                {
                    itemname: { content: 'Essay', colspan: 2 },
                    grade: cell('Very competent'),
                    percentage: cell('100.00 %'),
                    feedback: cell('<p>Good.</p><p>See <img src="a.png"></p>'),
                },
            ],
        });
        const rows = toShownRows(table, TestBed.inject(CoreTextUtilsProvider));
        expect(rows[0]).toMatchObject({ name: 'Essay', depth: 1 });
        expect(rows[0].values.at(-1)).toEqual({ column: 'feedback', text: 'Good. See', picture: 'a.png' });

        const layOut = (room: number) => layOutColumns(table.columns, rows, (name) => name, room);
        const getTaken = (room: number) => layOut(room).reduce((sum, { width = 0 }) => sum + width, 0);
        expect(layOut(74).map(({ name }) => name)).toEqual(['gradeitem', 'grade', 'percentage', 'feedback']);
        // The same window with letters twice as large.
        expect(layOut(37).map(({ name }) => name)).toEqual(['gradeitem', 'grade']);
        expect([74, 37, 12].map((room) => room - getTaken(room) > 6)).toEqual([true, true, true]);
    });

    it('are given by points or by the names of a scale', async () => {
        await expect(helper.makeGradesMenu(2, undefined, 'None', -1)).resolves.toEqual([
            { label: 'None', value: -1 },
            { label: '2 / 2', value: 2 },
            { label: '1 / 2', value: 1 },
            { label: '0 / 2', value: 0 },
        ]);
        const scale = await helper.makeGradesMenu(-1, undefined, 'None', -1, 'Poor, Good');
        expect(scale).toEqual([
            { label: 'None', value: -1 },
            { label: 'Poor', value: 1 },
            { label: 'Good', value: 2 },
        ]);
        await expect(helper.makeGradesMenu(0)).resolves.toEqual([]);
        await expect(helper.makeGradesMenu(-1)).resolves.toEqual([]);
        expect(
            ['2', 1, 0, -1, 7].map((value) =>
                TestBed.inject(CoreGradesHelperProviderForScripts).getGradeLabelFromValue(scale, value),
            ),
        ).toEqual(['Good', 'Poor', '', '', '']);
        expect(
            ['Good', 'Fair'].map((label) =>
                TestBed.inject(CoreGradesHelperProviderForScripts).getGradeValueFromLabel(scale, label),
            ),
        ).toEqual([2, 0]);
    });

    it('of others are offered where the site shows them, and a lost connection is no answer', async () => {
        const handler = TestBed.inject(CoreGradesUserHandler);
        const isEnabled = (id: number) => handler.isEnabledForUser({ id, fullname: '' }, SHORE);
        const user = site.getUserId();
        demo.control.fail('cut', 'gradereport_user_get_grades_table');
        await expect(isEnabled(user)).resolves.toBe(false);
        demo.control.behave();
        await expect(isEnabled(user)).resolves.toBe(true);

        // A learner does not see the grades of others, and the site is asked only once.
        await expect(isEnabled(user + 1)).resolves.toBe(false);
        const count = countRequests('gradereport_user_get_grades_table');
        await expect(isEnabled(user + 1)).resolves.toBe(false);
        expect(countRequests('gradereport_user_get_grades_table')).toBe(count);
    });

    it('of learners are offered to managers, who are enrolled nowhere', async () => {
        const learner = site.getUserId();
        await logIn(demo.url, 'teacher');
        vi.spyOn(TestBed.inject(CoreCoursesProvider), 'getUserCourses').mockResolvedValue([]);
        const isEnabled = TestBed.inject(CoreGradesUserHandler).isEnabledForUser({ id: learner, fullname: '' }, SHORE);
        await expect(isEnabled).resolves.toBe(true);
    });

    it('of a child open in the browser, since the app has an overview only of those of the user', async () => {
        const handler = TestBed.inject(CoreGradesOverviewLinkHandler);
        const own = site.getUserId();
        const opens = (userid?: number) => handler.isEnabled(site.getId(), '', userid ? { userid: String(userid) } : {});
        await expect(Promise.all([opens(), opens(own), opens(own + 1)])).resolves.toEqual([true, true, false]);
    });
});
