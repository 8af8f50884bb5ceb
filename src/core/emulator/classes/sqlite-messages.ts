import type { RunResult, StatementRun } from './sqlite-engine';

/** What the page asks of the worker that holds the databases. Lists in place of records: a batch may hold thousands. */
export type SQLiteRequest =
    | [id: number, command: 'open' | 'delete', database: string]
    | [id: number, command: 'run', database: string, runs: StatementRun[]]
    | [id: number, command: 'start' | 'pause' | 'resume'];

export type SQLiteAnswer =
    [id: number, results?: RunResult[]] | [id: number, results: undefined, errorMessage: string, failedSql: string | undefined];
