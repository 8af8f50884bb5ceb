import type { Provider } from '@angular/core';

import { CoreFilterFamilies } from '@providers/filter/families';
import { CoreCustomURLs, CoreLinks } from '@providers/links';
import { CoreTooltips } from '@providers/utils/tooltips';
import { provideFromAbove } from '@singletons/lazy-service';

/** What services and shared parts ask of those that stand above them, and who answers. */
export const askedFromBelow: Provider[] = [
    provideFromAbove(CoreCustomURLs, () =>
        import('@core/login/providers/urlschemes').then((m) => m.CoreCustomURLSchemesProvider),
    ),
    provideFromAbove(CoreFilterFamilies, () =>
        import('@core/course/providers/filter-families').then((m) => m.CoreCourseFilterFamilies),
    ),
    provideFromAbove(CoreLinks, () =>
        import('@core/contentlinks/providers/contentlinks-helper').then((m) => m.CoreContentLinksHelperProvider),
    ),
    provideFromAbove(CoreTooltips, () => import('@components/bs-tooltip/tooltips').then((m) => m.CoreBSTooltips)),
];
