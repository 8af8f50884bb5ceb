import { inject, Service } from '@angular/core';

import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolProvider } from '@providers/filepool';

import { CoreCourseModuleData } from './records';

/** Finds the pages of resources that were downloaded into folders of their own. */
@Service()
export class CoreCoursePackagePages {
    private readonly files = inject(CoreFileProvider);
    private readonly filepool = inject(CoreFilepoolProvider);

    /** The address at which `core-iframe` plays a page. Fails if that was not downloaded. */
    async getAddress(module: CoreCourseModuleData, path: string, siteId: string): Promise<string> {
        const folder = await this.filepool.getPackageDirPathByUrl(siteId, module.url ?? '');
        const file = await this.files.getFile(`${folder}/${path.replace(/^\//, '')}`);

        return file.toURL();
    }
}
