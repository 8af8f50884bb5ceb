import { inject } from '@angular/core';

import type { DeviceMediaFile } from '@device/media-capture';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import type { CoreWSFileUploadOptions } from '@providers/ws';

/** How a file is uploaded. */
export interface CoreFileUploaderOptions extends CoreWSFileUploadOptions {
    /** Whether the local file is removed once the site has it. */
    deleteAfterUpload?: boolean;
}

const ENDS_IN_TIME_STAMP = /_\d{14}(\.[^.]*)?$/;

/** Names what was captured, and says what becomes of it. */
export class UploadOptionsBuilder {
    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly time = inject(CoreTimeUtilsProvider);

    forPicture(uri: string, isFromAlbum: boolean): CoreFileUploaderOptions {
        const mimeType = this.mimetypes.getMimeType(this.mimetypes.guessExtensionFromUrl(uri));
        let fileName = this.text.decodeURIComponent(this.files.getFileAndDirectoryFromPath(uri).name);
        if (this.app.isIOS() && (mimeType === 'image/jpeg' || mimeType === 'image/png')) {
            // There, pictures of the album share names too.
            fileName = this.addTimeStamp(fileName);
        }
        if (isFromAlbum && this.app.isAndroid()) {
            // The album adds a number to the address.
            fileName = fileName.replace(/(\.[^.?]*)\?[^.]*$/, '$1');
        }

        return { fileName, mimeType, deleteAfterUpload: !isFromAlbum || this.files.isFileInAppFolder(uri) };
    }

    forRecording({ name, type }: Pick<DeviceMediaFile, 'name' | 'type'>): CoreFileUploaderOptions {
        return {
            fileName: ENDS_IN_TIME_STAMP.test(name) ? name : this.addTimeStamp(name),
            mimeType: type || this.mimetypes.getMimeType(this.mimetypes.getFileExtension(name)),
            deleteAfterUpload: true,
        };
    }

    private addTimeStamp(name: string): string {
        const [start] = name.split('.', 1);

        return `${start}_${this.time.readableTimestamp()}${name.slice(start.length)}`;
    }
}
