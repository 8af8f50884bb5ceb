/** An answer as the device's own HTTP client gives it. */
export interface DeviceNativeHttpAnswer {
    status: number;
    /** Parsed JSON or text, as was asked for. */
    data?: unknown;
    headers: Record<string, string>;
    url?: string;
}

export interface DeviceNativeHttpOptions {
    method: 'get' | 'post' | 'head';
    /** Sent as form fields, unless the serializer is "json". */
    data?: unknown;
    params?: Record<string, string | number | boolean>;
    headers?: Record<string, string>;
    responseType?: 'json' | 'text';
    serializer?: 'json';
    timeout?: number;
}

/** An HTTP client outside the web view, for devices whose web view may not ask every site. Most devices have none. */
export abstract class DeviceNativeHttp {
    /** Fails with a record that carries the `status`. */
    abstract sendRequest(url: string, options: DeviceNativeHttpOptions): Promise<DeviceNativeHttpAnswer>;

    /** Sends a header with every request from now on. */
    abstract setDefaultHeader(name: string, value: string): void;
}
