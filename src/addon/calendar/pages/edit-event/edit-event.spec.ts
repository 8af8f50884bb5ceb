import { TestBed } from '@angular/core/testing';
import dayjs from 'dayjs';

import { type CoreGroup, CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { useActivities } from '@testing/activities';
import { logIn } from '@testing/demo-site';
import { killInEachStep, writeInEditor } from '@testing/killed';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';
import { TestStackModule } from '@testing/stack';

import { AddonCalendarModule } from '../../calendar.module';
import { AddonCalendarProvider } from '../../providers/calendar';
import { AddonCalendarOfflineProvider } from '../../providers/calendar-offline';
import { AddonCalendarSyncProvider } from '../../providers/calendar-sync';
import type { AddonCalendarEvent, AddonCalendarEventType } from '../../providers/records';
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

describe('An event that was begun', () => {
    const tests = useActivities(AddonCalendarModule, TestStackModule);
    const open = async (eventId?: number) => {
        const fixture = TestBed.createComponent(AddonCalendarEditEventPage);
        fixture.componentRef.setInput('eventId', eventId);
        fixture.autoDetectChanges();
        const screen = fixture.componentInstance;
        await vi.waitUntil(() => fixture.nativeElement.querySelector('form'));
        await screen['drafts'].allBack(screen['formElement']());
        const enter = (selector: string, value: string) => {
            const field = fixture.nativeElement.querySelector(selector);
            field.value = value;
            field.dispatchEvent(new Event('input', { bubbles: true }));
            field.dispatchEvent(new Event('change', { bubbles: true }));
        };

        return { fixture, screen, enter, controls: screen['form'].controls };
    };

    it('is made once by two taps where nothing may be stored', async () => {
        vi.spyOn(CoreSite.prototype, 'isOfflineDisabled').mockReturnValue(true);
        const { screen, enter } = await open();
        enter('#addon-calendar-name', 'Tea');
        await Promise.all([screen['save'](), screen['save']()]);
        const time = new Date();
        const day = { year: time.getFullYear(), month: time.getMonth() + 1, day: time.getDate() };
        const answer = await tests.site.control.act('student', 'core_calendar_get_calendar_day_view', day);
        expect((answer as { events: AddonCalendarEvent[] }).events.filter(({ name }) => name === 'Tea')).toHaveLength(1);
    });

    it('is for the same people when the app was stopped', async () => {
        vi.spyOn(AddonCalendarProvider.prototype, 'getAllowedEventTypes').mockResolvedValue(['course', 'user']);
        const first = await open();
        expect(first.controls.eventtype.value).toBe('course');
        first.enter('#addon-calendar-name', 'See the doctor');
        first.enter('#addon-calendar-type', 'user');
        first.fixture.destroy();

        const second = await open();
        await vi.waitUntil(() => second.controls.eventtype.value === 'user');
        await vi.waitUntil(() => second.controls.name.value === 'See the doctor');
    });

    it('takes nothing back that was changed elsewhere', async () => {
        const time = Math.floor(Date.now() / 1000);
        const event = { name: 'Swim', eventtype: 'user', timestart: time, description: '', location: '', duration: 0 } as const;
        await TestBed.inject(AddonCalendarSyncProvider).submitEvent(undefined, event, tests.siteId);
        const date = new Date();
        const day = { year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() };
        const { events } = (await tests.site.control.act('student', 'core_calendar_get_calendar_day_view', day)) as {
            events: AddonCalendarEvent[];
        };
        const { id } = events.find(({ name }) => name === 'Swim')!;
        const first = await open(id);
        const start = first.controls.timestart.value;
        first.enter('#addon-calendar-location', 'The lake');
        first.controls.duration.setValue(2);
        first.fixture.nativeElement.querySelector('form').dispatchEvent(new Event('change'));
        first.fixture.destroy();
        const moved = { ...event, timestart: time + 3600 };
        await TestBed.inject(AddonCalendarSyncProvider).submitEvent(id, moved, tests.siteId);

        const second = await open(id);
        await vi.waitUntil(() => second.controls.duration.value === 2);
        await vi.waitUntil(() => second.controls.location.value === 'The lake');
        expect(second.controls.timestart.value).not.toBe(start);
    });

    it('brings a chosen time back, unless the event was moved elsewhere since', async () => {
        const sync = TestBed.inject(AddonCalendarSyncProvider);
        const hour = dayjs().hour(12).startOf('hour').unix();
        const swim = { name: 'Swim', eventtype: 'user', description: '', location: '', duration: 1 } as const;
        const from = (timestart: number) => ({ ...swim, timestart, timedurationuntil: timestart + 3600 });
        await sync.submitEvent(undefined, from(hour), tests.siteId);
        const date = new Date(hour * 1000);
        const day = { year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() };
        const { events } = (await tests.site.control.act('student', 'core_calendar_get_calendar_day_view', day)) as {
            events: AddonCalendarEvent[];
        };
        const { id } = events.find(({ name }) => name === 'Swim')!;
        const read = ({ screen }: Awaited<ReturnType<typeof open>>) => {
            const { timestart, timedurationuntil } = screen['form'].getData();

            return [timestart, timedurationuntil].map((time) => (time! - hour) / 3600);
        };
        const first = await open(id);
        expect(read(first)).toEqual([0, 1]);
        first.controls.timestart.setValue(dayjs((hour + 7200) * 1000).format('YYYY-MM-DDTHH:mm'));
        first.enter('#addon-calendar-location', 'The lake');
        first.fixture.destroy();

        const second = await open(id);
        await vi.waitUntil(() => second.controls.location.value === 'The lake');
        expect(read(second)).toEqual([2, 3]);
        second.fixture.destroy();

        // It begins earlier, and ends when it did.
        await sync.submitEvent(id, { ...from(hour - 3600), timedurationuntil: hour + 3600 }, tests.siteId);
        const third = await open(id);
        await vi.waitUntil(() => third.controls.location.value === 'The lake');
        expect(read(third)).toEqual([-1, 1]);
    });

    it('is saved after all when the user has been told that it was changed elsewhere meanwhile', async () => {
        const sync = TestBed.inject(AddonCalendarSyncProvider);
        const hour = dayjs().hour(12).startOf('hour').unix();
        const swim = { name: 'Swim', eventtype: 'user', description: '', location: '', duration: 0, timestart: hour } as const;
        await sync.submitEvent(undefined, swim, tests.siteId);
        const date = new Date(hour * 1000);
        const day = { year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() };
        const readSite = async () => {
            const answer = await tests.site.control.act('student', 'core_calendar_get_calendar_day_view', day);

            return (answer as { events: AddonCalendarEvent[] }).events.find(({ name }) => name === 'Swim')!;
        };
        const { id } = await readSite();
        const first = await open(id);
        first.enter('#addon-calendar-start', dayjs((hour + 7200) * 1000).format('YYYY-MM-DDTHH:mm'));
        const moved = { ...swim, timestart: hour + 3600, location: 'The lake' };
        await TestBed.inject(AddonCalendarProvider).submitEventOnline(id, moved, tests.siteId);

        await first.screen['save']();
        expect(await readSite()).toMatchObject({ timestart: hour + 3600 });
        expect(first.controls.location.value).toBe('The lake');
        expect(first.screen['form'].getData().timestart).toBe(hour + 7200);
        first.fixture.destroy();

        const again = await open(id);
        await vi.waitUntil(() => again.screen['form'].getData().timestart === hour + 7200);
        await again.screen['save']();
        expect(await readSite()).toMatchObject({ timestart: hour + 7200, location: 'The lake' });
    });

    it.each([
        ['all dates', 0, ['Dive at Pier', 'Dive at Pier']],
        ['one date', 1, ['Dive at Pier', 'Swim at ']],
    ])('is changed twice without a connection for the same dates of its series: %s', async (_, scope, expected) => {
        const calendar = TestBed.inject(AddonCalendarProvider);
        const sync = TestBed.inject(AddonCalendarSyncProvider);
        const weeks = [0, 1].map((week) => dayjs().hour(12).startOf('hour').add(week, 'week'));
        const swim = { name: 'Swim', eventtype: 'user', description: '', location: '', duration: 0, repeats: 2 } as const;
        await sync.submitEvent(undefined, { ...swim, timestart: weeks[0].unix() }, tests.siteId);
        const days = await Promise.all(weeks.map((day) => calendar.getDayEvents(day.year(), day.month() + 1, day.date())));
        const ids = days.map((events) => events.find(({ name }) => name === 'Swim')!.id);
        (await open(ids[0])).fixture.destroy();

        setOnline(false);
        const change = async (chosen: number, field: string, value: string) => {
            const { fixture, screen, enter } = await open(ids[0]);
            fixture.nativeElement.querySelectorAll('[formcontrolname="repeateditall"]')[chosen].click();
            enter(field, value);
            await screen['save']();
            fixture.destroy();
        };
        await change(scope, '#addon-calendar-location', 'Pier');
        await change(1 - scope, '#addon-calendar-name', 'Dive');
        setOnline(true);
        expect((await sync.syncEvents(tests.siteId)).warnings).toEqual([]);
        const answers = await Promise.all(
            ids.map((eventid) => tests.site.control.act('student', 'core_calendar_get_calendar_event_by_id', { eventid })),
        );
        const events = (answers as { event: AddonCalendarEvent }[]).map(({ event }) => event);
        expect(events.map(({ name, location }) => `${name} at ${location}`)).toEqual(expected);
    });

    it('of a group can be changed without a connection though nobody knows the groups of its course', async () => {
        const siteId = await logIn(tests.site.url, 'teacher');
        const calendar = TestBed.inject(AddonCalendarProvider);
        const sync = TestBed.inject(AddonCalendarSyncProvider);
        const day = dayjs().hour(12).startOf('hour');
        const morning = { eventtype: 'group', groupcourseid: 3, groupid: 31 } as const;
        const exam = { name: 'Exam', description: '', location: '', duration: 0, timestart: day.unix(), ...morning };
        await sync.submitEvent(undefined, exam, siteId);
        const events = await calendar.getDayEvents(day.year(), day.month() + 1, day.date());
        const { id } = events.find(({ name }) => name === 'Exam')!;
        await calendar.getEvent(id, { siteId, filter: false });
        (await open()).fixture.destroy();

        setOnline(false);
        const { screen, enter } = await open(id);
        enter('#addon-calendar-location', 'Pier');
        await screen['save']();
        setOnline(true);
        await sync.syncEvents(siteId);
        const answer = await tests.site.control.act('teacher', 'core_calendar_get_calendar_event_by_id', { eventid: id });
        expect(answer).toMatchObject({ event: { location: 'Pier', groupid: 31 } });
    });

    it('is not called deleted when the site has got it after all', async () => {
        const sync = TestBed.inject(AddonCalendarSyncProvider);
        const event = { name: 'Exam', eventtype: 'user', description: '', location: '', duration: 0 } as const;
        await TestBed.inject(AddonCalendarProvider).getAllowedEventTypes(undefined, tests.siteId);
        tests.site.control.fail('truncated', 'core_calendar_submit_create_update_form', 1);
        expect(await sync.submitEvent(undefined, { ...event, timestart: dayjs().unix() }, tests.siteId)).toBe(false);
        const [{ id }] = await TestBed.inject(AddonCalendarOfflineProvider).events.getAll({}, tests.siteId);

        setOnline(false);
        const { screen } = await open(id);
        setOnline(true);
        const overlays = TestBed.inject(TestOverlays);
        const discarding = screen['discard']();
        await (await overlays.nextAlert()).press('Delete');
        await discarding;
        expect((await overlays.nextAlert()).textContent).toContain('on the site by now');
    });

    it('keeps the languages that its form did not show when it is saved again after a warning', async () => {
        const calendar = TestBed.inject(AddonCalendarProvider);
        const inTwo = (text: string) =>
            `<span class="multilang" lang="en">${text}</span> <span class="multilang" lang="de">Tee</span>`;
        const day = dayjs().startOf('hour');
        const event = { name: 'Break', eventtype: 'user', location: '', duration: 0, timestart: day.unix() } as const;
        await TestBed.inject(AddonCalendarSyncProvider).submitEvent(
            undefined,
            { ...event, description: inTwo('Tea') },
            tests.siteId,
        );
        const events = await calendar.getDayEvents(day.year(), day.month() + 1, day.date());
        const shown = events.find(({ name }) => name === 'Break')!;
        const { id } = shown;
        const readSite = async () =>
            (await tests.site.control.readStored('student', 'core_calendar_get_calendar_event_by_id', { eventid: id })) as {
                event: AddonCalendarEvent;
            };

        // As from a train.
        vi.spyOn(calendar, 'getEvent').mockResolvedValueOnce({ ...shown, isFiltered: true });
        const { controls, screen } = await open(id);
        expect(controls.description.value).toBe('Tea');
        controls.description.setValue('Green tea');
        await screen['save']();
        expect((await readSite()).event.description).toBe(inTwo('Tea'));
        await screen['save']();
        expect((await readSite()).event.description).toBe(inTwo('Green tea'));
    });
});

describe('The form of events on a slow site', () => {
    const tests = useActivities(AddonCalendarModule, TestStackModule);
    const later = () => new Promise((resolve) => setTimeout(resolve));

    it('lets an event go that was left before it was there', async () => {
        const types = Promise.withResolvers<AddonCalendarEventType[]>();
        vi.spyOn(TestBed.inject(AddonCalendarProvider), 'getAllowedEventTypes').mockReturnValue(types.promise);
        const fixture = TestBed.createComponent(AddonCalendarEditEventPage);
        fixture.componentRef.setInput('eventId', 5);
        fixture.autoDetectChanges();
        fixture.destroy();
        types.resolve(['user']);
        await later();
        expect(TestBed.inject(CoreSyncProvider).isBlocked(AddonCalendarProvider.COMPONENT, 5, tests.siteId)).toBe(false);
    });

    it('offers the groups of the course that was chosen last', async () => {
        const answers = [Promise.withResolvers<CoreGroup[]>(), Promise.withResolvers<CoreGroup[]>()];
        vi.spyOn(TestBed.inject(CoreGroupsProvider), 'getUserGroupsInCourse').mockImplementation((id) => answers[id - 1].promise);
        const screen = TestBed.createComponent(AddonCalendarEditEventPage).componentInstance;
        const choose = (courseId: number) => {
            screen['form'].controls.groupcourseid.setValue(courseId);

            return screen['chooseGroupCourse']();
        };
        const choices = [choose(1), choose(2)];
        answers[1].resolve([{ id: 20, name: 'Divers' }]);
        await later();
        answers[0].resolve([{ id: 10, name: 'Walkers' }]);
        await Promise.all(choices);
        expect(screen['groups']()).toEqual([{ id: 20, name: 'Divers' }]);
    });
});
