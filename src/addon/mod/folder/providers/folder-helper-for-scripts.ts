import { Service } from '@angular/core';

import type { CoreCourseModuleContent } from '@core/course/providers/records';

import { type AddonModFolderEntry, formatContents } from './folder-tree';

/** What scripts of sites find in `AddonModFolderHelperProvider` besides its own operations. */
@Service()
export class AddonModFolderHelperProviderForScripts {
    formatContents(files: CoreCourseModuleContent[]): AddonModFolderEntry[] {
        return formatContents(files);
    }
}
