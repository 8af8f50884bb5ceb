import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';

import { provideTesting } from '@testing/providers';

describe('Texts with a number', () => {
    it('take the form that the language has for it', () => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        const translate = TestBed.inject(TranslateService);
        const pages = { one: '{{$a.n}} page', other: '{{$a.n}} pages' };
        translate.setTranslation('en', { pages, words: { one: '{{$a}} word', other: '{{$a}} words' }, hello: 'Hi {{$a}}' });
        const forms = {
            zero: 'none',
            one: 'one',
            two: 'both',
            few: '{{$a.n}} few',
            many: '{{$a.n}} many',
            other: '{{$a.n}} other',
        };
        translate.setTranslation('ar', { pages: forms });
        translate.use('ar');
        const count = (n: number | string) => translate.instant('pages', { $a: { n } });
        expect([0, 1, 2, 3, '11', 100].map(count)).toEqual(['none', 'one', 'both', '3 few', '11 many', '100 other']);
        // What one language lacks is said in English, by the rules of English.
        expect([1, 2].map((n) => translate.instant('words', { $a: n }))).toEqual(['1 word', '2 words']);
        expect(translate.instant('hello', { $a: 1 })).toBe('Hi 1');

        // A site's own words stand for all forms.
        translate.setTranslation('ar', { pages: 'own {{$a.n}}' });
        expect(count(2)).toBe('own 2');
    });
});
