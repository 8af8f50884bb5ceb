import { ChangeDetectionStrategy, Component, computed, effect, inject, input, output, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { flag } from '@components/flag';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreScreen } from '@navigation/screen';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CorePassingTime } from '@providers/passing-time';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreWindow } from '@providers/window';

import { AddonBlockTimelineSpan, getMidnight, groupByDay } from '../../classes/days';
import type { AddonBlockTimelinePages } from '../../classes/pages';
import type { AddonBlockTimelineEvent } from '../../providers/timeline';

/** How many events there are to be before people have to ask for more. */
const ENOUGH = 5;

/** What is due within a span of days, day by day. */
@Component({
    selector: 'addon-block-timeline-events',
    templateUrl: './events.html',
    styleUrl: './events.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatDatePipe, CoreFormatTextDirective, IonButton, IonSpinner, TranslatePipe],
})
export class AddonBlockTimelineEventsComponent {
    readonly pages = input.required<AddonBlockTimelinePages>();
    readonly span = input.required<AddonBlockTimelineSpan>();
    /** Whether each event says which course it is of. */
    readonly showCourse = input(false, { transform: flag });
    readonly loadMore = output<void>();

    private readonly time = inject(CorePassingTime);
    protected readonly days = computed(() => groupByDay(this.pages().events(), this.span(), this.time.today()));
    /** Events come in the order of their times: after one that is due later than the span, there is nothing to find. */
    protected readonly canLoadMore = computed(() => {
        const { to } = this.span();
        const last = this.pages().events().at(-1);

        return !!this.pages().canLoadMore() && (to === undefined || !last || last.timesort < getMidnight(to, this.time.today()));
    });

    private readonly course = inject(CoreCourseProvider);
    private readonly getNav = injectOpeningNav();
    private readonly screen = new CoreScreen();
    private readonly textUtils = inject(CoreTextUtilsProvider);

    constructor() {
        effect(() => {
            // What is due now may come after pages of what is overdue.
            const count = this.days().reduce((sum, { events }) => sum + events.length, 0);
            if (count < ENOUGH && this.canLoadMore() && !this.pages().isLoading() && !this.pages().hasFailed()) {
                untracked(() => this.loadMore.emit());
            }
        });
    }

    protected getIcon({ icon }: AddonBlockTimelineEvent): string {
        return this.course.getModuleIconSrc(icon?.component ?? '');
    }

    /** Nothing for an event that leads nowhere. */
    protected getAddress({ action, url }: AddonBlockTimelineEvent): string | undefined {
        return (action?.actionable && action.url) || url;
    }

    protected open(event: AddonBlockTimelineEvent): void {
        const address = this.textUtils.decodeHTMLEntities(this.getAddress(event) ?? '');
        CoreWindow.open(address, '', { navCtrl: this.getNav() }).catch((error: unknown) =>
            this.screen.showError(error, 'core.error'),
        );
    }
}
