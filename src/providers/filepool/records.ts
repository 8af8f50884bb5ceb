import type { CorePackageStatus } from '@singletons/constants';
import { DeviceTransferProgress } from '@device/file-transfer';
import { CoreWSExternalFile } from '@providers/ws/records';

/** The activity, or whatever else, that uses a file, and which one of its kind. Numeric texts count as numbers. */
export type CoreFilepoolComponentId = string | number;

export interface CoreFilepoolComponentLink {
    component: string;
    componentId: CoreFilepoolComponentId;
}

/** A file that several components use. */
export interface CoreFilepoolSharedFile {
    /** In bytes on the disk. */
    size: number;
    /** Their places in the list that was asked about. */
    owners: number[];
}

/** What is known of a file before it is downloaded. A file record of a web service will do. */
export type CoreFilepoolDownloadOptions = Pick<CoreWSExternalFile, 'timemodified' | 'isexternalfile' | 'repositorytype'> & {
    revision?: number;
};

/** A file that the pool holds for an account. */
export interface CoreFilepoolFileEntry {
    fileId: string;
    /** Where it was downloaded from. Holds a key of the account. */
    url: string;
    revision?: number | null;
    timemodified?: number | null;
    /** 1 when it must be fetched again although nothing tells that it changed. */
    stale: number;
    /** Milliseconds. */
    downloadTime: number;
    isexternalfile: number;
    repositorytype?: string | null;
    /** Relative to the app's data folder. */
    path: string;
    /** Without a dot; empty when there is none. */
    extension: string;
    /** JSON text of a list: further places of the same file, such as the folders of packages. */
    copies?: string | null;
    /** What it takes on the disk in all its places, in bytes. */
    size: number;
}

export interface CoreFilepoolLinksRecord extends CoreFilepoolComponentLink {
    fileId: string;
}

/** A file that waits for its download. */
export interface CoreFilepoolQueueEntry {
    siteId: string;
    fileId: string;
    url: string;
    /** Higher goes first. */
    priority: number;
    revision?: number;
    timemodified?: number;
    isexternalfile?: boolean;
    repositorytype?: string;
    /** Where somebody wants the file, besides anywhere in the pool. */
    paths: string[];
    links: CoreFilepoolComponentLink[];
    /** Milliseconds. */
    added: number;
    /** Whether it is only shown somewhere, so that it is forgotten with the app. */
    isUnasked?: boolean;
}

/** Everything that one component downloads for use without a network, under one component id. */
export interface CoreFilepoolPackageEntry {
    id: string;
    component: string;
    componentId: CoreFilepoolComponentId;
    status: CorePackageStatus;
    /** What the last change replaced. */
    previous?: CorePackageStatus | null;
    /** When the status was written, in milliseconds. */
    updated: number;
    /** When the last download started, in seconds. */
    downloadTime?: number | null;
    previousDownloadTime?: number | null;
    /** Whatever the owner wants to remember of what it downloaded. */
    extra?: string | null;
}

/** What there is of a file without asking the site. */
export interface CoreFilepoolCopy {
    /** Its local address. */
    url: string;
    /** Milliseconds. */
    storedAt: number;
    /** Whether the site is known to have a newer one. */
    isOld: boolean;
}

export type CoreFilepoolFileSummary = Pick<CoreFilepoolFileEntry, 'url' | 'path' | 'extension' | 'revision' | 'timemodified'>;

export const CoreFilepoolFileActions = {
    DOWNLOAD: 'download',
    DOWNLOADING: 'downloading',
    DELETED: 'deleted',
} as const;

export interface CoreFilepoolFileEventData {
    fileId: string;
    action: (typeof CoreFilepoolFileActions)[keyof typeof CoreFilepoolFileActions];
    /** Whether the download went well; absent for other actions. */
    success?: boolean;
}

/** Name of the event that tells what happens to one file. */
export type CoreFilepoolFileEventName = `CoreFilepoolFile:${string}`;

/** Data of `component_file_action`. */
export interface CoreFilepoolComponentFileEventData extends CoreFilepoolFileEventData, CoreFilepoolComponentLink {
    siteId: string;
}

export type CoreFilepoolProgressListener = (progress: DeviceTransferProgress) => void;

/** How far a package is. */
export interface CoreFilepoolPackageProgress {
    packageDownload: true;
    /** Bytes of all its files together. */
    loaded: number;
    /** What moved. */
    fileProgress: DeviceTransferProgress;
}

export type CoreFilepoolPackageProgressListener = (progress: CoreFilepoolPackageProgress) => void;

/** A file record with its address in `url` or `fileurl`. */
export type CoreFilepoolListedFile = CoreWSExternalFile;

/** What a caller knows of a file that it wants. */
export interface CoreFilepoolRequest {
    siteId: string;
    url: string;
    component?: string;
    componentId?: CoreFilepoolComponentId;
    timemodified?: number;
    revision?: number;
    options?: CoreFilepoolDownloadOptions;
    /** Where it is wanted; anywhere in the pool by default. */
    path?: string;
    onProgress?: CoreFilepoolProgressListener;
}

/** Which of the files that are shown are queued. */
export interface CoreFilepoolQueueRule {
    /** Whether only files that may be fetched without asking; the usual. */
    checkSize?: boolean;
    /** Whether also files of unknown size, on Wi-Fi. */
    downloadUnknown?: boolean;
    /** Whether none, since nobody has come to see them yet. */
    isUnseen?: boolean;
}
