import { inject, NgZone, Service } from '@angular/core';
import { Subject } from 'rxjs';

/** Shows notifications of the system: through the page or, in the browsers of phones, through the service worker. */
@Service()
export class SystemNotices {
    /** The ids of those that the user clicks. */
    readonly clicked = new Subject<number>();

    private readonly zone = inject(NgZone);
    private readonly shown = new Map<number, Notification>();

    constructor() {
        navigator.serviceWorker?.addEventListener('message', ({ data }) => {
            if (data?.type === 'noticeclick') {
                this.zone.run(() => this.clicked.next(Number(data.tag)));
            }
        });
    }

    isSupported(): boolean {
        return 'Notification' in window;
    }

    /** Takes the place of an earlier one of the same id. */
    async show(id: number, title: string, body: string): Promise<void> {
        if (!this.isSupported() || (await Notification.requestPermission()) !== 'granted') {
            return;
        }
        const options = { body, tag: String(id) };
        try {
            const notice = new Notification(title, options);
            notice.onclick = () => {
                window.focus();
                this.clicked.next(id);
            };
            this.shown.set(id, notice);
        } catch {
            const registration = await navigator.serviceWorker.ready;
            await registration.showNotification(title, options);
        }
    }

    async close(id: number): Promise<void> {
        this.shown.get(id)?.close();
        this.shown.delete(id);
        const registration = await navigator.serviceWorker?.getRegistration();
        const others = (await registration?.getNotifications({ tag: String(id) })) ?? [];
        others.forEach((notice) => notice.close());
    }
}
