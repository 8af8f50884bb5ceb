import type { CoreUserProfile } from '@core/user/providers/records';

export interface AddonCompetencyPlan {
    id: number;
    name: string;
    userid: number;
    /** One of the statuses of `AddonCompetencyProvider`. */
    status: number;
    /** Seconds; 0 for a plan without one. */
    duedate: number;
    /** HTML. */
    description?: string;
}

export interface AddonCompetencyCompetency {
    id: number;
    shortname: string;
    idnumber?: string;
    /** HTML. */
    description?: string;
}

/** Where a competency stands: its framework, and the competencies above it. */
export interface AddonCompetencyPath {
    framework?: { name: string };
    ancestors?: { id: number; name: string }[];
}

/** How far a person is. */
export interface AddonCompetencyRating {
    userid?: number;
    /** The rating in words. */
    gradename?: string;
    proficiency?: boolean | number | null;
    /** One of the review statuses of `AddonCompetencyProvider`. */
    status?: number;
}

/** A competency in the list of a plan or course, with the rating that belongs there. */
export interface AddonCompetencyEntry {
    competency: AddonCompetencyCompetency;
    usercompetency?: AddonCompetencyRating;
    /** What the rating was when the plan was completed. */
    usercompetencyplan?: AddonCompetencyRating;
    usercompetencycourse?: AddonCompetencyRating;
    /** In courses. */
    coursemodules?: { id: number }[];
    plans?: { userid: number }[];
}

export interface AddonCompetencyCounts {
    competencycount?: number;
    proficientcompetencycount?: number;
}

export interface AddonCompetencyPlanPageData extends AddonCompetencyCounts {
    plan: AddonCompetencyPlan;
    competencies: AddonCompetencyEntry[];
}

export interface AddonCompetencyCoursePageData {
    competencies: AddonCompetencyEntry[];
    canmanagecoursecompetencies?: boolean;
    statistics?: AddonCompetencyCounts;
}

export interface AddonCompetencySummary {
    competency: AddonCompetencyCompetency;
    comppath?: AddonCompetencyPath;
}

/** Something that speaks for a person. */
export interface AddonCompetencyEvidence {
    id: number;
    description?: string;
    /** Names the text that says what it is, and holds what belongs into that text. */
    descidentifier?: string;
    desca?: unknown;
    gradename?: string;
    /** Whether a rating came with it. */
    grade?: number | null;
    note?: string | null;
    /** Seconds. */
    timecreated?: number;
    actionuser?: CoreUserProfile;
}

/** All about one person and one competency. */
export interface AddonCompetencyUserSummary {
    competency: AddonCompetencySummary;
    user: CoreUserProfile;
    usercompetency?: AddonCompetencyRating;
    usercompetencyplan?: AddonCompetencyRating;
    usercompetencycourse?: AddonCompetencyRating;
    evidence?: AddonCompetencyEvidence[];
}

export interface AddonCompetencyInPlan {
    usercompetencysummary: AddonCompetencyUserSummary;
    plan: { status: number };
}

export interface AddonCompetencyCourseModule {
    id: number;
    name: string;
    url?: string;
    iconurl?: string;
}

export interface AddonCompetencyInCourse {
    usercompetencysummary: AddonCompetencyUserSummary;
    coursemodules?: AddonCompetencyCourseModule[];
}

export interface AddonCompetencySummaryPageData {
    competency: AddonCompetencySummary;
    usercompetency?: AddonCompetencyRating;
}
