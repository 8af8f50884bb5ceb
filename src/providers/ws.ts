import { HttpClient, HttpErrorResponse, HttpResponse } from '@angular/common/http';
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreInterceptor } from '@classes/interceptor';

import { CoreAppProvider } from './app';
import { CoreLoggerProvider } from './logger';
import { describeError } from './utils/secrets';
import { CoreTextUtils } from './utils/text';
import { callAjax } from './ws/ajax';
import { checkAnswer } from './ws/answers';
import { CoreWSError } from './ws/error';
import { CoreWSHttp, receive, REST_ENDPOINT } from './ws/http';
import {
    CoreWSAjaxPreSets,
    CoreWSDownloadedFileEntry,
    CoreWSErrorResponse,
    CoreWSFileUploadOptions,
    CoreWSHttpRequestOptions,
    CoreWSPreSets,
    CoreWSProgressListener,
    CoreWSUploadFileResult,
} from './ws/records';
import { sendSplit } from './ws/split';
import { postBlocking } from './ws/sync-post';
import { CoreWSThrottle } from './ws/throttle';
import { CoreWSTransfers } from './ws/transfers';
import { convertValues } from './ws/values';

export * from './ws/error';
export * from './ws/records';

/** Carries web-service calls and files to a site and back. It knows nothing of accounts or caches. */
@Service()
export class CoreWSProvider {
    private readonly app = inject(CoreAppProvider);
    private readonly client = inject(HttpClient);
    private readonly translate = inject(TranslateService);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreWSProvider');
    private readonly http = new CoreWSHttp();
    private readonly throttle = new CoreWSThrottle(this.logger, () => this.notReached('core.serverconnection'));
    private readonly transfers = new CoreWSTransfers(this.http, this.logger, (key) => this.translate.instant(key));

    /** Calls a web-service function of a site. Features call `read` and `write` of the site instead. */
    async call<T = unknown>(method: string, data: object, preSets: CoreWSPreSets): Promise<T> {
        if (!preSets) {
            throw this.notReached('core.unexpectederror');
        }
        if (!this.app.isOnline()) {
            throw this.notReached('core.networkerrormsg');
        }

        preSets.typeExpected ||= 'object';
        preSets.responseExpected ??= true;
        const fields = { ...data, wsfunction: method, wstoken: preSets.wsToken };
        const url = preSets.siteUrl + REST_ENDPOINT;
        if (this.throttle.isHolding) {
            this.logger.warn('Calls locked, trying later...');

            return this.throttle.hold((since) => this.performPost<T>(method, url, fields, preSets, since));
        }

        return this.performPost<T>(method, url, fields, preSets);
    }

    /** Calls a function and stops the whole app until the answer is there. */
    syncCall<T = unknown>(method: string, data: object, preSets: CoreWSPreSets): T | CoreWSErrorResponse {
        const refuse = (key: string): CoreWSErrorResponse => ({ error: true, message: this.translate.instant(key) });
        if (!preSets) {
            return refuse('core.unexpectederror');
        }
        if (!this.app.isOnline()) {
            return refuse('core.networkerrormsg');
        }

        preSets.typeExpected ||= 'object';
        preSets.responseExpected ??= true;
        const converted = this.convertValuesToString(data ?? {}, preSets.cleanUnicode);
        if (!converted) {
            return refuse('core.unicodenotsupportedcleanerror');
        }

        const fields = { ...converted, wsfunction: method, wstoken: preSets.wsToken };
        const { status, body } = postBlocking(preSets.siteUrl + REST_ENDPOINT, CoreInterceptor.serialize(fields));
        if (status < 200 || status >= 300) {
            return { error: true, message: body };
        }

        return this.readBlockingAnswer<T>(body, preSets, refuse);
    }

    /** Calls a function that needs no token. */
    async callAjax<T = unknown>(method: string, data: object, preSets: CoreWSAjaxPreSets): Promise<T> {
        return callAjax<T>(method, convertValues(data ?? {}) ?? {}, preSets, {
            isOnline: () => this.app.isOnline(),
            send: (url, options) => this.http.send(url, options),
            makeError: (key) => this.notReached(key),
        });
    }

    /** Turns all values into the texts that a site expects. Gives null when cleaning left a text empty. */
    convertValuesToString(data: object, stripUnicode = false): Record<string, unknown> | null {
        const clean = stripUnicode ? (text: string) => CoreTextUtils.instance.stripUnicode(text) : undefined;

        return convertValues(data, clean) as Record<string, unknown> | null;
    }

    /** `CoreWSError.notReached` with a text of the app. */
    notReached(key: string): CoreWSError {
        return CoreWSError.notReached(this.translate.instant(key));
    }

    /**
     * Gives an answer in the type that was asked for, or fails with the site's error in it. `call` does this itself; answers
     * that came in a batch need it too.
     */
    checkAnswer<T = unknown>(answer: unknown, preSets: Pick<CoreWSPreSets, 'typeExpected' | 'responseExpected'>): T {
        return checkAnswer<T>(answer, preSets, (key) => this.notReached(key), this.logger);
    }

    /** For how long a site may send nothing, in milliseconds. */
    getRequestTimeout(): number {
        return this.http.requestTimeout;
    }

