import { DestroyRef, Directive, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { merge, take, timer } from 'rxjs';

import { CoreConstants } from '@singletons/constants';
import { isRequestLost } from '@core/course/downloads/lost-requests';
import { CoreCourseModuleData, CoreCourseUpdates } from '@core/course/providers/records';
import { DeviceNetwork } from '@device/network';
import { CoreEventsProvider } from '@providers/events';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSharedReadings } from '@providers/shared-readings';
import { CoreSiteSilence } from '@providers/site/silence';

import type { CoreCourseActivityRecord, CoreCourseActivityRecords } from './activity-records';
import { CoreCourseModuleScreen } from './module-screen';

/** How soon a record that got lost is asked for again, in milliseconds. That doubles each time. */
const FIRST_PAUSE = 1000;

/** What came of downloading a resource before it is shown. */
export interface CoreCourseResourceDownloadResult {
    /** Whether some of it could not be downloaded. It may be shown all the same. */
    failed: boolean;
    error?: unknown;
}

/**
 * Base of the main screens of resources: of what users read or watch. A screen sets `component`, loads its data in `fetchContent`,
 * and makes it old in `invalidateContent`. Once it shows something, the site learns that it was viewed. Its template stands inside
 * `<core-course-activity [screen]="this">`, which shows all that activities have in common.
 */
@Directive()
export abstract class CoreCourseModuleMainResourceComponent extends CoreCourseModuleScreen {
    private readonly destroyRef = inject(DestroyRef);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly network = inject(DeviceNetwork);
    private readonly readings = inject(CoreSharedReadings);
    private readonly silence = inject(CoreSiteSilence);
    /** Whether the screen is read anew because a download behind it has ended. */
    private hasJustCome = false;
    /** Whether the record is missing only because the site could not be reached. */
    private isRecordLost = false;
    private pause = FIRST_PAUSE;

    /**
     * What the site tells of the resource beside its contents. Older sites have nothing. Where it got lost, the screen does without, and
     * takes it over as soon as it comes.
     */
    protected async findRecord<T extends CoreCourseActivityRecord>(
        records: CoreCourseActivityRecords<T>,
    ): Promise<T | undefined> {
        try {
            const record = await records.get(this.courseId(), this.module()!.id, { siteId: this.siteId });
            this.isRecordLost = false;

            return record;
        } catch (error) {
            this.isRecordLost = isRequestLost(error);

            return undefined;
        }
    }

    protected override endLoad(refresh: boolean): void {
        super.endLoad(refresh);
        // Without contents, all is tried again anyway.
        if (this.isRecordLost && !this.loadError() && !this.isDestroyed) {
            merge(this.network.onConnect(), this.silence.ended, timer(this.pause))
                .pipe(take(1), takeUntilDestroyed(this.destroyRef))
                .subscribe(() => this.screen.whenOnScreen(() => void this.screen.renew()));
            this.pause *= 2;
        }
    }

