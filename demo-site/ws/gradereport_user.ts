/*
 * Fills the gradebook of one course with sample grades and reports a user's grades in two shapes.
 * The table is made of nested rows with ready-made HTML cells, built by rowsOf for one category at
 * a time; the item list is flat and carries raw numbers beside the formatted ones. Both start with
 * openGrades and take their items from categoriesOf and their grades from gradeOf. Both also apply
 * isKeptBack, so a change to that rule shows in each report.
 */
import type { Call } from '../call.ts';
import { escapeHtml } from '../filters.ts';
import { fn, int, optional } from '../functions.ts';
import {
    addManualItem,
    categoriesOf,
    type GradeCategory,
    type GradeItem,
    gradeActivity,
    gradeOf,
    letterOf,
    openGrades,
    outcomesOf,
    totalOf,
} from '../gradebook.ts';
import type { Part } from '../parts.ts';
import { attach, type School } from '../school/build.ts';
import { drawing } from '../school/drawings.ts';
import { p, picture } from '../school/text.ts';
import { context, type Course } from '../state.ts';

export const part: Part = {
    // Needs a school that already has the student, the SHORE course and the two activities named
    // below, since they are looked up by name.
    school(school: School) {
        const { site } = school;
        const student = school.user('student').id;
        const course = school.course('SHORE').course.id;
        // The drawing is stored in this area, and the grade below carries the same area with its
        // feedback. The reports hand both to call.text, so the two must agree for the picture in
        // the feedback to be found.
        const feedbackArea = `${context.course(course)}/grade/feedback/1`;
        attach(site, feedbackArea, [
            drawing(
                'profile.svg',
                480,
                200,
                '<rect width="480" height="200" fill="#eef4f7"/><path d="M0 150Q120 60 240 120T480 70V200H0z" fill="#6fb3b8"/>' +
                    '<path d="M240 120l60-60" stroke="#c8443a" stroke-width="5"/><text x="306" y="58" font-size="20" fill="#c8443a">here</text>',
            ),
        ]);
        addManualItem(
            site,
            course,
            { name: 'Field notes', max: 20, category: 'Practical work' },
            new Map([
                [
                    student,
                    {
                        grade: 17,
                        area: feedbackArea,
                        feedback:
                            p('A careful drawing. The slope is steeper where I marked it:') +
                            picture('profile.svg', 'A beach from the side, with a red mark at its steepest place') +
                            p('Measure there again, and compare.'),
                    },
                ],
            ]),
        );
        // The name is escaped before it is stored because nameOf puts item names into HTML as they
        // are. The empty map means that nobody has a grade yet.
        addManualItem(
            site,
            course,
            { name: escapeHtml('Width of the <b>beach</b>, in m'), max: 10, category: 'Practical work' },
            new Map(),
        );
        // The outcome flag gives the item a different icon in the table; its grade is handled like
        // that of any other manual item.
        addManualItem(
            site,
            course,
            { name: 'Works safely near water', max: 4, category: 'Practical work', isOutcome: true },
            new Map([[student, { grade: 3 }]]),
        );
        // A hidden item stays in both reports: the table dims its row, and the item list sets
        // gradeishidden.
        addManualItem(site, course, { name: 'Talk at the harbour (draft)', max: 50, isHidden: true }, new Map());
        gradeActivity(site, student, school.activity('Do you know the tides?'), {
            grade: 8.5,
            feedback: p('Only the neap tide went wrong.'),
        });
        gradeActivity(site, student, school.activity('Five lines, five questions'), { grade: 4 });
    },
};

/**
 * Grades, weights and percentages all pass through here, so they share two decimals: 8.5 is
 * written as 8.50.
 */
const points = (value: number) => value.toFixed(2);
const none = '-';

/**
 * An item tied to an activity links to it and shows the icon of its kind, while a manual item has
 * only an icon and its name. The name goes in unescaped, so it must already be valid HTML.
 */
function nameOf(call: Call, item: GradeItem): string {
    if (item.module) {
        const { id, modname } = item.module;

        return (
            `<span><a href="${call.url}/mod/${modname}/view.php?id=${id}">` +
            `<img class="icon" src="${call.url}/theme/image.php/icon/${modname}" alt="">${item.name}</a></span>`
        );
    }

    return `<span><i class="icon fa ${item.isOutcome ? 'fa-tasks' : 'fa-square-o'} fa-fw"></i>${item.name}</span>`;
}