    /** Whether a site can be reached. */
    isAnswering(siteUrl: string): Promise<boolean> {
        return this.http.isAnswering(siteUrl);
    }

    // Plain HTTP.

    sendHTTPRequest<T = unknown>(url: string, options: CoreWSHttpRequestOptions): Promise<HttpResponse<T>> {
        return this.http.send<T>(url, options);
    }

    getText(url: string): Promise<string> {
        return this.http.getText(url);
    }

    /** Asks for the headers of a file. Who asks for the same meanwhile shares the request. */
    performHead(url: string): Promise<HttpResponse<string>> {
        return this.http.head(url);
    }

    /** The type that the server gives a file, or an empty text. */
    getRemoteFileMimeType(url: string, ignoreCache?: boolean): Promise<string> {
        return this.http.getMimeType(url, ignoreCache);
    }

    /** The size of a file in bytes, or -1. */
    getRemoteFileSize(url: string): Promise<number> {
        return this.http.getSize(url);
    }

    /** A request that runs now and was shared under these words. */
    getPromiseHttp<T = unknown>(method: string, url: string, params?: object): Promise<T> | undefined {
        return this.http.getPending<T>(method, url, params);
    }

    /** Shares a request until it ends. */
    setPromiseHttp<T>(request: Promise<T>, method: string, url: string, params?: object): Promise<T> {
        return this.http.setPending(request, method, url, params);
    }

    // Files.

    /** Downloads a file to a path in the app's folder; what stood there stays until all has arrived. */
    downloadFile(
        url: string,
        path: string,
        addExtension = false,
        onProgress?: CoreWSProgressListener,
        signal?: AbortSignal,
    ): Promise<CoreWSDownloadedFileEntry> {
        return this.transfers.download(url, path, addExtension, onProgress, signal);
    }

    /** Sends a local file to a draft area of the site. */
    uploadFile(
        filePath: string,
        options: CoreWSFileUploadOptions,
        preSets: Pick<CoreWSPreSets, 'siteUrl' | 'wsToken'>,
        onProgress?: CoreWSProgressListener,
    ): Promise<CoreWSUploadFileResult> {
        return this.transfers.upload(filePath, options, preSets, onProgress);
    }

    /** @param heldSince Since when it has waited for a busy site, if it has. */
    private performPost<T>(
        method: string,
        url: string,
        data: Record<string, unknown>,
        preSets: CoreWSPreSets,
        heldSince?: number,
    ): Promise<T> {
        return preSets.splitRequest
            ? sendSplit<T>(data, preSets.splitRequest, (slice) => this.performSinglePost(method, url, slice, preSets, heldSince))
            : this.performSinglePost<T>(method, url, data, preSets, heldSince);
    }

    private async performSinglePost<T>(
        method: string,
        url: string,
        data: Record<string, unknown>,
        preSets: CoreWSPreSets,
        heldSince?: number,
    ): Promise<T> {
        // The site goes by the form; the name in the address is for those who read its log.
        const request = this.client.post(`${url}&wsfunction=${method}`, data, {
            // As JSON, a plain 0 or false could not be told from no answer.
            responseType: (preSets.typeExpected === 'object' ? 'json' : 'text') as 'json',
            observe: 'events',
            reportDownloadProgress: true,
        });
        let response: HttpResponse<unknown>;
        try {
            const sentAt = Date.now();
            response = await receive(request, this.http.getPatience(preSets));
            preSets.noteDate?.(response.headers.get('Date'), sentAt);
        } catch (error) {
            // There is none where nothing came in time.
            const { status } = error as HttpErrorResponse;
            if (status === 429) {
                return this.throttle.holdUntilTold(
                    (since) => this.performPost<T>(method, url, data, preSets, since),
                    error as HttpErrorResponse,
                    heldSince,
                );
            }
            this.logger.warn(`Calling ${method} failed`, describeError(error));
            if (await this.http.isContentRefused(status, preSets.siteUrl)) {
                throw CoreWSError.refused(this.translate.instant('core.errorinvalidresponse'));
            }
            throw Object.assign(this.notReached('core.serverconnection'), { http_status: status });
        }

        try {
            return this.checkAnswer<T>(response.body, preSets);
        } catch (error) {
            if (method === 'tool_mobile_get_content') {
                this.logger.error('Error calling WS', method, response.body);
            }
            throw CoreWSError.unlessLost(error, url, response.url);
        }
    }

    private readBlockingAnswer<T>(
        body: string,
        preSets: CoreWSPreSets,
        refuse: (key: string) => CoreWSErrorResponse,
    ): T | CoreWSErrorResponse {
        const answer = CoreTextUtils.instance.parseJSON<T | Partial<CoreWSError> | null>(body, null);
        if (!answer) {
            return preSets.responseExpected ? refuse('core.serverconnection') : ({} as T);
        }
        if (typeof answer !== preSets.typeExpected) {
            this.logger.warn(`Response of type "${typeof answer}" received, expecting "${preSets.typeExpected}"`);
        }
        const { exception, debuginfo, message } = answer as Partial<CoreWSError>;
        if (exception !== undefined || debuginfo !== undefined) {
            return { error: true, message: message ?? '' };
        }

        return typeof answer === preSets.typeExpected ? (answer as T) : refuse('core.errorinvalidresponse');
    }
}
