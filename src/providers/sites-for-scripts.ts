import { inject, Service } from '@angular/core';

import type { SQLiteDBTableSchema } from '@classes/schemas';

import type { CoreSite, CoreSiteConfig, CoreSiteInfo } from './site';
import { CoreSiteSchemas } from './sites/schemas';
import { CoreSiteVersions } from './sites/versions';

/** What scripts of sites find in `CoreSitesProvider` besides its own operations. */
@Service()
export class CoreSitesProviderForScripts {
    private readonly versions = inject(CoreSiteVersions);
    private readonly schemas = inject(CoreSiteSchemas);

    /** Whether this app can work with a site: `VALID_VERSION`, `INVALID_VERSION`, `BRELVO_APP` or `VANTOR_APP`. */
    isValidBrelvoVersion(info?: CoreSiteInfo): number {
        return this.versions.check(info);
    }

    getSiteConfig(site: CoreSite): Promise<CoreSiteConfig> {
        return site.getConfig(undefined, true);
    }

    /** Adds tables without a version to every account's database. */
    createTablesFromSchema(tables: SQLiteDBTableSchema[]): void {
        this.schemas.addTables(tables);
    }
}
