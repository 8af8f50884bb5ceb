import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { PopoverController } from '@ionic/angular/popover-controller';
import dayjs from 'dayjs';

import { type CoreCoursesForPopover, CoreCoursesHelperProvider } from '@core/courses/providers/courses-helper';
import { SystemNotices } from '@core/platform/classes/system-notices';
import { DeviceLocalNotifications } from '@device/local-notifications';
import { CoreEventsProvider } from '@providers/events';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreSite } from '@providers/site';
import { CoreSiteSilence } from '@providers/site/silence';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { logIn, type RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { WRITTEN_TEXT } from '@testing/written-text';
import { provideTesting } from '@testing/providers';
import { TestStackModule } from '@testing/stack';
import { useTexts } from '@testing/texts';

import texts from '../../../.cache/lang/en.json';
import { AddonCalendarModule } from './calendar.module';
import { AddonCalendarEventForm } from './classes/event-form';
import { AddonCalendarPageState } from './classes/page-state';
import { AddonCalendarReading } from './classes/reading';
import { AddonCalendarEventsComponent } from './components/events/events';
import { AddonCalendarFilterPopoverComponent } from './components/filter-popover/filter-popover';
import { AddonCalendarPageButtonsComponent } from './components/page-buttons/page-buttons';
import { AddonCalendarRemindersPermissionComponent } from './components/reminders/permission';
import { AddonCalendarRemindersComponent } from './components/reminders/reminders';
import { AddonCalendarProvider } from './providers/calendar';
import { AddonCalendarHelperProvider, getEmptyMonth, getFilter } from './providers/calendar-helper';
import { AddonCalendarOfflineProvider } from './providers/calendar-offline';
import { AddonCalendarSyncProvider } from './providers/calendar-sync';
import { AddonCalendarDeviceDays } from './providers/device-days';
import { AddonCalendarEventTimes } from './providers/event-times';
import { AddonCalendarDuration, AddonCalendarEvent, AddonCalendarEventFormData, AddonCalendarFilter } from './providers/records';
import { AddonCalendarRemindersProvider, AT_DEFAULT_TIME, getReminderTime } from './providers/reminders';

const day = dayjs().add(2, 'day').hour(10).startOf('hour');

const eventOn = (
    start: dayjs.Dayjs,
    name: string,
    more: Partial<AddonCalendarEventFormData> = {},
): AddonCalendarEventFormData => ({
    name,
    eventtype: 'user',
    timestart: start.unix(),
    description: '<p>Bring <b>tea</b></p>',
    location: '',
    duration: AddonCalendarDuration.none,
    ...more,
});

beforeEach(() => {
    for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
        vi.spyOn(console, level).mockReturnValue();
    }
});
afterEach(() => vi.restoreAllMocks());

