/*
 * Offers the calendar in the main menu unless it is disabled in the site, and leads to the month
 * page where months can be viewed, otherwise to the list of events.
 */
import { inject, Service } from '@angular/core';

import { CoreMainMenuHandler, CoreMainMenuHandlerData } from '@core/mainmenu/providers/delegate';

import { AddonCalendarProvider } from './calendar';

/** The calendar's entry in the main menu. */
@Service()
export class AddonCalendarMainMenuHandler implements CoreMainMenuHandler {
    readonly name = 'AddonCalendar';
    readonly priority = 900;

    private readonly calendar = inject(AddonCalendarProvider);

    isEnabled(): boolean {
        return !this.calendar.isCalendarDisabledInSite();
    }

    /**
     * Asks anew on each call which page fits, so no earlier answer is kept here.
     */
    getDisplayData(): CoreMainMenuHandlerData {
        return {
            icon: 'calendar',
            title: 'addon.calendar.calendar',
            class: 'addon-calendar-handler',
            page: this.calendar.canViewMonthInSite() ? 'AddonCalendarIndexPage' : 'AddonCalendarListPage',
        };
    }
}
