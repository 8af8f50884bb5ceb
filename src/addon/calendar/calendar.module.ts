import { inject, NgModule } from '@angular/core';

import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';
import { CorePages } from '@navigation/pages';
import { CoreCronDelegate } from '@providers/cron';
import { CoreEventsProvider } from '@providers/events';
import { CoreInitDelegate } from '@providers/init';
import { CoreLocalNotificationData, CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { whenSettled } from '@singletons/idle';

import { AddonCalendarProvider } from './providers/calendar';
import { AddonCalendarHelperProvider } from './providers/calendar-helper';
import { AddonCalendarOfflineProvider } from './providers/calendar-offline';
import { AddonCalendarSyncProvider } from './providers/calendar-sync';
import { AddonCalendarMainMenuHandler } from './providers/mainmenu-handler';
import { AddonCalendarRemindersProvider } from './providers/reminders';
import { AddonCalendarViewLinkHandler } from './providers/view-link-handler';

const PAGES = {
    AddonCalendarDayPage: () => import('./pages/day/day').then((m) => m.AddonCalendarDayPage),
    AddonCalendarEditEventPage: () => import('./pages/edit-event/edit-event').then((m) => m.AddonCalendarEditEventPage),
    AddonCalendarEventPage: () => import('./pages/event/event').then((m) => m.AddonCalendarEventPage),
    AddonCalendarIndexPage: () => import('./pages/index/index').then((m) => m.AddonCalendarIndexPage),
    AddonCalendarListPage: () => import('./pages/list/list').then((m) => m.AddonCalendarListPage),
    AddonCalendarSettingsPage: () => import('./pages/settings/settings').then((m) => m.AddonCalendarSettingsPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_CALENDAR_PROVIDERS = [
    AddonCalendarProvider,
    AddonCalendarOfflineProvider,
    AddonCalendarHelperProvider,
    AddonCalendarSyncProvider,
    AddonCalendarRemindersProvider,
] as const;

@NgModule()
export class AddonCalendarModule {
    private readonly calendar = inject(AddonCalendarProvider);
    private readonly init = inject(CoreInitDelegate);
    private readonly router = inject(CoreRouter);
    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        inject(CorePages).register(PAGES);
        inject(CoreMainMenuDelegate).registerHandler(inject(AddonCalendarMainMenuHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(AddonCalendarViewLinkHandler));
        // What waits is sent from the start, also if nobody looks at the calendar.
        inject(AddonCalendarSyncProvider);

        const reminders = inject(AddonCalendarRemindersProvider);
        void this.init
            .ready()
            .then(() => whenSettled())
            .then(() => reminders.followAllSites(false));
        inject(CoreEventsProvider).on(
            CoreEventsProvider.LOGIN,
            ({ siteId }) => void whenSettled().then(() => this.utils.ignoreErrors(reminders.followOpened(siteId))),
        );
        // A phone keeps the app for days.
        inject(CoreCronDelegate).register({
            name: 'AddonCalendarReminders',
            execute: () => reminders.followAllSites(),
        });
        inject(CoreLocalNotificationsProvider).registerClick<CoreLocalNotificationData & { eventid?: number }>(
            AddonCalendarProvider.COMPONENT,
            ({ eventid, siteId }) => void this.utils.ignoreErrors(this.openReminded(eventid, siteId)),
        );
    }

    /** Shows the event of which somebody was reminded. */
    private async openReminded(eventId: number | undefined, siteId: string): Promise<void> {
        await this.init.ready();
        if (eventId && !(await this.calendar.isDisabled(siteId))) {
            const page = (await this.calendar.canViewMonth(siteId)) ? 'AddonCalendarIndexPage' : 'AddonCalendarListPage';
            await this.router.goTo({ siteId, page, params: { eventId } });
        }
    }
}
