import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSharedReadings } from '@providers/shared-readings';
import { CoreSite } from '@providers/site';
import { CoreSiteWSPreSets } from '@providers/site/records';
import { CoreAnswerShape } from '@providers/site/shape';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws/error';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { CoreCourseLogHelperProvider } from '@core/course/providers/log-helper';

/** What the records of activities of all types have. */
export interface CoreCourseActivityRecord {
    id: number;
    /** Id of the course module. */
    coursemodule: number;
    name?: string;
    /** HTML. */
    intro?: string;
    introfiles?: CoreWSExternalFile[];
    /** HTML: the text itself, of what is one. */
    content?: string;
}

/** Where the records of one type of activity come from. */
export interface CoreCourseActivityRecordsSource<T extends CoreCourseActivityRecord = CoreCourseActivityRecord> {
    /** The type's `modname`, such as "page". */
    type: string;
    /** Component of the activity, such as "bvaModPage". */
    component: string;
    /** The function that gives those of some courses, such as "mod_page_get_pages_by_courses". */
    method: string;
    /** Name of the list in its answer. */
    list: string;
    /** Adds to a record what else the answer says of it, such as a warning. */
    complete?(record: T, answer: Record<string, unknown>): void;
}

/** Says whose records they are, and how old they may be. */
export type CoreCourseActivityRecordOptions = CoreActivityWSOptions & Pick<CoreSiteWSPreSets, 'updateFrequency'>;

/** The same for an answer about an activity, and how it is found again. */
export type CoreCourseActivityReadOptions = CoreCourseActivityRecordOptions &
    Pick<
        CoreSiteWSPreSets,
        'patient' | 'saveToCache' | 'cacheErrors' | 'uniqueCacheKey' | 'getCacheUsingCacheKey' | 'getEmergencyCacheUsingCacheKey'
    >;

/**
 * What a site knows of the activities of one type: their records, and what else it answers about each of them. A field of the
 * activity's data service, which its screen and its download use too.
 */
export class CoreCourseActivityRecords<T extends CoreCourseActivityRecord> {
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly logHelper = inject(CoreCourseLogHelperProvider);
    private readonly readings = inject(CoreSharedReadings);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    constructor(private readonly source: CoreCourseActivityRecordsSource<T>) {}

    get type(): string {
        return this.source.type;
    }

    get component(): string {
        return this.source.component;
    }

    /** Whether a site has them; the current one by default. */
    isAvailable(site = this.sites.getCurrentSite()): boolean {
        return site?.wsAvailable(this.source.method) ?? false;
    }

    /** That of a course module. */
    get(courseId: number, moduleId: number, options?: CoreCourseActivityRecordOptions): Promise<T> {
        return this.find(courseId, 'coursemodule', moduleId, options);
    }

    /**
     * The first one in which a field has this value; ids may be given as texts. That the site has none is a refusal: work for an
     * activity that is hidden or deleted, or whose course the user has left, would wait for ever.
     */
    async find(courseId: number, field: keyof T, value: unknown, options: CoreCourseActivityRecordOptions = {}): Promise<T> {
        const { OnlyCache, OnlyNetwork } = CoreSitesReadingStrategy;
        const search = async (readingStrategy = options.readingStrategy): Promise<T | undefined> => {
            const records = await this.readings.read(
                `${this.component}/${options.siteId ?? this.sites.getCurrentSiteId()}/${courseId}/${readingStrategy}`,
                () => this.getAll(courseId, { ...options, readingStrategy }),
            );

            return structuredClone(records.find((entry) => String(entry[field]) === String(value)));
        };
        let record = await search();
        if (!record && options.readingStrategy === OnlyCache) {
            throw new CoreError();
        }
        // What is stored may be older than the activity.
        record ??= options.readingStrategy === OnlyNetwork ? undefined : await search(OnlyNetwork);
        if (!record) {
            throw CoreWSError.refused(this.translate.instant('core.course.errorgetmodule'));
        }

        return record;
    }

