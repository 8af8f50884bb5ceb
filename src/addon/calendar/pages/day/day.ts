import { ChangeDetectionStrategy, Component, computed, effect, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import dayjs, { Dayjs } from 'dayjs';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreFabDirective } from '@directives/fab';
import { NavController } from '@navigation/nav-controller';
import { CoreScreen } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { openEvent } from '../../classes/open-event';
import { AddonCalendarPageState } from '../../classes/page-state';
import { AddonCalendarReading } from '../../classes/reading';
import { AddonCalendarViewData } from '../../classes/view-data';
import { AddonCalendarEventsComponent } from '../../components/events/events';
import { AddonCalendarPageButtonsComponent } from '../../components/page-buttons/page-buttons';
import { AddonCalendarSwipeDirective } from '../../components/swipe';
import { AddonCalendarProvider } from '../../providers/calendar';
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
        CoreBackButtonComponent,
        CoreEmptyBoxComponent,
        CoreFabDirective,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonFab,
        IonFabButton,
        IonHeader,
        IonRefresher,
        IonRefresherContent,
        IonTitle,
        IonToolbar,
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
    private readonly calendar = inject(AddonCalendarProvider);
    private readonly nav = inject(NavController);
    private readonly reminders = inject(AddonCalendarRemindersProvider);
    protected readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly reading = new AddonCalendarReading();

    protected readonly data = new AddonCalendarViewData(this.siteId);
    protected readonly state = new AddonCalendarPageState(this.courseId, this.siteId);
    protected readonly isLoaded = signal(false);
    protected readonly shown = signal(dayjs().startOf('day'));
    private readonly events = signal<AddonCalendarEvent[]>([]);
    /** Whether there was a day to show, which stays when the next one cannot be read. */
    private wasRead = false;

    protected readonly periodName = computed(() => this.timeUtils.userDate(this.shown().valueOf(), 'core.strftimedaydate'));
    protected readonly isToday = computed(() => this.shown().isSame(dayjs(), 'day'));
    protected readonly shownEvents = computed(() => {
        const span = { start: this.shown().unix(), end: this.shown().add(1, 'day').unix() };

        return this.data.getShown(this.events(), span, this.state.filter());
    });

    constructor() {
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

    protected async refresh(refresher?: { complete(): unknown }): Promise<void> {
        const keys = [this.getCacheKey(this.shown())];
        await Promise.all([this.state.refresh(), this.utils.ignoreErrors(this.calendar.invalidateKeys(keys, this.siteId))]);
        await this.load();
        refresher?.complete();
    }

    /** Shows another day; if it cannot be read, this one stays. */
    protected async goTo(day: Dayjs): Promise<void> {
        const previous = { shown: this.shown(), events: this.events() };
        this.shown.set(day);
        this.events.set([]);
        this.isLoaded.set(false);
        if (!(await this.load()) && this.shown() === day) {
            this.shown.set(previous.shown);
            this.events.set(previous.events);
        }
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

    private getCacheKey(day: Dayjs): string {
        return this.calendar.getDayCacheKey(day.year(), day.month() + 1, day.date());
    }

    /** Gives whether the day can be shown. Without a connection that is so, also if only the user's own changes are known. */
    private async load(): Promise<boolean> {
        const day = this.shown();
        const [year, month, date] = [day.year(), day.month() + 1, day.date()];
        let canBeShown = true;
        try {
            await this.data.load();
            await this.reading.read(
                (readingStrategy) => this.calendar.getDayEvents(year, month, date, { siteId: this.siteId, readingStrategy }),
                (events) => {
                    this.events.set(events);
                    this.isLoaded.set(true);
                    this.wasRead = true;
                    this.screen.loadError.set('');
                },
            );
            void this.utils.ignoreErrors(this.reminders.followEvents(this.events(), this.siteId));
        } catch (error) {
            canBeShown = !this.app.isOnline();
            if (canBeShown) {
                this.screen.loadError.set('');
            } else {
                this.screen.showLoadError(error, 'addon.calendar.errorloadevents', this.wasRead);
            }
        }
        this.isLoaded.update((isLoaded) => isLoaded || this.shown() === day);

        return canBeShown;
    }
}
