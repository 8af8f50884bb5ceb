import { inject, Service } from '@angular/core';

import { type CoreFileSessionFile, CoreFileSessionProvider } from './file-session';

/** What scripts of sites find in `CoreFileSessionProvider` besides its own operations. */
@Service()
export class CoreFileSessionProviderForScripts {
    private readonly service = inject(CoreFileSessionProvider);

    /** Removes this very record, not one that equals it. */
    removeFile(component: string, id: string | number, file: CoreFileSessionFile, siteId?: string): void {
        this.service.removeFileByIndex(component, id, this.service.getFiles(component, id, siteId).indexOf(file), siteId);
    }
}
