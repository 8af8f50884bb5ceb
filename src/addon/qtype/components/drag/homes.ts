import {
    ChangeDetectionStrategy,
    Component,
    DestroyRef,
    ElementRef,
    inject,
    Injector,
    input,
    afterNextRender,
    afterRenderEffect,
    untracked,
    viewChildren,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import type { CoreQuestionContext } from '@core/question/providers/question-helper';
import { leadTo } from '@singletons/lead-to';

import type { AddonQtypeBoard, AddonQtypeField } from '../../classes/board';
import { AddonQtypePieceComponent } from './piece';

/** Where all items are at first, and where they go back to. It holds the answer's fields too. */
@Component({
    selector: 'addon-qtype-homes',
    templateUrl: './homes.html',
    styleUrl: './homes.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonQtypePieceComponent, CoreIconComponent, TranslatePipe],
    host: { '(click)': 'readOnly() || putBack()' },
})
export class AddonQtypeHomesComponent {
    readonly board = input.required<AddonQtypeBoard>();
    readonly readOnly = input(false);
    readonly context = input.required<CoreQuestionContext>();

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly injector = inject(Injector);
    private readonly pieces = viewChildren(AddonQtypePieceComponent, { read: ElementRef<HTMLElement> });
    private readonly sizes = new ResizeObserver(() => this.fitPlaces());

    constructor() {
        let before: AddonQtypeField[] | undefined;
        afterRenderEffect(() => {
            const fields = this.board().fields();
            if (before && before !== fields) {
                // Browsers tell of no change in hidden fields.
                untracked(() => this.element.dispatchEvent(new Event('change', { bubbles: true })));
            }
            before = fields;
        });
        afterRenderEffect(() => {
            this.sizes.disconnect();
            this.pieces().forEach(({ nativeElement }) => this.sizes.observe(nativeElement));
        });
        inject(DestroyRef).onDestroy(() => this.sizes.disconnect());
    }

    /** The button for it goes with what was held: the focus follows that home. */
    protected putBack(): void {
        const held = this.board().held();
        this.board().putBack();
        if (held?.from !== undefined) {
            const home = this.board().items.indexOf(held.item);
            afterNextRender(() => leadTo(this.pieces()[home]?.nativeElement), { injector: this.injector });
        }
    }

    /** The places of a group are as large as its largest item: their size tells nobody what belongs there. */
    private fitPlaces(): void {
        const groups = Map.groupBy(this.pieces(), ({ nativeElement }) => /group\d+/.exec(nativeElement.className)?.[0] ?? '');
        for (const [group, pieces] of groups) {
            const { style } = this.element.parentElement!;
            // Measures come without their fractions.
            style.setProperty(
                `--${group}-width`,
                `${Math.max(...pieces.map(({ nativeElement: { offsetWidth } }) => offsetWidth)) + 1}px`,
            );
            style.setProperty(
                `--${group}-height`,
                `${Math.max(...pieces.map(({ nativeElement: { offsetHeight } }) => offsetHeight)) + 1}px`,
            );
        }
    }
}
