import { HttpResponse } from '@angular/common/http';
import { Service } from '@angular/core';

import { makeSingleton } from '@singletons/core.singletons';

import { CoreWSError } from './ws/error';
import {
    CoreWSAjaxPreSets,
    CoreWSErrorResponse,
    CoreWSFileUploadOptions,
    CoreWSHttpRequestOptions,
    CoreWSPreSets,
    CoreWSProgressListener,
    CoreWSUploadFileResult,
} from './ws/records';

export * from './ws/error';
export * from './ws/records';

/** Carries web-service calls and files to a site and back. It knows nothing of accounts or caches. */
@Service()
export class CoreWSProvider {
    /** Calls a web-service function of a site. Features call `read` and `write` of the site instead. */
    call<T = unknown>(method: string, data: object, preSets: CoreWSPreSets): Promise<T> {
        throw new Error('Not built yet: ' + [method, data, preSets]);
    }

    /** Calls a function and stops the whole app until the answer is there. */
    syncCall<T = unknown>(method: string, data: object, preSets: CoreWSPreSets): T | CoreWSErrorResponse {
        throw new Error('Not built yet: ' + [method, data, preSets]);
    }

    /** Calls a function that needs no token. */
    callAjax<T = unknown>(method: string, data: object, preSets: CoreWSAjaxPreSets): Promise<T> {
        throw new Error('Not built yet: ' + [method, data, preSets]);
    }

    /** Turns all values into the texts that a site expects. Gives null when cleaning left a text empty. */
    convertValuesToString(data: object, stripUnicode?: boolean): Record<string, unknown> | null {
        throw new Error('Not built yet: ' + [data, stripUnicode]);
    }

    /** An error that the app made. */
    createFakeWSError(message: string, needsTranslate?: boolean, translateParams?: object): CoreWSError {
        throw new Error('Not built yet: ' + [message, needsTranslate, translateParams]);
    }

    sendHTTPRequest<T = unknown>(url: string, options: CoreWSHttpRequestOptions): Promise<HttpResponse<T>> {
        throw new Error('Not built yet: ' + [url, options]);
    }

    getText(url: string): Promise<string> {
        throw new Error('Not built yet: ' + url);
    }

    performHead(url: string): Promise<HttpResponse<string>> {
        throw new Error('Not built yet: ' + url);
    }

    /** The type that the server gives a file, or an empty text. */
    getRemoteFileMimeType(url: string, ignoreCache?: boolean): Promise<string> {
        throw new Error('Not built yet: ' + [url, ignoreCache]);
    }

    /** The size of a file in bytes, or -1. */
    getRemoteFileSize(url: string): Promise<number> {
        throw new Error('Not built yet: ' + url);
    }

    /** Sends a local file to a draft area of the site. */
    uploadFile(
        filePath: string,
        options: CoreWSFileUploadOptions,
        preSets: CoreWSPreSets,
        onProgress?: CoreWSProgressListener,
    ): Promise<CoreWSUploadFileResult> {
        throw new Error('Not built yet: ' + [filePath, options, preSets, onProgress]);
    }

    /** How long a request may take, in milliseconds. */
    getRequestTimeout(): number {
        return 30000;
    }
}

export class CoreWS extends makeSingleton(CoreWSProvider) {}
