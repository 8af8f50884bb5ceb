import { DeviceInformation } from '@device/information';

import { isInstalled } from './installed';

function findSystem(): DeviceInformation['system'] {
    const agent = navigator.userAgent;
    // An iPad may call itself a Mac; only the iPad has a touch screen.
    if (/iPhone|iPad|iPod/.test(agent) || (/Macintosh/.test(agent) && navigator.maxTouchPoints > 1)) {
        return 'ios';
    }
    const systems = { android: /Android/, windows: /Windows/, mac: /Macintosh/, linux: /Linux|X11/ } as const;

    return (Object.keys(systems) as (keyof typeof systems)[]).find((system) => systems[system].test(agent)) ?? 'other';
}

export class BrowserInformation extends DeviceInformation {
    readonly system = findSystem();
    /** Installed on a desktop system, this is the desktop app. */
    readonly shell = isInstalled() && ['mac', 'windows', 'linux'].includes(this.system) ? 'desktop' : 'browser';
    readonly bridgeVersion = undefined;
    readonly systemVersion = undefined;
    readonly model = undefined;
    readonly uuid = undefined;
}
