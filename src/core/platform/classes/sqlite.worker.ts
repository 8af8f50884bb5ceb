import initialise, { type Sqlite3Static } from '@sqlite.org/sqlite-wasm';

import type { DatabaseError, DatabaseFault } from '@device/databases';
import { fetchOnce, keepTrying } from '@singletons/fetch-once';

import { CoreFirstAnswers, isRead, isSiteAnswer } from './first-answers';
import { openPrivateFiles } from './private-files';
import { CoreReserve } from './reserve';
import { SQLiteConnection, StatementRun } from './sqlite-engine';
import {
    type SQLiteAnswer,
    type SQLiteCall,
    type SQLiteFull,
    type SQLiteRequest,
    type SQLiteRescue,
    type SQLiteRestart,
    type SQLiteResults,
    STORE_CHANNEL,
    type StoreMessage,
} from './sqlite-messages';
import { openStore, SQLiteStore } from './sqlite-stores';

/** Why the files failed last. The engine itself only says that they did. */
let lastFileError: Error | undefined;

/** How long nobody may have asked for anything before the first answers are kept, in milliseconds. */
const QUIET_TIME = 3000;

// The address changes with what is in here.
const firstAnswers = new CoreFirstAnswers(openPrivateFiles, self.location.pathname);
const reserve = new CoreReserve(openPrivateFiles);
/** Whether the device has room for everything. Nothing while that is not known yet. */
let hasRoom: boolean | undefined;
/** Whether the reserve was looked after since the files were opened here. */
let hasReserve = false;

let sqlite: Sqlite3Static | undefined;
let store: SQLiteStore;
/** Whether the files are open here. */
let isHere = false;
/** Whether the browser has closed the files by itself, and they are not open again yet. */
let areLost = false;
const connections = new Map<string, SQLiteConnection>();
const rescued = new Set<string>();

// Before anybody asks for it, unless the first answers are there. The files are opened only once they belong to this tab.
void firstAnswers
    .areKept()
    .catch(() => false)
    .then((areKept) => (areKept ? undefined : loadEngine().catch(() => undefined)));

/** How often the engine is asked for until people are told. A short tunnel should cost them no more than that. */
const ENGINE_TRIES = 5;

const loadEngine = fetchOnce(async (): Promise<Sqlite3Static> => {
    Object.assign(globalThis, {
        sqlite3ApiConfig: {
            // The engine's other storages need headers that a site may not send, and only complain here.
            disable: { vfs: { kvvfs: true, opfs: true, 'opfs-vfs': true, 'opfs-wl': true } },
            error: (...values: unknown[]) => (lastFileError = values.find((value) => value instanceof Error) ?? lastFileError),
        },
    });
    const options = { locateFile: () => self.name };
    const load = initialise as (options: { locateFile: () => string }) => Promise<Sqlite3Static>;

    return keepTrying(
        () => load(options),
        (_, tries) => tries === ENGINE_TRIES,
    );
});

/** Opens the files, once. */
const start = fetchOnce(async () => {
    sqlite = await loadEngine();
    store = await openStore(sqlite);
    isHere = store.isKept;
});

async function open(database: string): Promise<SQLiteConnection> {
    const known = connections.get(database);
    if (known) {
        return known;
    }
    const connection = new SQLiteConnection(sqlite!, await store.open(database));
    connections.set(database, connection);

    return connection;
}

/** Asked before anybody listens, so what is wrong with a database is left to be found, and told, when the app opens it. */
async function warm(database: string): Promise<void> {
    await start();
    if (store.getNames().includes(database)) {
        await open(database);
    }
}

function close(database: string): void {
    connections.get(database)?.close();
    connections.delete(database);
}

function pause(): void {
    [...connections.keys()].forEach(close);
    store.pause();
    isHere = false;
}

async function resume(): Promise<void> {
    if (isHere) {
        return;
    }
    hasRoom = undefined;
    hasReserve = false;
    firstAnswers.noteOtherTab();
    await store.resume();
    isHere = true;
}

/**
 * Whatever made the first answers wrong, such as a power cut or a damaged database: the app begins again without them, before it
 * writes anything that rests on them.
 */
async function checkFirstAnswers(): Promise<void> {
    if (!(await firstAnswers.areTrue(handle))) {
        await firstAnswers.remove();
        postMessage({ mustRestart: true } satisfies SQLiteRestart);
        await new Promise(() => undefined);
    }
}

/**
 * Browsers may close the files under the app, as that of iPhones when it ends its storage process while the phone is locked. What failed
 * for it was not done: they are opened again, as after another tab had them, and it is tried once more.
 */
async function handle(request: SQLiteRequest): Promise<SQLiteResults[keyof SQLiteResults]> {
    if (!areLost) {
        try {
            return await carryOut(request);
        } catch (error) {
            if (!(isHere || request[1] === 'resume') || !isFileError(error) || findFault(error)) {
                throw error;
            }
            areLost = true;
        }
    }
    pause();
    await resume();
    areLost = false;
    lastFileError = undefined;

    return carryOut(request);
}

