import { findFreeSpace } from './free-space';

const MB = 1024 * 1024;

describe('free space', () => {
    it.each([
        [1000, 5000, 1000],
        [10000, 232, 232],
        [10000, 3, 0],
        [0, 0, 0],
    ])('is what fits of %i promised megabytes on a disk with %i', async (promised, real, expected) => {
        const free = await findFreeSpace(promised * MB, async (size) => {
            expect(size, 'as private windows keep files in memory').toBeLessThanOrEqual(256 * MB);
            if (size > real * MB) {
                throw new Error('full');
            }
        });
        expect(free).toBeLessThanOrEqual(real * MB);
        expect(Math.abs(free / MB - expected)).toBeLessThanOrEqual(8);
    });
});
