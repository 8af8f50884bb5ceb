import { inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreConfigConstants } from '@configconstants';
import { CoreCourseProvider } from '@core/course/providers/course';
import { DeviceLocalStorage } from '@device/local-storage';
import { CoreAppProvider } from '@providers/app';
import { CoreConfigProvider } from '@providers/config';
import { CoreCronDelegate } from '@providers/cron';
import { CoreEventsProvider } from '@providers/events';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { quoteName } from '@providers/utils/quote-name';
import { promiseWorks, timeoutPromise } from '@providers/utils/promises';
import { sum } from '@singletons/array';
import { CoreConstants } from '@singletons/constants';

/** What an account keeps on the device. */
export interface CoreSiteStorageUsage {
    /** Rows of its tables that may be cleared. */
    cacheEntries: number;
    /** Files and stored answers, in bytes. */
    spaceUsage: number;
}

export type CoreColorScheme = 'light' | 'dark' | 'auto';

interface Processor {
    name: string;
}

interface ProcessorNotification {
    processors: Processor[];
    /** Set by `getProcessorComponents`. */
    currentProcessor?: Processor;
}

const DARK_PALETTE = 'ion-palette-dark';
/** For how many milliseconds more a site may be silent during a synchronisation before people are told. */
const SYNC_PATIENCE = 5000;

