import { inject } from '@angular/core';
import { EMPTY, Observable } from 'rxjs';

import { DeviceBadge } from '@device/badge';
import { DeviceInformation } from '@device/information';
import { DevicePush, DevicePushRegistration } from '@device/push';

/** An operation that needs what a browser does not have. */
function unsupported(operation: string, where: 'is not supported in browser' | 'is only supported in mobile devices') {
    return () => Promise.reject<never>(`${operation} ${where}`);
}

const onlyMobile = (operation: string) => unsupported(operation, 'is only supported in mobile devices');
const notInBrowser = (operation: string) => unsupported(operation, 'is not supported in browser');

/** The desktop app is a window with an icon of its own; the page of a browser has none. */
export class BadgeMock extends DeviceBadge {
    readonly clear = onlyMobile('clear');
    readonly increase = onlyMobile('increase');
    readonly decrease = onlyMobile('decrease');
    readonly isSupported = onlyMobile('isSupported');
    readonly hasPermission = onlyMobile('hasPermission');
    readonly requestPermission = onlyMobile('requestPermission');

    private readonly device = inject(DeviceInformation);
    private badgeNumber = 0;

    async set(badgeNumber: number): Promise<void> {
        if (this.device.shell !== 'desktop') {
            return notInBrowser('set')();
        }
        await navigator.setAppBadge(badgeNumber);
        this.badgeNumber = badgeNumber;
    }

    async get(): Promise<number> {
        return this.device.shell === 'desktop' ? this.badgeNumber : notInBrowser('get')();
    }
}

/** A registration that no event ever reaches. */
export class PushObjectMock implements DevicePushRegistration {
    readonly setApplicationIconBadgeNumber = notInBrowser('setApplicationIconBadgeNumber');
    readonly getApplicationIconBadgeNumber = notInBrowser('getApplicationIconBadgeNumber');
    readonly unregister = onlyMobile('unregister');
    readonly finish = onlyMobile('finish');
    readonly clearAllNotifications = onlyMobile('clearAllNotifications');
    readonly subscribe = onlyMobile('subscribe');
    readonly unsubscribe = onlyMobile('unsubscribe');

    on(): Observable<never> {
        return EMPTY;
    }
}

export class PushMock extends DevicePush {
    readonly hasPermission = onlyMobile('hasPermission');
    readonly createChannel = onlyMobile('createChannel');
    readonly deleteChannel = onlyMobile('deleteChannel');
    readonly listChannels = onlyMobile('listChannels');

    init(): PushObjectMock {
        return new PushObjectMock();
    }
}