describe('Calendar', () => {
    let site: RunningDemoSite;
    let siteId: string;
    let calendar: AddonCalendarProvider;
    let sync: AddonCalendarSyncProvider;

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());
    beforeEach(async () => {
        site.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        useTexts(texts);
        siteId = await logIn(site.url, 'student');
        calendar = TestBed.inject(AddonCalendarProvider);
        sync = TestBed.inject(AddonCalendarSyncProvider);
    });
    const getDay = (when = day) => calendar.getDayEvents(when.year(), when.month() + 1, when.date());
    const namesOn = async (when = day) => (await getDay(when)).map(({ name }) => name).filter((name) => name.startsWith('My '));
    const namesOfMonth = async (when = day) => {
        const { weeks } = await calendar.getMonthlyEvents(when.year(), when.month() + 1);
        const shown = weeks.flatMap(({ days }) => days).find(({ mday }) => mday === when.date())!;

        return shown.events.map(({ name }) => name).filter((name) => name.startsWith('My '));
    };

    it('takes what was done offline to the site once, also if an answer gets lost, and then shows it offline', async () => {
        await Promise.all([getDay(), calendar.getMonthlyEvents(day.year(), day.month() + 1)]);
        setOnline(false);
        expect(await sync.submitEvent(undefined, eventOn(day, 'My tea & cake'), siteId)).toBe(false);

        setOnline(true);
        site.control.fail('truncated', 'core_calendar_submit_create_update_form', 1);
        await sync.syncWaiting(siteId).catch(() => undefined);
        await sync.syncWaiting(siteId);
        setOnline(false);
        expect([await namesOn(), await namesOfMonth()]).toEqual([['My tea &amp; cake'], ['My tea &amp; cake']]);

        const [event] = (await getDay()).filter(({ name }) => name.startsWith('My '));
        const later = day.add(1, 'day');
        await sync.submitEvent(event.id, eventOn(later, 'My supper'), siteId);
        setOnline(true);
        await sync.syncWaiting(siteId);
        setOnline(false);
        expect([await namesOn(), await namesOfMonth()]).toEqual([[], []]);
        setOnline(true);
        expect(await namesOn(later)).toEqual(['My supper']);
    });

    it('shows events on the days of the device where the site counts them by a profile with another time zone', async () => {
        const abroad = await startDemoSite({ port: 0, quiet: true, habits: ['abroad'] });
        try {
            siteId = await logIn(abroad.url, 'student');
            const days = TestBed.inject(AddonCalendarDeviceDays);
            const last = dayjs().add(1, 'month').endOf('month').hour(23).startOf('hour');
            const [first, middle] = [last.startOf('month').hour(1), last.date(15).hour(20)];
            for (const [start, name] of [
                [first, 'My first'],
                [middle, 'My middle'],
                [last, 'My last'],
            ] as const) {
                await sync.submitEvent(undefined, eventOn(start, name), siteId);
            }
            const { weeks } = await days.getMonth(last.startOf('month'));
            const shown = weeks.flatMap((week) =>
                week.days.flatMap(({ mday, events }) =>
                    events.filter(({ name }) => name.startsWith('My ')).map(({ name }) => `${mday} ${name}`),
                ),
            );
            expect(shown).toEqual(['1 My first', '15 My middle', `${last.date()} My last`]);
            const events = await Promise.all([0, 1].map((step) => days.getDay(last.startOf('day').add(step, 'day'))));
            expect(events.map((list) => list.map(({ name }) => name).filter((name) => name.startsWith('My ')))).toEqual([
                ['My last'],
                [],
            ]);
        } finally {
            await abroad.close();
        }
    });

    it('lets people add events of their own while nobody knows what else they may, and asks the site as soon as it can', async () => {
        siteId = await logIn(site.url, 'teacher');
        setOnline(false);
        expect([await calendar.canCreateEvents(), await calendar.getAllowedEventTypes()]).toEqual([true, ['user']]);
        // Where nothing may be kept for later, an event would be written in vain.
        const isOfflineDisabled = vi.spyOn(CoreSite.prototype, 'isOfflineDisabled').mockReturnValue(true);
        expect(await calendar.canCreateEvents()).toBe(false);
        isOfflineDisabled.mockRestore();

        setOnline(true);
        // A slow site is waited for: else an event for the class would become the teacher's own.
        vi.spyOn(TestBed.inject(CoreSiteSilence), 'outlasts').mockResolvedValue(true);
        const types = await calendar.getAllowedEventTypes();
        expect(types).toContain('course');
        setOnline(false);
        expect(await calendar.getAllowedEventTypes()).toEqual(types);
    });

    it('makes an event for one group though another group has got the same since the line broke off', async () => {
        siteId = await logIn(site.url, 'teacher');
        const [morning, afternoon] = [31, 32];
        const exam = (groupid: number) => eventOn(day, 'My exam', { eventtype: 'group', groupcourseid: 3, groupid });
        site.control.fail('cut', 'core_calendar_submit_create_update_form', 1);
        expect(await sync.submitEvent(undefined, exam(morning), siteId)).toBe(false);
        await calendar.submitEventOnline(0, exam(afternoon), siteId);
        await sync.syncWaiting(siteId);
        const found = (await getDay()).filter(({ name }) => name === 'My exam').map(({ groupid }) => groupid);
        expect(found.sort()).toEqual([morning, afternoon]);
    });

    it('sends an event that was changed after its answer got lost as a change, and makes no second one', async () => {
        site.control.fail('truncated', 'core_calendar_submit_create_update_form', 1);
        await sync.submitEvent(undefined, eventOn(day, 'My walk'), siteId);
        const [{ id }] = await TestBed.inject(AddonCalendarOfflineProvider).events.getAll({}, siteId);
        await sync.submitEvent(id, eventOn(day, 'My long walk'), siteId);
        expect(await namesOn()).toEqual(['My long walk']);
    });

    it('keeps what the site refuses for the user to see, and sends the rest, but nothing that is being edited', async () => {
        setOnline(false);
        const more = { location: 'Pier <3>', duration: AddonCalendarDuration.minutes, timedurationminutes: 45 };
        await sync.submitEvent(undefined, eventOn(day, 'My feast', { eventtype: 'site', ...more }), siteId);
        await sync.submitEvent(undefined, eventOn(day, 'My swim'), siteId);
        await sync.submitEvent(undefined, eventOn(day, 'My nap'), siteId);
        const { events } = TestBed.inject(AddonCalendarOfflineProvider);
        const nap = (await events.getAll({}, siteId)).find(({ name }) => name === 'My nap')!;
        const editing = sync.startEditing(nap.id, siteId);

        setOnline(true);
        expect(await sync.syncEvents(siteId)).toMatchObject({ updated: true, remains: true });
        expect([await namesOn(), (await events.getAll({}, siteId)).map(({ name }) => name)]).toEqual([['My swim'], ['My nap']]);
        const place = { activityId: AddonCalendarSyncProvider.SYNC_ID };
        const refused = await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonCalendarProvider.COMPONENT, place, siteId);
        expect(refused).toMatchObject([
            { text: expect.stringMatching(/10:00 AM » .*10:45 AM<\/p><p>Pier &lt;3&gt;<\/p><p>Bring <b>tea<\/b>/) },
        ]);
        editing.end();
    });

    it('does not complain when another device has deleted the same, unless some of a series is left', async () => {
        await sync.submitEvent(undefined, eventOn(day, 'My walk'), siteId);
        await sync.submitEvent(undefined, eventOn(day, 'My lesson', { repeats: 2 }), siteId);
        await sync.submitEvent(undefined, eventOn(day, 'My swim', { repeats: 2 }), siteId);
        const seen = [...(await getDay()), ...(await getDay(day.add(7, 'day')))];
        await TestBed.inject(AddonCalendarRemindersProvider).followEvents(seen, siteId);
        const [walk, lesson, swim] = ['My walk', 'My lesson', 'My swim'].map((name) =>
            seen.find((event) => event.name === name)!,
        );
        setOnline(false);
        for (const [event, isSeries] of [
            [walk, false],
            [lesson, true],
            [swim, true],
        ] as const) {
            await sync.deleteEvent(event, isSeries, siteId);
        }
        const events = [
            { eventid: walk.id, repeat: false },
            { eventid: lesson.id, repeat: true },
            { eventid: swim.id, repeat: false },
        ];
        await site.control.act('student', 'core_calendar_delete_calendar_events', { events });
        setOnline(true);
        expect((await sync.syncEvents(siteId)).warnings).toEqual([expect.stringContaining('My swim')]);
    });

    describe('takes to a series', () => {
        const weeks = [0, 1, 2].map((week) => day.add(week, 'week').startOf('minute'));
        const change = async ({ id }: AddonCalendarEvent, fields: Partial<AddonCalendarEventForm['group']['value']>) => {
            const form = TestBed.runInInjectionContext(() => new AddonCalendarEventForm());
            const event = await calendar.getEvent(id, { siteId, filter: false });
            form.fillWithEvent(event, TestBed.inject(AddonCalendarHelperProvider).getTexts(event), 'user');
            form.group.patchValue(fields);

            return sync.submitEvent(id, form.getData(), siteId);
        };
        /** Hours after the time at which each event was to be, and what else the site says of it. */
        const readSeries = async () => {
            const days = weeks.map((when) =>
                site.control.act('student', 'core_calendar_get_calendar_day_view', {
                    year: when.year(),
                    month: when.month() + 1,
                    day: when.date(),
                }),
            );
            const found = ((await Promise.all(days)) as { events: AddonCalendarEvent[] }[]).map(({ events }) =>
                events.filter(({ name }) => name.startsWith('My ')),
            );

            return found.map((events, week) =>
                events.map(({ name, location, timestart }) =>
                    [name, location, (timestart - weeks[week].unix()) / 3600].join(' '),
                ),
            );
        };
        const addSeries = async () => {
            await sync.submitEvent(undefined, eventOn(weeks[0], 'My lesson', { repeats: 3 }), siteId);
            const events = (await Promise.all(weeks.map((week) => getDay(week)))).flat();
            const series = events.filter(({ name }) => name === 'My lesson');
            await Promise.all(series.map(({ id }) => calendar.getEvent(id, { siteId, filter: false })));
            await TestBed.inject(AddonCalendarRemindersProvider).followEvents(series, siteId);

            return series;
        };
        const toInput = (time: dayjs.Dayjs) => time.format('YYYY-MM-DDTHH:mm');

        it.each(['', 'cut'])('what was changed of it in order, each with what came of the one before %s', async (failure) => {
            const [first, second, third] = await addSeries();
            setOnline(false);
            await change(first, { timestart: toInput(weeks[0].add(2, 'hour')) });
            await change(second, { timestart: toInput(weeks[1].add(4, 'hour')), repeateditall: false });
            await change(third, { location: 'Pier', repeateditall: false });
            // A correction comes before what was changed of single dates since.
            await change(first, { timestart: toInput(weeks[0].add(1, 'hour')) });
            setOnline(true);
            if (failure) {
                const send = calendar.submitEventOnline.bind(calendar);
                let isFirst = true;
                vi.spyOn(calendar, 'submitEventOnline').mockImplementation(async (id, ...others) => {
                    if (id !== first.id && isFirst) {
                        isFirst = false;
                        throw new Error('The line broke off.');
                    }

                    return send(id, ...others);
                });
                await expect(sync.syncEvents(siteId)).rejects.toThrow('broke off');
            }
            expect((await sync.syncEvents(siteId)).warnings).toEqual([]);
            expect(await readSeries()).toEqual([['My lesson  1'], ['My lesson  4'], ['My lesson Pier 1']]);
        });

        it('a change for all though the date on which it was made is deleted then', async () => {
            const [first] = await addSeries();
            setOnline(false);
            await change(first, { timestart: toInput(weeks[0].add(1, 'hour')) });
            await sync.deleteEvent(first, false, siteId);
            setOnline(true);
            expect((await sync.syncEvents(siteId)).warnings).toEqual([]);
            expect(await readSeries()).toEqual([[], ['My lesson  1'], ['My lesson  1']]);
            setOnline(false);
            const known = await Promise.all(weeks.map((week) => getDay(week)));
            const shown = known.map((events) => events.filter(({ name }) => name === 'My lesson'));
            expect(shown.map(([event]) => event?.timestart)).toEqual([
                undefined,
                ...weeks.slice(1).map((week) => week.add(1, 'hour').unix()),
            ]);
        });

        it.each([
            [3, [['My exam  0'], ['My exam  0'], ['My exam  0']]],
            [2, [['My exam  0'], ['My exam  0'], []]],
            [undefined, [['My exam  0'], [], []]],
        ])('a correction that was made before its arrival was known, for %s weeks', async (repeats, expected) => {
            site.control.fail('truncated', 'core_calendar_submit_create_update_form', 1);
            await sync.submitEvent(undefined, eventOn(weeks[0], 'My lesson', { repeats: 3 }), siteId);
            const [{ id }] = await TestBed.inject(AddonCalendarOfflineProvider).events.getAll({}, siteId);
            await sync.submitEvent(id, eventOn(weeks[0], 'My exam', { repeats }), siteId);
            expect(await readSeries()).toEqual(expected);
        });

        it('a second change though the first was still on its way', async () => {
            const [first] = await addSeries();
            site.control.slow(500, 'core_calendar_submit_create_update_form');
            const changes = [change(first, { location: 'Pier' })];
            await vi.waitFor(async () =>
                expect(await TestBed.inject(AddonCalendarOfflineProvider).hasOfflineData(siteId)).toBe(true),
            );
            changes.push(change(first, { location: 'Harbour' }));
            expect(await Promise.all(changes)).toEqual([true, true]);
            expect(await readSeries()).toEqual(weeks.map(() => ['My lesson Harbour 0']));
        });
    });

    it('deletes a whole series, with its reminders and what was changed of it before', async () => {
        const reminders = TestBed.inject(AddonCalendarRemindersProvider);
        const offline = TestBed.inject(AddonCalendarOfflineProvider);
        expect(await sync.submitEvent(undefined, eventOn(day, 'My lesson', { repeats: 3 }), siteId)).toBe(true);
        const nextWeek = day.add(7, 'day');
        const [first] = (await getDay()).filter(({ name }) => name === 'My lesson');
        const [second] = (await getDay(nextWeek)).filter(({ name }) => name === 'My lesson');
        expect(second).toMatchObject({ name: 'My lesson', eventcount: 3, repeatid: first.repeatid });
        await calendar.getEvent(first.id);
        await reminders.followEvents([first, second], siteId);
        expect(await reminders.getEventReminders(second.id, siteId)).toHaveLength(1);

        setOnline(false);
        await sync.submitEvent(first.id, eventOn(day, 'My late lesson'), siteId);
        await sync.submitEvent(second.id, eventOn(nextWeek, 'My second lesson'), siteId);
        const getDeleted = async () => [...(await TestBed.inject(AddonCalendarHelperProvider).getWaiting(siteId)).deleted];
        expect(await sync.deleteEvent(first, true, siteId)).toBe(false);
        expect(await getDeleted()).toEqual([first.id, second.id]);
        expect(await sync.undoDelete(second.id, siteId)).toBe(true);
        expect(await getDeleted()).toEqual([]);
        await sync.deleteEvent(first, true, siteId);

        setOnline(true);
        // As long as the site cannot delete it, nothing is changed of it either.
        site.control.fail('cut', 'core_calendar_delete_calendar_events', 1);
        await sync.syncEvents(siteId).catch(() => undefined);
        const onSite = await site.control.act('student', 'core_calendar_get_calendar_event_by_id', { eventid: second.id });
        expect(onSite).toMatchObject({ event: { name: 'My lesson' } });

        expect((await sync.syncEvents(siteId)).warnings).toEqual([]);
        expect([await namesOn(), await namesOn(nextWeek), await offline.hasOfflineData(siteId)]).toEqual([[], [], false]);
        expect(await reminders.getEventReminders(second.id, siteId)).toEqual([]);
        // The device must not bring back what the site says is gone.
        await expect(calendar.getEvent(first.id)).rejects.toMatchObject({ errorcode: 'invalidrecord' });
    });

    it('takes a deletion back only while the site has not done it', async () => {
        const offline = TestBed.inject(AddonCalendarOfflineProvider);
        const deleting = 'core_calendar_delete_calendar_events';
        const waiting = async () => (await offline.deletions.getAll({}, siteId)).map(({ id }) => id);
        for (const name of ['My first', 'My second', 'My third']) {
            await sync.submitEvent(undefined, eventOn(day, name), siteId);
        }
        const [first, second, third] = await getDay().then((events) => events.filter(({ name }) => name.startsWith('My ')));

        site.control.slow(500, deleting);
        const deletion = sync.deleteEvent(first, false, siteId);
        await vi.waitFor(async () => expect(await waiting()).toEqual([first.id]));
        expect(await sync.undoDelete(first.id, siteId)).toBe(false);
        expect(await namesOn()).toEqual([second.name, third.name]);
        expect(await deletion).toBe(true);
        site.control.behave();

        site.control.fail('truncated', deleting, 1);
        expect(await sync.deleteEvent(second, false, siteId)).toBe(false);
        expect(await sync.undoDelete(second.id, siteId)).toBe(false);
        // The site has been asked, so nothing is left to send.
        expect(await waiting()).toEqual([]);

        site.control.fail('cut', '*', 1);
        expect(await sync.deleteEvent(third, false, siteId)).toBe(false);
        expect(await sync.undoDelete(third.id, siteId)).toBe(true);
        await sync.syncWaiting(siteId);
        expect([await waiting(), await namesOn()]).toEqual([[], [third.name]]);
    });

    it('reminds once of each event that is to come, and no more of one that is over or moved into the past', async () => {
        const notifications = TestBed.inject(CoreLocalNotificationsProvider);
        vi.spyOn(notifications, 'isAvailable').mockReturnValue(true);
        const schedule = vi.spyOn(notifications, 'schedule').mockResolvedValue();
        const cancel = vi.spyOn(notifications, 'cancel').mockResolvedValue();
        const reminders = TestBed.inject(AddonCalendarRemindersProvider);
        const event: AddonCalendarEvent = { id: 5, name: 'Trip', eventtype: 'user', timestart: day.unix(), timeduration: 0 };

        // An event of several days comes several times, and months are looked at again and again.
        await Promise.all([reminders.followEvents([event, event], siteId), reminders.followEvents([event], siteId)]);
        const expected = (time: dayjs.Dayjs) => expect.objectContaining({ title: 'Trip', trigger: { at: time.valueOf() } });
        expect(schedule.mock.calls).toEqual([[expected(day.subtract(1, 'hour')), AddonCalendarProvider.COMPONENT, siteId]]);

        const own = event.timestart - 7200;
        const before = (await reminders.getEventReminders(event.id, siteId)).length;
        await reminders.addEventReminder(event, own, siteId);
        await reminders.addEventReminder(event, own + 1, siteId);
        const [added, ...others] = (await reminders.getEventReminders(event.id, siteId)).filter(({ time }) => time >= own);
        expect([others, (await reminders.getEventReminders(event.id, siteId)).length]).toEqual([[], before + 1]);
        await reminders.deleteEventReminder(added, siteId);
        cancel.mockClear();

        await reminders.setDefaultNotificationTime(10, siteId);
        expect(schedule).toHaveBeenLastCalledWith(expected(day.subtract(10, 'minute')), expect.anything(), siteId);

        await reminders.followEvents([{ ...event, timestart: day.subtract(9, 'day').unix() }], siteId);
        expect([cancel.mock.calls.length, await reminders.getEventReminders(5, siteId)]).toEqual([1, []]);
        await reminders.followEvents([event], siteId);
        expect(await reminders.getEventReminders(5, siteId)).toHaveLength(1);
    });

    it('reminds of no event that somebody has cancelled elsewhere, and of one that was put off by weeks only then', async () => {
        const reminders = TestBed.inject(AddonCalendarRemindersProvider);
        vi.spyOn(reminders, 'isAvailable').mockReturnValue(true);
        const soon = dayjs().add(3, 'day');
        await sync.submitEvent(undefined, eventOn(soon, 'My lecture'), siteId);
        await sync.submitEvent(undefined, eventOn(soon, 'My exam'), siteId);
        const find = async (name: string) => (await getDay(soon)).find((event) => event.name === name)!;
        const [cancelled, kept] = [await find('My lecture'), await find('My exam')];
        await reminders.followEvents([cancelled, kept], siteId);
        await site.control.act('student', 'core_calendar_delete_calendar_events', {
            events: [{ eventid: cancelled.id, repeat: 0 }],
        });
        const later = soon.add(40, 'day');
        await calendar.submitEventOnline(kept.id, eventOn(later, 'My exam'), siteId);
        await calendar.invalidateAllEvents(siteId);

        const schedule = vi.spyOn(TestBed.inject(CoreLocalNotificationsProvider), 'schedule').mockResolvedValue();
        await reminders.followAllSites();
        expect(await reminders.getEventReminders(cancelled.id, siteId)).toEqual([]);
        expect(await reminders.getEventReminders(kept.id, siteId)).toHaveLength(1);
        const at = later.subtract(1, 'hour').startOf('second').valueOf();
        expect(schedule.mock.calls.filter(([{ title }]) => title === 'My exam')).toEqual([
            [expect.objectContaining({ trigger: { at } }), AddonCalendarProvider.COMPONENT, siteId],
        ]);
    });

    it('finds events that the list leaves out in their month, and asks for none by itself', async () => {
        const reminders = TestBed.inject(AddonCalendarRemindersProvider);
        vi.spyOn(reminders, 'isAvailable').mockReturnValue(true);
        const fair = dayjs().add(5, 'day');
        const events = (await getDay(fair)).filter(({ eventtype }) => eventtype === 'category');
        expect(events).toHaveLength(1);
        await reminders.followEvents(events, siteId);

        site.control.forgetRequests();
        await reminders.followAllSites();
        expect(site.control.calls()).toContain('core_calendar_get_calendar_events');
        expect(site.control.calls()).not.toContain('core_calendar_get_calendar_event_by_id');
        expect(await reminders.getEventReminders(events[0].id, siteId)).toHaveLength(1);
    });

    it('leaves a reminder on screen that is shown late because the app was closed', async () => {
        const notifications = TestBed.inject(CoreLocalNotificationsProvider);
        vi.spyOn(notifications, 'isAvailable').mockReturnValue(true);
        const cancel = vi.spyOn(notifications, 'cancel').mockResolvedValue();
        const isTriggered = vi.spyOn(notifications, 'isTriggered').mockResolvedValue(true);
        const follow = (id: number) =>
            TestBed.inject(AddonCalendarRemindersProvider).followEvents(
                [{ id, name: 'Trip', eventtype: 'user', timestart: dayjs().add(10, 'minute').unix(), timeduration: 0 }],
                siteId,
            );
        await follow(5);
        expect(cancel).not.toHaveBeenCalled();
        isTriggered.mockResolvedValue(false);
        await follow(6);
        expect(cancel).toHaveBeenCalledOnce();
    });

    it('tells of what was missed while the app was closed, and of nothing else that is past', async () => {
        const notifications = TestBed.inject(CoreLocalNotificationsProvider);
        vi.spyOn(notifications, 'isAvailable').mockReturnValue(true);
        const late: string[] = [];
        vi.spyOn(notifications, 'schedule').mockImplementation(async ({ title, trigger }) => {
            late.push(...(Number(trigger!.at) <= Date.now() ? [title!] : []));
        });
        const isTriggered = vi.spyOn(notifications, 'isTriggered').mockResolvedValue(false);
        const open = async () => {
            const reminders = TestBed.runInInjectionContext(() => new AddonCalendarRemindersProvider());
            await reminders.followAllSites();

            return reminders;
        };
        const start = dayjs();
        const comingIn = (minutes: number, id: number, name: string) => ({
            ...{ id, name, eventtype: 'user', timeduration: 0 },
            timestart: start.add(minutes, 'minute').unix(),
        });
        const events = [comingIn(50, 5, 'Heard of too late'), comingIn(90, 6, 'Dentist'), comingIn(110, 7, 'Trip')];
        await (await open()).followEvents(events, siteId);
        expect(late).toEqual([]);

        vi.useFakeTimers({ toFake: ['Date'], now: start.add(40, 'minute').toDate() });
        try {
            await open();
            expect(late).toEqual(['Dentist']);
            isTriggered.mockImplementation(async ({ trigger }) => Number(trigger!.at) <= Date.now());
            vi.setSystemTime(start.add(100, 'minute').toDate());
            await open();
            // By now the dentist has been.
            expect(late).toEqual(['Dentist']);
        } finally {
            vi.useRealTimers();
        }
    });

    it('reminds of events as the user left them offline, and of none that was given up', async () => {
        const notifications = TestBed.inject(CoreLocalNotificationsProvider);
        vi.spyOn(notifications, 'isAvailable').mockReturnValue(true);
        const asked = new Map<number, string>();
        vi.spyOn(notifications, 'schedule').mockImplementation(async ({ id, title, trigger }) => {
            asked.set(id!, `${title} ${dayjs(trigger!.at).diff(day, 'hour')}`);
        });
        vi.spyOn(notifications, 'cancel').mockImplementation(async (id) => void asked.delete(id));
        const shown = () => [...asked.values()].sort();
        await sync.submitEvent(undefined, eventOn(day, 'My race'), siteId);
        const [race] = (await getDay()).filter(({ name }) => name === 'My race');

        setOnline(false);
        await sync.submitEvent(undefined, eventOn(day, 'My rest'), siteId);
        await sync.submitEvent(race.id, eventOn(day.add(5, 'hour'), 'My race'), siteId);
        expect(shown()).toEqual(['My race 4', 'My rest -1']);
        await sync.deleteEvent(race, false, siteId);
        expect(shown()).toEqual(['My rest -1']);
        await sync.undoDelete(race.id, siteId);
        await sync.discard(race.id, siteId);
        expect(shown()).toEqual(['My race -1', 'My rest -1']);

        setOnline(true);
        await sync.syncWaiting(siteId);
        expect(shown()).toEqual(['My race -1', 'My rest -1']);
        const [rest] = (await getDay()).filter(({ name }) => name === 'My rest');
        await sync.deleteEvent(rest, false, siteId);
        expect(shown()).toEqual(['My race -1']);
    });

    it('reminds after a reload of all that is known, also of what is months ahead or waits', async () => {
        const notifications = TestBed.inject(CoreLocalNotificationsProvider);
        vi.spyOn(notifications, 'isAvailable').mockReturnValue(true);
        const schedule = vi.spyOn(notifications, 'schedule').mockResolvedValue();
        const exam = { id: 5, name: 'My exam', eventtype: 'user', timestart: day.add(6, 'week').unix(), timeduration: 0 };
        await TestBed.inject(AddonCalendarRemindersProvider).followEvents([exam], siteId);
        setOnline(false);
        await sync.submitEvent(undefined, eventOn(day, 'My race'), siteId);

        schedule.mockClear();
        await TestBed.runInInjectionContext(() => new AddonCalendarRemindersProvider()).followAllSites();
        expect(schedule.mock.calls.map(([{ title }]) => title).filter((title) => title?.startsWith('My '))).toEqual([
            'My exam',
            'My race',
        ]);
    });

    it('reminds from the first login on, also where the account was logged out or removed before', async () => {
        const notifications = TestBed.inject(CoreLocalNotificationsProvider);
        vi.spyOn(notifications, 'isAvailable').mockReturnValue(true);
        const schedule = vi.spyOn(notifications, 'schedule').mockResolvedValue();
        const isAsked = () => schedule.mock.calls.some(([{ title }]) => title === 'My race');
        TestBed.runInInjectionContext(() => new AddonCalendarModule());
        await sync.submitEvent(undefined, eventOn(day, 'My race'), siteId);
        await TestBed.inject(AddonCalendarRemindersProvider).followAllSites();
        expect(isAsked()).toBe(true);

        const sites = TestBed.inject(CoreSitesProvider);
        for (const end of [() => sites.setSiteLoggedOut(siteId, true), () => sites.deleteSite(siteId)]) {
            await end();
            schedule.mockClear();
            await logIn(site.url, 'student');
            await vi.waitUntil(isAsked);
        }
    });

    it('sends nobody to the settings of a browser that has no notifications', () => {
        const fixture = TestBed.createComponent(AddonCalendarRemindersPermissionComponent);
        fixture.detectChanges();
        expect(fixture.nativeElement.textContent.trim()).toBe('');
    });

    it('asks whether it may remind only those who wish for it, and says if it may not', async () => {
        const requestPermission = vi.fn().mockResolvedValue('denied');
        vi.stubGlobal('Notification', Object.assign(vi.fn(), { permission: 'default', requestPermission }));
        TestBed.inject(SystemNotices).permission.set('default');
        Object.defineProperty(navigator, 'userActivation', { value: { isActive: true }, configurable: true });
        const event = { id: 5, name: 'Trip', eventtype: 'user', timestart: day.unix(), timeduration: 0 };
        const reminders = TestBed.inject(AddonCalendarRemindersProvider);
        const fixture = TestBed.createComponent(AddonCalendarRemindersComponent);
        fixture.componentRef.setInput('event', event);
        fixture.autoDetectChanges();
        const element = fixture.nativeElement as HTMLElement;
        await vi.waitUntil(() => element.querySelector('.addon-calendar-reminder'));
        await vi.waitUntil(async () => (await TestBed.inject(DeviceLocalNotifications).getAllScheduled()).length);
        expect([requestPermission.mock.calls.length, element.textContent]).toEqual([
            0,
            expect.stringContaining('while this app is open'),
        ]);

        await reminders.addEventReminder(event, event.timestart - 600, siteId);
        expect(requestPermission).toHaveBeenCalledOnce();
        await vi.waitUntil(() => element.textContent.includes('Notifications are blocked'));
        Object.assign(Notification, { permission: 'granted' });
        window.dispatchEvent(new Event('focus'));
        await vi.waitUntil(() => !element.textContent.includes('Notifications are blocked'));
        vi.unstubAllGlobals();
        Reflect.deleteProperty(navigator, 'userActivation');
    });

    it('keeps all languages of a text that the user leaves alone, also if the device knows only one', async () => {
        const description = '<span class="multilang" lang="en">Tea</span> <span class="multilang" lang="de">Tee</span>';
        await sync.submitEvent(undefined, eventOn(day, 'My break', { description }), siteId);
        const [{ id }] = (await getDay()).filter(({ name }) => name === 'My break');
        const readWritten = () => calendar.getEvent(id, { siteId, filter: false });
        const rename = async (name: string) => {
            const form = TestBed.runInInjectionContext(() => new AddonCalendarEventForm());
            const event = await readWritten();
            form.fillWithEvent(event, TestBed.inject(AddonCalendarHelperProvider).getTexts(event), 'user');
            form.controls.name.setValue(name);
            await sync.submitEvent(id, form.getData(), siteId);
        };

        setOnline(false);
        await expect(readWritten()).resolves.toMatchObject({ description: 'Tea', isFiltered: true });
        await rename('My long break');
        setOnline(true);
        await sync.syncWaiting(siteId);
        // Now it is known as it was written, and stays so.
        setOnline(false);
        expect(await readWritten()).toMatchObject({ name: 'My long break', description });
        await rename('My break');
        setOnline(true);
        await sync.syncWaiting(siteId);
        expect(await readWritten()).toMatchObject({ name: 'My break', description });
    });

    it('changes of an event what the user changed, and takes nothing back that was changed on the site', async () => {
        const written = { description: WRITTEN_TEXT, location: 'Pier' };
        await sync.submitEvent(undefined, eventOn(day, 'My crabs', written), siteId);
        const [{ id }] = (await getDay()).filter(({ name }) => name === 'My crabs');
        const readSite = async () => {
            const answer = await site.control.readStored('student', 'core_calendar_get_calendar_event_by_id', { eventid: id });

            return (answer as { event: AddonCalendarEvent }).event;
        };
        const open = async () => {
            const form = TestBed.runInInjectionContext(() => new AddonCalendarEventForm());
            const event = await calendar.getEvent(id, { siteId, filter: false });
            expect(event.description).toMatch(/src="http[^"]+crab.png"/);
            form.fillWithEvent(event, TestBed.inject(AddonCalendarHelperProvider).getTexts(event), 'user');

            return form;
        };
        const [form, other] = [await open(), await open()];
        other.controls.location.setValue('Hall <B> & C');
        await sync.submitEvent(id, other.getData(), siteId);

        setOnline(false);
        const location = 'Hall &lt;B&gt; &amp; C';
        expect(await calendar.getEvent(id, { siteId, filter: false })).toMatchObject({ location });
        const later = day.add(1, 'hour');
        form.controls.timestart.setValue(later.format('YYYY-MM-DDTHH:mm'));
        await sync.submitEvent(id, form.getData(), siteId);
        setOnline(true);
        await sync.syncWaiting(siteId);
        expect(await readSite()).toMatchObject({ location, description: WRITTEN_TEXT });
        expect((await readSite()).timestart).toBe(later.startOf('minute').unix());
    });

    it('sends a change again that broke off, whichever field it is of, and refuses none that had arrived', async () => {
        const description = '<p><a href="https://pier.example/old">Boats</a></p>';
        const link = description.replace('old', 'new');
        const until = { duration: AddonCalendarDuration.until, timedurationuntil: day.add(1, 'hour').unix() };
        await sync.submitEvent(undefined, eventOn(day, 'My boats', { description, ...until }), siteId);
        const [{ id }] = (await getDay()).filter(({ name }) => name === 'My boats');
        const read = () =>
            calendar.getEvent(id, { siteId, filter: false, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork });
        const end = day.add(3, 'hour').format('YYYY-MM-DDTHH:mm');
        const cases = [
            [{ timedurationuntil: end }, { timeduration: 3 * 3600 }],
            [{ duration: AddonCalendarDuration.minutes, timedurationminutes: 45 }, { timeduration: 45 * 60 }],
            [{ description: link }, { description: link }],
            [{ duration: AddonCalendarDuration.none }, { timeduration: 0 }],
        ] as const;
        for (const [change, expected] of cases) {
            for (const kind of ['cut', 'truncated'] as const) {
                const before = await read();
                const form = TestBed.runInInjectionContext(() => new AddonCalendarEventForm());
                form.fillWithEvent(before, TestBed.inject(AddonCalendarHelperProvider).getTexts(before), 'user');
                form.group.patchValue(change);
                site.control.fail(kind, 'core_calendar_submit_create_update_form', 1);
                expect(await sync.submitEvent(id, form.getData(), siteId)).toBe(false);
                expect(await sync.syncEvents(siteId)).toMatchObject({ warnings: [] });
                expect(await read()).toMatchObject(expected);
                if (kind === 'cut') {
                    // Once more from the start, for an answer that gets lost.
                    await sync.submitEvent(id, eventOn(day, 'My boats', { description, ...until }), siteId);
                }
            }
        }
    });

    it('shows the days of a month that was seen also without a connection', async () => {
        await sync.submitEvent(undefined, eventOn(day, 'My picnic'), siteId);
        await calendar.getMonthlyEvents(day.year(), day.month() + 1);
        setOnline(false);
        expect(await namesOn()).toEqual(['My picnic']);
        await expect(namesOn(day.add(2, 'month'))).rejects.toBeTruthy();
    });

    it('keeps what months tell of an event when a list tells less', async () => {
        const reminders = TestBed.inject(AddonCalendarRemindersProvider);
        const trip = ({ name }: AddonCalendarEvent) => name === 'A night on the island';
        const list = (await calendar.getEventsList()).filter(trip);
        const ofDay = (await getDay()).filter(trip);
        for (const events of [list, ofDay, list]) {
            await reminders.followEvents(events, siteId);
        }
        setOnline(false);
        expect(await calendar.getEvent(list[0].id)).toMatchObject({ course: ofDay[0].course, normalisedeventtype: 'course' });
    });

    it('reads the list of an older site, and one event of it without a connection', async () => {
        await calendar.getEventsList(undefined, 0, 30);
        const events = await calendar.getEventsList(undefined, 0, 30);
        expect(events.map(({ name }) => name)).toEqual(expect.arrayContaining(['Dentist', 'A night on the island']));
        await TestBed.inject(AddonCalendarRemindersProvider).followEvents(events, siteId);
        setOnline(false);
        expect(await calendar.getEvent(events[0].id)).toMatchObject({ name: events[0].name });
        await expect(calendar.getEvent(1)).rejects.toBeTruthy();
    });

    it('has a course chosen when it is opened from there, but none for the site home', () => {
        const getChosen = (courseId: number) => {
            const state = TestBed.runInInjectionContext(() => new AddonCalendarPageState(signal(courseId), siteId, 'index'));
            TestBed.tick();

            return state.filter().courseId;
        };
        expect([7, TestBed.inject(CoreSitesProvider).getCurrentSiteHomeId()].map(getChosen)).toEqual([7, undefined]);
    });

    it('follows a filter of types and of a course with its categories', () => {
        const helper = TestBed.inject(AddonCalendarHelperProvider);
        const base = { name: '', timestart: 1, timeduration: 0 };
        const events = [
            { id: 1, eventtype: 'user' },
            { id: 2, eventtype: 'course', courseid: 5 },
            { id: 3, eventtype: 'due', normalisedeventtype: 'course', courseid: 6, modulename: 'assign' },
            { id: 4, eventtype: 'category', categoryid: 1 },
            { id: 5, eventtype: 'category', categoryid: 3 },
            { id: 6, eventtype: 'course', courseid: 1 },
        ].map((event) => helper.formatEvent({ ...base, ...event }));
        const categories = new Map(
            [
                [1, 0],
                [2, 1],
                [3, 1],
            ].map(([id, parent]) => [id, { id, parent, name: '', coursecount: 0, sortorder: 0, depth: 1 }]),
        );
        const filter = (changes: object) =>
            helper.filterEvents(events, { ...getFilter(), filtered: true, ...changes }, categories).map(({ id }) => id);

        expect(filter({ filtered: false, courseId: 5 })).toEqual([1, 2, 3, 4, 5, 6]);
        expect(filter({ course: false })).toEqual([1, 4, 5]);
        expect(filter({ courseId: 5, categoryId: 2 })).toEqual([1, 2, 4, 6]);
    });
});

