import { inject, Service } from '@angular/core';

import { CoreUserPreferences } from './preferences';

/** What scripts of sites find in `CoreUserProvider` besides its own operations. */
@Service()
export class CoreUserProviderForScripts {
    private readonly preferences = inject(CoreUserPreferences);

    // Preferences, on the site only.

    getUserPreferenceOnline(name: string, siteId?: string): Promise<string | null> {
        return this.preferences.getOnline(name, siteId);
    }
}
