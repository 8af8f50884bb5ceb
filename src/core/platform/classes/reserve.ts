import { whenFree } from './sqlite-stores';

/** What only workers know of a file. */
interface SyncFile {
    createSyncAccessHandle(): Promise<{ write(data: Uint8Array): number; close(): void }>;
}

const FOLDER = '.quenlark-reserve';
const PIECES = 8;
/** In bytes. */
const PIECE_SIZE = 1_000_000;

/**
 * Room that is kept for the time when the device has no other: for what people write, and for deletions, which take some too. It is
 * given up piece by piece, so that nobody else finds much of it, be it a download or another app.
 */
export class CoreReserve {
    constructor(private readonly openRoot: () => Promise<FileSystemDirectoryHandle>) {}

    /** Whether nothing of it was given up. One that is not there yet, or was being made when the app was closed, says nothing. */
    async isWhole(): Promise<boolean> {
        try {
            const [first] = await listNames(await (await this.openRoot()).getDirectoryHandle(FOLDER));

            return first === '0';
        } catch {
            return true;
        }
    }

    /** Gives whether there was anything left to give up. The piece that is made first goes first. */
    async giveUp(): Promise<boolean> {
        try {
            const folder = await (await this.openRoot()).getDirectoryHandle(FOLDER);
            for (const name of await listNames(folder)) {
                // One that is being made just now cannot go.
                const isGone = await folder.removeEntry(name).then(
                    () => true,
                    () => false,
                );
                if (isGone) {
                    return true;
                }
            }
        } catch {
            // There is none.
        }

        return false;
    }

    /** Makes what is missing, and gives whether there is room for more. */
    async fill(): Promise<boolean> {
        try {
            const folder = await (await this.openRoot()).getDirectoryHandle(FOLDER, { create: true });
            const names = await listNames(folder);
            // Only trying tells: the free space that browsers name is made up.
            for (let place = 0; place <= PIECES; place++) {
                if (!names.includes(String(place))) {
                    await addPiece(folder, String(place));
                }
            }
            await folder.removeEntry(String(PIECES));

            return true;
        } catch (error) {
            // Where the browser has another reason, the databases may have all the room they want.
            return (error as Error).name !== 'QuotaExceededError';
        }
    }
}

async function listNames(folder: FileSystemDirectoryHandle): Promise<string[]> {
    const names: string[] = [];
    for await (const name of folder.keys()) {
        names.push(name);
    }

    return names.sort();
}

async function addPiece(folder: FileSystemDirectoryHandle, name: string): Promise<void> {
    try {
        const file = await folder.getFileHandle(name, { create: true });
        const access = await whenFree(() => (file as unknown as SyncFile).createSyncAccessHandle());
        let written: number;
        try {
            written = access.write(new Uint8Array(PIECE_SIZE));
        } finally {
            access.close();
        }
        if (written !== PIECE_SIZE) {
            throw new DOMException('There is no room.', 'QuotaExceededError');
        }
    } catch (error) {
        await folder.removeEntry(name).catch(() => undefined);
        throw error;
    }
}
