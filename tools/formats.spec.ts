import { expect, it } from 'vitest';

import { mergeLanguages } from './lang.ts';

it('gives every language its own way of writing dates and numbers', () => {
    const tables = mergeLanguages();
    // A variant says only what its parent says otherwise.
    const find = (language: string, key: string): unknown =>
        tables[language][key] ?? tables[String(tables[language]['core.parentlanguage'])]?.[key];
    const texts = (language: string) =>
        ['strftimedaydatetime', 'strftimedatefullshort', 'strftimetime', 'decsep'].map((key) => find(language, `core.${key}`));

    expect(texts('de')).toEqual(['%A, %d. %B %Y um %H:%M', '%d.%m.%y', '%H:%M', ',']);
    expect(texts('en-us')).toEqual([expect.stringMatching(/^%A, %B %d, %Y.* %I:%M\s%p$/), '%m/%d/%y', expect.anything(), '.']);
    expect(texts('ja')).toEqual(['%Y年%b%d日%A %H:%M', '%y/%m/%d', '%H:%M', '.']);
    expect(texts('ko')[0]).toMatch(/^%Y년 %B %d일 %A %p\u00a0%I:%M$/);
    // What somebody wrote wins.
    expect(texts('en')).toEqual(['%A, %d %B %Y, %I:%M %p', '%d/%m/%y', '%I:%M %p', '.']);

    const rightToLeft = Object.keys(tables).filter((language) => tables[language]['core.thisdirection'] === 'rtl');
    expect(rightToLeft.sort()).toEqual(['ar', 'fa', 'he']);

    const codes = Object.values(tables).flatMap((table) => String(table['core.strftimedaydatetime']).match(/%[a-zA-Z]/g) ?? []);
    expect(new Set(codes)).toEqual(new Set(['%A', '%d', '%b', '%B', '%Y', '%H', '%I', '%M', '%p']));
});
