/** A cell of the grade report, as the site renders it. */
export interface CoreGradesTableCell {
    /** HTML. */
    content?: string | null;
    class?: string;
    /** Of an item's name: holds the id of the item. */
    id?: string;
    colspan?: number;
    rowspan?: number;
}

/** A row of the report, by column. */
export type CoreGradesTableServerRow = Record<string, CoreGradesTableCell | null>;

/** The grade report of one user in one course. */
export interface CoreGradesTable {
    courseid?: number;
    userid?: number;
    userfullname?: string;
    /** How deep categories lie in each other. */
    maxdepth: number;
    tabledata: CoreGradesTableServerRow[];
}

/** What a user reached in one thing that is graded. What else the site sends passes through. */
export interface CoreGradesItem {
    id: number;
    itemname?: string | null;
    itemtype?: string;
    itemmodule?: string | null;
    iteminstance?: number;
    itemnumber?: number | null;
    /** Course module of the activity that is graded. */
    cmid?: number;
    scaleid?: number | null;
    outcomeid?: number | null;
    categoryid?: number | null;
    gradeformatted?: string;
    graderaw?: number | null;
    /** Seconds. */
    gradedategraded?: number | null;
    gradedatesubmitted?: number | null;
    gradeislocked?: boolean;
    gradeisoverridden?: boolean;
    gradehiddenbydate?: boolean;
    gradeneedsupdate?: boolean;
    gradeishidden?: boolean;
    grademin?: number;
    grademax?: number;
    rangeformatted?: string;
    percentageformatted?: string;
    lettergradeformatted?: string;
    weightformatted?: string;
    /** HTML. */
    feedback?: string;
    feedbackformat?: number;
}

/** What a user reached in a whole course. */
export interface CoreGradesCourseGrade {
    courseid: number;
    /** As the site writes it. */
    grade?: string;
    rawgrade?: string | null;
    rank?: number | null;
    /** Added by the app. */
    courseFullName?: string;
}

/** The columns of the report in the order in which they are shown. */
export const CORE_GRADES_COLUMNS = [
    'gradeitem',
    'weight',
    'grade',
    'range',
    'percentage',
    'lettergrade',
    'rank',
    'average',
    'feedback',
    'contributiontocoursetotal',
] as const;

export type CoreGradesColumnName = (typeof CORE_GRADES_COLUMNS)[number];

export type CoreGradesItemType = 'agg_mean' | 'agg_sum' | 'outcome' | 'category' | 'manual' | 'mod' | 'unknown';

/** A row of the report that is ready to be shown. Its values are HTML; one that the site left empty is absent. */
export type CoreGradesFormattedRow = {
    [Column in CoreGradesColumnName]?: string;
} & {
    leader?: string;
    /** Of the grade item, in rows of the table. */
    id?: number;
    colspan?: number;
    rowspan?: number;
    /** Classes, such as "odd hidden dimmed_text". */
    rowclass?: string;
    itemtype?: CoreGradesItemType;
    /** The type of activity. */
    itemmodule?: string;
    /** Address of the item's picture. */
    image?: string;
    /** Or the name of its icon. */
    icon?: string;
    /** The item's name in a row that stands alone. */
    itemname?: string;
    /** Address of the item's activity. */
    link?: string;
};

/** A grade of one activity: an item of the site, or a row of the report where the site has no items. */
export type CoreGradesModuleGrade = Omit<Partial<CoreGradesItem>, 'itemname' | 'itemtype' | 'itemmodule'> &
    Omit<CoreGradesFormattedRow, 'itemtype' | 'itemmodule'> & { itemtype?: string; itemmodule?: string | null };

export interface CoreGradesFormattedColumn {
    name: CoreGradesColumnName;
    colspan: number;
    /** Whether there is no room for it on a phone. */
    hiddenPhone: boolean;
}

export interface CoreGradesFormattedTable {
    columns: CoreGradesFormattedColumn[];
    rows: CoreGradesFormattedRow[];
}

/** One of the grades that can be given. */
export interface CoreGradesMenuItem {
    label: string;
    value: number | string;
}
