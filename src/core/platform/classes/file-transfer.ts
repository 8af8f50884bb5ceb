import { inject, Injectable, Injector } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DeviceDatabases } from '@device/databases';
import {
    DeviceDownloadOptions,
    DeviceFileTransfer,
    DeviceFileTransferError,
    DeviceFileTransferObject,
    DeviceTransferProgress,
    DeviceUploadOptions,
    DeviceUploadResult,
} from '@device/file-transfer';
import { DeviceFileError, DeviceFiles, DeviceFileWriter, FileEntry } from '@device/files';
import { readSiteAddress } from '@singletons/site-address';

@Injectable()
export class BrowserFileTransfer extends DeviceFileTransfer {
    private readonly injector = inject(Injector);
    private readonly parts = new Map<string, FilePart>();

    create(): BrowserFileTransferObject {
        return new BrowserFileTransferObject(
            this.injector.get(DeviceFiles),
            this.injector.get(DeviceDatabases),
            this.injector.get(TranslateService),
            this.parts,
        );
    }
}

/** Where a request goes. */
interface Target {
    url: string;
    headers: Record<string, string>;
}

/** As much of a file as has arrived. */
interface FilePart {
    writer: Promise<DeviceFileWriter>;
    length: number;
    /** Of the whole file; 0 when it is not known. */
    total: number;
    /** When the file was changed, in the site's words. Without it nobody could tell what belongs to the same file. */
    modified: string | null;
}

/**
 * Whether the page may be about to go. Some browsers end its transfers first, and the page lives long enough to take that for a lost
 * connection. Who stays after all has the next answer to tell it.
 */
let mayBeLeaving = false;
window.addEventListener('beforeunload', () => (mayBeLeaving = true));

/** From how many bytes on people want to know how far an upload is, wherever it goes. A photo of ordinary size is less. */
const largeUpload = 10_000_000;
/** How long it may take to find out whether that can be told, in milliseconds. */
const questionTimeout = 5000;

/** How much is gathered before it is written. */
const blockSize = 1048576;

class BrowserFileTransferObject extends DeviceFileTransferObject {
    private progressListener?: (progress: DeviceTransferProgress) => void;
    private current?: AbortController;

    constructor(
        private readonly files: DeviceFiles,
        private readonly databases: DeviceDatabases,
        private readonly translate: TranslateService,
        /** What can be gone on with, by the target and the address. */
        private readonly parts: Map<string, FilePart>,
    ) {
        super();
    }

    onProgress(listener: (progress: DeviceTransferProgress) => void): void {
        this.progressListener = listener;
    }

