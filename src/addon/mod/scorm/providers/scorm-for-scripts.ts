import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import { CoreEventsProvider } from '@providers/events';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreWSExternalFile } from '@providers/ws/records';

import {
    AddonModScormOrganization,
    AddonModScormTocEntry,
    getOrganizations,
    getScosWithData,
    getScoStatusIcon,
    isAttemptIncomplete,
    isStatusIncomplete,
} from '../classes/contents';
import {
    AddonModScormPlay,
    calculateScormGrade,
    countAttemptsLeft,
    determineAttemptAndMode,
    getAttemptGrade,
    getGradeMethodKey,
} from '../classes/grades';
import { evalPrerequisites } from '../classes/prerequisites';
import { AddonModScormMode, GRADESCOES } from '../constants';
import type { AddonModScormDataEntry, AddonModScormRecord, AddonModScormScoRecord } from './records';
import { AddonModScormProvider } from './scorm';
import { AddonModScormOfflineProvider } from './scorm-offline';
import { AddonModScormOfflineProviderForScripts } from './scorm-offline-for-scripts';

/** A package as scripts hold it, with the address of its activity. */
type ScriptRecord = AddonModScormRecord & { moduleurl?: string };
type RecordOptions = CoreActivityWSOptions & { moduleUrl?: string };
type ScoOptions = CoreActivityWSOptions & { organization?: string; offline?: boolean };
type TreeEntry = AddonModScormTocEntry & { children?: TreeEntry[] };

/** What scripts of sites find in `AddonModScormProvider` besides its own operations, or in another form. */
@Service()
export class AddonModScormProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModScormRecord> {
    private readonly events = inject(CoreEventsProvider);
    private readonly offline = inject(AddonModScormOfflineProvider);
    private readonly scorms = inject(AddonModScormProvider);
    private readonly tracks = inject(AddonModScormOfflineProviderForScripts);
    private readonly translate = inject(TranslateService);

    constructor() {
        super(inject(AddonModScormProvider).records);
    }

    async getScormByField(
        courseId: number,
        key: string,
        value: unknown,
        { moduleUrl, ...options }: RecordOptions = {},
    ): Promise<ScriptRecord> {
        return { ...(await this.find(courseId, key, value, options)), moduleurl: moduleUrl };
    }

    getScorm(courseId: number, cmId: number, options?: RecordOptions): Promise<ScriptRecord> {
        return this.getScormByField(courseId, 'coursemodule', cmId, options);
    }

    getScormById(courseId: number, id: number, options?: RecordOptions): Promise<ScriptRecord> {
        return this.getScormByField(courseId, 'id', id, options);
    }

    getPackageUrl({ packageurl }: AddonModScormRecord): string {
        return packageurl ?? '';
    }

    getScormFileList(scorm: AddonModScormRecord): CoreWSExternalFile[] {
        if (scorm.warningMessage || this.scorms.isScormUnsupported(scorm)) {
            return [];
        }
        const { packageurl: fileurl, packagesize: filesize, reference: filename } = scorm;

        return [{ fileurl, filepath: '/', filename, filesize, type: 'file', timemodified: 0 } as CoreWSExternalFile];
    }

    getScoSrc({ moduleurl = '' }: ScriptRecord, sco: AddonModScormScoRecord, siteId?: string): Promise<string> {
        return this.scorms.getScoSrc(sco, moduleurl, siteId || this.sites.getCurrentSiteId());
    }

    async getOrganizations(scormId: number, options?: CoreActivityWSOptions): Promise<AddonModScormOrganization[]> {
        return getOrganizations(await this.scorms.getScos(scormId, options));
    }

    async getScosWithData(
        scormId: number,
        attempt: number,
        { organization, ...options }: ScoOptions = {},
    ): Promise<AddonModScormTocEntry[]> {
        const [scos, data] = await Promise.all([
            this.scorms.getScos(scormId, options),
            this.scorms.getScormUserData(scormId, attempt, options),
        ]);

        return getScosWithData(scos, data, organization);
    }

    async getOrganizationToc(scormId: number, attempt: number, options: ScoOptions = {}): Promise<TreeEntry[]> {
        const entries: TreeEntry[] = await this.getScosWithData(scormId, attempt, options);
        entries.forEach((entry) => (entry.children = entries.filter(({ parent }) => parent === entry.identifier)));

        return entries.filter(({ parent, organization }) => parent !== '/' && parent === (options.organization || organization));
    }

