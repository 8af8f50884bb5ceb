import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import dayjs from 'dayjs';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreNamePipe } from '@pipes/name';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CorePassingTime } from '@providers/passing-time';

import { AddonCalendarEventTimes } from '../../providers/event-times';
import { AddonCalendarShownEvent } from '../../providers/records';
import { AddonCalendarMarkComponent } from '../mark/mark';

interface Row {
    event: AddonCalendarShownEvent;
    /** The day on which this event and those below it begin. */
    heading: string;
    time: string;
    isOver: boolean;
}

/** A list of events. */
@Component({
    selector: 'addon-calendar-events',
    template: `
        <core-long-list [items]="rows()" [trackBy]="trackRow">
            <ng-template let-row>
                @if (row.heading) {
                    <h2 class="core-date-title">{{ row.heading }}</h2>
                }
                <button
                    type="button"
                    [class.over]="row.isOver"
                    [attr.aria-current]="row.event.id === eventId() ? 'true' : null"
                    (click)="eventClicked.emit(row.event)"
                >
                    <addon-calendar-mark [type]="row.event.type" [image]="row.event.moduleIcon" />
                    <span class="addon-calendar-text">
                        <span dir="auto" class="addon-calendar-name" [class.deleted]="row.event.deleted">{{
                            row.event.name | coreName
                        }}</span>
                        <span class="core-quiet">{{ row.time }}</span>
                        @if (row.event.deleted) {
                            <span class="core-quiet"
                                ><core-icon name="trash-outline" /> {{ 'addon.calendar.willbedeleted' | translate }}</span
                            >
                        } @else if (row.event.offline) {
                            <span class="core-quiet"
                                ><core-icon name="time-outline" />
                                {{ 'core.notsent' | coreUnsent: 'AddonCalendarEvents' | translate }}</span
                            >
                        }
                    </span>
                </button>
            </ng-template>
        </core-long-list>
    `,
    styleUrl: './events.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonCalendarMarkComponent, CoreIconComponent, CoreLongListComponent, CoreNamePipe, CoreUnsentPipe, TranslatePipe],
})
export class AddonCalendarEventsComponent {
    readonly events = input.required<readonly AddonCalendarShownEvent[]>();
    /** How the user reads times. */
    readonly timeFormat = input.required<string>();
    /** The one day that is shown, in milliseconds. Without it each day has a heading. */
    readonly day = input<number>();
    /** The event that is open beside the list. */
    readonly eventId = input<number>();
    readonly eventClicked = output<AddonCalendarShownEvent>();

    private readonly passingTime = inject(CorePassingTime);
    private readonly times = inject(AddonCalendarEventTimes);

    protected readonly rows = computed<Row[]>(() => {
        const now = this.passingTime.minute();
        let lastDay = '';

        return this.events().map((event) => {
            const start = dayjs(event.timestart * 1000);
            const day = start.format('YYYY-MM-DD');
            const heading = this.day() === undefined && day !== lastDay ? this.times.getDayRepresentation(start) : '';
            lastDay = day;
            const time = this.times.describe(event, { format: this.timeFormat(), seenDay: this.day() ?? start.valueOf() });

            return { event, heading, time, isOver: (event.timestart + event.timeduration) * 1000 <= now };
        });
    });

    protected readonly trackRow = ({ event }: Row): number => event.id;
}
