/*
 * Seeds the calendar and answers the calls that show, list, write and delete its events. The
 * reading calls start from what the user can see, narrow it by day, time or type, sort it and turn
 * each event into its answer form. The writing calls look an event up among the visible ones and
 * ask for permission before they touch the stored array, which all calls share. The functions for
 * due work are passed on from the neighbouring module.
 */
import { EVENT_TYPES } from '../../../src/addon/calendar/constants.ts';
import type { Call } from '../../call.ts';
import { SiteError } from '../../errors.ts';
import { escapeHtml } from '../../filters.ts';
import { decodeForm } from '../../forms.ts';
import { bool, fn, int, list, optional, record, text } from '../../functions.ts';
import type { Part } from '../../parts.ts';
import { day, hour, now, siteHomeId, week } from '../../state.ts';
import { addEvent, type CalendarEvent, eventsOf, findEvent, mayChange, tell, visibleEvents } from './events.ts';

export * from './action-events.ts';

export const part: Part = {
    school(school) {
        const { site } = school;
        /** Seconds of a time of day, some days from today. */
        const at = (days: number, hour: number, minute = 0) => {
            const today = new Date();

            // Built from local date parts instead of added seconds, so the hour stays right when
            // the clocks change. A day past the end of the month rolls over: the 30th plus 2 in a
            // month of 31 days is the 1st.
            return new Date(today.getFullYear(), today.getMonth(), today.getDate() + days, hour, minute).getTime() / 1000;
        };
        // The count keeps the keys of a series apart, since its events share one name. Id and
        // `timemodified` come after the spread, so a copy does not take over those of its model.
        const add = (event: Partial<CalendarEvent> & { name: string }, count = 0) =>
            addEvent(site, { ...event, id: site.idFor('event', `${event.name}:${count}`), timemodified: now() - 9 * day });
        const student = school.user('student').id;

        // A minute less than a day, so it ends at 23:59 on the day it starts.
        add({ name: 'Staff outing: the school is closed', eventtype: 'site', timestart: at(9, 0), timeduration: day - 60 });
        add({
            name: 'A night on the island',
            description: '<p>Bring a sleeping bag and <strong>dry socks</strong>.</p>',
            location: 'Harbour, pier 3',
            eventtype: 'course',
            courseid: school.course('SHORE').course.id,
            timestart: at(2, 15),
            timeduration: day + 3 * 60 * 60,
        });
        add({ name: 'Science fair', eventtype: 'category', categoryid: 2, timestart: at(5, 10), timeduration: 4 * 60 * 60 });
        const chess = add({ name: 'Chess club', userid: student, timestart: at(1, 16, 30), timeduration: 90 * 60 });
        // The id is known only after adding, and this has to happen before the loop, whose copies
        // take `repeatid` along. Counts 1 to 5 then make six meetings in all.
        chess.repeatid = chess.id;
        for (let count = 1; count < 6; count++) {
            add({ ...chess, timestart: chess.timestart + count * week }, count);
        }
        add({ name: 'Dentist', userid: student, location: 'Mill Lane 4', timestart: at(3, 8, 15) });
        add({ name: 'Parents’ evening', userid: school.user('teacher').id, timestart: at(4, 18), timeduration: 2 * 60 * 60 });
    },
};

/**
 * Leaves the given array as it is; events that start together are ordered by id.
 */
const sorted = (events: CalendarEvent[]) => events.toSorted((a, b) => a.timestart - b.timestart || a.id - b.id);

/** The events that touch a day as people count it by their profiles. */
function eventsOn(call: Call, events: CalendarEvent[], year: number, month: number, mday: number): CalendarEvent[] {
    // For people abroad a day begins nine hours earlier than on the server: it runs from 15:00 of
    // the day before to 15:00.
    const earlier = call.site.habits.has('abroad') ? 9 * hour : 0;
    // Months arrive as 1 to 12, while Date counts them from 0.
    const start = new Date(year, month - 1, mday).getTime() / 1000 - earlier;
    // Day `mday + 1` rolls into the next month where needed, and days of 23 or 25 hours get their
    // true end.
    const end = new Date(year, month - 1, mday + 1).getTime() / 1000 - earlier;

    // The end of the day is excluded. An event from 15:00 that lasts 27 hours shows on its first
    // day and on the next, where it ends at 18:00. One that ends exactly at midnight does not
    // touch the following day, and one without a duration that starts at midnight still counts for
    // the day it opens.
    return events.filter(
        ({ timestart, timeduration }) => timestart < end && (timestart >= start || timestart + timeduration > start),
    );
}

const place = { courseid: optional(int, 0), categoryid: optional(int, 0) };

