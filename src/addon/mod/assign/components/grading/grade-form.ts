import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleGradeInfo } from '@core/course/providers/records';
import { CoreGradesHelperProvider } from '@core/grades/providers/grades-helper';
import { findChanges } from '@providers/utils/changes';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignHelperProvider } from '../../providers/assign-helper';
import { AddonModAssignGradeDrafts } from '../../providers/grade-drafts';
import type { AddonModAssignAssign, AddonModAssignGradeValue, AddonModAssignSubmissionStatus } from '../../providers/records';
import { getStudentKey, getSubmissionObjectFromAttempt, isBlindMarking } from '../../providers/statuses';

interface MenuItem {
    label: string;
    value: number;
}

/** Something that a student can show in an assignment, besides the grade. */
export interface AddonModAssignOutcome {
    id: string;
    name: string;
    options: MenuItem[];
    /** How the site writes the chosen option, if that is none of them. */
    unknownOption?: string;
    /** The number under which the site takes it. */
    itemNumber?: number;
    /** Whether the gradebook takes no other option. */
    isLocked: boolean;
}

/** What a grader can change. */
export interface AddonModAssignGradeValues {
    /** The points as the grader's language writes them. */
    points: string;
    /** The place in the scale; 0 for no grade. */
    scaleId: number;
    addAttempt: boolean;
    applyToAll: boolean;
    workflowState: string;
    /** The chosen options, by the ids of the outcomes; those that the app cannot tell are missing. */
    outcomes: Record<string, number>;
}

export interface AddonModAssignGradeForm {
    /** Whether grades can be given here: only plain ones can. */
    canSave: boolean;
    /** The most points. */
    max: number;
    /** The grades to choose from, if it is graded by a scale. */
    scale?: MenuItem[];
    outcomes: AddonModAssignOutcome[];
    /** What the gradebook says, if that is known. */
    gradebookGrade: string;
    /** Whether the gradebook takes no other grade. */
    isLocked: boolean;
    /** Whether a grade waits on this device. */
    isWaiting: boolean;
    /** The outcomes that wait with it, by their numbers. */
    waitingOutcomes: Record<string, number | string>;
    /** Whether the form shows the grade that the site has: graders do not always learn it. */
    isGradeKnown: boolean;
    /** When the student was graded, as far as the grader can see. */
    gradedDate: number;
    /** When the work was changed last; 0 for never. */
    workDate: number;
    values: AddonModAssignGradeValues;
}

/** The states of the marking workflow, in their order. */
export const WORKFLOW_STATES = ['notmarked', 'inmarking', 'readyforreview', 'inreview', 'readyforrelease', 'released'];

/** Whether the module is graded with points or a scale, rather than a rubric or a guide. */
export function isGradedSimply(info: CoreCourseModuleGradeInfo): boolean {
    const [first] = info.advancedgrading || [];

    return (first?.method || 'simple') === 'simple';
}

/** Which option the site means. Some write it otherwise than the scale does. */
function findOption(options: MenuItem[], shown = ''): { chosen?: number; unknownOption?: string } {
    const label = shown.trim();
    const chosen = !label || label === '-' ? 0 : options.find((option) => option.label === label)?.value;

    return chosen === undefined ? { unknownOption: label } : { chosen };
}

/** What a grader has changed; nothing else of it is kept or sent. */
export function getGradeChanges(
    shown: AddonModAssignGradeValues,
    written: AddonModAssignGradeValues,
): Partial<AddonModAssignGradeValues> & Pick<AddonModAssignGradeValues, 'outcomes'> {
    const outcomes = findChanges(shown.outcomes, written.outcomes).changes as Record<string, number>;

    return { ...findChanges(shown, written).changes, outcomes };
}

/** Lays what a grader has changed over how the student is graded now. */
export const mergeGrade = (
    current: AddonModAssignGradeValues,
    changes: Partial<AddonModAssignGradeValues> = {},
): AddonModAssignGradeValues => ({ ...current, ...changes, outcomes: { ...current.outcomes, ...changes.outcomes } });

/** Finds out how a student's work can be graded, and how it is now. */
@Service()
export class AddonModAssignGradeForms {
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly courses = inject(CoreCourseProvider);
    private readonly drafts = inject(AddonModAssignGradeDrafts);
    private readonly grades = inject(CoreGradesHelperProvider);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    /** Makes old how the work is graded, and what grades the site has. */
    async invalidate(assign: AddonModAssignAssign, userId: number, siteId: string): Promise<void> {
        await Promise.all([
            this.courses.invalidateModule(assign.cmid, siteId),
            // Before a grade is released, only the list has it.
            this.assignments.invalidateAssignmentGradesData(assign.id, siteId),
            !isBlindMarking(assign) && this.grades.invalidateGradeModuleItems(assign.course, userId, undefined, siteId),
        ]);
    }

