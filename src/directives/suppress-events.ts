import { Directive, ElementRef, inject, input, OnInit, output } from '@angular/core';

const ALL_EVENTS = ['click', 'mousedown', 'touchdown', 'touchmove', 'touchstart'];

/**
 * Cancels the events that would take the focus away from an input, so that the keyboard stays open when this element is
 * tapped. Bind what the element does to `onClick`.
 */
@Directive({ selector: '[core-suppress-events]' })
export class CoreSupressEventsDirective implements OnInit {
    /** `all`, or names of events. Read once. */
    readonly suppressEvents = input<string | string[] | null | undefined>(undefined, { alias: 'core-suppress-events' });

    // eslint-disable-next-line @angular-eslint/no-output-on-prefix
    readonly onClick = output<Event>();

    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    ngOnInit(): void {
        const events = this.suppressEvents();
        const names = !events || events === 'all' ? ALL_EVENTS : [events].flat();

        for (const name of names) {
            this.host.addEventListener(name, stopBubble, { passive: false });
        }
        let isReported = false;
        this.host.addEventListener('mousedown', () => (isReported = false));
        this.host.addEventListener('keydown', () => (isReported = false));
        this.host.addEventListener('mouseup', (event) => {
            isReported = true;
            this.onClick.emit(event);
        });
        this.host.addEventListener('touchend', (event) => {
            stopBubble(event);
            this.onClick.emit(event);
        });
        this.host.addEventListener('click', (event) => {
            // Keys click without pressing anything. Screen readers do as well, or press first and count no clicks.
            if (event.detail === 0 && !isReported) {
                this.onClick.emit(event);
            }
            isReported = false;
        });
    }
}

function stopBubble(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
}
