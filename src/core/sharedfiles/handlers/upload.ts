/*
 * Offers the files that other programs handed over as a source for uploads, and leaves the picking
 * to the helper, which opens the list of them in a modal.
 */
import { inject, Service } from '@angular/core';

import { CoreFileUploaderHandler, CoreFileUploaderHandlerData } from '@core/fileuploader/providers/delegate';
import { DeviceIncomingFiles } from '@device/incoming-files';

import { CoreSharedFilesHelperProvider } from '../providers/sharedfiles-helper';

/** Files that other programs handed to the app. */
@Service()
export class CoreSharedFilesUploadHandler implements CoreFileUploaderHandler {
    readonly name = 'CoreSharedFilesUpload';
    readonly priority = 1300;

    private readonly helper = inject(CoreSharedFilesHelperProvider);
    private readonly incoming = inject(DeviceIncomingFiles);

    isEnabled(): boolean {
        return this.incoming.isAvailable();
    }

    /**
     * Claims every type it is asked about, because the type of a file is checked only once it is
     * picked, in `pickSharedFile`.
     */
    getSupportedMimetypes(mimetypes: string[]): string[] {
        return mimetypes;
    }

    getData(): CoreFileUploaderHandlerData {
        return {
            title: 'core.sharedfiles.sharedfiles',
            class: 'core-sharedfiles-fileuploader-handler',
            icon: 'folder',
            // Only the types are passed on; size limit, upload and offline choice are ignored
            // here.
            action: (_maxSize, _upload, _allowOffline, mimetypes) => this.helper.pickSharedFile(mimetypes),
        };
    }
}
