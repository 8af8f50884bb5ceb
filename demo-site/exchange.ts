import type { IncomingMessage, ServerResponse } from 'node:http';

import { decodeForm, decodeMultipart, type FormRecord, type UploadedPart } from './forms.ts';

const largestBody = 200 * 1024 * 1024;

/** What was received. Passwords, tokens and keys are left out. */
export interface ReceivedRequest {
    method: string;
    path: string;
    /** The functions called: one, or those of a batch. Empty for a request that calls none. */
    functions: string[];
    batched: boolean;
    params: unknown[];
    /** 0 while there is no answer, and when the connection broke. */
    status: number;
}

/** One HTTP request and its answer. */
export class Exchange {
    readonly request: IncomingMessage;
    readonly response: ServerResponse;
    readonly method: string;
    /** The site's own address, as this request reached it. */
    readonly siteUrl: string;
    readonly path: string;
    readonly query: URLSearchParams;
    /** The entry of this request in the list that tests read; the endpoint fills it in. */
    readonly received: ReceivedRequest;
    private read?: Promise<Buffer>;

    constructor(request: IncomingMessage, response: ServerResponse, siteUrl: string) {
        const url = new URL(request.url ?? '/', 'http://site');
        this.request = request;
        this.response = response;
        this.method = request.method ?? 'GET';
        this.siteUrl = siteUrl;
        // As servers do, it finds a script also if letters of its name are escaped.
        this.path = url.pathname.replace(/\/{2,}/g, '/').replace(/^.*?\.php/, (script) => decodeURIComponent(script));
        this.query = url.searchParams;
        this.received = {
            method: this.method,
            // The key in such an address opens the files of its owner.
            path: this.path.replace(/(\/tokenpluginfile\.php\/)[^/]+/, '$1***'),
            functions: [],
            batched: false,
            params: [],
            status: 0,
        };
    }

    body(): Promise<Buffer> {
        this.read ??= new Promise((resolve, reject) => {
            const chunks: Buffer[] = [];
            let size = 0;
            this.request.on('data', (chunk: Buffer) => {
                size += chunk.length;
                if (size > largestBody) {
                    reject(new Error('The request is too large.'));
                    this.request.destroy();
                }
                chunks.push(chunk);
            });
            this.request.on('end', () => resolve(Buffer.concat(chunks)));
            this.request.on('error', reject);
        });

        return this.read;
    }

    async parts(): Promise<UploadedPart[]> {
        return decodeMultipart(await this.body(), this.request.headers['content-type'] ?? '');
    }

    /** The fields of the address and of the body; those of the body win. */
    async form(): Promise<FormRecord> {
        const form = decodeForm(this.query.toString());
        const type = this.request.headers['content-type'] ?? '';
        if (type.startsWith('multipart/form-data')) {
            for (const part of await this.parts()) {
                if (part.filename === undefined) {
                    form[part.name] = part.content.toString('utf8');
                }
            }
        } else {
            Object.assign(form, decodeForm((await this.body()).toString('utf8')));
        }

        return form;
    }

    cookie(name: string): string | undefined {
        const pairs = (this.request.headers.cookie ?? '').split(/;\s*/).map((pair) => pair.split('='));

        return pairs.find(([key]) => key === name)?.[1];
    }

    send(status: number, type: string, content: string | Buffer, headers: Record<string, string | string[]> = {}): void {
        const body = typeof content === 'string' ? Buffer.from(content) : content;
        this.received.status = status;
        this.response.writeHead(status, { 'Content-Type': type, 'Content-Length': String(body.length), ...headers });
        this.response.end(this.method === 'HEAD' ? undefined : body);
    }

    json(value: unknown, status = 200): void {
        this.send(status, 'application/json; charset=utf-8', JSON.stringify(value) ?? 'null', { 'Cache-Control': 'no-store' });
    }

    html(content: string, status = 200, headers: Record<string, string | string[]> = {}): void {
        this.send(status, 'text/html; charset=utf-8', content, { 'Cache-Control': 'no-store', ...headers });
    }

    redirect(to: string, headers: Record<string, string | string[]> = {}): void {
        this.received.status = 303;
        this.response.writeHead(303, { Location: to, ...headers });
        this.response.end();
    }
}
