/*
 * Passes a look at an assignment's submission status on to viewActivity.
 */
import { viewActivity } from '../activities.ts';
import { fn, int } from '../functions.ts';

export const mod_assign_view_submission_status = fn({ assignid: int }, (call, { assignid }) =>
    viewActivity(call, 'assign', assignid),
);
