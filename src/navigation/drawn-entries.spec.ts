import { ApplicationRef, ChangeDetectionStrategy, Component, ErrorHandler, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { EVENT_MANAGER_PLUGINS } from '@angular/platform-browser';

import { provideTesting } from '@testing/providers';

import { CoreDrawnEntries } from './drawn-entries';

@Component({
    template: `
        <input type="checkbox" [checked]="isOn()" (change)="refuse()" />
        <form #form (change)="(0)">{{ isGone() && tell(form) }}</form>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
})
class Page {
    readonly isOn = signal(false);
    readonly isGone = signal(false);

    protected refuse(): void {
        this.isOn.set(true);
        queueMicrotask(() => this.isOn.set(false));
    }

    /** As browsers do of a field that goes before it was left. */
    protected tell(form: HTMLElement): void {
        form.dispatchEvent(new Event('change'));
    }
}

describe('What people enter', () => {
    it('is drawn before it is taken back, but not while something else is drawn', async () => {
        const handleError = vi.fn();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: EVENT_MANAGER_PLUGINS, useExisting: CoreDrawnEntries, multi: true },
                { provide: ErrorHandler, useValue: { handleError } },
            ],
        });
        const fixture = TestBed.createComponent(Page);
        TestBed.inject(ApplicationRef).attachView(fixture.componentRef.hostView);
        await fixture.whenStable();
        const box: HTMLInputElement = fixture.nativeElement.querySelector('input');
        box.click();
        await vi.waitUntil(() => !box.checked);

        fixture.componentInstance.isGone.set(true);
        await fixture.whenStable();
        expect(handleError).not.toHaveBeenCalled();
    });
});
