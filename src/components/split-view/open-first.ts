import { effect, Signal, untracked } from '@angular/core';

import type { CoreSplitViewComponent } from './split-view';

interface CoreSplitViewList<Item> {
    splitView: Signal<CoreSplitViewComponent>;
    items: Signal<readonly Item[]>;
    isLoaded: Signal<boolean>;
    /** Which item is open, if any. */
    shown: Signal<unknown>;
    open: (first: Item) => void;
}

/** Beside the list there is always an item to look at, also when a phone is turned. For the constructor of the list's page. */
export function openFirst<Item>({ splitView, items, isLoaded, shown, open }: CoreSplitViewList<Item>): void {
    let wasOn = true;
    effect(() => {
        const first = items().at(0);
        const isOn = splitView().isOn();
        // Who went back to the list and turns the phone then has nothing open, whatever was open last.
        const isEmpty = untracked(() => shown() === undefined || (!wasOn && !splitView().hasItem()));
        wasOn = isOn;
        if (first && isLoaded() && isOn && isEmpty) {
            untracked(() => open(first));
        }
    });
}
