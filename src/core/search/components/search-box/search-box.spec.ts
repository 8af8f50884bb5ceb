import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreSearchHistoryItem, CoreSearchHistoryProvider } from '../../providers/search-history';
import { CoreSearchBoxComponent } from './search-box';

describe('A search', () => {
    /** Where somebody has searched before. */
    const createUsed = (): HTMLElement => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const earlier = { searchedtext: 'crabs' } as CoreSearchHistoryItem;
        vi.spyOn(TestBed.inject(CoreSearchHistoryProvider), 'getSearchHistory').mockResolvedValue([earlier]);
        const fixture = TestBed.createComponent(CoreSearchBoxComponent);
        fixture.componentRef.setInput('searchArea', 'area');
        fixture.autoDetectChanges();

        return fixture.nativeElement;
    };

    it('is not covered by earlier ones when the focus comes back to it, only when somebody uses the field again', async () => {
        const root = createUsed();
        const input = root.querySelector('input')!;
        const hasEarlier = () => !!root.querySelector('ion-item');
        root.dispatchEvent(new Event('focusin'));
        await vi.waitUntil(hasEarlier);
        for (const event of ['input', 'click']) {
            input.value = 'whelk';
            input.dispatchEvent(new Event('input'));
            root.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }));
            await vi.waitUntil(() => !hasEarlier());
            root.dispatchEvent(new Event('focusin'));
            await new Promise((resolve) => setTimeout(resolve));
            expect(hasEarlier()).toBe(false);
            input.dispatchEvent(new Event(event));
            await vi.waitUntil(hasEarlier);
        }
    });

    it('leaves the focus in the field while an earlier one is clicked, or Safari would close the list before', async () => {
        const root = createUsed();
        root.dispatchEvent(new Event('focusin'));
        await vi.waitUntil(() => root.querySelector('ion-item'));
        const press = new Event('mousedown', { bubbles: true, cancelable: true });
        root.querySelector('ion-item')!.dispatchEvent(press);
        expect(press.defaultPrevented).toBe(true);
    });

    it.each([
        ['数学', true],
        ['か', true],
        ['수학', true],
        ['ab', false],
        ['abc', true],
        ['Smith ', true],
        ['ab ', false],
        ['İzmir', true, 'izmir'],
    ])('for "%s" is made: %s', async (text, isMade, kept = text.trim().toLowerCase()) => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const remember = vi.spyOn(TestBed.inject(CoreSearchHistoryProvider), 'insertOrUpdateSearchText').mockResolvedValue();
        const fixture = TestBed.createComponent(CoreSearchBoxComponent);
        fixture.componentRef.setInput('searchArea', 'area');
        const searched: string[] = [];
        fixture.componentInstance.onSubmit.subscribe((found) => searched.push(found));
        fixture.autoDetectChanges();
        const root: HTMLElement = fixture.nativeElement;
        root.querySelector('input')!.value = text;
        root.querySelector('input')!.dispatchEvent(new Event('input'));
        root.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }));

        expect(searched).toEqual(isMade ? [text.trim()] : []);
        expect(remember.mock.calls.map(([, remembered]) => remembered)).toEqual(isMade ? [kept] : []);
    });
});
