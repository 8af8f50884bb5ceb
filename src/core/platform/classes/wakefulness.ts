import { Injectable } from '@angular/core';

import { DeviceWakefulness } from '@device/wakefulness';

@Injectable()
export class BrowserWakefulness extends DeviceWakefulness {
    private running = 0;
    private lock?: Promise<WakeLockSentinel | undefined>;

    constructor() {
        super();

        // The browser takes the lock away from whoever is not seen.
        document.addEventListener('visibilitychange', () => this.follow());
    }

    async during<T>(work: () => Promise<T>): Promise<T> {
        this.running++;
        this.follow();
        try {
            return await work();
        } finally {
            this.running--;
            this.follow();
        }
    }

    private follow(): void {
        const isWanted = this.running > 0 && !document.hidden;
        if (isWanted && !this.lock) {
            // A phone that saves its battery refuses.
            this.lock = Promise.resolve(navigator.wakeLock?.request('screen')).catch(() => undefined);
        } else if (!isWanted) {
            void this.lock?.then((lock) => lock?.release());
            this.lock = undefined;
        }
    }
}
