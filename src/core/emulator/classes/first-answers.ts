import type { SQLiteRequest, SQLiteResults } from './sqlite-messages';

/** What a statement gave; nothing for a database that was opened. */
type FirstResult = SQLiteResults['run' | 'open'];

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
const keyOf = ([, ...question]: SQLiteRequest): string => JSON.stringify(question);

/** The tables that a request is about, with the name of their database. */
function tablesOf([, , database, runs]: SQLiteRequest): string[] {
    return (runs ?? [])
        .filter(([sql]) => !SITE_ANSWER.test(sql))
        .flatMap(([sql]) => [...sql.matchAll(TABLE)].map(([, table]) => `${database} ${table}`));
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
    private isRecording = true;
    /** False once it is known that there is no file. */
    private mayBeKept = true;
    /** Whether the file holds what this tab has asked. */
    private isKept = false;

    /** @param root Of the browser's private file system; fails where there is none. */
    constructor(private readonly root: Promise<FileSystemDirectoryHandle>) {
        root.catch(() => undefined);
    }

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
        if (!isRead(request)) {
            tables.forEach((table) => this.written.add(table));
        }
        const key = keyOf(request);

        return answers.has(key) && !tables.some((table) => this.written.has(table)) ? { result: answers.get(key) } : undefined;
    }

    /** Whether they answer just now. */
    async areInUse(): Promise<boolean> {
        return !!(await this.answers)?.size;
    }

    /** Whether the last start has left any. */
    async areKept(): Promise<boolean> {
        return (await this.root).getFileHandle(FILE).then(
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
        const isDeletion = request[1] === 'delete';
        if (isDeletion) {
            // To ask again would bring it back.
            for (const [key, [, , database]] of this.asked) {
                if (database === request[2]) {
                    this.asked.delete(key);
                }
            }
        }
        if (this.mayBeKept && (isDeletion || (request[1] === 'run' && !isRead(request)))) {
            await this.remove();
        }
    }

    async remove(): Promise<void> {
        const root = await this.root.catch(() => undefined);
        await root?.removeEntry(FILE).catch((error: Error) => {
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

    /** Keeps the answers, unless they still are. */
    async keep(ask: (request: SQLiteRequest) => Promise<unknown>): Promise<void> {
        this.isRecording = false;
        if (this.isKept || !this.asked.size) {
            return;
        }
        const answers: [string, FirstResult][] = [];
        for (const [key, request] of this.asked) {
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
        const text = JSON.stringify(answers);
        if (text.length <= MAX_SIZE) {
            // The file changes as a whole, when it is closed.
            const file = await (await this.root).getFileHandle(FILE, { create: true });
            const writable = await file.createWritable();
            await writable.write(text);
            this.mayBeKept = true;
            await writable.close();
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
            const file = await (await this.root).getFileHandle(FILE);

            return new Map(JSON.parse(await (await file.getFile()).text()) as [string, FirstResult][]);
        } catch {
            return undefined;
        }
    }
}
