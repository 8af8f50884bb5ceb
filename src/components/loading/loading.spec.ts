import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreEventsProvider } from '@providers/events';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreLoadingComponent } from './loading';

@Component({
    selector: 'core-test-host',
    template: '<core-loading [hideUntil]="loaded()"><b>content</b></core-loading><core-loading message="Other" />',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreLoadingComponent],
})
class HostComponent {
    readonly loaded = signal<unknown>(false);
}

describe('CoreLoadingComponent', () => {
    it('shows its content when it is there, and says so', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        useTexts();
        const told = vi.fn();
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.CORE_LOADING_CHANGED, told);
        const fixture = TestBed.createComponent(HostComponent);
        const settle = async () => {
            fixture.detectChanges();
            await new Promise((resolve) => setTimeout(resolve));
        };
        await settle();
        const [loading, other] = fixture.nativeElement.querySelectorAll('core-loading') as HTMLElement[];
        expect(loading.textContent.trim()).toBe('Loading');
        expect(other.textContent.trim()).toBe('Other');

        fixture.componentInstance.loaded.set(5);
        await settle();
        const content = loading.querySelector('.core-loading-content')!;
        expect(loading.querySelector('b')?.textContent).toBe('content');
        expect(loading.classList).toContain('core-loading-loaded');
        expect(content.getAttribute('aria-busy')).toBe('false');

        fixture.componentInstance.loaded.set(true);
        fixture.detectChanges();
        fixture.componentInstance.loaded.set(false);
        await settle();
        expect(loading.querySelector('b')).toBeNull();
        // The last two changes are both told as things stand then.
        expect(told.mock.calls.map(([data]) => data)).toEqual([
            { loaded: false, uniqueId: content.id },
            { loaded: true, uniqueId: content.id },
            { loaded: false, uniqueId: content.id },
            { loaded: false, uniqueId: content.id },
        ]);
    });
});
