import { ChangeDetectionStrategy, Component, inject, input, linkedSignal, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreFabDirective } from '@directives/fab';
import { NavController } from '@navigation/nav-controller';
import { CoreSitesProvider } from '@providers/sites';

import { openEvent } from '../../classes/open-event';
import { AddonCalendarPageState } from '../../classes/page-state';
import { AddonCalendarCalendarComponent } from '../../components/calendar/calendar';
import { AddonCalendarPageButtonsComponent } from '../../components/page-buttons/page-buttons';
import { AddonCalendarWaitingComponent } from '../../components/waiting/waiting';
import { AddonCalendarUpcomingEventsComponent } from '../../components/upcoming-events/upcoming-events';
import { AddonCalendarShownEvent } from '../../providers/records';

/** The calendar: a month, or what comes next. */
@Component({
    selector: 'page-addon-calendar-index',
    templateUrl: './index.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonCalendarCalendarComponent,
        AddonCalendarPageButtonsComponent,
        AddonCalendarUpcomingEventsComponent,
        AddonCalendarWaitingComponent,
        CoreFabDirective,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreRefresherComponent,
        CoreRefusedWorkComponent,
        IonButton,
        IonContent,
        IonFab,
        IonFabButton,
        TranslatePipe,
    ],
})
export class AddonCalendarIndexPage {
    readonly courseId = input<number>();
    readonly year = input<number>();
    /** From 1. */
    readonly month = input<number>();
    /** Whether to begin with what comes next. */
    readonly upcoming = input<boolean>();
    /** An event to open at once. */
    readonly eventId = input<number>();

    private readonly nav = inject(NavController);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    protected readonly state = new AddonCalendarPageState(this.courseId, this.siteId, 'index');

    protected readonly showsUpcoming = linkedSignal(() => !!this.upcoming());
    private readonly view = viewChild<AddonCalendarCalendarComponent | AddonCalendarUpcomingEventsComponent>('view');
    private readonly hasOpenedEvent = signal(false);

    ionViewDidEnter(): void {
        const id = this.eventId();
        if (id && !this.hasOpenedEvent()) {
            this.hasOpenedEvent.set(true);
            void openEvent(Number(id), this.nav);
        }
    }

    protected async refresh(): Promise<void> {
        await this.state.refresh();
        await this.view()?.refresh();
    }

    protected openDay(day: { year: number; month: number; day: number }): void {
        void this.nav.push('AddonCalendarDayPage', { ...day, filter: this.state.filter() });
    }

    protected openEvent({ id }: AddonCalendarShownEvent): void {
        void openEvent(id, this.nav);
    }

    protected addEvent(): void {
        void this.nav.push('AddonCalendarEditEventPage', { courseId: this.state.filter().courseId });
    }
}
