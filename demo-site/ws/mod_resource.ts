import { activityRecord, activitiesOf, contentArea, listFiles, viewActivity } from '../activities.ts';
import { fn, int, list, optional } from '../functions.ts';
import type { Part } from '../parts.ts';
import { serialize } from '../serialize.ts';

export const part: Part = { contents: listFiles };

export const mod_resource_get_resources_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    resources: activitiesOf(call, 'resource', courseids).map((module) => ({
        ...activityRecord(call, module),
        contentfiles: call.site.filesIn(contentArea(module)).map((file) => call.file(file)),
        tobemigrated: 0,
        legacyfiles: 0,
        legacyfileslast: null,
        display: 0,
        displayoptions: serialize({ printintro: '1', showsize: '1', showtype: '1', ...module.settings }),
        filterfiles: 0,
        revision: module.revision,
        timemodified: module.timemodified,
    })),
    warnings: [],
}));

export const mod_resource_view_resource = fn({ resourceid: int }, (call, { resourceid }) =>
    viewActivity(call, 'resource', resourceid),
);
