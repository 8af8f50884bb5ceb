import { inject, Service } from '@angular/core';
import { firstValueFrom } from 'rxjs';

import { DeviceLastingStorage } from '@device/lasting-storage';
import { DeviceNetwork } from '@device/network';
import { CoreAppProvider } from '@providers/app';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** Lets downloads that people asked for outlast a lost connection, and says so while they wait. */
@Service()
export class CoreCourseLastingDownload {
    private readonly app = inject(CoreAppProvider);
    private readonly network = inject(DeviceNetwork);
    private readonly storage = inject(DeviceLastingStorage);
    private running = 0;
    /** How often the connection was lost while downloads ran. */
    private losses = 0;

    constructor() {
        const domUtils = inject(CoreDomUtilsProvider);
        this.network.onDisconnect().subscribe(() => {
            if (this.running) {
                this.losses++;
                domUtils.showToast('core.course.waitingforconnection', true);
            }
        });
    }

    /**
     * Does a part of a download, and does it again if the connection was lost meanwhile. A part whose turn comes while the others
     * wait for a connection waits with them.
     */
    async run<T>(download: () => Promise<T>): Promise<T> {
        this.storage.ask();
        if (!this.running++) {
            this.losses = 0;
        }
        try {
            for (;;) {
                const wasOnline = this.app.isOnline();
                const losses = wasOnline ? this.losses : 0;
                try {
                    return await download();
                } catch (error) {
                    const isOnline = this.app.isOnline();
                    // What was lost in a short gap may fail only when there is a connection again.
                    if (losses === this.losses && (isOnline || !wasOnline)) {
                        throw error;
                    }
                    if (!isOnline) {
                        await firstValueFrom(this.network.onConnect());
                    }
                }
            }
        } finally {
            this.running--;
        }
    }
}
