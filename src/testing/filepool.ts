import { TestBed } from '@angular/core/testing';

import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWSExternalFile } from '@providers/ws';

/** Lets the pool know the revisions of a folder's files, as the feature does. */
export function registerFolderHandler(): void {
    TestBed.inject(CorePluginFileDelegate).registerHandler({
        name: 'folder',
        component: 'mod_folder',
        isEnabled: () => true,
        getComponentRevisionRegExp: ([, , area]) => (area === 'content' ? /\/mod_folder\/content\/(\d+)\// : undefined),
        getComponentRevisionReplace: () => '/mod_folder/content/0/',
    });
}

/** The files of an activity of the demo site, as an account sees them. */
export async function getModuleFiles(siteId: string, courseid: number, name: string): Promise<CoreWSExternalFile[]> {
    const site = await TestBed.inject(CoreSitesProvider).getSite(siteId);
    const sections = await site.read<{ modules: { name: string; contents: CoreWSExternalFile[] }[] }[]>(
        'core_course_get_contents',
        { courseid },
        { getFromCache: false, emergencyCache: false },
    );

    return sections.flatMap(({ modules }) => modules).find((module) => module.name === name)!.contents;
}
