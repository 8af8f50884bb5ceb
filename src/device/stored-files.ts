import { CoreConfigConstants } from '@configconstants';

/** The address under which stored files can be loaded. It ends in "/". */
export function storedFilesBase(): string {
    return new URL(CoreConfigConstants.storedfilesprefix, document.baseURI).href;
}

/** Whether an address leads to a file that is stored on the device, and not to a server. */
export function isStoredFileUrl(url: string): boolean {
    return url.startsWith(storedFilesBase());
}
