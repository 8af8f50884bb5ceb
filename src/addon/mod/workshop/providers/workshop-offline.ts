import { Service } from '@angular/core';

import { CoreOutboxFiles } from '@core/fileuploader/classes/outbox-files';
import type { CoreFileUploaderOfflineFiles } from '@core/fileuploader/providers/fileuploader';
import { CoreOfflineColumn, CoreOfflineRow, CoreOfflineTable, integer, json, text } from '@providers/sync/offline-table';

import type { AddonModWorkshopInputData } from './records';
import { AddonModWorkshopProvider } from './workshop';

export type AddonModWorkshopOfflineSubmission = CoreOfflineRow<AddonModWorkshopOfflineProvider['submissions']>;
export type AddonModWorkshopOfflineAssessment = CoreOfflineRow<AddonModWorkshopOfflineProvider['assessments']>;
export type AddonModWorkshopOfflineSubmissionEvaluation = CoreOfflineRow<
    AddonModWorkshopOfflineProvider['submissionEvaluations']
>;
export type AddonModWorkshopOfflineAssessmentEvaluation = CoreOfflineRow<
    AddonModWorkshopOfflineProvider['assessmentEvaluations']
>;

/** The text with which the form began, if this device only knew it as it is shown, such as in one of its languages. */
const shown = json<string | null>();

type Choice = 'published' | 'gradeover' | 'weight' | 'gradinggradeover';

/** With what the form of an evaluation began: whatever nobody touched stays as it is on the site. */
export interface AddonModWorkshopShownEvaluation<Choices = Partial<Record<Choice, number>>> {
    text: string;
    /** What is chosen beside it, by the names of the columns. */
    choices: Choices;
}

/** Scripts of sites keep no more than the text, like `shown`. */
const shownEvaluation = json<AddonModWorkshopShownEvaluation | string | null>();

/** Keeps what people did in workshops until the site has it. Times are seconds. */
@Service()
export class AddonModWorkshopOfflineProvider {
    readonly submissions = new CoreOfflineTable(
        'addon_mod_workshop_submissions',
        {
            workshopid: integer,
            /** Negative for a work that the site does not have yet. */
            submissionid: integer,
            action: text as CoreOfflineColumn<'add' | 'update' | 'delete'>,
            courseid: integer,
            title: text,
            content: text,
            files: json<CoreFileUploaderOfflineFiles>(),
            /** When the work was changed last on the site, as the user knew it. */
            sitemodified: integer,
            timemodified: integer,
            shown,
        },
        ['workshopid', 'submissionid', 'action'],
    );
    readonly submissionFiles = new CoreOutboxFiles(
        this.submissions,
        AddonModWorkshopProvider.COMPONENT,
        ({ workshopid }) => workshopid,
    );

    readonly assessments = new CoreOfflineTable(
        'addon_mod_workshop_assessments',
        {
            workshopid: integer,
            assessmentid: integer,
            courseid: integer,
            inputdata: json<AddonModWorkshopInputData>(),
            files: json<CoreFileUploaderOfflineFiles>(),
            sitemodified: integer,
            timemodified: integer,
            shown,
        },
        ['workshopid', 'assessmentid'],
    );
    readonly assessmentFiles = new CoreOutboxFiles(
        this.assessments,
        AddonModWorkshopProvider.COMPONENT,
        ({ workshopid }) => workshopid,
    );

    readonly submissionEvaluations = new CoreOfflineTable(
        'addon_mod_workshop_evaluate_submissions',
        {
            workshopid: integer,
            submissionid: integer,
            courseid: integer,
            feedbacktext: text,
            published: integer,
            /** Points; negative if the grade of the reviewers counts. */
            gradeover: integer,
            sitemodified: integer,
            timemodified: integer,
            shown: shownEvaluation,
        },
        ['workshopid', 'submissionid'],
    );

    readonly assessmentEvaluations = new CoreOfflineTable(
        'addon_mod_workshop_evaluate_assessments',
        {
            workshopid: integer,
            assessmentid: integer,
            courseid: integer,
            feedbacktext: text,
            weight: integer,
            /** Points; negative if the grade that the site worked out counts. */
            gradinggradeover: integer,
            sitemodified: integer,
            timemodified: integer,
            shown: shownEvaluation,
        },
        ['workshopid', 'assessmentid'],
    );
}
