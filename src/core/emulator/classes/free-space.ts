/** How exact the answer is, in bytes: nobody needs to know the last megabytes. */
const PRECISION = 8 * 1024 * 1024;

/**
 * How many bytes can be stored. What a browser says of it is made up, so that sites cannot tell devices apart; but it refuses at once
 * to make a file longer than the disk allows, which costs neither time nor space.
 *
 * @param promised What the browser says.
 * @param resize Makes a file that long. Fails when there is no room.
 */
export async function findFreeSpace(promised: number, resize: (size: number) => Promise<void>): Promise<number> {
    const fits = (size: number) =>
        resize(size).then(
            () => true,
            () => false,
        );
    if (await fits(promised)) {
        return promised;
    }

    let free = 0;
    for (let tooMuch = promised; tooMuch - free > PRECISION;) {
        const middle = Math.floor((free + tooMuch) / 2);
        if (await fits(middle)) {
            free = middle;
        } else {
            tooMuch = middle;
        }
    }

    return free;
}
