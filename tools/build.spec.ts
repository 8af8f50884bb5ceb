import { expect, it } from 'vitest';

import { isOrigin, sharesDomain } from './build.ts';

it.each([
    ['', '', true],
    ['https://*.school.example', 'https://app.school.example', true],
    ['https://*.packages.example', 'https://app.school.example', false],
    ['https://*.packages.co.uk', 'https://app.school.co.uk', false],
    ['https://packages.school.ac.uk', 'https://app.school.ac.uk', true],
])('tells whether packages at "%s" can set cookies for the app at "%s"', (packages, app, expected) => {
    expect(sharesDomain(packages, app)).toBe(expected);
});

it.each([
    ['https://*.packages.example', true],
    ['https://app.school.example/', false],
    ['https://app.school.example/learn', false],
    ['app.school.example', false],
])('knows whether "%s" can be an origin', (setting, expected) => {
    expect(isOrigin(setting)).toBe(expected);
});
