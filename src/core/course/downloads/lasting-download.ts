import { inject, Service } from '@angular/core';
import { firstValueFrom, merge, timer } from 'rxjs';

import { DeviceFileTransferError } from '@device/file-transfer';
import { DeviceLastingStorage } from '@device/lasting-storage';
import { DeviceNetwork } from '@device/network';
import { DeviceWakefulness } from '@device/wakefulness';
import { CoreAppProvider } from '@providers/app';
import { givesWay } from '@providers/site/requests';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { promiseWorks, timeoutPromise } from '@providers/utils/promises';
import { CoreWSError, CoreWSProvider } from '@providers/ws';

/** How often a part that lost its connection is done again although the site answers: the gap may have been short. */
const MAX_REPEATS = 2;

/** How long after a vain question a site is asked again, in milliseconds. */
const PAUSE = 10000;

/** For how long downloads give way, in milliseconds: what people wait for may itself need something that is on its way for a download. */
const LONGEST_TURN = 10000;

/** Lets downloads that people asked for outlast a lost connection, and says so while they wait. */
@Service()
export class CoreCourseLastingDownload {
    private readonly app = inject(CoreAppProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly network = inject(DeviceNetwork);
    private readonly sites = inject(CoreSitesProvider);
    private readonly storage = inject(DeviceLastingStorage);
    private readonly wakefulness = inject(DeviceWakefulness);
    private readonly ws = inject(CoreWSProvider);
    private running = 0;
    /** How often the device told that the connection was lost while downloads ran. */
    private losses = 0;
    /** By the accounts whose sites are waited for. */
    private readonly returns = new Map<string, Promise<boolean>>();
    /** What downloads give way to. */
    private readonly ahead = new Set<Promise<unknown>>();

    constructor() {
        this.network.onDisconnect().subscribe(() => {
            if (this.running) {
                this.losses++;
                this.tellWaiting();
            }
        });
    }

    /**
     * Does a part of a download, and does it again if the connection was lost meanwhile. A part whose turn comes while the others
     * wait for a connection waits with them.
     */
    async run<T>(siteId: string, download: () => Promise<T>): Promise<T> {
        this.storage.ask();
        if (!this.running++) {
            this.losses = 0;
        }
        try {
            for (let repeats = 0; ;) {
                const wasOnline = this.app.isOnline();
                const losses = wasOnline ? this.losses : 0;
                try {
                    return await givesWay.run(
                        () => (this.ahead.size ? Promise.all(this.ahead) : undefined),
                        () => this.wakefulness.during(download),
                    );
                } catch (error) {
                    const isOnline = this.app.isOnline();
                    // What was lost in a short gap may fail only when there is a connection again.
                    const isToldLost = losses !== this.losses || (wasOnline && !isOnline);
                    if (isToldLost) {
                        if (!isOnline) {
                            await firstValueFrom(this.network.onConnect());
                        }
                    } else if (!isOnline || !isLost(error)) {
                        throw error;
                    } else if (await this.reach(siteId)) {
                        // The queue of files has already tried again what stood still.
                        const isTried = error instanceof DeviceFileTransferError && error.isStalled;
                        if (isTried || ++repeats > MAX_REPEATS) {
                            throw error;
                        }
                    }
                }
            }
        } finally {
            this.running--;
        }
    }

    /** Does something that people wait for, such as measuring what they want next, before the downloads that are under way go on. */
    goFirst<T>(work: () => Promise<T>): Promise<T> {
        const result = work();
        const turn: Promise<unknown> = promiseWorks(timeoutPromise(result, LONGEST_TURN)).then(() => this.ahead.delete(turn));
        this.ahead.add(turn);

        return result;
    }

    /**
     * Completes once a site can be reached, with whether that was so at once. Fails when its account is gone. A Wi-Fi without a way to
     * the site counts as a connection.
     */
    private reach(siteId: string): Promise<boolean> {
        const reached = this.returns.get(siteId) ?? this.askUntilReached(siteId).finally(() => this.returns.delete(siteId));
        this.returns.set(siteId, reached);

        return reached;
    }

    private async askUntilReached(siteId: string): Promise<boolean> {
        for (let isFirst = true; ; isFirst = false) {
            // It may move meanwhile.
            const site = await this.sites.getSite(siteId);
            if (await this.ws.isAnswering(site.getURL())) {
                return isFirst;
            }
            if (isFirst) {
                this.tellWaiting();
            }
            await firstValueFrom(merge(this.network.onConnect(), timer(PAUSE)));
        }
    }

    private tellWaiting(): void {
        this.domUtils.showToast('core.course.waitingforconnection', true);
    }
}

/** Whether a failure may be that of the connection. What the site refuses is not. */
function isLost(error: unknown): boolean {
    return error instanceof DeviceFileTransferError ? error.isLost : error instanceof CoreWSError && !error.errorcode;
}
