/*
 * Derives the system from the browser's user agent once, when an instance is created, and leaves
 * the other details of a device undefined.
 */
import { DeviceInformation } from '@device/information';

function findSystem(): DeviceInformation['system'] {
    const agent = navigator.userAgent;
    // An iPad may call itself a Mac; only the iPad has a touch screen.
    if (/iPhone|iPad|iPod/.test(agent) || (/Macintosh/.test(agent) && navigator.maxTouchPoints > 1)) {
        return 'ios';
    }
    // The order matters, as the first match wins: an Android agent usually names Linux too, and
    // would give 'linux' if that stood first.
    const systems = { android: /Android/, windows: /Windows/, mac: /Macintosh/, linux: /Linux|X11/ } as const;

    return (Object.keys(systems) as (keyof typeof systems)[]).find((system) => systems[system].test(agent)) ?? 'other';
}

export class BrowserInformation extends DeviceInformation {
    readonly shell = 'browser';
    readonly system = findSystem();
    readonly bridgeVersion = undefined;
    readonly systemVersion = undefined;
    readonly model = undefined;
    readonly uuid = undefined;
}
