import { TestBed } from '@angular/core/testing';

import { DeviceDiagnostic } from '@device/diagnostic';
import { DeviceGeolocation } from '@device/geolocation';
import { provideTesting } from '@testing/providers';

import { CoreAppProvider } from './app';
import { CoreGeolocationProvider } from './geolocation';

const denied = { reason: 'permission-denied', message: 'GeolocationError: permission-denied' };
const off = { reason: 'location-not-enabled' };

describe('CoreGeolocationProvider', () => {
    it.each([
        ['allowed', ['authorized'], [true], undefined, 0, 0],
        ['asked and allowed', ['not_requested', 'authorized_when_in_use'], [true], undefined, 1, 0],
        ['asked and refused', ['not_requested', 'DENIED_ONCE'], [true], denied, 1, 0],
        ['asked again and refused', ['DENIED_ONCE', 'denied_always'], [true], denied, 1, 0],
        ['asked without an answer', ['not_requested', 'not_requested'], [true], denied, 1, 0],
        ['refused for good', ['denied_always'], [true], denied, 0, 0],
        ['off and then on', ['authorized'], [false, true], undefined, 0, 1],
        ['off', ['authorized'], [false, false], off, 0, 1],
    ])('tells the position, or why not, when the location is %s', async (_, statuses, enabled, failure, asked, settings) => {
        const coords = { latitude: 1, longitude: 2 };
        const diagnostic = {
            getLocationAuthorizationStatus: async () => statuses.shift(),
            isLocationEnabled: async () => enabled.shift(),
            requestLocationAuthorization: vi.fn(),
            switchToLocationSettings: vi.fn(),
        };
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: DeviceDiagnostic, useValue: diagnostic },
                { provide: DeviceGeolocation, useValue: { getCurrentPosition: async () => ({ coords }) } },
            ],
        });
        vi.spyOn(TestBed.inject(CoreAppProvider), 'waitForResume').mockResolvedValue();
        const position = TestBed.inject(CoreGeolocationProvider).getCoordinates();

        await (failure ? expect(position).rejects.toMatchObject(failure) : expect(position).resolves.toBe(coords));
        expect(diagnostic.requestLocationAuthorization).toHaveBeenCalledTimes(asked);
        expect(diagnostic.switchToLocationSettings).toHaveBeenCalledTimes(settings);
    });
});
