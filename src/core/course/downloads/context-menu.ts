import { inject, Service, WritableSignal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreEventObserver, CoreEventsProvider } from '@providers/events';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFilepoolNotices } from '@providers/filepool/notices';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCourseModulePrefetchDelegate, CoreCourseModulePrefetchHandler } from './module-prefetch-delegate';
import { CoreCourseModuleData } from '../providers/records';

/** What an activity's screen shows of its download in its context menu. `fillContextMenu` writes it, and keeps it current. */
export interface CoreCourseContextMenuScreen {
    /** What is stored, readable; 0 when there is nothing to remove. */
    readonly size: WritableSignal<string | 0>;
    readonly prefetchStatus: WritableSignal<CorePackageStatus | undefined>;
    /** Empty when no download is offered. */
    readonly prefetchStatusIcon: WritableSignal<string>;
    readonly prefetchText: WritableSignal<string>;
    /** Set once, and turned off by the screen when it is destroyed. */
    contextMenuStatusObserver?: CoreEventObserver;
    contextFileStatusObserver?: CoreEventObserver;
    readonly isDestroyed: boolean;
}

/** How far one module is downloaded. */
export interface CoreCourseModulePrefetchInfo {
    /** What it takes on the device, in bytes. */
    size: number;
    sizeReadable: string;
    status: CorePackageStatus;
    /** Empty when no download is offered. */
    statusIcon: string;
    /** Seconds; 0 when it never was downloaded. */
    downloadTime?: number;
    downloadTimeReadable?: string;
}

/** How long a burst of changes of files is waited for, in milliseconds. */
const SIZE_DELAY = 1000;

/** Shows and changes in the context menus of activities how far those are downloaded. */
@Service()
export class CoreCourseContextMenus {
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly fileHelper = inject(CoreFileHelperProvider);
    private readonly fileNotices = inject(CoreFilepoolNotices);
    private readonly packages = inject(CoreFilepoolPackages);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    /** The last time that each screen was filled: an older status must not come after a newer one. */
    private readonly fills = new WeakMap<CoreCourseContextMenuScreen, symbol>();

