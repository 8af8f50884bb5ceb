/*
 * Takes the report that somebody viewed a feedback; only feedbackid is passed on to
 * viewActivity().
 */
import { viewActivity } from '../activities.ts';
import { fn, int, bool, optional } from '../functions.ts';

export const mod_feedback_view_feedback = fn(
    { feedbackid: int, moduleviewed: optional(bool, false), courseid: optional(int, 0) },
    (call, { feedbackid }) => viewActivity(call, 'feedback', feedbackid),
);
