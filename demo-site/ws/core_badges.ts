/*
 * Keeps the badges that people were given in a store of the site and lists them for one person and
 * one course. A badge consists of two things that belong together: a record in the store and a
 * picture attached under an area made from its id. The list finds the picture through the same
 * area, so a record without a picture would have nothing to show.
 */
import type { Call } from '../call.ts';
import { fn, int, optional, text } from '../functions.ts';
import type { Part } from '../parts.ts';
import { attach, type School } from '../school/build.ts';
import { drawing } from '../school/drawings.ts';
import { context, day, now, type SiteState } from '../state.ts';

/**
 * One badge as given to one person. The picture and the hash both depend on the id, so it has to
 * be unique across people and courses.
 */
interface Badge {
    id: number;
    user: number;
    /** 0 for a badge of the site. */
    course: number;
    name: string;
    description: string;
    issued: number;
    /**
     * 0 for a badge that does not expire; the answer turns it into null.
     */
    expires: number;
    alignment: string[];
}

const badges = (site: SiteState) => site.store('core_badges', () => [] as Badge[]);

/**
 * The id at the end gives each badge an area of its own; two badges with one id would share their
 * pictures.
 */
const area = (id: number) => `${context.system}/badges/badgeimage/${id}`;

/**
 * Later shapes cover earlier ones, so the order matters: ribbons, disc, dotted ring, and the sign
 * on top. The sign is path data for a canvas of 200 by 200 and is drawn as a white line without
 * filling, so it may be an open line.
 */
const medal = (colour: string, sign: string) =>
    drawing(
        'f3.svg',
        200,
        200,
        `<path d="M62 116l-20 74 58-26 58 26-20-74z" fill="${colour}" opacity=".55"/><circle cx="100" cy="84" r="74" fill="${colour}"/>` +
            `<circle cx="100" cy="84" r="60" fill="none" stroke="#fff" stroke-width="4" stroke-dasharray="2 8" stroke-linecap="round"/>` +
            `<path d="${sign}" fill="none" stroke="#fff" stroke-width="9" stroke-linecap="round" stroke-linejoin="round"/>`,
    );

/**
 * Two equal waves, the second 26 lower. Each has four arcs of 21, so it runs from 58 to 58 + 84 =
 * 142 and sits centred on 100, as the disc does.
 */
const wave = 'M58 78q11-18 21 0t21 0 21 0 21 0M58 104q11-18 21 0t21 0 21 0 21 0';
const tick = 'M68 86l22 22 42-46';
const cross = 'M100 54v60M70 84h60';

export const part: Part = {
    school(school: School) {
        const { site } = school;
        const student = school.user('student').id;
        const shore = school.course('SHORE').course.id;
        // Adds the record and its picture in one step, so that neither can be forgotten. Without a
        // last argument the badge goes to the student.
        const give = (id: number, picture: string, colour: string, badge: Omit<Badge, 'id' | 'user'>, user = student) => {
            badges(site).push({ id, user, ...badge });
            attach(site, area(id), [medal(colour, picture)], { open: true });
        };
        give(1, tick, '#00798c', {
            course: 0,
            name: 'First week at Tidewater',
            description: 'Found the way around: a profile, a first post, a first quiz.',
            issued: now() - 40 * day,
            expires: 0,
            alignment: [],
        });
        // A badge that has run out: issued 400 days ago and expired 35 days ago, so it was valid
        // for 365 days.
        give(2, cross, '#c8443a', {
            course: 0,
            name: 'First aid near water',
            description: 'Knows what to do when somebody falls into cold water, and has done it.',
            issued: now() - 400 * day,
            expires: now() - 35 * day,
            alignment: ['Rescue with a throw line', 'Recovery position'],
        });
        give(3, wave, '#3f7cac', {
            course: shore,
            name: 'Reader of tides',
            description: 'Can say from a table, and from the moon, when the beach will be there.',
            issued: now() - 5 * day,
            expires: 0,
            alignment: ['Reads tide tables'],
        });
        // Belongs to the teacher, so it is missing from the student's own list.
        give(
            4,
            wave,
            '#66a182',
            {
                course: 0,
                name: 'Guide of the shore',
                description: 'Has led twenty walks.',
                issued: now() - 90 * day,
                expires: 0,
                alignment: [],
            },
            school.user('teacher').id,
        );
    },
};

/**
 * Made from the id and the person when asked for, and not kept in the record.
 */
const hashOf = (call: Call, { id, user }: Badge) => call.site.derive('badge', id, user);

/**
 * A userid of 0 means the caller, but a courseid of 0 means the badges of the site, not those of
 * all courses. Asked without either, the student gets badge 1 and then badge 2, as 40 days ago is
 * later than 400, while badge 3 needs the id of its course.
 */
export const core_badges_get_user_badges = fn(
    {
        userid: optional(int, 0),
        courseid: optional(int, 0),
        page: optional(int, 0),
        perpage: optional(int, 0),
        search: optional(text, ''),
        onlypublic: optional(int, 0),
    },
    (call, { userid, courseid }) => ({
        badges: badges(call.site)
            .filter(({ user, course }) => user === (userid || call.user.id) && course === courseid)
            .sort((one, other) => other.issued - one.issued)
            .map((badge) => ({
                id: badge.id,
                name: badge.name,
                description: badge.description,
                badgeurl: call.fileUrl(call.site.filesIn(area(badge.id))[0]),
                uniquehash: hashOf(call, badge),
                courseid: badge.course || null,
                dateissued: badge.issued,
                dateexpire: badge.expires || null,
                issuername: 'Tidewater School',
                issuerurl: call.url,
                issuercontact: 'office@tidewater.example',
                visible: 1,
                version: '1',
                language: 'en',
                alignment: badge.alignment.map((targetname, index) => ({ id: index + 1, targetname })),
                relatedbadges: [],
            })),
        warnings: [],
    }),
);
