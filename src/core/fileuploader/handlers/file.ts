import { inject, Service } from '@angular/core';

import { CoreAppProvider } from '@providers/app';

import { CoreFileUploaderHandler, CoreFileUploaderHandlerData } from '../providers/delegate';
import { CoreFileUploaderHelperProvider } from '../providers/fileuploader-helper';

/** Any file that the device holds. */
@Service()
export class CoreFileUploaderFileHandler implements CoreFileUploaderHandler {
    readonly name = 'CoreFileUploaderFile';

    private readonly app = inject(CoreAppProvider);
    private readonly helper = inject(CoreFileUploaderHelperProvider);

    /** On a phone the album and the camera come first; elsewhere most files exist already. */
    get priority(): number {
        return this.app.isHandheld() ? 1200 : 2000;
    }

    isEnabled(): boolean {
        return true;
    }

    getSupportedMimetypes(mimetypes: string[]): string[] {
        return mimetypes;
    }

    getData(): CoreFileUploaderHandlerData {
        return {
            title: 'core.fileuploader.file',
            class: 'core-fileuploader-file-handler',
            icon: 'folder',
            action: async (maxSize, upload, allowOffline, mimetypes) => ({
                treated: true,
                result: await this.helper.chooseAndUploadFile(maxSize, upload, allowOffline, mimetypes),
            }),
        };
    }
}
