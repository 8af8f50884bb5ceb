import { SQLiteDB } from '@classes/sqlitedb';

/** Some databases take no more values in one statement. */
const MAX_ROWS_OF_A_LOOK = 900;

interface Look<Row> {
    keys: Set<string>;
    found: Promise<Map<string, Row>>;
}

/** Finds rows by their keys. Whoever asks at the same time, as for each file of a list, is answered by one look. */
export class CoreFilepoolRowFinder<Row extends object> {
    /** Looks into the accounts' databases that are about to begin. */
    private readonly looks = new Map<string, Look<Row>>();

    constructor(
        private readonly getDb: (siteId: string) => Promise<SQLiteDB>,
        private readonly table: string,
        private readonly keyField: keyof Row & string,
    ) {}

    async find(siteId: string, key: string): Promise<Row | undefined> {
        let look = this.looks.get(siteId);
        if (!look || look.keys.size >= MAX_ROWS_OF_A_LOOK) {
            const keys = new Set<string>();
            look = { keys, found: this.lookFor(siteId, keys).catch(() => new Map()) };
            this.looks.set(siteId, look);
        }
        look.keys.add(key);

        return (await look.found).get(key);
    }

    private async lookFor(siteId: string, keys: Set<string>): Promise<Map<string, Row>> {
        const db = await this.getDb(siteId).finally(() => {
            if (this.looks.get(siteId)?.keys === keys) {
                this.looks.delete(siteId);
            }
        });
        const rows = await db.getRecordsList<Row>(this.table, this.keyField, [...keys]);

        return new Map(rows.map((row) => [String(row[this.keyField]), row]));
    }
}
