import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreSearchBoxComponent } from './search-box';

describe('A search', () => {
    it.each([
        ['数学', true],
        ['か', true],
        ['수학', true],
        ['ab', false],
        ['abc', true],
        ['Smith ', true],
        ['ab ', false],
    ])('for "%s" is made: %s', async (text, isMade) => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const fixture = TestBed.createComponent(CoreSearchBoxComponent);
        const searched: string[] = [];
        fixture.componentInstance.onSubmit.subscribe((found) => searched.push(found));
        fixture.autoDetectChanges();
        const root: HTMLElement = fixture.nativeElement;
        root.querySelector('input')!.value = text;
        root.querySelector('input')!.dispatchEvent(new Event('input'));
        root.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }));

        expect(searched).toEqual(isMade ? [text.trim()] : []);
    });
});