async function carryOut(request: SQLiteRequest): Promise<SQLiteResults[keyof SQLiteResults]> {
    await firstAnswers.prepare(request);
    switch (request[1]) {
        case 'warm':
            await warm(request[2]).catch(() => undefined);
            break;
        case 'start':
            await start();
            await checkFirstAnswers();

            return store.isKept;
        case 'peek':
            return false;
        case 'open':
            await open(request[2]);
            break;
        case 'run':
            return run(await open(request[2]), request);
        case 'delete':
            close(request[2]);
            store.delete(request[2]);
            // It was that of an account, whose keys stood in another one.
            connections.forEach((connection) => connection.emptyLog());
            break;
        case 'list':
            return store.getNames();
        case 'giveRoom':
            hasRoom = false;

            return reserve.giveUp();
        case 'pause':
            pause();
            break;
        case 'resume':
            await resume();
            break;
    }

    return undefined;
}

/** What a site can be asked for again takes no more room from a full device, only that of older answers. */
async function run(connection: SQLiteConnection, request: SQLiteRequest): Promise<SQLiteResults['run']> {
    const runs = request[3] as StatementRun[];
    if (!isSiteAnswer(request) || (hasRoom ??= await reserve.isWhole())) {
        return connection.run(runs);
    }

    return connection.runInPlace(runs);
}

async function findRoom(): Promise<boolean> {
    hasRoom = await reserve.fill();
    if (!hasRoom) {
        postMessage({ isFull: true } satisfies SQLiteFull);
    }

    return hasRoom;
}

/** Writes again what found no room, as long as there is something to give up for it. */
async function handleWithReserve(request: SQLiteRequest): Promise<SQLiteResults[keyof SQLiteResults]> {
    for (let isFirst = true; ; isFirst = false) {
        try {
            return await handleWithRescue(request);
        } catch (error) {
            if (findFault(error) !== 'full') {
                throw error;
            }
            hasRoom = false;
            postMessage({ isFull: true } satisfies SQLiteFull);
            if (!(isFirst && emptyLogs())) {
                if (isSiteAnswer(request) || !(await reserve.giveUp())) {
                    throw error;
                }
                emptyLogs();
            }
            lastFileError = undefined;
        }
    }
}

/** Whether to give back the room of what was deleted. Where that has failed, the next start tries again. */
let givesBack = true;

async function giveBack(): Promise<void> {
    // It takes some room first.
    if (givesBack && store?.isKept && (hasRoom ??= await reserve.isWhole())) {
        try {
            connections.forEach((connection) => connection.giveBack());
        } catch {
            givesBack = false;
        }
    }
}

/** What stands in the logs takes room twice. Gives whether all of it fitted into the databases. */
function emptyLogs(): boolean {
    try {
        connections.forEach((connection) => connection.emptyLog());

        return true;
    } catch {
        return false;
    }
}

/** Goes on with what can be read, if a database turns out to be damaged. */
async function handleWithRescue(request: SQLiteRequest): Promise<SQLiteResults[keyof SQLiteResults]> {
    try {
        return await handle(request);
    } catch (error) {
        const [, command, database] = request;
        if (findFault(error) !== 'damaged' || database === undefined || rescued.has(database)) {
            throw error;
        }
        rescued.add(database);
        close(database);
        await firstAnswers.remove();
        const isWhole = store.rescue(database);
        postMessage({ rescued: database, lacksTables: !isWhole && command !== 'open' } satisfies SQLiteRescue);

        return handle(request);
    }
}

function findResultCode(error: unknown): number {
    const { resultCode = 0 } = ((error as Error).cause ?? error) as { resultCode?: number };

    return resultCode & 0xff;
}

/** Whether the engine could not use the files, or the browser has failed by itself. */
function isFileError(error: unknown): boolean {
    const { SQLITE_IOERR, SQLITE_CANTOPEN } = sqlite!.capi;
    const code = findResultCode(error);

    return code === SQLITE_IOERR || code === SQLITE_CANTOPEN || ((error as Error).cause ?? error) instanceof DOMException;
}

function findFault(error: unknown): DatabaseFault | undefined {
    if (!sqlite) {
        // The engine itself could not be fetched.
        return undefined;
    }
    const { SQLITE_CORRUPT, SQLITE_NOTADB, SQLITE_FULL, SQLITE_IOERR, SQLITE_CANTOPEN } = sqlite.capi;

    switch (findResultCode(error)) {
        case SQLITE_CORRUPT:
        case SQLITE_NOTADB:
            return 'damaged';
        case SQLITE_FULL:
            return 'full';
        case SQLITE_IOERR:
        case SQLITE_CANTOPEN:
            // Browsers refuse to write; the system's own limit shows in writing less than was asked for, or in no file to be had.
            return lastFileError?.name === 'QuotaExceededError' || /write\(\)|pool is full/.test(lastFileError?.message ?? '')
                ? 'full'
                : undefined;
        default:
            return (error as Error).name === 'QuotaExceededError' ? 'full' : undefined;
    }
}

