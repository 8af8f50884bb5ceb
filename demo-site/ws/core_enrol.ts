/*
 * Fills one course with a large crowd and answers questions about enrolment: whose courses, which
 * ways in, and who takes part. The two lists of participants share one path: open the course, take
 * its members sorted by surname, narrow them down, cut out a page, and only then turn each user
 * into an answer. That order keeps the pages steady from one request to the next and builds
 * records just for the people shown.
 */
import type { Call } from '../call.ts';
import { userCourse } from '../courses.ts';
import { notFound } from '../errors.ts';
import { bool, fn, int, list, optional, record, text } from '../functions.ts';
import { fullName, participant } from '../people.ts';
import type { Part } from '../parts.ts';
import { addPerson } from '../school/people.ts';
import type { Course, User } from '../state.ts';

/**
 * There are 20 first names here and 15 last names below, and the arithmetic that builds the crowd
 * depends on these counts. Change a list and the numbers 20, 15 and 300 must follow.
 */
const FIRST_NAMES =
    'Amina Ben Chloé Dmitri Emeka Freya Gunnar Hana Ivo Jun Kofi Lea Mateo Noor Olu Priya Quinn Rosa Sami Tove'.split(' ');
const LAST_NAMES =
    'Abbott Brandt Castillo Dubois Eriksen Fischer García Haddad Ito Jansen Kowalski Lindgren Moreau Nowak Okoye'.split(' ');

/** More people than fit on any screen, in a course of the account with 400 courses. */
export const part: Part = {
    school({ site }) {
        // The first name changes with each person, the last name after every 20, and the closing
        // number after all 300 pairs, so no full name repeats. Number 325 becomes "Freya Brandt
        // 2". The ids run from 20000 to 24999 and must stay free for this crowd.
        for (let number = 0; number < 5000; number++) {
            const name = `${FIRST_NAMES[number % 20]} ${LAST_NAMES[Math.floor(number / 20) % 15]} ${Math.floor(number / 300) + 1}`;
            const { id } = addPerson(site, 20000 + number, `crowd${number}`, name, {}, number < 50);
            site.enrol(id, 1004);
        }
    },
};

/**
 * An unknown user is an error, while courses that the caller may not see are silently left out.
 * Visibility is judged for the caller, but the records describe the user asked about.
 */
export const core_enrol_get_users_courses = fn({ userid: int, returnusercount: optional(bool, true) }, (call, values) => {
    const { site } = call;
    if (!site.users.has(values.userid)) {
        throw notFound('user');
    }
    return site
        .coursesOf(values.userid)
        .filter((course) => call.canSee(course))
        .map((course) => ({
            ...userCourse(call, course, values.userid),
            ...(values.returnusercount ? { enrolledusercount: site.membersOf(course.id).length } : {}),
        }));
});

/**
 * Disabled methods are filtered out first, which is why status can be a constant true. Methods of
 * type self and guest also name the function that an app can call for details.
 */
export const core_enrol_get_course_enrolment_methods = fn({ courseid: int }, (call, { courseid }) =>
    call
        .course(courseid)
        .enrolment.filter((method) => method.enabled)
        .map((method) => ({
            id: method.id,
            courseid,
            type: method.type,
            name: method.name,
            status: true,
            ...(method.type === 'self' ? { wsfunction: 'enrol_self_get_instance_info' } : {}),
            ...(method.type === 'guest' ? { wsfunction: 'enrol_guest_get_instance_info' } : {}),
        })),
);

/**
 * The first name decides only between equal surnames, for which localeCompare gives 0.
 */
const bySurname = (one: User, other: User): number =>
    one.lastname.localeCompare(other.lastname) || one.firstname.localeCompare(other.firstname);

function members(call: Call, course: Course): User[] {
    return call.site
        .membersOf(course.id)
        .map((entry) => call.site.users.get(entry.user)!)
        .sort(bySurname);
}

export const core_enrol_get_enrolled_users = fn(
    { courseid: int, options: optional(list(record({ name: text, value: text })), []) },
    (call, { courseid, options }) => {
        const course = call.openCourse(courseid);
        // Options come as pairs of texts. A missing one reads as 0, which means "no restriction"
        // wherever it is used here.
        const option = (name: string) => Number(options.find((entry) => entry.name === name)?.value ?? 0);
        const found = members(call, course).filter(
            (user) =>
                !option('groupid') || course.groups.some((group) => group.id === option('groupid') && group.members.has(user.id)),
        );
        const from = option('limitfrom');

        // Without a limitnumber the length of the whole list serves as the page size, which always
        // reaches the end. With limitfrom 50 and limitnumber 20 the entries 50 to 69 are shown.
        return found.slice(from, from + (option('limitnumber') || found.length)).map((user) => participant(call, user, course));
    },
);

export const core_enrol_search_users = fn(
    { courseid: int, search: text, searchanywhere: bool, page: int, perpage: int },
    (call, { courseid, search, searchanywhere, page, perpage }) => {
        const course = call.openCourse(courseid);
        const wanted = search.toLowerCase();
        // Case is ignored on both sides. Without searchanywhere the text must begin the full name,
        // and an empty search matches everyone either way.
        const found = members(call, course).filter((user) => {
            const name = fullName(user).toLowerCase();

            return searchanywhere ? name.includes(wanted) : name.startsWith(wanted);
        });

        return found.slice(page * perpage, (page + 1) * perpage).map((user) => participant(call, user, course));
    },
);
