/*
 * Turns people of the site's state into the plain records that answers carry, first as persons and
 * then as members of a course. The member's record spreads the person's record and adds what hangs
 * on the enrolment, so a field added to the first turns up in the second too. Both take the call,
 * because what is shown depends on who asks.
 */
import type { Call } from './call.ts';
import { context, type Course, type Enrolment, type User } from './state.ts';

/** The records in which people are listed. */

export const fullName = (user: User): string => `${user.firstname} ${user.lastname}`;

/**
 * Keyed by the role that an enrolment stores; a teacher goes out under the short name
 * `editingteacher`, not `teacher`.
 */
const roles = {
    student: { roleid: 5, name: 'Student', shortname: 'student' },
    teacher: { roleid: 3, name: 'Teacher', shortname: 'editingteacher' },
} as const;

/**
 * Copies the entry, so a caller may change its record without touching the table.
 */
export const roleOf = (role: Enrolment['role']) => ({ ...roles[role], sortorder: 0 });

/** What everybody may know about a person; oneself sees more. */
export function userRecord(call: Call, user: User): Record<string, unknown> {
    // True for an admin looking at anybody, too. It decides whether `username` and `preferences`
    // are in the record at all, not whether they are empty.
    const self = user.id === call.user.id || call.user.admin;
    const picture = call.userPicture(user);

    // A custom field `knot` goes out with the type `knot` and the name `Knot`; others have the
    // type `text`. The short name must not be empty, since its first letter is made a capital.
    return {
        id: user.id,
        ...(self ? { username: user.username } : {}),
        firstname: user.firstname,
        lastname: user.lastname,
        fullname: fullName(user),
        email: user.email,
        phone1: user.phone1,
        city: user.city,
        country: user.country,
        url: user.url,
        interests: user.interests,
        description: call.text(user.description, `${context.user(user.id)}/user/profile`),
        descriptionformat: 1,
        firstaccess: user.firstaccess,
        lastaccess: user.lastaccess,
        auth: 'manual',
        lang: user.lang,
        timezone: '99',
        profileimageurlsmall: picture,
        profileimageurl: picture,
        customfields: [...user.customFields].map(([shortname, value]) => ({
            type: shortname === 'knot' ? 'knot' : 'text',
            value,
            name: shortname[0].toUpperCase() + shortname.slice(1),
            shortname,
        })),
        ...(self ? { preferences: [...user.preferences].map(([name, value]) => ({ name, value })) } : {}),
    };
}

/** A person as a member of a course. */
export function participant(call: Call, user: User, course: Course): Record<string, unknown> {
    // Missing for somebody who is not enrolled: the record then has no roles and a last access of
    // 0.
    const enrolment = call.site.enrolment(user.id, course.id);

    // `enrolledcourses` holds just the courses that the person shares with whoever asks.
    return {
        ...userRecord(call, user),
        lastcourseaccess: enrolment?.lastaccess ?? 0,
        groups: course.groups
            .filter((group) => group.members.has(user.id))
            .map(({ id, name, description }) => ({ id, name, description, descriptionformat: 1 })),
        roles: enrolment ? [roleOf(enrolment.role)] : [],
        enrolledcourses: call.site
            .coursesOf(user.id)
            .filter((entry) => call.site.enrolment(call.user.id, entry.id))
            .map(({ id, fullname, shortname }) => ({ id, fullname: call.name(fullname), shortname })),
    };
}
