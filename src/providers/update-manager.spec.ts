import { TestBed } from '@angular/core/testing';

import { CoreConfigConstants } from '@configconstants';
import { provideTesting } from '@testing/providers';

import { CoreConfigProvider } from './config';
import { CoreUpdateManagerProvider } from './update-manager';

describe('CoreUpdateManagerProvider', () => {
    let updates: CoreUpdateManagerProvider;
    let config: CoreConfigProvider;
    const migrate = vi.fn<() => Promise<void>>();
    const applied = () => config.get(CoreUpdateManagerProvider.VERSION_APPLIED, 'none');

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        updates = TestBed.inject(CoreUpdateManagerProvider);
        config = TestBed.inject(CoreConfigProvider);
        migrate.mockReset().mockResolvedValue();
        updates.registerMigration({ version: 3900, migrate });
    });

    it.each([
        ['a new installation', undefined, 0],
        ['an update past the version', 3830, 1],
        ['an update from the version on', 3900, 0],
        ['an older app over a newer one', 4000, 0],
    ])('on %s', async (_case, from, migrations) => {
        if (from) {
            await config.set(CoreUpdateManagerProvider.VERSION_APPLIED, from);
        }
        await updates.load();
        await updates.load();

        expect(migrate).toHaveBeenCalledTimes(migrations);
        await expect(applied()).resolves.toBe(CoreConfigConstants.versioncode);
    });

    it('notes nothing when a migration failed, or the last version cannot be read', async () => {
        await config.set(CoreUpdateManagerProvider.VERSION_APPLIED, 3830);

        migrate.mockRejectedValueOnce(new Error('No'));
        await updates.load();
        await expect(applied()).resolves.toBe(3830);

        vi.spyOn(config, 'has').mockRejectedValueOnce(new Error('Unreadable'));
        await updates.load();
        await expect(applied()).resolves.toBe(3830);

        await updates.load();
        expect(migrate).toHaveBeenCalledTimes(2);
        await expect(applied()).resolves.toBe(CoreConfigConstants.versioncode);
    });
});
