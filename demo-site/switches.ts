import type { Exchange, ReceivedRequest } from './exchange.ts';
import { headersForApps } from './headers.ts';

/**
 * How a failing answer looks: an error page with status 500, a connection that breaks, a page in place of data, data that end
 * in the middle although the site has done what was asked, an answer that stops there without an end, or one that never comes. With 403
 * and 200 comes a reason as data, as some sites send it in place of a file.
 */
export type Failure = 'error500' | 'error403' | 'error200' | 'cut' | 'html' | 'truncated' | 'stall' | 'silence';

interface FailureRule {
    on: string;
    failure: Failure;
    times: number;
    /** Only every so many-th request fails. */
    every: number;
    seen: number;
}

const secrets = /token|password|privatetoken|^key$|secret|passport/i;

export function withoutSecrets(value: unknown): unknown {
    if (Array.isArray(value)) {
        return value.map(withoutSecrets);
    }
    if (typeof value !== 'object' || value === null) {
        return value;
    }

    return Object.fromEntries(
        Object.entries(value).map(([name, entry]) => [name, secrets.test(name) ? '***' : withoutSecrets(entry)]),
    );
}

/** The site's bad days: what tests tell it to do, and what it saw. `on` is a function's name, a path, or `*` for everything. */
export class Switches {
    readonly delays = new Map<string, number>();
    failures: FailureRule[] = [];
    throttled?: { times: number; retryAfter?: string };
    requests: ReceivedRequest[] = [];
    /** The function after whose answer the connection is lost. */
    lastAnswered?: string;
    /** The host that the site has moved to. All that comes to another one is sent there, and what was posted is lost. */
    movedTo?: string;
    /** What the web server adds to every answer. */
    headers = new Map<string, string>(Object.entries(headersForApps));

    clear(): void {
        this.delays.clear();
        this.failures = [];
        this.throttled = undefined;
        this.requests = [];
        this.lastAnswered = undefined;
        this.movedTo = undefined;
        this.headers = new Map(Object.entries(headersForApps));
    }

    /** Notes what was answered. */
    noteAnswer(names: string[]): void {
        if (this.lastAnswered && names.includes(this.lastAnswered)) {
            this.failures.unshift({ on: '*', failure: 'cut', times: Number.MAX_SAFE_INTEGER, every: 1, seen: 0 });
        }
    }

    delayFor(names: string[]): number {
        return Math.max(0, ...['*', ...names].map((name) => this.delays.get(name) ?? 0));
    }

    /** The failure that this request shall meet, if any; counts it. */
    takeFailure(names: string[]): Failure | undefined {
        const rule = this.failures.find((entry) => entry.times > 0 && (entry.on === '*' || names.includes(entry.on)));
        if (!rule || ++rule.seen % rule.every) {
            return undefined;
        }
        rule.times--;

        return rule.failure;
    }

    /**
     * Makes the answer fail as told. Returns whether it did.
     *
     * @param work What was asked for. The site has done it when only its answer gets lost on the way.
     */
    async spoil(exchange: Exchange, names: string[], work?: () => Promise<unknown>): Promise<boolean> {
        const delay = this.delayFor(names);
        if (delay) {
            await new Promise((resolve) => setTimeout(resolve, delay));
        }
        if (this.throttled && this.throttled.times > 0) {
            this.throttled.times--;
            const { retryAfter } = this.throttled;
            exchange.send(429, 'text/plain', 'Too many requests', retryAfter === undefined ? {} : { 'Retry-After': retryAfter });

            return true;
        }
        const failure = this.takeFailure(names);
        switch (failure) {
            case 'error500':
                exchange.html('<h1>Internal Server Error</h1>', 500);
                return true;
            case 'error403':
            case 'error200':
                exchange.json(
                    { error: 'You may not have this file.', errorcode: 'nopermissions' },
                    failure === 'error200' ? 200 : 403,
                );
                return true;
            case 'cut':
                exchange.request.socket.destroy();
                return true;
            case 'html':
                exchange.html('<!doctype html><title>Log in</title><p>Please log in to the network of this hotel.</p>');
                return true;
            case 'truncated':
                await work?.();
                exchange.send(200, 'application/json', '{"courses":[{"id":2,"fullna');
                return true;
            case 'stall':
                exchange.response.writeHead(200, { 'Content-Type': 'application/json' });
                exchange.response.write('{"courses":[{"id":2,"fullna');
                return true;
            case 'silence':
                return true;
            default:
                return false;
        }
    }
}
