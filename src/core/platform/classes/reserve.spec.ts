/*
 * Leads one reserve through its life, from half made to full, given up, refilled and empty. A set
 * of names plays the folder, and room is the number of pieces that the device bears.
 */
import { CoreReserve } from './reserve';

describe('the reserve for a full device', () => {
    it('says that a device is full only if some of it was given up', async () => {
        const pieces = new Set<string>();
        let room = Infinity;
        const folder = {
            async *keys() {
                yield* [...pieces];
            },
            getFileHandle: async (name: string) => ({
                createSyncAccessHandle: async () => ({
                    write(data: Uint8Array) {
                        // Fails before the name is added, as a piece counts once it is written.
                        // The reserve then tries to remove it, and must still report this error,
                        // not the missing file.
                        if (pieces.size >= room) {
                            throw new DOMException('Full', 'QuotaExceededError');
                        }
                        pieces.add(name);

                        // Fewer bytes than were handed over would be taken for a full device.
                        return data.length;
                    },
                    close: () => undefined,
                }),
            }),
            removeEntry: async (name: string) => {
                if (!pieces.delete(name)) {
                    throw new DOMException('Missing', 'NotFoundError');
                }
            },
        };
        const root = { getDirectoryHandle: async () => folder } as unknown as FileSystemDirectoryHandle;
        const reserve = new CoreReserve(async () => root);

        // The app was closed while it was being made.
        ['0', '1', '2'].forEach((name) => pieces.add(name));
        // Piece '0' is there, and that alone decides.
        expect(await reserve.isWhole()).toBe(true);
        expect([await reserve.fill(), pieces.size, await reserve.isWhole()]).toEqual([true, 8, true]);

        // Names go in sorted order, so '0' is the first to go and '1' now leads.
        expect([await reserve.giveUp(), pieces.size, await reserve.isWhole()]).toEqual([true, 7, false]);
        room = 7;
        // Seven pieces fill the room, so making '0' again fails.
        expect([await reserve.fill(), pieces.size, await reserve.isWhole()]).toEqual([false, 7, false]);
        room = Infinity;
        // Makes '0' and, for a moment, a ninth piece '8', whose removal leaves eight.
        expect([await reserve.fill(), pieces.size, await reserve.isWhole()]).toEqual([true, 8, true]);

        for (let left = 8; left > 0; left--) {
            expect(await reserve.giveUp()).toBe(true);
        }
        // The empty folder is still there, so the reserve is not whole; a missing folder would
        // count as whole.
        expect([await reserve.giveUp(), await reserve.isWhole()]).toEqual([false, false]);
    });
});
