import { DestroyRef, ElementRef, inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreEventLateAnswerData, CoreEventName, CoreEventObserver, CoreEventsData, CoreEventsProvider } from '@providers/events';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';

/**
 * The life of a page or component: what it listens to ends with it, and nobody is told any more what failed for it once it is gone.
 * To be made in a field: `private readonly screen = new CoreScreen()`.
 */
export class CoreScreen {
    /** Why the screen has nothing to show, for `<core-load-error>`; empty once there is something. */
    readonly loadError = signal('');

    private readonly destroyRef = inject(DestroyRef);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef, { optional: true })?.nativeElement;
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);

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

    /**
     * Has the screen read its content again when a slow site tells something new after all. What is stored by then is found at once.
     *
     * @param isMeant Whether the answer is one that the screen shows; by default any may be.
     */
    onLateAnswer(
        reload: () => Promise<unknown>,
        siteId: string,
        isMeant: (data: CoreEventLateAnswerData) => boolean = () => true,
    ): void {
        let reloading: Promise<unknown> | undefined;
        let isDue = false;
        const run = async (): Promise<void> => {
            while (isDue && !this.isGone) {
                isDue = false;
                await reload().catch(() => undefined);
            }
            reloading = undefined;
        };
        this.on(
            CoreEventsProvider.LATE_ANSWER,
            (data) => {
                if (isMeant(data)) {
                    isDue = true;
                    reloading ??= run();
                }
            },
            siteId,
        );
    }

    /** @param defaultMessage Key or text, for an error without a message of its own. */
    showError(error: unknown, defaultMessage: string): void {
        if (!this.isGone) {
            void this.domUtils.showErrorModalDefault(error, defaultMessage, true);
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
        } else {
            const own = this.textUtils.getErrorMessageFromError(error) && this.domUtils.getErrorMessage(error);
            this.loadError.set(own || this.translate.instant(defaultMessage));
        }
    }

    /** Whether its page is the one that people see. */
    isOnScreen(): boolean {
        return this.host?.closest('.ion-page')?.checkVisibility() ?? true;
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
