import { inject, Service } from '@angular/core';

import { CoreAppProvider } from '@providers/app';

import { CoreFileUploaderHandler, CoreFileUploaderHandlerData } from '../providers/delegate';
import { CoreFileUploaderHelperProvider } from '../providers/fileuploader-helper';

/** Pictures and films that the device holds already. */
@Service()
export class CoreFileUploaderAlbumHandler implements CoreFileUploaderHandler {
    readonly name = 'CoreFileUploaderAlbum';
    readonly priority = 2000;

    private readonly app = inject(CoreAppProvider);
    private readonly helper = inject(CoreFileUploaderHelperProvider);

    isEnabled(): boolean {
        return this.app.isHandheld();
    }

    getSupportedMimetypes(mimetypes: string[]): string[] {
        return mimetypes.filter((type) => /^(image|video)\//.test(type));
    }

    getData(): CoreFileUploaderHandlerData {
        return {
            title: 'core.fileuploader.photoalbums',
            class: 'core-fileuploader-album-handler',
            icon: 'images',
            action: async (maxSize, upload, allowOffline, mimetypes) => ({
                treated: true,
                result: await (this.app.isMobile()
                    ? this.helper.uploadImage(true, maxSize, upload, mimetypes)
                    : // Browsers open the album when nothing but pictures and films is asked for.
                      this.helper.chooseAndUploadFile(maxSize, upload, allowOffline, mimetypes, 'image/*,video/*')),
            }),
        };
    }
}
