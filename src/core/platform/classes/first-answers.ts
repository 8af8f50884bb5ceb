import type { SQLiteRequest, SQLiteResults } from './sqlite-messages';
import { whenFree } from './sqlite-stores';

/** What a statement gave; nothing for a database that was opened. */
type FirstResult = SQLiteResults['run' | 'open'];

/** What only workers know of a file. */
interface SyncFile {
    createSyncAccessHandle(): Promise<{ truncate(size: number): void; write(data: Uint8Array): number; close(): void }>;
}

type Ask = (request: SQLiteRequest) => Promise<unknown>;

const FILE = '.quenlark-first-answers';
/** What a start asks for is far less; more would take longer to read than to ask again. */
const MAX_SIZE = 2_000_000;
const MAX_REQUESTS = 300;

/** What gives the same when it is asked again, as long as nothing was written. */
const READ = /^(SELECT|CREATE TABLE IF NOT EXISTS) /;
/** A site's answer that is stored anew: whoever reads the one before it just now is no worse off than without a network. */
const SITE_ANSWER = /^INSERT OR REPLACE INTO wscache/;
const TABLE = /\b(?:FROM|JOIN|INTO|UPDATE|EXISTS)\s+(\w+)/gi;

export const isRead = ([, command, , runs]: SQLiteRequest): boolean => command === 'run' && runs.every(([sql]) => READ.test(sql));
/** Whether it stores what a site has answered. */
export const isSiteAnswer = ([, command, , runs]: SQLiteRequest): boolean =>
    command === 'run' && runs.some(([sql]) => SITE_ANSWER.test(sql));
const isWrite = (request: SQLiteRequest): boolean => request[1] === 'delete' || (request[1] === 'run' && !isRead(request));

/** All but the ids of rows that were inserted before. */
const contentOf = (result: unknown): string =>
    JSON.stringify((result as FirstResult)?.map(([columns, values]) => [columns, values]) ?? []);
const keyOf = ([, ...question]: SQLiteRequest): string => JSON.stringify(question);

/** The tables that a request is about, with the name of their database. */
function tablesOf([, , database, runs]: SQLiteRequest): string[] {
    return (runs ?? []).flatMap(([sql]) => [...sql.matchAll(TABLE)].map(([, table]) => `${database} ${table}`));
}

/**
 * Keeps what the databases answered when the app started, in a file of its own, so that the next start need not wait until the engine
 * is there: on a slow phone that takes longer than all the rest.
 *
 * The file is only there while it holds what the databases do: it goes before anything is written, and comes back once all is quiet.
 */
export class CoreFirstAnswers {
    /** What was asked since the app started, until the answers were first kept. */
    private readonly asked = new Map<string, SQLiteRequest>();
    private readonly written = new Set<string>();
    private answers?: Promise<Map<string, FirstResult> | undefined>;
    /** What was answered in place of the databases. */
    private readonly given = new Map<SQLiteRequest, FirstResult | undefined>();
    private isRecording = true;
    /** False once it is known that there is no file. */
    private mayBeKept = true;
    /** Whether the file holds what this tab has asked. */
    private isKept = false;

    /**
     * @param openRoot Gives the root of the browser's private file system; fails where there is none.
     * @param build Another one may read answers in another way.
     */
    constructor(
        private readonly openRoot: () => Promise<FileSystemDirectoryHandle>,
        private readonly build: string,
    ) {}

    /** Gives the answer of the last start, while the engine is not there yet. Only whoever has the databases may ask. */
    async find(request: SQLiteRequest): Promise<{ result: FirstResult | true } | undefined> {
        const answers = await (this.answers ??= this.read());
        this.record(request);
        if (!answers?.size) {
            return undefined;
        }
        if (request[1] === 'peek') {
            return { result: true };
        }
        const tables = tablesOf(request);
        const database = request[2]!;
        if (isWrite(request)) {
            if (!isSiteAnswer(request)) {
                (tables.length ? tables : [database]).forEach((name) => this.written.add(name));
            }

            return undefined;
        }
        const key = keyOf(request);
        if (!answers.has(key) || [database, ...tables].some((name) => this.written.has(name))) {
            return undefined;
        }
        const result = answers.get(key);
        this.given.set(request, result);

        return { result };
    }

    /** Whether the databases, now that they can be asked, say the same as was answered in their place. */
    async areTrue(ask: Ask): Promise<boolean> {
        try {
            for (const [request, result] of this.given) {
                if (contentOf(await ask(request)) !== contentOf(result)) {
                    return false;
                }
            }

            return true;
        } catch {
            return false;
        }
    }

    /** Whether they answer just now. */
    async areInUse(): Promise<boolean> {
        return !!(await this.answers)?.size;
    }

    /** Whether the last start has left any. */
    async areKept(): Promise<boolean> {
        return (await this.openRoot()).getFileHandle(FILE).then(
            () => true,
            () => false,
        );
    }

    /** From now on the engine answers. */
    end(): void {
        this.answers = Promise.resolve(undefined);
    }

    /** To be awaited before a request is carried out. */
    async prepare(request: SQLiteRequest): Promise<void> {
        if (this.mayBeKept && isWrite(request)) {
            await this.remove();
        }
    }

    async remove(): Promise<void> {
        const root = await this.openRoot().catch(() => undefined);
        // A tab that was just killed may still hold it.
        await whenFree(async () => root?.removeEntry(FILE)).catch((error: Error) => {
            if (error.name !== 'NotFoundError') {
                throw error;
            }
        });
        this.mayBeKept = false;
        this.isKept = false;
    }

    /** Another tab may have kept answers of its own meanwhile. */
    noteOtherTab(): void {
        this.mayBeKept = true;
    }

    /**
     * Keeps the answers, unless they still are.
     *
     * @param databases Those that are there. To ask another one would bring back what was deleted, maybe in another tab.
     */
    async keep(ask: Ask, databases: readonly string[]): Promise<void> {
        this.isRecording = false;
        if (this.isKept || !this.asked.size) {
            return;
        }
        const answers: [string, FirstResult][] = [];
        for (const [key, request] of this.asked) {
            if (!databases.includes(request[2]!)) {
                continue;
            }
            try {
                const result = (await ask(request)) as FirstResult;
                // The file is a text, so there is no place for other bytes.
                if (!result?.some(([, values]) => values.some((value) => value instanceof Uint8Array))) {
                    answers.push([key, result]);
                }
            } catch {
                // Whoever asks again gets the failure.
            }
        }
        const text = JSON.stringify([this.build, answers]);
        if (text.length <= MAX_SIZE) {
            const file = await (await this.openRoot()).getFileHandle(FILE, { create: true });
            this.mayBeKept = true;
            // A text that is cut off cannot be read, so the file need not change as a whole.
            const access = await (file as unknown as SyncFile).createSyncAccessHandle();
            try {
                access.truncate(0);
                access.write(new TextEncoder().encode(text));
            } finally {
                access.close();
            }
            this.isKept = true;
        }
    }

    private record(request: SQLiteRequest): void {
        if (this.isRecording && this.asked.size < MAX_REQUESTS && (request[1] === 'open' || isRead(request))) {
            this.asked.set(keyOf(request), request);
        }
    }

    private async read(): Promise<Map<string, FirstResult> | undefined> {
        try {
            const file = await (await this.openRoot()).getFileHandle(FILE);

            const [build, answers] = JSON.parse(await (await file.getFile()).text()) as [string, [string, FirstResult][]];

            return build === this.build ? new Map(answers) : undefined;
        } catch {
            return undefined;
        }
    }
}
