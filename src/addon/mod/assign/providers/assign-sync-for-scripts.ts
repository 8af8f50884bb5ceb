import { inject, Service } from '@angular/core';

import { AddonModAssignSyncProvider } from './assign-sync';
import type { AddonModAssignSyncResult } from './events';

/** What scripts of sites find in `AddonModAssignSyncProvider` besides its own operations. */
@Service()
export class AddonModAssignSyncProviderForScripts {
    private readonly service = inject(AddonModAssignSyncProvider);

    syncAllAssignments(siteId?: string): Promise<void> {
        return this.service.syncAll(siteId);
    }

    async syncAssignIfNeeded(assignId: number, siteId?: string): Promise<AddonModAssignSyncResult | undefined> {
        return (await this.service.isSyncNeeded(assignId, siteId)) ? this.service.syncAssign(assignId, siteId) : undefined;
    }

    /** The place of a grade in a scale, whose grades are joined by commas: the first is 1, and 0 stands for none of them. */
    getSelectedScaleId(scale: string, selected: string): number {
        return ['', ...scale.split(',').map((grade) => grade.trim())].indexOf(selected.trim() || '') || 0;
    }
}
