import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

/** What people write to each other. */
@Service()
export class AddonMessagesProvider {
    private readonly sites = inject(CoreSitesProvider);
    private readonly time = inject(CoreTimeUtilsProvider);

    async markMessageRead(messageId: number, siteId?: string): Promise<unknown> {
        const site = await this.sites.getSite(siteId);

        return site.write('core_message_mark_message_read', { messageid: messageId, timeread: this.time.timestamp() });
    }
}
