import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreSiteSilence } from '@providers/site/silence';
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

afterEach(() => vi.useRealTimers());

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
    window.dispatchEvent(new Event('online'));
    await vi.waitUntil(() => loads.length === 4);
});

it('asks a silent site again by itself, ever more seldom, and nobody for an error of another kind', async () => {
    vi.useFakeTimers();
    TestBed.configureTestingModule({ providers: provideTesting() });
    const isSilent = vi.spyOn(TestBed.inject(CoreSiteSilence), 'isAnySilent').mockReturnValue(false);
    const open = () => TestBed.createComponent(TestPage).componentInstance.loads;
    const refused = open();
    isSilent.mockReturnValue(true);
    const silent = open();
    const minute = 60_000;
    const counts: number[] = [];
    for (let passed = 0; passed < 4; passed++) {
        await vi.advanceTimersByTimeAsync(minute);
        counts.push(silent.length);
    }
    expect(refused).toHaveLength(0);
    expect(counts[0]).toBeGreaterThan(1);
    expect(counts.at(-1)).toBeGreaterThan(counts[0]);
    expect(counts.at(-1)).toBeLessThan(8);
});
