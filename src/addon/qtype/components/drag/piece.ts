import { ChangeDetectionStrategy, Component, ElementRef, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreQuestionTextComponent } from '@core/question/components/text';
import type { CoreQuestionContext } from '@core/question/providers/question-helper';

import { getPictureSize } from '@singletons/picture-size';

import type { AddonQtypeItem } from '../../classes/board';

/** A thing that can be put somewhere, or a place that waits for one. Both look alike within a group. */
@Component({
    // eslint-disable-next-line @angular-eslint/component-selector -- it is a button
    selector: 'button[addon-qtype-piece]',
    template: `
        @if (place(); as place) {
            <span class="core-visually-hidden">{{ place }}</span>
        }
        @if (item(); as item) {
            <core-question-text [text]="item.label" [context]="context()" [adaptImg]="false" (afterRender)="fitPictures()" />
        }
        @if (hasGroups()) {
            <span class="core-visually-hidden">{{ 'core.question.groupno' | translate: { $a: group() } }}</span>
        }
    `,
    styleUrl: './piece.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreQuestionTextComponent, TranslatePipe],
    host: {
        type: 'button',
        '[class]': '"group" + group()',
        '[class.is-empty]': '!item()',
        '[class.is-held]': 'isHeld()',
        '[attr.aria-pressed]': 'isHeld()',
    },
})
export class AddonQtypePieceComponent {
    readonly item = input<AddonQtypeItem>();
    readonly group = input.required<number>();
    /** Whether there are others. Then it is told which one this is: not everybody sees it. */
    readonly hasGroups = input.required<boolean>();
    /** What the place is called, if it is one. */
    readonly place = input('');
    readonly isHeld = input(false);
    readonly context = input.required<CoreQuestionContext>();

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

    /** On a picture that is shown smaller than it is, small pictures shrink in the same way. */
    protected fitPictures(): void {
        for (const image of this.element.querySelectorAll('img')) {
            const fit = async () => {
                const { width } = await getPictureSize(image);
                image.style.width = `calc(${width} * var(--picture-pixel, 1px))`;
            };
            image.addEventListener('load', () => void fit());
            if (image.naturalWidth) {
                void fit();
            }
        }
    }
}
