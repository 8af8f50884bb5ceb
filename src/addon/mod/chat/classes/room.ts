import { computed, DestroyRef, inject, signal } from '@angular/core';

import { CoreError } from '@classes/error';
import { DeviceNetwork } from '@device/network';
import { CoreHeld, CoreScreen } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModChatProvider } from '../providers/chat';
import { AddonModChatHelperProvider } from '../providers/chat-helper';
import type { AddonModChatMessage } from '../providers/records';

/**
 * How far back each question reaches behind the last answer, in seconds. Times of messages are whole seconds, so one may come after
 * the answer that its own second belongs to.
 */
const OVERLAP = 5;

/** "interrupted" ends by itself, "refused" only if somebody tries again. */
export type AddonModChatRoomState = 'opening' | 'live' | 'interrupted' | 'refused';

/** What the user has said, until it is known to have arrived. */
export interface AddonModChatPending {
    /** HTML. */
    text: string;
    /** Whom it beeps, in place of saying something. */
    beep: number | string;
}

interface Delivery extends AddonModChatPending {
    /** The messages that were there before. */
    known: ReadonlySet<string>;
    /** "unsure": the connection broke, and it may have arrived or not. */
    state: 'sending' | 'sent' | 'unsure';
    end: PromiseWithResolvers<void>;
}

/**
 * The chat that the user is in. On a network that comes and goes, each message arrives once, and shows in its place: what may be lost
 * is sent again only when the site turns out not to have it. To be made in a field of the screen.
 */
export class AddonModChatRoom {
    readonly state = signal<AddonModChatRoomState>('opening');
    readonly pending = signal<AddonModChatPending | undefined>(undefined);
    readonly isOnline = signal(true);
    /** Why the site does not let the user in any more. */
    readonly refusal = signal<unknown>(undefined);
    readonly messages = computed(() => this.helper.formatMessages(this.currentUserId, this.records()));
    /** One message at a time. */
    readonly canSend = computed(() => this.isOnline() && this.state() === 'live' && !this.pending());
    readonly currentUserId: number;
    readonly siteId: string;
    sessionId = '';

    private readonly app = inject(CoreAppProvider);
    private readonly chat = inject(AddonModChatProvider);
    private readonly destroyRef = inject(DestroyRef);
    private readonly helper = inject(AddonModChatHelperProvider);
    private readonly screen = new CoreScreen();
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    /** As the site gave them, in their order. */
    private readonly records = signal<readonly AddonModChatMessage[]>([]);
    private lastTime = 0;
    private polling?: CoreHeld;
    private isPolling = false;
    private delivery?: Delivery;

    constructor(private readonly getPlace: () => { chatId: number; courseId: number }) {
        const sites = inject(CoreSitesProvider);
        this.siteId = sites.getCurrentSiteId();
        this.currentUserId = sites.getCurrentSiteUserId() ?? 0;
        this.isOnline.set(this.app.isOnline());
        const network = inject(DeviceNetwork)
            .onchange()
            .subscribe(() => {
                this.isOnline.set(this.app.isOnline());
                void this.poll();
            });
        this.destroyRef.onDestroy(() => {
            network.unsubscribe();
            this.stopPolling();
            this.leave();
        });
    }

    /** Goes in, and follows what is said from then on. Fails when the user does not get in. */
    async open(): Promise<void> {
        this.state.set('opening');
        await this.login();
        await this.fetch();
        this.goOn();
    }

    /** Looks for what is new, unless that is under way. Never fails: `state` tells how it went. */
    async poll(): Promise<void> {
        if (this.isPolling || !this.isOnline() || this.state() === 'opening' || this.destroyRef.destroyed) {
            return;
        }
        this.isPolling = true;
        try {
            await this.renewed(() => this.fetch());
            this.goOn();
        } catch (error) {
            if (this.destroyRef.destroyed) {
                return;
            }
            if (this.utils.isWebServiceError(error)) {
                this.stopPolling();
                this.refusal.set(error);
                this.state.set('refused');
            } else {
                this.state.set('interrupted');
            }
        } finally {
            this.isPolling = false;
        }
    }

    /**
     * Says something, or beeps somebody. Completes when it has arrived, however long the network takes, and fails when the site
     * refuses it.
     */
    async send(text: string, beep: number | string = 0): Promise<void> {
        if (!this.canSend()) {
            // The connection may break while somebody taps.
            throw new CoreError();
        }
        const known = new Set(this.records().map(getKey));
        this.delivery = { text, beep, known, state: 'sending', end: Promise.withResolvers() };
        this.pending.set(this.delivery);
        void this.deliver(this.delivery);

        return this.delivery.end.promise;
    }

