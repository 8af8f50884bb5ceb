import { DestroyRef, ElementRef, inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreErrorRecord } from '@classes/error';
import { CoreEventLateAnswerData, CoreEventName, CoreEventObserver, CoreEventsData, CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** How long people can read how old something is, in milliseconds. */
const AGE_TIME = 8000;

/** Codes of what a site refuses only for a while: somebody else is writing there, or it opens later. */
const PASSING_REFUSALS = /locked|not_?open|notyet/;

/** What sites, or the app, have said when there was nothing to show, and whether trying again may help. */
const refusals = new Map<string, { mayPass: boolean }>();

export const findRefusal = (message: string): { mayPass: boolean } | undefined => refusals.get(message);

/**
 * The life of a page or component: what it listens to ends with it, and nobody is told any more what failed for it once it is gone.
 * To be made in a field: `private readonly screen = new CoreScreen()`.
 */
export class CoreScreen {
    protected readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly destroyRef = inject(DestroyRef);
    private readonly events = inject(CoreEventsProvider);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef, { optional: true })?.nativeElement;

    get isGone(): boolean {
        return this.destroyRef.destroyed;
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

    /** Whether its page is the one that people see. */
    isOnScreen(): boolean {
        return this.getPage()?.checkVisibility() ?? true;
    }

    /** Runs it once people see the page: at once, or when they come back to it. */
    protected whenOnScreen(run: () => void): void {
        const page = this.getPage();
        if (!page || page.checkVisibility()) {
            run();

            return;
        }
        const observer = new IntersectionObserver(() => {
            if (page.checkVisibility()) {
                stop();
                run();
            }
        });
        const stop = this.atEnd(() => observer.disconnect());
        observer.observe(page);
    }

    private getPage(): Element | null | undefined {
        return this.host?.closest('.ion-page');
    }

    /** Gives the operation that does it earlier. */
    private atEnd(end: () => void): () => void {
        if (this.isGone) {
            end();

            return () => undefined;
        }
        const forget = this.destroyRef.onDestroy(end);

        return () => {
            forget();
            end();
        };
    }
}

/**
 * The life of a page or component that shows what a site tells. Where a slow site lets it show what was stored, it reads that again when
 * the site has told something new after all: whoever can say that reading failed has said how to read.
 */
export class CoreContentScreen extends CoreScreen {
    /** Why the screen has nothing to show, for `<core-load-error>`; empty once there is something. */
    readonly loadError = signal('');

    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly time = inject(CoreTimeUtilsProvider);
    /** What came last, if it was not read yet. */
    private due?: CoreEventLateAnswerData;
    /** Whether it is being read, which nobody has asked for. */
    private isTakingOver = false;
    private hasToldAge = false;

    /**
     * @param read Reads what is stored, and shows it without a sign that it does: somebody may be reading. It makes nothing old before,
     * or the site would be asked anew. Where people write or play in what is shown, it stays as it is, and `tellAge` tells them.
     * @param isMeant Whether an answer is one that the screen may show.
     */
    constructor(
        private readonly read: (tellAge: () => void) => unknown,
        isMeant: (data: CoreEventLateAnswerData) => boolean = () => true,
    ) {
        super();
        this.on(
            CoreEventsProvider.LATE_ANSWER,
            (data) => {
                if (isMeant(data)) {
                    const isKnown = !!this.due;
                    this.due = data;
                    if (!isKnown) {
                        this.whenOnScreen(() => void this.takeOver());
                    }
                }
            },
            inject(CoreSitesProvider).getCurrentSiteId(),
        );
    }

    /**
     * Tells once that loading failed: in place of the content as long as there is none, and above it where there is. Who has gone on
     * to another screen meanwhile would take it for that one's.
     *
     * @param defaultMessage Key or text, for an error without a message of its own.
     */
    showLoadError(error: unknown, defaultMessage: string, hasContent = false): void {
        if (hasContent) {
            if (this.isOnScreen() && !this.isTakingOver) {
                this.showError(error, defaultMessage);
            }
        } else {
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

    private async takeOver(): Promise<void> {
        if (this.isTakingOver) {
            return;
        }
        this.isTakingOver = true;
        while (this.due && !this.isGone) {
            const { storedAt } = this.due;
            this.due = undefined;
            try {
                await this.read(() => this.tellAge(storedAt));
            } catch {
                // What is there stays.
            }
        }
        this.isTakingOver = false;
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