/** Does what the settings screens offer: space, synchronisation, text size and colours. */
@Service()
export class CoreSettingsHelper {
    private readonly app = inject(CoreAppProvider);
    private readonly config = inject(CoreConfigProvider);
    private readonly courses = inject(CoreCourseProvider);
    private readonly cron = inject(CoreCronDelegate);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly fileLists = inject(CoreFilepoolLists);
    private readonly fileStore = inject(CoreFilepoolStore);
    private readonly localStorage = inject(DeviceLocalStorage);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);

    private readonly syncPromises = signal<ReadonlyMap<string, Promise<void>>>(new Map());
    private readonly darkDevice: MediaQueryList | undefined = window.matchMedia?.('(prefers-color-scheme: dark)');
    private colorScheme: CoreColorScheme = 'light';
    private colorSchemes?: readonly CoreColorScheme[];

    constructor() {
        this.darkDevice?.addEventListener('change', () => this.applyPalette());
        if (!CoreConfigConstants.forceColorScheme) {
            this.events.onMultiple(
                [CoreEventsProvider.LOGIN, CoreEventsProvider.SITE_UPDATED, CoreEventsProvider.LOGOUT],
                () => void this.initColorScheme(),
            );
        }
    }

    // ---- What accounts keep on the device.

    async getSiteSpaceUsage(siteId: string): Promise<CoreSiteStorageUsage> {
        const site = await this.sites.getSite(siteId);
        const [cacheEntries, spaceUsage] = await Promise.all([this.calcSiteClearRows(site), site.getTotalUsage()]);

        return { cacheEntries, spaceUsage };
    }

    async calcSiteClearRows(site: CoreSite): Promise<number> {
        const tables = this.sites.getSiteTableSchemasToClear(site);
        const counts = await Promise.all(tables.map((table) => site.getDb().countRecords(table)));

        return sum(counts);
    }

    /**
     * Asks, and then deletes what the account can have from its site again. What the user made and the site has not got yet stays,
     * with its files.
     *
     * @returns What the account still keeps.
     */
    async deleteSiteStorage(siteName: string | undefined, siteId: string): Promise<CoreSiteStorageUsage> {
        await this.domUtils.showConfirm(
            this.translate.instant('core.settings.deletesitefiles', { sitename: quoteName(siteName) }),
            this.translate.instant('core.settings.deletesitefilestitle'),
        );

        const site = await this.sites.getSite(siteId);
        const tables = this.sites.getSiteTableSchemasToClear(site);
        const deletions = await Promise.allSettled([
            this.fileLists.deleteAllFiles(siteId).then(() => this.courses.clearAllCoursesStatus(siteId)),
            ...tables.map((table) => site.getDb().deleteRecords(table)),
        ]);
        this.events.trigger(CoreEventsProvider.SITE_STORAGE_DELETED, {}, siteId);
        if (deletions.some(({ status }) => status === 'rejected')) {
            void this.domUtils.showErrorModal('core.settings.errordeletesitefiles', true);
        }

        return this.getSiteSpaceUsage(siteId);
    }

    // ---- Synchronisation on demand.

    /** The synchronisation of an account that is going on. Read in a template or effect it follows its start and end. */
    getSiteSyncPromise(siteId: string): Promise<void> | undefined {
        return this.syncPromises().get(siteId);
    }

    /** Sends what waits on the device and has everything read anew. A second request joins the first. */
    synchronizeSite(syncOnlyOnWifi: boolean, siteId: string): Promise<void> {
        const ongoing = this.syncPromises().get(siteId);
        if (ongoing) {
            return ongoing;
        }
        const sync = this.runSynchronization(syncOnlyOnWifi, siteId).finally(() =>
            this.syncPromises.update((promises) => new Map([...promises].filter(([id]) => id !== siteId))),
        );
        this.syncPromises.update((promises) => new Map(promises).set(siteId, sync));

        return sync;
    }

    /** Fails, and has the user log in again, when the site has gained a service that the account's token does not serve. */
    async checkSiteLocalMobile(site: CoreSite): Promise<void> {
        const isUnused = await promiseWorks(site.checkIfLocalMobileInstalledAndNotUsed());
        if (isUnused) {
            this.events.trigger(CoreEventsProvider.SESSION_EXPIRED, {}, site.getId());
            throw new CoreError(this.translate.instant('core.lostconnection'));
        }
    }

    // ---- Ways in which notifications reach people.

    /** @param fallback Whether the first one will do when there is none of that name. */
    getProcessor<P extends Processor>(processors: readonly P[] | undefined, name: string, fallback = true): P | undefined {
        return processors?.find((processor) => processor.name === name) ?? (fallback ? processors?.[0] : undefined);
    }

    /** The components with those of their notifications that can arrive in one way. */
    getProcessorComponents<Component extends { notifications: ProcessorNotification[] }>(
        processorName: string,
        components: readonly Component[],
    ): Component[] {
        const arrives = (notification: ProcessorNotification): boolean => {
            const processor = this.getProcessor(notification.processors, processorName, false);
            if (processor) {
                notification.currentProcessor = processor;
            }

            return !!processor;
        };

        return components
            .map((component) => ({ ...component, notifications: component.notifications.filter(arrives) }))
            .filter(({ notifications }) => notifications.length);
    }

    // ---- How the app looks.

    initDomSettings(): void {
        void this.config
            .get<number | string>(CoreConstants.SETTINGS_FONT_SIZE, CoreConfigConstants.font_sizes[0])
            .then((size) => this.setFontSize(size));
        void this.initColorScheme();
    }

    /** The app is drawn for the smallest size on offer; the others enlarge it. */
    setFontSize(size: number | string): void {
        document.documentElement.style.fontSize = `${(Number(size) / CoreConfigConstants.font_sizes[0]) * 100}%`;
    }

    /** Applies what the user chose, unless the current site or the edition knows better. */
    async initColorScheme(): Promise<void> {
        const chosen = await this.config.get<CoreColorScheme>(CoreConstants.SETTINGS_COLOR_SCHEME, 'light');
        this.setColorScheme(this.isColorSchemeDisabledInSite() ? 'light' : chosen);
    }

    /** Whether the site is made for light colours only. */
    isColorSchemeDisabledInSite(site = this.sites.getCurrentSite()): boolean {
        return !!site?.isFeatureDisabled('NoDelegate_DarkMode');
    }

    getAllowedColorSchemes(): readonly CoreColorScheme[] {
        return (this.colorSchemes ??= this.findColorSchemes());
    }

    /** Style sheets of sites know the scheme by the class of the body. */
    setColorScheme(scheme: CoreColorScheme): void {
        const allowed = this.getAllowedColorSchemes();
        this.colorScheme = allowed.includes(scheme) ? scheme : allowed[0];
        document.body.classList.remove('scheme-light', 'scheme-dark', 'scheme-auto');
        document.body.classList.add(`scheme-${this.colorScheme}`);
        this.rememberColorScheme();
        this.applyPalette();
    }

    /** The next start reads it before anything is drawn. */
    private rememberColorScheme(): void {
        try {
            this.localStorage.set('quenlark-colors', this.colorScheme);
        } catch {
            // Then it begins in light colours.
        }
    }

    private applyPalette(): void {
        const isDark = this.colorScheme === 'dark' || (this.colorScheme === 'auto' && !!this.darkDevice?.matches);
        document.documentElement.classList.toggle(DARK_PALETTE, isDark);
    }

    private findColorSchemes(): CoreColorScheme[] {
        if (CoreConfigConstants.forceColorScheme) {
            return [CoreConfigConstants.forceColorScheme];
        }
        const canFollowDevice = !!this.darkDevice && window.matchMedia('(prefers-color-scheme)').media !== 'not all';

        return canFollowDevice ? ['light', 'dark', 'auto'] : ['light', 'dark'];
    }

    private async runSynchronization(syncOnlyOnWifi: boolean, siteId: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const reason = this.findReasonNotToSync(site, syncOnlyOnWifi);
        if (reason) {
            throw new CoreError(this.translate.instant(reason));
        }

        // Those that fail do not keep the others from ending.
        const synchronization = Promise.allSettled([
            site.invalidateWsCache(),
            this.checkSiteLocalMobile(site),
            this.sites.updateSiteInfo(siteId),
            this.cron.forceSyncExecution(siteId),
            this.fileStore.invalidateAllFiles(siteId).catch(() => undefined),
        ]);
        let isUnderWay: boolean;
        do {
            // One that was silent a moment ago may be back, and slow.
            isUnderWay =
                (await site.outlasts(synchronization)) && !(await promiseWorks(timeoutPromise(synchronization, SYNC_PATIENCE)));
            // Some steps make do with what is stored, which is no success here.
            if (site.isSilent()) {
                throw new CoreError(this.translate.instant('core.serverconnection'));
            }
        } while (isUnderWay);
        const steps = await synchronization;
        const failed = steps.find((step) => step.status === 'rejected');
        if (failed) {
            throw failed.reason;
        }
    }

    private findReasonNotToSync(site: CoreSite, syncOnlyOnWifi: boolean): string | undefined {
        if (site.isLoggedOut()) {
            return 'core.settings.cannotsyncloggedout';
        }
        if (!this.cron.hasManualSyncHandlers()) {
            return undefined;
        }
        if (!this.app.isOnline()) {
            return 'core.settings.cannotsyncoffline';
        }

        return syncOnlyOnWifi && this.app.isNetworkAccessLimited() ? 'core.settings.cannotsyncwithoutwifi' : undefined;
    }
}
