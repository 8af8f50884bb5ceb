import { ChangeDetectionStrategy, Component, computed, effect, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { TranslatePipe } from '@ngx-translate/core';
import dayjs, { Dayjs } from 'dayjs';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreFabDirective } from '@directives/fab';
import { NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CorePassingTime } from '@providers/passing-time';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { openEvent } from '../../classes/open-event';
import { AddonCalendarPageState } from '../../classes/page-state';
import { AddonCalendarReading } from '../../classes/reading';
import { AddonCalendarViewData } from '../../classes/view-data';
import { AddonCalendarEventsComponent } from '../../components/events/events';
import { AddonCalendarPageButtonsComponent } from '../../components/page-buttons/page-buttons';
import { AddonCalendarWaitingComponent } from '../../components/waiting/waiting';
import { AddonCalendarSwipeDirective } from '../../components/swipe';
import { AddonCalendarProvider } from '../../providers/calendar';
import { AddonCalendarDeviceDays } from '../../providers/device-days';
import { AddonCalendarEvent, AddonCalendarFilter, AddonCalendarShownEvent } from '../../providers/records';
import { AddonCalendarRemindersProvider } from '../../providers/reminders';

/** The events of one day. */
@Component({
    selector: 'page-addon-calendar-day',
    templateUrl: './day.html',
    styleUrl: './day.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonCalendarEventsComponent,
        AddonCalendarPageButtonsComponent,
        AddonCalendarSwipeDirective,
        AddonCalendarWaitingComponent,
        CoreEmptyBoxComponent,
        CoreFabDirective,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        IonButton,
        IonContent,
        IonFab,
        IonFabButton,
        TranslatePipe,
    ],
})
export class AddonCalendarDayPage implements OnInit {
    readonly year = input.required<number>();
    /** From 1. */
    readonly month = input.required<number>();
    readonly day = input.required<number>();
    readonly courseId = input<number>();
    /** What the page before shows. */
    readonly filter = input<AddonCalendarFilter>();

    private readonly app = inject(CoreAppProvider);
    private readonly deviceDays = inject(AddonCalendarDeviceDays);
    private readonly nav = inject(NavController);
    private readonly reminders = inject(AddonCalendarRemindersProvider);
    protected readonly screen = new CoreContentScreen(() => this.load());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly time = inject(CorePassingTime);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly reading = new AddonCalendarReading();

    protected readonly data = new AddonCalendarViewData(this.siteId);
    protected readonly state = new AddonCalendarPageState(this.courseId, this.siteId, 'day');
    protected readonly isLoaded = signal(false);
    protected readonly shown = signal(dayjs().startOf('day'));
    private readonly events = signal<AddonCalendarEvent[]>([]);
    /** The last day that could be shown, which comes back when another one cannot be read. */
    private lastShown?: { day: Dayjs; events: AddonCalendarEvent[] };

    protected readonly periodName = computed(() => this.timeUtils.userDate(this.shown().valueOf(), 'core.strftimedaydate'));
    protected readonly isToday = computed(() => this.shown().isSame(this.time.today(), 'day'));
    private readonly span = computed(() => ({ start: this.shown().unix(), end: this.shown().add(1, 'day').unix() }));
    protected readonly shownEvents = computed(() => this.data.getShown(this.events(), this.span(), this.state.filter()));
    protected readonly hasWaiting = computed(() => this.data.hasWaiting(this.events(), this.span()));

    constructor() {
        this.time.keepMidnight(this.shown, () => void this.load());
        effect(() => {
            const filter = this.filter();
            if (filter) {
                this.state.filter.set(filter);
            }
        });
    }

    async ngOnInit(): Promise<void> {
        this.screen.on(AddonCalendarProvider.CHANGED_EVENT, () => void this.load(), this.siteId);
        this.shown.set(dayjs(new Date(Number(this.year()), Number(this.month()) - 1, Number(this.day()))));
        await this.load();
    }

    protected async refresh(): Promise<void> {
        const invalidating = this.deviceDays.invalidateDay(this.shown(), this.siteId);
        await Promise.all([this.state.refresh(), this.utils.ignoreErrors(invalidating)]);
        await this.load();
    }

    /** Shows another day; if it cannot be read, this one stays. */
    protected async goTo(day: Dayjs): Promise<void> {
        this.shown.set(day);
        this.events.set([]);
        this.isLoaded.set(false);
        await this.load();
    }

    protected move(days: number): void {
        void this.goTo(this.shown().add(days, 'day'));
    }

    protected goToToday(): void {
        void this.goTo(dayjs().startOf('day'));
    }

    protected openEvent({ id }: AddonCalendarShownEvent): void {
        void openEvent(id, this.nav);
    }

    protected addEvent(): void {
        const now = dayjs();
        const timestamp = this.shown().hour(now.hour()).minute(now.minute()).valueOf();
        void this.nav.push('AddonCalendarEditEventPage', { timestamp, courseId: this.state.filter().courseId });
    }

    /** Without a connection a day can always be shown, also if only the user's own changes are known: then it says so. */
    @CoreReads()
    private async load(): Promise<void> {
        const day = this.shown();
        const show = (events: AddonCalendarEvent[]) => {
            this.events.set(events);
            this.lastShown = { day, events };
            this.screen.loadError.set('');
            this.isLoaded.set(true);
        };
        const loadingData = this.data.load();
        try {
            await this.reading.read(async (readingStrategy) => {
                const reading = this.deviceDays.getDay(day, { siteId: this.siteId, readingStrategy });

                return (await Promise.all([reading, loadingData]))[0];
            }, show);
            void this.utils.ignoreErrors(this.reminders.followEvents(this.events(), this.siteId));
        } catch (error) {
            if (!this.app.isOnline()) {
                show(this.events());
                // That also reads them once there is a connection.
                this.screen.showLoadError('', 'addon.calendar.errorloadevents');

                return;
            }
            this.screen.showLoadError(error, 'addon.calendar.errorloadevents', !!this.lastShown);
            if (this.lastShown) {
                this.shown.set(this.lastShown.day);
                this.events.set(this.lastShown.events);
            }
            this.isLoaded.set(true);
        }
    }
}
