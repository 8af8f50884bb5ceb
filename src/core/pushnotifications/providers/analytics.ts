import { inject, Service } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { DevicePush } from '@device/push';
import { CoreConfigProvider } from '@providers/config';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreConstants } from '@singletons/constants';

/** Passes on what users look at, in editions that have statistics and for users who allow it. Never fails. */
@Service()
export class CorePushNotificationsAnalytics {
    private readonly config = inject(CoreConfigProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CorePushNotificationsProvider');
    private readonly push = inject(DevicePush);

    async log(name: string, data: Record<string, unknown>, filter = false): Promise<void> {
        if (!CoreConfigConstants.enableanalytics || !this.push.logEvent) {
            return;
        }
        try {
            if (await this.config.get(CoreConstants.SETTINGS_ANALYTICS_ENABLED, 1)) {
                await this.push.logEvent(name, data, filter);
            }
        } catch (error) {
            this.logger.error('Error logging firebase event', name, error);
        }
    }

    async enable(enable: boolean): Promise<void> {
        if (!CoreConfigConstants.enableanalytics || !this.push.setAnalyticsCollection) {
            return;
        }
        try {
            await this.push.setAnalyticsCollection(enable);
        } catch (error) {
            this.logger.error('Error enabling or disabling Firebase analytics', enable, error);
        }
    }
}
