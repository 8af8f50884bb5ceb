import type { TranslateService } from '@ngx-translate/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreTextUtils } from '@providers/utils/text';
import { type CoreTimeUtilsProvider } from '@providers/utils/time';

import type { AddonModAssignOfflineSubmissionEntry } from '../../providers/assign-offline';
import type {
    AddonModAssignAssign,
    AddonModAssignFeedback,
    AddonModAssignPlugin,
    AddonModAssignPreviousAttempt,
    AddonModAssignSubmissionStatus,
} from '../../providers/records';
import {
    AddonModAssignColor,
    getFeedbackOfEarlier,
    getSubmissionObjectFromAttempt,
    getSubmissionStatusColor,
    isOfLastAttempt,
    isSubmissionOpen,
    SubmissionStatus,
} from '../../providers/statuses';

/** How a submission stands, told so that nobody can take one state for another. */
export interface AddonModAssignStanding {
    icon: string;
    /** Key of the text that names it. */
    title: string;
    /** Key of a text that says what that means. */
    info?: string;
    color: AddonModAssignColor;
    /** When it got there, in seconds. */
    time?: number;
}

/** How much time is left, or by how much it was missed. */
export interface AddonModAssignTimeLeft {
    text: string;
    kind: '' | 'overdue' | 'latesubmission' | 'earlysubmission';
}

/**
 * @param waiting What is on the device and not on the site.
 * @param isSending Whether that is on its way.
 */
export function describeStanding(
    assign: AddonModAssignAssign,
    { lastattempt }: AddonModAssignSubmissionStatus,
    waiting?: AddonModAssignOfflineSubmissionEntry,
    isSending = false,
): AddonModAssignStanding {
    if (waiting && isSending) {
        return { icon: 'cloud-upload-outline', title: 'core.sending', color: 'info', time: waiting.timemodified };
    }
    if (waiting) {
        return {
            icon: 'phone-portrait-outline',
            title: 'core.notsent',
            info: `addon.mod_assign.stateondevice${waiting.submitted ? 'submitted' : ''}info`,
            color: 'warning',
            time: waiting.timemodified,
        };
    }

    const submission = getSubmissionObjectFromAttempt(assign, lastattempt);
    const isShutOut = !!assign.teamsubmission && !!assign.preventsubmissionnotingroup && !lastattempt?.submissiongroup;
    if (!submission || submission.status === SubmissionStatus.new || isShutOut) {
        const isOpen = isShutOut || lastattempt?.submissionsenabled !== false;
        const reason = !isOpen ? 'noonlinesubmissions' : assign.teamsubmission ? 'nosubmission' : 'noattempt';

        return {
            icon: 'ellipse-outline',
            title: `addon.mod_assign.${reason}`,
            info: isShutOut ? 'addon.mod_assign.notingroup' : undefined,
            color: getSubmissionStatusColor(reason),
        };
    }

    const { status, timemodified: time } = submission;
    const isDraft = status === SubmissionStatus.draft;
    const isSubmitted = status === SubmissionStatus.submitted;
    const describeDraft = () => {
        if (!isSubmissionOpen(assign, { lastattempt })) {
            return 'addon.mod_assign.nomoresubmissionsaccepted';
        }
        const waitsForOthers = !!lastattempt?.submissiongroupmemberswhoneedtosubmit?.length && !lastattempt.cansubmit;

        return `addon.mod_assign.statedraft${waitsForOthers ? 'team' : ''}info`;
    };

    return {
        icon: isSubmitted ? 'checkmark-circle' : isDraft ? 'create-outline' : 'refresh-outline',
        title: `addon.mod_assign.submissionstatus_${status}`,
        info: isSubmitted ? 'addon.mod_assign.statesubmittedinfo' : isDraft ? describeDraft() : undefined,
        color: getSubmissionStatusColor(status),
        time,
    };
}

export function describeTimeLeft(
    assign: AddonModAssignAssign,
    { lastattempt, gradingsummary }: AddonModAssignSubmissionStatus,
    translate: TranslateService,
    times: CoreTimeUtilsProvider,
): AddonModAssignTimeLeft | undefined {
    if (!(assign.duedate > 0)) {
        return undefined;
    }
    const due = lastattempt?.extensionduedate || assign.duedate;
    const submission = getSubmissionObjectFromAttempt(assign, lastattempt);
    const say = (key: string, seconds: number, units: number) =>
        translate.instant(`addon.mod_assign.${key}`, { $a: times.formatAnyDuration(seconds, units) }) as string;

    const remaining = due - CoreSiteClock.instance.getLastSecond(undefined, 0, due);
    if (remaining > 0) {
        return { text: times.formatAnyDuration(remaining, 3), kind: '' };
    }
    if (submission?.status === SubmissionStatus.submitted) {
        const late = submission.timemodified - due;
        if (late > 0) {
            return { text: say('submittedlate', late, 2), kind: 'latesubmission' };
        }

        return {
            text: late ? say('submittedearly', -late, 2) : translate.instant('addon.mod_assign.submittedontime'),
            kind: 'earlysubmission',
        };
    }

    return lastattempt?.submissionsenabled || gradingsummary?.submissionsenabled
        ? { text: say('overdue', -remaining, 3), kind: 'overdue' }
        : { text: translate.instant('addon.mod_assign.duedatereached'), kind: '' };
}

/** The attempt before the last one. Sites name them in any order. */
export function findPrevious({
    previousattempts = [],
}: AddonModAssignSubmissionStatus): AddonModAssignPreviousAttempt | undefined {
    return previousattempts.toSorted((one, other) => one.attemptnumber - other.attemptnumber).at(-1);
}

/** The feedback to the last attempt or, as long as there is none, to the one before. */
export function findFeedback(status: AddonModAssignSubmissionStatus): AddonModAssignFeedback | undefined {
    const { feedback } = status;
    const previous = findPrevious(status);
    if (!previous?.grade || (feedback && isOfLastAttempt(feedback))) {
        return feedback;
    }
    const earlier = getFeedbackOfEarlier(previous);

    // Until the new attempt is graded the gradebook has the grade of the one before.
    return { ...earlier, gradefordisplay: earlier.gradefordisplay ?? feedback?.gradefordisplay };
}

/** The grade as people read it; HTML. Sites write a dash where there is none. */
export const getShownGrade = ({ gradefordisplay }: AddonModAssignFeedback): string =>
    CoreTextUtils.instance.toLine(gradefordisplay ?? '') === '-' ? '' : (gradefordisplay ?? '');

/**
 * What the plug-ins show of a piece of work, or of the feedback to it. Each stays as it is while the site tells it again, since somebody
 * may hear or watch it, and is handed what is new.
 *
 * @param around What it begins anew with.
 */
export const toParts = (work?: { plugins?: AddonModAssignPlugin[] }, ...around: unknown[]) =>
    (work?.plugins ?? []).map((plugin) => ({ plugin, key: JSON.stringify([plugin.type, ...around]) }));
