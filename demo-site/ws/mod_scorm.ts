/*
 * Treats a launch as a view of the whole activity, whichever object it names.
 */
import { viewActivity } from '../activities.ts';
import { fn, int, optional } from '../functions.ts';

export const mod_scorm_launch_sco = fn({ scormid: int, scoid: optional(int, 0) }, (call, { scormid }) =>
    viewActivity(call, 'scorm', scormid),
);