export const core_calendar_get_calendar_monthly_view = fn(
    { year: int, month: int, ...place, includenavigation: optional(bool, true), mini: optional(bool, false), day: optional(int) },
    (call, { year, month }) => {
        // Weekdays are numbered as Date does, from 0 for Sunday; without a setting the week starts
        // on Monday.
        const firstDay = Number(call.site.config.get('calendar_startwday') ?? 1);
        // Gathered and sorted once for the whole month; `eventsOn` only filters, so each day keeps
        // this order.
        const events = sorted(visibleEvents(call));
        // Day 0 of the month after is the last day of this one: for month 2 of 2024 it gives 29.
        const length = new Date(year, month, 0).getDate();
        const weeks: { prepadding: number[]; postpadding: number[]; days: Record<string, unknown>[] }[] = [];
        const padding = (cells: number) => Array.from({ length: cells }, (_, index) => index);
        for (let mday = 1; mday <= length; mday++) {
            const weekday = new Date(year, month - 1, mday).getDay();
            // The column in the week. Adding 7 keeps it from going negative: a Sunday in a week
            // that starts on Monday is (0 - 1 + 7) % 7 = 6, the last column.
            const place = (weekday - firstDay + 7) % 7;
            // A week opens in column 0, and also on the 1st, wherever that falls. If the 1st is a
            // Wednesday and weeks start on Monday, two empty cells go before it.
            if (mday === 1 || place === 0) {
                weeks.push({ prepadding: padding(place), postpadding: [], days: [] });
            }
            const found = eventsOn(call, events, year, month, mday).map((event) => tell(call, event));
            const { days } = weeks.at(-1)!;
            days.push({ mday, wday: weekday, year, events: found, hasevents: found.length > 0 });
            // Fills the last week up to seven: a month that ends on a Friday, column 4, gets two
            // cells.
            if (mday === length) {
                weeks.at(-1)!.postpadding = padding(6 - place);
            }
        }

        return {
            weeks,
            daynames: padding(7).map((index) => ({ dayno: (index + firstDay) % 7 })),
            date: { year, mon: month },
        };
    },
);

/**
 * The parameter is renamed to `mday`, because `day` is the imported number of seconds. Days are
 * cut as in the monthly view, so both show the same events for a date.
 */
export const core_calendar_get_calendar_day_view = fn(
    { year: int, month: int, day: int, ...place },
    (call, { year, month, day: mday }) => ({
        events: eventsOn(call, sorted(visibleEvents(call)), year, month, mday).map((event) => tell(call, event)),
    }),
);

export const core_calendar_get_calendar_upcoming_view = fn(place, (call) => {
    // The user's own choice comes before that of the site.
    const days = Number(call.user.preferences.get('calendar_lookahead') ?? call.site.config.get('calendar_lookahead'));
    // An event that has begun stays until it ends, and the days ahead are counted from this
    // moment, not from midnight.
    const isComing = ({ timestart, timeduration }: CalendarEvent) =>
        timestart + timeduration >= now() && timestart < now() + days * day;

    return { events: sorted(visibleEvents(call).filter(isComing)).map((event) => tell(call, event)) };
});

export const core_calendar_get_calendar_event_by_id = fn({ eventid: int }, (call, { eventid }) => ({
    event: tell(call, findEvent(call, eventid)),
    warnings: [],
}));

const ids = optional(list(int), []);

export const core_calendar_get_calendar_events = fn(
    {
        options: record({
            userevents: optional(bool, true),
            siteevents: optional(bool, true),
            timestart: optional(int, 0),
            timeend: optional(int, 0),
        }),
        events: record({ eventids: ids, courseids: ids, groupids: ids, categoryids: ids }),
    },
    (call, { options, events: asked }) => {
        // One matching condition is enough, but only among events the user can see, so asking for
        // the id of a hidden event brings nothing. An event with a group is matched by that group
        // and not by its course.
        const isAsked = (event: CalendarEvent) =>
            asked.eventids.includes(event.id) ||
            (options.userevents && event.eventtype === 'user') ||
            (options.siteevents && event.eventtype === 'site') ||
            (event.groupid ? asked.groupids.includes(event.groupid) : asked.courseids.includes(event.courseid));
        // Takes events that overlap the range, both ends included; a `timeend` of 0 means no end.
        const isInTime = ({ timestart, timeduration }: CalendarEvent) =>
            timestart + timeduration >= options.timestart && (!options.timeend || timestart <= options.timeend);

        return {
            events: sorted(visibleEvents(call).filter((event) => isAsked(event) && isInTime(event))).map((event) => ({
                ...tell(call, event),
                // This older function knows neither.
                course: undefined,
                normalisedeventtype: undefined,
            })),
            warnings: [],
        };
    },
);

/** What somebody may add to the calendar, as they look at a course or at all. */
function allowedTypes(call: Call, courseId: number): string[] {
    // Without a course, or on the site home, the user's own courses count.
    const courses = courseId && courseId !== siteHomeId ? [call.openCourse(courseId)] : call.site.coursesOf(call.user.id);
    const taught = courses.filter(({ id }) => call.site.teaches(call.user, id));

    // Everybody may add personal events and admins all types. Course events need a course the user
    // teaches, group events one that also has groups; other types stay with admins.
    return EVENT_TYPES.filter(
        (type) =>
            type === 'user' ||
            call.user.admin ||
            (type === 'course' && taught.length > 0) ||
            (type === 'group' && taught.some(({ groups }) => groups.length > 0)),
    );
}

