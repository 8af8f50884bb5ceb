import { inject, Service } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreConfigProvider } from './config';
import { CoreInitDelegate, CoreInitHandler } from './init';
import { CoreLoggerProvider } from './logger';

/** Work that is needed once, when the app is updated to a version or past it. */
export interface CoreUpdateMigration {
    /** Code of the first version that needs it done: 3900 is 3.9.0. */
    version: number;
    migrate(): Promise<unknown>;
}

/** Does what an update of the app requires, at the first start of the new version. */
@Service()
export class CoreUpdateManagerProvider implements CoreInitHandler {
    static readonly VERSION_APPLIED = 'version_applied';

    readonly name = 'CoreUpdateManager';
    readonly priority = CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 300;
    readonly blocking = true;

    private readonly config = inject(CoreConfigProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreUpdateManagerProvider');
    private readonly migrations: CoreUpdateMigration[] = [];

    /** Adds a feature's migration. Only those registered while the app is being built are run. */
    registerMigration(migration: CoreUpdateMigration): void {
        this.migrations.push(migration);
    }

    /** Never fails: what could not be done is done at the next start. */
    async load(): Promise<void> {
        const versionCode = CoreConfigConstants.versioncode;
        let versionApplied: number | undefined;

        try {
            // A new installation has no setting. A setting that cannot be read is another matter: counting it as new would
            // skip the migrations and then note them as done.
            const stored = this.config.get<number>(CoreUpdateManagerProvider.VERSION_APPLIED);
            stored.catch(() => undefined);
            versionApplied = (await this.config.has(CoreUpdateManagerProvider.VERSION_APPLIED)) ? await stored : 0;
            if (versionApplied === versionCode) {
                return;
            }
            await this.runMigrations(versionApplied, versionCode);
            await this.config.set(CoreUpdateManagerProvider.VERSION_APPLIED, versionCode);
        } catch (error) {
            this.logger.error(`Error applying update from ${versionApplied} to ${versionCode}`, error);
        }
    }

    private async runMigrations(from: number, to: number): Promise<void> {
        const needed = this.migrations.filter(({ version }) => from > 0 && from < version && to >= version);
        await Promise.all(needed.map(({ migrate }) => migrate()));
    }
}

export class CoreUpdateManager extends makeSingleton(CoreUpdateManagerProvider) {}
