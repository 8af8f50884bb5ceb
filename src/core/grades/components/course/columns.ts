import { CoreGradesColumnName, CoreGradesFormattedColumn } from '../../providers/records';
import type { CoreGradesShownRow } from './report';

/** A column of the report. Widths are in heights of a letter, since larger texts need more room. */
export interface CoreGradesShownColumn {
    name: CoreGradesColumnName;
    heading: string;
    /** Absent for the column that takes what room is left. */
    width?: number;
}

/** What a letter takes of its height, more or less; in a heading it is smaller. */
const LETTER = 0.7;
const HEADING_LETTER = 0.57;
/** What a column keeps free. */
const PADDING = 1.75;
const NARROWEST = 4;
const WIDEST = 10;
/** The least that columns of texts need, which wrap. */
const TEXT_WIDTHS: Partial<Record<CoreGradesColumnName, number>> = { gradeitem: 11, feedback: 9 };
const WIDEST_TABLE = 75;

/** Chooses the columns that there is room for: all of them, or a name and one value, and a tap on a row opens the rest. */
export function layOutColumns(
    columns: CoreGradesFormattedColumn[],
    rows: readonly CoreGradesShownRow[],
    getHeading: (name: CoreGradesColumnName) => string,
    room: number,
): CoreGradesShownColumn[] {
    const all = columns.map(({ name, hiddenPhone }) => {
        const heading = getHeading(name);

        return { name, heading, hiddenPhone, width: TEXT_WIDTHS[name] ?? getWidth(name, heading, rows) };
    });
    if (room < sumWidths(all)) {
        return all
            .filter(({ hiddenPhone }) => !hiddenPhone)
            .map(({ name, heading, width }) => ({
                name,
                heading,
                width: name === 'gradeitem' ? undefined : Math.min(width, 0.36 * room),
            }));
    }
    const left = Math.min(room, WIDEST_TABLE) - sumWidths(all.filter(({ name }) => !(name in TEXT_WIDTHS)));

    return all.map(({ name, heading, width }) => ({
        name,
        heading,
        width: name === 'gradeitem' ? undefined : name === 'feedback' ? 0.42 * left : width,
    }));
}

/** So wide that neither the heading nor a value is broken within a word. */
function getWidth(column: CoreGradesColumnName, heading: string, rows: readonly CoreGradesShownRow[]): number {
    const headingWidth = Math.max(...heading.split(' ').map((word) => word.length)) * HEADING_LETTER;
    const longestValue = rows.reduce((longest, { values }) => {
        const value = values.find((entry) => entry.column === column);

        return Math.max(longest, value?.text.length ?? 0);
    }, 0);

    return Math.min(WIDEST, Math.max(NARROWEST, Math.max(headingWidth, longestValue * LETTER) + PADDING));
}

const sumWidths = (columns: { width: number }[]): number => columns.reduce((sum, { width }) => sum + width, 0);
