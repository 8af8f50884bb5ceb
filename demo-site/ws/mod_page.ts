import { activityRecord, activitiesOf, contentArea, viewActivity } from '../activities.ts';
import { fn, int, list, optional } from '../functions.ts';
import { serialize } from '../serialize.ts';
import { context } from '../state.ts';

export const mod_page_get_pages_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    pages: activitiesOf(call, 'page', courseids).map((module) => ({
        ...activityRecord(call, module),
        content: call.text(module.content, `${context.module(module.id)}/mod_page/content/${module.revision}`),
        contentformat: 1,
        contentfiles: call.site.filesIn(contentArea(module)).map((file) => call.file(file)),
        legacyfiles: 0,
        legacyfileslast: null,
        display: 5,
        displayoptions: serialize({ printheading: '1', printintro: '0', printlastmodified: '1', ...module.settings }),
        revision: module.revision,
        timemodified: module.timemodified,
    })),
    warnings: [],
}));

export const mod_page_view_page = fn({ pageid: int }, (call, { pageid }) => viewActivity(call, 'page', pageid));
