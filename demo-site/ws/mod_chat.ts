/*
 * Runs the demo chats: people log in, talk, see who is there and read past sessions. Logging in
 * creates a visit under a `chatsid`, and the calls for sending, polling and listing users need
 * that key to find the chat and the group. Past sessions are read without a visit, by chat and
 * group, after `allowedGroup` has agreed. Sessions are not stored but worked out from the
 * timestamps of the one message list that each chat has. Visits and messages live in two separate
 * stores of the site.
 */
import { activitiesOf, activityRecord, viewActivity } from '../activities.ts';
import type { Call } from '../call.ts';
import { SiteError } from '../errors.ts';
import { bool, fn, int, list, optional, text } from '../functions.ts';
import type { Part } from '../parts.ts';
import { fullName } from '../people.ts';
import { GroupMode } from '../../src/core/course/providers/groups-constants.ts';
import { p } from '../school/text.ts';
import { day, hour, minute, now, secret, type Module, type SiteState } from '../state.ts';

interface Message {
    id: number;
    userid: number;
    /** 0 for all groups. */
    groupid: number;
    system: boolean;
    message: string;
    timestamp: number;
}

/** Somebody who is in a chat. */
interface Visit {
    module: number;
    user: number;
    group: number;
    /**
     * Renewed by each call that goes through `visit`. Nothing here deletes old visits, so this
     * time alone tells who is still present.
     */
    lastping: number;
}

/** Who has not asked for this long has left, in seconds. */
const ABSENCE = 60;
/** A silence of this length ends a session, in seconds. */
const SILENCE = 30 * minute;

/**
 * Hands out the stored list itself, not a copy, so what callers push is kept. The first request
 * for a chat creates its empty list.
 */
const messages = (site: SiteState, module: number): Message[] => {
    const all = site.store('mod_chat', () => new Map<number, Message[]>());
    if (!all.has(module)) {
        all.set(module, []);
    }

    return all.get(module)!;
};

const visits = (site: SiteState) => site.store('mod_chat_visits', () => new Map<string, Visit>());

/** Writes down what somebody said, or that they came. */
function say(site: SiteState, module: number, said: Pick<Message, 'userid' | 'message'> & Partial<Message>): number {
    const id = site.newId();
    // What the caller gives is spread last and replaces the defaults. A message without a group
    // therefore goes to group 0, which everybody hears.
    messages(site, module).push({ id, groupid: 0, system: false, timestamp: now(), ...said });

    return id;
}

/**
 * Finds the visit behind a `chatsid` and renews it, so polling or sending is enough to stay
 * present. The key works only for the user who logged in with it; an unknown key fails with the
 * same error.
 */
function visit(call: Call, chatsid: string): Visit {
    const found = visits(call.site).get(chatsid);
    if (!found || found.user !== call.user.id) {
        throw new SiteError('notlogged', 'You are not logged in to this chat.');
    }
    found.lastping = now();

    return found;
}

/** What people in a group hear. */
const heard = (site: SiteState, module: number, group: number): Message[] =>
    messages(site, module).filter(({ groupid }) => !group || !groupid || groupid === group);

/** Messages without a long silence between them. */
function sessions(all: Message[]): Message[][] {
    // Each message is compared with the one before it, not with the start of the session, so a
    // lively talk may last for hours. Messages at minutes 0, 20 and 55 give two sessions, as the
    // second gap is 35 minutes; a gap of exactly 30 also splits. The messages must come oldest
    // first.
    const found: Message[][] = [];
    for (const message of all) {
        const current = found.at(-1);
        if (current && message.timestamp - current.at(-1)!.timestamp < SILENCE) {
            current.push(message);
        } else {
            found.push([message]);
        }
    }

    // Puts the newest session first; the messages within each stay oldest first.
    return found.reverse();
}

/** The group whose sessions are asked for, if the user may know them. */
function allowedGroup(call: Call, module: Module, groupid: number): number {
    // Stays undefined for 0 or an unknown id. With separate groups, a student is then refused, as
    // there is no group to be a member of. Otherwise the result is 0, with which `heard` leaves
    // out nothing.
    const group = call.site.courses.get(module.course)!.groups.find(({ id }) => id === groupid);
    const isOpen = module.groupmode !== GroupMode.separate || call.site.teaches(call.user, module.course);
    if (!isOpen && !group?.members.has(call.user.id)) {
        throw new SiteError('notingroup', 'Sorry, but you need to be part of a group to see this page.');
    }

    return group?.id ?? 0;
}

