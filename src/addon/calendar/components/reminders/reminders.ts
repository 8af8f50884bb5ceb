import { ChangeDetectionStrategy, Component, computed, effect, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreScreen } from '@navigation/screen';
import { CorePassingTime } from '@providers/passing-time';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTimeUtilsProvider, getLastSecond } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonCalendarProvider } from '../../providers/calendar';
import { AddonCalendarEvent } from '../../providers/records';
import {
    AddonCalendarReminder,
    AddonCalendarRemindersProvider,
    AT_DEFAULT_TIME,
    getReminderTime,
} from '../../providers/reminders';
import { AddonCalendarRemindersPermissionComponent } from './permission';

/** When this device reminds of an event. Nothing where it cannot. */
@Component({
    selector: 'addon-calendar-reminders',
    template: `
        @if (isAvailable && (list().length || !isOver())) {
            <section>
                <h2>{{ 'addon.calendar.reminders' | translate }}</h2>
                @for (shown of list(); track shown.reminder.id) {
                    <div class="addon-calendar-reminder" [class.core-quiet]="shown.isOver">
                        <core-icon name="notifications-outline" />
                        <span>{{ shown.text }}</span>
                        <ion-button
                            fill="clear"
                            color="danger"
                            [attr.aria-label]="'core.delete' | translate"
                            (click)="delete(shown.reminder)"
                        >
                            <core-icon slot="icon-only" name="trash-outline" />
                        </ion-button>
                    </div>
                }
                @if (!isOver()) {
                    <addon-calendar-reminders-permission />
                    <div class="core-field">
                        <label for="addon-calendar-reminder">{{ 'addon.calendar.setnewreminder' | translate }}</label>
                        <div class="addon-calendar-new">
                            <input
                                #time
                                id="addon-calendar-reminder"
                                type="datetime-local"
                                (input)="newTime.set(time.value)"
                                [value]="newTime()"
                            />
                            <ion-button fill="outline" [disabled]="!newTime()" (click)="add()">{{
                                'core.add' | translate
                            }}</ion-button>
                        </div>
                    </div>
                }
            </section>
        }
    `,
    styles: `
        section {
            margin-top: var(--core-space-6);
            padding-top: var(--core-space-2);
            border-top: 1px solid var(--core-line);
        }

        h2 {
            margin: var(--core-space-3) 0;
            font-size: 1.0625rem;
            font-weight: 650;
        }

        .addon-calendar-reminder {
            display: flex;
            gap: var(--core-space-3);
            align-items: center;
            min-height: var(--core-target);

            span {
                flex: 1;
            }
        }

        .core-field {
            margin-top: var(--core-space-3);
        }

        .addon-calendar-new {
            display: flex;
            flex-wrap: wrap;
            gap: var(--core-space-2);
            align-items: center;

            input {
                flex: 1 1 min-content;
            }
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonCalendarRemindersPermissionComponent, CoreIconComponent, IonButton, TranslatePipe],
})
export class AddonCalendarRemindersComponent {
    readonly event = input.required<AddonCalendarEvent>();

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly reminders = inject(AddonCalendarRemindersProvider);
    private readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly time = inject(CorePassingTime);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    protected readonly isAvailable = this.reminders.isAvailable();
    protected readonly newTime = signal('');
    private readonly rows = signal<AddonCalendarReminder[]>([]);
    /** Minutes. */
    private readonly defaultTime = signal(0);

    protected readonly isOver = computed(() => (this.event().timestart + this.event().timeduration) * 1000 <= this.time.minute());
    protected readonly list = computed(() =>
        this.rows().map((reminder) => {
            const time = getReminderTime(this.event(), reminder, this.defaultTime());

            return { reminder, text: this.describe(reminder, time), isOver: !time || time <= this.time.minute() };
        }),
    );

    constructor() {
        effect(() => void this.load(this.event()));
        this.screen.on(AddonCalendarProvider.DEFAULT_NOTIFICATION_TIME_CHANGED, () => void this.load(this.event()), this.siteId);
    }

    protected async add(): Promise<void> {
        const time = this.newTime();
        // A second tap adds no second reminder.
        this.newTime.set('');
        const chosen = this.timeUtils.convertToTimestamp(time);
        const now = getLastSecond();
        // Whoever chooses this very minute wants to be reminded now.
        const isNow = dayjs(chosen * 1000).isSame(dayjs(), 'minute');
        try {
            await this.reminders.addEventReminder(this.event(), isNow ? now + 1 : chosen, this.siteId);
            await this.load(this.event());
        } catch (error) {
            this.newTime.update((newTime) => newTime || time);
            this.screen.showError(error, 'addon.calendar.errorsave');
        }
    }

    protected async delete(reminder: AddonCalendarReminder): Promise<void> {
        try {
            await this.domUtils.showDeleteConfirm('addon.calendar.confirmreminderdelete');
            await this.reminders.deleteEventReminder(reminder, this.siteId);
            await this.load(this.event());
        } catch (error) {
            this.screen.showError(error, 'addon.calendar.errordeletereminder');
        }
    }

    private async load(event: AddonCalendarEvent): Promise<void> {
        if (!this.isAvailable) {
            return;
        }
        // Nobody may have seen this event before.
        await this.utils.ignoreErrors(this.reminders.followEvents([event], this.siteId));
        const [rows, minutes] = await Promise.all([
            this.utils.ignoreErrors(this.reminders.getEventReminders(event.id, this.siteId), []),
            this.reminders.getDefaultNotificationTime(this.siteId),
        ]);
        this.defaultTime.set(minutes);
        this.rows.set(rows);
    }

    private describe({ time }: AddonCalendarReminder, shownAt?: number): string {
        if (time !== AT_DEFAULT_TIME) {
            return this.timeUtils.userDate(time * 1000);
        }

        return shownAt
            ? this.translate.instant('addon.calendar.timebefore', { $a: this.timeUtils.formatTime(this.defaultTime() * 60) })
            : this.translate.instant('addon.calendar.remindersoff');
    }
}
