import { inject, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { replaceTags } from '@singletons/html/tags';

import {
    CORE_GRADES_COLUMNS,
    CoreGradesFormattedRow,
    CoreGradesFormattedTable,
    CoreGradesTable,
    CoreGradesTableServerRow,
} from './records';

/** The address of an activity's page inside the name of its grade item. */
const ACTIVITY_ADDRESS = /href="([^"]*\/mod\/[^/"]*\/[^."]*\.php[^"]*)"/;

/** Reads the grade report that the site renders. */
@Service()
export class CoreGradesReportFormat {
    protected readonly courseProvider = inject(CoreCourseProvider);

    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);

    formatGradesTable({ maxdepth, tabledata }: CoreGradesTable): CoreGradesFormattedTable {
        const rows = tabledata.map((row) => this.formatGradeRowForTable(row));
        const hasValue = ({ grade, percentage }: CoreGradesFormattedRow) => grade !== undefined || percentage !== undefined;
        // The columns of one row with a value are those of the table. Where there are only letters or comments, headings lack them.
        const reference = rows.find(hasValue) ?? (Object.assign({}, ...rows) as CoreGradesFormattedRow);
        const names = CORE_GRADES_COLUMNS.filter((name) => reference[name] !== undefined);
        const phoneValue = (['grade', 'percentage', 'lettergrade'] as const).find((name) => names.includes(name)) ?? names[1];

        return {
            columns: names.map((name) => ({
                name,
                colspan: name === 'gradeitem' ? maxdepth : 1,
                hiddenPhone: name !== 'gradeitem' && name !== phoneValue,
            })),
            rows,
        };
    }

    formatGradeRowForTable(serverRow: CoreGradesTableServerRow): CoreGradesFormattedRow {
        const row: CoreGradesFormattedRow = {};
        const { itemname, leader } = serverRow;
        if (hasContent(itemname)) {
            const classes = itemname.class ?? '';
            row.id = this.getItemId(itemname.id);
            row.colspan = itemname.colspan;
            row.rowspan = leader?.rowspan || 1;
            row.rowclass = (classes.includes('leveleven') ? 'even' : 'odd') + this.getStateClasses(classes);
        }

        return this.formatCells(row, serverRow, 'gradeitem');
    }

    /** A row that stands alone, without the table around it. */
    formatGradeRow(serverRow: CoreGradesTableServerRow): CoreGradesFormattedRow {
        const row: CoreGradesFormattedRow = {};
        const { itemname } = serverRow;
        if (hasContent(itemname)) {
            row.rowclass = this.getStateClasses(itemname.class ?? '');
            row.link = this.getModuleLink(itemname.content);
        }

        return this.formatCells(row, serverRow, 'itemname');
    }

    /** Finds out what kind of thing is graded, and its picture or icon, by what the site drew before the name. */
    setRowIcon(row: CoreGradesFormattedRow, itemName: string): CoreGradesFormattedRow {
        const html = itemName.replace('%2F', '/').replace('%2f', '/');
        const has = (...marks: string[]) => marks.some((mark) => html.includes(mark));
        if (has('/agg_mean')) {
            row.itemtype = 'agg_mean';
            row.image = 'assets/img/grades/agg_mean.png';
        } else if (has('/agg_sum')) {
            row.itemtype = 'agg_sum';
            row.image = 'assets/img/grades/agg_sum.png';
        } else if (has('/outcomes', 'fa-tasks')) {
            row.itemtype = 'outcome';
            row.icon = 'fa-tasks';
        } else if (has('i/folder', 'fa-folder')) {
            row.itemtype = 'category';
            row.icon = 'fa-folder';
        } else if (has('/manual_item', 'fa-square-o')) {
            row.itemtype = 'manual';
            row.icon = 'fa-square-o';
        } else if (has('/mod/')) {
            this.setActivityIcon(row, html);
        } else if ((row.rowspan ?? 0) > 1) {
            row.itemtype = 'category';
            row.icon = 'fa-folder';
        } else if (has('src=')) {
            row.itemtype = 'unknown';
            const [, image] = /src="([^"]*)"/.exec(html) ?? [];
            row.image = image && this.textUtils.decodeHTML(image);
        } else if (has('<i ')) {
            row.itemtype = 'unknown';
            row.icon = /<i class="(?:[^"]*?\s)?(fa-[a-z0-9-]+)/.exec(html)?.[1] ?? '';
        }

        return row;
    }

    /** The address of the activity that is graded, if it is one. */
    getModuleLink(itemName: string): string | undefined {
        const [, address] = ACTIVITY_ADDRESS.exec(itemName) ?? [];

        return address && this.textUtils.decodeHTML(address);
    }

    /** Gives the empty text for an item that the report does not have. */
    getGradesTableRow(table: Partial<CoreGradesTable>, gradeId: number): CoreGradesFormattedRow | '' {
        const found = table.tabledata?.find(({ itemname }) => this.getItemId(itemname?.id) === Number(gradeId));

        return found ? this.formatGradeRow(found) : '';
    }

    /** The rows of one activity, which may have several grades. */
    getModuleGradesTableRows(table: Partial<CoreGradesTable>, moduleId: number): CoreGradesFormattedRow[] {
        const isOfModule = ({ itemname }: CoreGradesTableServerRow): boolean => {
            const link = this.getModuleLink(itemname?.content ?? '');

            return !!link && Number(this.urlUtils.extractUrlParams(link)['id']) === Number(moduleId);
        };

        return (table.tabledata ?? []).filter(isOfModule).map((row) => this.formatGradeRow(row));
    }

    private setActivityIcon(row: CoreGradesFormattedRow, html: string): void {
        const [, name] = /mod\/([^/]*)\//.exec(html) ?? [];
        if (name === undefined) {
            return;
        }
        row.itemtype = 'mod';
        row.itemmodule = name;
        const [, image] = /<img\b[^<>]*?\ssrc="([^"]*)"/i.exec(html) ?? [];
        row.image = this.courseProvider.getModuleIconSrc(name, image && this.textUtils.decodeHTML(image));
    }

    private formatCells(
        row: CoreGradesFormattedRow,
        serverRow: CoreGradesTableServerRow,
        nameMember: 'gradeitem' | 'itemname',
    ): CoreGradesFormattedRow {
        for (const [column, cell] of Object.entries(serverRow)) {
            if (!hasContent(cell)) {
                continue;
            }
            const content = String(cell.content);
            if (column === 'itemname') {
                this.setRowIcon(row, content);
                row[nameMember] = this.formatName(content);
            } else if (column === 'leader' || isColumn(column)) {
                row[column] = content === '&nbsp;' ? '' : this.textUtils.replaceNewLines(content, '<br>').trim();
            }
        }

        return row;
    }

    /** The text of a name, with its lines as HTML. What the author escaped stays a text. */
    private formatName(content: string): string {
        const text = this.textUtils.decodeHTMLEntities(replaceTags(content.replace(/<\/span>/gi, '\n')));

        return this.textUtils.replaceNewLines(this.textUtils.escapeHTML(text.trim() && text), '<br>').trim();
    }

    private getStateClasses(classes: string): string {
        return ['hidden', 'dimmed_text'].map((name) => (classes.includes(name) ? ` ${name}` : '')).join('');
    }

    /** Headings have the id of their category, which is nothing that can be opened. */
    private getItemId(cellId = ''): number | undefined {
        const [, id] = /^row[^_]*_(\d+)/.exec(cellId) ?? [];

        return id ? Number(id) : undefined;
    }
}

function hasContent<Cell extends { content?: string | null }>(cell: Cell | null | undefined): cell is Cell & { content: string } {
    return cell?.content !== undefined && cell.content !== null;
}

function isColumn(name: string): name is (typeof CORE_GRADES_COLUMNS)[number] {
    return (CORE_GRADES_COLUMNS as readonly string[]).includes(name);
}
