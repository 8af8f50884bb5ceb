import { inject, NgModule } from '@angular/core';

import { CoreFileUploaderFileHandler } from './handlers/file';
import { CoreFileUploaderDelegate } from './providers/delegate';
import { CoreFileUploaderProvider } from './providers/fileuploader';
import { CoreFileUploaderHelperProvider } from './providers/fileuploader-helper';

/** The services that scripts of sites may use. */
export const CORE_FILEUPLOADER_PROVIDERS = [
    CoreFileUploaderProvider,
    CoreFileUploaderHelperProvider,
    CoreFileUploaderDelegate,
] as const;

@NgModule()
export class CoreFileUploaderModule {
    constructor() {
        const delegate = inject(CoreFileUploaderDelegate);
        delegate.registerHandler(inject(CoreFileUploaderFileHandler));
    }
}
