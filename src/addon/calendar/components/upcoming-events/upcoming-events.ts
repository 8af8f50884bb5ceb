import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import dayjs from 'dayjs';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CorePassingTime } from '@providers/passing-time';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonCalendarReading } from '../../classes/reading';
import { AddonCalendarViewData } from '../../classes/view-data';
import { AddonCalendarProvider } from '../../providers/calendar';
import { AddonCalendarEvent, AddonCalendarFilter, AddonCalendarShownEvent } from '../../providers/records';
import { AddonCalendarRemindersProvider } from '../../providers/reminders';
import { AddonCalendarEventsComponent } from '../events/events';

/** The events that come next. */
@Component({
    selector: 'addon-calendar-upcoming-events',
    template: `
        <core-loading [hideUntil]="isLoaded()">
            @if (screen.loadError()) {
                <core-load-error [inline]="shown().length > 0" [message]="screen.loadError()" (retry)="$event(refresh())" />
            }
            @if (shown().length) {
                <addon-calendar-events
                    [events]="shown()"
                    [timeFormat]="data.timeFormat()"
                    (eventClicked)="eventClicked.emit($event)"
                />
            } @else if (!screen.loadError()) {
                <core-empty-box icon="calendar-outline" [message]="'addon.calendar.noevents' | translate" />
            }
        </core-loading>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonCalendarEventsComponent, CoreEmptyBoxComponent, CoreLoadErrorComponent, CoreLoadingComponent, TranslatePipe],
})
export class AddonCalendarUpcomingEventsComponent implements OnInit {
    readonly filter = input.required<AddonCalendarFilter>();
    readonly eventClicked = output<AddonCalendarShownEvent>();

    private readonly calendar = inject(AddonCalendarProvider);
    private readonly passingTime = inject(CorePassingTime);
    private readonly reminders = inject(AddonCalendarRemindersProvider);
    protected readonly screen = new CoreContentScreen(() => this.load());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);
    private readonly reading = new AddonCalendarReading();

    protected readonly data = new AddonCalendarViewData(this.siteId);
    protected readonly isLoaded = signal(false);
    private readonly events = signal<AddonCalendarEvent[]>([]);
    /** How many days ahead the site looks. */
    private readonly lookAhead = signal(0);
    protected readonly shown = computed(() => {
        const now = dayjs(this.passingTime.minute());
        const span = { start: now.unix(), end: now.add(this.lookAhead(), 'day').unix() };

        return this.data.getShown(this.events(), span, this.filter());
    });

    async ngOnInit(): Promise<void> {
        this.screen.on(AddonCalendarProvider.CHANGED_EVENT, () => void this.load(), this.siteId);
        await this.load();
    }

    async refresh(): Promise<void> {
        await this.utils.ignoreErrors(this.calendar.invalidateKeys([this.calendar.getUpcomingCacheKey()], this.siteId));
        await this.load();
    }

    @CoreReads()
    private async load(): Promise<void> {
        try {
            const [lookAhead] = await Promise.all([this.calendar.getCalendarLookAhead(this.siteId), this.data.load()]);
            this.lookAhead.set(lookAhead);
            await this.reading.read(
                (readingStrategy) => this.calendar.getUpcomingEvents({ siteId: this.siteId, readingStrategy }),
                (events) => {
                    this.events.set(events);
                    this.screen.loadError.set('');
                    this.isLoaded.set(true);
                },
            );
            void this.utils.ignoreErrors(this.reminders.followEvents(this.events(), this.siteId));
        } catch (error) {
            this.screen.showLoadError(error, 'addon.calendar.errorloadevents');
        }
        this.isLoaded.set(true);
    }
}
