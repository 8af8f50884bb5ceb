/*
 * Fills a new Messaging store with sample data: a varied mix around one student, then sheer
 * quantity around one collector. The tables give ages in minutes, which become timestamps only
 * when the store is filled, so a talk is equally old whenever that happens. Each talk must run
 * from oldest to newest, because messages are appended in the order they are written. The ids must
 * belong to users of the site, since names, contacts and blocks are looked up by them.
 */
import { escapeHtml } from '../../filters.ts';
import { fullName } from '../../people.ts';
import { context, day, hour, minute, now, type SiteState } from '../../state.ts';
import { ConversationType, type Conversation, type Messaging } from './store.ts';

/** A conversation as one reads it: who wrote, how many minutes ago, what. */
type Talk = [from: number, minutesAgo: number, text: string][];

const student = 2;
const teacher = 3;
const collector = 4;
/**
 * Ids follow the position in the list: mateo is 11, freya 22, kwame 27. A name put in the middle
 * would shift all those after it, so new ones belong at the end, with the length raised to match.
 */
const [mateo, yuki, zofia, tariq, leilani, arjun, siobhan, thandiwe, elodie, anh, mehmet, freya, li, rui, noa, layla, kwame] =
    Array.from({ length: 17 }, (_, index) => 11 + index);

/**
 * Keyed by the other person; the student is the second member of each. Ages count backwards, so `2
 * * 24 * 60 - 20` is twenty minutes after `2 * 24 * 60`. Whole-number keys are walked in ascending
 * order, so the conversation with anh (20) is made before the one with layla (26), whatever the
 * order here.
 */
const talks: Record<number, Talk> = {
    [teacher]: [
        [student, 2 * 24 * 60, 'Hello Mr Lindqvist, may I hand in my square metre on Monday?'],
        [teacher, 2 * 24 * 60 - 20, 'Monday is fine. Take a picture before the tide takes it!'],
        [student, 2 * 24 * 60 - 25, 'Thank you!'],
        [teacher, 35, 'Do you still have the key of the boat shed?'],
    ],
    [mateo]: [
        [mateo, 26 * 60, 'Are you coming to the field trip?'],
        [student, 26 * 60 - 2, 'Of course. I bring the buckets.'],
        [mateo, 50, 'Have you seen the weather?'],
        [mateo, 48, 'Rain until noon 🌧️ and <b>wind</b>. Look: <a href="https://example.org/weather">the forecast</a>'],
    ],
    [yuki]: [
        [yuki, 3 * 24 * 60, 'What was the answer to question 4?'],
        [student, 3 * 24 * 60 - 5, 'Ask me what I do not understand, and I will ask you too'],
        [yuki, 3 * 24 * 60 - 7, 'Deal.'],
    ],
    [layla]: [
        [student, 5 * 24 * 60, 'How do you write "tide" in Arabic?'],
        [layla, 5 * 24 * 60 - 9, 'المدّ والجزر، وهما كلمتان في الحقيقة: واحدة للماء الصاعد وأخرى للماء النازل'],
    ],
    [anh]: [
        [anh, 9 * 24 * 60, `Look at this word: Do${'nau'.repeat(24)}dampfschifffahrt`],
        [student, 9 * 24 * 60 - 1, '😂'],
    ],
    [zofia]: [
        [zofia, 30 * 24 * 60, 'Buy my old phone!!!'],
        [zofia, 30 * 24 * 60 - 1, '<img src="x" onerror="document.body.innerHTML = \'gone\'"> Only today!'],
    ],
};

/**
 * Whoever speaks in a talk should also be among the members, since access and unread marks go by
 * that list. An empty talk still makes a conversation, just one without messages.
 */
const groups: { name: string; course: number; members: number[]; talk: Talk }[] = [
    {
        name: 'Buckets and boots',
        course: 2,
        members: [student, teacher, mateo, yuki, tariq, leilani, arjun, thandiwe, elodie],
        talk: [
            [teacher, 24 * 60, 'We meet at 9:15 at the harbour wall.'],
            [tariq, 80, 'Can somebody lend me a pair of boots, size 43?'],
            [leilani, 75, 'My brother has 42'],
            [tariq, 70, 'I will curl my toes'],
        ],
    },
    {
        name: 'Everybody who walks home along the harbour after the last lesson on Wednesdays, and some who take the bus',
        course: 3,
        members: [student, mateo, siobhan, rui, kwame, noa],
        talk: [
            [noa, 4 * 24 * 60, 'מי הולך היום?'],
            [siobhan, 4 * 24 * 60 - 4, 'Me!'],
        ],
    },
    { name: 'Chess at lunch', course: 3, members: [student, li, arjun, freya], talk: [[li, 6 * 24 * 60, 'e4']] },
    { name: 'Nobody has said a word here', course: 4, members: [student, teacher, elodie], talk: [] },
];

