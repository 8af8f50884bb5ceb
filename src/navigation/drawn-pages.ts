import { ApplicationRef, ChangeDetectorRef, ComponentRef, ErrorHandler, inject, Injector, Service } from '@angular/core';

import { CoreDomUtilsProvider } from '@providers/utils/dom';

/**
 * The pages on all stacks, and parts of pages that come and go by the thousand. They are drawn one after another, so one that cannot be
 * drawn, because a site sent what nobody expected, would keep all after it from ever changing again. It is set aside.
 */
@Service()
export class CoreDrawnPages {
    private readonly injector = inject(Injector);
    private readonly pages = new Set<ComponentRef<unknown>>();
    private readonly known = new WeakSet<ComponentRef<unknown>>();

    add(page: ComponentRef<unknown>): void {
        this.pages.add(page);
        this.injector.get(ApplicationRef).attachView(page.hostView);
        if (!this.known.has(page)) {
            this.known.add(page);
            page.onDestroy(() => this.pages.delete(page));
        }
    }

    /** For what is out of sight and may come back. Its element leaves the page with it. */
    remove(page: ComponentRef<unknown>): void {
        this.pages.delete(page);
        this.injector.get(ApplicationRef).detachView(page.hostView);
    }

    /** Called after each failure that nobody caught. Tells the user if a page was to blame. */
    setBrokenAside(): void {
        const broken = [...this.pages].filter((page) => !canDraw(page));
        if (!broken.length) {
            return;
        }
        const app = this.injector.get(ApplicationRef);
        for (const page of broken) {
            this.pages.delete(page);
            app.detachView(page.hostView);
        }
        // Drawing ended at the first of them. What comes after it would wait until something else changes.
        queueMicrotask(() => app.tick());
        void this.injector.get(CoreDomUtilsProvider).showErrorModal('core.errorscreen', true);
    }
}

function canDraw(page: ComponentRef<unknown>): boolean {
    try {
        // What failed counts as drawn.
        page.injector.get(ChangeDetectorRef).markForCheck();
        page.changeDetectorRef.detectChanges();

        return true;
    } catch {
        return false;
    }
}

/** Writes down what nobody caught, and keeps it from harming more than one page. */
@Service()
export class CoreErrorHandler extends ErrorHandler {
    private readonly injector = inject(Injector);

    override handleError(error: unknown): void {
        super.handleError(error);
        this.injector.get(CoreDrawnPages).setBrokenAside();
    }
}