describe('A view of the calendar', () => {
    it('lets people choose events while the site still names the courses, and opens that once', async () => {
        const dismissed = Promise.withResolvers<void>();
        const popover = { present: vi.fn(), onWillDismiss: () => dismissed.promise };
        const create = vi.fn(async () => popover);
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: PopoverController, useValue: { create } }],
            imports: [TestStackModule],
        });
        vi.spyOn(TestBed.inject(CoreCoursesHelperProvider), 'getCoursesForPopover').mockReturnValue(new Promise(() => undefined));
        const fixture = TestBed.createComponent(AddonCalendarPageButtonsComponent);
        fixture.componentRef.setInput('state', { filter: signal(getFilter()), hasOffline: signal(false) });
        fixture.autoDetectChanges();
        const button = (fixture.nativeElement as HTMLElement).querySelector('ion-button')!;
        button.click();
        button.click();
        await vi.waitUntil(() => popover.present.mock.calls.length);
        expect(create).toHaveBeenCalledTimes(1);
    });

    const openFilter = (courseId?: number) => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const listing = Promise.withResolvers<CoreCoursesForPopover>();
        vi.spyOn(TestBed.inject(CoreCoursesHelperProvider), 'getCoursesForPopover').mockReturnValue(listing.promise);
        const chosen: AddonCalendarFilter[] = [];
        TestBed.inject(CoreEventsProvider).on(AddonCalendarProvider.FILTER_CHANGED_EVENT, (filter) => void chosen.push(filter));
        const fixture = TestBed.createComponent(AddonCalendarFilterPopoverComponent);
        fixture.componentRef.setInput('filter', getFilter(courseId));
        fixture.autoDetectChanges();
        const toggle = (fixture.nativeElement as HTMLElement).querySelector('ion-toggle')!;
        const hideOwn = () => toggle.dispatchEvent(new CustomEvent('ionChange', { detail: { checked: false } }));
        hideOwn();
        expect(chosen).toMatchObject([{ user: false }]);

        return { fixture, listing, chosen, hideOwn };
    };
    const courses = [
        { id: -1, fullname: 'All', category: -1 },
        { id: 7, fullname: 'Tides', category: 3 },
    ];

    it.each([
        [7, { courseId: 7, categoryId: 3 }],
        [8, { courseId: undefined, categoryId: undefined }],
    ])('that was opened from course %i is narrowed to it only if the user takes part there', async (courseId, expected) => {
        const { listing, chosen, hideOwn } = openFilter(courseId);
        listing.resolve({ courses });
        await new Promise((resolve) => setTimeout(resolve));
        hideOwn();
        expect(chosen[1]).toMatchObject({ user: false, filtered: true, ...expected });
    });

    it('stays narrowed to its course when the courses cannot be read', async () => {
        const { listing, chosen, hideOwn } = openFilter(7);
        listing.reject(new Error());
        await new Promise((resolve) => setTimeout(resolve));
        hideOwn();
        expect(chosen).toMatchObject([{ courseId: 7 }, { courseId: 7 }]);
    });

    it('is not filtered again by courses that come when the choice is over', async () => {
        const { fixture, listing, chosen } = openFilter(7);
        fixture.destroy();
        listing.resolve({ courses });
        await new Promise((resolve) => setTimeout(resolve));
        expect(chosen).toHaveLength(1);
    });

    it.each([true, false])('offers its reminders only where something can show them (%s)', async (isSupported) => {
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: PopoverController, useValue: {} }],
            imports: [TestStackModule],
        });
        vi.spyOn(TestBed.inject(DeviceLocalNotifications), 'isSupported').mockReturnValue(isSupported);
        const fixture = TestBed.createComponent(AddonCalendarPageButtonsComponent);
        fixture.componentRef.setInput('state', { filter: signal(getFilter()), hasOffline: signal(false) });
        fixture.autoDetectChanges();
        await fixture.whenStable();
        expect(!!(fixture.nativeElement as HTMLElement).querySelector('core-context-menu ion-button')).toBe(isSupported);
    });

    it('shows what was asked for last, counts as read only then, and tells once of a failure', async () => {
        const reading = new AddonCalendarReading();
        const shown: string[] = [];
        const read = ({ promise }: PromiseWithResolvers<string>) =>
            reading.read(
                (strategy) => (strategy === undefined ? promise : Promise.reject()),
                (answer) => void shown.push(answer),
            );
        const [first, second, third] = [1, 2, 3].map(() => Promise.withResolvers<string>());
        let isRead = false;
        const early = read(first).then(() => (isRead = true));
        const late = read(second);
        first.resolve('January');
        await new Promise((resolve) => setTimeout(resolve));
        expect([isRead, shown]).toEqual([false, []]);
        second.resolve('February');
        await Promise.all([early, late]);
        expect(shown).toEqual(['February']);

        const outcomes = Promise.allSettled([read(first), read(third)]);
        third.reject(new Error());
        expect((await outcomes).map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
        expect(shown).toEqual(['February']);
    });
});

