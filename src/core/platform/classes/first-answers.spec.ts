import { CoreFirstAnswers } from './first-answers';
import type { SQLiteRequest } from './sqlite-messages';

/** A folder in memory, as far as it is used here. */
class TestFolder {
    readonly files = new Map<string, string>();

    async getFileHandle(name: string, { create = false } = {}) {
        if (!create && !this.files.has(name)) {
            throw new DOMException('', 'NotFoundError');
        }

        return {
            getFile: async () => ({ text: async () => this.files.get(name)! }),
            createSyncAccessHandle: async () => ({
                truncate: () => this.files.set(name, ''),
                write: (data: Uint8Array) => this.files.set(name, new TextDecoder().decode(data)),
                close: () => undefined,
            }),
        };
    }

    async removeEntry(name: string): Promise<void> {
        if (!this.files.delete(name)) {
            throw new DOMException('', 'NotFoundError');
        }
    }
}

describe('CoreFirstAnswers', () => {
    let folder: TestFolder;
    const start = (build = 'a') => new CoreFirstAnswers(async () => folder as unknown as FileSystemDirectoryHandle, build);
    const run = (sql: string, ...params: (string | Uint8Array)[]): SQLiteRequest => [7, 'run', 'App', [[sql, 1, params]]];
    const sites = run('SELECT * FROM sites WHERE id = ?', 'a');
    const settings = run('SELECT * FROM settings');
    const siteAnswer = run('SELECT * FROM wscache_2 WHERE id = ?', 'a');
    const row = (value: string | Uint8Array) => [[['value'], [value], [1], [0]]];

    beforeEach(async () => {
        folder = new TestFolder();
        const first = start();
        for (const request of [
            [1, 'open', 'App'],
            sites,
            settings,
            siteAnswer,
            run('SELECT * FROM pictures'),
        ] as SQLiteRequest[]) {
            expect(await first.find(request)).toBeUndefined();
        }
        await first.keep(
            async ([, command, , runs]) =>
                command === 'open' ? undefined : row(/pictures/.test(runs![0][0]) ? new Uint8Array(2) : runs![0][0]),
            ['App'],
        );
    });

    it('gives at the next start what the databases answered, until something is written there', async () => {
        const answers = start();
        expect(await answers.find([1, 'peek'])).toEqual({ result: true });
        expect(await answers.find([2, 'open', 'App'])).toBeDefined();
        expect(await answers.find(sites)).toEqual({ result: row('SELECT * FROM sites WHERE id = ?') });
        expect(await answers.find(run('SELECT * FROM sites WHERE id = ?', 'b'))).toBeUndefined();
        expect(await answers.find(run('SELECT * FROM pictures'))).toBeUndefined();

        const store = run('DELETE FROM wscache_2 WHERE key = ?', 'written:b');
        store[3]!.push(['INSERT OR REPLACE INTO wscache_2 (id) VALUES (?)', 1, ['b']]);
        expect(await answers.find(store)).toBeUndefined();
        expect(await answers.find(siteAnswer)).toBeDefined();
        expect(await answers.find(run('DELETE FROM sites'))).toBeUndefined();
        expect(await answers.find(sites)).toBeUndefined();
        expect(await answers.find(settings)).toBeDefined();

        answers.end();
        expect(await answers.find(settings)).toBeUndefined();
    });

    it('gives nothing of a database that is being deleted, nor what another build has kept', async () => {
        const answers = start();
        await answers.find([1, 'delete', 'App']);
        expect(await answers.find(sites)).toBeUndefined();
        expect(await start('b').find(sites)).toBeUndefined();
    });

    it('asks nothing of a database that was deleted since, which would bring it back', async () => {
        const answers = start();
        await answers.find(sites);
        await answers.find([1, 'open', 'Other']);
        const asked: SQLiteRequest[] = [];
        await answers.keep(async (request) => void asked.push(request), ['Other']);
        expect(asked).toEqual([[1, 'open', 'Other']]);
    });

    it('finds out when the databases say something else than it did', async () => {
        const answers = start();
        await answers.find([1, 'open', 'App']);
        await answers.find(settings);
        const areTrue = (value: string) =>
            answers.areTrue(async ([, command]) => (command === 'open' ? undefined : [[['value'], [value], [1], [5]]]));
        expect(await areTrue('SELECT * FROM settings')).toBe(true);
        expect(await areTrue('other')).toBe(false);
        expect(await answers.areTrue(() => Promise.reject(new Error('damaged')))).toBe(false);
    });

    it('has nothing kept by the time that something is written, whoever kept it', async () => {
        const answers = start();
        await answers.prepare(sites);
        expect(folder.files.size).toBe(1);
        await answers.prepare(run('UPDATE settings SET value = ?', 'x'));
        expect(folder.files.size).toBe(0);

        folder.files.set('.quenlark-first-answers', '[]');
        answers.noteOtherTab();
        await answers.prepare([3, 'delete', 'App']);
        expect(folder.files.size).toBe(0);
        expect(await start().find(sites)).toBeUndefined();
    });
});
