import { TestBed } from '@angular/core/testing';

import { DeviceAppWindow } from '@device/app-window';

import { AppWorker } from './app-worker';

describe('the service worker', () => {
    afterEach(() => {
        vi.useRealTimers();
        vi.unstubAllGlobals();
    });

    it('hands out addresses only when it answers for them, however long a busy phone takes', async () => {
        vi.useFakeTimers();
        const workers = Object.assign(new EventTarget(), {
            register: () => Promise.resolve(),
            ready: Promise.resolve({ active: { postMessage: vi.fn() } }),
        });
        vi.stubGlobal('navigator', { serviceWorker: workers });
        TestBed.configureTestingModule({ providers: [{ provide: DeviceAppWindow, useValue: {} }] });
        const worker = TestBed.inject(AppWorker);
        let isInControl = false;
        worker.start();
        void worker.inControl().then(() => (isInControl = true));

        await vi.advanceTimersByTimeAsync(4900);
        expect(isInControl).toBe(false);

        workers.dispatchEvent(new Event('controllerchange'));
        await vi.advanceTimersByTimeAsync(0);
        expect(isInControl).toBe(true);
    });

    it('holds nobody up where it cannot take control', async () => {
        vi.useFakeTimers();
        const workers = Object.assign(new EventTarget(), { register: () => Promise.reject(new Error('refused')) });
        vi.stubGlobal('navigator', { serviceWorker: workers });
        vi.spyOn(console, 'warn').mockReturnValue();
        TestBed.configureTestingModule({ providers: [{ provide: DeviceAppWindow, useValue: {} }] });
        const worker = TestBed.inject(AppWorker);
        worker.start();
        const inControl = worker.inControl();
        await vi.advanceTimersByTimeAsync(3000);

        await inControl;
    });

    it('lets files be read in the end when it never starts', async () => {
        vi.useFakeTimers();
        const workers = Object.assign(new EventTarget(), { register: () => Promise.resolve(), ready: new Promise(() => {}) });
        vi.stubGlobal('navigator', { serviceWorker: workers });
        TestBed.configureTestingModule({ providers: [{ provide: DeviceAppWindow, useValue: {} }] });
        const worker = TestBed.inject(AppWorker);
        worker.start();
        const inControl = worker.inControl();
        await vi.advanceTimersByTimeAsync(30_000);

        await inControl;
    });
});
