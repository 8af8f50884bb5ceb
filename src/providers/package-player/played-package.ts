import { timeoutPromise } from '@providers/utils/promises';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';

import { endFrame, FloodWatch } from '@singletons/frame-floods';
import type { MessageToApp, MessageToPlayer, PlayerStart } from '../../player/messages';
import { removeCookies } from './cookies';
import type { CorePackageFiles } from './package-files';

/** What a package may call, and where its changes go. */
export interface CorePackageInterface {
    /** As in `src/player/interfaces.ts`. */
    name: string;
    /** Whether it goes on from what was stored, so that it plays in one place at a time: where it begins, it ends elsewhere. */
    isAlone?: boolean;
    /** Gives what it can answer from at once. Called each time it begins: more may have been stored since the last time. */
    begin(): Promise<CorePackageStart>;
    /** Stores changes for good. Should that fail they come again, at the latest when the package is played next. */
    store(changes: Record<string, string>): Promise<unknown>;
}

export interface CorePackageStart {
    data: Record<string, string>;
    /** Whether what was left in the player has been fetched with `collectChanges`, so that nothing there is new. */
    hasAll?: boolean;
}

/** What people can be told of why a package does not play. */
export type CorePackageFailure = 'blocked' | 'other' | 'unreachable';

export interface CorePackagePlayerOptions {
    packageInterface?: Pick<CorePackageInterface, 'store'>;
    /** A page of the package has loaded. */
    onLoad?(): void;
    /** The package says how high its content is, in pixels. */
    onHeight?(height: number): void;
    /** The package wants to listen to the user, which it may not. */
    onMicrophone?(): void;
    /** It cannot be shown. */
    onError?(reason: string, kind: CorePackageFailure): void;
    /** The user seems to follow a link that leads out of the package; only the package knows what the link looked like. */
    onOpen?(url: string): Promise<unknown>;
    /** It had to end for another one: see `CorePackageOrigins.enter`. Its frame is gone. */
    onReplaced?(): void;
}

/** A package may leave its frame with work still to do, which is how long it has for it, in milliseconds. */
const LAST_WORDS = 2000;

/** How much later than the frame itself its first word may come, in milliseconds. */
const FIRST_WORD = 5000;

/** The same where only the answer of its server is known to be there: scripts may still be on a slow line, in milliseconds. */
const SLOW_WORD = 20_000;

/** A player without a package that has not ended by then never will, in milliseconds. */
const HIDDEN_WORK = 15_000;

/** How long after a tap a browser says that the user has just tapped, in milliseconds. */
const TAP_LIFE = 5000;

/** Whether the browser says with a message that the user has just tapped where it comes from. Others know only of taps in the app. */
const tellsOfTaps = 'userActivation' in MessageEvent.prototype;

/** No content is higher, in pixels; a package may say anything. */
const MAX_HEIGHT = 20_000;

/** A package that plays in a frame. */
export class CorePlayedPackage {
    private readonly port: MessagePort;
    private readonly answer: MessagePort;
    private readonly ended = Promise.withResolvers<void>();
    private storing: Promise<unknown> = Promise.resolve();
    private newest = 0;
    private timer?: ReturnType<typeof setTimeout>;
    /** Firefox sends no "load" for a frame whose server can't be reached, but tells that the request has ended. */
    private readonly requests = new PerformanceObserver((ended) => {
        if (ended.getEntriesByName(`${this.origin}/`).length) {
            this.timer ??= this.awaitWord(SLOW_WORD);
        }
    });
    // It may ask for thousands of files at once.
    private readonly flood = new FloodWatch(5000);
    /** Films must not go on below another page. */
    private readonly sight = new ResizeObserver(
        () => this.frame.getClientRects().length || this.tell({ type: 'stored', number: 0, isHidden: true }),
    );
    /** Until when no tap can be a new one. */
    private tapsAreOld = 0;
    private isReady = false;
    private hasFailed = false;
    isOver = false;

    constructor(
        private readonly frame: HTMLIFrameElement,
        readonly origin: string,
        private readonly start: PlayerStart,
        private readonly files?: CorePackageFiles,
        private readonly options: CorePackagePlayerOptions = {},
    ) {
        ({ port1: this.port, port2: this.answer } = new MessageChannel());
        this.port.addEventListener('message', (event) => void this.hear(event));
        this.port.start();
        window.addEventListener('message', this.greet);
        frame.addEventListener('load', () => {
            clearTimeout(this.timer);
            this.timer = this.awaitWord(FIRST_WORD);
        });
        this.requests.observe({ type: 'resource' });
        frame.src = `${origin}/`;
        this.sight.observe(frame);
        // Few wait for it; why it failed is told in another way.
        this.ended.promise.catch(() => undefined);
    }

    get name(): string {
        return this.start.name;
    }

