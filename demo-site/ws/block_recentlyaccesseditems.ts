/*
 * Lists the activities that the caller has viewed, the latest first, from view times kept per
 * person under the id of the activity. The demo data fills in such times for the student.
 */
import { viewTimes } from '../activities.ts';
import { fn, int, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import { hour, now } from '../state.ts';

/**
 * The index sets the age: the first name was viewed one hour ago, the fourth four hours ago, so
 * the answer keeps the order written here.
 */
export const part: Part = {
    school(school) {
        const times = viewTimes(school.site, school.user('student').id);
        ['Which beach shall we clean?', 'How this course works', 'A tool from elsewhere', 'A chat'].forEach((name, index) =>
            times.set(school.activity(name).id, now() - (index + 1) * hour),
        );
    },
};

/**
 * Rights are checked before the list is cut, so an activity that the caller cannot open takes up
 * no place. A limit of 0, which is also the default, gives 9 entries. Every id with a view time
 * must belong to an existing module.
 */
export const block_recentlyaccesseditems_get_recent_items = fn({ limit: optional(int, 0) }, (call, { limit }) =>
    [...viewTimes(call.site, call.user.id)]
        .map(([id, time]) => ({ module: call.site.modules.get(id)!, time }))
        .filter(({ module }) => call.canOpen(module))
        .sort((one, other) => other.time - one.time)
        .slice(0, limit || 9)
        .map(({ module, time }) => ({
            id: module.id,
            courseid: module.course,
            cmid: module.id,
            userid: call.user.id,
            modname: module.modname,
            name: call.name(module.name),
            coursename: call.name(call.site.courses.get(module.course)!.fullname),
            timeaccess: Math.floor(time),
            viewurl: `${call.url}/mod/${module.modname}/view.php?id=${module.id}&amp;forceview=1`,
            courseviewurl: `${call.url}/course/view.php?id=${module.course}`,
            icon: `<img class="icon" alt="" src="${call.url}/theme/image.php/${module.modname}/icon.svg">`,
        })),
);
