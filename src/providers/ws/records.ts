import { DeviceTransferProgress } from '@device/file-transfer';
import { FileEntry } from '@device/files';

/** A warning beside an answer: something that the site did not do, or did not show. */
export interface CoreWSExternalWarning {
    item?: string;
    itemid?: number;
    /** A code that stays the same in every language. */
    warningcode: string;
    message: string;
}

/** A file as the answers of all activities describe it. */
export interface CoreWSExternalFile {
    filename?: string;
    filepath?: string;
    filesize?: number;
    fileurl?: string;
    /** Address under which some answers give the file in place of `fileurl`. */
    url?: string;
    timemodified?: number;
    mimetype?: string;
    /** Whether the file comes from an external repository. */
    isexternalfile?: boolean | number;
    repositorytype?: string;
}

/** A list argument that is sent in several requests. */
export interface CoreWSPreSetsSplitRequest {
    /** Name of the list argument. */
    param: string;
    /** The most elements sent in one request. */
    maxLength: number;
    /** Merges the next answer into what was merged before. By default the lists in both answers are joined by name. */
    combineCallback?(accumulated: unknown, next: unknown): unknown;
}

export type CoreWSTypeExpected = 'object' | 'number' | 'boolean' | 'string';

/** How one call is sent, and what its answer must be. */
export interface CoreWSPreSets {
    siteUrl: string;
    wsToken: string;
    /** A list counts as an object. */
    typeExpected?: CoreWSTypeExpected;
    /** Whether an empty answer is an error. True by default; when false it becomes an empty record. */
    responseExpected?: boolean;
    /** Whether a blocking call leaves out the characters that the site cannot store. */
    cleanUnicode?: boolean;
    splitRequest?: CoreWSPreSetsSplitRequest;
    /** Whether it is there to change something, and not to read. */
    isChange?: boolean;
    /** Whether a site takes it only for a short time: then it has to fail while there is time to send it again. */
    isUrgent?: boolean;
    /** Hears the date of the answer, if the site lets the app read it, and when the device had asked. */
    noteDate?(date: string | null, sentAt: number): void;
}

/** How a call without a token is sent. */
export interface CoreWSAjaxPreSets {
    siteUrl: string;
    responseExpected?: boolean;
    /** Whether to use the endpoint that needs no login. */
    noLogin?: boolean;
    /** Whether to send the call as a GET request, which only the endpoint without login takes. */
    useGet?: boolean;
}

export interface CoreWSHttpRequestOptions {
    method: 'get' | 'post' | 'head';
    /** The body of a POST: a record is sent as form fields, or as JSON text with the serializer "json". */
    data?: unknown;
    params?: Record<string, string | number | boolean>;
    headers?: Record<string, string>;
    /** "json" by default. */
    responseType?: 'json' | 'text';
    serializer?: 'json';
    /** For how many milliseconds nothing may arrive; 0 means no limit. By default as for all requests. */
    timeout?: number;
}

export interface CoreWSFileUploadOptions {
    /** The name that the site stores. */
    fileName?: string;
    /** The folder that it gets there, from "/" to "/"; "/" by default. */
    filePath?: string;
    mimeType?: string;
    /** "draft" by default. */
    fileArea?: string;
    /** The draft area to add to; 0, the default, makes a new one. */
    itemId?: number;
}

/** What the site says about a file that it took. */
export interface CoreWSUploadFileResult {
    component: string;
    context: string;
    userid: string;
    filearea: string;
    filename: string;
    filepath: string;
    /** The draft area that holds the file; give it to the next upload into the same area. */
    itemid: number;
    license: string;
    author: string;
    source: string;
}

/** Called while a file travels. */
export type CoreWSProgressListener = (progress: DeviceTransferProgress) => void;

/** A file that was downloaded. */
export type CoreWSDownloadedFileEntry = FileEntry & {
    /** Empty when there is none. */
    extension: string;
    /** Where the file is: another path than the one asked for when the server knew its type better. */
    path: string;
};

/** What a blocking call returns in place of an answer. */
export interface CoreWSErrorResponse {
    error: true;
    message: string;
}
