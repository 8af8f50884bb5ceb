import { inject, Service } from '@angular/core';

import { CoreAppProvider } from '@providers/app';

import { CoreFileUploaderHandler, CoreFileUploaderHandlerData } from '../providers/delegate';
import { CoreFileUploaderHelperProvider } from '../providers/fileuploader-helper';

/** A photo that is taken now. */
@Service()
export class CoreFileUploaderCameraHandler implements CoreFileUploaderHandler {
    readonly name = 'CoreFileUploaderCamera';
    readonly priority = 1800;

    private readonly app = inject(CoreAppProvider);
    private readonly helper = inject(CoreFileUploaderHelperProvider);

    isEnabled(): boolean {
        return this.app.isMobile() || this.app.canGetUserMedia();
    }

    getSupportedMimetypes(mimetypes: string[]): string[] {
        return mimetypes.filter((type) => type === 'image/jpeg' || type === 'image/png');
    }

    getData(): CoreFileUploaderHandlerData {
        return {
            title: 'core.fileuploader.camera',
            class: 'core-fileuploader-camera-handler',
            icon: 'camera',
            action: async (maxSize, upload, _allowOffline, mimetypes) => ({
                treated: true,
                result: await this.helper.uploadImage(false, maxSize, upload, mimetypes),
            }),
        };
    }
}
