import { inject } from '@angular/core';

import { DeviceFileTransfer, DeviceFileTransferError, DeviceFileTransferObject, DeviceUploadResult } from '@device/file-transfer';
import { DeviceWakefulness } from '@device/wakefulness';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreLoggerInstance } from '@providers/logger';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { describeError, maskSecrets } from '@providers/utils/secrets';
import { AsyncVariable } from '@singletons/async-context';

import { CoreWSError } from './error';
import { CoreWSHttp } from './http';
import {
    CoreWSDownloadedFileEntry,
    CoreWSFileUploadOptions,
    CoreWSPreSets,
    CoreWSProgressListener,
    CoreWSUploadFileResult,
} from './records';

/** Extensions of links and scripts: they do not tell what the site serves under them. */
const UNRELIABLE_EXTENSIONS = ['gdoc', 'gsheet', 'gslides', 'gdraw', 'php'];

/** For how long a transfer may stand still, in milliseconds. */
const MAX_SILENCE = 30000;

/** Ends the uploads of what it is set for, once it is somebody else who brings the files. */
export const uploadsEnd = new AsyncVariable<AbortSignal | undefined>();

let uploads = 0;

/** Whether a file is going up. If the app ended now, it would go on only when people open it again, maybe too late. */
export const isUploading = (): boolean => uploads > 0;

/** How the site refuses a file. */
interface UploadRefusal {
    error?: string;
    errorcode?: string;
    errortype?: string;
    exception?: string;
    filename?: string;
    message?: string;
}

