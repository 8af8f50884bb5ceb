import { inject, Service } from '@angular/core';

import { CoreFilterFamilies } from './families';
import type { CoreFilterContext } from './records';

/** What scripts of sites find in `CoreFilterHelperProvider` besides its own operations. */
@Service()
export class CoreFilterHelperProviderForScripts {
    private readonly families = inject(CoreFilterFamilies);

    getCourseModulesContexts(courseId: number, siteId?: string): Promise<CoreFilterContext[]> {
        return this.families.getModules(courseId, siteId);
    }

    getCourseContexts(courseId: number, siteId?: string): Promise<CoreFilterContext[]> {
        return this.families.getCourses(courseId, siteId);
    }

    async getBlocksContexts(courseId: number, siteId?: string): Promise<CoreFilterContext[]> {
        return (await this.families.getBlocks(courseId, siteId)) ?? [];
    }
}
