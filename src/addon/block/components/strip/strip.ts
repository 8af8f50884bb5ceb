import { AfterViewInit, ChangeDetectionStrategy, Component, DestroyRef, ElementRef, inject, viewChild } from '@angular/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreStripScroll } from '@components/strip-scroll';

/** Cards in a row that scrolls sideways. Who has a mouse gets buttons for it. */
@Component({
    selector: 'addon-block-strip',
    template: `
        <div #row class="addon-block-strip-row" role="list"><ng-content /></div>
        @if (scroll.hasPrevious()) {
            <button type="button" class="addon-block-strip-previous" tabindex="-1" aria-hidden="true" (click)="scroll.page(-1)">
                <core-icon name="chevron-back" flipRtl />
            </button>
        }
        @if (scroll.hasNext()) {
            <button type="button" class="addon-block-strip-next" tabindex="-1" aria-hidden="true" (click)="scroll.page(1)">
                <core-icon name="chevron-forward" flipRtl />
            </button>
        }
    `,
    styleUrl: './strip.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent],
})
export class AddonBlockStripComponent implements AfterViewInit {
    protected readonly scroll = new CoreStripScroll();

    private readonly row = viewChild.required<ElementRef<HTMLElement>>('row');

    constructor() {
        inject(DestroyRef).onDestroy(() => this.scroll.stop());
    }

    ngAfterViewInit(): void {
        this.scroll.start(this.row().nativeElement);
    }
}
