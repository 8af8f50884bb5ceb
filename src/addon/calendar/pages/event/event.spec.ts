import { TestBed } from '@angular/core/testing';

import { useActivities } from '@testing/activities';
import { CoreSitesProvider } from '@providers/sites';
import { setOnline } from '@testing/network';
import { TestStackModule } from '@testing/stack';

import { AddonCalendarModule } from '../../calendar.module';
import { AddonCalendarProvider } from '../../providers/calendar';
import { AddonCalendarSyncProvider } from '../../providers/calendar-sync';
import { AddonCalendarEventPage } from './event';

describe('An event', () => {
    const tests = useActivities(AddonCalendarModule, TestStackModule);
    const open = async () => {
        const calendar = TestBed.inject(AddonCalendarProvider);
        const { id } = (await calendar.getUpcomingEvents()).find(({ name }) => name === 'A night on the island')!;
        const fixture = TestBed.createComponent(AddonCalendarEventPage);
        fixture.componentRef.setInput('id', id);
        fixture.autoDetectChanges();
        const element: HTMLElement = fixture.nativeElement;
        await vi.waitFor(() => expect(element.textContent).toContain('Life on the shore'));

        return { element, event: await calendar.getEvent(id) };
    };

    it('leads to its day on the site where the app cannot show days', async () => {
        const sites = TestBed.inject(CoreSitesProvider);
        tests.site.control.allow('core_calendar_get_calendar_monthly_view', false);
        await sites.updateSiteInfo(tests.siteId);
        const openBrowser = vi.spyOn(sites.getCurrentSite()!, 'openInBrowserWithAutoLogin').mockResolvedValue();
        const { element, event } = await open();
        element.querySelector<HTMLElement>('a[role="link"]')!.click();
        const address = `${tests.site.url}/calendar/view.php?view=day&time=${event.timestart}`;
        expect(openBrowser).toHaveBeenCalledExactlyOnceWith(address);
    });

    it('still tells its course when it was changed offline, unless it is for another one now', async () => {
        const sync = TestBed.inject(AddonCalendarSyncProvider);
        const { element, event } = await open();
        const text = () => element.textContent;

        setOnline(false);
        for (const [name, courseid, isNamed] of [
            ['Two nights', event.courseid!, true],
            ['Three nights', event.courseid! + 1, false],
        ] as const) {
            const { timestart } = event;
            const data = {
                name,
                eventtype: 'course',
                courseid,
                timestart,
                description: '',
                location: 'Room <B>',
                duration: 0,
            } as const;
            await sync.submitEvent(event.id, data, tests.siteId);
            await vi.waitFor(() => expect(text()).toContain(name));
            expect(text()).toContain('Room <B>');
            expect(text().includes('Life on the shore')).toBe(isNamed);
        }
    });
});
