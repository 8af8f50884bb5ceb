import { inject, Service } from '@angular/core';

import { CoreConcernedAnswersProvider } from '@providers/site/concerned';
import { CoreSyncBaseProvider } from '@providers/sync/base-sync';
import { CoreOfflineTable, integer, text } from '@providers/sync/offline-table';
import { CoreWSError } from '@providers/ws';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreCourseProvider } from './course';

/** A view of an activity that the site does not know of yet. */
export interface CoreCourseActivityLogEntry {
    /** Component of the activity. */
    component: string;
    /** Id of the activity among those of its type. */
    componentid: number;
    /** The function that tells the site of it. */
    ws: string;
    /** Its parameters as JSON text, the same for equal ones. */
    data: string;
    /** When it was viewed, in seconds. */
    time: number;
}

/** Gives the parameters to add to those of a view. */
export type CoreCourseLogSecrets = (params: object, siteId: string) => Promise<object>;

/** Tells the site which activities the user looked at: at once, or later if there is no connection. */
@Service()
export class CoreCourseLogHelperProvider extends CoreSyncBaseProvider {
    private readonly concerned = inject(CoreConcernedAnswersProvider);
    private readonly pushNotifications = inject(CorePushNotificationsProvider);

    private readonly views = new CoreOfflineTable<CoreCourseActivityLogEntry>(
        'course_activity_log',
        { component: text, componentid: integer, ws: text, data: text, time: integer },
        // With the data, since two parts of one activity may be opened within a second.
        ['component', 'componentid', 'ws', 'time', 'data'],
        { name: 'CoreCourseLogHelperProvider', version: 1 },
    );

    private readonly outbox = this.createOutbox<CoreCourseActivityLogEntry>({
        getLabel: () => this.translate.instant('core.course.viewlog'),
        table: this.views,
        getItemId: ({ component, componentid }) => `${component}#${componentid}`,
        // The site notes no time, so equal views are sent as one.
        getParcelId: ({ component, componentid, ws, data }) => JSON.stringify([component, componentid, ws, data]),
        send: ({ ws, data }, { siteId }) => this.logOnline(ws, JSON.parse(data), siteId),
        // Nobody would miss it.
        // A view may have completed the activity, and that may have opened others.
        refresh: async (_rows, siteId) => {
            const site = await this.sitesProvider.getSite(siteId);
            await site.invalidateWsCacheForKeyStartingWith(CoreCourseProvider.ROOT_CACHE_KEY);
            await this.concerned.makeOld({ courseId: 0 }, siteId);
        },
    });

    /** By function: what finds out the parameters that must not be stored. */
    private readonly secrets = new Map<string, CoreCourseLogSecrets>();

    constructor() {
        super('CoreCourseLogHelperProvider');
    }

    /** For functions that want a password too: it is added when a view is sent, and never waits in the clear. */
    addSecrets(ws: string, find: CoreCourseLogSecrets): void {
        this.secrets.set(ws, find);
    }

    /**
     * Logs the view of one activity, also for the statistics. Fails when the site refuses it.
     *
     * @param ws The function that the site has for it.
     * @param component Component of the activity, and its id among the activities of its type.
     * @param data More for the statistics.
     */
    logSingle(
        ws: string,
        params: object,
        component: string,
        componentId: number,
        name?: string,
        category?: string,
        data: Record<string, unknown> = {},
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<void> {
        void this.pushNotifications.logViewEvent(componentId, name, category, ws, data, siteId);

        return this.log(ws, params, component, componentId, siteId);
    }

    /** The same without statistics. */
    async log(
        ws: string,
        params: object,
        component: string,
        componentId: number,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<void> {
        const entry = this.createEntry(ws, params, component, componentId);
        const { sent } = await this.outbox.submit(entry, siteId);

        if (sent) {
            // This view stands for equal ones that were waiting.
            await this.utils.ignoreErrors(this.deleteEarlier(entry, siteId));
        }
    }

    async logOnline(ws: string, params: object, siteId?: string): Promise<void> {
        const site = await this.sitesProvider.getSite(siteId);
        const secrets = await this.secrets.get(ws)?.(params, site.getId());
        const answer = await site.write<{ status?: boolean } | undefined>(ws, { ...params, ...secrets });
        if (!answer?.status) {
            throw CoreWSError.refused();
        }
    }

    async storeOffline(ws: string, params: object, component: string, componentId: number, siteId?: string): Promise<void> {
        await this.views.put(this.createEntry(ws, params, component, componentId), siteId);
    }

    /** Sends the views of an activity that wait. Never fails: nothing else should wait for them. */
    async syncIfNeeded(component: string, componentId: number, siteId = this.sitesProvider.getCurrentSiteId()): Promise<void> {
        const site = await this.sitesProvider.getSite(siteId);
        const sending = this.getLogs(component, componentId, siteId).then((logs) => this.syncLogs(logs, siteId));
        await this.utils.ignoreErrors(site.outlasts(sending));
    }

    /** Sends all views of an account that wait. Fails when some could not be sent; those go on waiting. */
    async syncSite(siteId = this.sitesProvider.getCurrentSiteId()): Promise<void> {
        await this.syncLogs(await this.getAllLogs(siteId), siteId);
    }

    async syncLogs(logs: CoreCourseActivityLogEntry[], siteId = this.sitesProvider.getCurrentSiteId()): Promise<void> {
        const { failures } = await this.outbox.sendRows(logs, siteId);
        if (failures.length) {
            throw failures[0];
        }
    }

    getAllLogs(siteId?: string): Promise<CoreCourseActivityLogEntry[]> {
        return this.views.getAll({}, siteId);
    }

    getLogs(component: string, componentId: number, siteId?: string): Promise<CoreCourseActivityLogEntry[]> {
        return this.views.getAll({ component, componentid: componentId }, siteId);
    }

    private async deleteEarlier({ component, componentid, ws, data, time }: CoreCourseActivityLogEntry, siteId: string) {
        const equal = await this.views.getAll({ component, componentid, ws, data }, siteId);

        await Promise.all(equal.filter((entry) => entry.time < time).map((entry) => this.views.delete(entry, siteId)));
    }

    private createEntry(ws: string, params: object, component: string, componentId: number): CoreCourseActivityLogEntry {
        return {
            component,
            componentid: Number(componentId),
            ws,
            data: this.utils.sortAndStringify(params),
            time: this.timeUtils.timestamp(),
        };
    }
}

export class CoreCourseLogHelper extends makeSingleton(CoreCourseLogHelperProvider) {}
