import { CoreSiteClock } from '@providers/site-clock';

import type { AddonModFeedbackWSAccessInfo, AddonModFeedbackWSFeedback } from '../providers/records';

/** Whether a questionnaire takes answers now, by its times. The site itself knows better, but may be out of reach. */
export function isOpenNow({ timeopen, timeclose }: AddonModFeedbackWSFeedback): boolean {
    const now = CoreSiteClock.instance.getLastSecond(undefined, timeopen, timeclose);

    return (!timeopen || timeopen <= now) && (!timeclose || timeclose > now);
}

/** Key of the text that says why people cannot answer; empty if they can. */
export function findObstacle({ cansubmit, isempty, isopen }: AddonModFeedbackWSAccessInfo): string {
    const name = isempty
        ? 'no_questions'
        : !cansubmit
          ? 'this_feedback_is_already_submitted'
          : isopen
            ? ''
            : 'feedback_is_not_open';

    return name && `addon.mod_feedback.${name}`;
}
