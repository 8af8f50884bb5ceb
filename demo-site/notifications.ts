import type { Call } from './call.ts';
import { notFound } from './errors.ts';
import { plainText } from './filters.ts';
import { fullName } from './people.ts';
import { hour, now, type SiteState } from './state.ts';

export interface Notification {
    id: number;
    to: number;
    from: number;
    subject: string;
    /** What happened, as HTML. */
    text: string;
    component: string;
    eventtype: string;
    /** Where it leads: the name of an activity. */
    about?: string;
    /** What plug-ins add to it. */
    customdata?: Record<string, unknown>;
    created: number;
    /** 0 while it is unread. */
    read: number;
}

/** What the student finds at first: `[hours ago, read, subject, text, component, event, activity]`. */
const first: [number, boolean, string, string, string, string, string][] = [
    [
        2,
        false,
        'Field trip on Saturday',
        'Jonas Lindqvist wrote in Announcements: we meet at 9:15 at the harbour wall.',
        'mod_forum',
        'posts',
        'Announcements',
    ],
    [
        20,
        false,
        'Your square metre is due soon',
        'You have not handed in anything yet.',
        'mod_assign',
        'assign_notification',
        'Your square metre',
    ],
    [
        50,
        true,
        'Five lines, five questions',
        'You reached 4 of 5 points.',
        'mod_quiz',
        'confirmation',
        'Five lines, five questions',
    ],
    [
        170,
        true,
        'Welcome to Life on the shore',
        'You are enrolled. Have a look around!',
        'brelvo',
        'courserequestapproved',
        'How this course works',
    ],
];

export const notifications = (site: SiteState): Notification[] =>
    site.store('notifications', () =>
        first.map(([hours, read, subject, text, component, eventtype, about], index) => ({
            id: 900 - index,
            to: 2,
            from: 3,
            subject,
            text: `<p>${text}</p>`,
            component,
            eventtype,
            about,
            created: now() - hours * hour,
            read: read ? now() - (hours - 1) * hour : 0,
        })),
    );

/** Tells a user something new. */
export function notify(site: SiteState, to: number, notification: Partial<Notification>): Notification {
    const entry = {
        id: site.newId(),
        to,
        from: 3,
        subject: 'News',
        text: '',
        component: 'brelvo',
        eventtype: 'instantmessage',
        created: now(),
        read: 0,
        ...notification,
    };
    notifications(site).push(entry);

    return entry;
}

/** The user's notifications, newest first. */
export const notificationsOf = (call: Call): Notification[] =>
    notifications(call.site)
        .filter((entry) => entry.to === call.user.id)
        .sort((one, other) => other.created - one.created);

export function markNotificationRead(call: Call, id: number, time: number): void {
    const entry = notificationsOf(call).find((candidate) => candidate.id === id);
    if (!entry) {
        throw notFound('notifications');
    }
    entry.read ||= time || now();
}

export function notificationRecord(call: Call, entry: Notification): Record<string, unknown> {
    const module = [...call.site.modules.values()].find((candidate) => candidate.name === entry.about);
    const sender = call.site.users.get(entry.from);
    const plain = plainText(entry.text).replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&amp;', '&');

    return {
        id: entry.id,
        useridfrom: entry.from,
        useridto: entry.to,
        subject: entry.subject,
        shortenedsubject: entry.subject,
        text: entry.text,
        fullmessage: plain,
        fullmessageformat: 1,
        fullmessagehtml: entry.text,
        smallmessage: plain,
        contexturl: module ? `${call.url}/mod/${module.modname}/view.php?id=${module.id}` : '',
        contexturlname: entry.about ?? '',
        timecreated: entry.created,
        timecreatedpretty: '',
        timeread: entry.read,
        read: entry.read > 0,
        deleted: false,
        iconurl: `${call.url}/theme/image.php/icon/${entry.component}.svg`,
        component: entry.component,
        eventtype: entry.eventtype,
        customdata: JSON.stringify({ ...(module ? { cmid: module.id, courseid: module.course } : {}), ...entry.customdata }),
        usertofullname: fullName(call.user),
        userfromfullname: sender ? fullName(sender) : '',
    };
}
