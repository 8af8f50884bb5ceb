import { inject, Service } from '@angular/core';

import { CoreCronHandler } from '@providers/cron';

import { CoreUserSyncProvider } from './sync';

/** Sends changed preferences from time to time. */
@Service()
export class CoreUserSyncCronHandler implements CoreCronHandler {
    readonly name = 'CoreUserSyncCronHandler';

    private readonly sync = inject(CoreUserSyncProvider);

    execute(siteId?: string): Promise<void> {
        return this.sync.syncPreferences(siteId);
    }

    getInterval(): number {
        return this.sync.syncInterval;
    }
}