    private async deliver(delivery: Delivery): Promise<void> {
        const isRepeated = delivery.state === 'unsure';
        delivery.state = 'sending';
        try {
            await this.renewed(() => this.chat.sendMessage(this.sessionId, delivery.text, delivery.beep, this.siteId));
            delivery.state = 'sent';
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                this.endDelivery();
                delivery.end.reject(error);

                return;
            }
            delivery.state = 'unsure';
            if (isRepeated && !this.destroyRef.destroyed) {
                // A site in trouble is not asked without a pause: the next question comes by itself.
                return;
            }
        }
        if (this.destroyRef.destroyed) {
            this.leave();
        } else {
            await this.poll();
        }
    }

    /** Who has left does not see what becomes of a message: what is not known to have arrived counts as not sent. */
    private leave(): void {
        const { delivery } = this;
        if (delivery && delivery.state !== 'sending') {
            this.endDelivery();
            if (delivery.state === 'sent') {
                delivery.end.resolve();
            } else {
                delivery.end.reject(new CoreError());
            }
        }
    }

    /** Settles what became of a message, now that it is known what the site has. */
    private settle(delivery: Delivery, before: Delivery['state']): void {
        const isThere = this.records().some((message) => !delivery.known.has(getKey(message)) && this.isThat(message, delivery));
        if (isThere || before === 'sent') {
            this.endDelivery();
            delivery.end.resolve();
        } else if (before === 'unsure') {
            void this.deliver(delivery);
        }
    }

    private endDelivery(): void {
        this.delivery = undefined;
        this.pending.set(undefined);
    }

    private isThat({ userid, message }: AddonModChatMessage, { text, beep }: Delivery): boolean {
        const toPlain = (html: string) => this.textUtils.toLine(html);
        // The site may have made a picture or a link of some of it.
        const isSame = toPlain(message) === toPlain(beep ? `beep ${beep}` : text) || /<(a|img|span|video|audio)\b/i.test(message);

        return Number(userid) === this.currentUserId && isSame;
    }

    private async login(): Promise<void> {
        this.sessionId = await this.chat.loginUser(this.getPlace().chatId, this.siteId);
    }

    /** Does something, and if the site refuses, once more after a new login: it may have forgotten who is here. */
    private async renewed(work: () => Promise<unknown>): Promise<void> {
        try {
            await work();
        } catch (error) {
            if (!this.utils.isWebServiceError(error) || this.destroyRef.destroyed) {
                throw error;
            }
            await this.login();
            await work();
        }
    }

    private async fetch(): Promise<void> {
        const { delivery, lastTime } = this;
        const before = delivery?.state;
        const known = new Set(this.records().map(getKey));
        // Without ids nobody could tell a message that comes twice from one that was said twice.
        const hasIds = this.records().every(({ id }) => id !== undefined);
        const since = lastTime && hasIds ? Math.max(1, lastTime - OVERLAP) : lastTime;

        const { messages, chatnewlasttime } = await this.chat.getLatestMessages(this.sessionId, since, this.siteId);
        const added = messages.filter((message) => message.id === undefined || !known.has(getKey(message)));
        const nameless = this.records().filter(({ userfullname }) => userfullname === undefined);
        await this.chat.getMessagesUserData([...nameless, ...added], this.getPlace().courseId, this.siteId);
        if (this.destroyRef.destroyed) {
            return;
        }
        this.lastTime = Math.max(lastTime, Number(chatnewlasttime) || 0);
        if (added.length || nameless.length) {
            this.records.update((records) => [...records, ...added].sort(compare));
        }
        if (delivery && before && delivery === this.delivery) {
            this.settle(delivery, before);
        }
    }

    private goOn(): void {
        if (this.destroyRef.destroyed) {
            return;
        }
        this.state.set('live');
        this.refusal.set(undefined);
        this.polling ??= this.screen.repeat(() => void this.poll(), AddonModChatProvider.POLL_INTERVAL);
    }

    private stopPolling(): void {
        this.polling?.end();
        this.polling = undefined;
    }
}

const getKey = ({ id, userid, timestamp, message }: AddonModChatMessage): string =>
    id === undefined ? `${userid}:${timestamp}:${message}` : String(id);

/** In the order in which they were said; in the same second, that of their ids. */
const compare = (one: AddonModChatMessage, other: AddonModChatMessage): number =>
    one.timestamp - other.timestamp || (Number(one.id) || 0) - (Number(other.id) || 0);
