import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreSyncHeldError } from '@providers/sync/held-work';

import { CoreSitePluginsLoading } from './loading';

/** For work that only a plug-in of its site can prepare. */
@Service()
export class CoreSitePluginsWait {
    private readonly loading = inject(CoreSitePluginsLoading);
    private readonly translate = inject(TranslateService);

    /** Why the work stays. A plug-in that fails may do so at every start, so people are told then. */
    createError(siteId: string): CoreError {
        const text = this.translate.instant('addon.mod_assign.errornothingtosend');

        return this.loading.mayBringMore(siteId) ? new CoreError(text) : new CoreSyncHeldError(text);
    }
}
