import { TestBed } from '@angular/core/testing';
import { Platform } from '@ionic/angular/platform';
import { Subject } from 'rxjs';

import { DeviceBackButton } from '@device/back-button';
import { DeviceInformation } from '@device/information';
import { DeviceKeyboard } from '@device/keyboard';
import { DeviceConnectionType, DeviceNetwork } from '@device/network';
import { DeviceStatusBar } from '@device/status-bar';
import { provideTesting } from '@testing/providers';
import { TestStack } from '@testing/stack';

import { CoreAppProvider } from './app';
import { CoreEventsProvider } from './events';

describe('CoreAppProvider', () => {
    const device = { shell: 'browser', system: 'other' } as Record<'shell' | 'system', string>;
    const network: { type?: DeviceConnectionType } = {};
    const backButton = { pressed: new Subject<void>(), expectPresses: vi.fn(), leaveApp: vi.fn() };

    /** The service on a given device. */
    function createApp(
        shell = 'browser',
        system = 'other',
        ...providers: { provide: unknown; useValue: unknown }[]
    ): CoreAppProvider {
        Object.assign(device, { shell, system });
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: DeviceInformation, useValue: device },
                { provide: DeviceNetwork, useValue: network },
                { provide: DeviceBackButton, useValue: backButton },
                providers,
            ],
        });

        return TestBed.inject(CoreAppProvider);
    }

    beforeEach(() => {
        backButton.leaveApp.mockReset();
        localStorage.clear();
    });

    it.each<[DeviceConnectionType | undefined, boolean, boolean, boolean, boolean]>([
        // connection, browser online: online, limited, free of charge
        [undefined, true, true, false, true],
        [undefined, false, false, false, false],
        ['none', true, true, false, true],
        ['unknown', false, false, false, false],
        ['wifi', false, true, false, true],
        ['4g', false, true, true, false],
        ['cellular', true, true, true, false],
    ])('on connection %s with the web view online: %s', (type, onLine, isOnline, isLimited, isWifi) => {
        vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(onLine);
        network.type = type;
        const app = createApp();

        expect([app.isOnline(), app.isNetworkAccessLimited(), app.isWifi()]).toEqual([isOnline, isLimited, isWifi]);
        app.forceOffline = true;
        expect(app.isOnline()).toBe(false);
        network.type = undefined;
    });

    it('offers a press of the back button in order of priority, and leaves the app at last', async () => {
        const app = createApp();
        const calls: (number | string)[] = [];
        for (const priority of [250, 2000, 750, 1000, 999]) {
            app.registerBackButtonAction(() => !calls.push(priority), priority);
        }
        const { controller } = new TestStack();
        app.setRootNavController(controller);
        await controller.setRoot('TestFirst');

        await app.backButtonAction();
        expect(calls).toEqual([2000, 1000, 999, 750, 250]);
        expect(backButton.leaveApp).toHaveBeenCalledTimes(1);

        calls.length = 0;
        await controller.push('TestSecond');
        const remove = app.registerBackButtonAction(() => true, 1500);
        await app.backButtonAction();
        expect(calls).toEqual([2000]);
        expect(controller.pages()).toHaveLength(2);

        calls.length = 0;
        remove();
        await app.backButtonAction();
        expect(calls).toEqual([2000, 1000, 999, 750]);
        expect(controller.pages()).toHaveLength(1);
        expect(backButton.leaveApp).toHaveBeenCalledTimes(1);
    });

    it('goes back on the stack around a stack that shows its first page', async () => {
        const app = createApp();
        const outer = new TestStack();
        const inner = new TestStack(outer.controller);
        const openAll = async () => {
            await outer.controller.setPages([{ name: 'TestMenu' }, { name: 'TestList' }]);
            await inner.controller.setPages([{ name: 'TestItem' }, { name: 'TestPart' }]);
        };
        app.setRootNavController(outer.controller);
        await openAll();
        await Promise.all([app.backButtonAction(), app.backButtonAction()]);
        expect([inner.names, outer.names]).toEqual([['TestItem'], ['TestMenu']]);

        await openAll();
        // The second press comes while the first one still has its effect.
        const leaving = Promise.withResolvers<boolean>();
        inner.hooks['TestPart'] = { ionViewCanLeave: () => leaving.promise };
        const presses = [app.backButtonAction()];
        await vi.waitUntil(() => inner.controller.isTransitioning());
        presses.push(app.backButtonAction());
        setTimeout(() => leaving.resolve(true));
        await Promise.all(presses);
        expect([inner.names, outer.names]).toEqual([['TestItem'], ['TestMenu']]);
        expect(backButton.leaveApp).not.toHaveBeenCalled();
    });

    it.each<[string, string, Parameters<CoreAppProvider['getAppStoreUrl']>[0], string | undefined]>([
        ['desktop', 'mac', { desktop: 'd', default: 'x' }, 'd'],
        ['desktop', 'windows', { windows: 'app/1', desktop: 'd' }, 'https://www.microsoft.com/p/app/1'],
        ['phone', 'android', { android: 'a.b', mobile: 'm' }, 'market://details?id=a.b'],
        ['phone', 'ios', { android: 'a.b', mobile: 'm' }, 'm'],
        ['browser', 'android', { android: 'a.b', mobile: 'm', default: 'x' }, 'x'],
        ['browser', 'mac', { mac: 'id1' }, undefined],
    ])('knows where to get the app for %s and %s', (shell, system, stores, url) => {
        expect(createApp(shell, system).getAppStoreUrl(stores)).toBe(url);
    });

    it('ends a sign-on in the browser by itself', () => {
        vi.useFakeTimers();
        try {
            const app = createApp();
            app.startSSOAuthentication();
            vi.advanceTimersByTime(9000);
            app.startSSOAuthentication();
            vi.advanceTimersByTime(9999);
            expect(app.isSSOAuthenticationOngoing()).toBe(true);
            vi.advanceTimersByTime(1);
            expect(app.isSSOAuthenticationOngoing()).toBe(false);
        } finally {
            vi.useRealTimers();
        }
    });

    it('waits for the app to come back, or for some time', async () => {
        const app = createApp();
        await app.waitForResume(1);

        let isBack = false;
        const back = app.waitForResume().then(() => (isBack = true));
        await app.waitForResume(5);
        expect(isBack).toBe(false);
        TestBed.inject(Platform).resume.next();
        await back;
    });

    it('keeps a redirect, and survives one that cannot be read', () => {
        const app = createApp();
        expect(app.getRedirect()).toEqual({});

        app.storeRedirect('site', 'SomePage', { id: 5 });
        expect(app.getRedirect()).toEqual({
            siteId: 'site',
            page: 'SomePage',
            params: { id: 5 },
            timemodified: expect.any(Number),
        });
        app.storeRedirect('', '', '');
        expect(app.getRedirect()).toMatchObject({ siteId: '', page: '', params: '' });

        localStorage.setItem('CoreRedirectParams', '{');
        expect(app.getRedirect()).toEqual({});
    });

    it.each([
        ['phone', 'ios', [['overlaysWebView', false], ['backgroundColorByHexString', '#C8102E'], ['styleLightContent']]],
        ['phone', 'android', [['backgroundColorByHexString', '#C8102E'], ['styleLightContent']]],
        ['desktop', 'mac', [['styleDefault']]],
    ])('colours the status bar of %s and %s', (shell, system, expected) => {
        const calls: unknown[][] = [];
        const statusBar = new Proxy(
            {},
            {
                get:
                    (_, name) =>
                    (...args: unknown[]) =>
                        void calls.push([name, ...args]),
            },
        );
        const app = createApp(shell, system, { provide: DeviceStatusBar, useValue: statusBar });
        app.setStatusBarColor();
        expect(calls).toEqual(expected);

        calls.length = 0;
        app.resetStatusBarColor();
        expect(calls.length > 0).toBe(shell === 'phone');
    });

    it('follows the keyboard and the main menus', () => {
        const shown = new Subject<{ keyboardHeight: number }>();
        const hidden = new Subject<void>();
        const keyboard = {
            onKeyboardShow: () => shown,
            onKeyboardHide: () => hidden,
            onKeyboardWillShow: () => new Subject(),
            onKeyboardWillHide: () => new Subject(),
        };
        const app = createApp('phone', 'ios', { provide: DeviceKeyboard, useValue: keyboard });
        const events: unknown[] = [];
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.KEYBOARD_CHANGE, (height) => events.push(height));
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.MAIN_MENU_OPEN, () => events.push('menu'));

        shown.next({ keyboardHeight: 300 });
        expect(app.isKeyboardVisible()).toBe(true);
        hidden.next();
        expect(app.isKeyboardVisible()).toBe(false);

        const ids = [app.getMainMenuId(), app.getMainMenuId()];
        ids.forEach((id) => app.setMainMenuOpen(id, true));
        app.setMainMenuOpen(ids[0], false);
        expect(app.isMainMenuOpen()).toBe(true);
        app.setMainMenuOpen(ids[1], false);
        expect(app.isMainMenuOpen()).toBe(false);
        expect(events).toEqual([300, 0, 'menu', 'menu']);
    });
});
