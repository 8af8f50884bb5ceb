import { ChangeDetectionStrategy, Component, inject, OnInit, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CorePageComponent } from '@components/page/page';
import { CoreScreen } from '@navigation/screen';
import { CoreDurationPipe } from '@pipes/duration';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';

import { AddonCalendarRemindersPermissionComponent } from '../../components/reminders/permission';
import { AddonCalendarProvider } from '../../providers/calendar';
import { AddonCalendarRemindersProvider } from '../../providers/reminders';

/** How long before an event people are reminded. */
@Component({
    selector: 'page-addon-calendar-settings',
    template: `
        <core-page [heading]="'core.settings.settings' | translate">
            <div class="core-reading">
                @if (minutes() !== undefined) {
                    <div class="core-field">
                        <label for="addon-calendar-default-time">{{
                            'addon.calendar.defaultnotificationtime' | translate
                        }}</label>
                        <select #select id="addon-calendar-default-time" (change)="change(+select.value)">
                            @for (choice of choices; track choice) {
                                <option [value]="choice" [selected]="choice === minutes()">
                                    {{ choice ? (choice * 60 | coreDuration) : ('core.settings.disabled' | translate) }}
                                </option>
                            }
                        </select>
                    </div>
                    <addon-calendar-reminders-permission />
                }
            </div>
        </core-page>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonCalendarRemindersPermissionComponent, CoreDurationPipe, CorePageComponent, TranslatePipe],
})
export class AddonCalendarSettingsPage implements OnInit {
    protected readonly choices = [0, 10, 30, 60, 120, 360, 720, 1440];
    /** Nothing until it is known: a choice made before would be undone. */
    protected readonly minutes = signal<number | undefined>(undefined);

    private readonly events = inject(CoreEventsProvider);
    private readonly reminders = inject(AddonCalendarRemindersProvider);
    private readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    async ngOnInit(): Promise<void> {
        this.minutes.set(await this.reminders.getDefaultNotificationTime(this.siteId));
    }

    protected async change(minutes: number): Promise<void> {
        this.minutes.set(minutes);
        try {
            await this.reminders.setDefaultNotificationTime(minutes, this.siteId);
            this.events.trigger(AddonCalendarProvider.DEFAULT_NOTIFICATION_TIME_CHANGED, { time: minutes }, this.siteId);
        } catch (error) {
            this.screen.showError(error, 'addon.calendar.errorsave');
        }
    }
}