/** Brings files from servers and sends them to sites. */
export class CoreWSTransfers {
    private readonly app = inject(CoreAppProvider);
    private readonly transfer = inject(DeviceFileTransfer);
    private readonly files = inject(CoreFileProvider);
    private readonly wakefulness = inject(DeviceWakefulness);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);

    constructor(
        private readonly http: CoreWSHttp,
        private readonly logger: CoreLoggerInstance,
        private readonly translate: (key: string) => string,
    ) {}

    async download(
        url: string,
        path: string,
        addExtension: boolean,
        onProgress?: CoreWSProgressListener,
        signal?: AbortSignal,
    ): Promise<CoreWSDownloadedFileEntry> {
        const loggedUrl = maskSecrets(url);
        this.logger.debug('Downloading file', loggedUrl, path, addExtension);
        if (!this.app.isOnline()) {
            throw this.translate('core.networkerrormsg');
        }

        try {
            const address = await this.getAddress(path);
            // What stands at the path stays until the new file is whole.
            const entry = await this.carry(path, (transfer) => transfer.download(url, address), onProgress, undefined, signal);
            const target = addExtension ? await this.withTrueExtension(path, url) : { path, extension: '' };
            const file = target.path === path ? entry : await this.files.moveFile(path, target.path);
            this.logger.debug(`Success downloading file ${loggedUrl} to ${target.path} with extension ${target.extension}`);

            return Object.assign(file, target);
        } catch (error) {
            this.logger.error(`Error downloading ${loggedUrl} to ${path}`, describeError(error));
            throw error;
        }
    }

    async upload(
        path: string,
        options: CoreWSFileUploadOptions,
        preSets: Pick<CoreWSPreSets, 'siteUrl' | 'wsToken'>,
        onProgress?: CoreWSProgressListener,
    ): Promise<CoreWSUploadFileResult> {
        this.logger.debug(`Trying to upload file: ${path}`);
        if (!path || !options || !preSets) {
            throw undefined;
        }
        if (!this.app.isOnline()) {
            throw this.translate('core.networkerrormsg');
        }

        uploads++;
        try {
            const result = await this.wakefulness.during(() => this.send(path, options, preSets, onProgress));
            let file: CoreWSUploadFileResult;
            try {
                file = this.readAnswer(result);
            } catch (error) {
                // What the site itself says to it tells more.
                const isTold = error instanceof CoreWSError;
                if (!isTold && (await this.http.isContentRefused(result.responseCode, preSets.siteUrl))) {
                    throw CoreWSError.refused(this.translate('core.fileuploader.errorwhileuploading'));
                }
                throw CoreWSError.unlessLost(error, `${preSets.siteUrl}/webservice/upload.php`, result.url);
            }
            this.logger.debug('Successfully uploaded file', path);

            return file;
        } catch (error) {
            this.logger.error('Error while uploading file', path, describeError(error));
            throw error;
        } finally {
            uploads--;
        }
    }

    /**
     * Carries one file, and gives up when nothing moves any more: a lost connection may stay open for ever.
     *
     * @param isAlive Tells of a transfer that says nothing whether it may still be under way.
     */
    private async carry<T>(
        path: string,
        run: (transfer: DeviceFileTransferObject) => Promise<T>,
        onProgress?: CoreWSProgressListener,
        isAlive = async () => false,
        end = uploadsEnd.get(),
    ): Promise<T> {
        const transfer = this.transfer.create();
        let isOver = false;
        let isStalled = false;
        let timer: ReturnType<typeof setTimeout> | undefined;
        const wait = (): void => {
            clearTimeout(timer);
            timer = setTimeout(async () => {
                const goesOn = await isAlive();
                if (isOver) {
                    return;
                }
                if (goesOn) {
                    wait();
                } else {
                    isStalled = true;
                    transfer.abort();
                }
            }, MAX_SILENCE);
        };
        transfer.onProgress((progress) => {
            wait();
            onProgress?.(progress);
        });
        wait();
        const stop = () => transfer.abort();
        end?.addEventListener('abort', stop);
        try {
            end?.throwIfAborted();

            return await run(transfer);
        } catch (error) {
            if (isStalled) {
                const { CONNECTION_ERR } = DeviceFileTransferError;
                const message = this.translate('core.platform.errorconnectionlost');
                throw new DeviceFileTransferError(CONNECTION_ERR, path, path, undefined, undefined, undefined, message);
            }
            throw error;
        } finally {
            isOver = true;
            clearTimeout(timer);
            end?.removeEventListener('abort', stop);
        }
    }

    private async getAddress(path: string): Promise<string> {
        await this.files.init();

        return this.files.addBasePathIfNeeded(path);
    }

    private async withTrueExtension(path: string, url: string): Promise<{ path: string; extension: string }> {
        const extension = this.mimetypes.getFileExtension(path) ?? '';
        if (extension && !UNRELIABLE_EXTENSIONS.includes(extension)) {
            return { path, extension };
        }

        const mimetype = await this.http.getMimeType(url);
        const trueExtension = mimetype && this.mimetypes.getExtension(mimetype, url);
        // A link file of an online document is JSON: its extension says more than its type.
        if (!trueExtension || (extension && mimetype === 'application/json')) {
            return { path, extension };
        }

        return { path: `${extension ? this.mimetypes.removeExtension(path) : path}.${trueExtension}`, extension: trueExtension };
    }

    private async send(
        path: string,
        options: CoreWSFileUploadOptions,
        preSets: Pick<CoreWSPreSets, 'siteUrl' | 'wsToken'>,
        onProgress?: CoreWSProgressListener,
    ): Promise<DeviceUploadResult> {
        const uploadOptions = {
            fileName: options.fileName,
            mimeType: options.mimeType,
            httpMethod: 'POST',
            params: {
                token: preSets.wsToken,
                filearea: options.fileArea || 'draft',
                itemid: options.itemId || 0,
                ...(options.filePath && options.filePath !== '/' ? { filepath: options.filePath } : {}),
            },
            chunkedMode: false,
            headers: { Connection: 'close' },
        };
        try {
            return await this.carry(
                path,
                (transfer) => transfer.upload(path, `${preSets.siteUrl}/webservice/upload.php`, uploadOptions),
                onProgress,
                // Browsers do not always tell how far a file is, and a site may look through it for harm before it answers.
                () => this.http.isAnswering(preSets.siteUrl),
            );
        } catch (error) {
            // Whoever ended it waits for that, and it says nothing of the line.
            uploadsEnd.get()?.throwIfAborted();
            this.logger.error('The transfer failed', describeError(error));
            if (await this.http.isAnswering(preSets.siteUrl)) {
                // A lost connection, or a refusal that the browser hides: people hear of it if it lasts.
                const message = this.translate('core.fileuploader.errorwhileuploading');
                throw new CoreWSError({ message, errorcode: 'uploadbroken' });
            }
            throw this.translate('core.errorinvalidresponse');
        }
    }

    private readAnswer({ response }: DeviceUploadResult): CoreWSUploadFileResult {
        let answer: unknown;
        try {
            answer = JSON.parse(response);
        } catch {
            this.logger.error('Error parsing response from upload', maskSecrets(response));
            throw this.translate('core.errorinvalidresponse');
        }
        if (!answer) {
            throw this.translate('core.serverconnection');
        }
        if (typeof answer !== 'object') {
            this.logger.warn(`Upload file: Response of type "${typeof answer}" received, expecting "object"`);
            throw this.translate('core.errorinvalidresponse');
        }

        const [file] = Array.isArray(answer) ? answer : [];
        for (const refusal of [answer, file ?? {}] as UploadRefusal[]) {
            if (refusal.exception !== undefined || refusal.error !== undefined) {
                throw this.createRefusal(refusal);
            }
        }
        if (!file) {
            throw this.translate('core.errorinvalidresponse');
        }

        return file as CoreWSUploadFileResult;
    }

    /** A refusal carries a code, so that nobody takes it for a lost connection and sends the same file again and again. */
    private createRefusal({ error, errorcode, errortype, exception, filename, message }: UploadRefusal): CoreWSError {
        return new CoreWSError({
            message: exception === undefined ? error : message,
            errorcode: errorcode || errortype || 'uploadfailed',
            exception,
            filename,
        });
    }
}
