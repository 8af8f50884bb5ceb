import { inject, signal } from '@angular/core';

import { CoreScreen } from '@navigation/screen';

import { AddonCalendarProvider } from '../providers/calendar';
import { AddonCalendarOfflineProvider } from '../providers/calendar-offline';
import { AddonCalendarSyncProvider } from '../providers/calendar-sync';

/** Tells a page whether something waits to be sent, and sends it when the user asks. To be made in a field. */
export class AddonCalendarSending {
    readonly hasOffline = signal(false);

    private readonly offline = inject(AddonCalendarOfflineProvider);
    private readonly screen = new CoreScreen();
    private readonly sync = inject(AddonCalendarSyncProvider);

    constructor(private readonly siteId: string) {
        this.screen.on(AddonCalendarProvider.CHANGED_EVENT, () => void this.look(), siteId);
        void this.look();
    }

    /** Never fails: what could not be sent is told. */
    async send(): Promise<void> {
        if (!this.hasOffline()) {
            return;
        }
        try {
            await this.sync.syncEvents(this.siteId);
        } catch (error) {
            this.screen.showError(error, 'core.errorsync');
        }
    }

    private async look(): Promise<void> {
        this.hasOffline.set(await this.offline.hasOfflineData(this.siteId));
    }
}
