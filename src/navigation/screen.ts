import { DestroyRef, inject } from '@angular/core';

import { CoreEventName, CoreEventObserver, CoreEventsData, CoreEventsProvider } from '@providers/events';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

/**
 * The life of a page or component: what it listens to ends with it, and nobody is told any more what failed for it once it is gone.
 * To be made in a field: `private readonly screen = new CoreScreen()`.
 */
export class CoreScreen {
    private readonly destroyRef = inject(DestroyRef);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);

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
