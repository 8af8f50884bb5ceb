import { ExamplesMode, OverallFeedback, SubmissionType, WorkshopPhase } from '../../../src/addon/mod/workshop/constants.ts';
import type { Call } from '../../call.ts';
import { notAllowed, notFound } from '../../errors.ts';
import { context, now, type Module, type SiteState } from '../../state.ts';

/** Something that a work is judged by. */
export interface Dimension {
    /** HTML. */
    description: string;
    weight?: number;
    /** The most points. */
    max?: number;
    /** Words in place of points, worst first. */
    scale?: string[];
    /** What says that it is missing, and that it is there. */
    no?: string;
    yes?: string;
    levels?: { definition: string; grade: number }[];
}

/** How a workshop is set up. Times are seconds; 0 if there is no limit. */
export interface WorkshopSettings {
    phase: number;
    /** accumulative, comments, numerrors, rubric, or that of a plug-in. */
    strategy: string;
    dimensions: Dimension[];
    grade: number;
    gradinggrade: number;
    gradedecimals: number;
    submissiontypetext: number;
    submissiontypefile: number;
    /** Whether the record has these two; that of an older site has not. */
    tellsTypes: boolean;
    nattachments: number;
    /** The most that a file may have; 0 for the site's own limit. */
    maxbytes: number;
    submissionend: number;
    latesubmissions: boolean;
    assessmentend: number;
    useexamples: boolean;
    examplesmode: number;
    /** Ids of those who have assessed the examples. */
    examplesDone: number[];
    overallfeedbackmode: number;
    /** HTML. */
    instructauthors: string;
    instructreviewers: string;
    conclusion: string;
    /** How many works everybody assesses. */
    reviews: number;
}

const defaults: WorkshopSettings = {
    phase: WorkshopPhase.submission,
    strategy: 'accumulative',
    dimensions: [
        { description: '<p>Is it clear?</p>', max: 10 },
        { description: '<p>Is it right?</p>', max: 10 },
    ],
    grade: 80,
    gradinggrade: 20,
    gradedecimals: 0,
    submissiontypetext: SubmissionType.available,
    submissiontypefile: SubmissionType.available,
    tellsTypes: true,
    nattachments: 2,
    maxbytes: 0,
    submissionend: 0,
    latesubmissions: false,
    assessmentend: 0,
    useexamples: false,
    examplesmode: ExamplesMode.voluntary,
    examplesDone: [],
    overallfeedbackmode: OverallFeedback.optional,
    instructauthors: '',
    instructreviewers: '',
    conclusion: '',
    reviews: 2,
};

export const settingsOf = (module: Module): WorkshopSettings => ({ ...defaults, ...module.settings });

export interface Submission {
    id: number;
    author: number;
    title: string;
    content: string;
    created: number;
    modified: number;
    published: boolean;
    /** Out of the most points of the workshop. */
    gradeover?: number;
    gradeoverby?: number;
    feedback: string;
}

/** What a reviewer found in one dimension. */
export interface Finding {
    id: number;
    /** Points, a place in the scale, -1 or 1, or the id of a level. */
    grade: number;
    comment: string;
}

export interface Assessment {
    id: number;
    submission: number;
    reviewer: number;
    weight: number;
    modified: number;
    /** By dimension; empty until it was assessed. */
    findings: Finding[];
    /** Percents. */
    grade?: number;
    feedbackauthor: string;
    feedbackreviewer: string;
    /** Out of the most points for assessing. */
    gradinggradeover?: number;
    gradinggradeoverby?: number;
}

interface Memory {
    submissions: Map<number, Submission>;
    assessments: Map<number, Assessment>;
    /** Ids of works that have found their reviewers. */
    allocated: Set<number>;
}

export const memoryOf = (site: SiteState, module: Module): Memory =>
    site.store(`mod_workshop:${module.id}`, () => ({ submissions: new Map(), assessments: new Map(), allocated: new Set() }));

export const submissionOf = (site: SiteState, module: Module, userId: number): Submission | undefined =>
    [...memoryOf(site, module).submissions.values()].find(({ author }) => author === userId);

export const studentsOf = (site: SiteState, module: Module): number[] =>
    site
        .membersOf(module.course)
        .filter(({ role }) => role === 'student')
        .map(({ user }) => user);

export const isLate = (module: Module, time: number): boolean => {
    const { submissionend } = settingsOf(module);

    return submissionend > 0 && time > submissionend;
};

/** Why a user can neither hand in nor change something now; empty if they can. */
export function findObstacle(call: Call, module: Module): string {
    const { phase, latesubmissions, useexamples, examplesmode, examplesDone } = settingsOf(module);
    const takesWork = phase === WorkshopPhase.submission || (phase === WorkshopPhase.assessment && latesubmissions);
    if (!takesWork || (isLate(module, now()) && !latesubmissions)) {
        return 'This workshop takes no more submissions.';
    }

    return useexamples && examplesmode === ExamplesMode.beforeSubmission && !examplesDone.includes(call.user.id)
        ? 'Please assess the examples first.'
        : '';
}

/** Whether works can be assessed now. */
export function canAssess(module: Module): boolean {
    const { phase, assessmentend } = settingsOf(module);

    return phase === WorkshopPhase.assessment && (!assessmentend || assessmentend > now());
}

