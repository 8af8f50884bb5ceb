import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreCourseActivityRecord } from '@core/activity/classes/activity-records';
import { type CoreCourseTocNode, readToc } from '@core/activity/classes/table-of-contents';
import { CoreCoursePackagePages } from '@core/activity/providers/package-pages';
import type { CoreCourseModuleContent, CoreCourseModuleData } from '@core/course/providers/records';

import { CoreTextUtilsProvider } from '@providers/utils/text';
import { AddonModImscpProvider } from './imscp';

type AddonModImscpItem = Pick<CoreCourseTocNode, 'href' | 'title' | 'level'>;

/** What scripts of sites find in `AddonModImscpProvider` besides its own operations. */
@Service()
export class AddonModImscpProviderForScripts extends CoreCourseActivityRecordsForScripts<CoreCourseActivityRecord> {
    private readonly pages = inject(CoreCoursePackagePages);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    constructor() {
        super(inject(AddonModImscpProvider).records);
    }

    getImscp(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<CoreCourseActivityRecord> {
        return this.get(courseId, moduleId, options);
    }

    getImscpByKey(
        courseId: number,
        key: string,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<CoreCourseActivityRecord> {
        return this.find(courseId, key, value, options);
    }

    invalidateImscpData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    getToc(contents?: CoreCourseModuleContent[]): CoreCourseTocNode[] {
        return readToc(contents);
    }

    /** The pages in their order; headings have an empty `href`. */
    createItemList(contents?: CoreCourseModuleContent[]): AddonModImscpItem[] {
        return readToc(contents).flatMap((node) =>
            [node, ...(node.subitems ?? [])].map(({ href, title, level }) => ({ href, title, level })),
        );
    }

    getItemPosition(items: AddonModImscpItem[], href: string): number {
        return items.findIndex((item) => item.href === href);
    }

    getPreviousItem(items: AddonModImscpItem[], href: string): string {
        const place = this.getItemPosition(items, href);

        return items.slice(0, Math.max(place, 0)).findLast((item) => item.href)?.href ?? '';
    }

    getNextItem(items: AddonModImscpItem[], href: string): string {
        const place = this.getItemPosition(items, href);

        return place < 0 ? '' : (items.slice(place + 1).find((item) => item.href)?.href ?? '');
    }

    /** @param path Within the package, with or without a slash at its beginning. */
    getFileUrlFromContents(contents: CoreCourseModuleContent[], path: string): string | undefined {
        const bare = (text: string) => text.replace(/^\//, '');

        return contents.find(
            ({ type, filepath = '/', filename = '' }) =>
                type === 'file' && bare(this.textUtils.concatenatePaths(filepath, filename)) === bare(path),
        )?.fileurl;
    }

    /** An address for a page of the package, its first one by default: on the device, or else on the site. */
    async getIframeSrc(module: CoreCourseModuleData, href = ''): Promise<string> {
        const path = href || readToc(module.contents)[0]?.href;
        if (!path) {
            throw new CoreError();
        }

        return this.pages.getAddress(module, path, this.sites.getCurrentSiteId());
    }
}
