import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    inject,
    input,
    linkedSignal,
    output,
    untracked,
} from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreChoices } from '@components/choices/choices';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreWorkUnderWay } from '@providers/sync/under-way';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreRatingProvider } from '../../providers/rating';
import { CoreRatingOfflineProvider } from '../../providers/rating-offline';
import { CoreRatingSyncProvider } from '../../providers/rating-sync';
import { CoreRatedItemComponent } from '../rated-item';

/** Shows how the user rated an item, and lets them rate it. */
@Component({
    selector: 'core-rating-rate',
    template: `
        @if (isShown()) {
            @if (item()!.canrate) {
                <button type="button" aria-haspopup="menu" (click)="choose($event)">
                    {{ 'core.rating.rating' | translate }}{{ text() }} <core-icon name="chevron-down-outline" />
                </button>
            } @else {
                <span>{{ 'core.rating.rating' | translate }}{{ text() }}</span>
            }
        }
    `,
    styleUrl: '../rating.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, TranslatePipe],
})
export class CoreRatingRateComponent extends CoreRatedItemComponent {
    /** The items that it is sent with, such as the posts of a discussion; 0 if there are no such sets. */
    readonly itemSetId = input.required<number>();
    /** Who made the item. */
    readonly userId = input.required<number>();

    /** Whether it looks for a rating that waits to be sent. */
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- templates of sites use this name
    readonly onLoading = output<boolean>();
    /** The site has taken a rating. */
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- templates of sites use this name
    readonly onUpdate = output<void>();

    protected readonly rating = linkedSignal(() => this.entry()?.rating ?? CoreRatingProvider.UNSET_RATING);
    protected readonly scale = computed(() => this.ratingInfo()?.scales?.find(({ id }) => Number(id) === this.scaleId()));
    protected readonly item = computed(() => (this.scale() && this.ratings.isAddRatingWSAvailable() ? this.entry() : undefined));
    protected readonly isShown = computed(
        () => !this.disabled() && !!this.item() && (this.item()!.canrate || (this.item()!.rating ?? null) !== null),
    );
    protected readonly values = computed(() => {
        const { items = [], isnumeric = false, max = 0 } = this.scale() ?? {};
        const values =
            isnumeric && !items.length
                ? Array.from({ length: Number(max) + 1 }, (_, value) => ({ value, name: String(value) }))
                : items.map(({ value, name }) => ({ value: Number(value), name }));
        const none = { value: CoreRatingProvider.UNSET_RATING, name: this.translate.instant('core.rating.norating') };

        return values[0]?.value === CoreRatingProvider.UNSET_RATING ? values : [none, ...values];
    });
    protected readonly text = computed(() => {
        const current = this.values().find(({ value }) => value === Number(this.rating()));

        return `${this.translate.instant('core.labelsep')} ${current?.name ?? this.rating()}`;
    });

    private readonly choices = inject(CoreChoices);
    private readonly underWay = inject(CoreWorkUnderWay);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly offline = inject(CoreRatingOfflineProvider);
    private readonly translate = inject(TranslateService);

    constructor() {
        super();
        effect(() => {
            // Also when the site's answer comes anew: it does not know of what waits.
            if (this.entry() && this.isShown()) {
                untracked(() => void this.findWaiting());
            }
        });
    }

    protected async choose(event: Event): Promise<void> {
        const current = Number(this.rating());
        const entries = this.values().map(({ name, value }) => ({ text: name, value, isCurrent: value === current }));
        const chosen = await this.choices.choose(event, entries, this.translate.instant('core.rating.rating'));
        if (chosen !== undefined && chosen !== current) {
            await this.userRatingChanged(chosen);
        }
    }

    protected async userRatingChanged(rating: number): Promise<void> {
        const previous = this.rating();
        const { contextLevel, instanceId, component, ratingArea, itemId } = this.getItem();
        this.rating.set(rating);
        const loading = this.dom.showModalLoading('core.sending', true);
        try {
            const answer = await this.ratings.addRating(
                {
                    component,
                    ratingarea: ratingArea,
                    contextlevel: contextLevel,
                    instanceid: instanceId,
                    itemid: itemId,
                    itemsetid: Number(this.itemSetId()),
                    courseid: Number(this.courseId()),
                    scaleid: this.scaleId(),
                    rating,
                    rateduserid: Number(this.userId()),
                    aggregation: this.aggregateMethod(),
                    shown: Number(previous),
                },
                this.siteId,
            );
            if (answer !== null) {
                // Whoever shows the answer again shows this too.
                Object.assign(this.entry() ?? {}, { rating: rating === CoreRatingProvider.UNSET_RATING ? null : rating });
                this.onUpdate.emit();
            } else {
                this.dom.showToast(this.underWay.tell('core.datastoredoffline', CoreRatingSyncProvider.COMPONENT), true, 3000);
            }
        } catch (error) {
            this.rating.set(previous);
            this.screen.showError(error, 'core.unexpectederror');
        } finally {
            loading.dismiss();
        }
    }

    private async findWaiting(): Promise<void> {
        this.onLoading.emit(true);
        const waiting = await this.offline.getRating(this.getItem(), this.siteId).catch(() => undefined);
        if (waiting) {
            this.rating.set(waiting.rating);
        }
        this.onLoading.emit(false);
    }
}
