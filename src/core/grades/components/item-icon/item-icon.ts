import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreExternalContentDirective } from '@directives/external-content';

import type { CoreGradesFormattedRow, CoreGradesItemType } from '../../providers/records';

const LABELS: Partial<Record<CoreGradesItemType, string>> = {
    agg_mean: 'core.grades.aggregatemean',
    agg_sum: 'core.grades.aggregatesum',
    category: 'core.grades.category',
    manual: 'core.grades.manualitem',
    outcome: 'core.grades.outcome',
};

/** Shows what kind of thing a grade is for. */
@Component({
    selector: 'core-grades-item-icon',
    template: `
        @if (image()) {
            @if (isOfApp()) {
                <img [src]="image()" [alt]="label()" />
            } @else {
                <img core-external-content [src]="image()" [alt]="label()" />
            }
        } @else if (row().icon) {
            <core-icon [name]="row().icon" [label]="label()" />
        }
    `,
    styles: `
        :host {
            display: inline-flex;
            flex-shrink: 0;
            justify-content: center;
            width: 1.5rem;
            color: var(--core-text-quiet);
        }

        img {
            width: 1.5rem;
            height: 1.5rem;
            object-fit: contain;
        }

        core-icon {
            font-size: 1.25rem;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreExternalContentDirective, CoreIconComponent],
})
export class CoreGradesItemIconComponent {
    readonly row = input.required<Pick<CoreGradesFormattedRow, 'icon' | 'image' | 'itemtype' | 'itemmodule'>>();

    protected readonly image = computed(() => this.row().image);
    protected readonly isOfApp = computed(() => !!this.image()?.startsWith('assets/'));
    protected readonly label = computed(() => {
        const { itemtype, itemmodule } = this.row();
        if (itemmodule) {
            return this.courseProvider.translateModuleName(itemmodule);
        }
        const label = itemtype && LABELS[itemtype];

        return label ? (this.translate.instant(label) as string) : '';
    });

    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly translate = inject(TranslateService);
}