    async download(
        source: string,
        target: string,
        _trustAllHosts?: boolean,
        options: DeviceDownloadOptions = {},
    ): Promise<FileEntry> {
        const { signal } = (this.current = new AbortController());
        const { url, headers } = takeCredentials(source, options.headers);
        const fail = (text: string, status?: number, body?: unknown, exception?: string) => {
            const message = (body as Partial<SentError> | undefined)?.error || this.translate.instant(text, { $a: status });

            return new DeviceFileTransferError(-1, url, target, status, body, exception, message);
        };
        const failForRoom = (reason: string) =>
            fail('core.platform.errordiskfull', response?.status, undefined, `EDQUOT: ${reason}`);
        let response: Response | undefined;
        // It may have been no more than one film that was too large for what is left.
        if (this.files.isFull() && !(await this.databases.findRoom())) {
            throw failForRoom('What is left is for what cannot be had again.');
        }
        // A file may have been replaced under its address. The browser asks the site before it gives what it kept itself.
        const ask = (range?: Record<string, string>) =>
            fetch(url, { headers: { ...headers, ...range }, signal, cache: 'no-cache' });
        const key = `${target} ${url}`;
        let part = this.parts.get(key) ?? this.begin(target);
        this.parts.delete(key);

        // Without a rest to be had the file begins anew. What breaks off then could do so for ever.
        let isAnew = false;

        try {
            for (let isWhole = false; !isWhole;) {
                const { length } = part;
                response = await ask(length ? { Range: `bytes=${length}-` } : undefined)
                    // Old browsers first ask the server whether it gives parts at all, and many servers refuse that question.
                    .catch((error) => (length ? ask() : Promise.reject(error)))
                    .catch((error) => {
                        throw signal.aborted ? error : fail('core.platform.errornoanswer', 0);
                    });
                mayBeLeaving = false;
                if (length && !isRest(response, part)) {
                    isAnew = true;
                    await discard(part);
                    part = this.begin(target);
                    if (response.status !== 200) {
                        void response.body?.cancel();
                        continue;
                    }
                }
                if (isLoginInstead(response, url)) {
                    void response.body?.cancel();
                    throw fail('core.platform.errorstatus', 403, { errorcode: 'requireloginerror' });
                }
                if (!response.ok) {
                    const { status, statusText } = response;
                    const body = parseJSON(await response.text().catch(() => '')) || statusText;
                    throw fail(status === 404 ? 'core.filenotfound' : 'core.platform.errorstatus', status, body);
                }

                const before = part.length;
                isWhole = await this.receive(response, part, signal, async (content) => {
                    if (await isPageInstead(response!, url, content)) {
                        throw fail('core.platform.errorconnectionlost', 0);
                    }
                    // Some sites say that all is well, and send the reason why it is not.
                    const error = await readSentError(response!, content);
                    if (error) {
                        throw fail('core.errordownloading', response?.status, error);
                    }
                });
                if (!isWhole && (isAnew || part.length === before || !part.modified)) {
                    throw fail('core.platform.errorconnectionlost', 0);
                }
            }

            return await (await part.writer).close();
        } catch (error) {
            const isLost = signal.aborted || (error instanceof DeviceFileTransferError && error.isLost);
            // A part of a new version lies in the place of the old one, which nobody could delete then.
            const isNew = async () => !(await this.files.getFile(target, '').then(Boolean, () => false));
            if (isLost && part.length && part.modified && (await isNew())) {
                this.parts.set(key, part);
            } else {
                await discard(part);
            }
            if (signal.aborted || (isLost && mayBeLeaving)) {
                throw new DeviceFileTransferError(DeviceFileTransferError.ABORT_ERR, source, target);
            }
            if (error instanceof DeviceFileError && error.code === DeviceFileError.QUOTA_EXCEEDED) {
                await Promise.all([...this.parts.values()].map(discard));
                this.parts.clear();
                throw failForRoom(error.message);
            }
            if (error instanceof DeviceFileError && part.length) {
                // Some phones close the app's files while they are locked, together with its connections.
                throw fail('core.platform.errorconnectionlost', 0);
            }
            throw error;
        }
    }

    async upload(
        fileUrl: string,
        url: string,
        options: DeviceUploadOptions = {},
        _trustAllHosts?: boolean,
    ): Promise<DeviceUploadResult> {
        const { signal } = (this.current = new AbortController());
        const aborted = () => new DeviceFileTransferError(DeviceFileTransferError.ABORT_ERR, fileUrl, url);
        const target = takeCredentials(url, options.headers);
        const entry = await this.files.getFile(fileUrl, '');
        const file = await entry.file();
        if (signal.aborted) {
            throw aborted();
        }

        const form = new FormData();
        for (const [name, value] of Object.entries(options.params ?? {})) {
            form.append(name, String(value));
        }
        const content = options.mimeType ? file.slice(0, file.size, options.mimeType) : file;
        form.append('file', content, options.fileName || entry.name);

        const isFollowed = await mayFollow(target, file.size);
        if (signal.aborted) {
            throw aborted();
        }

        return new Promise((resolve, reject) => {
            const request = openRequest(options.httpMethod?.toUpperCase() === 'PUT' ? 'PUT' : 'POST', target);
            if (isFollowed) {
                request.upload.onprogress = ({ lengthComputable, loaded, total }) =>
                    this.progressListener?.({ lengthComputable, loaded, total });
            }
            request.onload = () =>
                resolve({
                    bytesSent: file.size,
                    responseCode: request.status,
                    response: request.responseText,
                    url: request.responseURL,
                    headers: readHeaders(request.getAllResponseHeaders()),
                });
            request.onerror = () =>
                reject(
                    new DeviceFileTransferError(
                        -1,
                        fileUrl,
                        target.url,
                        request.status,
                        request.statusText,
                        undefined,
                        this.translate.instant('core.platform.errornoanswer'),
                    ),
                );
            request.onabort = () => reject(aborted());
            signal.addEventListener('abort', () => request.abort());
            request.send(form);
        });
    }

