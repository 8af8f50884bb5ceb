import type { SQLiteDBColumnSchema, SQLiteDBForeignKeySchema, SQLiteDBTableSchema } from './schemas';

/** Flags are stored as 1 and 0, structures as JSON text. */
export type SQLiteDBValue = string | number | null;

/** Any record or interface whose fields are all values of the database; absent ones are left out. */
export type SQLiteDBFields<T> = { [K in keyof T]?: SQLiteDBValue };

export type SQLiteDBRecord = Record<string, SQLiteDBValue>;

/** The values that rows must have; null and absent ones look for NULL. */
export type SQLiteDBConditions = Readonly<Record<string, SQLiteDBValue | undefined>>;

/** SQL text with the values of its placeholders. */
export type SQLiteDBQuery = [sql: string, params: SQLiteDBValue[]];

const IDENTIFIER = /^[A-Za-z_][A-Za-z0-9_]*$/;

/** Names cannot be bound as parameters, so nothing but a plain name may get into the SQL. */
export function checkName(name: string): string {
    if (!IDENTIFIER.test(name)) {
        throw new Error(`'${name}' is not a name of a table or column.`);
    }

    return name;
}

function placeholders(count: number): string {
    return Array(count).fill('?').join(',');
}

/** Makes the SQL that a database runs. Nothing here needs the database itself. */
export class SQLiteQueries {
    buildCreateTableSql(
        name: string,
        columns: readonly SQLiteDBColumnSchema[],
        primaryKeys?: readonly string[],
        uniqueKeys?: readonly (readonly string[])[],
        foreignKeys?: readonly SQLiteDBForeignKeySchema[],
        tableCheck?: string,
    ): string {
        const names = (list: readonly string[]) => list.map(checkName).join(', ');
        const parts = columns.map((column) => this.buildColumnSql(column));

        if (primaryKeys?.length) {
            parts.push(`PRIMARY KEY (${names(primaryKeys)})`);
        }
        for (const key of uniqueKeys ?? []) {
            if (key.length) {
                parts.push(`UNIQUE (${names(key)})`);
            }
        }
        if (tableCheck) {
            parts.push(`CHECK (${tableCheck})`);
        }
        for (const key of foreignKeys ?? []) {
            if (key.columns?.length) {
                const foreign = key.foreignColumns?.length ? `(${names(key.foreignColumns)})` : '';
                const actions = key.actions ? ` ${key.actions}` : '';
                parts.push(`FOREIGN KEY (${names(key.columns)}) REFERENCES ${checkName(key.table)} ${foreign}${actions}`);
            }
        }

        return `CREATE TABLE IF NOT EXISTS ${checkName(name)} (${parts.join(', ')})`;
    }

    /**
     * SQL to put behind a column name and a blank.
     *
     * @param onEmptyItems What an empty list means: false gives no SQL, null looks for NULL, anything else for that value.
     */
    getInOrEqual(
        items: SQLiteDBValue | readonly SQLiteDBValue[],
        equal = true,
        onEmptyItems: SQLiteDBValue | boolean = false,
    ): SQLiteDBQuery {
        let list = Array.isArray(items) ? (items as readonly SQLiteDBValue[]) : [items as SQLiteDBValue];
        if (!list.length) {
            if (onEmptyItems === false) {
                return ['', []];
            }
            if (onEmptyItems === null) {
                return [equal ? ' IS NULL' : ' IS NOT NULL', []];
            }
            list = [onEmptyItems === true ? 1 : onEmptyItems];
        }

        if (list.length === 1) {
            return [equal ? '= ?' : '<> ?', [...list]];
        }

        return [`${equal ? '' : 'NOT '}IN (${placeholders(list.length)})`, [...list]];
    }

    whereClause(conditions?: SQLiteDBConditions): SQLiteDBQuery {
        const params: SQLiteDBValue[] = [];
        const parts = Object.entries(conditions ?? {}).map(([field, value]) => {
            checkName(field);
            if (value === null || value === undefined) {
                return `${field} IS NULL`;
            }
            params.push(value);

            return `${field} = ?`;
        });

        return [parts.join(' AND ') || '1 = 1', params];
    }

    whereClauseList(field: string, values?: readonly (SQLiteDBValue | boolean | undefined)[]): SQLiteDBQuery {
        if (!values?.length) {
            return ['1 = 2', []];
        }

        checkName(field);
        const present = values.filter((value) => value !== null && value !== undefined);
        const params = present.map((value) => (typeof value === 'boolean' ? Number(value) : value));
        const parts = present.length < values.length ? [`${field} IS NULL`] : [];
        if (params.length) {
            parts.push(params.length === 1 ? `${field} = ?` : `${field} IN (${placeholders(params.length)})`);
        }

        return [parts.join(' OR '), params];
    }

    normaliseLimitFromNum(limitFrom?: number | string | null, limitNum?: number | string | null): [number, number] {
        const normalise = (value?: number | string | null) => Math.max(0, parseInt(String(value ?? 0), 10) || 0);

        return [normalise(limitFrom), normalise(limitNum)];
    }

    getSqlInsertQuery<T extends SQLiteDBFields<T>>(table: string, data: T): SQLiteDBQuery {
        this.formatDataToInsert(data);
        const fields = Object.keys(data).map(checkName);

        return [
            `INSERT OR REPLACE INTO ${checkName(table)} (${fields.join(',')}) VALUES (${placeholders(fields.length)})`,
            Object.values<SQLiteDBValue>(data as SQLiteDBRecord),
        ];
    }

    /** Takes the absent fields out of the caller's own record, which may then serve as the conditions that find the new row. */
    formatDataToInsert<T extends SQLiteDBFields<T>>(data: T): void {
        for (const field in data) {
            if (data[field] === undefined) {
                delete data[field];
            }
        }
    }

    protected buildTableSql(table: SQLiteDBTableSchema): string {
        return this.buildCreateTableSql(
            table.name,
            table.columns,
            table.primaryKeys,
            table.uniqueKeys,
            table.foreignKeys,
            table.tableCheck,
        );
    }

    private buildColumnSql(column: SQLiteDBColumnSchema): string {
        return [
            column.name && checkName(column.name),
            column.type,
            column.primaryKey && `PRIMARY KEY${column.autoIncrement ? ' AUTOINCREMENT' : ''}`,
            column.notNull && 'NOT NULL',
            column.unique && 'UNIQUE',
            column.check && `CHECK (${column.check})`,
            column.default !== undefined && `DEFAULT ${column.default}`,
        ]
            .filter(Boolean)
            .join(' ');
    }
}
