import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreGradesMenuItem } from '@core/grades/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { parseFields } from '../classes/form-fields';
import type { AddonModWorkshopFormField } from './records';
import { AddonWorkshopAssessmentStrategyDelegate } from './strategy-delegate';
import { AddonModWorkshopProvider } from './workshop';
import type {
    AddonModWorkshopOfflineAssessment,
    AddonModWorkshopOfflineAssessmentEvaluation,
    AddonModWorkshopOfflineSubmissionEvaluation,
} from './workshop-offline';

/** Puts into words, as HTML, what somebody found of a work and the site does not take. */
@Service()
export class AddonModWorkshopRefusedFindings {
    private readonly strategies = inject(AddonWorkshopAssessmentStrategyDelegate);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly workshops = inject(AddonModWorkshopProvider);

    async describeAssessment(row: AddonModWorkshopOfflineAssessment, siteId: string): Promise<string> {
        const { assessmentid, inputdata, workshopid } = row;
        const [work, criteria] = await Promise.all([
            this.describeAssessedWork(workshopid, assessmentid, row.courseid, siteId),
            this.readCriteria(row, siteId).catch(() => []),
        ]);
        const findings = parseFields(this.utils.objectToArrayOfObjects(inputdata, 'name', 'value')).map((found, index) => {
            const chosen = getWords(found, criteria[index]);

            return [
                chosen && this.describe(String(criteria[index]?.['dimtitle'] ?? index + 1), this.texts.cleanTags(chosen)),
                this.texts.formatHtmlLines(this.texts.escapeHTML(found['peercomment'] ?? '')),
            ].join('');
        });

        return work + findings.join('') + inputdata.feedbackauthor;
    }

    async describeSubmissionEvaluation(row: AddonModWorkshopOfflineSubmissionEvaluation, siteId: string): Promise<string> {
        const { courseid, feedbacktext, gradeover, submissionid, workshopid } = row;
        const work = await this.describeWork(workshopid, submissionid, courseid, siteId);

        return work + this.describePoints('addon.mod_workshop.gradeover', gradeover) + feedbacktext;
    }

    async describeAssessmentEvaluation(row: AddonModWorkshopOfflineAssessmentEvaluation, siteId: string): Promise<string> {
        const { assessmentid, courseid, feedbacktext, gradinggradeover, weight, workshopid } = row;
        const work = await this.describeAssessedWork(workshopid, assessmentid, courseid, siteId);

        return (
            work +
            this.describePoints('addon.mod_workshop.assessmentweight', weight) +
            this.describePoints('addon.mod_workshop.gradinggradeover', gradinggradeover) +
            feedbacktext
        );
    }

    private async readCriteria(
        { assessmentid, courseid, workshopid }: AddonModWorkshopOfflineAssessment,
        siteId: string,
    ): Promise<AddonModWorkshopFormField[]> {
        const stored = { siteId, readingStrategy: CoreSitesReadingStrategy.PreferCache };
        const [form, { strategy = '' }] = await Promise.all([
            this.workshops.getAssessmentForm(workshopid, assessmentid, stored),
            this.workshops.getWorkshopById(courseid, workshopid, stored),
        ]);
        // Adds what the criteria are called, and what their grades are.
        await this.strategies.getOriginalValues(strategy, form, workshopid);

        return form.fields;
    }

    private async describeAssessedWork(
        workshopId: number,
        assessmentId: number,
        courseId: number,
        siteId: string,
    ): Promise<string> {
        const stored = { siteId, readingStrategy: CoreSitesReadingStrategy.PreferCache };
        const assessment = await this.workshops.getAssessment(workshopId, assessmentId, stored).catch(() => undefined);

        return assessment ? this.describeWork(workshopId, assessment.submissionid, courseId, siteId) : '';
    }

    /** What a work is called, and whose it is, unless that is secret. */
    private async describeWork(workshopId: number, submissionId: number, courseId: number, siteId: string): Promise<string> {
        const stored = { siteId, readingStrategy: CoreSitesReadingStrategy.PreferCache };
        const work = await this.workshops.getSubmission(workshopId, submissionId, stored).catch(() => undefined);
        if (!work) {
            return '';
        }
        const author =
            work.authorid && (await this.users.getNamesAndPictures([work.authorid], courseId, siteId)).get(work.authorid);
        const parts = [`<strong>${work.title}</strong>`, author && this.texts.escapeHTML(author.fullname)];

        return `<p>${parts.filter(Boolean).join('<br>')}</p>`;
    }

    private describePoints(label: string, points: number): string {
        return points < 0 ? '' : this.describe(this.translate.instant(label), this.utils.formatFloat(points));
    }

    private describe(label: string, value: string): string {
        return `<p>${this.texts.escapeHTML(this.translate.instant('core.labelled', { label, value }))}</p>`;
    }
}

/** What was chosen for a criterion, in the words of its form. */
function getWords(
    { chosenlevelid, grade }: Partial<Record<string, unknown>>,
    criterion: Partial<AddonModWorkshopFormField> = {},
): string {
    const level = criterion.fields?.find(({ levelid }) => Number(levelid) === Number(chosenlevelid));
    const points = (criterion['grades'] as CoreGradesMenuItem[] | undefined)?.find(({ value }) => value === Number(grade));
    const judgement = criterion[Number(grade) < 0 ? 'grade0' : 'grade1'];

    return String(level?.['definition'] ?? points?.label ?? judgement ?? grade ?? '');
}
