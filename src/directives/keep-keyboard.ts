import { Directive, ElementRef, inject, input } from '@angular/core';
import { readFlag } from '@singletons/flag';

/**
 * Leaves the focus in an input, and so the keyboard open, when the button that goes with it is tapped. Stands on either.
 *
 * @deprecated Put `core-suppress-events` on the button.
 */
@Directive({
    selector: '[core-keep-keyboard]',
    host: { '(document:mousedown)': 'keepFocus($event)' },
})
export class CoreKeepKeyboardDirective {
    /** Selects the other one of the two. */
    readonly selector = input('', { alias: 'core-keep-keyboard' });
    /** Whether this is the button. */
    readonly inButton = input(false, { transform: readFlag });

    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    protected keepFocus(event: Event): void {
        const other = this.selector() ? document.querySelector(this.selector()) : null;
        const [button, field] = this.inButton() ? [this.host, other] : [other, this.host];

        // Touches send this event too, and it is what moves the focus.
        if (button?.contains(event.target as Node) && field?.contains(document.activeElement)) {
            event.preventDefault();
        }
    }
}