    /** Those of a course. */
    async getAll(courseId: number, options: CoreCourseActivityRecordOptions = {}): Promise<T[]> {
        const { method, list } = this.source;
        const site = await this.sites.getSite(options.siteId);
        const answer = await site.read<Record<string, CoreCourseActivityRecord[]>>(
            method,
            { courseids: [courseId] },
            {
                ...this.getCoursePreSets(courseId, options),
                shape: { [list]: [{ id: 0, coursemodule: 0 }] },
            },
        );
        const records = answer[list] as T[];
        records.forEach((record) => this.source.complete?.(record, answer));

        return records;
    }

    /**
     * What one of the type's functions answers about an activity.
     *
     * @param about Id of the activity, or a text for a part of it: `invalidateAnswers` and `getAnswerKey` take the same.
     * @param shape An example of what the caller needs of the answer.
     */
    async read<Answer>(
        about: number | string,
        method: string,
        params: Record<string, unknown>,
        shape: CoreAnswerShape<Answer>,
        {
            cmId,
            readingStrategy,
            siteId,
            ...preSets
        }: CoreCourseActivityReadOptions & { standIn?: () => Promise<NoInfer<Answer> | undefined> } = {},
    ): Promise<Answer> {
        const site = await this.sites.getSite(siteId);

        return site.read<Answer>(method, params, {
            cacheKey: this.getAnswerKey(about, method),
            component: this.component,
            componentId: cmId,
            shape,
            ...preSets,
            ...this.sites.getReadingStrategyPreSets(readingStrategy),
        });
    }

    /**
     * Looks in what one of the type's functions answered about an activity, on the device: for the `standIn` of another question.
     *
     * @param text What an answer that has it holds, such as an id.
     * @param pick Gives what is wanted of an answer, if it has it.
     */
    async findStored<Answer, Found>(
        about: number | string,
        method: string,
        text: string,
        pick: (answer: Answer) => Found | undefined,
        siteId?: string,
    ): Promise<Found | undefined> {
        const site = await this.sites.getSite(siteId);

        return site.findStored(this.getAnswerKey(about, method), text, pick);
    }

    /** Makes the records of a course old. */
    async invalidate(courseId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCourseKey(courseId));
    }

    /** Makes old what was answered about an activity. */
    async invalidateAnswers(about: number | string, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(this.getAnswerKey(about, ''));
    }

    /** Makes old all that is known of a module: its record, what was answered about the activity, and its files. */
    invalidateContent(moduleId: number, courseId: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        const invalidateData = async () => {
            // Of what is not stored nothing can be old.
            const readingStrategy = CoreSitesReadingStrategy.OnlyCache;
            const activity = await this.get(courseId, moduleId, { siteId, readingStrategy }).catch(() => undefined);
            await Promise.all([this.invalidate(courseId, siteId), activity && this.invalidateAnswers(activity.id, siteId)]);
        };

        return this.utils.allPromises([
            invalidateData(),
            this.filepool.invalidateFilesByComponent(siteId, this.component, moduleId),
        ]);
    }

    /** Tells the site that an activity was viewed, now or later, through the function that most types have for it. */
    logActivityView(id: number, name?: string, siteId?: string): Promise<void> {
        const { type } = this;

        return this.logView(`mod_${type}_view_${type}`, { [`${type}id`]: id }, id, name, siteId);
    }

    /** The same for other views, such as that of a part of the activity. */
    logView(method: string, params: Record<string, unknown>, id: number, name?: string, siteId?: string): Promise<void> {
        return this.logHelper.logSingle(method, params, this.component, id, name, this.type, {}, siteId);
    }

    /** How the records of a course are read. */
    protected getCoursePreSets(
        courseId: number,
        { readingStrategy, updateFrequency = CoreSite.FREQUENCY_RARELY }: CoreCourseActivityRecordOptions,
    ): CoreSiteWSPreSets {
        return {
            cacheKey: this.getCourseKey(courseId),
            updateFrequency,
            component: this.component,
            ...this.sites.getReadingStrategyPreSets(readingStrategy),
        };
    }

    /** The key under which the records of a course are stored. */
    getCourseKey(courseId: number): string {
        return `${this.component}:course:${courseId}`;
    }

    /** The key under which an answer is stored. */
    getAnswerKey(about: number | string, method: string): string {
        return `${this.component}:about:${about}:${method}`;
    }
}
