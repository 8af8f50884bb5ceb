import type { DatabaseFault } from '@device/databases';

import type { RunResult, StatementRun } from './sqlite-engine';

/** What the page asks of the worker that holds the databases. Lists in place of records: a batch may hold thousands. */
export type SQLiteRequest =
    | [id: number, command: 'warm' | 'open' | 'delete', database: string]
    | [id: number, command: 'run', database: string, runs: StatementRun[]]
    | [id: number, command: 'start' | 'peek' | 'pause' | 'resume' | 'list'];

export interface SQLiteFailure {
    message: string;
    sql?: string;
    fault?: DatabaseFault;
}

/** What each command gives. */
export interface SQLiteResults {
    warm: undefined;
    open: undefined;
    delete: undefined;
    run: RunResult[];
    /** Whether anything is kept once the page is closed. */
    start: boolean;
    /** Whether the answers of the last start are there, so that nobody need wait until this one is done. */
    peek: boolean;
    pause: undefined;
    resume: undefined;
    list: string[];
}

export type SQLiteAnswer = [id: number, result: SQLiteResults[keyof SQLiteResults] | undefined, failure?: SQLiteFailure];

/** Sent without being asked: a damaged database was replaced by what could be read of it. */
export interface SQLiteRescue {
    rescued: string;
    /** Whether the app runs on tables that are gone. */
    lacksTables: boolean;
}

/** Sent without being asked: what the app was told before the databases could be asked is wrong. */
export interface SQLiteRestart {
    mustRestart: true;
}
