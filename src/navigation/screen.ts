import { DestroyRef, ElementRef, inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCanceledError } from '@classes/canceled-error';
import type { CoreErrorRecord } from '@classes/error';
import { CoreEventLateAnswerData, CoreEventName, CoreEventObserver, CoreEventsData, CoreEventsProvider } from '@providers/events';
import { CoreSiteReader } from '@providers/site/reader';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { NAV_PAGE, NavController } from './nav-controller';
import { CoreReturns, type CoreReturnScreen } from './returns';

/** How long people can read how old something is, in milliseconds. */
const AGE_TIME = 8000;

/** For how long people may look at something else in the app until a screen rests, in milliseconds. */
export const REST_TIME = 3 * 60_000;

/** Codes of what a site refuses only for a while: somebody else is writing there, or it opens later. */
const PASSING_REFUSALS = /locked|not_?open|notyet/;

/** What sites, or the app, have said when there was nothing to show, and whether trying again may help. */
const refusals = new Map<string, { mayPass: boolean }>();

export const findRefusal = (message: string): { mayPass: boolean } | undefined => refusals.get(message);

/** What somebody began, and has to end: a lock, a clock, work that is held back. */
export interface CoreHeld {
    end(): void;
}

/**
 * The life of a page or component: what it listens to and holds ends with it, and nobody is told any more what failed for it once it
 * is gone. To be made in a field: `private readonly screen = new CoreScreen()`.
 */
export class CoreScreen {
    protected readonly domUtils = inject(CoreDomUtilsProvider);
    protected readonly textUtils = inject(CoreTextUtilsProvider);
    protected readonly translate = inject(TranslateService);
    private readonly destroyRef = inject(DestroyRef);
    private readonly events = inject(CoreEventsProvider);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef, { optional: true })?.nativeElement;
    private readonly nav = inject(NavController, { optional: true });
    private readonly navPage = inject(NAV_PAGE, { optional: true });

    /** Whether people have left it, also while its page still slides out. */
    get isGone(): boolean {
        return this.destroyRef.destroyed || (!!this.navPage && !!this.nav?.isLeaving(this.navPage));
    }

    /**
     * Begins what has to end with the screen at the latest: `this.editing = this.screen.hold(() => this.sync.startEditing(id))`. For a
     * screen that is gone it doesn't begin: this fails with a `CoreCanceledError`, so that nothing after it runs either.
     */
    hold<Held extends CoreHeld>(begin: () => Held): Held {
        this.stopIfGone();
        const held = begin();
        const end = held.end.bind(held);

        return Object.assign(held, { end: this.atEnd(end) });
    }

    /**
     * Does a step that nobody needs once the screen is gone, and after which others follow: `await this.screen.ask(() => this.open())`.
     * Where people have left before it, or meanwhile, this fails with a `CoreCanceledError`, whatever came of the step.
     */
    async ask<T>(step: () => T | Promise<T>): Promise<T> {
        this.stopIfGone();
        try {
            return await step();
        } finally {
            this.stopIfGone();
        }
    }

    /** Listens to an event of the app; with a site id, only to that account's. */
    on<Name extends CoreEventName>(
        name: Name,
        callBack: (data: CoreEventsData[Name]) => void,
        siteId?: string,
    ): CoreEventObserver {
        const observer = this.events.on(name, callBack, siteId);

        return { off: this.atEnd(() => observer.off()) };
    }

    /** @param defaultMessage Key or text, for an error without a message of its own. */
    showError(error: unknown, defaultMessage: string): void {
        if (!this.isGone) {
            void this.domUtils.showErrorModalDefault(error, defaultMessage, true);
        }
    }

    /**
     * The same for a change that people have made, and that only the site could take. Whoever has gone on meanwhile hears of it too, and
     * reads beside the reason what it was.
     *
     * @param defaultMessage Says what was not done.
     */
    showFailedChange(error: unknown, defaultMessage: string): void {
        if (!this.isGone && this.isOnScreen()) {
            this.showError(error, defaultMessage);
        } else if (this.domUtils.getErrorMessage(error) !== null) {
            const texts = [this.translate.instant(defaultMessage), this.textUtils.getErrorMessageFromError(error)];
            void this.domUtils.showErrorModal(this.textUtils.buildSeveralParagraphsMessage(texts));
        }
    }

    /** Whether its page is the one that people see. */
    isOnScreen(): boolean {
        return this.getPage()?.checkVisibility() ?? true;
    }

    /** Runs it once people see the page, or a part of it: at once, or when they come back to it. */
    whenOnScreen(run: () => void, part = this.getPage()): void {
        const page = this.getPage();
        // A list may lie below its own item, on the same page. Forms that wait for an answer, and texts, may be inert further in.
        const isSeen = () => !!part?.checkVisibility() && !page?.querySelector(':scope > [inert]');
        if (!part || isSeen()) {
            run();

            return;
        }
        const look = (): void => {
            if (isSeen()) {
                stop();
                run();
            }
        };
        const observer = new IntersectionObserver(look);
        page?.addEventListener('ionViewDidEnter', look);
        const stop = this.atEnd(() => {
            observer.disconnect();
            page?.removeEventListener('ionViewDidEnter', look);
        });
        observer.observe(part);
    }

    /**
     * Does something again and again, as asking for news or keeping a lock. It stops when its page has been covered for some minutes, and
     * goes on as soon as people are back.
     *
     * @param interval In milliseconds.
     */
    repeat(run: () => void, interval: number): CoreHeld {
        return this.hold(() => {
            let timer: ReturnType<typeof setInterval>;
            let isOver = false;
            const begin = (): void => {
                let lastSeen = Date.now();
                timer = setInterval(() => {
                    lastSeen = this.isOnScreen() ? Date.now() : lastSeen;
                    if (Date.now() - lastSeen < REST_TIME) {
                        run();

                        return;
                    }
                    clearInterval(timer);
                    this.whenOnScreen(() => {
                        if (!isOver) {
                            run();
                            begin();
                        }
                    });
                }, interval);
            };
            begin();

            return {
                end: () => {
                    isOver = true;
                    clearInterval(timer);
                },
            };
        });
    }

    private getPage(): Element | null | undefined {
        return this.host?.closest('.ion-page');
    }

    private stopIfGone(): void {
        if (this.isGone) {
            throw new CoreCanceledError();
        }
    }

    /** Does it once. Gives the operation that does it earlier. */
    private atEnd(end: () => void): () => void {
        if (this.destroyRef.destroyed) {
            end();

            return () => undefined;
        }
        let isOver = false;
        const endOnce = (): void => {
            if (!isOver) {
                isOver = true;
                forget();
                end();
            }
        };
        const forget = this.destroyRef.onDestroy(endOnce);

        return endOnce;
    }
}

