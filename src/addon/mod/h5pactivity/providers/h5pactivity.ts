import { inject, Service } from '@angular/core';

import {
    CoreCourseActivityReadOptions,
    CoreCourseActivityRecord,
    CoreCourseActivityRecords,
} from '@core/activity/classes/activity-records';
import { CoreH5PDisplayOptions } from '@core/h5p/classes/display-options';
import { CoreH5PProvider } from '@core/h5p/providers/h5p';
import { CoreError } from '@classes/error';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { CoreFilepoolTexts } from '@providers/filepool/texts';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSExternalFile, CoreWSExternalWarning } from '@providers/ws';
import { makeSingleton } from '@singletons/core.singletons';

export interface AddonModH5PActivityData extends CoreCourseActivityRecord {
    name: string;
    /** Bits of what the content does not show around itself. */
    displayoptions?: number;
    /** Id of the context, by which results name the activity. */
    context: number;
    /** As it was uploaded. */
    package?: (CoreWSExternalFile & { fileurl: string })[];
    /** The site's copy for apps, if it has one. */
    deployedfile?: CoreWSExternalFile & { fileurl: string };
}

export interface AddonModH5PActivityAccessInfo {
    /** Whether the user's results count. */
    cansubmit?: boolean;
    /** Whether the user may see those of others. */
    canreviewattempts?: boolean;
}

export interface AddonModH5PActivityAttempt {
    id: number;
    userid: number;
    /** Counts the attempts of the user, from 1. */
    attempt: number;
    /** In seconds. */
    timecreated: number;
    timemodified: number;
    /** In seconds; 0 if unknown. */
    duration?: number;
    rawscore?: number;
    maxscore?: number;
    /** Missing where nothing can be passed. */
    success?: number | boolean | null;
    completion?: number | boolean | null;
}

export interface AddonModH5PActivityUserAttempts {
    attempts: AddonModH5PActivityAttempt[];
    /** Those that make the grade. */
    scored?: { title?: string; attempts: AddonModH5PActivityAttempt[] };
}

/** What stands for an answer: a text, or one of several marks. */
export interface AddonModH5PActivityAnswer {
    answer?: string;
    correct?: boolean;
    incorrect?: boolean;
    text?: boolean;
    checked?: boolean;
    unchecked?: boolean;
    pass?: boolean;
    fail?: boolean;
}

/** What was reached in one part of a content. */
export interface AddonModH5PActivityResult {
    id: number;
    /** What was to be done, such as 'choice' or 'fill-in'. */
    interactiontype?: string;
    description?: string;
    rawscore?: number;
    maxscore?: number;
    duration?: number;
    /** Whether the site knows how to show the answers. */
    track?: boolean;
    optionslabel?: string;
    correctlabel?: string;
    answerlabel?: string;
    options?: {
        id?: number;
        description?: string;
        correctanswer?: AddonModH5PActivityAnswer;
        useranswer?: AddonModH5PActivityAnswer;
    }[];
}

export interface AddonModH5PActivityAttemptResults extends AddonModH5PActivityAttempt {
    results?: AddonModH5PActivityResult[];
}

const GET_ATTEMPTS = 'mod_h5pactivity_get_attempts';
const GET_RESULTS = 'mod_h5pactivity_get_results';

export interface AddonModH5PActivityResultsAnswer {
    activityid: number;
    attempts: AddonModH5PActivityAttemptResults[];
    warnings?: CoreWSExternalWarning[];
}

/** Reads interactive content of courses, and what people have reached in it. */
@Service()
export class AddonModH5PActivityProvider {
    static readonly COMPONENT = 'bvaModH5PActivity';
    /** By this name sites know who may report results. */
    static readonly TRACK_COMPONENT = 'mod_h5pactivity';

    readonly records = new CoreCourseActivityRecords<AddonModH5PActivityData>({
        type: 'h5pactivity',
        component: AddonModH5PActivityProvider.COMPONENT,
        method: 'mod_h5pactivity_get_h5pactivities_by_courses',
        list: 'h5pactivities',
    });

    private readonly fileStore = inject(CoreFilepoolStore);
    private readonly fileTexts = inject(CoreFilepoolTexts);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly h5p = inject(CoreH5PProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return this.records.isAvailable(await this.sites.getSite(siteId));
    }

    getH5PActivityById(courseId: number, id: number, options?: CoreActivityWSOptions): Promise<AddonModH5PActivityData> {
        return this.records.find(courseId, 'id', id, options);
    }

    getAccessInformation(id: number, options?: CoreCourseActivityReadOptions): Promise<AddonModH5PActivityAccessInfo> {
        return this.records.read<AddonModH5PActivityAccessInfo>(
            id,
            'mod_h5pactivity_get_h5pactivity_access_information',
            { h5pactivityid: id },
            {},
            { updateFrequency: CoreSite.FREQUENCY_OFTEN, ...options },
        );
    }

