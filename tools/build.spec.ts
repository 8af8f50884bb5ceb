import { expect, it } from 'vitest';

import { sharesDomain } from './build.ts';

it.each([
    ['', '', true],
    ['https://*.school.example', 'https://app.school.example', true],
    ['https://*.packages.example', 'https://app.school.example', false],
    ['https://*.packages.co.uk', 'https://app.school.co.uk', false],
    ['https://packages.school.ac.uk', 'https://app.school.ac.uk', true],
])('tells whether packages at "%s" can set cookies for the app at "%s"', (packages, app, expected) => {
    expect(sharesDomain(packages, app)).toBe(expected);
});
