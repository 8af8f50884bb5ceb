import { inject, NgModule } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { DeviceAppWindow } from '@device/app-window';
import { logIn, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { CoreEventsProvider } from './events';
import { CORE_FEATURES, CoreFeatures } from './features';
import { CoreSitesProvider } from './sites';

@NgModule()
class FeatureModule {
    static logins = 0;

    constructor() {
        inject(CoreEventsProvider).on(CoreEventsProvider.LOGIN, () => FeatureModule.logins++);
        void inject(CoreSitesProvider).registerSiteSchema({
            name: 'Feature',
            version: 1,
            tables: [{ name: 'feature', columns: [{ name: 'id', type: 'INTEGER' }] }],
        });
    }
}

@NgModule()
class BrokenModule {
    constructor() {
        throw new Error('Broken');
    }
}

describe('CoreFeatures', () => {
    beforeEach(() => vi.spyOn(console, 'error').mockReturnValue());

    it('has all features plugged in before the first account is there, once, though one is broken and they did not come at first', async () => {
        const fetch = vi.fn().mockRejectedValueOnce(new Error('No network')).mockResolvedValue([BrokenModule, FeatureModule]);
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: CORE_FEATURES, useValue: fetch }] });
        const school = await startDemoSite({ port: 0, quiet: true });

        const siteId = await logIn(school.url);
        await TestBed.inject(CoreFeatures).load();
        expect(fetch).toHaveBeenCalledTimes(2);
        expect(FeatureModule.logins).toBe(1);
        const db = await TestBed.inject(CoreSitesProvider).getSiteDb(siteId);
        await expect(db.countRecords('feature')).resolves.toBe(0);

        await school.close();
    });

    it('starts the app afresh when the server holds a newer build, once, and never while somebody is writing', async () => {
        vi.useFakeTimers();
        const fetch = vi.fn().mockRejectedValue(new Error('404'));
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: CORE_FEATURES, useValue: fetch }] });
        const reload = vi.spyOn(TestBed.inject(DeviceAppWindow), 'reload').mockReturnValue();
        const ask = vi.spyOn(window, 'fetch').mockRejectedValue(new Error('No network'));
        const form = document.body.appendChild(document.createElement('form'));
        form.innerHTML = '<input name="username" value="ann"><input name="password" type="password">';
        form.querySelector<HTMLElement>('[type=password]')!.focus();

        void TestBed.inject(CoreFeatures).load();
        await vi.advanceTimersByTimeAsync(5000);
        ask.mockImplementation(async () => new Response('{id:9,files:{}}'));
        await vi.advanceTimersByTimeAsync(5000);
        expect(reload).not.toHaveBeenCalled();

        form.remove();
        await vi.advanceTimersByTimeAsync(10000);
        expect(reload).toHaveBeenCalledOnce();
        vi.useRealTimers();
    });

    it('finds no newer build on a server that says nothing, or breaks off', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const features = TestBed.inject(CoreFeatures);
        const limit = new AbortController();
        vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal);
        const ask = vi
            .spyOn(window, 'fetch')
            .mockImplementation(
                (_address, options) =>
                    new Promise((_resolve, reject) =>
                        options?.signal?.addEventListener('abort', () => reject(new Error('Late'))),
                    ),
            );
        const offered = features.offerServersBuild();
        limit.abort();
        await expect(offered).resolves.toBe(false);

        ask.mockResolvedValue(new Response(new ReadableStream({ start: (body) => body.error(new Error('Cut')) })));
        await expect(features.offerServersBuild()).resolves.toBe(false);
    });

    it('tells the user, and tries no more, when a fresh start did not help', async () => {
        vi.useFakeTimers();
        const fetch = vi.fn().mockRejectedValue(new TypeError('x.y is not a function'));
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: CORE_FEATURES, useValue: fetch }] });
        const appWindow = TestBed.inject(DeviceAppWindow);
        vi.spyOn(appWindow, 'reloadOnce').mockReturnValue(false);
        const reload = vi.spyOn(appWindow, 'reload').mockReturnValue();
        vi.spyOn(window, 'fetch').mockImplementation(async () => new Response());

        void TestBed.inject(CoreFeatures).load();
        await vi.advanceTimersByTimeAsync(60_000);
        const alert = await TestBed.inject(TestOverlays).nextAlert();
        const tries = fetch.mock.calls.length;
        await vi.advanceTimersByTimeAsync(60_000);
        expect(fetch).toHaveBeenCalledTimes(tries);
        expect(reload).not.toHaveBeenCalled();

        await alert.press('core.ok');
        expect(reload).toHaveBeenCalledOnce();
    });
});
