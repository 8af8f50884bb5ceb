import { ChangeDetectionStrategy, Component, inject, Injector, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { PopoverController } from '@ionic/angular/popover-controller';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreIconComponent } from '@components/icon/icon';
import { NavController } from '@navigation/nav-controller';

import { AddonCalendarPageState } from '../../classes/page-state';
import { AddonCalendarRemindersProvider } from '../../providers/reminders';
import { AddonCalendarFilterPopoverComponent } from '../filter-popover/filter-popover';

/** The filter and the menu, in the header of every page of the calendar. */
@Component({
    selector: 'addon-calendar-page-buttons',
    template: `
        <ion-button
            [attr.aria-label]="'addon.calendar.filter' | translate"
            [color]="state().filter().filtered ? 'primary' : undefined"
            (click)="chooseFilter($event)"
        >
            <core-icon slot="icon-only" [name]="state().filter().filtered ? 'funnel' : 'funnel-outline'" />
        </ion-button>
        <core-context-menu>
            <core-context-menu-item
                [content]="'core.settings.synchronizenow' | translate"
                [priority]="200"
                [hidden]="!state().hasOffline()"
                iconAction="sync-outline"
                (action)="state().send()"
            />
            <core-context-menu-item
                [content]="'addon.calendar.remindersettings' | translate"
                [priority]="100"
                [hidden]="!hasReminders"
                iconAction="notifications-outline"
                (action)="openSettings()"
            />
        </core-context-menu>
    `,
    styles: ':host { display: contents; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreContextMenuComponent, CoreContextMenuItemComponent, CoreIconComponent, IonButton, TranslatePipe],
})
export class AddonCalendarPageButtonsComponent {
    readonly state = input.required<AddonCalendarPageState>();

    protected readonly hasReminders = inject(AddonCalendarRemindersProvider).isAvailable();

    // The toolkit's service is only there once something opens.
    private readonly injector = inject(Injector);
    private readonly nav = inject(NavController);
    private readonly translate = inject(TranslateService);
    private isChoosing = false;

    protected async chooseFilter(event: Event): Promise<void> {
        if (this.isChoosing) {
            return;
        }
        this.isChoosing = true;
        try {
            const popover = await this.injector.get(PopoverController).create({
                component: AddonCalendarFilterPopoverComponent,
                componentProps: { filter: this.state().filter() },
                event,
                alignment: 'end',
                cssClass: 'core-context-menu-open',
                htmlAttributes: { role: 'dialog', 'aria-label': this.translate.instant('addon.calendar.filter') },
            });
            await popover.present();
            await popover.onWillDismiss();
        } finally {
            this.isChoosing = false;
        }
    }

    protected openSettings(): void {
        void this.nav.push('AddonCalendarSettingsPage');
    }
}
