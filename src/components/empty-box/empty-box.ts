import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';

import { CoreIconComponent } from '@components/icon/icon';
import { readFlag } from '@singletons/flag';

/** Says that there is nothing to show, and what could be there. */
@Component({
    selector: 'core-empty-box',
    template: `
        <div class="core-empty-box" [class.core-empty-box-inline]="isInline()">
            <div class="core-empty-box-content">
                @if (icon()) {
                    <core-icon [name]="icon()" [flipRtl]="flipIconRtl()" />
                } @else if (image()) {
                    <img [src]="image()" alt="" role="presentation" />
                }
                @if (message()) {
                    <p [class.padding-top]="!!(icon() || image())">{{ message() }}</p>
                }
                <ng-content />
            </div>
        </div>
    `,
    styleUrl: './empty-box.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent],
})
export class CoreEmptyBoxComponent {
    readonly message = input<string>();
    readonly icon = input<string>();
    readonly image = input<string>();
    /** Whether the box stands between other things, and not alone in the middle of the page. */
    readonly inline = input(false, { transform: readFlag });
    readonly flipIconRtl = input(false, { transform: readFlag });

    protected readonly isInline = computed(() => this.inline() || (!this.icon() && !this.image()));
}
