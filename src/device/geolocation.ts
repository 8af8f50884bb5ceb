import { Observable } from 'rxjs';

export abstract class DeviceGeolocation {
    /** Fails with the error of the web's geolocation. */
    abstract getCurrentPosition(options?: PositionOptions): Promise<GeolocationPosition>;

    /** Each subscription watches by itself, until it ends. */
    abstract watchPosition(options?: PositionOptions): Observable<GeolocationPosition>;
}
