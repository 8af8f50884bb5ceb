import { viewActivity } from '../activities.ts';
import { fn, int } from '../functions.ts';

export const mod_lti_view_lti = fn({ ltiid: int }, (call, { ltiid }) => viewActivity(call, 'lti', ltiid));