/**
 * Marks the methods with which a page or component loads what it shows. Its `CoreContentScreen`, in the field `screen`, learns so what
 * was asked for it.
 */
export function CoreReads(): MethodDecorator {
    return (_target, _name, descriptor: PropertyDescriptor) => {
        const method = descriptor.value as (...args: unknown[]) => unknown;
        descriptor.value = function (this: { screen: CoreContentScreen }, ...args: unknown[]) {
            return this.screen.reader.read(() => method.apply(this, args));
        };
    };
}

/**
 * The life of a page or component that shows what a site tells. Where a slow site lets it show what was stored, it reads that again when
 * the site has told something new after all. It learns from `@CoreReads()` what it has asked.
 */
export class CoreContentScreen extends CoreScreen implements CoreReturnScreen {
    /** Why the screen has nothing to show, for `<core-load-error>`; empty once there is something. */
    readonly loadError = signal('');
    readonly reader = new CoreSiteReader();

    private readonly returns = inject(CoreReturns);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    /** What came last, if it was not read yet. */
    private due?: Pick<CoreEventLateAnswerData, 'storedAt'> & { isReturn?: boolean };
    private isBusy = false;
    private hasToldAge = false;

    /**
     * @param read Reads what is stored, and shows it without a sign that it does: somebody may be reading. It makes nothing old before,
     * or the site would be asked anew. Where people write or play in what is shown, it stays as it is, and `tellAge` tells them.
     * `isReturn` says that they were away for a while, so that what was new then need not be marked any more.
     * @param isMeant Whether an answer, of those that it has asked for, is one that changes what it shows. It is also asked of stored
     * copies that the site has changed, which nobody else hears of.
     */
    constructor(
        private readonly read: (tellAge: () => void, isReturn: boolean) => unknown,
        isMeant?: (data: CoreEventLateAnswerData) => boolean,
    ) {
        super();
        const stopReturns = this.returns.add(this);
        inject(DestroyRef).onDestroy(() => {
            stopReturns();
            this.reader.end();
        });
        const siteId = inject(CoreSitesProvider).getCurrentSiteId();
        const take = (data: CoreEventLateAnswerData): void => {
            if (isMeant?.(data) ?? true) {
                this.renewWhenSeen(data);
            }
        };
        this.on(
            CoreEventsProvider.LATE_ANSWER,
            (data) => {
                if (data.cacheId === undefined ? isMeant : this.reader.hasAsked(data.cacheId)) {
                    take(data);
                }
            },
            siteId,
        );
        this.on(
            CoreEventsProvider.ANSWERS_OUTDATED,
            ({ cacheKeys, siteId: id }) => this.reader.findAsked(cacheKeys).forEach((asked) => take({ ...asked, siteId: id })),
            siteId,
        );
    }

