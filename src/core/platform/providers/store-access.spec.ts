import { TestBed } from '@angular/core/testing';

import { CoreRouter } from '@core/mainmenu/providers/router';
import { DeviceAppWindow } from '@device/app-window';
import { provideTesting } from '@testing/providers';

import { STORE_CHANNEL, type StoreMessage } from '../classes/sqlite-messages';
import { CoreStoreAccess } from './store-access';

describe('Access to the stored data', () => {
    // What it looks for later would not find these stand-ins any more.
    beforeEach(() => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));

    afterEach(() => {
        vi.useRealTimers();
        vi.unstubAllGlobals();
    });

    it('needs no other tab where the browser blocks all that a page may store', async () => {
        const refuse = () => Promise.reject(new DOMException('', 'SecurityError'));
        vi.stubGlobal('navigator', { userAgent: '', language: 'en', locks: { request: refuse, query: refuse } });
        TestBed.configureTestingModule({ providers: provideTesting() });
        const access = TestBed.inject(CoreStoreAccess);
        access.connect({ take: () => Promise.resolve(false), release: () => Promise.resolve(true), isBusy: () => false });

        await vi.waitFor(() => expect(access.state()).toBe('here'));
    });

    it('loads the app again before it takes the data back from a later build', async () => {
        let held = Promise.resolve();
        const request = (_name: string, _options: object, hold: (lock: object) => Promise<void>) =>
            (held = held.then(() => hold({})));
        const locks = { request, query: () => Promise.resolve({}) };
        vi.stubGlobal('navigator', { userAgent: '', language: 'en', locks });
        const appWindow = { reloadOnce: vi.fn(() => true) };
        const router = { keepPlace: vi.fn() };
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: DeviceAppWindow, useValue: appWindow },
                { provide: CoreRouter, useValue: router },
            ],
        });
        const access = TestBed.inject(CoreStoreAccess);
        const take = vi.fn(() => Promise.resolve(true));
        access.connect({ take, release: () => Promise.resolve(true), isBusy: () => false });
        await vi.waitFor(() => expect(access.state()).toBe('here'));

        const other = new BroadcastChannel(STORE_CHANNEL);
        const say = (message: StoreMessage) => other.postMessage(message);
        say({ type: 'ask', build: 7 });
        say({ type: 'claim' });
        await vi.waitFor(() => expect(appWindow.reloadOnce).toHaveBeenCalledWith('Build', 7));
        await vi.waitFor(() => expect(router.keepPlace).toHaveBeenCalled());
        expect(take).toHaveBeenCalledTimes(1);
        other.close();
    });
});
