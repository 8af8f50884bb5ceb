import type { SQLiteDB, SQLiteDBResultSet, SQLiteDBStatement } from './sqlitedb';

/** Statements that belong together, and who waits for them. */
interface StatementPart {
    statements: readonly SQLiteDBStatement[];
    answer: PromiseWithResolvers<SQLiteDBResultSet[]>;
}

/** What waits for the next run, in databases where one is under way. */
const waiting = new WeakMap<SQLiteDB, StatementPart[]>();

/**
 * As `executeBatch` of the database, in one transaction with all that is asked in this way while the last one is under way: for small
 * things that come by the hundred, since each question takes its time. What is asked in another way may overtake it.
 */
export function executeTogether(db: SQLiteDB, statements: readonly SQLiteDBStatement[]): Promise<SQLiteDBResultSet[]> {
    const part = { statements, answer: Promise.withResolvers<SQLiteDBResultSet[]>() };
    const others = waiting.get(db);
    if (others) {
        others.push(part);
    } else {
        void run(db, [part]);
    }

    return part.answer.promise;
}

async function run(db: SQLiteDB, first: StatementPart[]): Promise<void> {
    for (let parts = first; parts.length; parts = waiting.get(db)!) {
        waiting.set(db, []);
        try {
            const results = await db.executeBatch(parts.flatMap((part) => part.statements));
            let start = 0;
            for (const { statements, answer } of parts) {
                answer.resolve(results.slice(start, (start += statements.length)));
            }
        } catch {
            // None has taken effect, and the others must not suffer from the one that is at fault.
            await Promise.all(
                parts.map(({ statements, answer }) => db.executeBatch(statements).then(answer.resolve, answer.reject)),
            );
        }
    }
    waiting.delete(db);
}
