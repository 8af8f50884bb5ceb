import { HttpClient, HttpErrorResponse, HttpEvent, HttpHeaders, HttpResponse } from '@angular/common/http';
import { inject } from '@angular/core';
import { filter, firstValueFrom, Observable, timeout } from 'rxjs';

import { CoreNativeHttpResponse } from '@classes/native-http-response';
import { CoreConstants } from '@singletons/constants';
import { DeviceNativeHttp } from '@device/native-http';
import { CoreAppProvider } from '@providers/app';
import { CoreFile, CoreFileProvider } from '@providers/file';
import { maskSecrets } from '@providers/utils/secrets';

import { CoreWSHttpRequestOptions, CoreWSPreSets } from './records';

export const REST_ENDPOINT = '/webservice/rest/server.php?brelvowsrestformat=json';

/**
 * For how long what has left may still arrive without a word, in milliseconds. Systems send it again and again by themselves when the line
 * was gone, with pauses of up to two minutes.
 */
const ARRIVAL_TIME = 150_000;

/**
 * Gives the answer, however long it takes on a slow network, as long as something of it keeps arriving.
 *
 * @param events Those of a request that reports the progress of its download.
 * @param patience For how long nothing may arrive, in milliseconds. 0 for ever.
 */
export function receive<T>(events: Observable<HttpEvent<T>>, patience: number): Promise<HttpResponse<T>> {
    const watched = patience ? events.pipe(timeout(patience)) : events;

    return firstValueFrom(watched.pipe(filter((event) => event instanceof HttpResponse)));
}

/** Plain HTTP requests, whichever client the device has for them. */
export class CoreWSHttp {
    private readonly app = inject(CoreAppProvider);
    private readonly http = inject(HttpClient);
    private readonly native = inject(DeviceNativeHttp, { optional: true });
    private readonly pending = new Map<string, Promise<unknown>>();
    private readonly mimeTypes = new Map<string, string>();

    constructor() {
        // Sites tell the app from others by the name that the web view gives itself.
        this.native?.setDefaultHeader('User-Agent', navigator.userAgent);
    }

    /** For how long a site may send nothing, in milliseconds. A phone's network may take longer. */
    get requestTimeout(): number {
        return CoreConstants.WS_TIMEOUT * (this.app.isNetworkAccessLimited() ? 2 : 1);
    }

    /** The same for a call. One that changes something must not count as failed, and go again, while it may still arrive. */
    getPatience({ isChange, isUrgent }: Pick<CoreWSPreSets, 'isChange' | 'isUrgent'>): number {
        if (isUrgent) {
            return CoreConstants.WS_TIMEOUT;
        }

        return isChange ? ARRIVAL_TIME : this.requestTimeout;
    }

    async send<T>(url: string, options: CoreWSHttpRequestOptions): Promise<HttpResponse<T>> {
        const complete = {
            ...options,
            responseType: options.responseType ?? 'json',
            timeout: options.timeout ?? this.requestTimeout,
        };
        if (!this.native) {
            return this.sendByPlatform<T>(url, complete);
        }
        if (url.startsWith('file://')) {
            return this.readLocalFile<T>(url, complete.responseType);
        }

        return new CoreNativeHttpResponse<T>(await this.native.sendRequest(url, complete));
    }

    /**
     * Whether a request that was turned away on its way, by a proxy or a firewall, failed for what it holds: always if it was too long,
     * and else if the site answers another one now.
     */
    async isContentRefused(status: number, siteUrl: string): Promise<boolean> {
        return status === 413 || (status === 403 && (await this.isAnswering(siteUrl)));
    }

    /** Whether a site answers a request that asks for nothing. */
    async isAnswering(siteUrl: string): Promise<boolean> {
        try {
            const { body } = await this.send(siteUrl + REST_ENDPOINT, { method: 'post', data: {} });

            return !!body && typeof body === 'object';
        } catch {
            return false;
        }
    }

    async getText(url: string): Promise<string> {
        const { body } = await this.send<string>(url, { method: 'get', responseType: 'text' });
        if (typeof body !== 'string') {
            throw 'Error reading content';
        }

        return body;
    }

    head(url: string): Promise<HttpResponse<string>> {
        return (
            this.getPending<HttpResponse<string>>('head', url) ??
            this.setPending(this.send<string>(url, { method: 'head', responseType: 'text' }), 'head', url)
        );
    }

    async getMimeType(url: string, ignoreCache = false): Promise<string> {
        const known = this.mimeTypes.get(url);
        if (known && !ignoreCache) {
            return known;
        }
        try {
            const mimeType = ((await this.head(url)).headers.get('Content-Type') ?? '').split(';')[0].trim();
            this.mimeTypes.set(url, mimeType);

            return mimeType;
        } catch {
            return '';
        }
    }

    async getSize(url: string): Promise<number> {
        try {
            return parseInt((await this.head(url)).headers.get('Content-Length') ?? '', 10) || -1;
        } catch {
            return -1;
        }
    }

    getPending<T>(method: string, url: string, params?: object): Promise<T> | undefined {
        return this.pending.get(this.getKey(method, url, params)) as Promise<T> | undefined;
    }

    /** Shares a request with those who ask the same while it runs, but not for longer than a request may take. */
    setPending<T>(request: Promise<T>, method: string, url: string, params?: object): Promise<T> {
        const key = this.getKey(method, url, params);
        const forget = (): void => {
            clearTimeout(timer);
            if (this.pending.get(key) === shared) {
                this.pending.delete(key);
            }
        };
        const timer = setTimeout(() => forget(), this.requestTimeout);
        const shared = request.finally(forget);
        this.pending.set(key, shared);

        return shared;
    }

    private getKey(method: string, url: string, params?: object): string {
        return JSON.stringify([method, url, params]);
    }

    private sendByPlatform<T>(url: string, options: CoreWSHttpRequestOptions): Promise<HttpResponse<T>> {
        const { method, headers } = options;
        if (method !== 'get' && method !== 'post' && method !== 'head') {
            return Promise.reject('Method not implemented yet.');
        }
        const events = this.http.request(method.toUpperCase(), url, {
            headers,
            body: options.serializer === 'json' && method === 'post' ? JSON.stringify(options.data) : options.data,
            params: method === 'get' ? options.params : undefined,
            // Who asks only for headers wants to know how things stand now.
            cache: method === 'head' ? 'no-cache' : undefined,
            responseType: options.responseType as 'json',
            observe: 'events',
            reportDownloadProgress: true,
        }) as Observable<HttpEvent<T>>;

        return receive(events, options.timeout ?? 0).catch((error) => {
            // The message of such an error holds the address, and somebody may show it.
            throw error instanceof HttpErrorResponse
                ? new HttpErrorResponse({ ...error, url: maskSecrets(error.url ?? '') })
                : error;
        });
    }

    private async readLocalFile<T>(url: string, responseType: 'json' | 'text'): Promise<HttpResponse<T>> {
        const body =
            responseType === 'json'
                ? await CoreFile.instance.readFile<T>(url, CoreFileProvider.FORMATJSON)
                : ((await CoreFile.instance.readFile(url)) as T);

        return new HttpResponse({ body, headers: new HttpHeaders(), status: 200, statusText: 'OK', url });
    }
}