describe('The form of events', () => {
    const create = (data: Partial<AddonCalendarEventFormData>) => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const form = TestBed.runInInjectionContext(() => new AddonCalendarEventForm());
        form.fill(eventOn(dayjs('2027-03-27T22:00'), 'Night', data));

        return form;
    };

    it('moves the end with the start, also while somebody types and over a change of summer time', () => {
        const form = create({ duration: AddonCalendarDuration.until, timedurationuntil: dayjs('2027-03-27T23:30').unix() });
        for (const start of ['', '0002-03-28T20:00', '2027-03-28T20:00']) {
            form.controls.timestart.setValue(start);
        }
        expect(form.controls.timedurationuntil.value).toBe('2027-03-28T21:30');
    });

    it.each<[string | undefined, Partial<AddonCalendarEventFormData>]>([
        [undefined, { courseid: undefined }],
        ['core.errorinvalidform', { name: '  ' }],
        ['core.selectacourse', { eventtype: 'course' }],
        ['core.selectacourse', { eventtype: 'group', groupid: 1 }],
        ['core.selectagroup', { eventtype: 'group', groupcourseid: 1 }],
        ['core.selectacategory', { eventtype: 'category' }],
        ['addon.calendar.invalidtimedurationuntil', { duration: AddonCalendarDuration.until, timedurationuntil: 5 }],
        ['addon.calendar.invalidtimedurationminutes', { duration: AddonCalendarDuration.minutes, timedurationminutes: 0 }],
        [undefined, { duration: AddonCalendarDuration.minutes, timedurationminutes: 1 }],
    ])('says %s of %j', (problem, data) => {
        expect(create(data).getProblem()).toBe(problem);
    });
});