    async getInfo(
        module: CoreCourseModuleData,
        courseId: number,
        invalidateCache = false,
        component = '',
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<CoreCourseModulePrefetchInfo> {
        if (invalidateCache) {
            this.prefetchDelegate.invalidateModuleStatusCache(module, siteId);
        }
        const [size, status, entry] = await Promise.all([
            this.prefetchDelegate.getModuleStoredSize(module, courseId, siteId),
            this.prefetchDelegate.getModuleStatus(module, courseId, undefined, undefined, undefined, siteId),
            this.utils.ignoreErrors(this.packages.getPackageData(siteId, component, module.id)),
        ]);

        const info: CoreCourseModulePrefetchInfo = {
            size,
            sizeReadable: this.textUtils.bytesToSize(size, 2),
            status,
            statusIcon: this.getIcon(status),
        };
        if (!entry) {
            info.downloadTime = 0;
        } else if (entry.downloadTime && this.fileHelper.isStateDownloaded(entry.status)) {
            info.downloadTime = entry.downloadTime;
            info.downloadTimeReadable = this.getReadableTime(entry.downloadTime);
        }

        return info;
    }

    async fill(
        screen: CoreCourseContextMenuScreen,
        module: CoreCourseModuleData,
        courseId: number,
        invalidateCache = false,
        component = '',
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const fill = Symbol();
        this.fills.set(screen, fill);
        const info = await this.getInfo(module, courseId, invalidateCache, component, siteId);
        const isRemovable = await this.isRemovable(module, courseId, info.status, siteId);
        if (this.fills.get(screen) !== fill) {
            return;
        }

        screen.size.set(isRemovable && info.size > 0 ? info.sizeReadable : 0);
        screen.prefetchStatusIcon.set(info.statusIcon);
        screen.prefetchStatus.set(info.status);
        if (info.status !== CoreConstants.NOT_DOWNLOADABLE) {
            screen.prefetchText.set(
                info.downloadTime
                    ? `${this.translate.instant('core.lastdownloaded')}: ${info.downloadTimeReadable}`
                    : this.translate.instant('core.download'),
            );
        }

        if (component && !screen.isDestroyed) {
            this.follow(screen, module, courseId, component, siteId);
        }
    }

    async prefetch(
        screen: CoreCourseContextMenuScreen,
        module: CoreCourseModuleData,
        courseId: number,
        done?: () => void,
    ): Promise<void> {
        const siteId = this.sites.getCurrentSiteId();
        const icon = screen.prefetchStatusIcon();
        screen.prefetchStatusIcon.set('spinner');
        try {
            // It may have changed since the menu was filled.
            const size = await this.prefetchDelegate.getModuleDownloadSize(module, courseId, true, siteId);
            await this.domUtils.confirmDownloadSize({ ...size, siteId });
            await this.prefetchDelegate.prefetchModule(module, courseId, true, siteId);
            done?.();
        } catch (error) {
            screen.prefetchStatusIcon.set(icon);
            if (!screen.isDestroyed) {
                void this.domUtils.showErrorModalDefault(error, 'core.errordownloading', true);
            }
        }
    }

    async prefetchModule(
        handler: CoreCourseModulePrefetchHandler,
        module: CoreCourseModuleData,
        size: CoreFileSizeSum,
        courseId: number,
        refresh = false,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        await this.domUtils.confirmDownloadSize({ ...size, siteId });
        await this.prefetchDelegate.syncModule(module, courseId, siteId);
        if (refresh) {
            await this.utils.ignoreErrors(Promise.resolve(handler.invalidateContent?.(module.id, courseId, siteId)));
        }
        await handler.prefetch(module, courseId, true, undefined, siteId);
    }

    private follow(
        screen: CoreCourseContextMenuScreen,
        module: CoreCourseModuleData,
        courseId: number,
        component: string,
        siteId: string,
    ): void {
        const isOfModule = (data: { component: string; componentId: string | number }): boolean =>
            data.component === component && Number(data.componentId) === module.id;

        screen.contextMenuStatusObserver ??= this.events.on(
            CoreEventsProvider.PACKAGE_STATUS_CHANGED,
            (data) => {
                if (isOfModule(data)) {
                    // At once: to measure it may take a while.
                    screen.prefetchStatus.set(data.status as CorePackageStatus);
                    void this.utils.ignoreErrors(this.fill(screen, module, courseId, false, component, siteId));
                }
            },
            siteId,
        );

        if (!screen.contextFileStatusObserver) {
            const refreshSize = this.utils.debounce(async () => {
                const size = await this.utils.ignoreErrors(this.prefetchDelegate.getModuleStoredSize(module, courseId, siteId));
                if (size !== undefined) {
                    const isRemovable = await this.isRemovable(module, courseId, screen.prefetchStatus(), siteId);
                    screen.size.set(isRemovable && size > 0 ? this.textUtils.bytesToSize(size, 2) : 0);
                }
            }, SIZE_DELAY);

            screen.contextFileStatusObserver = this.events.on(
                CoreEventsProvider.COMPONENT_FILE_ACTION,
                (data) => {
                    if (isOfModule(data) && this.fileNotices.isFileEventDownloadedOrDeleted(data)) {
                        refreshSize();
                    }
                },
                siteId,
            );
        }
    }

    /** What is still arriving cannot be removed, and answers that were only read are no download. */
    private async isRemovable(
        module: CoreCourseModuleData,
        courseId: number,
        status: CorePackageStatus | undefined,
        siteId: string,
    ): Promise<boolean> {
        return (
            status !== CoreConstants.DOWNLOADING &&
            (this.fileHelper.isStateDownloaded(status ?? '') ||
                (await this.prefetchDelegate.getModuleDownloadedSize(module, courseId, siteId)) > 0)
        );
    }

    private getIcon(status: CorePackageStatus): string {
        if (this.sites.getCurrentSite()?.isOfflineDisabled()) {
            return '';
        }
        switch (status) {
            case CoreConstants.NOT_DOWNLOADED:
                return 'cloud-download';
            case CoreConstants.DOWNLOADING:
                return 'spinner';
            case CoreConstants.OUTDATED:
                return 'refresh';
            case CoreConstants.DOWNLOADED:
                // A site that cannot tell what has changed leaves it to the user.
                return this.prefetchDelegate.canCheckUpdates() ? '' : 'refresh';
            default:
                return '';
        }
    }

    private getReadableTime(time: number): string {
        return this.timeUtils.timestamp() - time < CoreConstants.SECONDS_WEEK
            ? this.timeUtils.formatAgo(time)
            : this.timeUtils.userDate(time * 1000, 'core.strftimedate');
    }
}
