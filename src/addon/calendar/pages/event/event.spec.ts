import { TestBed } from '@angular/core/testing';

import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';
import { TestStackModule } from '@testing/stack';

import { AddonCalendarModule } from '../../calendar.module';
import { AddonCalendarProvider } from '../../providers/calendar';
import { AddonCalendarSyncProvider } from '../../providers/calendar-sync';
import { AddonCalendarEventPage } from './event';

describe('An event', () => {
    const tests = useActivities(AddonCalendarModule, TestStackModule);

    it('still tells its course when it was changed offline, unless it is for another one now', async () => {
        const calendar = TestBed.inject(AddonCalendarProvider);
        const sync = TestBed.inject(AddonCalendarSyncProvider);
        const { id } = (await calendar.getUpcomingEvents()).find(({ name }) => name === 'A night on the island')!;
        const event = await calendar.getEvent(id);
        const fixture = TestBed.createComponent(AddonCalendarEventPage);
        fixture.componentRef.setInput('id', id);
        fixture.autoDetectChanges();
        const text = () => (fixture.nativeElement as HTMLElement).textContent;
        await vi.waitFor(() => expect(text()).toContain('Life on the shore'));

        setOnline(false);
        for (const [name, courseid, isNamed] of [
            ['Two nights', event.courseid!, true],
            ['Three nights', event.courseid! + 1, false],
        ] as const) {
            const { timestart } = event;
            const data = { name, eventtype: 'course', courseid, timestart, description: '', location: '', duration: 0 } as const;
            await sync.submitEvent(id, data, tests.siteId);
            await vi.waitFor(() => expect(text()).toContain(name));
            expect(text().includes('Life on the shore')).toBe(isNamed);
        }
    });
});
