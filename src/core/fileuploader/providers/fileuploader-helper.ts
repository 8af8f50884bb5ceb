import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCanceledError } from '@classes/canceled-error';
import { FileEntry } from '@device/files';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { makeSingleton } from '@singletons/core.singletons';

/** Lets the user add files. */
@Service()
export class CoreFileUploaderHelperProvider {
    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly mimetypesUtils = inject(CoreMimetypeUtilsProvider);
    private readonly translate = inject(TranslateService);

    /**
     * Lets the user choose a file, and gives a copy of it in the app's temporary folder. Nothing is uploaded.
     *
     * @param maxSize In bytes; unlimited unless it is positive.
     * @param allowOffline Whether a file may be chosen without a network.
     * @param mimetypes Which kinds of files are taken; all of them by default.
     */
    async selectFile(maxSize = -1, allowOffline = false, title?: string, mimetypes?: string[]): Promise<FileEntry> {
        if (!allowOffline && !this.app.isOnline()) {
            throw this.translate.instant('core.fileuploader.errormustbeonlinetoupload');
        }

        const file = await this.pick(title, mimetypes);
        const type = this.mimetypesUtils.getMimeType(this.mimetypesUtils.getFileExtension(file.name)) ?? file.type;
        if (mimetypes?.length && !mimetypes.includes(type)) {
            throw this.translate.instant('core.fileuploader.invalidfiletype', { $a: file.name });
        }
        if (maxSize > 0 && file.size > maxSize) {
            throw this.translate.instant('core.fileuploader.maxbytesfile', {
                $a: { file: file.name, size: this.text.bytesToSize(maxSize, 2) },
            });
        }

        const name = await this.files.getUniqueNameInFolder(CoreFileProvider.TMPFOLDER, file.name);

        return this.files.writeFileDataInFile(file, this.text.concatenatePaths(CoreFileProvider.TMPFOLDER, name));
    }

    /** Opens the device's own choice of files. */
    private pick(title = '', mimetypes: string[] = []): Promise<File> {
        const input = document.createElement('input');
        input.type = 'file';
        input.title = title;
        input.accept = mimetypes.join(',');

        return new Promise((resolve, reject) => {
            input.onchange = () => (input.files?.[0] ? resolve(input.files[0]) : reject(new CoreCanceledError()));
            input.oncancel = () => reject(new CoreCanceledError());
            input.click();
        });
    }
}

export class CoreFileUploaderHelper extends makeSingleton(CoreFileUploaderHelperProvider) {}