    /** Lets the package say goodbye while everything it calls is still there. Its frame can be removed afterwards. */
    async close(): Promise<void> {
        this.tell({ type: 'close' });
        const ended = this.ended.promise.catch(() => undefined);
        await Promise.race([ended, new Promise((resolve) => setTimeout(resolve, LAST_WORDS))]);
        await this.storing;
        this.dispose();
    }

    /** Ends for good, whatever the package does. */
    async giveWay(): Promise<void> {
        await this.close();
        this.frame.remove();
        this.options.onReplaced?.();
    }

    /** To be called when its frame goes. Changes that were made are still stored. */
    dispose(): void {
        clearTimeout(this.timer);
        this.requests.disconnect();
        this.sight.disconnect();
        window.removeEventListener('message', this.greet);
        this.isOver = true;
        removeCookies();
    }

    /** Completes when the player has nothing left to do. */
    whenEnded(): Promise<void> {
        return this.ended.promise;
    }

    private readonly greet = ({ source, origin }: MessageEvent): void => {
        if (source && source === this.frame.contentWindow && origin === this.origin && !this.isReady) {
            this.isReady = true;
            this.requests.disconnect();
            window.removeEventListener('message', this.greet);
            this.frame.contentWindow!.postMessage(this.start, origin, [this.answer]);
        }
    };

    private awaitWord(time: number): ReturnType<typeof setTimeout> {
        return setTimeout(() => !this.isReady && this.fail(`No player at ${this.origin}`, 'unreachable'), time);
    }

    private tell(message: MessageToPlayer): void {
        this.port.postMessage(message);
    }

    private fail(reason: string, kind: CorePackageFailure = 'other'): void {
        // A package could say so again and again.
        if (!this.isOver && !this.hasFailed) {
            this.hasFailed = true;
            this.options.onError?.(reason, kind);
        }
        this.ended.reject(new Error(reason));
    }

    /** Anything may come from there: only what this one package is allowed is done. */
    private async hear(event: MessageEvent<MessageToApp>): Promise<void> {
        const {
            data: message,
            ports: [answer],
        } = event;
        if (this.flood.isFlood()) {
            this.port.close();
            endFrame(this.frame);

            return;
        }
        switch (message.type) {
            case 'file':
                answer?.postMessage((await this.files?.find(String(message.path))) ?? null);
                break;
            case 'loaded':
                if (!this.isOver) {
                    this.options.onLoad?.();
                }
                break;
            case 'height':
                if (!this.isOver && message.height > 0) {
                    this.options.onHeight?.(Math.min(Number(message.height), MAX_HEIGHT));
                }
                break;
            case 'microphone':
                if (!this.isOver) {
                    this.options.onMicrophone?.();
                }
                break;
            case 'open':
                // A package opens nothing by itself.
                if (!this.isOver && CoreHtmlCleaner.isPageOfOthers(String(message.url)) && this.isTapped(event)) {
                    void this.letOpen(String(message.url));
                }
                break;
            case 'changes':
                this.store(message.changes, message.number);
                break;
            case 'closed':
                this.ended.resolve();
                break;
            case 'failed':
                this.fail(message.reason, message.isStorageBlocked ? 'blocked' : 'other');
        }
    }

    /** One tap opens one page: a package could ask again and again. */
    private async letOpen(url: string): Promise<void> {
        if (Date.now() < this.tapsAreOld) {
            return;
        }
        const asked = Date.now();
        this.tapsAreOld = Infinity;
        await this.options.onOpen?.(url);
        // What it said before may still be on its way.
        this.tapsAreOld = Math.max(Date.now() + (tellsOfTaps ? 1000 : TAP_LIFE), asked + TAP_LIFE);
    }

    /** Whether the user has just tapped in this package. A tap in the app says nothing about it. */
    private isTapped({ userActivation }: MessageEvent & { userActivation?: UserActivation | null }): boolean {
        return tellsOfTaps
            ? !!userActivation?.isActive
            : document.activeElement === this.frame && navigator.userActivation?.isActive !== false;
    }

    private store(changes: Record<string, string>, number: number): void {
        const { packageInterface } = this.options;
        if (packageInterface) {
            this.newest = number;
            this.storing = this.storing
                // Each message brings all that is not stored, so those that came meanwhile can be left out.
                .then(async () => {
                    if (number === this.newest) {
                        await packageInterface.store(changes);
                        this.tell({ type: 'stored', number });
                    }
                })
                .catch((error) => {
                    if (!this.files) {
                        // A player without a package is there for nothing else.
                        this.fail(String(error));
                    }
                });
        }
    }
}

/** Has a player do something that needs no package, out of sight. Fails when it could not be done. */
export async function runHiddenPlayer(origin: string, start: PlayerStart, options?: CorePackagePlayerOptions): Promise<void> {
    const frame = document.createElement('iframe');
    frame.hidden = true;
    const player = new CorePlayedPackage(frame, origin, start, undefined, options);
    document.body.append(frame);
    try {
        await timeoutPromise(player.whenEnded(), HIDDEN_WORK);
    } finally {
        player.dispose();
        frame.remove();
    }
}
