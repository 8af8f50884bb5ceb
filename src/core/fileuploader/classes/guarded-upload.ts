/*
 * Puts the user's consent and patience around a single file upload. An upload runs in rounds: when
 * online it checks the size if a limit was given, asks about big files, then sends the file behind
 * a loading modal whose text follows the progress. A failed sending, or being offline, leads to a
 * question whether to retry, and a yes starts the next round. The instance keeps no state between
 * calls, so everything about one upload travels through the arguments.
 */
import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreLoadingHandle } from '@providers/utils/dom';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSUploadFileResult } from '@providers/ws';

import { CoreFileUploaderOptions, CoreFileUploaderProvider } from '../providers/fileuploader';

/** How far reading or sending a file has come. */
export interface FileProgress {
    lengthComputable?: boolean;
    loaded?: number;
    total?: number;
}

/** Uploads a file while the user waits: it asks before big ones, shows how far it is, and offers to try again. */
export class GuardedUpload {
    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /**
     * Resolves when the upload may go on and rejects when it may not. With a wifiThreshold of 100
     * and a limitedThreshold of 10, a size of 50 raises the question only on a limited network,
     * while 100 raises it on every network.
     */
    async confirm(
        size: number,
        alwaysConfirm = false,
        allowOffline = false,
        wifiThreshold = CoreFileUploaderProvider.WIFI_SIZE_WARNING,
        limitedThreshold = CoreFileUploaderProvider.LIMITED_SIZE_WARNING,
    ): Promise<void> {
        // Zero passes before the network is looked at, so it resolves even offline. checkSize
        // relies on this for sizes it could not read.
        if (size === 0) {
            return;
        }
        if (!allowOffline && !this.app.isOnline()) {
            throw this.translate.instant('core.fileuploader.errormustbeonlinetoupload');
        }

        // A negative size stands for an unknown one and must be caught here, since it would stay
        // below both thresholds.
        if (size < 0) {
            await this.dom.showConfirm(this.translate.instant('core.fileuploader.confirmuploadunknownsize'));
        } else if (size >= wifiThreshold || (this.app.isNetworkAccessLimited() && size >= limitedThreshold)) {
            const readable = this.text.bytesToSize(size, 2);
            await this.dom.showConfirm(this.translate.instant('core.fileuploader.confirmuploadfile', { size: readable }));
        } else if (alwaysConfirm) {
            await this.dom.showConfirm(this.translate.instant('core.areyousure'));
        }
    }

    /** @param limit In bytes; without one the size is not looked at. */
    async upload(
        path: string,
        options: CoreFileUploaderOptions,
        limit?: number,
        siteId?: string,
    ): Promise<CoreWSUploadFileResult> {
        // Ends only by the return after a successful sending or by an error thrown from within.
        for (;;) {
            let failure: unknown;
            if (this.app.isOnline()) {
                // Stands outside the try, so a file that is too large, or a declined question,
                // ends the upload instead of offering a retry. It runs again in each round.
                if (limit !== undefined) {
                    await this.checkSize(path, options.fileName, limit);
                }
                try {
                    // The await is needed: without it a failed sending would bypass the catch and
                    // no retry would be offered.
                    return await this.send(path, options, siteId);
                } catch (error) {
                    failure = error;
                }
            } else {
                failure = this.translate.instant('core.fileuploader.errormustbeonlinetoupload');
            }
            await this.askToRetry(failure, path, options);
        }
    }

    createTooLargeError(name: string, limit: number): string {
        const isPhoto =
            this.app.isHandheld() && this.mimetypes.getMimeType(this.mimetypes.getFileExtension(name))?.startsWith('image/');
        const size = this.text.bytesToSize(limit, 2);
        const camera = this.translate.instant('core.fileuploader.camera');

        return this.translate.instant(`core.fileuploader.${isPhoto ? 'maxbytesphoto' : 'maxbytesfile'}`, {
            $a: { file: name, size, camera },
        });
    }

    showProgress(modal: CoreLoadingHandle, stringKey: string, { lengthComputable, loaded = 0, total = 0 }: FileProgress): void {
        // 512 of 2048 bytes gives 25.0. With both at 0 the division gives NaN, which fails the
        // comparison below, so the text stays as it was.
        const percentage = Math.min((loaded / total) * 100, 100);
        if (lengthComputable && percentage >= 0) {
            modal.setText(this.translate.instant(stringKey, { $a: this.utils.formatFloat(percentage.toFixed(1)) }));
        }
    }

    /** A file whose size cannot be read is left to the site. */
    private async checkSize(path: string, name: string | undefined, limit: number): Promise<void> {
        const size = await this.files.getExternalFileSize(path).catch(() => 0);
        // A file of exactly the limit passes.
        if (size > limit) {
            throw this.createTooLargeError(name ?? this.files.getFileAndDirectoryFromPath(path).name, limit);
        }
        await this.confirm(size);
    }

    private async send(path: string, options: CoreFileUploaderOptions, siteId?: string): Promise<CoreWSUploadFileResult> {
        const modal = this.dom.showModalLoading('core.fileuploader.uploading', true);
        try {
            return await this.uploader.uploadFile(
                path,
                options,
                (progress) => this.showProgress(modal, 'core.fileuploader.uploadingperc', progress),
                siteId,
            );
        } finally {
            // Runs after success and failure alike, so the modal is gone before the retry question
            // appears.
            modal.dismiss();
        }
    }

    /** Fails when the user gives up. */
    private async askToRetry(failure: unknown, path: string, { deleteAfterUpload }: CoreFileUploaderOptions): Promise<void> {
        const message = this.text.getErrorMessageFromError(failure);
        try {
            await this.dom.showConfirm(
                message || this.translate.instant('core.fileuploader.errorwhileuploading'),
                this.translate.instant('core.error'),
                this.translate.instant('core.retry'),
            );
        } catch (error) {
            // The file goes only once the user declines, because another round would still need
            // it. Removal is not awaited and its failure is swallowed, so the caller gets the
            // user's refusal.
            if (deleteAfterUpload) {
                this.files.removeExternalFile(path).catch(() => undefined);
            }
            throw error;
        }
    }
}
