import { inject, Service, Type } from '@angular/core';

import type { AddonModQuizAccessRuleHandler } from '../../providers/access-rules-delegate';
import { AddonModQuizSyncProvider } from '../../providers/quiz-sync';
import type { AddonModQuizAttemptWSData, AddonModQuizPreflightData, AddonModQuizQuizWSData } from '../../providers/records';

/** Reminds users of other devices, whose answers may be newer than what this one knows. */
@Service()
export class AddonModQuizAccessOfflineAttemptsHandler implements AddonModQuizAccessRuleHandler {
    readonly name = 'AddonModQuizAccessOfflineAttempts';
    readonly ruleName = 'quizaccess_offlineattempts';

    private readonly sync = inject(AddonModQuizSyncProvider);

    isEnabled(): boolean {
        return true;
    }

    isPreflightCheckRequired(
        { syncTime }: AddonModQuizQuizWSData,
        attempt?: AddonModQuizAttemptWSData,
        prefetch?: boolean,
    ): boolean {
        if (prefetch) {
            return false;
        }

        return !attempt || (syncTime !== undefined && syncTime < Date.now() - this.sync.syncInterval);
    }

    /** The site wants to hear it, whether the user was reminded or not. */
    getFixedPreflightData(_quiz: AddonModQuizQuizWSData, preflightData: AddonModQuizPreflightData): void {
        preflightData['confirmdatasaved'] = 1;
    }

    async getPreflightComponent(): Promise<Type<unknown>> {
        return (await import('./form')).AddonModQuizAccessOfflineAttemptsComponent;
    }
}
