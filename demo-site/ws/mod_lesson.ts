/*
 * Answers the view of a lesson by handing its id to viewActivity.
 */
import { viewActivity } from '../activities.ts';
import { fn, int, optional, text } from '../functions.ts';

export const mod_lesson_view_lesson = fn({ lessonid: int, password: optional(text, '') }, (call, { lessonid }) =>
    viewActivity(call, 'lesson', lessonid),
);
