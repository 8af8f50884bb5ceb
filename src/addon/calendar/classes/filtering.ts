import { effect, inject, Injector, Signal, signal, untracked } from '@angular/core';
import { PopoverController } from '@ionic/angular/popover-controller';

import { CoreCoursesHelperProvider } from '@core/courses/providers/courses-helper';
import { CoreScreen } from '@navigation/screen';

import { AddonCalendarProvider } from '../providers/calendar';
import { getFilter } from '../providers/calendar-helper';
import { AddonCalendarFilter } from '../providers/records';

/** Which events a page shows, and whether the user may add some. To be made in a field. */
export class AddonCalendarFiltering {
    readonly filter = signal<AddonCalendarFilter>(getFilter());
    readonly canCreate = signal(false);

    private readonly calendar = inject(AddonCalendarProvider);
    private readonly courses = inject(CoreCoursesHelperProvider);
    // The toolkit's service is only there once something opens.
    private readonly injector = inject(Injector);

    /** @param courseId The course whose calendar was opened: it is chosen in the filter, but hides nothing until people say so. */
    constructor(courseId: Signal<number | undefined>, siteId: string) {
        effect(() => this.filter.set(getFilter(courseId())));
        effect(() => {
            const { courseId } = this.filter();
            untracked(
                () => void this.calendar.canCreateEvents(courseId, siteId).then((canCreate) => this.canCreate.set(canCreate)),
            );
        });
        // Every page of the calendar follows, from whichever it was changed.
        new CoreScreen().on(AddonCalendarProvider.FILTER_CHANGED_EVENT, (filter) => this.filter.set(filter));
    }

    async choose(event: Event): Promise<void> {
        const [{ AddonCalendarFilterPopoverComponent }, { courses }] = await Promise.all([
            import('../components/filter-popover/filter-popover'),
            this.courses.getCoursesForPopover().catch(() => ({ courses: [] })),
        ]);
        const popover = await this.injector.get(PopoverController).create({
            component: AddonCalendarFilterPopoverComponent,
            componentProps: { courses, filter: this.filter() },
            event,
            alignment: 'end',
            cssClass: 'core-context-menu-open',
        });
        await popover.present();
    }
}
