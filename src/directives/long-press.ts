import { DestroyRef, Directive, ElementRef, inject, output } from '@angular/core';

/** How long to hold, in milliseconds, and how far the finger may stray meanwhile, in pixels. */
const HOLD_TIME = 400;
const MAX_DISTANCE = 10;

/** Reports a press that is held. */
@Directive({
    selector: '[longPress]',
    host: {
        tappable: '',
        '(pointerdown)': 'start($event)',
        '(pointermove)': 'move($event)',
        '(pointerup)': 'stop()',
        '(pointercancel)': 'stop()',
        '(pointerleave)': 'stop()',
    },
})
export class CoreLongPressDirective {
    readonly longPress = output<PointerEvent>();

    private pressed?: PointerEvent;
    private wasLong = false;
    private timer?: ReturnType<typeof setTimeout>;

    constructor() {
        const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
        // The end of a long press is no tap. Heard before anyone else hears of the click.
        host.addEventListener(
            'click',
            (event) => {
                if (this.wasLong && event.detail > 0) {
                    event.preventDefault();
                    event.stopImmediatePropagation();
                }
                this.wasLong = false;
            },
            { capture: true },
        );
        inject(DestroyRef).onDestroy(() => this.stop());
    }

    protected start(event: PointerEvent): void {
        this.stop();
        this.wasLong = false;
        if (event.button !== 0) {
            return;
        }

        this.pressed = event;
        this.timer = setTimeout(() => {
            this.wasLong = true;
            this.longPress.emit(event);
        }, HOLD_TIME);
    }

    protected move(event: PointerEvent): void {
        if (this.pressed && Math.hypot(event.x - this.pressed.x, event.y - this.pressed.y) > MAX_DISTANCE) {
            this.stop();
        }
    }

    protected stop(): void {
        clearTimeout(this.timer);
        this.pressed = undefined;
    }
}