    /** Whether the running code only takes over what came late: nobody has asked for it, so what people chose and typed stays. */
    get isTakingOver(): boolean {
        const reading = CoreSiteReader.getReading();

        return reading?.reader === this.reader && reading.isTakingOver;
    }

    override showError(error: unknown, defaultMessage: string): void {
        if (!this.isTakingOver) {
            super.showError(error, defaultMessage);
        }
    }

    /**
     * Tells once that loading failed: in place of the content as long as there is none, and above it where there is. Who has gone on
     * to another screen meanwhile would take it for that one's.
     *
     * @param defaultMessage Key or text, for an error without a message of its own.
     */
    showLoadError(error: unknown, defaultMessage: string, hasContent = false): void {
        if (hasContent) {
            if (this.isOnScreen()) {
                this.showError(error, defaultMessage);
            }
        } else if (!this.isGone) {
            const own = this.textUtils.getErrorMessageFromError(error) && this.domUtils.getErrorMessage(error);
            const message = own || (this.translate.instant(defaultMessage) as string);
            if (this.utils.isWebServiceError(error)) {
                refusals.set(message, { mayPass: PASSING_REFUSALS.test((error as CoreErrorRecord).errorcode ?? '') });
            } else {
                refusals.delete(message);
            }
            this.loadError.set(message);
        }
    }

    /** What was made old is asked for anew. Forms and attempts stay as they are, and have nothing to tell. */
    renew(): Promise<void> {
        this.due = { ...this.due, isReturn: true };

        return this.takeOver();
    }

    /** The same once people see it: at once, or when they come back. However much was made old until then, it does so once. */
    renewWhenSeen(due: Pick<CoreEventLateAnswerData, 'storedAt'> = {}): void {
        const isKnown = !!this.due;
        this.due = due;
        if (!isKnown) {
            this.whenOnScreen(() => void this.takeOver());
        }
    }

    /**
     * Has the screen show what has changed since its answers were stored, if that was a while ago. Nobody waits for this.
     *
     * @param rulings Functions of which only what was asked since the screen was opened will do.
     */
    renewOld(rulings?: readonly string[]): Promise<void> {
        return this.returns.renewOld(this, rulings);
    }

    private async takeOver(): Promise<void> {
        if (this.isBusy) {
            return;
        }
        this.isBusy = true;
        while (this.due && !this.isGone) {
            const { storedAt, isReturn = false } = this.due;
            this.due = undefined;
            try {
                await this.reader.takeOver(() => this.read(() => this.tellAge(storedAt), isReturn));
            } catch {
                // What is there stays.
            }
        }
        this.isBusy = false;
    }

    /** Once: who knows it goes on undisturbed. */
    private tellAge(storedAt?: number): void {
        if (storedAt && !this.hasToldAge && !this.isGone) {
            this.hasToldAge = true;
            const date = this.time.userDate(storedAt, 'core.strftimedatetime');
            this.domUtils.showToast(this.translate.instant('core.olderthansite', { $a: date }), false, AGE_TIME);
        }
    }
}
