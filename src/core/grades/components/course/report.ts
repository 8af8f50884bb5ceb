import type { CoreTextUtilsProvider } from '@providers/utils/text';

import type { CoreGradesColumnName, CoreGradesFormattedRow, CoreGradesFormattedTable } from '../../providers/records';

/** A value as the report shows it: most are plain texts, and a report of hundreds of rows owes its speed to that. */
export interface CoreGradesShownValue {
    column: CoreGradesColumnName;
    text: string;
    /** In place of the text where that would not say it, such as a formula. */
    html?: string;
    /** Address of the first picture. */
    picture?: string;
}

/** A line of the report. */
export interface CoreGradesShownRow {
    row: CoreGradesFormattedRow;
    name: string;
    /** In how many categories it lies. */
    depth: number;
    isHeading: boolean;
    isTotal: boolean;
    isHidden: boolean;
    values: CoreGradesShownValue[];
}

/** What a plain text cannot say: drawings, tables, players, formulas, marks of filters. */
const RICH = /<(?:video|audio|iframe|object|embed|svg|math|table)\b|\$\$|\\[([]|\{/i;

export function toShownRows(table: CoreGradesFormattedTable, textUtils: CoreTextUtilsProvider): CoreGradesShownRow[] {
    const { columns } = table;
    // Sites leave an empty row for what they keep back.
    const rows = table.rows.filter(({ gradeitem }) => gradeitem !== undefined);
    const values = columns.filter(({ name }) => name !== 'gradeitem');
    // Many cells say the same, such as from what to what grades go, and reading HTML takes time.
    const known = new Map<string, Omit<CoreGradesShownValue, 'column'>>();
    const read = (html: string): Omit<CoreGradesShownValue, 'column'> => {
        const value = known.get(html) ?? readValue(html, textUtils);
        known.set(html, value);

        return value;
    };
    const width = columns.find(({ name }) => name === 'gradeitem')?.colspan ?? 1;

    return rows.map((row) => ({
        row,
        name: textUtils.toLine(row.gradeitem ?? ''),
        // The site leaves out one column of the name for each category around it.
        depth: Math.max(0, width - (Number(row.colspan) || width)),
        isHeading: row.itemtype === 'category' && !row.grade && !row.percentage,
        isTotal: row.itemtype === 'agg_mean' || row.itemtype === 'agg_sum',
        isHidden: /hidden|dimmed_text/.test(row.rowclass ?? ''),
        values: values.map(({ name: column }) => ({ column, ...read(row[column] ?? '') })),
    }));
}

function readValue(html: string, textUtils: CoreTextUtilsProvider): Omit<CoreGradesShownValue, 'column'> {
    const value: Omit<CoreGradesShownValue, 'column'> = { text: textUtils.toLine(html) };
    if (RICH.test(html)) {
        value.html = html;
    } else if (/<img\b/i.test(html)) {
        value.picture = textUtils.convertToElement(html).querySelector('img')?.getAttribute('src') ?? undefined;
    }

    return value;
}