    abort(): void {
        this.current?.abort();
    }

    /** For small files, this takes as long as the way to the server and back. */
    private begin(target: string): FilePart {
        const writer = this.files.createWriter(target, '');
        writer.catch(() => undefined);

        return { writer, length: 0, total: 0, modified: null };
    }

    /**
     * Writes the answer as it comes. Gives false when the connection was lost before the end, and fails when the server ended early.
     *
     * @param checkWhole Is given the whole content of a small file before it is written.
     */
    private async receive(
        response: Response,
        part: FilePart,
        signal: AbortSignal,
        checkWhole: (content: Blob) => Promise<void>,
    ): Promise<boolean> {
        if (!part.length) {
            // The announced length is that of the packed answer. Other sites need not tell whether theirs is packed.
            const isPacked = !!response.headers.get('Content-Encoding');
            part.total = isPacked ? 0 : Number(response.headers.get('Content-Length')) || 0;
            part.modified = part.total ? response.headers.get('Last-Modified') : null;
        }
        const writer = await part.writer;
        const reader = response.body?.getReader();
        let block: Uint8Array<ArrayBuffer>[] = [];
        let blockLength = 0;
        let isBroken = false;

        for (let isDone = false; !isDone;) {
            const { done, value } = (await reader?.read().catch(() => {
                isBroken = true;

                return undefined;
            })) ?? { done: true, value: undefined };
            isDone = done;
            if (value) {
                block.push(value);
                blockLength += value.length;
            }
            const isWhole = done && !isBroken && !part.length;
            if (isWhole || blockLength >= blockSize || (done && blockLength)) {
                const content = new Blob(block);
                if (isWhole) {
                    await checkWhole(content);
                }
                if (blockLength) {
                    await writer.write(content);
                    part.length += blockLength;
                    block = [];
                    blockLength = 0;
                }
            }
            if (signal.aborted) {
                throw signal.reason;
            }
            const loaded = part.length + blockLength;
            this.progressListener?.({ lengthComputable: part.total >= loaded, loaded, total: part.total });
        }
        // Packing can make a small file longer, by a header and a little for each block.
        const packingMayAdd = 18 + part.length / 1000;
        if (!isBroken && part.length + packingMayAdd < part.total) {
            const { url, status } = response;
            const message = this.translate.instant('core.platform.errorincomplete');
            throw new DeviceFileTransferError(-1, url, '', status, undefined, undefined, message);
        }

        return !isBroken || (part.total > 0 && part.length === part.total);
    }
}

/** Whether an answer goes on where the part ends, in the same version of the file. */
function isRest({ status, headers }: Response, { length, total, modified }: FilePart): boolean {
    // Sites let other pages neither send "If-Range" unasked nor read "Content-Range".
    return (
        status === 206 && headers.get('Last-Modified') === modified && Number(headers.get('Content-Length')) === total - length
    );
}

async function discard({ writer }: FilePart): Promise<void> {
    await writer.then(
        (opened) => opened.abort(),
        () => undefined,
    );
}

function openRequest(method: string, { url, headers }: Target): XMLHttpRequest {
    const request = new XMLHttpRequest();
    request.open(method, url);
    for (const [name, value] of Object.entries(headers)) {
        // The browser sets these itself; the type must name the border between the parts of the form.
        if (!/^(connection|content-type)$/i.test(name)) {
            request.setRequestHeader(name, value);
        }
    }

    return request;
}

