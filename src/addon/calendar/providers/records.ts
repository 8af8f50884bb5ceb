import type { EVENT_TYPES } from '../constants';

/** Whom an event is for. */
export type AddonCalendarEventType = (typeof EVENT_TYPES)[number];

/** An event as the site tells it. */
export interface AddonCalendarEvent {
    id: number;
    /** HTML. */
    name: string;
    /** HTML. */
    description?: string;
    descriptionformat?: number;
    location?: string;
    /** One of the event types, or what an activity calls its own events. */
    eventtype: string;
    /** What the site takes an activity's event for. */
    normalisedeventtype?: string;
    /** The activity that the event belongs to. */
    modulename?: string | null;
    instance?: number | null;
    courseid?: number | null;
    categoryid?: number | null;
    groupid?: number | null;
    userid?: number | null;
    course?: { id: number; fullname?: string } | null;
    category?: { id: number; name?: string; nestedname?: string } | null;
    /** Seconds. */
    timestart: number;
    timeduration: number;
    timemodified?: number;
    /** The series that the event is one of, and how many events that has. */
    repeatid?: number | null;
    eventcount?: number | null;
    canedit?: boolean;
    candelete?: boolean;
    /** The page of the activity. */
    url?: string;
    icon?: { component?: string; iconurl?: string };
    /** Whether the texts are as the site shows them to this user, though they were asked for as people wrote them. */
    isFiltered?: boolean;
}

/** What people write about an event. */
export interface AddonCalendarTexts {
    name: string;
    /** HTML. */
    description: string;
    location: string;
}

/** An event as the screens show it. */
export interface AddonCalendarShownEvent extends AddonCalendarEvent {
    type: AddonCalendarEventType;
    /** The picture of the activity; other events have the icon of their type. */
    moduleIcon?: string;
    /** Whether it was made or changed on this device, which the site does not know yet. */
    offline?: boolean;
    /** Whether it is to be deleted, which the site does not know yet. */
    deleted?: boolean;
}

export interface AddonCalendarDay {
    /** Day of the month. */
    mday: number;
    events: AddonCalendarEvent[];
}

export interface AddonCalendarWeek {
    /** As many entries as the week has cells before the first, and after the last, day of the month. */
    prepadding: unknown[];
    postpadding: unknown[];
    days: AddonCalendarDay[];
}

/** A month of the site's calendar. */
export interface AddonCalendarMonth {
    weeks: AddonCalendarWeek[];
    /** The days of the week, as the site begins it; 0 is Sunday. */
    daynames: { dayno: number }[];
}

/** Which events people want to see. */
export interface AddonCalendarFilter extends Record<AddonCalendarEventType, boolean> {
    /** Whether anything is left out. */
    filtered: boolean;
    courseId?: number;
    /** The category of that course. */
    categoryId?: number;
}

/** How an event's length is given. */
export enum AddonCalendarDuration {
    none = 0,
    until = 1,
    minutes = 2,
}

/** An event as the form gives it. */
export interface AddonCalendarEventFormData extends AddonCalendarTexts {
    eventtype: AddonCalendarEventType;
    /** Seconds. */
    timestart: number;
    courseid?: number;
    categoryid?: number;
    groupcourseid?: number;
    groupid?: number;
    duration: AddonCalendarDuration;
    /** Seconds. */
    timedurationuntil?: number;
    timedurationminutes?: number;
    /** How many events a new series has, one each week; absent for a single event. */
    repeats?: number;
    /** The series that a changed event is one of, and whether all of it changes. */
    repeatid?: number;
    repeateditall?: boolean;
    /** The texts that the form began with, if this device only knew them filtered, such as in one of their languages. */
    filtered?: AddonCalendarTexts;
    /** All with which the form began, of an event that the site has. What the user left alone stays as it is there. */
    shown?: AddonCalendarEventFormData;
}

/** An event as it was before, and is after, a change that the site has taken. */
export interface AddonCalendarChange {
    id: number;
    before?: AddonCalendarEvent;
    after?: AddonCalendarEvent;
}
