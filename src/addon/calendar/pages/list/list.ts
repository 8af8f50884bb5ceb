import {
    AfterViewInit,
    ChangeDetectionStrategy,
    Component,
    computed,
    inject,
    input,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreFabDirective } from '@directives/fab';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreConstants } from '@singletons/constants';
import { toId } from '@singletons/to-id';

import { openEvent } from '../../classes/open-event';
import { AddonCalendarPageState } from '../../classes/page-state';
import { AddonCalendarViewData } from '../../classes/view-data';
import { AddonCalendarEventsComponent } from '../../components/events/events';
import { AddonCalendarPageButtonsComponent } from '../../components/page-buttons/page-buttons';
import { AddonCalendarWaitingComponent } from '../../components/waiting/waiting';
import { AddonCalendarProvider } from '../../providers/calendar';
import { AddonCalendarEvent, AddonCalendarShownEvent } from '../../providers/records';
import { AddonCalendarRemindersProvider } from '../../providers/reminders';

/** How many spans without events are passed over before the list counts as complete. */
const MAX_EMPTY_SPANS = 5;

/** All that comes, on sites that cannot show a month. */
@Component({
    selector: 'page-addon-calendar-list',
    templateUrl: './list.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonCalendarEventsComponent,
        AddonCalendarPageButtonsComponent,
        AddonCalendarWaitingComponent,
        CoreContentComponent,
        CoreEmptyBoxComponent,
        CoreFabDirective,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreInfiniteLoadingComponent,
        CoreRefusedWorkComponent,
        CoreSplitViewComponent,
        IonFab,
        IonFabButton,
        TranslatePipe,
    ],
})
export class AddonCalendarListPage implements OnInit, AfterViewInit {
    readonly courseId = input<number>();
    /** An event to open at once. */
    readonly eventId = input(undefined, { transform: toId });

    private readonly calendar = inject(AddonCalendarProvider);
    private readonly reminders = inject(AddonCalendarRemindersProvider);
    protected readonly screen = new CoreContentScreen(() => this.reread());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    protected readonly data = new AddonCalendarViewData(this.siteId);
    protected readonly state = new AddonCalendarPageState(this.courseId, this.siteId, 'list');
    protected readonly isLoaded = signal(false);
    protected readonly canLoadMore = signal(false);
    protected readonly loadMoreError = signal(false);
    /** The event beside the list. Another tap does not change that if the user stays with what they write. */
    protected readonly selectedId = computed(() => {
        const { id, eventId } = this.splitView().getDetailsNav().active()?.params ?? {};

        return (id ?? eventId) as number | undefined;
    });

    private readonly events = signal<AddonCalendarEvent[]>([]);
    /** When the list was begun, in seconds, and how many days of it are there. */
    private initialTime = 0;
    private readonly daysLoaded = signal(0);
    /** Changes with each new list: what comes for an earlier one is dropped, as is what continues one that was replaced. */
    private listNumber = 0;

    protected readonly shown = computed(() => {
        // What is over but was not sent can still be reached.
        const end = this.canLoadMore() ? this.initialTime + this.daysLoaded() * CoreConstants.SECONDS_DAY : Infinity;

        return this.data.getShown(this.events(), { start: -Infinity, end }, this.state.filter());
    });
    protected readonly content = toPageState(
        { loadError: () => (this.shown().length ? '' : this.screen.loadError()) },
        this.isLoaded,
        () => this.refresh(),
    );

    async ngOnInit(): Promise<void> {
        this.screen.on(AddonCalendarProvider.CHANGED_EVENT, () => void this.load(), this.siteId);
        await this.load();
    }

    ngAfterViewInit(): void {
        const id = this.eventId();
        if (id) {
            this.openEvent({ id });
        }
    }

    protected async refresh(): Promise<void> {
        await Promise.all([this.state.refresh(), this.utils.ignoreErrors(this.calendar.invalidateEventsList(this.siteId))]);
        await this.load();
    }

    protected openEvent({ id }: Pick<AddonCalendarShownEvent, 'id'>): void {
        void openEvent(id, this.splitView());
    }

    protected addEvent(): void {
        void this.splitView().push('AddonCalendarEditEventPage', { courseId: this.state.filter().courseId });
    }

    @CoreReads()
    protected async loadMore(complete: () => void): Promise<void> {
        await this.loadSpan(this.events(), this.daysLoaded());
        complete();
    }

    @CoreReads()
    private async load(): Promise<void> {
        this.listNumber++;
        this.initialTime = this.timeUtils.timestamp();
        await this.utils.ignoreErrors(this.data.load());
        await this.loadSpan([], 0);
        this.isLoaded.set(true);
    }

    /** Reads as many days as are there. */
    private async reread(): Promise<void> {
        const [list, daysLoaded] = [this.listNumber, this.daysLoaded()];
        const spans: AddonCalendarEvent[][] = [];
        for (let day = 0; day < daysLoaded; day += AddonCalendarProvider.DAYS_INTERVAL) {
            spans.push(await this.calendar.getEventsList(this.initialTime, day, undefined, this.siteId));
        }
        if (list === this.listNumber && daysLoaded === this.daysLoaded()) {
            this.events.set([...new Map(spans.flat().map((event) => [event.id, event])).values()]);
        }
    }

    /** Adds the next days on which there is something. @param before The list so far. */
    private async loadSpan(before: AddonCalendarEvent[], firstDay: number): Promise<void> {
        const list = this.listNumber;
        this.loadMoreError.set(false);
        try {
            let found: AddonCalendarEvent[] = [];
            let daysLoaded = firstDay;
            for (let span = 0; span <= MAX_EMPTY_SPANS && !found.length; span++) {
                found = await this.calendar.getEventsList(this.initialTime, daysLoaded, undefined, this.siteId);
                daysLoaded += AddonCalendarProvider.DAYS_INTERVAL;
            }
            if (list !== this.listNumber || (firstDay && before !== this.events())) {
                return;
            }
            // An event that lasts long comes with several spans.
            const ids = new Set(before.map(({ id }) => id));
            this.events.set([...before, ...found.filter(({ id }) => !ids.has(id))]);
            this.daysLoaded.set(daysLoaded);
            this.canLoadMore.set(found.length > 0);
            this.screen.loadError.set('');
            void this.utils.ignoreErrors(this.reminders.followEvents(found, this.siteId));
        } catch (error) {
            if (list === this.listNumber) {
                this.loadMoreError.set(true);
                this.screen.showLoadError(error, 'addon.calendar.errorloadevents', this.shown().length > 0);
            }
        }
    }
}
