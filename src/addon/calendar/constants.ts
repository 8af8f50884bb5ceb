// Also read by the demo site, so this file imports nothing.

/** Whom an event is for. */
export const EVENT_TYPES = ['user', 'group', 'course', 'category', 'site'] as const;

/** What the preference "calendar_timeformat" holds for the clock of 12 and of 24 hours. */
export const TIME_FORMATS = { twelveHours: '%I:%M %p', twentyFourHours: '%H:%M' } as const;
