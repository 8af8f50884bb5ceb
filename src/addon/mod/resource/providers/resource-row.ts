import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { isOptionOn, readDisplayOptions } from '@core/activity/classes/display-options';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleHandlerButton, CoreCourseModuleHandlerData } from '@core/course/providers/module-handler';
import { CoreCourseModuleContent, CoreCourseModuleData } from '@core/course/providers/records';
import { CoreFileTaps } from '@providers/file-taps';
import { CoreSitesProvider } from '@providers/sites';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';

import { AddonModResourceProvider } from './resource';
import { AddonModResourceHelperProvider } from './resource-helper';

/** What a site tells beside the name of a file, if its teacher wants it. */
interface DisplayOptions {
    showsize: unknown;
    showtype: unknown;
    showdate: unknown;
    /** Times are in seconds. */
    filedetails: { size?: number; modifieddate?: number; uploadeddate?: number };
}

/** A file that was changed this soon after its upload counts as new, in seconds. */
const SOON = 5 * CoreConstants.SECONDS_MINUTE;

/** Tells in the row of a resource what kind of file it is, and opens one that is on the device. */
@Service()
export class AddonModResourceRow {
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly helper = inject(AddonModResourceHelperProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly resources = inject(AddonModResourceProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly taps = inject(CoreFileTaps);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);

    /** Modules whose files were tapped, and are coming. Their buttons stay, also if the course is read anew: nobody waits at one that has gone. */
    private readonly opening = new Set<number>();

    fill(row: CoreCourseModuleHandlerData, module: CoreCourseModuleData, courseId: number): void {
        const siteId = this.sites.getCurrentSiteId();
        const button: CoreCourseModuleHandlerButton = {
            hidden: !this.opening.has(module.id),
            icon: 'document-outline',
            label: 'addon.mod_resource.openthefile',
            action: ({ currentTarget }, _navCtrl, opened, openedCourseId) =>
                this.taps.open(async (isWaiting) => {
                    this.opening.add(module.id);
                    try {
                        await this.helper.openModuleFile(opened, openedCourseId, siteId, isWaiting);
                    } finally {
                        this.opening.delete(module.id);
                    }
                }, currentTarget as Element),
        };
        row.buttons = [button];
        row.updateStatus = (status) => (button.hidden = !this.opening.has(module.id) && !this.opensWith(module, status));

        const { contentsinfo, afterlink } = module;
        if (contentsinfo) {
            const mimetype = contentsinfo.mimetypes?.[0];
            row.icon = mimetype ? this.mimetypes.getMimetypeIcon(mimetype) : row.icon;
            this.showBadge(row, this.textUtils.cleanTags(afterlink ?? '', true));
        }
        void this.complete(row, module, courseId, siteId).catch(() => undefined);
    }

    /** Fills in what has to be asked for. */
    private async complete(
        row: CoreCourseModuleHandlerData,
        module: CoreCourseModuleData,
        courseId: number,
        siteId: string,
    ): Promise<void> {
        if (!module.contentsinfo) {
            module.contents = await this.courseProvider.getModuleContentsInList(module, courseId, siteId);
            const [mainFile] = module.contents;
            if (mainFile) {
                row.icon = this.mimetypes.getFileIcon(mainFile.filename ?? '');
                this.showBadge(row, this.describe(module.contents, await this.getOptions(module, courseId, siteId)));
            }
        }
        row.updateStatus?.(await this.prefetchDelegate.getModuleStatus(module, courseId, undefined, false, undefined, siteId));
    }

    /** Pages need the screen around them. */
    private opensWith(module: CoreCourseModuleData, status: CorePackageStatus): boolean {
        return status === CoreConstants.DOWNLOADED && !this.helper.isDisplayedInIframe(module);
    }

    private async getOptions(
        { id, customdata }: CoreCourseModuleData,
        courseId: number,
        siteId: string,
    ): Promise<Partial<DisplayOptions>> {
        if (customdata !== undefined) {
            return readDisplayOptions(this.textUtils.parseJSON(customdata, ''));
        }
        const record = await this.resources.records.get(courseId, id, { siteId }).catch(() => undefined);

        return readDisplayOptions(record?.displayoptions);
    }

    private describe(files: CoreCourseModuleContent[], options: Partial<DisplayOptions>): string {
        const { showsize, showtype, showdate, filedetails } = options;
        const size = filedetails ? filedetails.size : files.reduce((sum, { filesize = 0 }) => sum + filesize, 0);

        return [
            isOptionOn(showsize) && this.textUtils.bytesToSize(size ?? -1, 1),
            isOptionOn(showtype) && this.mimetypes.getMimetypeDescription(files[0]),
            isOptionOn(showdate) && this.describeDate(files[0], filedetails),
        ]
            .filter(Boolean)
            .join(' ');
    }

    private describeDate(file: CoreCourseModuleContent, details?: DisplayOptions['filedetails']): string {
        const { timemodified = 0 } = file;
        const timecreated = file.timecreated ?? 0;
        const modified = details?.modifieddate || (!details?.uploadeddate && timemodified - timecreated > SOON && timemodified);
        const date = modified || details?.uploadeddate || timecreated;

        return this.translate.instant(`addon.mod_resource.${modified ? 'modifieddate' : 'uploadeddate'}`, {
            $a: this.timeUtils.userDate(date * 1000, 'core.strftimedatetimeshort'),
        });
    }

    private showBadge(row: CoreCourseModuleHandlerData, text: string): void {
        row.extraBadge = text;
        row.extraBadgeColor = 'light';
    }
}