    /** The attempts of a user; of the account's by default. Fails when they are not for the account's eyes. */
    async getUserAttempts(
        id: number,
        { userId, ...options }: CoreCourseActivityReadOptions & { userId?: number } = {},
    ): Promise<AddonModH5PActivityUserAttempts> {
        const site = await this.sites.getSite(options.siteId);
        const answer = await this.records.read<{
            usersattempts: AddonModH5PActivityUserAttempts[];
            warnings?: CoreWSExternalWarning[];
        }>(
            id,
            GET_ATTEMPTS,
            { h5pactivityid: id, userids: [userId || site.getUserId()] },
            { usersattempts: [{ attempts: [{ id: 0 }] }] },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
        );
        if (answer.warnings?.length) {
            throw answer.warnings[0];
        }

        return answer.usersattempts[0] ?? { attempts: [] };
    }

    /** An attempt with its results. Offline it may come from what was read of all attempts. */
    async getAttemptResults(
        id: number,
        attemptId: number,
        options: CoreCourseActivityReadOptions = {},
    ): Promise<AddonModH5PActivityAttemptResults> {
        const site = await this.sites.getSite(options.siteId);
        const pick = ({ attempts }: AddonModH5PActivityResultsAnswer) => attempts?.find((attempt) => attempt.id === attemptId);
        try {
            const answer = await this.getAttemptsResults(id, [attemptId], options);
            const attempt = pick(answer);
            if (!attempt) {
                throw answer.warnings?.[0] ?? new CoreError();
            }

            return attempt;
        } catch (error) {
            const stored = this.utils.isWebServiceError(error)
                ? undefined
                : await site.findStored(this.records.getAnswerKey(id, GET_RESULTS), String(attemptId), pick);
            if (!stored) {
                throw error;
            }

            return stored;
        }
    }

    getAttemptsResults(
        id: number,
        attemptIds: number[],
        { cmId, readingStrategy, siteId }: CoreCourseActivityReadOptions = {},
    ): Promise<AddonModH5PActivityResultsAnswer> {
        return this.records.read<AddonModH5PActivityResultsAnswer>(
            id,
            GET_RESULTS,
            { h5pactivityid: id, attemptids: attemptIds },
            { attempts: [{ id: 0 }] },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, cmId, readingStrategy, siteId },
        );
    }

    /** All attempts of a user, in one answer; of the account's by default. */
    async getAllAttemptsResults(
        id: number,
        options?: CoreCourseActivityReadOptions & { userId?: number },
    ): Promise<AddonModH5PActivityResultsAnswer> {
        const { attempts } = await this.getUserAttempts(id, options);
        const ids = attempts.map((attempt) => attempt.id);

        return ids.length ? this.getAttemptsResults(id, ids, options) : { activityid: id, attempts: [], warnings: [] };
    }

    /** The copy of the package that the app may download. */
    async getDeployedFile(
        { deployedfile, package: files }: AddonModH5PActivityData,
        options: { displayOptions?: CoreH5PDisplayOptions; ignoreCache?: boolean; siteId?: string } = {},
    ): Promise<CoreWSExternalFile & { fileurl: string }> {
        if (deployedfile) {
            return deployedfile;
        }
        if (!files?.length) {
            throw new CoreError('No H5P package found.');
        }
        const [{ fileurl, timemodified = 0 }] = files;
        const { displayOptions, ignoreCache, siteId } = options;
        const get = (isNew?: boolean) => this.h5p.getTrustedH5PFile(fileurl, displayOptions, isNew, siteId);
        const file = await get(ignoreCache);

        // A copy that is older than the package was made of the one before.
        return !ignoreCache && (file.timemodified ?? timemodified) < timemodified ? get(true).catch(() => file) : file;
    }

    /** Where the packages came from that were downloaded of an activity. They may be older ones than the site has by now. */
    async getStoredPackages(
        { coursemodule, intro = '' }: AddonModH5PActivityData,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<string[]> {
        const { COMPONENT } = AddonModH5PActivityProvider;
        const files = await this.fileStore.getFilesByComponent(siteId, COMPONENT, coursemodule);
        const packages = files.filter(({ extension }) => extension === 'h5p');
        if (!packages.length) {
            return [];
        }
        // The description may show some too.
        const shown = await Promise.all(
            this.fileTexts
                .extractDownloadableFilesFromHtml(intro)
                .map((url) => this.filepool.getFilePathByUrl(siteId, url).catch(() => '')),
        );

        return packages.filter(({ path }) => !shown.includes(path)).map(({ url }) => url);
    }

    /** Removes the packages that another one has taken the place of. */
    async removeOldPackages(
        activity: AddonModH5PActivityData,
        currentUrl: string,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const current = await this.filepool.getFilePathByUrl(siteId, currentUrl);
        for (const url of await this.getStoredPackages(activity, siteId)) {
            if ((await this.filepool.getFilePathByUrl(siteId, url)) !== current) {
                await this.filepool.removeFileByUrl(siteId, url);
            }
        }
    }

    logView(id: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logActivityView(id, name, siteId);
    }
}

export class AddonModH5PActivity extends makeSingleton(AddonModH5PActivityProvider) {}