    formatTocToArray(toc: readonly TreeEntry[] = [], level = 0): TreeEntry[] {
        return toc.flatMap((entry) => [{ ...entry, level }, ...this.formatTocToArray(entry.children, level + 1)]);
    }

    getScoStatusIcon(sco: AddonModScormTocEntry): { icon: string; description: string } {
        const { icon, description, isSuspended } = getScoStatusIcon(sco);

        return { icon, description: this.translate.instant(isSuspended ? 'addon.mod_scorm.suspended' : description) };
    }

    isStatusIncomplete(status: string): boolean {
        return isStatusIncomplete(status);
    }

    /** @param tracks What is known of the objects, by their names. */
    evalPrerequisites(prerequisites: string, tracks: Record<string, { status?: string }>): boolean {
        const statuses = Object.entries(tracks).map(([name, { status }]) => [name, status ?? ''] as const);

        return evalPrerequisites(prerequisites, new Map(statuses));
    }

    async isAttemptIncomplete(scormId: number, attempt: number, options?: ScoOptions): Promise<boolean> {
        return isAttemptIncomplete(await this.getScosWithData(scormId, attempt, options));
    }

    /** @param attempts The grades by the numbers of the attempts. */
    calculateScormGrade(scorm: AddonModScormRecord, attempts: Record<number, { grade: number }> = {}): number {
        return calculateScormGrade(
            scorm,
            new Map(Object.entries(attempts).map(([number, { grade }]) => [Number(number), grade])),
        );
    }

    async getAttemptGrade(scorm: AddonModScormRecord, attempt: number, offline?: boolean, siteId?: string): Promise<number> {
        const options = { cmId: scorm.coursemodule, offline, siteId };

        return getAttemptGrade(scorm, await this.scorms.getScormUserData(scorm.id, attempt, options));
    }

    formatGrade({ grademethod, maxgrade }: AddonModScormRecord, grade?: number): string {
        if (grade === undefined || grade === -1) {
            return this.translate.instant('core.none');
        }
        const isShare = Number(grademethod) !== GRADESCOES && Number(maxgrade) > 0;

        return isShare ? this.utils.formatPercentage((grade / Number(maxgrade)) * 100) : this.utils.formatFloat(grade);
    }

    getScormGradeMethod(scorm: AddonModScormRecord): string {
        const key = getGradeMethodKey(scorm);

        return key && this.translate.instant(key);
    }

    countAttemptsLeft(scorm: AddonModScormRecord, count: number | string): number {
        return isNaN(Number(count)) ? -1 : Math.min(Number.MAX_VALUE, countAttemptsLeft(scorm, Number(count)));
    }

    determineAttemptAndMode(
        scorm: AddonModScormRecord,
        mode: AddonModScormMode,
        attempt: number,
        newAttempt = false,
        incomplete = false,
    ): AddonModScormPlay & { newAttempt: boolean } {
        const play = determineAttemptAndMode(scorm, mode, attempt, newAttempt, incomplete);

        return { ...play, newAttempt: play.attempt > attempt };
    }

    /** Completes when the site has it or, if it cannot be reached now or is not to be asked, when it waits here. */
    async saveTracks(
        scoId: number,
        attempt: number,
        tracks: readonly AddonModScormDataEntry[],
        scorm: AddonModScormRecord,
        offline?: boolean,
        _userData?: unknown,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        if (!offline) {
            await this.saveTracksOnline(scorm.id, scoId, attempt, tracks, siteId);
            // So that what is read next has it.
            await this.scorms.refreshAttempt(scorm.id, attempt, siteId).catch(() => undefined);
            this.events.trigger(AddonModScormProvider.DATA_SENT_EVENT, { scormId: scorm.id, scoId, attempt }, siteId);

            return;
        }
        // Nothing for an attempt that begins here.
        const known = await this.scorms.getScormUserDataOnline(scorm.id, attempt, { siteId }).catch(() => ({}));
        await this.offline.createNewAttempt(scorm, attempt, known, siteId);
        await this.tracks.saveTracks(scorm, scoId, attempt, tracks, undefined, siteId);
    }

    /** Gives the ids of what the site has stored. */
    async saveTracksOnline(
        _scormId: number,
        scoId: number,
        attempt: number,
        tracks: readonly AddonModScormDataEntry[] = [],
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<number[]> {
        return tracks.length ? this.scorms.saveTracksOnline(scoId, attempt, tracks, siteId) : [];
    }

    invalidateAllScormData(scormId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(scormId, siteId);
    }
}
