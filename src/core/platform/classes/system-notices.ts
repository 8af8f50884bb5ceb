import { Service, signal } from '@angular/core';
import { ReplaySubject } from 'rxjs';

import { leaveTabNote, readTabNote } from './tab-notes';

/** Notes in the window that it has dealt with the notice that opened it, and need not after a reload. */
const OPENED = 'quenlark-notice';

/** Shows notifications of the system: through the service worker, so that they outlive the page, or else through the page. */
@Service()
export class SystemNotices {
    /** The ids of those that the user clicks. One that brought the app to the front while it started is told as soon as somebody listens. */
    readonly clicked = new ReplaySubject<number>(1);
    /** The id of the one whose click opened the app. */
    readonly opening = this.findOpening();
    readonly permission = signal(this.readPermission());

    private readonly shown = new Map<number, Notification>();

    constructor() {
        navigator.serviceWorker?.addEventListener('message', ({ data }) => {
            if (data?.type === 'noticeclick') {
                this.clicked.next(Number(data.tag));
            }
        });
        // People change it in the settings of their browser, and come back.
        window.addEventListener('focus', () => this.permission.set(this.readPermission()));
    }

    isSupported(): boolean {
        return 'Notification' in window;
    }

    async requestPermission(): Promise<void> {
        if (this.isSupported()) {
            this.permission.set(await Notification.requestPermission());
        }
    }

    /** Takes the place of an earlier one of the same id. */
    async show(id: number, title: string, body: string): Promise<void> {
        if (!this.isSupported() || Notification.permission !== 'granted') {
            return;
        }
        const options = { body, tag: String(id) };
        try {
            const registration = await navigator.serviceWorker.getRegistration();
            await registration!.showNotification(title, options);
        } catch {
            const notice = new Notification(title, options);
            notice.onclick = () => {
                window.focus();
                this.clicked.next(id);
            };
            this.shown.set(id, notice);
        }
    }

    async close(id: number): Promise<void> {
        this.shown.get(id)?.close();
        this.shown.delete(id);
        const registration = await navigator.serviceWorker?.getRegistration();
        const others = (await registration?.getNotifications({ tag: String(id) })) ?? [];
        others.forEach((notice) => notice.close());
    }

    private readPermission(): NotificationPermission {
        return this.isSupported() ? Notification.permission : 'denied';
    }

    private findOpening(): number | undefined {
        const id = new URLSearchParams(location.search).get('notice');
        if (!id || readTabNote(OPENED)) {
            return undefined;
        }
        leaveTabNote(OPENED, id);

        return Number(id);
    }
}
