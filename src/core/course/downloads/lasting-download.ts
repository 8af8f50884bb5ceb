import { inject, Service } from '@angular/core';
import { firstValueFrom } from 'rxjs';

import { DeviceNetwork } from '@device/network';
import { CoreAppProvider } from '@providers/app';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/** Lets downloads that people asked for outlast a lost connection, and says so while they wait. */
@Service()
export class CoreCourseLastingDownload {
    private readonly app = inject(CoreAppProvider);
    private readonly network = inject(DeviceNetwork);
    private running = 0;

    constructor() {
        const domUtils = inject(CoreDomUtilsProvider);
        this.network.onDisconnect().subscribe(() => {
            if (this.running) {
                domUtils.showToast('core.course.waitingforconnection', true);
            }
        });
    }

    /** Does a part of a download, and does it again once there is a connection if that was lost meanwhile. */
    async run<T>(download: () => Promise<T>): Promise<T> {
        this.running++;
        try {
            for (;;) {
                const wasOnline = this.app.isOnline();
                try {
                    return await download();
                } catch (error) {
                    if (!wasOnline || this.app.isOnline()) {
                        throw error;
                    }
                    await firstValueFrom(this.network.onConnect());
                }
            }
        } finally {
            this.running--;
        }
    }
}
