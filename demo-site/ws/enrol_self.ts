/*
 * Describes self enrolment methods and enrols the calling user through them. A method without a
 * key lets anyone in, and one with a key needs the matching password.
 */
import { notFound } from '../errors.ts';
import { fn, int, optional, text } from '../functions.ts';
import { warn, type Warning } from '../warnings.ts';

export const enrol_self_get_instance_info = fn({ instanceid: int }, ({ site }, { instanceid }) => {
    for (const course of site.courses.values()) {
        const method = course.enrolment.find((entry) => entry.id === instanceid && entry.type === 'self');
        if (method) {
            const { id, type, name, enabled, key } = method;

            // The enrolpassword field carries a label, not the key, and its presence tells the
            // client to ask for one.
            return { id, courseid: course.id, type, name, status: enabled, ...(key ? { enrolpassword: 'Enrolment key' } : {}) };
        }
    }
    throw notFound('enrol');
});

export const enrol_self_enrol_user = fn(
    { courseid: int, password: optional(text, ''), instanceid: optional(int, 0) },
    (call, { courseid, password, instanceid }) => {
        const course = call.course(courseid);
        // An instanceid of 0 tries all enabled methods of the course.
        const methods = course.enrolment.filter(
            (method) => method.type === 'self' && method.enabled && (!instanceid || method.id === instanceid),
        );
        const warnings: Warning[] = methods.length ? [] : [warn('1', 'Enrolment is disabled or inactive', 'course', courseid)];
        // The first method that accepts the password ends the search, and the warnings gathered so
        // far are dropped. If none does, each has left a warning: code 2 for a wrong key, code 4
        // for none given.
        for (const method of methods) {
            if (!method.key || method.key === password) {
                call.site.enrol(call.user.id, courseid);

                return { status: true, warnings: [] };
            }
            warnings.push(
                password
                    ? warn('2', 'Incorrect enrolment key, please try again', 'instance', method.id)
                    : warn('4', 'An enrolment key is needed', 'instance', method.id),
            );
        }

        return { status: false, warnings };
    },
);
