import { inject, Service } from '@angular/core';

import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { inParts } from '@providers/utils/promises';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { BROWSE_BY_LETTER, getBrowseModes } from './browse-modes';
import { AddonModGlossaryProvider } from './glossary';
import type { AddonModGlossaryEntry, AddonModGlossaryGlossary } from './records';

/** Of how many entries comments come along: those that stand first, as each takes a call. */
const COMMENTED = 500;

/** Downloads glossaries with all their entries, in every order that they are browsed in. */
@Service()
export class AddonModGlossaryPrefetchHandler extends CoreCourseActivityDownload<AddonModGlossaryGlossary> {
    override readonly updatesNames = /^configuration$|^.*files$|^entries$/;

    private readonly comments = inject(CoreCommentsProvider);
    private readonly courses = inject(CoreCourseProvider);
    private readonly glossaries = inject(AddonModGlossaryProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly users = inject(CoreUserProvider);

    constructor() {
        super(inject(AddonModGlossaryProvider).records);
    }

    protected async downloadAnswers(
        glossary: AddonModGlossaryGlossary,
        options: CoreCourseDownloadOptions,
    ): Promise<CoreWSExternalFile[]> {
        const { id, browsemodes } = glossary;
        const { siteId } = options;
        const others = getBrowseModes(browsemodes).filter((mode) => mode !== BROWSE_BY_LETTER);
        const [entries] = await Promise.all([
            this.glossaries.getAllEntries(id, BROWSE_BY_LETTER, options),
            this.glossaries.getAllCategories(id, options),
            this.courses.getModuleBasicInfoByInstance(id, 'glossary', siteId),
            ...others
                .flatMap((mode) => [mode, ...(mode.rest ? [mode.rest] : [])])
                .map((listing) => this.glossaries.getAllEntries(id, listing, options)),
        ]);
        await Promise.all([
            this.downloadComments(glossary, entries, options),
            this.users.prefetchUserAvatars(entries, 'userpictureurl', siteId),
        ]);

        return this.getFilesOf(entries, siteId);
    }

    protected override async listFiles(
        { id }: AddonModGlossaryGlossary,
        options: CoreActivityWSOptions,
    ): Promise<CoreWSExternalFile[]> {
        return this.getFilesOf((await this.glossaries.getEntries(id, BROWSE_BY_LETTER, 0, options)).entries, options.siteId!);
    }

    protected override async hasMoreFiles({ id }: AddonModGlossaryGlossary, options: CoreActivityWSOptions): Promise<boolean> {
        const { count, entries } = await this.glossaries.getEntries(id, BROWSE_BY_LETTER, 0, options);

        return entries.length < Number(count);
    }

    private async downloadComments(
        { allowcomments, coursemodule }: AddonModGlossaryGlossary,
        entries: AddonModGlossaryEntry[],
        { siteId }: CoreCourseDownloadOptions,
    ): Promise<void> {
        if (!allowcomments || this.comments.areCommentsDisabledInSite(await this.sites.getSite(siteId))) {
            return;
        }
        await inParts(entries.slice(0, COMMENTED), ({ id }) =>
            this.comments.getComments('module', coursemodule, 'mod_glossary', id, 'glossary_entry', 0, siteId),
        );
    }

    private async getFilesOf(entries: AddonModGlossaryEntry[], siteId: string): Promise<CoreWSExternalFile[]> {
        // Older sites do not say which files stand in a text.
        const listsInlineFiles = (await this.sites.getSite(siteId)).isVersionGreaterEqualThan('3.2');

        return entries.flatMap(({ attachments = [], definition, definitioninlinefiles = [] }) => [
            ...attachments,
            ...this.fileTexts.getFilesOfText(definition, listsInlineFiles ? definitioninlinefiles : undefined),
        ]);
    }
}
