import { inject } from '@angular/core';

import { NavController } from '@navigation/nav-controller';

/** The split view that a component stands in. The split view provides itself under this class; elsewhere there is none. */
export abstract class CoreSplitViewRef {
    /** The stack of the page that holds the split view. */
    abstract getMasterNav(): NavController;
    /** The stack of the side that shows the chosen item. */
    abstract getDetailsNav(): NavController;
}

/**
 * Where a component opens pages: those opened from an item of a split view take the place of the whole view. To be called
 * while the component is constructed; ask the function it returns when the stack is needed.
 */
export function injectOpeningNav(): () => NavController | undefined {
    const splitView = inject(CoreSplitViewRef, { optional: true });
    const nav = inject(NavController, { optional: true }) ?? undefined;

    return () => (splitView && (!nav || nav === splitView.getDetailsNav()) ? splitView.getMasterNav() : nav);
}
