import type { Provider } from '@angular/core';

import { CoreCourseBlog } from '@core/course/providers/blog';
import { CoreCoursesCompletion, CoreCoursesTimeline } from '@core/courses/providers/asked';
import { CoreSiteHomeForums } from '@core/sitehome/providers/news';
import { CoreFilterFamilies } from '@providers/filter/families';
import { CoreCustomURLs, CoreLinks } from '@providers/links';
import { CoreTooltips } from '@providers/utils/tooltips';
import { provideFromAbove } from '@singletons/lazy-service';

/** What services and shared parts ask of those that stand above them, and who answers. */
export const askedFromBelow: Provider[] = [
    provideFromAbove(CoreCourseBlog, ['isPluginEnabled'], () =>
        import('@addon/blog/providers/blog').then((m) => m.AddonBlogProvider),
    ),
    provideFromAbove(CoreCoursesCompletion, ['getCompletion'], () =>
        import('@addon/coursecompletion/providers/coursecompletion').then((m) => m.AddonCourseCompletionProvider),
    ),
    provideFromAbove(CoreCoursesTimeline, ['isAvailable'], () =>
        import('@addon/block/timeline/providers/timeline').then((m) => m.AddonBlockTimelineProvider),
    ),
    provideFromAbove(CoreCustomURLs, ['openCustomURL'], () =>
        import('@core/login/providers/urlschemes').then((m) => m.CoreCustomURLSchemesProvider),
    ),
    provideFromAbove(CoreFilterFamilies, ['getModules', 'getCourses', 'getBlocks'], () =>
        import('@core/course/providers/filter-families').then((m) => m.CoreCourseFilterFamilies),
    ),
    provideFromAbove(CoreLinks, ['canHandleLink', 'handleLink'], () =>
        import('@core/contentlinks/providers/contentlinks-helper').then((m) => m.CoreContentLinksHelperProvider),
    ),
    provideFromAbove(CoreSiteHomeForums, ['getCourseForums', 'invalidateForumData'], () =>
        import('@addon/mod/forum/providers/forum').then((m) => m.AddonModForumProvider),
    ),
    provideFromAbove(CoreTooltips, ['show'], () => import('@components/bs-tooltip/tooltips').then((m) => m.CoreBSTooltips)),
];
