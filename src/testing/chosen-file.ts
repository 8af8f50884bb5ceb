import { TestBed } from '@angular/core/testing';

import { CoreFileUploaderHelperProvider } from '@core/fileuploader/providers/fileuploader-helper';
import type { FileEntry } from '@device/files';

/** Has the user choose a file where the app lets them next. */
export const chooseNext = (file: FileEntry) =>
    vi
        .spyOn(TestBed.inject(CoreFileUploaderHelperProvider), 'selectFile')
        .mockImplementationOnce(async (_maxSize, _allowOffline, _title, _mimetypes, take) => {
            await take?.(file);

            return file;
        });
