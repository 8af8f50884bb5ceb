import { inject, Service } from '@angular/core';

import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import { CoreXAPIOfflineProvider, CoreXAPIStatementDBRecord } from '@core/xapi/providers/offline';
import { CoreXAPIProvider } from '@core/xapi/providers/xapi';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreOutboxCandidates, CoreOutboxQuestion } from '@providers/sync/arrival';
import { makeSingleton } from '@singletons/core.singletons';

import { AddonModH5PActivityData, AddonModH5PActivityProvider } from './h5pactivity';

/** What a content reports, as far as the site shows it in its list of attempts. */
interface Statement {
    object: { id: string };
    result?: { score?: { raw?: number; max?: number } };
}

/** How far ahead of the last one a number may be, in milliseconds: clocks are set back at times. */
const MAX_LEAP = 1e11;

/** Takes the results that interactive content reports, and sends them in their order. */
@Service()
export class AddonModH5PActivitySyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_h5pactivity_autom_synced';

    readonly outbox = this.createActivityOutbox({
        table: inject(CoreXAPIOfflineProvider).statements,
        getItemId: ({ contextid }) => contextid,
        getActivityId: ({ activityid }) => activityid,
        compare: (a, b) => a.id - b.id,
        send: ({ component, statements }, { siteId }) => this.xapi.postStatementsOnline(component, statements, siteId),
        findOnSite: (row, options) => this.findAttempts(row, options),
        cleanUp: async ({ activityid }, siteId) => {
            const site = await this.sitesProvider.getSite(siteId);
            const options = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
            // So that the result shows if the connection goes again. The next one need not wait for that.
            await site.outlasts(this.activities.getUserAttempts(activityid, options));
        },
        describe: ({ extra }) => ({ name: extra }),
        getEventData: ({ contextid }) => ({ contextId: contextid }),
    });

    private readonly activities = inject(AddonModH5PActivityProvider);
    private readonly offline = inject(CoreXAPIOfflineProvider);
    private readonly xapi = inject(CoreXAPIProvider);

    constructor() {
        super('AddonModH5PActivitySyncProvider', AddonModH5PActivityProvider.COMPONENT, 'h5pactivity');
    }

    /**
     * Stores results for good, each once. A package may report anything: only what is about its own activity counts.
     *
     * @param results Statements that were made at once, as JSON, by a number that grows.
     */
    async keep(
        { id, context, name }: AddonModH5PActivityData,
        courseId: number,
        results: Record<string, string>,
        siteId: string,
    ): Promise<void> {
        const site = await this.sitesProvider.getSite(siteId);
        const isOwn = (statement: { object?: { id?: unknown } } | null) => {
            const about = String(statement?.object?.id);

            return site.containsUrl(about) && Number(/\/xapi\/activity\/(\d+)(?:\?|$)/.exec(about)?.[1]) === context;
        };
        const isValid = (text: unknown) => {
            const statements = this.textUtils.parseJSON<unknown>(String(text), null);

            return Array.isArray(statements) && statements.length > 0 && statements.every(isOwn);
        };
        // After the highest of all numbers nothing would ever be taken any more.
        const highest = Math.max(await this.offline.getLastId(context, siteId), Date.now()) + MAX_LEAP;
        const isNumber = (name: string) => Number.isSafeInteger(Number(name)) && Number(name) <= highest;
        const rows = Object.entries(results)
            .filter(([number, statements]) => isNumber(number) && isValid(statements))
            .map(([number, statements]) => ({
                contextid: context,
                id: Number(number),
                component: AddonModH5PActivityProvider.TRACK_COMPONENT,
                statements,
                courseid: courseId,
                activityid: id,
                extra: name,
            }));
        await this.offline.save(context, rows, siteId);
    }

    /**
     * Each report about a whole content is an attempt on the site, which tells nothing of it but the score. Stored attempts may lack that of
     * the report before.
     */
    private async findAttempts(
        row: CoreXAPIStatementDBRecord,
        { siteId }: CoreOutboxQuestion,
    ): Promise<CoreOutboxCandidates<void>> {
        const userId = (await this.sitesProvider.getSite(siteId)).getUserId();
        const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;
        const { attempts } = await this.activities.getUserAttempts(row.activityid, { siteId, readingStrategy });
        const statements = this.textUtils.parseJSON<Statement[]>(row.statements, []);
        const { raw = 0, max = 0 } = statements.find(({ object }) => !object.id.includes('subContentId='))?.result?.score ?? {};

        return {
            sent: { userId, facts: [Number(raw), Number(max)], texts: [] },
            found: attempts.map(({ id, timecreated, rawscore, maxscore }) => ({
                id,
                time: Number(timecreated),
                userId,
                facts: [Number(rawscore ?? 0), Number(maxscore ?? 0)],
                texts: [],
            })),
        };
    }

    /** Sends what waits of an activity, with what comes meanwhile. Fails when that cannot be done now. */
    async sendNow({ context }: AddonModH5PActivityData, siteId: string): Promise<void> {
        while ((await this.outbox.getItemRows(context, siteId)).length) {
            const { updated, remains } = await this.outbox.sync(context, siteId);
            if (!updated || remains) {
                return;
            }
        }
    }
}

export class AddonModH5PActivitySync extends makeSingleton(AddonModH5PActivitySyncProvider) {}
