import type { AddonModAssignAssign, AddonModAssignSubmission } from '../../providers/records';

/** Where the site keeps the comments on a submission: context, its instance, component, item and area. */
export function getCommentArea(
    { cmid }: AddonModAssignAssign,
    { id }: AddonModAssignSubmission,
): ['module', number, string, number, string] {
    return ['module', cmid, 'assignsubmission_comments', id, 'submission_comments'];
}
