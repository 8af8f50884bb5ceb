/*
 * Looks up a guest enrolment method by its id across the courses and tells whether it needs a
 * password, without giving the key away.
 */
import { notFound } from '../errors.ts';
import { fn, int } from '../functions.ts';

export const enrol_guest_get_instance_info = fn({ instanceid: int }, ({ site }, { instanceid }) => {
    for (const course of site.courses.values()) {
        // The type must match too. A disabled method is still found and reports a false status.
        const method = course.enrolment.find((entry) => entry.id === instanceid && entry.type === 'guest');
        if (method) {
            return {
                instanceinfo: {
                    id: method.id,
                    courseid: course.id,
                    type: method.type,
                    name: method.name,
                    status: method.enabled,
                    passwordrequired: !!method.key,
                },
                warnings: [],
            };
        }
    }
    throw notFound('enrol');
});
