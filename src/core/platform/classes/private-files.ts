/**
 * Opens the browser's private file system. Folders and files that were found before lead nowhere once the browser has ended the process
 * that stores them, as that of iPhones may while the phone is locked. The first question to the new one may fail.
 */
export async function openPrivateFiles(): Promise<FileSystemDirectoryHandle> {
    // The database engine is shown something else in this place.
    const open = () => StorageManager.prototype.getDirectory.call(navigator.storage);
    try {
        return await open();
    } catch {
        return open();
    }
}