describe('Calendar times', () => {
    const timeZone = process.env['TZ'];
    afterEach(() => void (process.env['TZ'] = timeZone));

    it.each([
        // In the night before, clocks go forward, or back.
        ['Europe/Madrid', '2027-03-28T09:00', 1440, '2027-03-27T09:00'],
        ['Europe/Madrid', '2027-10-31T09:00', 1440, '2027-10-30T09:00'],
        ['Europe/Madrid', '2027-03-28T03:30', 60, '2027-03-28T01:30'],
        ['America/New_York', '2027-03-14T12:00', 720, '2027-03-13T23:00'],
    ])('in %s an event at %s is announced %i minutes before, at %s', (zone, start, minutes, expected) => {
        process.env['TZ'] = zone;
        const time = getReminderTime({ timestart: dayjs(start).unix() }, { time: AT_DEFAULT_TIME }, minutes);
        expect(dayjs(time).format('YYYY-MM-DDTHH:mm')).toBe(expected);
    });

    it('reminds at the same moment wherever the device is carried', () => {
        const timestart = Date.UTC(2027, 5, 1, 12) / 1000;
        const times = ['Asia/Tokyo', 'America/Lima'].map((zone) => {
            process.env['TZ'] = zone;

            return getReminderTime({ timestart }, { time: AT_DEFAULT_TIME }, 30);
        });
        expect(times).toEqual([(timestart - 1800) * 1000, (timestart - 1800) * 1000]);
    });

    it('lays out months as the week begins', () => {
        const layOut = (month: string, firstDay: number) =>
            getEmptyMonth(dayjs(month), firstDay).weeks.map(
                ({ prepadding, days, postpadding }) => `${prepadding.length}+${days.length}+${postpadding.length}`,
            );
        // The first is a Monday, and there are 28 days.
        expect(layOut('2027-02-01', 1)).toEqual(['0+7+0', '0+7+0', '0+7+0', '0+7+0']);
        expect(layOut('2027-02-01', 0)).toEqual(['1+6+0', '0+7+0', '0+7+0', '0+7+0', '0+1+6']);
        expect(layOut('2027-05-01', 6)).toEqual(['0+7+0', '0+7+0', '0+7+0', '0+7+0', '0+3+4']);
    });

    it('calls tomorrow today once it is, on a screen that was open all the while', () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        useTexts(texts);
        const now = dayjs().hour(12);
        vi.setSystemTime(now.valueOf());
        try {
            const fixture = TestBed.createComponent(AddonCalendarEventsComponent);
            const event = { id: 1, name: 'Tea', eventtype: 'user', timestart: now.add(1, 'day').unix(), timeduration: 0 };
            fixture.componentRef.setInput('events', [event]);
            fixture.componentRef.setInput('timeFormat', '%H:%M');
            fixture.detectChanges();
            const getHeading = () => (fixture.nativeElement as HTMLElement).querySelector('h2')?.textContent;
            const before = getHeading();
            vi.setSystemTime(now.add(1, 'day').valueOf());
            document.dispatchEvent(new Event('visibilitychange'));
            fixture.detectChanges();
            expect([before, getHeading()]).toEqual(['Tomorrow', 'Today']);
        } finally {
            vi.useRealTimers();
        }
    });

    it('names only the days that are not on screen', () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        useTexts(texts);
        const times = TestBed.inject(AddonCalendarEventTimes);
        const start = dayjs('2020-05-04T22:00');
        const describe = (seconds: number, seenDay?: dayjs.Dayjs) =>
            times.describe(
                { id: 1, name: '', eventtype: 'user', timestart: start.unix(), timeduration: seconds },
                { format: '%H:%M', seenDay: seenDay?.valueOf() },
            );
        expect(describe(0)).toBe('Monday, 4 May, 22:00');
        expect(describe(1800, start)).toBe('22:00 » 22:30');
        expect(describe(7200, start)).toBe('22:00 » Tuesday, 5 May, 00:00');
        expect(describe(7200, start.add(1, 'day'))).toBe('Monday, 4 May, 22:00 » 00:00');
        const today = dayjs().startOf('day');
        const whole = { id: 1, name: '', eventtype: 'user', timestart: today.unix(), timeduration: 3600 };
        expect(times.describe(whole, { format: '%H:%M' })).toBe('Today, 00:00 » 01:00');
        const day = { ...whole, timeduration: today.add(1, 'day').unix() - today.unix() };
        expect(times.describe(day, { format: '%H:%M', seenDay: today.valueOf() })).toBe('All day');
    });
});