/**
 * Whether somebody may listen how far an upload is. The browser then first asks a server of another origin whether it may send the
 * file at all, and many servers refuse that question. So an empty form goes ahead of a large file, and small ones do without.
 */
async function mayFollow(target: Target, size: number): Promise<boolean> {
    if (new URL(target.url, location.href).origin === location.origin) {
        return true;
    }

    return (
        size >= largeUpload &&
        new Promise((resolve) => {
            const request = openRequest('POST', target);
            request.timeout = questionTimeout;
            request.upload.onprogress = () => undefined;
            request.onload = () => resolve(true);
            request.onerror = request.ontimeout = () => resolve(false);
            request.send(new FormData());
        })
    );
}

/** The user name and password in front of an address's host, if any. */
function getUrlCredentials(url: string): string | undefined {
    return /^https?:\/\/([^:@/?#]+(?::[^@/?#]*)?)@[^:/?#]+(?::\d+)?(?:[/?#]|$)/i.exec(url)?.[1];
}

/** Credentials in an address go into a header, as the browser refuses them in the address. */
function takeCredentials(url: string, headers: Record<string, string> = {}): Target {
    const credentials = getUrlCredentials(url);
    if (!credentials) {
        return { url, headers };
    }
    const bytes = new TextEncoder().encode(credentials);

    return {
        url: url.replace(`${credentials}@`, ''),
        headers: { ...headers, Authorization: `Basic ${btoa(String.fromCharCode(...bytes))}` },
    };
}

function readHeaders(text: string): Record<string, string> {
    const lines = text.split('\n').filter((line) => line.includes(':'));

    return Object.fromEntries(lines.map((line) => [line.slice(0, line.indexOf(':')), line.slice(line.indexOf(':') + 1).trim()]));
}

/** What a site sends in place of a file. */
interface SentError {
    error: string;
    errorcode: string;
}

const errorFields = ['error', 'errorcode', 'exception', 'message', 'stacktrace', 'debuginfo', 'reproductionlink'];

/** Extensions of pages, and of scripts that may make some. */
const PAGES = /^(?:\w*html?|xht|mht|php|aspx?|jsp|cgi)$/i;

/**
 * Whether the site itself wants a login for a file, as others do that give their reason in words. The account's key has opened what it opens,
 * so this user does not get the file. What a network shows before it lets people through is of another host.
 */
function isLoginInstead({ url }: Response, asked: string): boolean {
    const file = readSiteAddress(asked);
    const shown = file?.kind === 'file' ? readSiteAddress(url, file.siteUrl) : undefined;

    return shown?.kind === 'page' && shown.path === 'login/index.php';
}

/** Whether a page came in place of the file: networks that want a login first answer so to anything, and so do proxies. */
async function isPageInstead({ headers }: Response, url: string, content: Blob): Promise<boolean> {
    const { pathname, searchParams } = new URL(url, document.baseURI);
    const extension = /\.(\w+)$/.exec(searchParams.get('file') ?? pathname)?.[1];

    return (
        !!headers.get('Content-Type')?.startsWith('text/html') &&
        !!extension &&
        !PAGES.test(extension) &&
        /^\s*<(!doctype )?html/i.test(await content.slice(0, 1000).text())
    );
}

async function readSentError({ headers }: Response, content: Blob): Promise<SentError | undefined> {
    if (!headers.get('Content-Type')?.includes('json')) {
        return undefined;
    }
    const answer = parseJSON(await content.text()) as Partial<SentError> | null;
    const isError =
        !!answer &&
        typeof answer === 'object' &&
        typeof answer.error === 'string' &&
        typeof answer.errorcode === 'string' &&
        Object.keys(answer).every((name) => errorFields.includes(name));

    return isError ? (answer as SentError) : undefined;
}

function parseJSON(text: string): unknown {
    try {
        return JSON.parse(text);
    } catch {
        return text;
    }
}
