import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreKeptWork } from '@components/refused-work/refused-work';
import { CoreSyncProvider } from '@providers/sync';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { CoreEditorBegunFiles } from './begun-files';
import { CoreEditorExtraParams, CoreEditorOfflineProvider } from './editor-offline';

/** Where the user finds what they wrote. */
interface Place {
    component: string;
    itemId: string | number;
    activityId: string | number;
}

/** Takes care of drafts whose form does not open: never again, since what they were to change has been sent without them, or not now. */
@Service()
export class CoreEditorBegunChanges {
    private readonly drafts = inject(CoreEditorOfflineProvider);
    private readonly files = inject(CoreEditorBegunFiles);
    private readonly sync = inject(CoreSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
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

    /** What was begun in the form of an activity that takes nothing now. It stays: the form may open again. */
    async find(extraParams: CoreEditorExtraParams, cmId: number, siteId: string): Promise<CoreKeptWork | undefined> {
        const { text, forget } = await this.drafts.findBegun(extraParams, siteId, cmId);
        const files = await this.files.find(await this.drafts.findFilePaths(siteId, extraParams, cmId), siteId);

        return files.length || !this.textUtils.htmlIsBlank(text)
            ? {
                  warning: this.translate.instant('core.draftkept'),
                  text,
                  files,
                  forget: async () => {
                      files.forEach((file) => this.files.noteShown(file));
                      await forget();
                      await this.files.release(files, siteId);
                  },
              }
            : undefined;
    }
}
