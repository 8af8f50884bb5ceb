import { Service } from '@angular/core';

import type { CoreCourseModuleContent } from '@core/course/providers/records';

import { type AddonModFolderEntry, formatContents } from './folder-tree';

/** Gives scripts of sites what the app does with the files of a folder. */
@Service()
export class AddonModFolderHelperProvider {
    formatContents(files: CoreCourseModuleContent[]): AddonModFolderEntry[] {
        return formatContents(files);
    }
}
