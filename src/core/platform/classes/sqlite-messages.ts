import type { DatabaseFault } from '@device/databases';

import type { RunResult, StatementRun } from './sqlite-engine';

/** What the page asks of the worker that holds the databases. Lists in place of records: a batch may hold thousands. */
export type SQLiteRequest =
    | [id: number, command: 'warm' | 'open' | 'delete', database: string]
    | [id: number, command: 'run', database: string, runs: StatementRun[]]
    | [id: number, command: 'start' | 'peek' | 'pause' | 'resume' | 'list' | 'awake' | 'giveRoom' | 'findRoom'];

/** How tabs talk about who has the stored data. */
export const STORE_CHANNEL = 'quenlark-store';

export type StoreMessage =
    | { type: 'ask'; build: number }
    | { type: 'present' }
    | { type: 'claim' }
    /** The tab that has the data finishes what is under way. */
    | { type: 'releasing' }
    /** The tab that has the data does not react any more, but its worker has let go of the files. */
    | { type: 'freed' }
    /** Which one is open; empty if none is. */
    | { type: 'account'; siteId: string }
    /** One was added, deleted or logged out. */
    | { type: 'accounts' };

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
    awake: undefined;
    /** Whether there was any left. */
    giveRoom: boolean;
    /** Whether there is room for everything again. */
    findRoom: boolean;
}

export type SQLiteAnswer = [id: number, result: SQLiteResults[keyof SQLiteResults] | undefined, failure?: SQLiteFailure];

/** Sent without being asked: a damaged database was replaced by what could be read of it. */
export interface SQLiteRescue {
    rescued: string;
    /** Whether the app runs on tables that are gone. */
    lacksTables: boolean;
}

/** Sent without being asked: the device has room for small things only. */
export interface SQLiteFull {
    isFull: true;
}

/** Sent without being asked: what the app was told before the databases could be asked is wrong. */
export interface SQLiteRestart {
    mustRestart: true;
}

/** Sent without being asked, when another tab wants the files: whether the page still reacts, or that it did not and has lost them. */
export interface SQLiteCall {
    call: 'awake?' | 'taken';
}
