import { inject, Service } from '@angular/core';

import { CoreXAPIOfflineProvider, CoreXAPIStatementDBRecord } from '@core/xapi/providers/offline';
import { CoreXAPIProvider } from '@core/xapi/providers/xapi';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModH5PActivityProvider } from './h5pactivity';
import { AddonModH5PActivitySyncProvider } from './sync';

interface PostOptions {
    /** Whether to keep them for later without asking the site. */
    offline?: boolean;
    courseId?: number;
    /** Name of the activity. */
    extra?: string;
    siteId?: string;
}

type ScriptStatement = CoreXAPIStatementDBRecord & { timecreated: number };

/** Rows are numbered by the time when they were stored. */
const withTime = (row: CoreXAPIStatementDBRecord): ScriptStatement => ({ ...row, timecreated: row.id });

/** What scripts of sites find in `CoreXAPIOfflineProvider`. It stands here, where activities are known by their contexts. */
@Service()
export class CoreXAPIOfflineProviderForScripts {
    private readonly activities = inject(AddonModH5PActivityProvider);
    private readonly offline = inject(CoreXAPIOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    /** Scripts may post several at the same time. */
    private latestId = 0;

    /** @param statements JSON. */
    async saveStatements(
        contextId: number,
        component: string,
        statements: string,
        { siteId = this.sites.getCurrentSiteId(), ...options }: PostOptions = {},
    ): Promise<void> {
        const row = await this.createRow(contextId, component, statements, { ...options, siteId });
        await this.offline.save(contextId, [row], siteId);
    }

    /** Statements as they wait. Fails for those that are about no activity that the site tells of. */
    async createRow(
        contextId: number,
        component: string,
        statements: string,
        { courseId = 0, extra = '', siteId = this.sites.getCurrentSiteId() }: PostOptions,
    ): Promise<CoreXAPIStatementDBRecord> {
        const { id: activityid } = await this.activities.records.find(courseId, 'context', contextId, { siteId });
        const id = Math.max((await this.offline.getLastId(contextId, siteId)) + 1, Date.now(), this.latestId + 1);
        this.latestId = id;

        return { contextid: contextId, id, component, statements, courseid: courseId, activityid, extra };
    }

    /** The oldest first. */
    async getAllStatements(siteId?: string): Promise<ScriptStatement[]> {
        const rows = await this.offline.statements.getAll({}, siteId);

        return rows.sort((one, other) => one.id - other.id).map(withTime);
    }

    async getContextStatements(contextId: number, siteId?: string): Promise<ScriptStatement[]> {
        return (await this.getAllStatements(siteId)).filter(({ contextid }) => contextid === contextId);
    }

    async getStatements(id: number, siteId?: string): Promise<ScriptStatement> {
        return withTime(await this.offline.statements.get({ id }, siteId));
    }

    async contextHasStatements(contextId: number, siteId?: string): Promise<boolean> {
        return (await this.getContextStatements(contextId, siteId)).length > 0;
    }

    async deleteStatements(id: number, siteId?: string): Promise<void> {
        await this.offline.statements.delete({ id }, siteId);
    }

    async deleteStatementsForContext(contextId: number, siteId?: string): Promise<void> {
        await this.offline.statements.delete({ contextid: contextId }, siteId);
    }
}

/** What scripts of sites find in `CoreXAPIProvider` besides its own operations. */
@Service()
export class CoreXAPIProviderForScripts {
    private readonly app = inject(CoreAppProvider);
    private readonly offline = inject(CoreXAPIOfflineProviderForScripts);
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonModH5PActivitySyncProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly xapi = inject(CoreXAPIProvider);

    /** Gives whether the site has them now. What it refuses fails, and is not kept. */
    async postStatements(contextId: number, component: string, json: string, options: PostOptions = {}): Promise<boolean> {
        if (!options.offline && this.app.isOnline()) {
            const { siteId = this.sites.getCurrentSiteId() } = options;
            const row = await this.offline.createRow(contextId, component, json, { ...options, siteId }).catch(() => undefined);
            if (row) {
                // It is noted before it is sent, so that a lost answer does not make two attempts of it.
                return (await this.sync.outbox.submit(row, siteId)).sent;
            }
            try {
                await this.xapi.postStatementsOnline(component, json, options.siteId);

                return true;
            } catch (error) {
                if (this.utils.isWebServiceError(error)) {
                    throw error;
                }
            }
        }
        await this.offline.saveStatements(contextId, component, json, options);

        return false;
    }
}