export const part: Part = {
    school(school) {
        const { site } = school;
        const [student, teacher] = ['student', 'teacher'].map((name) => school.user(name).id);
        const [one, two, three, four] = [11, 12, 13, 14];
        // Times are given as minutes after the start, so a talk keeps its rhythm whenever the site
        // is set up. The exact text `enter` marks a system message.
        const talk = (module: number, start: number, group: number, ...said: [user: number, text: string, minutes: number][]) =>
            said.forEach(([userid, message, minutes]) =>
                messages(site, module).push({
                    id: site.idFor('chat', module, start, message, minutes),
                    userid,
                    groupid: group,
                    system: message === 'enter',
                    message,
                    timestamp: start + minutes * minute,
                }),
            );
        const { id } = Object.assign(school.activity('A chat'), { intro: p('Talk to whoever is here.') });
        // The three talks in this chat are added oldest first, because `sessions` and the polling
        // call read messages in the order in which they were stored.
        talk(
            id,
            now() - 3 * day,
            0,
            [teacher, 'enter', 0],
            [teacher, 'Good evening! Who has found the <strong>boat shed</strong>?', 1],
            [student, 'Me. It is behind the lighthouse.', 2],
            [student, 'To Ada Brook: you owe me a biscuit\nor two', 3],
            [one, '/me looks for his boots', 4],
            [two, `beep ${student}`, 5],
            [three, 'https://example.org/a-very-long-address-that-somebody-copied-from-elsewhere/and-it-goes-on-and-on', 6],
            [four, 'See you tomorrow!', 7],
        );
        // Only one person speaks here, so this session is incomplete and is listed only with
        // `showall`. The next talk has two speakers and is always listed.
        talk(id, now() - 2 * day, 0, [student, 'Is anybody here?', 0]);
        talk(id, now() - 30 * hour, 0, [one, 'Where do we meet?', 0], [student, 'At the harbour wall.', 1], [one, 'Thanks!', 2]);

        const bench = school.course('BENCH');
        bench
            .in('To talk')
            .add('chat', 'A chat in groups', { groupmode: GroupMode.separate, intro: p('Each group talks for itself.') });
        // The first two members of each group do the talking, so a group needs at least two. The
        // demo student is in the first group only and is refused the sessions of the second.
        const groups = { 'Harbour group': [student, one, three], 'Lighthouse group': [two, four] };
        Object.entries(groups).forEach(([name, members], index) => {
            const group = site.idFor('group', name);
            // `allowedGroup` looks groups up in this list of the course, so the group must be
            // added for its sessions to be readable by its members.
            bench.course.groups.push({ id: group, name, description: '', members: new Set(members) });
            const start = now() - (index + 1) * day;
            const room = school.activity('A chat in groups').id;
            talk(room, start, group, [members[0], `What does the ${name} do?`, 0], [members[1], 'We wait for the tide.', 2]);
        });
    },
};

export const mod_chat_get_chats_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    chats: activitiesOf(call, 'chat', courseids).map((module) => ({
        ...activityRecord(call, module),
        chatmethod: 'ajax',
        keepdays: 0,
        studentlogs: true,
        chattime: now() + day,
        schedule: 0,
    })),
    warnings: [],
}));

export const mod_chat_view_chat = fn({ chatid: int }, (call, { chatid }) => viewActivity(call, 'chat', chatid));

export const mod_chat_login_user = fn({ chatid: int, groupid: optional(int, 0) }, (call, { chatid, groupid }) => {
    const module = call.instance('chat', chatid);
    const all = visits(call.site);
    const user = call.user.id;
    // A user who logs in to the same chat again gets the earlier `chatsid` back, which keeps them
    // from being listed twice among those present.
    const earlier = [...all].find(([, entry]) => entry.user === user && entry.module === module.id);
    const chatsid = earlier?.[0] ?? secret();
    // Must be checked before the visit is renewed below. Somebody last seen 40 seconds ago comes
    // back silently; after 90 seconds their arrival is announced again.
    if (!earlier || earlier[1].lastping < now() - ABSENCE) {
        say(call.site, module.id, { userid: user, message: 'enter', system: true, groupid });
    }
    // Replaces the earlier visit under the same key, so logging in with another group moves the
    // user there.
    all.set(chatsid, { module: module.id, user, group: groupid, lastping: now() });

    return { chatsid, warnings: [] };
});

