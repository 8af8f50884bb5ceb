import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreCoursesFilterComponent } from './filter';

it('The filter of courses is left with a key that does not only end a word, as in Japanese', () => {
    TestBed.configureTestingModule({ providers: [provideTesting()] });
    const fixture = TestBed.createComponent(CoreCoursesFilterComponent);
    document.body.append(fixture.nativeElement);
    fixture.detectChanges();
    fixture.componentInstance.focus();
    const field = document.activeElement!;
    const press = (isComposing: boolean) => field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing }));

    expect(field.tagName).toBe('INPUT');
    press(true);
    expect(document.activeElement).toBe(field);
    press(false);
    expect(document.activeElement).not.toBe(field);
});
