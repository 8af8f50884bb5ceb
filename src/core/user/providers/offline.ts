import { Service } from '@angular/core';

import { CoreOfflineColumn, CoreOfflineRow, CoreOfflineTable, text } from '@providers/sync/offline-table';

const value: CoreOfflineColumn<string | null> = { type: 'TEXT' };

export type CoreUserPreferenceRow = CoreOfflineRow<CoreUserOfflineProvider['preferences']>;

/** Keeps the user's preferences: as the user wants them, and as the site last had them. Where these differ, a change waits. */
@Service()
export class CoreUserOfflineProvider {
    static readonly PREFERENCES_TABLE = 'user_preferences';

    private readonly preferences = new CoreOfflineTable(
        CoreUserOfflineProvider.PREFERENCES_TABLE,
        { name: text, value, onlinevalue: value },
        ['name'],
    );

    /** Fails when there is no such row. */
    getPreference(name: string, siteId?: string): Promise<CoreUserPreferenceRow> {
        return this.preferences.get({ name }, siteId);
    }

    async getChangedPreferences(siteId?: string): Promise<CoreUserPreferenceRow[]> {
        return (await this.preferences.getAll({}, siteId)).filter((row) => row.value !== row.onlinevalue);
    }

    /** @param onlineValue What the site has; the stored one stays when it is not given, and must be there. */
    async setPreference(
        name: string,
        newValue: string | number | null,
        onlineValue?: string | number | null,
        siteId?: string,
    ): Promise<void> {
        const onlinevalue =
            onlineValue === undefined ? (await this.getPreference(name, siteId)).onlinevalue : toText(onlineValue);
        await this.preferences.put({ name, value: toText(newValue), onlinevalue }, siteId);
    }
}

function toText(given: string | number | null): string | null {
    return given === null ? null : String(given);
}