    /** Asks the site for what a form needs while the grader still looks at the work. */
    readAhead(assign: AddonModAssignAssign, userId: number, siteId: string): void {
        void this.utils.ignoreErrors(this.courses.getModuleBasicGradeInfo(assign.cmid, siteId));
        void this.getGradebookItems(assign, userId, siteId);
    }

    /** Gives nothing for an assignment that is not graded, or of which the site does not tell how. */
    async create(
        assign: AddonModAssignAssign,
        userId: number,
        status: AddonModAssignSubmissionStatus,
        siteId: string,
    ): Promise<AddonModAssignGradeForm | undefined> {
        const { lastattempt } = status;
        const [info, waiting, onSite] = await Promise.all([
            this.courses.getModuleBasicGradeInfo(assign.cmid, siteId),
            this.helper.getWaitingGrades(assign.id, siteId).then((grades) => grades.get(getStudentKey(assign, userId))),
            this.assignments.getKnownGrade(assign, userId, status, { siteId }),
        ]);
        if (!info) {
            return undefined;
        }
        const items = await this.getGradebookItems(assign, userId, siteId);
        const isLocked = ({ gradeislocked, gradeisoverridden }: (typeof items)[number]) => !!(gradeislocked || gradeisoverridden);
        const own = items.find(({ outcomeid }) => !outcomeid);

        const noGrade = this.translate.instant('core.nograde') as string;
        const scale = info.scale ? this.utils.makeMenuFromList(info.scale, noGrade) : undefined;
        const known = waiting?.grade ?? (onSite ? onSite.grade : await this.getHidden(assign, userId, siteId));
        const grade = known ? Number(known) : known === 0 ? 0 : -1;
        const outcomes = this.assignments.isOutcomesEditEnabled()
            ? (info.outcomes || []).flatMap(({ id, name, scale: list }) => {
                  const item = items.find(({ outcomeid }) => String(outcomeid) === String(id));
                  const noOutcome = this.translate.instant('core.grades.nooutcome') as string;
                  const options = this.utils.makeMenuFromList(list, noOutcome);

                  return item
                      ? [
                            {
                                id,
                                name,
                                options,
                                itemNumber: item.itemnumber ?? undefined,
                                isLocked: isLocked(item),
                                ...findOption(options, this.textUtils.readName(item.gradeformatted)),
                            },
                        ]
                      : [];
              })
            : [];

        return {
            canSave: isGradedSimply(info),
            max: Number(info.grade) || 0,
            scale,
            outcomes,
            gradebookGrade: own?.gradeformatted && own.gradeformatted !== '-' ? this.textUtils.readName(own.gradeformatted) : '',
            isLocked: !!own && isLocked(own),
            isWaiting: !!waiting,
            waitingOutcomes: waiting?.outcomes ?? {},
            isGradeKnown: waiting ? waiting.grade !== null : !!onSite,
            gradedDate: onSite?.gradeddate ?? 0,
            workDate: getSubmissionObjectFromAttempt(assign, lastattempt)?.timemodified ?? 0,
            values: {
                points: scale || grade < 0 ? '' : this.utils.formatFloat(grade),
                scaleId: scale ? Math.max(grade, 0) : 0,
                addAttempt: !!waiting?.addattempt,
                applyToAll: waiting ? !!waiting.applytoall : true,
                workflowState: waiting?.workflowstate || lastattempt?.gradingstatus || WORKFLOW_STATES[0],
                outcomes: Object.fromEntries(
                    outcomes.flatMap(({ id, itemNumber, chosen }) => {
                        const value = waiting?.outcomes[String(itemNumber)] ?? chosen;

                        return value === undefined ? [] : [[id, Number(value)]];
                    }),
                ),
            },
        };
    }

    /** What was given here. Where the site wants a grade each time, the grader chooses it anew: it may have another by now. */
    private async getHidden(assign: AddonModAssignAssign, userId: number, siteId: string) {
        return this.assignments.isOutcomesEditEnabled()
            ? (await this.drafts.getHidden<{ grade: AddonModAssignGradeValue }>(assign, userId, 'grade', siteId))?.grade
            : undefined;
    }

    /** By a blind id the gradebook would give the grade of somebody else. */
    private async getGradebookItems(assign: AddonModAssignAssign, userId: number, siteId: string) {
        return isBlindMarking(assign)
            ? []
            : this.utils.ignoreErrors(this.grades.getGradeModuleItems(assign.course, assign.cmid, userId, undefined, siteId), []);
    }
}