    /**
     * Downloads a resource that is not on the device, or no more as it is on the site, and sees to it that its `contents` are known. What
     * mobile data should not pay for, as films and sounds, comes only when somebody plays or downloads it, but for that of packages.
     *
     * @param contentsAlreadyLoaded Whether they have just been read.
     */
    protected async downloadResourceIfNeeded(
        refresh = false,
        contentsAlreadyLoaded = false,
    ): Promise<CoreCourseResourceDownloadResult> {
        const result: CoreCourseResourceDownloadResult = { failed: false };
        const module = this.module();
        if (!module) {
            return result;
        }

        await this.setStatusListener();
        if (refresh && this.currentStatus === CoreConstants.DOWNLOADED && this.appProvider.isOnline()) {
            await this.utils.ignoreErrors(this.checkStatus(module));
        }
        const status = this.currentStatus;
        const hasJustCome = this.hasJustCome;
        this.hasJustCome = false;
        // Films that only come when somebody wants them may still be missing, and would have it downloaded again and again.
        if (status !== CoreConstants.DOWNLOADED && !hasJustCome) {
            const start = () => this.prefetchDelegate.downloadModule(module, this.courseId(), undefined, this.siteId, true);
            // What has changed since it was stored has to be asked for.
            const mayBeOld = refresh || status === CoreConstants.OUTDATED;
            const download = mayBeOld
                ? this.readings.share(this.siteId, start)
                : this.readings.shareWithScreen(this.siteId, start);
            try {
                contentsAlreadyLoaded = status !== CoreConstants.OUTDATED || !(await this.isSiteSilent(download));
                if (contentsAlreadyLoaded) {
                    await download;
                } else {
                    // The old copy is shown until then.
                    download.then(
                        () => this.announceDownload(module.id),
                        () => undefined,
                    );
                }
            } catch (error) {
                // What matters most may be there. An old copy is whole, so nothing is missing when the site cannot be reached.
                const isWhole =
                    !this.utils.isWebServiceError(error) &&
                    (status === CoreConstants.OUTDATED || (await this.utils.ignoreErrors(this.hasAllFiles(module), false)));
                Object.assign(result, isWhole ? {} : { failed: true, error });
                contentsAlreadyLoaded = false;
            }
        }
        if (!module.contents?.length || (refresh && !contentsAlreadyLoaded)) {
            await this.loadModuleContents(module, refresh && this.appProvider.isOnline());
        }

        return result;
    }

    /** Films come after all else, and only the next download notes that they are there. */
    private async hasAllFiles(module: CoreCourseModuleData): Promise<boolean> {
        const handler = this.prefetchDelegate.getPrefetchHandlerFor(module, this.siteId);
        const missing = await handler?.getDownloadSize(module, this.courseId(), true, this.siteId);

        return !!missing?.total && !missing.size;
    }

    /** Asks the site whether the stored copy is still as it is there. */
    private async checkStatus(module: CoreCourseModuleData): Promise<void> {
        const { id, updates } = await this.prefetchDelegate.getModuleUpdates(module, this.courseId(), true, this.siteId);
        if (id && updates) {
            const known = { [module.id]: { id, updates } } as CoreCourseUpdates;
            this.currentStatus = await this.prefetchDelegate.getModuleStatus(
                module,
                this.courseId(),
                known,
                true,
                undefined,
                this.siteId,
            );
        }
    }

    /** Says above the content when some of it could not be downloaded. */
    protected warnOfMissingFiles({ failed, error }: CoreCourseResourceDownloadResult): void {
        this.warning.set(failed ? this.textUtils.escapeHTML(this.getErrorDownloadingSomeFilesMessage(error)) : '');
    }

    protected getErrorDownloadingSomeFilesMessage(error: unknown, multiLine = false): string {
        const message: string = this.translate.instant('core.errordownloadingsomefiles');
        const reason = this.textUtils.getErrorMessageFromError(error);

        return multiLine
            ? this.textUtils.buildSeveralParagraphsMessage([message, reason])
            : [message, reason].filter(Boolean).join(' ');
    }

    private announceDownload(componentId: number): void {
        this.hasJustCome = true;
        this.eventsProvider.trigger(CoreEventsProvider.LATE_ANSWER, { component: this.component, componentId }, this.siteId);
    }

    private async isSiteSilent(answer: Promise<unknown>): Promise<boolean> {
        return (await this.sitesProvider.getSite(this.siteId)).outlasts(answer);
    }

    protected async loadModuleContents(module: CoreCourseModuleData, ignoreCache: boolean): Promise<void> {
        const load = async (mustAsk: boolean) => {
            await this.courseProvider.loadModuleContents(module, this.courseId(), undefined, false, mustAsk, this.siteId);
            // Or pictures would be fetched again because a word was corrected.
            await this.utils.ignoreErrors(this.filepool.keepUnchanged(this.siteId, module.contents));
        };
        try {
            await load(ignoreCache);
        } catch (error) {
            if (module.contents) {
                return;
            }
            if (!ignoreCache) {
                throw error;
            }
            await load(false);
        }
    }
}
