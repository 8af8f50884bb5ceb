/*
 * Draws one month as weeks of days and lets people walk through months by key, swipe or call. Two
 * signals carry it: the month on screen and the answer with its days, which are set together
 * because each day number is read against that month. Opening a month puts empty days there at
 * once; loading then fills in what the device has stored and what the site says. The weeks are
 * computed from both signals, the filter and the user's own waiting changes, so a change in one of
 * these redraws without a new read. The first opening has to be over before a move, since a move
 * takes the first day of the week from the days already there.
 */
import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    Injector,
    input,
    OnInit,
    output,
    signal,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';
import dayjs, { Dayjs } from 'dayjs';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreNamePipe } from '@pipes/name';
import { CoreAppProvider } from '@providers/app';
import { CorePassingTime } from '@providers/passing-time';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonCalendarReading } from '../../classes/reading';
import { AddonCalendarViewData } from '../../classes/view-data';
import { AddonCalendarProvider } from '../../providers/calendar';
import { AddonCalendarHelperProvider, getEmptyMonth, getWeekDays } from '../../providers/calendar-helper';
import { AddonCalendarDeviceDays } from '../../providers/device-days';
import {
    AddonCalendarEventType,
    AddonCalendarFilter,
    AddonCalendarMonth,
    AddonCalendarShownEvent,
} from '../../providers/records';
import { AddonCalendarRemindersProvider } from '../../providers/reminders';
import { AddonCalendarMarkComponent } from '../mark/mark';
import { AddonCalendarSwipeDirective } from '../swipe';

/** How many events of a day a wide window names. */
const NAMED_EVENTS = 3;

/**
 * What is drawn of one day, worked out anew whenever the weeks are.
 */
interface ShownDay {
    mday: number;
    name: string;
    isToday: boolean;
    isPast: boolean;
    /**
     * Counts all events that pass the filter, so it can be more than the named ones.
     */
    count: number;
    /** The events that a wide window names. */
    named: AddonCalendarShownEvent[];
    /**
     * Each type once, in the order in which the events first bring it.
     */
    types: AddonCalendarEventType[];
}