/**
 * isRead is asked for each message by its age. A read message is read for all members; an unread
 * one is unread for everyone but its author.
 */
function fill(messaging: Messaging, conversation: Conversation, talk: Talk, isRead: (minutesAgo: number) => boolean): void {
    talk.forEach(([from, minutesAgo, text]) =>
        messaging.write(conversation, from, text, now() - minutesAgo * minute, isRead(minutesAgo)),
    );
}

/** What the student finds: unread and starred conversations, a muted one, groups, notes to oneself, and all kinds of people. */
function fillStudent(site: SiteState, messaging: Messaging): void {
    // Leaves unread the messages of 35, 48, 50, 70, 75 and 80 minutes ago, so the student finds
    // three conversations with something new: the teacher's, mateo's and the first group.
    const isRead = (minutesAgo: number) => minutesAgo > 90;
    for (const [other, talk] of Object.entries(talks)) {
        // Object keys come back as strings. Without Number the member list would hold '11', and
        // looking for 11 in it would fail.
        fill(messaging, messaging.add(ConversationType.individual, [student, Number(other)]), talk, isRead);
    }
    for (const { name, course, members, talk } of groups) {
        // Takes the first overview file as the group's picture; without one the image stays
        // undefined.
        const [image] = site.filesIn(`${context.course(course)}/course/overviewfiles`);
        const subname = site.courses.get(course)!.fullname;
        fill(messaging, messaging.add(ConversationType.group, members, name, { subname, image }), talk, isRead);
    }
    fill(messaging, messaging.self(student), [[student, 7 * 24 * 60, 'Library books are due on the 14th']], isRead);
    // Needs the conversations from the loops above: between only finds, it does not create.
    messaging.between(student, teacher)!.favourite.add(student);
    // Found by its name, so renaming the group in the table means changing it here too.
    [...messaging.conversations.values()].find(({ name }) => name === 'Chess at lunch')!.muted.add(student);

    // Contact is mutual, so one call serves both sides.
    [teacher, mateo, yuki, layla, thandiwe, elodie].forEach((other) => messaging.setContacts(student, other));
    messaging.setContacts(teacher, mateo);
    // The first argument asks the second: freya and rui wait for the student's answer, and the
    // student waits for kwame's.
    messaging.request(freya, student, now() - 2 * hour);
    messaging.request(rui, student, now() - day);
    messaging.request(student, kwame, now() - day);
    // The first argument blocks the second, so this stops zofia from writing to the student; the
    // next line stops the student from writing to mehmet.
    messaging.setBlocked(student, zofia);
    messaging.setBlocked(mehmet, student);
    // Accepts contacts only. The student is not one of them, so admits turns the student down even
    // if they share a course.
    site.users.get(siobhan)!.preferences.set('message_blocknoncontacts', '1');
}

const remarks = [
    'Yes.',
    'No, why?',
    'I will look it up.',
    'See you at the pier',
    'Which page was it?',
    '👍',
    'Not before Friday, I think.',
];

/** A very long conversation, and very many. */
function fillCollector(site: SiteState, messaging: Messaging): void {
    messaging.setContacts(collector, teacher);
    const long = messaging.add(ConversationType.individual, [collector, teacher]);
    const count = 5000;
    // Counts upwards so that the oldest message is written first: number 1 is 4999 * 20 = 99980
    // minutes old, a good 69 days, and number 5000 is from now.
    for (let number = 1; number <= count; number++) {
        const text = `${number}. ${remarks[number % remarks.length]}`;
        // Remainders 0, 1 and 2 go to the collector, 3 and 4 to the teacher: three messages out of
        // five.
        const from = number % 5 < 3 ? collector : teacher;
        messaging.write(long, from, text, now() - (count - number) * 20 * minute, true);
    }

    // Leaves out the student, the teacher and the collector, whose ids are 2 to 4.
    const people = [...site.users.values()].filter(({ id }) => id > 10);
    for (let number = 1; number <= 500; number++) {
        const first = people[number % people.length];
        const name = `Study group ${number}: ${escapeHtml(fullName(first))} and friends`;
        // The third member stands seven places further on, wrapping round at the end: among 17
        // people, number 12 takes places 12 and 2.
        const members = [collector, first.id, people[(number + 7) % people.length].id];
        const group = messaging.add(ConversationType.group, members, name);
        // Group 1 has the newest message and group 500 the oldest, so here higher message ids are
        // older: order by time must go by created. Every twentieth group is unread, 25 in all.
        messaging.write(group, first.id, remarks[number % remarks.length], now() - number * hour, number % 20 > 0);
    }
}

export function fillMessaging(site: SiteState, messaging: Messaging): void {
    fillStudent(site, messaging);
    fillCollector(site, messaging);
}
