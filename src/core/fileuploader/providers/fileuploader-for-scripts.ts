import { Service } from '@angular/core';

import { isLocalFile, type CoreAttachment } from '../classes/file-list';

/** What scripts of sites find in `CoreFileUploaderProvider` in another form than the app. */
@Service()
export class CoreFileUploaderProviderForScripts {
    /** Scripts drop with it what they have stored for work that is done or given up: all but what `markOfflineFiles` marked. */
    clearTmpFiles(files: CoreAttachment[] = []): void {
        for (const file of files) {
            if (isLocalFile(file) && !file.offline) {
                file.remove().catch(() => undefined);
            }
        }
    }
}
