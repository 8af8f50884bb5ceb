import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleGradeInfo } from '@core/course/providers/records';
import { CoreGradesHelperProvider } from '@core/grades/providers/grades-helper';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignOfflineProvider } from '../../providers/assign-offline';
import type { AddonModAssignAssign, AddonModAssignSubmissionStatus } from '../../providers/records';
import { isBlindMarking } from '../../providers/statuses';

interface MenuItem {
    label: string;
    value: number;
}

/** Something that a student can show in an assignment, besides the grade. */
export interface AddonModAssignOutcome {
    id: string;
    name: string;
    options: MenuItem[];
    /** The number under which the site takes it. */
    itemNumber?: number;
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
    /** The chosen options, by the ids of the outcomes. */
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
    values: AddonModAssignGradeValues;
}

/** The states of the marking workflow, in their order. */
export const WORKFLOW_STATES = ['notmarked', 'inmarking', 'readyforreview', 'inreview', 'readyforrelease', 'released'];

/** Whether the module is graded with points or a scale, rather than a rubric or a guide. */
export function isGradedSimply(info: CoreCourseModuleGradeInfo): boolean {
    const [first] = info.advancedgrading || [];

    return (first?.method || 'simple') === 'simple';
}

/** Finds out how a student's work can be graded, and how it is now. */
@Service()
export class AddonModAssignGradeForms {
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly courses = inject(CoreCourseProvider);
    private readonly grades = inject(CoreGradesHelperProvider);
    private readonly offline = inject(AddonModAssignOfflineProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    /** Makes old how the work is graded, and what the gradebook says. */
    async invalidate(assign: AddonModAssignAssign, userId: number, siteId: string): Promise<void> {
        await Promise.all([
            this.courses.invalidateModule(assign.cmid, siteId),
            !isBlindMarking(assign) && this.grades.invalidateGradeModuleItems(assign.course, userId, undefined, siteId),
        ]);
    }

    /** Asks the site for what a form needs while the grader still looks at the work. */
    readAhead(assign: AddonModAssignAssign, userId: number, siteId: string): void {
        void this.utils.ignoreErrors(this.courses.getModuleBasicGradeInfo(assign.cmid, siteId));
        void this.getGradebookItems(assign, userId, siteId);
    }

    /** Gives nothing for an assignment that is not graded. */
    async create(
        assign: AddonModAssignAssign,
        userId: number,
        { feedback, lastattempt }: AddonModAssignSubmissionStatus,
        siteId: string,
    ): Promise<AddonModAssignGradeForm | undefined> {
        const [info, waiting] = await Promise.all([
            this.courses.getModuleBasicGradeInfo(assign.cmid, siteId),
            this.offline.getSubmissionGrade(assign.id, userId, siteId).catch(() => undefined),
        ]);
        if (!info) {
            return undefined;
        }
        const items = await this.getGradebookItems(assign, userId, siteId);
        const isLocked = ({ gradeislocked, gradeisoverridden }: (typeof items)[number]) => !!(gradeislocked || gradeisoverridden);
        const own = items.find(({ outcomeid }) => !outcomeid);

        const noGrade = this.translate.instant('core.nograde') as string;
        const scale = info.scale ? this.utils.makeMenuFromList(info.scale, noGrade) : undefined;
        const known = waiting?.grade ?? feedback?.grade?.grade;
        const grade = known ? Number(known) : known === 0 ? 0 : -1;
        const outcomes = this.assignments.isOutcomesEditEnabled()
            ? (info.outcomes || []).flatMap(({ id, name, scale: list }) => {
                  const item = items.find(({ outcomeid }) => String(outcomeid) === String(id));
                  const noOutcome = this.translate.instant('core.grades.nooutcome') as string;

                  return item
                      ? [
                            {
                                id,
                                name,
                                options: this.utils.makeMenuFromList(list, noOutcome),
                                itemNumber: item.itemnumber ?? undefined,
                                item,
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
            gradebookGrade: own?.gradeformatted && own.gradeformatted !== '-' ? own.gradeformatted : '',
            isLocked: !!own && isLocked(own),
            isWaiting: !!waiting,
            values: {
                points: scale || grade < 0 ? '' : this.utils.formatFloat(grade),
                scaleId: scale ? Math.max(grade, 0) : 0,
                addAttempt: !!waiting?.addattempt,
                applyToAll: waiting ? !!waiting.applytoall : true,
                workflowState: waiting?.workflowstate || lastattempt?.gradingstatus || WORKFLOW_STATES[0],
                outcomes: Object.fromEntries(
                    outcomes.map(({ id, itemNumber, item, options }) => [
                        id,
                        Number(
                            waiting?.outcomes[String(itemNumber)] ??
                                this.grades.getGradeValueFromLabel(options, item.gradeformatted ?? ''),
                        ),
                    ]),
                ),
            },
        };
    }

    /** By a blind id the gradebook would give the grade of somebody else. */
    private async getGradebookItems(assign: AddonModAssignAssign, userId: number, siteId: string) {
        return isBlindMarking(assign)
            ? []
            : this.utils.ignoreErrors(this.grades.getGradeModuleItems(assign.course, assign.cmid, userId, undefined, siteId), []);
    }
}
