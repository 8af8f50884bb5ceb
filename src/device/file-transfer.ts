import { FileEntry } from './files';

export interface DeviceTransferProgress {
    lengthComputable: boolean;
    loaded: number;
    /** 0 when the length is not known. */
    total: number;
}

export interface DeviceDownloadOptions {
    headers?: Record<string, string>;
}

export interface DeviceUploadOptions {
    /** The name that the server is told; the file's own without it. */
    fileName?: string;
    fileKey?: string;
    mimeType?: string;
    headers?: Record<string, string>;
    /** "PUT" or "POST", the default. */
    httpMethod?: string;
    /** Form fields that go before the file. */
    params?: Record<string, string | number | boolean>;
    chunkedMode?: boolean;
}

export interface DeviceUploadResult {
    /** The size of the file. */
    bytesSent: number;
    responseCode: number;
    response: string;
    /** Where the answer came from, if that is known. */
    url?: string;
    headers: Record<string, string>;
}

/** A failed transfer. `message` can be shown to the user. */
export class DeviceFileTransferError extends Error {
    static readonly FILE_NOT_FOUND_ERR = 1;
    static readonly INVALID_URL_ERR = 2;
    static readonly CONNECTION_ERR = 3;
    static readonly ABORT_ERR = 4;
    static readonly NOT_MODIFIED_ERR = 5;

    constructor(
        readonly code: number,
        readonly source: string,
        readonly target: string,
        readonly http_status?: number,
        readonly body?: unknown,
        /** The device's own words for it. "EDQUOT" in them means that there was no room left. */
        readonly exception?: string,
        message = '',
    ) {
        super(message);
    }

    /** Whether nothing moved any more. */
    get isStalled(): boolean {
        return this.code === DeviceFileTransferError.CONNECTION_ERR;
    }

    /** Whether there was no room for the file. */
    get isForRoom(): boolean {
        return !!this.exception?.includes('EDQUOT');
    }

    /** Whether the connection was lost, or there was none. */
    get isLost(): boolean {
        return this.isStalled || this.http_status === 0;
    }
}

/** Carries one file at a time. */
export abstract class DeviceFileTransferObject {
    /** The listener takes the place of an earlier one. */
    abstract onProgress(listener: (progress: DeviceTransferProgress) => void): void;

    /** Downloads into a file of the app, given by its address or path. The file changes only when all of it has arrived. */
    abstract download(
        source: string,
        target: string,
        trustAllHosts?: boolean,
        options?: DeviceDownloadOptions,
    ): Promise<FileEntry>;

    /** Sends a file of the app as a form. Completes with the answer whatever its status. */
    abstract upload(
        fileUrl: string,
        url: string,
        options?: DeviceUploadOptions,
        trustAllHosts?: boolean,
    ): Promise<DeviceUploadResult>;

    /** Ends the transfer that is under way, which then fails with `ABORT_ERR`. */
    abstract abort(): void;
}

/** Carries files between the device and servers. */
export abstract class DeviceFileTransfer {
    abstract create(): DeviceFileTransferObject;
}
