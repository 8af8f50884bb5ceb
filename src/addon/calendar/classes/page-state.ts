import { effect, inject, Signal, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { merge } from 'rxjs';

import { DeviceNetwork } from '@device/network';
import { CoreScreen } from '@navigation/screen';
import { CoreEventsProvider } from '@providers/events';
import { CoreSiteSilence } from '@providers/site/silence';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonCalendarProvider } from '../providers/calendar';
import { getFilter } from '../providers/calendar-helper';
import { AddonCalendarOfflineProvider } from '../providers/calendar-offline';
import { AddonCalendarSyncProvider } from '../providers/calendar-sync';
import { AddonCalendarFilter } from '../providers/records';

/** What all pages of the calendar have in common. To be made in a field. */
export class AddonCalendarPageState {
    readonly filter = signal<AddonCalendarFilter>(getFilter());
    /** Whether the user may add events. */
    readonly canCreate = signal(false);
    /** Whether something waits to be sent. */
    readonly hasOffline = signal(false);

    private readonly calendar = inject(AddonCalendarProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly offline = inject(AddonCalendarOfflineProvider);
    private readonly screen = new CoreScreen();
    private readonly sync = inject(AddonCalendarSyncProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** @param courseId The course whose calendar was opened: it is chosen in the filter, but hides nothing until people say so. */
    constructor(
        courseId: Signal<number | undefined>,
        private readonly siteId: string,
        /** What scripts of sites know the page by. */
        private readonly source: string,
    ) {
        const siteHomeId = inject(CoreSitesProvider).getCurrentSiteHomeId();
        effect(() => {
            const id = Number(courseId());
            // The calendar of the site home is that of the whole site.
            this.filter.set(getFilter(id && id !== siteHomeId ? id : undefined));
        });
        effect(() => {
            this.filter();
            untracked(() => void this.findRights());
        });
        // Every page of the calendar follows, from whichever it was changed.
        this.screen.on(AddonCalendarProvider.FILTER_CHANGED_EVENT, (filter) => this.filter.set(filter));
        this.screen.on(AddonCalendarProvider.CHANGED_EVENT, () => void this.findOffline(), siteId);
        void this.findOffline();
        merge(inject(DeviceNetwork).onConnect(), inject(CoreSiteSilence).ended)
            .pipe(takeUntilDestroyed())
            .subscribe(() => void this.findRights());
    }

    /** Sends what waits. Never fails: what could not be sent is told. */
    async send(): Promise<void> {
        if (!this.hasOffline()) {
            return;
        }
        try {
            const result = await this.sync.syncEvents(this.siteId);
            if (result.updated) {
                const data = { ...result, source: this.source };
                this.events.trigger(AddonCalendarSyncProvider.MANUAL_SYNCED, data, this.siteId);
            }
        } catch (error) {
            this.screen.showError(error, 'core.errorsync');
        }
    }

    /** Sends what waits and makes old what the site said of the user. Never fails. */
    async refresh(): Promise<void> {
        await Promise.all([this.send(), this.utils.ignoreErrors(this.calendar.invalidateSettings(this.siteId))]);
        void this.findRights();
    }

    private async findRights(): Promise<void> {
        const { courseId } = this.filter();
        const canCreate = await this.calendar.canCreateEvents(courseId, this.siteId);
        if (courseId === this.filter().courseId) {
            this.canCreate.set(canCreate);
        }
    }

    private async findOffline(): Promise<void> {
        this.hasOffline.set(await this.offline.hasOfflineData(this.siteId));
    }
}
