import { activityRecord, activitiesOf, viewActivity } from '../activities.ts';
import { fn, int, list, optional } from '../functions.ts';
import { serialize } from '../serialize.ts';

export const mod_url_get_urls_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    urls: activitiesOf(call, 'url', courseids).map((module) => ({
        ...activityRecord(call, module),
        externalurl: module.content,
        display: 0,
        displayoptions: serialize({ printintro: '1', ...module.settings }),
        parameters: serialize({}),
        timemodified: module.timemodified,
    })),
    warnings: [],
}));

export const mod_url_view_url = fn({ urlid: int }, (call, { urlid }) => viewActivity(call, 'url', urlid));
