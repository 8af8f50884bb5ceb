import { Observable } from 'rxjs';

import { DeviceDiagnostic, DeviceLocationAuthorization } from '@device/diagnostic';
import { DeviceGeolocation } from '@device/geolocation';

export class BrowserGeolocation extends DeviceGeolocation {
    getCurrentPosition(options?: PositionOptions): Promise<GeolocationPosition> {
        return new Promise((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject, options));
    }

    watchPosition(options?: PositionOptions): Observable<GeolocationPosition> {
        return new Observable((subscriber) => {
            const watch = navigator.geolocation.watchPosition(
                (position) => subscriber.next(position),
                (error) => subscriber.error(error),
                options,
            );

            return () => navigator.geolocation.clearWatch(watch);
        });
    }
}

/** In a browser it is the question for the position itself that asks the user, and that tells when there is none. */
export class BrowserDiagnostic extends DeviceDiagnostic {
    async isLocationEnabled(): Promise<boolean> {
        return true;
    }

    switchToLocationSettings(): void {}

    async getLocationAuthorizationStatus(): Promise<DeviceLocationAuthorization> {
        // Some browsers tell only when they are asked for the position itself.
        const permission = await navigator.permissions?.query({ name: 'geolocation' }).catch(() => undefined);

        return permission?.state === 'denied' ? 'denied_always' : 'authorized';
    }

    async requestLocationAuthorization(): Promise<void> {}
}
