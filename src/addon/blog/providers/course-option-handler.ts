import { inject, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseOptionsHandler, CoreCourseOptionsHandlerData } from '@core/course/providers/options-delegate';
import { CoreCourseAccess } from '@core/course/providers/records';
import { CoreCoursesAnyCourse, CoreCoursesOptions } from '@core/courses/providers/records';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreSitesProvider } from '@providers/sites';

import { AddonBlogProvider } from './blog';

/** The tab of a course that shows what people wrote about it. */
@Service()
export class AddonBlogCourseOptionHandler implements CoreCourseOptionsHandler {
    readonly name = 'AddonBlog';
    readonly priority = 100;

    private readonly blog = inject(AddonBlogProvider);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly fileLists = inject(CoreFilepoolLists);
    private readonly sites = inject(CoreSitesProvider);

    isEnabled(): Promise<boolean> {
        return this.blog.isPluginEnabled();
    }

    /** Only courses with a block that leads to their blog have one. */
    async isEnabledForCourse(courseId: number, _access: CoreCourseAccess, navOptions?: CoreCoursesOptions): Promise<boolean> {
        return (await this.courseProvider.hasABlockNamed(courseId, 'blog_menu')) && (navOptions?.blogs ?? true);
    }

    invalidateEnabledForCourse(courseId: number): Promise<void> {
        return this.courseProvider.invalidateCourseBlocks(courseId);
    }

    async getDisplayData(): Promise<CoreCourseOptionsHandlerData> {
        const { AddonBlogEntriesComponent } = await import('../components/entries/entries');

        return { title: 'addon.blog.blog', class: 'addon-blog-handler', component: AddonBlogEntriesComponent };
    }

    async prefetch({ id }: CoreCoursesAnyCourse, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        const { entries } = await this.blog.getEntries({ courseid: id }, 0, siteId);
        await Promise.all(
            entries.map(async (entry) => {
                const files = [...(entry.attachmentfiles ?? []), ...(entry.summaryfiles ?? [])];
                if (files.length) {
                    await this.fileLists.downloadOrPrefetchFiles({
                        siteId,
                        files,
                        prefetch: true,
                        component: entry.module,
                        componentId: entry.id,
                    });
                }
            }),
        );
    }
}
