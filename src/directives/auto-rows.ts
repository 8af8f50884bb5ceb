import { afterRenderEffect, AfterViewInit, DestroyRef, Directive, ElementRef, inject, input, output } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NgControl } from '@angular/forms';

/** The toolkit needs this long to lay out a text area, or to take over a new text. */
const DELAY = 300;

/** Makes a text area as high as its text. */
@Directive({
    selector: 'textarea[core-auto-rows], ion-textarea[core-auto-rows]',
    host: { '(input)': 'resize()', '(change)': 'resizeLater()' },
})
export class CoreAutoRowsDirective implements AfterViewInit {
    /** The text, where others than the user change it too. */
    readonly text = input<unknown>(undefined, { alias: 'core-auto-rows' });
    /** The height changed. */
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix
    readonly onResize = output<void>();

    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly control = inject(NgControl, { optional: true, self: true });
    private readonly destroyRef = inject(DestroyRef);
    private height = 0;
    private timer?: ReturnType<typeof setTimeout>;

    constructor() {
        this.destroyRef.onDestroy(() => clearTimeout(this.timer));
        afterRenderEffect(() => {
            this.text();
            this.resize();
        });
    }

    ngAfterViewInit(): void {
        this.resizeLater();
        // A draft comes later.
        this.control?.valueChanges?.pipe(takeUntilDestroyed(this.destroyRef)).subscribe(() => this.resizeLater());
    }

    protected resizeLater(): void {
        clearTimeout(this.timer);
        this.timer = setTimeout(() => this.resize(), DELAY);
    }

    protected resize(): void {
        const area = this.host.matches('textarea') ? this.host : this.host.querySelector('textarea');
        if (!area) {
            return;
        }

        // So that it can shrink too. What it leaves free meanwhile stays free, or the page around it would scroll.
        const { offsetHeight, style } = area;
        style.marginBottom = `${offsetHeight}px`;
        style.height = '1px';
        style.marginBottom = `${offsetHeight - area.offsetHeight}px`;
        const height = area.scrollHeight;
        style.height = `${height}px`;
        style.marginBottom = '';

        if (height !== this.height) {
            this.height = height;
            this.onResize.emit();
        }
    }
}
