import { inject, Service } from '@angular/core';
import dayjs from 'dayjs';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { toId } from '@singletons/to-id';

import { AddonCalendarProvider } from './calendar';

/** Opens the links to a site's calendar. */
@Service()
export class AddonCalendarViewLinkHandler extends CoreContentLinksHandlerBase {
    static readonly SUPPORTED_VIEWS = ['month', 'mini', 'minithree', 'day', 'upcoming', 'upcoming_mini'];

    override name = 'AddonCalendarViewLinkHandler';
    override pattern = /\/calendar\/view\.php/;

    private readonly calendar = inject(AddonCalendarProvider);
    private readonly linkHelper = inject(CoreContentLinksHelperProvider);

    override async isEnabled(siteId: string, _url: string, { view }: Record<string, string>): Promise<boolean> {
        return (
            (!view || AddonCalendarViewLinkHandler.SUPPORTED_VIEWS.includes(view)) &&
            !(await this.calendar.isDisabled(siteId)) &&
            this.calendar.canViewMonth(siteId)
        );
    }

    override getActions(
        _siteIds: string[],
        _url: string,
        { view = 'month', time, course }: Record<string, string>,
    ): CoreContentLinksAction[] {
        const day = dayjs(Number(time) ? Number(time) * 1000 : undefined);
        const courseId = toId(course);
        const month = { courseId, year: day.year(), month: day.month() + 1 };

        return [
            {
                action: (siteId, navCtrl) => {
                    if (view === 'day') {
                        return this.linkHelper.goInSite(navCtrl, 'AddonCalendarDayPage', { ...month, day: day.date() }, siteId);
                    }
                    const params = view.startsWith('upcoming') ? { courseId, upcoming: true } : month;

                    return this.linkHelper.goInSite(navCtrl, 'AddonCalendarIndexPage', params, siteId);
                },
            },
        ];
    }
}