export const mod_chat_send_chat_message = fn(
    { chatsid: text, messagetext: text, beepid: optional(text, '') },
    (call, { chatsid, messagetext, beepid }) => {
        const { module, user, group } = visit(call, chatsid);
        // A beep replaces the text: `beepid` 14 is stored as `beep 14`, whatever `messagetext`
        // says. Both an empty id and `0` mean no beep. The check for an empty message comes
        // afterwards, so a beep needs no text.
        const message = beepid && beepid !== '0' ? `beep ${beepid}` : messagetext;
        if (!message) {
            throw new SiteError('emptymessage', 'Empty message');
        }

        return { messageid: say(call.site, module, { userid: user, message, groupid: group }), warnings: [] };
    },
);

export const mod_chat_get_chat_latest_messages = fn(
    { chatsid: text, chatlasttime: optional(int, 0) },
    (call, { chatsid, chatlasttime }) => {
        const { module, group } = visit(call, chatsid);
        const all = heard(call.site, module, group);
        // Without a time, or with 0, the caller gets the last hour. The comparison below is
        // strict, so passing the returned `chatnewlasttime` back does not repeat the newest
        // message.
        const since = chatlasttime || now() - hour;
        // Taken from everything the group hears, not just from what is new, so the time is also
        // returned when there are no new messages.
        const newest = all.at(-1)?.timestamp;

        return {
            messages: all
                .filter(({ timestamp }) => timestamp > since)
                .map(({ id, userid, system, message, timestamp }) => ({
                    id,
                    userid,
                    system,
                    message: call.text(message),
                    timestamp,
                })),
            // Nothing to tell where nobody has said anything yet.
            ...(newest ? { chatnewlasttime: newest } : {}),
            warnings: [],
        };
    },
);

export const mod_chat_get_chat_users = fn({ chatsid: text }, (call, { chatsid }) => {
    const { module, group } = visit(call, chatsid);
    // The caller's own visit was renewed just above, so they are in the list themselves. A ping
    // exactly 60 seconds old still counts, in line with the check at login. Groups must be equal
    // here, whereas messages to group 0 reach all groups.
    const present = [...visits(call.site).values()].filter(
        (entry) => entry.module === module && entry.group === group && entry.lastping >= now() - ABSENCE,
    );

    return {
        users: present.map(({ user: id }) => {
            const user = call.site.users.get(id)!;

            return { id, fullname: fullName(user), profileimageurl: call.userPicture(user) };
        }),
        warnings: [],
    };
});

export const mod_chat_get_sessions = fn(
    { chatid: int, groupid: optional(int, 0), showall: optional(bool, false) },
    (call, { chatid, groupid, showall }) => {
        const module = call.instance('chat', chatid);
        const group = allowedGroup(call, module, groupid);
        // Lists each person once, in the order in which they first appear. System messages count
        // as well, so somebody who only entered is among the users and helps to make a session
        // complete.
        const people = (session: Message[]) => [...new Set(session.map(({ userid }) => userid))];

        return {
            sessions: sessions(heard(call.site, module.id, group))
                .map((session) => ({
                    sessionstart: session[0].timestamp,
                    sessionend: session.at(-1)!.timestamp,
                    sessionusers: people(session).map((userid) => ({
                        userid,
                        messagecount: session.filter((message) => message.userid === userid).length,
                    })),
                    iscomplete: people(session).length > 1,
                }))
                .filter(({ iscomplete }) => iscomplete || showall),
            warnings: [],
        };
    },
);

export const mod_chat_get_session_messages = fn(
    { chatid: int, sessionstart: int, sessionend: int, groupid: optional(int, 0) },
    (call, { chatid, sessionstart, sessionend, groupid }) => {
        const module = call.instance('chat', chatid);
        const group = allowedGroup(call, module, groupid);

        // Both ends are included, so the `sessionstart` and `sessionend` of a listed session bring
        // back its first and last message too. The same group should be asked for as in the list,
        // since sessions are cut from what that group hears.
        return {
            messages: heard(call.site, module.id, group)
                .filter(({ timestamp }) => timestamp >= sessionstart && timestamp <= sessionend)
                .map(({ id, userid, groupid: ofGroup, system, message, timestamp }) => ({
                    id,
                    chatid,
                    userid,
                    groupid: ofGroup,
                    issystem: system,
                    message: call.text(message),
                    timestamp,
                })),
            warnings: [],
        };
    },
);
