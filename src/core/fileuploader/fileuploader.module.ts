import { inject, NgModule } from '@angular/core';

import { CoreFileUploaderAlbumHandler } from './handlers/album';
import { CoreFileUploaderCameraHandler } from './handlers/camera';
import { CoreFileUploaderFileHandler } from './handlers/file';
import { CoreFileUploaderAudioHandler, CoreFileUploaderVideoHandler } from './handlers/recording';
import { CoreFileUploaderDelegate } from './providers/delegate';
import { CoreFileUploaderProvider } from './providers/fileuploader';
import { CoreFileUploaderHelperProvider } from './providers/fileuploader-helper';

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_FILEUPLOADER_PROVIDERS = [
    CoreFileUploaderProvider,
    CoreFileUploaderHelperProvider,
    CoreFileUploaderDelegate,
] as const;

@NgModule()
export class CoreFileUploaderModule {
    constructor() {
        const delegate = inject(CoreFileUploaderDelegate);
        delegate.registerHandler(inject(CoreFileUploaderAlbumHandler));
        delegate.registerHandler(inject(CoreFileUploaderAudioHandler));
        delegate.registerHandler(inject(CoreFileUploaderCameraHandler));
        delegate.registerHandler(inject(CoreFileUploaderFileHandler));
        delegate.registerHandler(inject(CoreFileUploaderVideoHandler));
    }
}
