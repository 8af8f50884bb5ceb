import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreContentScreen } from '@navigation/screen';
import { CoreSiteSilence } from '@providers/site/silence';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWaitingWork } from '@providers/sync/waiting-work';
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

afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
});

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
    const open = () => {
        const fixture = TestBed.createComponent(TestPage);
        fixture.detectChanges();

        return fixture.componentInstance.loads;
    };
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

it('leaves a slow site in peace: ten idle minutes with three open errors and work that waits', async () => {
    vi.useFakeTimers();
    TestBed.configureTestingModule({ providers: provideTesting() });
    vi.spyOn(TestBed.inject(CoreSitesProvider), 'getLoggedInSitesIds').mockResolvedValue(['a']);
    const silence = TestBed.inject(CoreSiteSilence);
    let calls = 0;
    const ask = async () => {
        const answer = silence.ask('https://school.example', true, () => {
            calls++;

            return new Promise<void>((_, reject) => setTimeout(() => reject({ errorcode: 'dmlreadexception' }), 3000));
        });
        void silence.outlasts('https://school.example', answer);
        await answer;
    };
    const work = TestBed.inject(CoreWaitingWork);
    work.add({ syncWaiting: ask, findWaiting: async () => [], canSend: async () => false });
    work.watch();
    vi.spyOn(TestPage.prototype, 'load').mockImplementation(ask);
    const pages = [1, 2, 3].map(() => TestBed.createComponent(TestPage));
    pages.forEach((page) => page.autoDetectChanges());

    const counts: number[] = [];
    for (let minute = 0; minute < 10; minute++) {
        calls = 0;
        await vi.advanceTimersByTimeAsync(60_000);
        counts.push(calls);
    }
    expect(counts.reduce((sum, count) => sum + count)).toBeLessThan(60);
    expect(Math.max(...counts.slice(3))).toBeLessThan(6);

    // Nobody looks any more.
    const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    await vi.advanceTimersByTimeAsync(60_000);
    calls = 0;
    await vi.advanceTimersByTimeAsync(600_000);
    expect(calls).toBeLessThan(4);
    visibility.mockRestore();
    document.dispatchEvent(new Event('visibilitychange'));
    await vi.advanceTimersByTimeAsync(0);
    expect(calls).toBeGreaterThan(2);
});

it('asks for nothing again that the site refuses', async () => {
    vi.useFakeTimers();
    TestBed.configureTestingModule({ providers: provideTesting() });
    const silence = TestBed.inject(CoreSiteSilence);
    vi.spyOn(silence, 'isAnySilent').mockReturnValue(true);
    const screen = TestBed.runInInjectionContext(() => new CoreContentScreen(() => undefined));
    screen.showLoadError({ errorcode: 'nopermission', message: 'No answer' }, '');
    const fixture = TestBed.createComponent(TestPage);
    fixture.detectChanges();
    const { loads } = fixture.componentInstance;
    window.dispatchEvent(new Event('online'));
    silence.ended.next('');
    await vi.advanceTimersByTimeAsync(600_000);
    expect(loads).toHaveLength(0);
    screen.showLoadError(new Error('No answer'), '');
});