export const core_calendar_get_allowed_event_types = fn({ courseid: optional(int, 0) }, (call, { courseid }) => ({
    allowedeventtypes: allowedTypes(call, courseid),
    warnings: [],
}));

/**
 * With course 0 only an admin can manage entries, and managing group entries asks for a teacher of
 * the given course.
 */
export const core_calendar_get_calendar_access_information = fn({ courseid: optional(int, 0) }, (call, { courseid }) => ({
    canmanageentries: call.user.admin || (courseid > 0 && call.site.teaches(call.user, courseid)),
    canmanageownentries: true,
    canmanagegroupentries: courseid > 0 && call.site.teaches(call.user, courseid),
    warnings: [],
}));

export const core_calendar_submit_create_update_form = fn({ formdata: text }, (call, { formdata }) => {
    const form = decodeForm(formdata);
    // A field that is missing or not plain text reads as blank, and `number` turns blank or
    // non-numeric text into 0, so the checks below need no case for undefined or NaN.
    const value = (name: string) => (typeof form[name] === 'string' ? form[name] : '');
    const number = (name: string) => Number(value(name)) || 0;
    const id = number('id');
    // The name of the marker field depends on the id, so a form made for creating is refused when
    // it carries an id, and the other way round.
    if (value(`_qf__core_calendar_local_event_forms_${id ? 'update' : 'create'}`) !== '1') {
        throw new SiteError('invalidparameter', 'Invalid form');
    }
    const old = id ? findEvent(call, id) : undefined;
    if (old && !mayChange(call, old)) {
        throw new SiteError(
            'nopermissiontoupdatecalendar',
            'Sorry, but you do not have permission to update the calendar event.',
        );
    }

    const eventtype = value('eventtype');
    // The course of a group event comes in a field of its own; types other than group and course
    // have none.
    const courseid = eventtype === 'group' ? number('groupcourseid') : eventtype === 'course' ? number('courseid') : 0;
    const timestart = number('timestart');
    const duration = number('duration');
    // `duration` is a choice, not a length: 1 means until a given time, 2 a number of minutes,
    // anything else no duration. A start of 1000 and an end of 4600 give 3600 seconds, 90 minutes
    // give 5400. An end before the start turns negative and fails the next check.
    const timeduration =
        duration === 1 ? number('timedurationuntil') - timestart : duration === 2 ? number('timedurationminutes') * 60 : 0;
    const name = escapeHtml(value('name').trim());
    // Bad input is answered, not thrown. The name was trimmed before, so one of spaces alone fails
    // too.
    if (!name || !timestart || timeduration < 0 || !allowedTypes(call, courseid).includes(eventtype)) {
        return { validationerror: true };
    }

    const { text: description = '' } = form['description'] as { text?: string };
    // Owner, start and `repeatid` are missing here because an update must keep the first and the
    // last, and move each event of a series from its own start. Group and category fall back to 0
    // when the type changes.
    const values = {
        name,
        description,
        location: value('location'),
        eventtype,
        courseid,
        groupid: eventtype === 'group' ? number('groupid') : 0,
        categoryid: eventtype === 'category' ? number('categoryid') : 0,
        timeduration,
        timemodified: now(),
    };
    if (old) {
        const series =
            old.repeatid && number('repeateditall')
                ? eventsOf(call.site).filter(({ repeatid }) => repeatid === old.repeatid)
                : [old];
        // Taken before the loop, which changes `old` too. Moving one meeting from 16:30 to 17:00
        // adds 1800 seconds to each of the series, so the weekly distance stays.
        const shift = timestart - old.timestart;
        series.forEach((event) => Object.assign(event, values, { timestart: event.timestart + shift }));

        return { event: tell(call, old), validationerror: false };
    }

    const event = addEvent(call.site, { ...values, userid: call.user.id, timestart });
    // The number includes the first event: 3 repeats add two more, one and two weeks later. With 1
    // or less the event stays single.
    const repeats = number('repeat') ? number('repeats') : 1;
    if (repeats > 1) {
        // Set before the copies are made, so that they carry it.
        event.repeatid = event.id;
        for (let count = 1; count < repeats; count++) {
            addEvent(call.site, { ...event, id: undefined, timestart: timestart + count * week });
        }
    }

    return { event: tell(call, event), validationerror: false };
});

export const core_calendar_delete_calendar_events = fn(
    { events: list(record({ eventid: int, repeat: bool })) },
    (call, { events: asked }) => {
        for (const { eventid, repeat } of asked) {
            const event = findEvent(call, eventid);
            if (!mayChange(call, event)) {
                throw new SiteError('nopermissions', 'Sorry, but you do not have permission to delete this event.');
            }
            const events = eventsOf(call.site);
            // Single events all have `repeatid` 0. Without the check that it is not 0, deleting
            // one of them with `repeat` would take away all the others as well.
            const left = events.filter(
                ({ id, repeatid }) => id !== eventid && !(repeat && repeatid && repeatid === event.repeatid),
            );
            // Emptied and refilled in place, because the store holds this very array.
            events.splice(0, events.length, ...left);
        }

        return null;
    },
);
