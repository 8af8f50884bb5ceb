import { activityRecord, activitiesOf, viewActivity } from '../activities.ts';
import { fn, int, list, optional } from '../functions.ts';

/** Answers a plain list, as the oldest functions do. */
export const mod_forum_get_forums_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) =>
    activitiesOf(call, 'forum', courseids).map((module) => {
        const { coursemodule, ...record } = activityRecord(call, module);

        return {
            ...record,
            cmid: coursemodule,
            type: module.settings['type'] ?? 'general',
            duedate: 0,
            cutoffdate: 0,
            assessed: 0,
            scale: 0,
            maxbytes: 512_000,
            maxattachments: 9,
            forcesubscribe: 0,
            trackingtype: 1,
            timemodified: module.timemodified,
            numdiscussions: 0,
            cancreatediscussions: false,
            lockdiscussionafter: 0,
            istracked: false,
            unreadpostscount: 0,
        };
    }),
);

export const mod_forum_view_forum = fn({ forumid: int }, (call, { forumid }) => viewActivity(call, 'forum', forumid));
