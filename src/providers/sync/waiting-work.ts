import { inject, Service } from '@angular/core';

import { DeviceNetwork } from '@device/network';
import { whenIdle } from '@singletons/idle';

import { CoreAppProvider } from '../app';
import { CoreConfigProvider } from '../config';
import { CoreCronHandler } from '../cron';
import { CoreEventsProvider } from '../events';
import { CoreSiteSilence } from '../site/silence';
import { CoreSitesProvider } from '../sites';
import { CoreUtilsProvider } from '../utils/utils';

import type { CoreSyncBaseProvider } from './base-sync';

/** Who has work that is only on this device. */
export type CoreWaitingWorkOwner = Pick<CoreSyncBaseProvider, 'canSend' | 'findWaiting' | 'syncWaiting'>;

/** How long after a failure, or after the start of the app, waiting work is sent, in milliseconds. It doubles with each failure. */
const FIRST_DELAY = 5000;
const MAX_DELAY = 300000;

const getDelay = (failures: number): number => Math.min(FIRST_DELAY * 2 ** failures, MAX_DELAY);

/** What is known of the work of one account. */
interface AccountWork {
    /** Sending that is under way. */
    running?: Promise<void>;
    /** When that began, or did so last. */
    startedAt: number;
    /** Whether there was a reason to send again since that began. */
    isDue: boolean;
    failures: number;
    /** How often it was sent because a site seemed to answer again, since it last arrived. */
    revivals: number;
    timer?: ReturnType<typeof setTimeout>;
}

/**
 * Sends what was done offline as soon as it can leave: when the device gets a connection, when a site answers again, and after a
 * failure in growing steps. Each account goes by itself, so that a site that does not answer delays no other.
 */
@Service()
export class CoreWaitingWork implements CoreCronHandler {
    readonly name = 'CoreWaitingWork';

    private readonly app = inject(CoreAppProvider);
    private readonly config = inject(CoreConfigProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly network = inject(DeviceNetwork);
    private readonly silence = inject(CoreSiteSilence);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly owners = new Set<CoreWaitingWorkOwner>();
    private readonly accounts = new Map<string, AccountWork>();

    /** Adds a service whose outboxes are to be emptied. */
    add(owner: CoreWaitingWorkOwner): void {
        this.owners.add(owner);
    }

    /** Begins to watch over all accounts. Called once all features are there. */
    watch(): void {
        // What is on its way may be lost, which shows only later. Then it must not wait for as long as after many failures.
        this.network.onConnect().subscribe(() => this.sendAnew());
        this.silence.returned.subscribe(() => this.sendRevived());
        // Who comes back to the app wants to see it done.
        document.addEventListener('visibilitychange', () => {
            if (!document.hidden) {
                this.sendAnew();
            }
        });
        // Some of it needs what plug-ins of the site know.
        this.events.onMultiple(
            [CoreEventsProvider.LOGIN, CoreEventsProvider.SITE_PLUGINS_LOADED],
            ({ siteId }) => siteId && this.startAnew(siteId),
        );
        setTimeout(() => void this.sendAll(), FIRST_DELAY);
    }

    /** Called by the timer of all background work, or because the user wants an account synchronised now. */
    async execute(siteId?: string, force = false): Promise<void> {
        if (siteId && force) {
            await this.send(siteId);
        } else {
            void this.sendAll();
        }
    }

    getInterval(): number {
        return MAX_DELAY;
    }

    /** The names of what waits in an account, such as "Forum", each once. Empty when there is nothing that people would miss. */
    async find(siteId: string): Promise<string[]> {
        const names = await Promise.all([...this.owners].map((owner) => owner.findWaiting(siteId)));

        return [...new Set(names.flat())];
    }

    /** Whether any of that can be sent. */
    async canSend(siteId: string): Promise<boolean> {
        return (await Promise.all([...this.owners].map((owner) => owner.canSend(siteId)))).some(Boolean);
    }

    /** Sends what waits in all accounts, that of the open one first. To look through dozens at once would hold up who taps meanwhile. */
    async sendAll(): Promise<void> {
        const siteIds = await this.sites.getLoggedInSitesIds();
        const isOpen = (siteId: string) => Number(this.sites.isCurrentSite(siteId));
        for (const siteId of siteIds.toSorted((one, other) => isOpen(other) - isOpen(one))) {
            void this.sendIfPossible(siteId);
            await whenIdle(1000);
        }
    }

    /** Tries again soon, after work of an account could not be sent. */
    sendLater(siteId: string): void {
        const account = this.getAccount(siteId);
        account.timer ??= setTimeout(() => {
            account.timer = undefined;
            void this.sendIfPossible(siteId);
        }, getDelay(account.failures));
    }

    private sendAnew(): void {
        this.accounts.forEach((account) => this.forgetFailures(account));
        void this.sendAll();
    }

    /** A site that answers slowly seems to come back with each answer, also when that is an error. So these steps grow too. */
    private sendRevived(): void {
        for (const [siteId, account] of this.accounts) {
            const failures = Math.min(account.failures, account.revivals);
            const pause = account.startedAt + getDelay(failures) - performance.now();
            // What has failed a moment ago would wait for as long as if the site were still away.
            if (pause <= 0 || account.timer) {
                clearTimeout(account.timer);
                account.timer = setTimeout(() => {
                    Object.assign(account, { timer: undefined, failures, revivals: account.revivals + 1 });
                    void this.sendIfPossible(siteId);
                }, pause);
            }
        }
    }

    /** What failed while the session was over need not fail again. */
    private startAnew(siteId: string): void {
        this.forgetFailures(this.getAccount(siteId));
        this.sendLater(siteId);
    }

    private forgetFailures(account: AccountWork): void {
        clearTimeout(account.timer);
        Object.assign(account, { timer: undefined, failures: 0, revivals: 0 });
    }

    /** Never fails. Without a connection, or one that the user allows for this, the work goes on waiting. */
    private async sendIfPossible(siteId: string): Promise<void> {
        if (this.app.isOnline() && (this.app.isWifi() || !(await this.config.isSyncOnlyOnWifi()))) {
            const account = this.getAccount(siteId);
            // Nothing goes twice as often because two have it sent.
            clearTimeout(account.timer);
            account.timer = undefined;
            await this.send(siteId).catch(() => this.sendLater(siteId));
        }
    }

    /** Sends what waits in an account; all that waits when this is called. Fails when some has to go on waiting. */
    private send(siteId: string): Promise<void> {
        const account = this.getAccount(siteId);
        if (account.running) {
            account.isDue = true;

            return account.running;
        }

        account.startedAt = performance.now();
        const run = async (): Promise<void> => {
            do {
                account.isDue = false;
                await this.utils.allPromises([...this.owners].map((owner) => owner.syncWaiting(siteId)));
            } while (account.isDue);
        };
        account.running = run().then(
            () => void Object.assign(account, { failures: 0, revivals: 0 }),
            (error) => {
                account.failures++;
                throw error;
            },
        );
        const end = (): void => void (account.running = undefined);
        account.running.then(end, end);

        return account.running;
    }

    private getAccount(siteId: string): AccountWork {
        const account = this.accounts.get(siteId) ?? { isDue: false, failures: 0, revivals: 0, startedAt: 0 };
        this.accounts.set(siteId, account);

        return account;
    }
}
