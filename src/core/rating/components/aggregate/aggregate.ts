import { ChangeDetectionStrategy, Component, computed, inject, linkedSignal } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreModals } from '@navigation/modals';

import { CoreRatingProvider } from '../../providers/rating';
import { CoreRatedItemComponent } from '../rated-item';

const LABELS: Record<number, string> = {
    [CoreRatingProvider.AGGREGATE_AVERAGE]: 'core.rating.aggregateavg',
    [CoreRatingProvider.AGGREGATE_COUNT]: 'core.rating.aggregatecount',
    [CoreRatingProvider.AGGREGATE_MAXIMUM]: 'core.rating.aggregatemax',
    [CoreRatingProvider.AGGREGATE_MINIMUM]: 'core.rating.aggregatemin',
    [CoreRatingProvider.AGGREGATE_SUM]: 'core.rating.aggregatesum',
};

/** What all ratings of an item give together. Leads to each of them where the user may see who gave it. */
@Component({
    selector: 'core-rating-aggregate',
    template: `
        @if (isShown()) {
            @if (canOpen()) {
                <button type="button" (click)="openRatings()">{{ labelKey() | translate }}{{ text() }}</button>
            } @else {
                <span>{{ labelKey() | translate }}{{ text() }}</span>
            }
        }
    `,
    styleUrl: '../rating.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [TranslatePipe],
})
export class CoreRatingAggregateComponent extends CoreRatedItemComponent {
    /** It changes with each rating that the site takes. */
    protected readonly item = linkedSignal(() => this.entry() && { ...this.entry()! });
    protected readonly labelKey = computed(() => LABELS[this.aggregateMethod()] ?? '');
    protected readonly isShown = computed(() => !this.disabled() && !!this.labelKey() && !!this.item()?.canviewaggregate);
    protected readonly canOpen = computed(() => !!this.ratingInfo()?.canviewall && !!this.item()?.count);
    protected readonly text = computed(() => {
        const { aggregatestr = '', count = 0 } = this.item() ?? {};
        const withCount = count > 0 && this.aggregateMethod() !== CoreRatingProvider.AGGREGATE_COUNT;

        return `${this.translate.instant('core.labelsep')} ${aggregatestr || '-'}${withCount ? ` (${count})` : ''}`;
    });

    private readonly modals = inject(CoreModals);
    private readonly translate = inject(TranslateService);

    constructor() {
        super();
        this.screen.on(
            CoreRatingProvider.AGGREGATE_CHANGED_EVENT,
            ({ aggregate, count, ...place }) => {
                const item = this.getItem();
                const entry = this.entry();
                if (
                    entry &&
                    (Object.keys(item) as (keyof typeof item)[]).every((key) => String(item[key]) === String(place[key]))
                ) {
                    // Whoever shows the answer again shows this too.
                    Object.assign(entry, { aggregatestr: aggregate, count });
                    this.item.set({ ...entry });
                }
            },
            this.siteId,
        );
    }

    protected openRatings(): void {
        const { component: ratingComponent, ...item } = this.getItem();
        void this.modals.open('CoreRatingRatingsPage', {
            ...item,
            ratingComponent,
            scaleId: this.scaleId(),
            courseId: Number(this.courseId()),
        });
    }
}
