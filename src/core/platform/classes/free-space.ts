import { promiseWorks } from '@providers/utils/promises';

/** How exact the answer is, in bytes: nobody needs to know the last megabytes. */
const PRECISION = 8 * 1024 * 1024;

/** The longest file that is tried: private windows keep files in memory, where a longer one would freeze the device. */
const LONGEST_TRY = 256 * 1024 * 1024;

/**
 * How many bytes can be stored. What a browser says of it is made up, so that sites cannot tell devices apart; but it refuses at once
 * to make a file longer than the disk allows. Beyond the longest one that is tried its word is taken.
 *
 * @param promised What the browser says.
 * @param resize Makes a file that long. Fails when there is no room.
 */
export async function findFreeSpace(promised: number, resize: (size: number) => Promise<void>): Promise<number> {
    const fits = (size: number) => promiseWorks(resize(size));
    const longest = Math.min(promised, LONGEST_TRY);
    if (await fits(longest)) {
        return promised;
    }

    let free = 0;
    for (let tooMuch = longest; tooMuch - free > PRECISION;) {
        const middle = Math.floor((free + tooMuch) / 2);
        if (await fits(middle)) {
            free = middle;
        } else {
            tooMuch = middle;
        }
    }

    return free;
}
