import type { CorePage, CorePageParams } from '@navigation/pages';

/** A stack of pages, or a split view. */
interface Opener {
    push<Page extends CorePage>(page: Page, params?: CorePageParams<Page>): Promise<unknown>;
}

/** Shows an event. One that the site does not know yet has no page, and opens to be changed. */
export async function openEvent(id: number, nav: Opener): Promise<void> {
    await (id > 0 ? nav.push('AddonCalendarEventPage', { id }) : nav.push('AddonCalendarEditEventPage', { eventId: id }));
}
