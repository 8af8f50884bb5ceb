import { TestBed } from '@angular/core/testing';

import { CoreAppProvider } from '@providers/app';
import { provideTesting } from '@testing/providers';

import { CoreAppSchema } from './schemas';

describe('Schemas of the app database', () => {
    let app: CoreAppProvider;

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        app = TestBed.inject(CoreAppProvider);
    });

    const schema = (version: number, migrate?: CoreAppSchema['migrate']): CoreAppSchema => ({
        name: 'Notes',
        version,
        tables: [{ name: 'notes', columns: [{ name: 'id', type: 'INTEGER', primaryKey: true }] }],
        migrate,
    });
    const installedVersion = () => app.getDB().getRecords('schema_versions', { name: 'Notes' }, '', 'version');

    it('migrates once for each new version, and never back', async () => {
        const from: number[] = [];
        for (const version of [1, 1, 3, 2]) {
            await app.createTablesFromSchema(schema(version, (_db, oldVersion) => void from.push(oldVersion)));
        }

        expect(from).toEqual([0, 1]);
        await expect(installedVersion()).resolves.toEqual([{ version: 3 }]);
        await expect(app.getDB().countRecords('notes')).resolves.toBe(0);
    });

    it('tries a failed migration again from the same version', async () => {
        await app.createTablesFromSchema(schema(1));
        const from: number[] = [];
        const failing = schema(2, async (_db, oldVersion) => {
            from.push(oldVersion);
            throw new Error('No');
        });

        await expect(app.createTablesFromSchema(failing)).rejects.toThrow('No');
        await expect(app.createTablesFromSchema(failing)).rejects.toThrow('No');
        expect(from).toEqual([1, 1]);
    });

    it('takes versions that cannot be read for a failure, not for a new database', async () => {
        await app.createTablesFromSchema(schema(1));
        const read = vi.spyOn(app.getDB(), 'getAllRecords').mockRejectedValueOnce(new Error('Unreadable'));
        const migrate = vi.fn();

        await expect(app.createTablesFromSchema(schema(2, migrate))).rejects.toThrow('Unreadable');
        expect(read).toHaveBeenCalled();
        expect(migrate).not.toHaveBeenCalled();
        await expect(installedVersion()).resolves.toEqual([{ version: 1 }]);
    });
});
