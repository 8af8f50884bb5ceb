import { TestBed } from '@angular/core/testing';
import { NEVER } from 'rxjs';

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
            ready: Promise.resolve(Object.assign(new EventTarget(), { active: { postMessage: vi.fn() } })),
        });
        vi.stubGlobal('navigator', { serviceWorker: workers });
        TestBed.configureTestingModule({ providers: [{ provide: DeviceAppWindow, useValue: { focused: NEVER } }] });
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
        const workers = Object.assign(new EventTarget(), {
            register: () => Promise.reject(new Error('refused')),
            ready: new Promise(() => {}),
        });
        vi.stubGlobal('navigator', { serviceWorker: workers });
        vi.spyOn(console, 'warn').mockReturnValue();
        TestBed.configureTestingModule({ providers: [{ provide: DeviceAppWindow, useValue: { focused: NEVER } }] });
        const worker = TestBed.inject(AppWorker);
        worker.start();
        const inControl = worker.inControl();
        await vi.advanceTimersByTimeAsync(3000);

        await inControl;
    });

    it('asks again for what did not come: itself, and then all that the app needs without a network', async () => {
        vi.useFakeTimers();
        vi.spyOn(console, 'warn').mockReturnValue();
        const postMessage = vi.fn();
        const registration = { active: { postMessage } };
        const register = vi.fn().mockRejectedValueOnce(new Error('gone')).mockResolvedValue(registration);
        const ready = new Promise(() => {});
        const workers = Object.assign(new EventTarget(), {
            register,
            ready,
            getRegistration: () => Promise.resolve(register.mock.calls.length > 1 ? registration : undefined),
        });
        vi.stubGlobal('navigator', { serviceWorker: workers });
        vi.stubGlobal(
            'PerformanceObserver',
            class {
                observe = vi.fn();
            },
        );
        TestBed.configureTestingModule({ providers: [{ provide: DeviceAppWindow, useValue: { focused: NEVER } }] });
        TestBed.inject(AppWorker).start();
        await vi.advanceTimersByTimeAsync(0);
        workers.dispatchEvent(new Event('controllerchange'));
        const countAsked = () => postMessage.mock.calls.filter(([{ type }]) => type === 'keep').length;

        await vi.advanceTimersByTimeAsync(60_000);
        expect(register).toHaveBeenCalledTimes(2);
        const asked = countAsked();
        expect(asked).toBeGreaterThan(1);

        workers.dispatchEvent(new MessageEvent('message', { data: { type: 'kept' } }));
        await vi.advanceTimersByTimeAsync(600_000);
        expect(countAsked()).toBe(asked);
    });

    it('lets files be read in the end when it never starts', async () => {
        vi.useFakeTimers();
        const workers = Object.assign(new EventTarget(), {
            register: () => Promise.resolve(),
            ready: new Promise(() => {}),
            getRegistration: () => Promise.resolve(),
        });
        vi.stubGlobal('navigator', { serviceWorker: workers });
        TestBed.configureTestingModule({ providers: [{ provide: DeviceAppWindow, useValue: { focused: NEVER } }] });
        const worker = TestBed.inject(AppWorker);
        worker.start();
        const inControl = worker.inControl();
        await vi.advanceTimersByTimeAsync(30_000);

        await inControl;
    });
});
