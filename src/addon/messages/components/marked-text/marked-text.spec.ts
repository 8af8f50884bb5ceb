import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { AddonMessagesMarkedTextComponent } from './marked-text';

describe('What was searched for in a message', () => {
    it.each([
        ['is found in capitals', 'A Tide table', 'tide', ['A ', 'Tide', ' table']],
        ['stands behind letters that grow when they are small', 'İİİ tide', 'TIDE', ['İİİ ', 'tide', '']],
        ['is no pattern', 'Why? (a.b)', '(A.B)', ['Why? ', '(a.b)', '']],
        ['stands behind whole emoji', `${'🌊'.repeat(12)} tide`, 'tide', [`…${'🌊'.repeat(11)} `, 'tide', '']],
        ['is missing', 'Ebb', 'tide', ['Ebb']],
    ])('%s', (_name, text, searched, expected) => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const fixture = TestBed.createComponent(AddonMessagesMarkedTextComponent);
        fixture.componentRef.setInput('text', text);
        fixture.componentRef.setInput('searched', searched);
        fixture.detectChanges();
        const parts = [...(fixture.nativeElement as HTMLElement).querySelectorAll('span, mark')];

        expect(parts.map(({ textContent }) => textContent)).toEqual(expected);
        expect(parts.findIndex(({ tagName }) => tagName === 'MARK')).toBe(expected.length > 1 ? 1 : -1);
    });
});
