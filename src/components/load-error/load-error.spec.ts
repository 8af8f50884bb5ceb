import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';

import { CoreLoadErrorComponent } from './load-error';

@Component({
    template: '<core-load-error message="No answer" (retry)="$event(load())" />',
    imports: [CoreLoadErrorComponent],
})
class TestPage {
    readonly loads: PromiseWithResolvers<void>[] = [];

    load(): Promise<void> {
        this.loads.push(Promise.withResolvers<void>());

        return this.loads.at(-1)!.promise;
    }
}

it('tries again once at a time, and can do so after another failure', async () => {
    TestBed.configureTestingModule({ providers: provideTesting() });
    const fixture = TestBed.createComponent(TestPage);
    fixture.autoDetectChanges();
    await fixture.whenStable();
    const button = (fixture.nativeElement as HTMLElement).querySelector<HTMLElement & { disabled: boolean }>('ion-button')!;
    const { loads } = fixture.componentInstance;

    button.click();
    await vi.waitUntil(() => button.disabled);
    loads[0].reject(new Error());
    await vi.waitUntil(() => !button.disabled);
    button.click();
    expect(loads).toHaveLength(2);

    // A connection that comes while it is being tried is another chance, should that fail.
    window.dispatchEvent(new Event('online'));
    expect(loads).toHaveLength(2);
    loads[1].reject(new Error());
    await vi.waitUntil(() => loads.length === 3);
    loads[2].reject(new Error());
    await vi.waitUntil(() => !button.disabled);
    window.dispatchEvent(new Event('online'));
    expect(loads).toHaveLength(4);
});
