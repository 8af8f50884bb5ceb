/*
 * Answers for badge and push where the app runs in a browser or a desktop window. What is lacking
 * there is answered with a rejection that names the operation. The number on the icon does work in
 * the desktop shell: the badge and the push registration both hand it to IconNumber, together with
 * the name of the operation, so that a refusal tells what was called.
 */
import { inject, Service } from '@angular/core';
import { EMPTY, Observable } from 'rxjs';

import { DeviceBadge } from '@device/badge';
import { DeviceInformation } from '@device/information';
import { DevicePush, DevicePushRegistration } from '@device/push';

/** An operation that needs what a browser does not have. */
function unsupported(operation: string, where: 'is not supported in browser' | 'is only supported in mobile devices') {
    // Gives a function, so that the rejection arises when somebody calls it; a promise made with
    // the object would be an unhandled rejection at once. The reason is a plain string, not an
    // Error, so it has no message property.
    return () => Promise.reject<never>(`${operation} ${where}`);
}

const onlyMobile = (operation: string) => unsupported(operation, 'is only supported in mobile devices');
const notInBrowser = (operation: string) => unsupported(operation, 'is not supported in browser');

/** The desktop app is a window with an icon of its own; the page of a browser has none. */
@Service()
class IconNumber {
    private readonly device = inject(DeviceInformation);
    /**
     * Browsers let a page set the badge but not read it, so the last number is remembered here. It
     * starts at 0 with the page, whatever the icon shows.
     */
    private number = 0;

    async set(number: number, operation: string): Promise<void> {
        if (this.device.shell !== 'desktop') {
            return notInBrowser(operation)();
        }
        // The number is remembered only after the browser has taken it: if this fails, get still
        // gives the previous one.
        await navigator.setAppBadge(number);
        this.number = number;
    }

    async get(operation: string): Promise<number> {
        return this.device.shell === 'desktop' ? this.number : notInBrowser(operation)();
    }
}

export class BrowserBadge extends DeviceBadge {
    readonly clear = onlyMobile('clear');
    readonly increase = onlyMobile('increase');
    readonly decrease = onlyMobile('decrease');
    /**
     * Rejects as well, instead of giving false, so whoever asks first must handle a rejection.
     */
    readonly isSupported = onlyMobile('isSupported');
    readonly hasPermission = onlyMobile('hasPermission');
    readonly requestPermission = onlyMobile('requestPermission');

    private readonly icon = inject(IconNumber);

    set(badgeNumber: number): Promise<void> {
        return this.icon.set(badgeNumber, 'set');
    }

    get(): Promise<number> {
        return this.icon.get('get');
    }
}

/** A registration that no event ever reaches. */
export class BrowserPushObject implements DevicePushRegistration {
    readonly unregister = onlyMobile('unregister');
    readonly finish = onlyMobile('finish');
    readonly clearAllNotifications = onlyMobile('clearAllNotifications');
    readonly subscribe = onlyMobile('subscribe');
    readonly unsubscribe = onlyMobile('unsubscribe');

    /**
     * Handed in, not injected: init creates this object with new, and may be called where inject
     * does not work.
     */
    constructor(private readonly icon: IconNumber) {}

    on(): Observable<never> {
        // Completes at once without a value; waiting for a first event with firstValueFrom would
        // therefore reject.
        return EMPTY;
    }

    setApplicationIconBadgeNumber(count: number): Promise<void> {
        return this.icon.set(count, 'setApplicationIconBadgeNumber');
    }

    getApplicationIconBadgeNumber(): Promise<number> {
        return this.icon.get('getApplicationIconBadgeNumber');
    }
}

export class BrowserPush extends DevicePush {
    readonly hasPermission = onlyMobile('hasPermission');
    readonly createChannel = onlyMobile('createChannel');
    readonly deleteChannel = onlyMobile('deleteChannel');
    readonly listChannels = onlyMobile('listChannels');

    private readonly icon = inject(IconNumber);

    init(): BrowserPushObject {
        return new BrowserPushObject(this.icon);
    }
}
