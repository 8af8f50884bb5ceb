import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreUtilsProvider } from '@providers/utils/utils';

/** Points, or nothing while there are none. Those that a teacher gave instead stand beside them. */
@Component({
    selector: 'addon-mod-workshop-grade',
    template: `
        @if (points() || overriding()) {
            <p>
                {{ label() | translate: { $a: most() } }}
                @if (points()) {
                    @if (overriding()) {
                        <del class="addon-has-overridden-grade">{{ points() }}</del>
                    } @else {
                        <strong>{{ points() }}</strong>
                    }
                }
                @if (overriding()) {
                    &ngsp;<ins class="addon-overridden-grade">{{ overriding() }}</ins>
                }
            </p>
        }
    `,
    styles: `
        p {
            margin: 0;
            color: inherit;
            font-size: inherit;
        }

        ins {
            color: var(--ion-text-color);
            font-weight: 700;
            text-decoration: none;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [TranslatePipe],
})
export class AddonModWorkshopGradeComponent {
    readonly grade = input<number>();
    readonly override = input<number>();
    /** The most points. */
    readonly most = input.required<number>();
    /** Key of the text before them. */
    readonly label = input('addon.mod_workshop.submissiongradeof');

    protected readonly points = computed(() => this.format(this.grade()));
    protected readonly overriding = computed(() => this.format(this.override()));

    private readonly utils = inject(CoreUtilsProvider);

    private format(points: number | undefined): string {
        return points === undefined ? '' : this.utils.formatFloat(points);
    }
}