/** Teachers may keep the grades of an activity back, but not its outcomes. */
const isKeptBack = (call: Call, { module }: GradeItem): boolean =>
    !!module?.settings['keepsGrades'] && !call.site.teaches(call.user, module.course);

/** The values of one row, as the report writes them. */
function valuesOf(course: Course, reached: number | undefined, max: number, weight: number) {
    // An undefined grade has to stay apart from 0: the first shows dashes, the second 0.00. A
    // grade of 17 out of 20 gives 85 %, and with a weight of 10 it adds 8.50 % to the course
    // total. A weight of 0 is written as a dash.
    const percent = reached === undefined ? undefined : (100 * reached) / max;
    const cell = (content: string) => ({ class: 'cell', content });

    return {
        weight: cell(weight ? `${points(weight)} %` : none),
        grade: cell(reached === undefined ? none : points(reached)),
        range: cell(`0&ndash;${max}`),
        percentage: cell(percent === undefined ? none : `${points(percent)} %`),
        lettergrade: cell(percent === undefined ? none : letterOf(percent)),
        contributiontocoursetotal: cell(percent === undefined ? none : `${points((percent * weight) / 100)} %`),
    };
}

/**
 * Makes the heading, item and total rows of one category. Here all is the number of items in the
 * whole course, not the items themselves, and depth is 0 for the course and 1 for a category
 * inside it.
 */
function rowsOf(
    call: Call,
    course: Course,
    userId: number,
    category: GradeCategory,
    depth: number,
    all: number,
    maxdepth: number,
) {
    // Levels are counted from 1 in the class names, so depth 0 gives level1 with levelodd, and
    // depth 1 gives level2 with leveleven.
    const level = `level${depth + 1} ${depth % 2 ? 'leveleven' : 'levelodd'}`;
    const items = category.items.map((item) => {
        // An empty row takes the item's place, so the number of rows still agrees with the rowspan
        // of the leader cell.
        if (isKeptBack(call, item)) {
            return {};
        }
        const grade = gradeOf(call, course, userId, item);
        const hidden = item.isHidden ? ' hidden dimmed_text' : '';

        // All items weigh the same: with 8 in the course each gets 12.50 %. Feedback is rendered
        // with its own area, so that files it refers to can be resolved.
        return {
            itemname: {
                id: `row_${item.id}_${userId}`,
                class: `${level} item${hidden}`,
                colspan: maxdepth - depth - 1,
                celltype: 'th',
                content: nameOf(call, item),
            },
            ...valuesOf(course, grade?.grade, item.max, 100 / all),
            feedback: { class: 'feedback', content: grade?.feedback ? call.text(grade.feedback, grade.area) : '&nbsp;' },
        };
    });
    const total = totalOf(call, course, userId, category.items);

    // Column spans shrink with depth: with a maxdepth of 4, the course heading spans 4 and its
    // items 3, while an inner category has 3 and 2. The leader cell runs down beside the rows, so
    // 3 items need a rowspan of 5, counting heading and total. The large offset in the id of the
    // total row keeps it apart from item rows, which use the same prefix. The total is shown out
    // of 100, and its weight of 0 becomes a dash.
    return {
        heading: {
            itemname: {
                id: `cat_${category.id}_${userId}`,
                class: `${level} category`,
                colspan: maxdepth - depth,
                celltype: 'th',
                content: `<span><i class="icon fa fa-folder fa-fw"></i>${category.name}</span>`,
            },
            leader: { class: level, rowspan: items.length + 2, content: null },
        },
        items,
        total: {
            itemname: {
                id: `row_${category.id + 50_000_000}_${userId}`,
                class: `${level} total`,
                colspan: maxdepth - depth - 1,
                celltype: 'th',
                content: `<span><img class="icon" src="${call.url}/theme/image.php/i/agg_mean" alt="">${depth ? 'Category total' : 'Course total'}</span>`,
            },
            ...valuesOf(course, total, 100, 0),
            feedback: { class: 'feedback', content: '&nbsp;' },
        },
    };
}

