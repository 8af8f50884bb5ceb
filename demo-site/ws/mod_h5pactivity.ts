import { viewActivity } from '../activities.ts';
import { fn, int } from '../functions.ts';

export const mod_h5pactivity_view_h5pactivity = fn({ h5pactivityid: int }, (call, { h5pactivityid }) =>
    viewActivity(call, 'h5pactivity', h5pactivityid),
);
