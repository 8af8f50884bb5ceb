import { Directive, ElementRef, inject } from '@angular/core';

import { AddonNotificationsOpening } from './opening';

/** What somebody taps in a notification for its own sake. */
const CONTROLS =
    'a, area, audio, button, iframe, input, ion-button, label, select, summary, textarea, video, [data-open-window], [role="button"]';

/** Has a tap anywhere on a notification do what its button does. */
@Directive({
    selector: '[addonNotificationsRow]',
    exportAs: 'addonNotificationsRow',
    host: { '[class.addon-notifications-leads]': 'leadsOn()' },
})
export class AddonNotificationsRowDirective extends AddonNotificationsOpening {
    constructor() {
        super();
        const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
        // A long text would take the tap, to show the rest of it.
        host.addEventListener('click', (event) => this.tapped(event), true);
    }

    private tapped(event: Event): void {
        const isOwn = !!(event.target as Element).closest(CONTROLS);
        // Whoever has drawn the mouse over some words wants to have those.
        const isSelecting = getSelection()?.isCollapsed === false;
        if (!isOwn && !isSelecting && this.leadsOn()) {
            event.stopPropagation();
            this.open();
        }
    }
}
