import { inject } from '@angular/core';

import { CoreQueueRunner } from '@classes/queue-runner';
import { CoreFilepoolDeletions } from '@providers/filepool/deletions';
import { CoreSharedReadings } from '@providers/shared-readings';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCourseLastingDownload } from './lasting-download';
import type { CoreCourseModulePrefetchDelegate } from './module-prefetch-delegate';
import { CoreCourseProvider } from '../providers/course';
import { CoreCourseModuleData, CoreCourseModulesProgress } from '../providers/records';

type ProgressListener = (progress: CoreCourseModulesProgress) => void;

interface ListDownload {
    promise: Promise<void>;
    progress: CoreCourseModulesProgress;
    listeners: Set<ProgressListener>;
}

/** So many modules are on their way at once: a site that is asked for a thousand at once answers the last ones too late. */
const MODULES_AT_ONCE = 40;

/** Downloads lists of modules. Whoever wants a list that is on its way joins. */
export class CoreCourseModuleListDownloads {
    private readonly deletions = inject(CoreFilepoolDeletions);
    private readonly lasting = inject(CoreCourseLastingDownload);
    private readonly readings = inject(CoreSharedReadings);
    private readonly utils = inject(CoreUtilsProvider);
    /** By account, id and course: some sections have the same id in every course. */
    private readonly downloads = new Map<string, ListDownload>();
    /** Each account has its own: those that wait for a site that is down keep theirs. */
    private readonly turns = new Map<string, CoreQueueRunner>();

    constructor(private readonly delegate: CoreCourseModulePrefetchDelegate) {}

    start(
        id: string,
        modules: CoreCourseModuleData[],
        courseId: number,
        onProgress: ProgressListener | undefined,
        siteId: string,
    ): Promise<void> {
        // Whoever asks for the course anew would join.
        this.deletions.check(siteId, { component: CoreCourseProvider.COMPONENT, componentId: courseId });
        const key = this.getKey(id, siteId, courseId);
        let download = this.downloads.get(key);
        if (!download) {
            download = {
                promise: Promise.resolve(),
                progress: { count: 0, total: modules.length },
                listeners: new Set<ProgressListener>(),
            };
            this.downloads.set(key, download);
            const started = download;
            download.promise = this.readings
                .share(siteId, () => this.run(started, modules, courseId, siteId))
                .finally(() => this.downloads.delete(key));
        }
        if (onProgress) {
            this.listen(download, onProgress);
        }

        return download.promise;
    }

    /** Reads what is there to see of modules that cannot be downloaded. Never fails. */
    async readOverviews(modules: CoreCourseModuleData[], courseId: number, siteId: string): Promise<void> {
        await Promise.allSettled(
            modules.map(async (module) => {
                const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
                if (
                    handler?.prefetchOverview &&
                    module.uservisible !== false &&
                    !(await this.delegate.isModuleDownloadable(module, courseId, siteId))
                ) {
                    await this.runInTurn(module, siteId, async () => handler.prefetchOverview?.(module, courseId, siteId));
                }
            }),
        );
    }

    follow(id: string, onProgress: ProgressListener, siteId: string, courseId?: number): void {
        const download = this.find(id, siteId, courseId);
        if (download) {
            this.listen(download, onProgress);
        }
    }

    isRunning(id: string, siteId: string, courseId?: number): boolean {
        return !!this.find(id, siteId, courseId);
    }

    /** Scripts of sites name no course: they mean any. */
    private find(id: string, siteId: string, courseId?: number): ListDownload | undefined {
        const start = this.getKey(id, siteId, courseId);

        return [...this.downloads].find(([key]) => key.startsWith(start))?.[1];
    }

    private getKey(id: string, siteId: string, courseId?: number): string {
        return `${siteId}/${id}/${courseId === undefined ? '' : `${courseId}/`}`;
    }

    private listen({ listeners, progress }: ListDownload, onProgress: ProgressListener): void {
        listeners.add(onProgress);
        onProgress(progress);
    }

    private runInTurn(module: CoreCourseModuleData, siteId: string, download: () => Promise<unknown>): Promise<unknown> {
        const turns = this.turns.get(siteId) ?? new CoreQueueRunner(MODULES_AT_ONCE);
        this.turns.set(siteId, turns);

        return turns.run(String(module.id), () => this.lasting.run(siteId, download));
    }

    /** All are tried, whatever fails. */
    private async run(download: ListDownload, modules: CoreCourseModuleData[], courseId: number, siteId: string): Promise<void> {
        // They are known now; after a change of account others may be current.
        const handled = modules.map((module) => ({ module, handler: this.delegate.getPrefetchHandlerFor(module, siteId) }));
        const missing = new Set(modules.map(({ id }) => id));

        await this.utils.allPromises(
            handled.map(async ({ module, handler }) => {
                const ask = () => this.delegate.isModuleDownloadable(module, courseId, siteId, true);
                const prefetch = async () => {
                    const isWanted = await this.lasting.run(siteId, ask);
                    if (isWanted) {
                        await this.runInTurn(module, siteId, () => handler!.prefetch(module, courseId, false, undefined, siteId));
                    }

                    return isWanted;
                };
                // Also one whose turn has not come, or that waits for a connection, does not come any more.
                const hasCome =
                    handler &&
                    (await this.deletions.untilDeleted(siteId, this.delegate.getModuleKey(handler, module, siteId), prefetch));
                if (hasCome && missing.delete(module.id)) {
                    download.progress = { ...download.progress, count: download.progress.count + 1 };
                    download.listeners.forEach((listener) => listener(download.progress));
                }
            }),
        );
    }
}
