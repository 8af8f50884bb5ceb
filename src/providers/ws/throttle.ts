import { HttpErrorResponse } from '@angular/common/http';

import { CoreLoggerInstance } from '@providers/logger';

interface HeldCall {
    /** Is told since when it waits, to say so if it is sent back again. */
    send: (since: number) => Promise<unknown>;
    since: number;
    resolve: (answer: unknown) => void;
    reject: (error: unknown) => void;
}

/** Keeps the calls that a busy site sent back, and all that come after them, until the site wants to hear from us again. */
export class CoreWSThrottle {
    /** Seconds to wait when the site does not say. */
    static readonly DEFAULT_WAIT = 5;
    /** The most seconds to wait: one site's word holds back the calls to all of them. */
    static readonly LONGEST_WAIT = 60;
    /** After how many seconds a call that is still sent back fails: somebody may be waiting for it. */
    static readonly PATIENCE = 60;
    /** Milliseconds between two calls that were held. */
    static readonly PACE = 200;

    private readonly queue: HeldCall[] = [];
    /** Seconds of the wait under way, or 0. */
    private wait = 0;
    private draining = false;

    /** @param makeError Makes the error of a call that waited in vain. */
    constructor(
        private readonly logger: CoreLoggerInstance,
        private readonly makeError: () => Error,
    ) {}

    get isHolding(): boolean {
        return this.queue.length > 0;
    }

    /** Sends the call in its turn. */
    hold<T>(send: (since: number) => Promise<T>, since = performance.now()): Promise<T> {
        return new Promise<T>((resolve, reject) => {
            this.queue.push({ send, since, resolve: resolve as HeldCall['resolve'], reject });
        });
    }

    /** @param since Given if it was held before. */
    holdUntilTold<T>(send: (since: number) => Promise<T>, refusal: HttpErrorResponse, since?: number): Promise<T> {
        const answer = this.hold(send, since);
        this.giveUp();
        if (!this.isHolding) {
            return answer;
        }
        if (this.wait) {
            this.logger.warn('Calls locked, trying later...');

            return answer;
        }

        const asked = parseInt(refusal.headers.get('Retry-After') ?? '', 10);
        this.wait = asked > 0 ? Math.min(asked, CoreWSThrottle.LONGEST_WAIT) : CoreWSThrottle.DEFAULT_WAIT;
        this.logger.warn(`${refusal.statusText}. Retrying in ${this.wait} seconds. ${this.queue.length} calls left.`);
        setTimeout(() => {
            this.logger.warn(`Retrying now with ${this.queue.length} calls to process.`);
            this.wait = 0;
            void this.drain();
        }, this.wait * 1000);

        return answer;
    }

    /** Others wait behind the one that was sent back, and would be as well. */
    private giveUp(): void {
        const latest = performance.now() - CoreWSThrottle.PATIENCE * 1000;
        const calls = this.queue.splice(0);
        this.queue.push(...calls.filter(({ since }) => since > latest));
        calls.filter(({ since }) => since <= latest).forEach(({ reject }) => reject(this.makeError()));
    }

    /** Lets one held call go at a time, without waiting for its answer. */
    private async drain(): Promise<void> {
        if (this.draining) {
            return;
        }
        this.draining = true;
        while (this.queue.length && !this.wait) {
            await new Promise((resolve) => setTimeout(resolve, CoreWSThrottle.PACE));
            const call = this.wait ? undefined : this.queue.shift();
            call?.send(call.since).then(call.resolve, call.reject);
        }
        this.draining = false;
        this.logger.warn(`Retry queue has stopped with ${this.queue.length} calls and ${this.wait} timeout secs.`);
    }
}
