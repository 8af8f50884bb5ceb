import { inject, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseMainFiles, CoreCourseModuleFiles } from '@core/course/opening/main-file';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreFileProvider } from '@providers/file';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFileTaps } from '@providers/file-taps';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import type { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreConstants } from '@singletons/constants';

import { AddonModResourceProvider } from './resource';

const { RESOURCELIB_DISPLAY_AUTO, RESOURCELIB_DISPLAY_EMBED } = CoreConstants;

/** Decides how a resource is shown, and opens its file. */
@Service()
export class AddonModResourceHelperProvider {
    private readonly mainFiles = inject(CoreCourseMainFiles);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly fileHelper = inject(CoreFileHelperProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly files = inject(CoreFileProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly resources = inject(AddonModResourceProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly taps = inject(CoreFileTaps);

    /** Whether the main file is a page, which plays with the files around it. */
    isDisplayedInIframe({ contents, contentsinfo }: CoreCourseModuleData): boolean {
        const mimetype = contentsinfo
            ? contentsinfo.mimetypes?.[0]
            : this.mimetypes.getMimeType(this.mimetypes.getFileExtension(contents?.[0]?.filename ?? ''));

        return this.files.isAvailable() && (mimetype === 'text/html' || mimetype === 'application/xhtml+xml');
    }

    /** Whether the main file is a picture, a sound or a film that the site wants to be shown, rather than opened elsewhere. */
    isDisplayedEmbedded(module: CoreCourseModuleData, display?: number | string, site = this.sites.getCurrentSite()): boolean {
        const { contents, contentsinfo } = module;
        const extension = contentsinfo
            ? this.mimetypes.getExtension(contentsinfo.mimetypes?.[0])
            : this.mimetypes.getFileExtension(contents?.[0]?.filename ?? '');

        return (
            [RESOURCELIB_DISPLAY_AUTO, RESOURCELIB_DISPLAY_EMBED].some((code) => String(code) === String(display)) &&
            this.files.isAvailable() &&
            this.canSendFile(module, site) &&
            this.mimetypes.canBeEmbedded(extension)
        );
    }

    /** Whether the site can send the main file to the app: older ones cannot for some that lie elsewhere. */
    canSendFile({ contents, contentsinfo }: CoreCourseModuleData, site?: CoreSite): boolean {
        const { repositorytype } = contentsinfo ?? contents?.[0] ?? {};

        return repositorytype !== 'nextcloud' || !site || site.isVersionGreaterEqualThan('3.7');
    }

    /** The HTML that shows the main file; empty if there is no way to. */
    async getEmbeddedHtml(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<string> {
        const { path } = await this.mainFiles.downloadIfNeeded(this.getFiles(module, courseId, siteId));

        return this.mimetypes.getEmbeddedHtml(module.contents![0], path);
    }

    /**
     * Opens the file with an app of the device, or shows why not.
     *
     * @param isWaiting What `CoreFileTaps` tells its callers. Without it, this deals with the tap itself.
     */
    async openModuleFile(
        module: CoreCourseModuleData,
        courseId: number,
        siteId = this.sites.getCurrentSiteId(),
        isWaiting?: () => boolean,
    ): Promise<void> {
        if (!isWaiting) {
            return this.taps.open((isStillWaiting) => this.openModuleFile(module, courseId, siteId, isStillWaiting));
        }
        try {
            await this.mainFiles.downloadAndOpen(this.getFiles(module, courseId, siteId), isWaiting);
            void this.logView(module, courseId, siteId);
        } catch (error) {
            if (isWaiting()) {
                void this.domUtils.showErrorModalDefault(error, 'addon.mod_resource.errorwhileloadingthecontent', true);
            }
        }
    }

    /** Whether the main file can be had at all. */
    async isMainFileDownloadable({ contents }: CoreCourseModuleData, siteId: string): Promise<boolean> {
        const file = contents?.[0];
        if (!file) {
            return false;
        }
        const request = { siteId, url: this.fileHelper.getFileUrl(file), timemodified: file.timemodified };

        return (await this.filepool.getFileStateByUrl(request)) !== CoreConstants.NOT_DOWNLOADABLE;
    }

    private async logView({ instance, name, completiondata }: CoreCourseModuleData, courseId: number, siteId: string) {
        try {
            await this.resources.logView(Number(instance), name, siteId);
            this.courseProvider.checkModuleCompletion(courseId, completiondata, siteId);
        } catch {
            // The file is open, which is what the user wanted.
        }
    }

    private getFiles(module: CoreCourseModuleData, courseId: number, siteId: string): CoreCourseModuleFiles {
        return { module, courseId, component: AddonModResourceProvider.COMPONENT, componentId: module.id, siteId };
    }
}
