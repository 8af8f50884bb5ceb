/*
 * Lists the labels of the courses asked for, each with its activity record and the time of its
 * last change.
 */
import { activityRecord, activitiesOf } from '../activities.ts';
import { fn, int, list, optional } from '../functions.ts';

export const mod_label_get_labels_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) => ({
    labels: activitiesOf(call, 'label', courseids).map((module) => ({
        ...activityRecord(call, module),
        timemodified: module.timemodified,
    })),
    warnings: [],
}));
