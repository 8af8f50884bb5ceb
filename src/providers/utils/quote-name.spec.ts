import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { quoteName } from './quote-name';
import { CoreTextUtilsProvider } from './text';

it.each([
    ['Amara Okafor', 'Amara Okafor'],
    ['محمد الأمين', 'محمد الأمين'],
    ['<b>Amara</b> &lt;3', 'Amara <3'],
    ['Amara<br><br>\n\n\u2003\u3164\u2800\u00a0on school.example', 'Amara on school.example'],
    ['\u202eamarA\u202c\u2067', 'amarA'],
    [`Amara ${'and '.repeat(99)}`, `Amara ${'and '.repeat(23)}…`.replace(' …', '…')],
    [' \u3164\n', ''],
    [undefined, ''],
])('a question says no more than the name of %j', (name, shown) => {
    TestBed.configureTestingModule({ providers: [provideTesting()] });
    const text = TestBed.inject(CoreTextUtilsProvider);
    expect(quoteName(name)).toBe(shown && `<bdi class="core-quoted">${text.escapeHTML(shown)}</bdi>`);
});