/** A month with its events. */
@Component({
    selector: 'addon-calendar-calendar',
    templateUrl: './calendar.html',
    styleUrl: './calendar.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonCalendarMarkComponent,
        AddonCalendarSwipeDirective,
        CoreNamePipe,
        CoreIconComponent,
        CoreLoadErrorComponent,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonCalendarCalendarComponent implements OnInit {
    /** The month to begin with; the current one when absent. Months count from 1. */
    readonly year = input<number>();
    readonly month = input<number>();
    /**
     * Read while the weeks are computed, so another filter takes effect without asking the site
     * again.
     */
    readonly filter = input.required<AddonCalendarFilter>();
    readonly dayClicked = output<{ year: number; month: number; day: number }>();
    readonly eventClicked = output<AddonCalendarShownEvent>();

    private readonly app = inject(CoreAppProvider);
    private readonly deviceDays = inject(AddonCalendarDeviceDays);
    private readonly helper = inject(AddonCalendarHelperProvider);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly injector = inject(Injector);
    private readonly reminders = inject(AddonCalendarRemindersProvider);
    protected readonly screen = new CoreContentScreen(() => this.load());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly time = inject(CorePassingTime);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    /**
     * Has to stand below the site's id, because fields are set in the order they are written.
     */
    private readonly data = new AddonCalendarViewData(this.siteId);
    private readonly reading = new AddonCalendarReading();

    /** The first day of the month on screen. */
    protected readonly shown = signal(dayjs().startOf('month'));
    /**
     * Undefined only until the first month is opened; from then on it holds at least empty days.
     */
    private readonly answer = signal<AddonCalendarMonth | undefined>(undefined);
    /** The last month that could be shown, which comes back when another one cannot be read. */
    private lastShown?: { month: Dayjs; answer: AddonCalendarMonth };
    /** Until the days of the first month are there. */
    private beginning?: Promise<void>;
    /** The day that the keyboard is on. */
    protected readonly focusedDay = signal(1);

    protected readonly periodName = computed(() => this.timeUtils.userDate(this.shown().valueOf(), 'core.strftimemonthyear'));
    protected readonly isCurrentMonth = computed(() => this.shown().isSame(this.time.today(), 'month'));
    protected readonly weekDays = computed(() => getWeekDays(Number(this.answer()?.daynames[0].dayno ?? 0)));
    protected readonly weeks = computed(() =>
        (this.answer()?.weeks ?? []).map(({ prepadding, postpadding, days }) => ({
            before: prepadding.map((_, index) => index),
            after: postpadding.map((_, index) => index),
            days: days.map(({ mday, events }) => {
                const day = this.shown().date(mday);
                // In seconds, from midnight to the next midnight. Adding a day goes by the
                // calendar, so a day of 23 or 25 hours is covered whole, which adding 86400
                // seconds would miss.
                const span = { start: day.unix(), end: day.add(1, 'day').unix() };

                return this.toShownDay(day, this.data.getShown(events, span, this.filter()));
            }),
        })),
    );

    constructor() {
        this.time.keepMidnight(this.shown, () => void this.load());
    }

    /**
     * The inputs have no values yet in the constructor, so the first month is opened here. Changes
     * are listened to only afterwards, when a read has its month and its empty days to fall back
     * on.
     */
    async ngOnInit(): Promise<void> {
        this.beginning = this.begin();
        await this.beginning;
        this.screen.on(AddonCalendarProvider.CHANGED_EVENT, () => void this.load(), this.siteId);
        await this.load();
        this.showToday();
    }

    /** Reads the month anew from the site. */
    async refresh(): Promise<void> {
        // Has to come before the load, which could otherwise be answered with what is already
        // stored. If it fails, the month is read all the same.
        await this.utils.ignoreErrors(this.deviceDays.invalidateMonth(this.shown(), this.siteId));
        await this.load();
    }

    /** Shows another month; if it cannot be read, this one stays. */
    async move(months: number): Promise<void> {
        if (!this.answer()) {
            await this.beginning;
        }
        // The month on screen is its first day, so adding months cannot run into a shorter one.
        // When moves follow quickly, the reading drops the answers for months that were passed by.
        this.open(this.shown().add(months, 'month'), Number(this.answer()!.daynames[0].dayno));
        await this.load();
    }

    async goToCurrentMonth(): Promise<void> {
        const today = dayjs();
        // Both months count from 0, and the years make up the rest: from November to the next
        // February it is 12 + 1 - 10 = 3. In the current month it is 0, and the month is simply
        // read again.
        await this.move((today.year() - this.shown().year()) * 12 + today.month() - this.shown().month());
        this.showToday();
    }

    /** In the last week of a month it may stand below the window. */
    private showToday(): void {
        // The injector is handed over because this runs after a wait, outside of any injection
        // context. In a month without today nothing is found, and nothing scrolls.
        afterNextRender(() => this.host.querySelector('.today')?.scrollIntoView({ block: 'nearest' }), {
            injector: this.injector,
        });
    }

    protected openDay(mday: number): void {
        this.focusedDay.set(mday);
        // Dayjs counts months from 0, those who listen count from 1.
        this.dayClicked.emit({ year: this.shown().year(), month: this.shown().month() + 1, day: mday });
    }

    protected pressKey(event: KeyboardEvent): void {
        // Where text runs from right to left, the next day stands to the left.
        const towardsEnd = document.dir === 'rtl' ? -1 : 1;
        const days = { ArrowRight: towardsEnd, ArrowLeft: -towardsEnd, ArrowDown: 7, ArrowUp: -7 }[event.key] ?? 0;
        const months = { PageDown: 1, PageUp: -1 }[event.key] ?? 0;
        if (!days && !months) {
            return;
        }
        // Keeps the window from scrolling with the same keys. Others have returned above and do
        // what they usually do.
        event.preventDefault();
        // From the 30th of January, the arrow down gives the 6th of February: that is another
        // month, so the calendar moves by the sign of 7, which is 1, and the 6th gets the focus. A
        // whole month added to the 31st ends on the last day of a shorter month.
        const day = this.shown().date(this.focusedDay()).add(days, 'day').add(months, 'month');
        if (!day.isSame(this.shown(), 'month')) {
            void this.move(months || Math.sign(days));
        }
        // Must follow the move, which opens the other month before its first wait and sets the
        // focus to day 1 in doing so.
        this.focusedDay.set(day.date());
        // Only after drawing does the new day carry the tabindex that is looked for here.
        afterNextRender(() => this.host.querySelector<HTMLElement>('.addon-calendar-day[tabindex="0"]')?.focus(), {
            injector: this.injector,
        });
    }

    private async begin(): Promise<void> {
        const [year, month] = [Number(this.year()), Number(this.month())];
        // Both inputs are needed; with one absent, its NaN leads to the current month. Here too
        // the month is turned from counting from 1 to counting from 0.
        const first = year && month ? dayjs(new Date(year, month - 1, 1)) : dayjs().startOf('month');
        this.open(first, await this.helper.getFirstDayOfWeek(this.siteId));
        // Comes after opening, which sets day 1 and decides which month counts as the one on
        // screen.
        this.focusedDay.set(this.isCurrentMonth() ? dayjs().date() : 1);
    }

    /** The days are there at once, and their events come into them. */
    private open(month: Dayjs, firstDay: number): void {
        this.shown.set(month);
        this.answer.set(getEmptyMonth(month, firstDay));
        // The day that had the focus may not exist in this month.
        this.focusedDay.set(1);
    }

    /** Without a connection a month can always be shown, also if only the user's own changes are known: then it says so. */
    @CoreReads()
    protected async load(): Promise<void> {
        // Kept for the whole read, since the month on screen may be another one by the time an
        // answer comes.
        const month = this.shown();
        // Started beside the read, so neither waits for the other. If it fails, the events of the
        // site still show.
        const loadingData = this.utils.ignoreErrors(this.data.load());
        try {
            await this.reading.read(
                (readingStrategy) => this.deviceDays.getMonth(month, { siteId: this.siteId, readingStrategy }),
                (answer) => {
                    // May run twice, first with the stored month and then with the site's, if that
                    // differs.
                    this.answer.set(answer);
                    this.lastShown = { month, answer };
                    this.screen.loadError.set('');
                },
            );
            // Whoever waits for the load, such as the scrolling to today, finds the user's own
            // changes in place as well.
            await loadingData;
            const events = this.answer()!.weeks.flatMap(({ days }) => days.flatMap((day) => day.events));
            void this.utils.ignoreErrors(this.reminders.followEvents(events, this.siteId));
        } catch (error) {
            if (!this.app.isOnline()) {
                // These are the stored days if there were some, otherwise the empty ones from
                // opening. Kept as the last month shown, they are what a later failed move comes
                // back to.
                this.lastShown = { month, answer: this.answer()! };
                // That also reads them once there is a connection.
                this.screen.showLoadError('', 'addon.calendar.errorloadevents');

                return;
            }
            this.screen.showLoadError(error, 'addon.calendar.errorloadevents', !!this.lastShown);
            // Going from March to April without an answer brings March back. If stored days of
            // April were already drawn, April itself is the last month shown and stays. When the
            // very first read fails there is nothing to go back to, and the empty days remain.
            if (this.lastShown) {
                this.shown.set(this.lastShown.month);
                this.answer.set(this.lastShown.answer);
            }
        }
    }

    private toShownDay(day: Dayjs, events: AddonCalendarShownEvent[]): ShownDay {
        const today = this.time.today();

        // With five events of the types user, user, course, user and site, the count is 5, the
        // first three are named, and the types are user, course and site. Today itself is not
        // past, as whole days are compared.
        return {
            mday: day.date(),
            name: this.timeUtils.userDate(day.valueOf(), 'core.strftimedaydate'),
            isToday: day.isSame(today, 'day'),
            isPast: day.isBefore(today, 'day'),
            count: events.length,
            named: events.slice(0, NAMED_EVENTS),
            types: [...new Set(events.map(({ type }) => type))],
        };
    }
}
