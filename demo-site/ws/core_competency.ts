/*
 * Answers the calls by which an app reports that a competency was looked at. They all end in the
 * same check, which tests the reader's right to the person's data first and the competency's
 * existence second, and stores nothing. What differs is whose data counts: that of the plan's
 * owner, of the named user, or of the caller.
 */
import type { Call } from '../call.ts';
import { notFound } from '../errors.ts';
import { fn, int, optional } from '../functions.ts';
import { checkReader, learning } from './tool_lp/competencies.ts';

/** The site notes who looked at what; here it only checks that there was something to see. */
function viewed(call: Call, competencyId: number, userId = call.user.id): boolean {
    checkReader(call, userId);
    if (!learning(call.site).competencies.some(({ id }) => id === competencyId)) {
        throw notFound('competency');
    }

    return true;
}

/**
 * A userid of 0, the default, leaves the choice of person to the plan. For a plan of user 7, a
 * userid of 0 or 7 passes, while 8 gives the same error as an unknown plan.
 */
const inPlan = fn({ competencyid: int, planid: int, userid: optional(int, 0) }, (call, { competencyid, planid, userid }) => {
    const plan = learning(call.site).plans.find(({ id }) => id === planid);
    // A plan has only its own person's competencies.
    if (!plan || (userid && userid !== plan.user)) {
        throw notFound('competency_plan');
    }

    return viewed(call, competencyid, plan.user);
});

export const core_competency_user_competency_plan_viewed = inPlan;
export const core_competency_user_competency_viewed_in_plan = inPlan;

export const core_competency_user_competency_viewed_in_course = fn(
    { competencyid: int, courseid: int, userid: int },
    (call, { competencyid, courseid, userid }) => {
        call.openCourse(courseid);

        return viewed(call, competencyid, userid);
    },
);

export const core_competency_competency_viewed = fn({ id: int }, (call, { id }) => viewed(call, id));