/** Requests are answered one after the other, in the order in which they came. */
let queue: Promise<void> = Promise.resolve();

async function answer(request: SQLiteRequest): Promise<void> {
    let reply: SQLiteAnswer;
    lastFileError = undefined;
    try {
        reply = [request[0], await handleWithReserve(request)];
    } catch (error) {
        const { message, sql } = error as DatabaseError;
        reply = [request[0], undefined, { message, sql, fault: findFault(error) }];
    }
    postMessage(reply);
    firstAnswers.end();
}

let quiet: ReturnType<typeof setTimeout> | undefined;

/** Keeps the first answers once nobody asks for anything, if the databases are still here. */
function keepWhenQuiet(command: SQLiteRequest[1]): void {
    clearTimeout(quiet);
    if (command !== 'pause') {
        quiet = setTimeout(() => {
            // What is in memory is gone at the next start, and so must be the answers.
            queue = queue
                .then(() => (store?.isKept ? firstAnswers.keep(handle, store.getNames()) : undefined))
                .catch(() => undefined)
                .then(giveBack);
            if (!hasReserve && store?.isKept) {
                hasReserve = true;
                // Nobody who asks for something meanwhile waits for it.
                void findRoom();
            }
        }, QUIET_TIME);
    }
}

/** How long what can wait does so after the last question of the first screen, and in all, in milliseconds. */
const PATIENCE = 500;
const LONGEST_WAIT = 5000;

/**
 * What needs the engine, but can wait: to start it takes a slow phone a second, in which the first screen could stand. Whoever writes
 * is told that it is done when it is.
 */
const held: SQLiteRequest[] = [];
let heldSince = 0;
let patience: ReturnType<typeof setTimeout> | undefined;

function letGo(): void {
    clearTimeout(patience);
    for (const request of held.splice(0)) {
        queue = queue.then(() => answer(request));
    }
}

function letGoLater(): void {
    clearTimeout(patience);
    patience = setTimeout(letGo, Math.max(0, Math.min(PATIENCE, heldSince + LONGEST_WAIT - performance.now())));
}

function canWait(request: SQLiteRequest): boolean {
    return request[1] === 'warm' || request[1] === 'start' || (request[1] === 'run' && !isRead(request));
}

let received: Promise<void> = Promise.resolve();

/** How long a page may be silent when another tab wants the files, in seconds. */
const SILENCE = 5;

/** Runs while it is being found out whether the page still reacts. */
let silence: ReturnType<typeof setInterval> | undefined;
/** What the page asked after it had lost the files. Filled only then. */
let late: SQLiteRequest[] | undefined;

// A page that hangs, for whatever reason, hands nothing over. Its worker still can.
const channel = new BroadcastChannel(STORE_CHANNEL);
channel.onmessage = ({ data }: MessageEvent<StoreMessage>) => {
    if (data.type !== 'claim' || !isHere || silence) {
        return;
    }
    postMessage({ call: 'awake?' } satisfies SQLiteCall);
    let seconds = 0;
    silence = setInterval(() => {
        if (++seconds >= SILENCE) {
            endSilence();
            late = [];
            letGo();
            queue = queue.then(() => {
                pause();
                postMessage({ call: 'taken' } satisfies SQLiteCall);
                channel.postMessage({ type: 'freed' } satisfies StoreMessage);
            });
        }
    }, 1000);
};

function endSilence(): void {
    clearInterval(silence);
    silence = undefined;
}

addEventListener('message', ({ data }: MessageEvent<SQLiteRequest>) => {
    endSilence();
    if (data[1] === 'awake') {
        return;
    }
    if (late && data[1] === 'pause') {
        postMessage([data[0], undefined] satisfies SQLiteAnswer);

        return;
    }
    if (late && data[1] !== 'resume') {
        late.push(data);

        return;
    }
    const waiting = late?.splice(0) ?? [];
    late = undefined;
    [data, ...waiting].forEach(receive);
});

function receive(data: SQLiteRequest): void {
    if (data[1] === 'findRoom') {
        // Nobody who asks for something else waits for it.
        void findRoom().then((result) => postMessage([data[0], result] satisfies SQLiteAnswer));

        return;
    }
    received = received.then(async () => {
        const early = await firstAnswers.find(data);
        if (early) {
            postMessage([data[0], early.result]);
        } else if (canWait(data) && (await firstAnswers.areInUse())) {
            heldSince = held.length ? heldSince : performance.now();
            held.push(data);
        } else {
            letGo();
            queue = queue.then(() => answer(data));
        }
        if (held.length) {
            letGoLater();
        }
        keepWhenQuiet(data[1]);
    });
}
