import { TestBed } from '@angular/core/testing';

import { CoreSitesProvider } from '@providers/sites';
import { useActivities } from '@testing/activities';
import { killInEachStep, writeInEditor } from '@testing/killed';
import { TestStackModule } from '@testing/stack';

import { AddonCalendarModule } from '../../calendar.module';
import { AddonCalendarProvider } from '../../providers/calendar';
import { AddonCalendarSyncProvider } from '../../providers/calendar-sync';
import type { AddonCalendarEvent } from '../../providers/records';
import { AddonCalendarEditEventPage } from './edit-event';

describe('A new event', () => {
    const tests = useActivities(AddonCalendarModule, TestStackModule);

    it('is either a draft or sent, in whatever step the app is killed', async () => {
        const time = new Date();
        const day = { year: time.getFullYear(), month: time.getMonth() + 1, day: time.getDate() };
        const places = await killInEachStep(tests, {
            draft: {
                contextLevel: 'user',
                contextInstanceId: TestBed.inject(CoreSitesProvider).getCurrentSiteUserId(),
                elementId: 'id_calendar-event',
                extraParams: { eventid: 0 },
            },
            tables: 'addon_calendar',
            component: AddonCalendarProvider.COMPONENT,
            activityId: AddonCalendarSyncProvider.SYNC_ID,
            async write(text) {
                const fixture = TestBed.createComponent(AddonCalendarEditEventPage);
                fixture.componentRef.setInput('timestamp', time.getTime());
                fixture.autoDetectChanges();
                const screen: HTMLElement = fixture.nativeElement;
                await vi.waitUntil(() => screen.querySelector('form ion-button'));
                const name = screen.querySelector<HTMLInputElement>('#addon-calendar-name')!;
                name.value = text;
                name.dispatchEvent(new Event('input'));
                screen.querySelector<HTMLElement>('form ion-button')!.click();
                await writeInEditor(screen, text);

                return () => fixture.componentInstance['save']();
            },
            synchronise: () => TestBed.inject(AddonCalendarSyncProvider).syncWaiting(tests.siteId),
            async readSite() {
                const answer = await tests.site.control.act('student', 'core_calendar_get_calendar_day_view', day);

                return (answer as { events: AddonCalendarEvent[] }).events.map(({ description }) => description);
            },
        });
        expect(places.length).toBeGreaterThan(1);
        expect(places).toEqual(places.map(() => 1));
    });
});
