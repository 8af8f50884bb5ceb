/*
 * Runs `readFlag` over zeros, missing values and the empty string, a yes.
 */
import { readFlag } from './flag';

it.each([
    [0, false],
    ['0', false],
    ['false', false],
    [undefined, false],
    [1, true],
    ['', true],
])('takes %j for %j', (value, expected) => expect(readFlag(value)).toBe(expected));
