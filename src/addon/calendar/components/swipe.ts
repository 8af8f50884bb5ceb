import { Directive, output } from '@angular/core';

/** How far a finger moves sideways at least, and for how long at most, to mean a swipe: pixels and milliseconds. */
const DISTANCE = 50;
const DURATION = 800;

/** Reports a swipe sideways: 1 towards what comes next, -1 back, in the direction in which the app is read. */
@Directive({
    selector: '[addonCalendarSwipe]',
    host: {
        style: 'touch-action: pan-y',
        '(touchstart)': 'start($event)',
        '(touchend)': 'end($event)',
        '(touchcancel)': 'begin = undefined',
    },
})
export class AddonCalendarSwipeDirective {
    readonly addonCalendarSwipe = output<1 | -1>();

    protected begin?: { x: number; y: number; time: number };

    protected start({ touches: [touch, other] }: TouchEvent): void {
        this.begin = other ? undefined : { x: touch.clientX, y: touch.clientY, time: Date.now() };
    }

    protected end({ changedTouches: [touch] }: TouchEvent): void {
        if (!this.begin) {
            return;
        }
        const x = touch.clientX - this.begin.x;
        const y = touch.clientY - this.begin.y;
        const isSwipe = Math.abs(x) > DISTANCE && Math.abs(x) > 2 * Math.abs(y) && Date.now() - this.begin.time < DURATION;
        this.begin = undefined;
        if (isSwipe) {
            this.addonCalendarSwipe.emit(x < 0 === (document.dir !== 'rtl') ? 1 : -1);
        }
    }
}
