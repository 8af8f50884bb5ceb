import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { DeviceDiagnostic } from '@device/diagnostic';
import { DeviceGeolocation } from '@device/geolocation';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreAppProvider } from './app';

export enum CoreGeolocationErrorReason {
    PermissionDenied = 'permission-denied',
    LocationNotEnabled = 'location-not-enabled',
}

export class CoreGeolocationError extends CoreError {
    constructor(readonly reason: CoreGeolocationErrorReason) {
        super(`GeolocationError: ${reason}`);
    }
}

/** Tells where the device is, after making sure that it may. */
@Service()
export class CoreGeolocationProvider {
    private readonly app = inject(CoreAppProvider);
    private readonly diagnostic = inject(DeviceDiagnostic);
    private readonly geolocation = inject(DeviceGeolocation);

    async getCoordinates(): Promise<GeolocationCoordinates> {
        try {
            await this.authorizeLocation();
            await this.enableLocation();
            const { coords } = await this.geolocation.getCurrentPosition({ enableHighAccuracy: true, timeout: 30000 });

            return coords;
        } catch (error) {
            throw this.isPermissionError(error) ? new CoreGeolocationError(CoreGeolocationErrorReason.PermissionDenied) : error;
        }
    }

    /** Asks the user for the location, at most once. */
    async authorizeLocation(): Promise<void> {
        let status = await this.diagnostic.getLocationAuthorizationStatus();

        if (status === 'not_requested' || status === 'DENIED_ONCE') {
            await this.diagnostic.requestLocationAuthorization();
            await this.app.waitForResume(500);
            status = await this.diagnostic.getLocationAuthorizationStatus();
        }

        if (status !== 'authorized' && status !== 'authorized_when_in_use') {
            throw new CoreGeolocationError(CoreGeolocationErrorReason.PermissionDenied);
        }
    }

    /** Leads the user to the device's settings if its location is off. */
    async enableLocation(): Promise<void> {
        let isEnabled = await this.diagnostic.isLocationEnabled();

        if (!isEnabled && !this.app.isIOS()) {
            this.diagnostic.switchToLocationSettings();
            await this.app.waitForResume(30000);
            isEnabled = await this.diagnostic.isLocationEnabled();
        }

        if (!isEnabled) {
            throw new CoreGeolocationError(CoreGeolocationErrorReason.LocationNotEnabled);
        }
    }

    private isPermissionError(error: unknown): boolean {
        const { code, PERMISSION_DENIED } = (error ?? {}) as Partial<GeolocationPositionError>;

        return code !== undefined && code === PERMISSION_DENIED;
    }
}

export class CoreGeolocation extends makeSingleton(CoreGeolocationProvider) {}