/** Hands the works of people to the next ones in the row, once they are to be assessed. */
export function allocate(site: SiteState, module: Module): void {
    const { phase, reviews } = settingsOf(module);
    if (phase < WorkshopPhase.assessment) {
        return;
    }
    const { submissions, assessments, allocated } = memoryOf(site, module);
    const works = [...submissions.values()];
    works.forEach((work, index) => {
        if (allocated.has(work.id)) {
            return;
        }
        allocated.add(work.id);
        for (let step = 1; step <= Math.min(reviews, works.length - 1); step++) {
            const id = site.newId();
            const reviewer = works[(index + step) % works.length].author;
            assessments.set(id, {
                id,
                submission: work.id,
                reviewer,
                weight: 1,
                modified: 0,
                findings: [],
                feedbackauthor: '',
                feedbackreviewer: '',
            });
        }
    });
}

const percent = (value: number): number => Math.round(value * 1e5) / 1e5;

/** What the findings of a reviewer give. */
export function gradeFindings(module: Module, findings: Finding[]): number {
    const { strategy, dimensions } = settingsOf(module);
    if (strategy === 'comments') {
        return 100;
    }
    const parts = dimensions.map(({ weight = 1, max = 0, scale, levels }, index) => {
        const { grade } = findings[index];
        if (strategy === 'numerrors') {
            return { weight, share: grade === 1 ? 1 : 0 };
        }
        if (levels) {
            const grades = levels.map((level) => level.grade);
            const least = Math.min(...grades);

            return { weight: Math.max(...grades) - least, share: (grades[grade] - least) / (Math.max(...grades) - least) };
        }

        return { weight, share: scale ? (grade - 1) / (scale.length - 1) : grade / max };
    });
    const total = parts.reduce((sum, { weight }) => sum + weight, 0);

    return percent((100 * parts.reduce((sum, { weight, share }) => sum + weight * share, 0)) / (total || 1));
}

export const assessmentsOf = (site: SiteState, module: Module, submissionId: number): Assessment[] =>
    [...memoryOf(site, module).assessments.values()].filter(({ submission }) => submission === submissionId);

/** What all reviewers together give a work, in percent; undefined until that is worked out. */
export function gradeOf(site: SiteState, module: Module, submissionId: number): number | undefined {
    const given = assessmentsOf(site, module, submissionId).filter(({ grade, weight }) => grade !== undefined && weight > 0);
    if (settingsOf(module).phase < WorkshopPhase.evaluation || !given.length) {
        return undefined;
    }
    const total = given.reduce((sum, { weight }) => sum + weight, 0);

    return percent(given.reduce((sum, { weight, grade }) => sum + weight * grade!, 0) / total);
}

/** What a reviewer gets for an assessment, in percent: the nearer to the others, the more. */
export function gradingGradeOf(site: SiteState, module: Module, { grade, submission }: Assessment): number | undefined {
    const mean = gradeOf(site, module, submission);

    return mean === undefined || grade === undefined ? undefined : percent(100 - Math.abs(grade - mean));
}

export const attachmentsArea = (module: Module, submission: Submission): string =>
    `${context.module(module.id)}/mod_workshop/submission_attachment/${submission.id}`;

export const contentArea = (module: Module, submission: Submission): string =>
    `${context.module(module.id)}/mod_workshop/submission_content/${submission.id}`;

export const feedbackFilesArea = (module: Module, assessment: Assessment): string =>
    `${context.module(module.id)}/mod_workshop/overallfeedback_attachment/${assessment.id}`;

export const feedbackContentArea = (module: Module, assessment: Assessment): string =>
    `${context.module(module.id)}/mod_workshop/overallfeedback_content/${assessment.id}`;

export const teaches = (call: Call, module: Module): boolean => call.site.teaches(call.user, module.course);

const findModule = (call: Call, has: (memory: Memory) => boolean): Module | undefined =>
    [...call.site.modules.values()].find((module) => module.modname === 'workshop' && has(memoryOf(call.site, module)));

/** A work, if the caller may read it. */
export function openSubmission(call: Call, id: number): { module: Module; submission: Submission } {
    const module = findModule(call, ({ submissions }) => submissions.has(id));
    if (!module) {
        throw notFound('workshop_submissions');
    }
    call.module(module.id);
    const submission = memoryOf(call.site, module).submissions.get(id)!;
    const mayRead =
        submission.author === call.user.id ||
        teaches(call, module) ||
        assessmentsOf(call.site, module, id).some(({ reviewer }) => reviewer === call.user.id) ||
        (submission.published && settingsOf(module).phase === WorkshopPhase.closed);
    if (!mayRead) {
        throw notAllowed('View all submissions');
    }

    return { module, submission };
}

/** An assessment, if the caller may read it: authors may once the workshop is closed. */
export function openAssessment(call: Call, id: number): { module: Module; assessment: Assessment; submission: Submission } {
    const module = findModule(call, ({ assessments }) => assessments.has(id));
    if (!module) {
        throw notFound('workshop_assessments');
    }
    call.module(module.id);
    const { assessments, submissions } = memoryOf(call.site, module);
    const assessment = assessments.get(id)!;
    const submission = submissions.get(assessment.submission)!;
    if (assessment.reviewer !== call.user.id && !canReadAssessments(call, module, submission)) {
        throw notAllowed('View all assessments');
    }

    return { module, assessment, submission };
}

export const canReadAssessments = (call: Call, module: Module, submission: Submission): boolean =>
    teaches(call, module) || (submission.author === call.user.id && settingsOf(module).phase === WorkshopPhase.closed);
