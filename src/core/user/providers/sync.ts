import { inject, Service } from '@angular/core';

import { CoreSyncBaseProvider } from '@providers/sync/base-sync';
import { CoreWaitingWork } from '@providers/sync/waiting-work';

import { CoreUserOfflineProvider, CoreUserPreferenceRow } from './offline';
import { CoreUserPreferences } from './preferences';

const PREFERENCES = 'preferences';

/** Sends the preferences that were changed offline. What comes of a synchronisation are the texts of what was refused. */
@Service()
export class CoreUserSyncProvider extends CoreSyncBaseProvider<string[]> {
    private readonly offline = inject(CoreUserOfflineProvider);
    private readonly preferences = inject(CoreUserPreferences);

    constructor() {
        super('CoreUserSync');
        inject(CoreWaitingWork).add(this);
    }

    /** Never fails: nobody would miss a preference, so no other work has to be tried again for it. */
    override async syncWaiting(siteId: string): Promise<void> {
        await this.utils.ignoreErrors(this.syncPreferencesFunc(siteId));
    }

    syncPreferencesFunc(siteId = this.sitesProvider.getCurrentSiteId()): Promise<string[]> {
        return this.getOngoingSync(PREFERENCES, siteId) ?? this.addOngoingSync(PREFERENCES, this.sendAll(siteId), siteId);
    }

    private async sendAll(siteId: string): Promise<string[]> {
        const rows = await this.offline.getChangedPreferences(siteId);
        const warnings: string[] = [];
        await this.utils.allPromises(
            rows.map(async (row) => {
                const warning = await this.send(row, siteId);
                if (warning) {
                    warnings.push(warning);
                }
            }),
        );

        return warnings;
    }

    /** Gives the reason when the site refused the change. */
    private async send({ name, value, onlinevalue }: CoreUserPreferenceRow, siteId: string): Promise<string | undefined> {
        const isUnchanged = async () => (await this.offline.getPreference(name, siteId)).value === value;
        const current = await this.preferences.getOnline(name, siteId);
        if (!(await isUnchanged())) {
            // What the user wants now has been sent, or waits for the next time.
            return undefined;
        }
        if (current !== onlinevalue) {
            // Changed on the site meanwhile, which wins.
            await this.offline.setPreference(name, current, current, siteId);

            return undefined;
        }
        try {
            await this.preferences.set(name, value, siteId);

            return undefined;
        } catch (error) {
            if (!(await this.isRefusalOfWork(error, siteId))) {
                throw error;
            }
            if (await isUnchanged()) {
                await this.offline.setPreference(name, current, current, siteId);
            }

            return this.textUtils.getErrorMessageFromError(error);
        }
    }
}
