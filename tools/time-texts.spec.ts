import { expect, it } from 'vitest';

import { mergeLanguages } from './lang.ts';

it('says in every language but English how long something took, and how long ago it was', () => {
    const tables = mergeLanguages();

    expect(tables['de']['core.daysago']).toEqual({ one: 'vor {{$a}} Tag', other: 'vor {{$a}} Tagen' });
    expect(tables['cs']['core.numdays']).toEqual({ one: '{{$a}} den', few: '{{$a}} dny', other: '{{$a}} dnů' });
    expect(Object.keys(tables['ar']['core.numhours']).sort()).toEqual(['few', 'many', 'one', 'other', 'two', 'zero']);
    expect(tables['en']['core.daysago']).toBeUndefined();
    const incomplete = Object.entries(tables).filter(
        // A variant has those of its parent.
        ([code, table]) => !code.startsWith('en') && !table['core.parentlanguage'] && !hasForms(tables[code]['core.minutesago']),
    );
    expect(incomplete).toEqual([]);
});

const hasForms = (text: unknown) => typeof (text as { other?: unknown } | undefined)?.other === 'string';