export const gradereport_user_get_grades_table = fn(
    { courseid: int, userid: optional(int, 0), groupid: optional(int, 0) },
    (call, { courseid, userid }) => {
        // An id of 0 means the caller. It is settled before openGrades, which needs the real user.
        userid = userid || call.user.id;
        const course = openGrades(call, courseid, userid);
        const categories = categoriesOf(call, course);
        const all = categories.flatMap(({ items }) => items);
        // Inner categories take one more column, so the table is 4 deep with them and 3 without.
        const maxdepth = categories.length > 1 ? 4 : 3;
        // The first category stands for the course itself and the others lie inside it, so
        // categoriesOf must return at least one, in that order.
        const [main, ...others] = categories;
        // Only the heading and items of this result are used. Its total would cover just the items
        // directly in the course, so the last row is made by a second call that is given the items
        // of all categories.
        const rows = rowsOf(call, course, userid, main, 0, all.length, maxdepth);
        const { firstname, lastname } = call.site.users.get(userid)!;

        // The rows must come in reading order: course heading, its own items, each inner category
        // complete with its total, and the course total at the end.
        return {
            tables: [
                {
                    courseid,
                    userid,
                    userfullname: `${firstname} ${lastname}`,
                    maxdepth,
                    tabledata: [
                        rows.heading,
                        ...rows.items,
                        ...others.flatMap((category) => {
                            // The count of all items is passed on, not that of the category, so
                            // weights stay shares of the whole course.
                            const { heading, items, total } = rowsOf(call, course, userid, category, 1, all.length, maxdepth);

                            return [heading, ...items, total];
                        }),
                        rowsOf(call, course, userid, { ...main, items: all }, 0, all.length, maxdepth).total,
                    ],
                },
            ],
            warnings: [],
        };
    },
);

export const gradereport_user_get_grade_items = fn(
    { courseid: int, userid: optional(int, 0), groupid: optional(int, 0) },
    (call, { courseid, userid }) => {
        userid = userid || call.user.id;
        const course = openGrades(call, courseid, userid);
        // Categories are flattened here, and each item later reports the same categoryid, built
        // from the course.
        const items = categoriesOf(call, course).flatMap((category) => category.items);

        return {
            usergrades: [
                {
                    courseid,
                    userid,
                    gradeitems: items.flatMap((item) => {
                        const grade = gradeOf(call, course, userid, item);
                        // Stays undefined without a grade. A grade of 0 still gives 0 %, because
                        // the test is on the grade object and not on its number.
                        const percent = grade && (100 * grade.grade) / item.max;
                        // Fields that describe the activity are null for a manual item, except
                        // cmid, which is left undefined. Raw values are null where there is no
                        // grade, while the formatted ones show a dash.
                        const graded = {
                            id: item.id,
                            itemname: item.name,
                            itemtype: item.module ? 'mod' : 'manual',
                            itemmodule: item.module?.modname ?? null,
                            iteminstance: item.module?.instance ?? null,
                            itemnumber: item.module ? 0 : null,
                            cmid: item.module?.id,
                            categoryid: course.id * 100_000,
                            outcomeid: null,
                            scaleid: null,
                            locked: false,
                            graderaw: grade?.grade ?? null,
                            gradedatesubmitted: null,
                            gradedategraded: grade?.time ?? null,
                            gradehiddenbydate: false,
                            gradeneedsupdate: false,
                            gradeishidden: !!item.isHidden,
                            gradeislocked: false,
                            gradeisoverridden: false,
                            gradeformatted: grade ? points(grade.grade) : none,
                            grademin: 0,
                            grademax: item.max,
                            rangeformatted: `0&ndash;${item.max}`,
                            percentageformatted: percent === undefined ? none : `${points(percent)} %`,
                            feedback: grade?.feedback ? call.text(grade.feedback, grade.area) : '',
                            feedbackformat: 1,
                        };
                        // Only activities have outcomes attached in this way; an outcome added by
                        // hand is an item of its own.
                        const outcomes = item.module ? outcomesOf(call.site, item.module, userid) : [];

                        // One item can give several entries or none. A kept-back activity loses
                        // its grade entry but still lists its outcomes. Each outcome needs an id
                        // of its own, so its number is added in steps of ten million: item 12 with
                        // outcome number 2 becomes 20000012.
                        return [
                            ...(isKeptBack(call, item) ? [] : [graded]),
                            ...outcomes.map(({ id, name, number, chosen }) => ({
                                ...graded,
                                id: item.id + number * 10_000_000,
                                itemname: name,
                                itemnumber: number,
                                outcomeid: id,
                                gradeformatted: chosen ?? none,
                                feedback: '',
                            })),
                        ];
                    }),
                },
            ],
            warnings: [],
        };
    },
);

export const gradereport_user_view_grade_report = fn(
    { courseid: int, userid: optional(int, 0) },
    (call, { courseid, userid }) => {
        // Called for its checks alone; the course it returns is not needed.
        openGrades(call, courseid, userid || call.user.id);

        return { status: true, warnings: [] };
    },
);
