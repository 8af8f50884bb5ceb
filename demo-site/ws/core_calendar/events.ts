/*
 * Keeps the events of the calendar and decides who sees them, who may change them and how they are
 * told to a client. Events that people wrote live in a per-site store, while due dates are derived
 * from module settings on each call and take the same shape, marked by `module`. `visibleEvents`
 * joins the two, and `findEvent` searches only that joined list, so an event hidden from the user
 * fails just like one that does not exist.
 */
import type { Call } from '../../call.ts';
import { notFound } from '../../errors.ts';
import { escapeHtml } from '../../filters.ts';
import { context, siteHomeId, type SiteState } from '../../state.ts';

export interface CalendarEvent {
    id: number;
    name: string;
    description: string;
    location: string;
    eventtype: string;
    /** 0 for none, like all ids here. */
    courseid: number;
    groupid: number;
    categoryid: number;
    /** Who made it. */
    userid: number;
    /** Seconds. */
    timestart: number;
    timeduration: number;
    timemodified: number;
    /**
     * Shared by the events of a series: the id of its first event. It serves only as a common key,
     * so it still holds the rest together once that first event is deleted.
     */
    repeatid: number;
    /** The activity that made it. */
    module?: { id: number; modname: string };
}

/** What people have written into the calendar. */
export const eventsOf = (site: SiteState): CalendarEvent[] => site.store('core_calendar', () => []);

export function addEvent(site: SiteState, event: Partial<CalendarEvent>): CalendarEvent {
    // The id comes after the spread, so an explicit `id: undefined` gets a new id instead of
    // wiping it out. Copies of a repeated event are made that way.
    const added: CalendarEvent = {
        name: '',
        description: '',
        location: '',
        eventtype: 'user',
        courseid: 0,
        groupid: 0,
        categoryid: 0,
        userid: 0,
        timestart: 0,
        timeduration: 0,
        timemodified: 0,
        repeatid: 0,
        ...event,
        id: event.id ?? site.newId(),
    };
    eventsOf(site).push(added);

    // This is the stored object itself, so a caller can still set `repeatid` on it afterwards.
    return added;
}

/** When activities are due. */
function dueDates(call: Call): CalendarEvent[] {
    // A missing due date becomes NaN and a date of 0 stays 0; both are falsy and drop out. Work
    // that is already done stays in, unlike in the list of action events.
    return call.site
        .coursesOf(call.user.id)
        .flatMap((course) => course.sections.flatMap((section) => section.modules))
        .filter((module) => Number(module.settings['duedate']) && call.canOpen(module))
        .map((module) => ({
            id: module.id,
            name: `${call.name(module.name)} is due`,
            description: module.intro,
            location: '',
            eventtype: 'due',
            courseid: module.course,
            groupid: 0,
            categoryid: 0,
            userid: 0,
            timestart: Number(module.settings['duedate']),
            timeduration: 0,
            timemodified: module.timemodified,
            repeatid: 0,
            module,
        }));
}

export function visibleEvents(call: Call): CalendarEvent[] {
    const { site, user } = call;
    // Being an admin opens nothing in this switch: a personal event is for its owner alone. Types
    // without a case of their own, such as site and category events, are for everybody.
    const isVisible = ({ eventtype, userid, courseid, groupid }: CalendarEvent): boolean => {
        switch (eventtype) {
            case 'user':
                return userid === user.id;
            case 'course':
                return courseid === siteHomeId || !!site.enrolment(user.id, courseid);
            case 'group': {
                // If the course or the group is not found, membership fails and only teaching the
                // course can still show the event.
                const group = site.courses.get(courseid)?.groups.find(({ id }) => id === groupid);

                return site.teaches(user, courseid) || !!group?.members.has(user.id);
            }
            default:
                return true;
        }
    };

    // Due dates skip `isVisible`, as they were already limited to the user's courses and to
    // modules they can open.
    return [...eventsOf(site).filter(isVisible), ...dueDates(call)];
}

export function findEvent(call: Call, id: number): CalendarEvent {
    const event = visibleEvents(call).find((entry) => entry.id === id);
    if (!event) {
        throw notFound('event');
    }

    return event;
}

/**
 * Due dates cannot be changed by anyone, admins included, because they follow from the activity.
 * Personal events belong to their owner, other events to those who teach their course. An event
 * with course 0, such as one for the site or a category, is therefore left to admins.
 */
export function mayChange({ site, user }: Call, { module, eventtype, userid, courseid }: CalendarEvent): boolean {
    return !module && (user.admin || (eventtype === 'user' ? userid === user.id : !!courseid && site.teaches(user, courseid)));
}

export function tell(call: Call, event: CalendarEvent): Record<string, unknown> {
    const { module, courseid, categoryid, repeatid } = event;
    const course = call.site.courses.get(courseid);
    const category = call.site.categories.get(categoryid);
    const canChange = mayChange(call, event);

    // Ids of 0 go out as null, and `course` and `category` are left out altogether if nothing is
    // found for them. `eventcount` includes the event itself, so each of six weekly events reports
    // 6. The location is stored as typed and escaped only here.
    return {
        id: event.id,
        name: call.name(event.name),
        description: call.text(event.description, `${context.user(event.userid)}/calendar/event_description/${event.id}`),
        descriptionformat: 1,
        location: escapeHtml(event.location),
        eventtype: event.eventtype,
        normalisedeventtype: module ? 'course' : event.eventtype,
        modulename: module?.modname,
        instance: module?.id,
        userid: event.userid,
        groupid: event.groupid || null,
        courseid: courseid || null,
        categoryid: categoryid || null,
        ...(course && { course: { id: course.id, fullname: call.name(course.fullname) } }),
        ...(category && { category: { id: category.id, name: call.name(category.name) } }),
        timestart: event.timestart,
        timeduration: event.timeduration,
        timesort: event.timestart,
        timemodified: event.timemodified,
        visible: 1,
        repeatid: repeatid || null,
        eventcount: repeatid ? eventsOf(call.site).filter((other) => other.repeatid === repeatid).length : null,
        canedit: canChange,
        candelete: canChange,
        url: module ? `${call.url}/mod/${module.modname}/view.php?id=${module.id}` : `${call.url}/calendar/view.php`,
    };
}
