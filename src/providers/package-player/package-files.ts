import { DeviceFiles } from '@device/files';
import { storedFilesBase } from '@device/stored-files';

/** Folders down to the name of a package or a single page: sites/ACCOUNT/filepool/NAME. */
const ROOT_DEPTH = 4;

/** Where the files of a package come from. Nothing else can be read through it. */
export interface CorePackageFiles {
    /** Tells it from all other packages, of this account and of others. */
    readonly id: string;
    /** The account that it belongs to. */
    readonly siteId: string;
    /** The page to begin with, as an address relative to the package. */
    readonly start: string;
    /** The package itself, if it is stored as one file that holds all that is asked for. */
    getArchive(): Promise<File | undefined>;
    /** @param path As plain text; whatever a package may ask for. */
    find(path: string): Promise<Blob | null>;
}

/** What plays together in the account's folder: the folder of a package, an archive, or one page. */
export class PackageFiles implements CorePackageFiles {
    readonly id: string;
    readonly siteId: string;
    readonly start: string;
    private readonly root: string;
    private readonly isSinglePage: boolean;

    /** @param url A page's address below `storedFilesBase()`. */
    constructor(
        url: string,
        private readonly files: DeviceFiles,
    ) {
        const [, path, query] = /^([^?#]*)(.*)$/.exec(url.slice(storedFilesBase().length))!;
        const names = path.split('/');
        this.isSinglePage = names.length <= ROOT_DEPTH;
        this.id = names.slice(0, ROOT_DEPTH).join('/');
        this.siteId = names[1];
        const depth = this.isSinglePage ? names.length - 1 : ROOT_DEPTH;
        this.root = storedFilesBase() + names.slice(0, depth).join('/');
        this.start = names.slice(depth).join('/') + query;
    }

    async getArchive(): Promise<File | undefined> {
        return this.isSinglePage
            ? undefined
            : this.files.getFile(this.root, '').then(
                  (entry) => entry.file(),
                  () => undefined,
              );
    }

    /** A path that leads out of the package finds nothing. */
    async find(path: string): Promise<File | null> {
        if (this.isSinglePage && path !== decodeURIComponent(this.start.replace(/[?#].*/, ''))) {
            return null;
        }

        return this.files.getFile(this.root, path).then(
            (entry) => entry.file(),
            () => null,
        );
    }
}
