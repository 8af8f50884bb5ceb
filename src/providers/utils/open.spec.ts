import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';

import { DeviceFileOpener } from '@device/file-opener';
import { DeviceInAppBrowser, InAppBrowserEvent } from '@device/in-app-browser';
import { DeviceQRScanner } from '@device/qr-scanner';
import { CoreModals } from '@navigation/modals';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWSProvider } from '@providers/ws';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreDomUtilsProvider } from './dom';
import { CoreUtilsProvider } from './utils';

describe('What opens outside the app', () => {
    let utils: CoreUtilsProvider;
    let events: Record<string, Subject<InAppBrowserEvent>>;
    const opener = { open: vi.fn(async (_path: string, _mimetype?: string) => true) };
    const shows = vi.fn(() => true);
    const browser = {
        open: vi.fn((_url: string, _options?: Record<string, string>) => ({
            on: (type: string) => events[type],
            show: shows,
            close: vi.fn(),
        })),
        openInSystem: vi.fn(() => true),
        holdWindow: <T>(work: () => Promise<T>) => work(),
        releaseWindow: vi.fn(),
        closeAll: vi.fn(),
    };
    const scanned = new Subject<string>();
    const scanner = {
        prepare: vi.fn(async () => ({ authorized: true })),
        scan: () => scanned,
        show: vi.fn(async () => undefined),
        hide: async () => undefined,
        destroy: async () => undefined,
    };

    const setDevice = (device: 'isAndroid' | 'isIOS' | 'isMobile') => {
        vi.spyOn(TestBed.inject(CoreAppProvider), device).mockReturnValue(true);
    };

    beforeEach(() => {
        vi.clearAllMocks();
        events = { loadstart: new Subject(), loadstop: new Subject(), exit: new Subject() };
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: DeviceFileOpener, useValue: opener },
                { provide: DeviceInAppBrowser, useValue: browser },
                { provide: DeviceQRScanner, useValue: scanner },
                { provide: CoreFileProvider, useValue: { unconvertFileSrc: (url: string) => url.replace('http://local/', '/') } },
            ],
        });
        useTexts();
        utils = TestBed.inject(CoreUtilsProvider);
    });

    it('hands files over by the path that the device knows', async () => {
        await utils.openFile('http://local/a%20b.pdf');
        expect(opener.open).toHaveBeenCalledWith('/a b.pdf', 'application/pdf');

        setDevice('isAndroid');
        await utils.openFile('/a.html');
        expect(browser.open).toHaveBeenCalledWith('/a.html', expect.anything());
        expect(opener.open).toHaveBeenCalledOnce();
    });

    it.each([
        ['/a.pdf', 'No app on this device'],
        ['/folder.x/a', 'has no known type'],
    ])('tells why %s does not open', async (path, reason) => {
        opener.open.mockRejectedValueOnce({ status: 9 });

        await expect(utils.openFile(path)).rejects.toContain(reason);
    });

    it('keeps keys of the account out of the log', async () => {
        setDevice('isAndroid');
        vi.spyOn(TestBed.inject(CoreWSProvider), 'getRemoteFileMimeType').mockResolvedValue('application/pdf');
        opener.open.mockRejectedValueOnce('https://site.example/a.pdf?token=0123456789abcdef');
        const log = vi.spyOn(console, 'error').mockReturnValue();

        await expect(utils.openOnlineFile('https://site.example/a.pdf?token=0123456789abcdef')).rejects.toBeTruthy();
        expect(log).toHaveBeenCalled();
        expect(JSON.stringify(log.mock.calls)).not.toContain('0123456789abcdef');
    });

    it('gives no window an address with a key of the account, not even of a film that the device cannot play', async () => {
        const site = { getURL: () => 'https://site.example', openInAppWithAutoLogin: vi.fn() };
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue(site as never);
        vi.spyOn(TestBed.inject(CoreWSProvider), 'getRemoteFileMimeType').mockImplementation(async (url) =>
            url.includes('.mov') ? 'video/quicktime' : 'application/pdf',
        );
        vi.spyOn(TestBed.inject(CoreModals), 'open').mockResolvedValue(true);
        await utils.openOnlineFile('https://site.example/webservice/pluginfile.php/1/a.pdf?token=0123456789abcdef&offline=1');
        await utils.openOnlineFile('https://site.example/tokenpluginfile.php/0123456789abcdef/1/a.mov');

        expect(site.openInAppWithAutoLogin.mock.calls).toEqual([
            ['https://site.example/pluginfile.php/1/a.pdf?offline=1'],
            ['https://site.example/pluginfile.php/1/a.mov'],
        ]);
        expect(browser.open).not.toHaveBeenCalled();
    });

    it('opens windows as each device needs them', () => {
        setDevice('isIOS');
        utils.openInApp('file:///a.html', { location: 'yes' });
        utils.openInApp('file:///a.html');

        expect(utils.openInApp('')).toBeUndefined();
        expect(browser.open.mock.calls.map(([, options]) => options?.['location'])).toEqual(['yes', 'no']);
        expect(browser.open.mock.calls[1][1]).toMatchObject({
            allowInlineMediaPlayback: 'yes',
            enableViewPortScale: 'yes',
            usewkwebview: 'yes',
        });
    });

    it('tells what happens in a window until it is closed', () => {
        setDevice('isAndroid');
        const told: string[] = [];
        const bus = TestBed.inject(CoreEventsProvider);
        bus.on(CoreEventsProvider.IAB_LOAD_START, ({ url }: InAppBrowserEvent) => told.push(url));
        bus.on(CoreEventsProvider.IAB_EXIT, () => told.push('exit'));
        const send = (type: InAppBrowserEvent['type'], url: string) => events[type].next({ type, url });
        utils.openInApp('https://site.example/');

        send('loadstart', 'first');
        send('loadstop', 'first');
        send('loadstop', 'app://never-started');
        Array.from({ length: 10 }, (_, index) => send('loadstart', String(index)));
        send('loadstop', 'first');
        send('exit', '');
        send('loadstart', 'late');

        expect(told).toEqual(['first', 'app://never-started', ...'0123456789', 'first', 'exit']);
    });

    it('asks for a tap when the browser refuses to open a window', async () => {
        browser.openInSystem.mockReturnValueOnce(false);
        utils.openInBrowser('https://site.example/');
        const alert = await TestBed.inject(TestOverlays).nextAlert();
        await alert.press('Open');

        await vi.waitUntil(() => browser.openInSystem.mock.calls.length === 2);

        // A download may have taken a while since the user tapped on the file.
        opener.open.mockResolvedValueOnce(false);
        const file = utils.openFile('/a.pdf');
        await (await TestBed.inject(TestOverlays).nextAlert()).press('Open');
        await file;
        expect(opener.open).toHaveBeenCalledTimes(2);
    });

    it('asks for each file that comes late, over no other question, and only while people wait for it', async () => {
        const overlays = TestBed.inject(TestOverlays);
        await TestBed.inject(CoreDomUtilsProvider).showAlert('', 'Hand in?');
        const paths = ['/a.pdf', '/b.pdf', '/c.pdf'];
        let isWaiting = true;
        paths.forEach(() => opener.open.mockResolvedValueOnce(false));
        const files = Promise.all(paths.map((path) => utils.openFile(path, () => isWaiting)));
        await vi.waitUntil(() => opener.open.mock.calls.length === paths.length);
        await new Promise((resolve) => setTimeout(resolve));

        expect(overlays.alerts.map(({ textContent }) => textContent)).toEqual(['Hand in?']);
        await overlays.alerts[0].press('OK');
        await (await overlays.nextAlert()).press('Cancel');
        const last = await overlays.nextAlert();
        isWaiting = false;
        await last.press('Open');
        await files;
        expect(opener.open.mock.calls.map(([path]) => path)).toEqual([...paths, '/b.pdf']);
        expect(overlays.alerts).toHaveLength(3);
    });

    describe('QR codes', () => {
        it('are read by the mobile app only', async () => {
            expect(utils.canScanQR()).toBe(false);
            await expect(utils.startScanQR()).rejects.toBe("QRScanner isn't available in desktop apps.");
            expect(scanner.prepare).not.toHaveBeenCalled();
        });

        it('are read once for all who ask', async () => {
            setDevice('isMobile');
            const both = Promise.all([utils.startScanQR(), utils.startScanQR()]);
            await vi.waitUntil(() => document.body.classList.contains('core-scanning-qr'));
            scanned.next('text');

            await expect(both).resolves.toEqual(['text', 'text']);
            expect(document.body.className).toBe('');
            expect(scanner.show).toHaveBeenCalledOnce();
        });

        it('fail with what went wrong', async () => {
            setDevice('isMobile');
            utils.stopScanQR();
            scanner.prepare.mockResolvedValueOnce({ authorized: false });
            await expect(utils.startScanQR()).rejects.toBe('The user denied camera access.');

            scanner.show.mockRejectedValueOnce({ _message: 'broken' });
            await expect(utils.startScanQR()).rejects.toMatchObject({ message: 'broken' });

            const cancelled = utils.startScanQR();
            await vi.waitUntil(() => document.body.classList.contains('core-scanning-qr'));
            utils.stopScanQR();
            await expect(cancelled).rejects.toMatchObject({ coreCanceled: true });
        });
    });
});
