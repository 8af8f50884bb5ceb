import { inject, Service, signal } from '@angular/core';

import { CoreError } from '@classes/error';
import { unlessUnreadable } from '@core/course/downloads/lost-requests';
import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreFileProvider } from '@providers/file';
import { CoreSyncProvider } from '@providers/sync';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import { inParts } from '@providers/utils/promises';

import type { AddonModScormRecord } from './records';
import { AddonModScormProvider } from './scorm';

/** Downloads packages, with all that their attempts need without a network. */
@Service()
export class AddonModScormPrefetchHandler extends CoreCourseActivityDownload<AddonModScormRecord> {
    override readonly updatesNames = /^configuration$|^.*files$|^tracks$/;

    /** How many bytes of a package have come, by the account and the module. */
    readonly progress = signal<ReadonlyMap<string, number>>(new Map());

    private readonly files = inject(CoreFileProvider);
    private readonly scorms = inject(AddonModScormProvider);
    private readonly syncProvider = inject(CoreSyncProvider);

    constructor() {
        super(inject(AddonModScormProvider).records);
    }

    async isDownloadable(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<boolean> {
        const scorm = await this.records.get(courseId, module.id, { siteId });

        return !scorm.warningMessage && !this.scorms.isScormUnsupported(scorm);
    }

    override async getDownloadSize(
        module: CoreCourseModuleData,
        courseId: number,
        _single?: boolean,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreFileSizeSum> {
        const scorm = await this.records.get(courseId, module.id, { siteId });
        if (this.scorms.isScormUnsupported(scorm)) {
            return { size: -1, total: false };
        }
        if (!(await this.isPackageNeeded(scorm, module, siteId))) {
            return { size: 0, total: true };
        }

        return { size: scorm.packagesize || -1, total: !!scorm.packagesize };
    }

    async getDownloadedSize(
        module: CoreCourseModuleData,
        _courseId: number,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<number> {
        const path = await this.scorms.getPackagePath(module.url ?? '', siteId);
        const [packageSize, filesSize] = await Promise.all([
            this.files.getFileSize(path).catch(() => 0),
            // The pictures of its description.
            this.filepool.getFilesSizeByComponent(siteId, this.component, module.id),
        ]);

        return packageSize + filesSize;
    }

    async removeFiles(
        module: CoreCourseModuleData,
        _courseId: number,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<void> {
        this.checkNotPlayed(module, siteId);
        await this.filepool.removeFilesByComponent(siteId, this.component, module.id);
        const path = await this.scorms.getPackagePath(module.url ?? '', siteId);
        if (await this.isStored(path)) {
            await this.files.removeFile(path);
        }
    }

    /** Whether the package has to come from the site: it is not on the device, or the site has another one by now. */
    async isPackageNeeded(scorm: AddonModScormRecord, module: CoreCourseModuleData, siteId: string): Promise<boolean> {
        const path = await this.scorms.getPackagePath(module.url ?? '', siteId);
        const hash = await this.packages.getPackageExtra(siteId, this.component, module.id).catch(() => undefined);

        return !scorm.sha1hash || hash !== scorm.sha1hash || !(await this.isStored(path));
    }

    isStored(path: string): Promise<boolean> {
        return this.files.getFile(path).then(
            () => true,
            () => false,
        );
    }

    /** Tells this edition of the package from others. */
    protected override getExtra({ sha1hash }: AddonModScormRecord): string | undefined {
        return sha1hash;
    }

    protected async downloadAnswers(
        scorm: AddonModScormRecord,
        options: CoreCourseDownloadOptions,
        module: CoreCourseModuleData,
    ): Promise<void> {
        const reason = scorm.warningMessage ?? this.scorms.isScormUnsupported(scorm);
        if (reason) {
            throw new CoreError(this.translate.instant(reason));
        }
        await Promise.all([this.readState(scorm, options), this.getPackage(scorm, options, module)]);
    }

    /** Packages that cannot play here still show how the user stands. */
    protected override async readOverview(scorm: AddonModScormRecord, options: CoreCourseDownloadOptions): Promise<void> {
        // Of one that is not open the site says no more.
        if (!scorm.warningMessage) {
            await this.readState(scorm, options);
        }
    }

    private async readState({ id }: AddonModScormRecord, options: CoreCourseDownloadOptions): Promise<void> {
        await Promise.all([
            this.scorms.getScos(id, options),
            this.scorms.getAccessInformation(id, options),
            this.downloadAttempts(id, options),
        ]);
    }

    private async downloadAttempts(scormId: number, options: CoreCourseDownloadOptions): Promise<void> {
        const count = await this.scorms.getAttemptCountOnline(scormId, options);
        const earlier = Array.from({ length: Math.max(0, count - 1) }, (_, index) => index + 1);
        await Promise.all([
            // With what a new one begins stands there too, if there is none yet.
            this.scorms.getScormUserDataOnline(scormId, count, options),
            inParts(earlier, (attempt) => unlessUnreadable(this.scorms.getScormUserDataOnline(scormId, attempt, options))),
        ]);
    }

    private async getPackage(
        scorm: AddonModScormRecord,
        { single, siteId }: CoreCourseDownloadOptions,
        module: CoreCourseModuleData,
    ): Promise<void> {
        if (!(await this.isPackageNeeded(scorm, module, siteId))) {
            return;
        }
        try {
            await this.downloadPackage(scorm, module, siteId);
        } catch (error) {
            const path = await this.scorms.getPackagePath(module.url ?? '', siteId);
            // One that the site has lost nobody can get, and the course should come all the same. An old copy must not pass for it.
            if (single || !this.fileLists.isMissing(error) || (await this.isStored(path))) {
                throw error;
            }
        }
    }

    private async downloadPackage(scorm: AddonModScormRecord, module: CoreCourseModuleData, siteId: string): Promise<void> {
        const { component, files, filepool } = this;
        const url = scorm.packageurl!;
        const show = (loaded?: number) =>
            this.progress.update((all) => {
                const others = [...all].filter(([key]) => key !== `${siteId}/${module.id}`);

                return new Map(loaded === undefined ? others : [...others, [`${siteId}/${module.id}`, loaded]]);
            });
        show(0);
        try {
            await filepool.addToQueueByUrl({
                siteId,
                url,
                component,
                componentId: module.id,
                onProgress: ({ loaded }) => show(loaded),
            });
            const downloaded = await filepool.getFilePathByUrl(siteId, url);
            await files.checkArchive(downloaded);
            this.checkNotPlayed(module, siteId);
            const path = await this.scorms.getPackagePath(module.url ?? '', siteId);
            this.deletions.check(siteId, { component, componentId: module.id });
            // The old package is there until the new one takes its place.
            await files.moveFile(downloaded, path);
            await this.player.prepare(`${(await files.getFile(path)).toURL()}/index.html`);
        } finally {
            show();
            // It lies elsewhere now, or is no good.
            await filepool.removeFileByUrl(siteId, url).catch(() => undefined);
        }
    }

    /** A package that plays reads its files as it needs them. */
    private checkNotPlayed({ instance, modname }: CoreCourseModuleData, siteId: string): void {
        if (this.syncProvider.isBlocked(this.component, Number(instance), siteId)) {
            const label = this.courseProvider.translateModuleName(modname);
            throw new CoreError(this.translate.instant('core.errorsyncblocked', { $a: label }));
        }
    }
}
