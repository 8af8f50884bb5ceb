import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';

import { CoreModalRef } from '@navigation/modals';
import { DeviceInformation } from '@device/information';
import { DeviceQRScanner } from '@device/qr-scanner';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';

import { CoreViewerQRScannerPage } from './qr-scanner';

describe('The QR scanner', () => {
    const dismiss = vi.fn();
    let codes: Subject<string>;
    const camera = { prepare: vi.fn(), scan: () => codes, show: vi.fn(), hide: vi.fn(), destroy: vi.fn() };

    function open(authorized = true) {
        vi.clearAllMocks();
        codes = new Subject();
        camera.prepare.mockResolvedValue({ authorized });
        camera.hide.mockResolvedValue(undefined);
        camera.destroy.mockResolvedValue(undefined);
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreModalRef, useValue: { dismiss } },
                { provide: DeviceQRScanner, useValue: camera },
                { provide: DeviceInformation, useValue: { shell: 'phone', system: 'android' } },
            ],
        });
        TestBed.overrideComponent(CoreViewerQRScannerPage, { set: { template: '', imports: [] } });
        const fixture = TestBed.createComponent(CoreViewerQRScannerPage);
        fixture.detectChanges();

        return fixture.componentInstance;
    }

    it('closes with the text of the first code, or with nothing when it is left', async () => {
        open();
        await vi.waitUntil(() => codes.observed);
        codes.next(' https://school.example\n');
        await vi.waitUntil(() => dismiss.mock.calls.length);
        expect(dismiss).toHaveBeenCalledWith('https://school.example');
        expect(camera.destroy).toHaveBeenCalled();

        TestBed.resetTestingModule();
        const page = open();
        await vi.waitUntil(() => codes.observed);
        page.ionViewWillLeave();
        await vi.waitUntil(() => dismiss.mock.calls.length);
        expect(dismiss).toHaveBeenCalledWith(undefined);
        expect(camera.destroy).toHaveBeenCalled();
    });

    it('leaves the camera off when it is closed before the camera is ready', async () => {
        const page = open();
        page.ionViewWillLeave();
        await vi.waitUntil(() => dismiss.mock.calls.length);
        expect(dismiss).toHaveBeenCalledWith(undefined);
        expect(camera.show).not.toHaveBeenCalled();
        expect(camera.destroy).toHaveBeenCalled();
    });

    it('says why there is no camera, and closes', async () => {
        open(false);
        const alert = await TestBed.inject(TestOverlays).nextAlert();
        expect(alert.textContent).toContain('The user denied camera access.');
        expect(dismiss).toHaveBeenCalledWith(undefined);
    });
});
