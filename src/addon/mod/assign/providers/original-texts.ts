import { inject, Service } from '@angular/core';

import { CoreSitesReadingStrategy } from '@providers/sites';

import { AddonModAssignProvider } from './assign';
import type { AddonModAssignAssign, AddonModAssignSubmission, AddonModAssignSubmissionStatus } from './records';

/**
 * Keeps the texts of the user's own work as they were written, to be edited without a connection: what is shown of them may lack
 * whole languages.
 */
@Service()
export class AddonModAssignOriginalTexts {
    private readonly assignments = inject(AddonModAssignProvider);

    /** Asks the site only if there is a text to edit, and another than the one that is stored. Never fails. */
    async store(assign: AddonModAssignAssign, { lastattempt }: AddonModAssignSubmissionStatus, siteId: string): Promise<void> {
        const submission = this.assignments.getSubmissionObjectFromAttempt(assign, lastattempt);
        const hasText = submission?.plugins?.some(({ editorfields }) => editorfields?.some(({ text }) => !!text));
        if (submission && lastattempt?.canedit && hasText && !(await this.find(assign, submission, siteId))) {
            await this.read(assign, siteId);
        }
    }

    /** Asks the site in any case. Never fails. */
    async read(assign: AddonModAssignAssign, siteId: string): Promise<void> {
        await this.ask(assign, siteId, CoreSitesReadingStrategy.OnlyNetwork);
    }

    /** Puts the stored texts into a submission. Gives whether there are any of just this version. */
    async enter(assign: AddonModAssignAssign, submission: AddonModAssignSubmission, siteId: string): Promise<boolean> {
        const original = await this.find(assign, submission, siteId);
        for (const plugin of submission.plugins ?? []) {
            const written = original?.plugins?.find(({ type }) => type === plugin.type);
            plugin.editorfields = written?.editorfields ?? plugin.editorfields;
        }

        return !!original;
    }

    private async find(
        assign: AddonModAssignAssign,
        { id, timemodified }: AddonModAssignSubmission,
        siteId: string,
    ): Promise<AddonModAssignSubmission | undefined> {
        const status = await this.ask(assign, siteId, CoreSitesReadingStrategy.OnlyCache);
        const original = this.assignments.getSubmissionObjectFromAttempt(assign, status?.lastattempt);

        return original?.id === id && original?.timemodified === timemodified ? original : undefined;
    }

    private ask(assign: AddonModAssignAssign, siteId: string, readingStrategy: CoreSitesReadingStrategy) {
        const options = { cmId: assign.cmid, siteId, readingStrategy, filter: false };

        return this.assignments.getSubmissionStatus(assign.id, options).catch(() => undefined);
    }
}
