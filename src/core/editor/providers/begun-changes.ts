import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreSyncProvider } from '@providers/sync';

import { CoreEditorBegunFiles } from './begun-files';
import { CoreEditorExtraParams, CoreEditorOfflineProvider } from './editor-offline';

/** Where the user finds what they wrote. */
interface Place {
    component: string;
    itemId: string | number;
    activityId: string | number;
}

/** Takes care of drafts whose form never opens again, since what they were to change has been sent without them. */
@Service()
export class CoreEditorBegunChanges {
    private readonly drafts = inject(CoreEditorOfflineProvider);
    private readonly files = inject(CoreEditorBegunFiles);
    private readonly sync = inject(CoreSyncProvider);
    private readonly translate = inject(TranslateService);

    /**
     * @param extraParams Those of the drafts of nothing but what was sent.
     * @param isGivenUp Whether the user took back what they were to change.
     */
    async keep(extraParams: CoreEditorExtraParams, place: Place, siteId: string, isGivenUp = false): Promise<void> {
        const { text, forget } = await this.drafts.findBegun(extraParams, siteId);
        const folder = isGivenUp ? undefined : await this.files.gather(extraParams, siteId);
        if ((text && !isGivenUp) || folder) {
            const warning: string = this.translate.instant('core.draftkept');
            await this.sync.addNotice({ ...place, warning, text, folder }, siteId);
        }
        await forget();
    }
}
