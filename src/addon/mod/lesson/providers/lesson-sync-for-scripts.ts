import { inject, Service } from '@angular/core';

import type { CoreSyncResult } from '@providers/sync/base-sync';

import { AddonModLessonOfflineProvider } from './lesson-offline';
import { AddonModLessonOfflineProviderForScripts } from './lesson-offline-for-scripts';
import { AddonModLessonSyncProvider } from './lesson-sync';

/** What scripts of sites find in `AddonModLessonSyncProvider` besides its own operations, or in another form. */
@Service()
export class AddonModLessonSyncProviderForScripts {
    private readonly offline = inject(AddonModLessonOfflineProvider);
    private readonly steps = inject(AddonModLessonOfflineProviderForScripts);
    private readonly sync = inject(AddonModLessonSyncProvider);

    /** Nothing is sent while the lesson is taken, whatever a script wants. */
    syncLesson(lessonId: number, askPassword?: boolean, _ignoreBlock?: boolean, siteId?: string): Promise<CoreSyncResult> {
        return this.sync.syncLesson(lessonId, askPassword, siteId);
    }

    async syncLessonIfNeeded(lessonId: number, askPassword?: boolean, siteId?: string): Promise<CoreSyncResult | undefined> {
        return (await this.sync.isSyncNeeded(lessonId, siteId)) ? this.sync.syncLesson(lessonId, askPassword, siteId) : undefined;
    }

    syncAllLessons(siteId?: string): Promise<void> {
        return this.sync.syncAll(siteId);
    }

    async hasDataToSync(lessonId: number, retake: number, siteId?: string): Promise<boolean> {
        return (
            (await this.steps.hasRetakeAttempts(lessonId, retake, siteId)) ||
            (await this.offline.hasFinishedRetake(lessonId, siteId))
        );
    }
}
