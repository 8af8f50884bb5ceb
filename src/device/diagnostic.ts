export type DeviceLocationAuthorization =
    'not_requested' | 'authorized' | 'authorized_when_in_use' | 'DENIED_ONCE' | 'denied_always';

/** Whether the location may be used. */
export abstract class DeviceDiagnostic {
    abstract isLocationEnabled(): Promise<boolean>;
    abstract switchToLocationSettings(): void;
    abstract getLocationAuthorizationStatus(): Promise<DeviceLocationAuthorization>;
    abstract requestLocationAuthorization(): Promise<void>;
}
