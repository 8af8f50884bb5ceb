import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';

import { CoreIconComponent } from '@components/icon/icon';
import { CorePageComponent } from '@components/page/page';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreLinkDirective } from '@directives/link';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreNamePipe } from '@pipes/name';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonCalendarReading } from '../../classes/reading';
import { AddonCalendarViewData } from '../../classes/view-data';
import { AddonCalendarRemindersComponent } from '../../components/reminders/reminders';
import { AddonCalendarMarkComponent } from '../../components/mark/mark';
import { AddonCalendarProvider } from '../../providers/calendar';
import { getEventContext, getFilter } from '../../providers/calendar-helper';
import { AddonCalendarSyncProvider } from '../../providers/calendar-sync';
import { AddonCalendarEventTimes } from '../../providers/event-times';
import { AddonCalendarEvent } from '../../providers/records';
import { AddonCalendarRemindersProvider } from '../../providers/reminders';

/** One event, with its reminders. */
@Component({
    selector: 'page-addon-calendar-event',
    templateUrl: './event.html',
    styleUrl: './event.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonCalendarMarkComponent,
        AddonCalendarRemindersComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreLinkDirective,
        CoreNamePipe,
        CorePageComponent,
        CoreUnsentPipe,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonCalendarEventPage implements OnInit {
    readonly id = input.required({ transform: Number });

    private readonly calendar = inject(AddonCalendarProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly nav = inject(NavController);
    private readonly getOpeningNav = injectOpeningNav();
    private readonly page = inject(NAV_PAGE);
    private readonly reminders = inject(AddonCalendarRemindersProvider);
    private readonly site = inject(CoreSitesProvider).getCurrentSite()!;
    private readonly siteId = this.site.getId();
    private readonly sync = inject(AddonCalendarSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly times = inject(AddonCalendarEventTimes);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly data = new AddonCalendarViewData(this.siteId);
    private readonly reading = new AddonCalendarReading();

    private isDeleting = false;
    private readonly screen = new CoreContentScreen(() => this.load());
    protected readonly answer = signal<AddonCalendarEvent | undefined>(undefined);
    protected readonly content = toPageState(
        this.screen,
        () => !!this.answer() || !!this.screen.loadError(),
        () => this.refresh(),
    );
    /** The event as the user left it. */
    protected readonly event = computed(() => {
        const answer = this.answer();
        const always = { start: -Infinity, end: Infinity };
        const shown = answer && this.data.getShown([answer], always, getFilter());

        const event = shown?.find(({ id }) => id === answer!.id);
        if (!answer || !event?.offline) {
            return event;
        }
        const { course, category } = answer;

        // What was changed offline has only their ids.
        return {
            ...event,
            course: course?.id === event.courseid ? course : undefined,
            category: category?.id === event.categoryid ? category : undefined,
        };
    });
    protected readonly time = computed(() => {
        const [event, format] = [this.event(), this.data.timeFormat()];

        return event && format ? this.times.describe(event, { format }) : '';
    });
    protected readonly context = computed(() => getEventContext(this.event() ?? {}));
    protected readonly courseUrl = computed(() => {
        const id = this.event()?.course?.id;

        return id && id !== this.site.getSiteHomeId() ? this.site.createSiteUrl('/course/view.php', { id }) : '';
    });
    protected readonly canEdit = computed(
        () => this.calendar.canEditEventsInSite(this.site) && !!this.answer()?.canedit && !this.event()?.deleted,
    );
    protected readonly canDelete = computed(
        () => this.calendar.canDeleteEventsInSite(this.site) && !!this.answer()?.candelete && !this.event()?.deleted,
    );

    async ngOnInit(): Promise<void> {
        this.screen.on(AddonCalendarProvider.CHANGED_EVENT, () => void this.load(), this.siteId);
        await this.load();
    }

    protected async refresh(): Promise<void> {
        await this.utils.ignoreErrors(this.calendar.invalidateKeys([this.calendar.getEventCacheKey(this.id())], this.siteId));
        await this.load();
    }

    protected openDay(): void {
        const { timestart } = this.event()!;
        if (!this.calendar.canViewMonthInSite(this.site)) {
            // Such a site shows its days itself.
            const url = this.site.createSiteUrl('/calendar/view.php', { view: 'day', time: timestart });
            void this.site.openInBrowserWithAutoLogin(url);

            return;
        }
        const start = dayjs(timestart * 1000);
        void this.getOpeningNav()?.push('AddonCalendarDayPage', {
            year: start.year(),
            month: start.month() + 1,
            day: start.date(),
        });
    }

    protected edit(): void {
        void this.nav.push('AddonCalendarEditEventPage', { eventId: this.id() });
    }

    protected async delete(): Promise<void> {
        const event = this.answer()!;
        try {
            const deleteAll = await this.confirmDeletion(event);
            const loading = this.domUtils.showModalLoading('core.sending', true);
            this.isDeleting = true;
            try {
                if (await this.sync.deleteEvent(event, deleteAll, this.siteId)) {
                    await this.leaveDeleted();
                }
            } finally {
                this.isDeleting = false;
                loading.dismiss();
            }
        } catch (error) {
            this.screen.showError(error, 'addon.calendar.errordelete');
        }
    }

    protected async undoDelete(): Promise<void> {
        const loading = this.domUtils.showModalLoading('core.sending', true);
        this.isDeleting = true;
        try {
            if (!(await this.sync.undoDelete(this.id(), this.siteId))) {
                await this.leaveDeleted();
            }
        } catch (error) {
            this.screen.showError(error, 'addon.calendar.errorundelete');
        } finally {
            this.isDeleting = false;
            loading.dismiss();
        }
    }

    /** Gives whether the whole series is to go. */
    private async confirmDeletion({ name: html, eventcount }: AddonCalendarEvent): Promise<boolean> {
        const name = this.textUtils.readName(html);
        const title = this.translate.instant('addon.calendar.deleteevent');
        const okText = this.translate.instant('core.delete');
        if (!eventcount || eventcount < 2) {
            const message = this.translate.instant('addon.calendar.confirmeventdelete', { $a: name });
            await this.domUtils.showConfirm(this.textUtils.toAlertText(message), title, okText);

            return false;
        }
        const message = this.translate.instant('addon.calendar.confirmeventseriesdelete', { $a: { name, count: eventcount } });
        const choice = (value: boolean, key: string) => ({
            type: 'radio' as const,
            name: 'deleteall',
            label: this.translate.instant(key),
            value,
            checked: !value,
        });

        return this.domUtils.showConfirm<boolean>(this.textUtils.toAlertText(message), title, okText, undefined, {
            inputs: [choice(false, 'addon.calendar.deleteoneevent'), choice(true, 'addon.calendar.deleteallevents')],
        });
    }

    private async leaveDeleted(): Promise<void> {
        this.domUtils.showToast('addon.calendar.eventcalendareventdeleted', true, 3000, '', false);
        await this.nav.close(this.page);
    }

    @CoreReads()
    private async load(): Promise<void> {
        const id = this.id();
        try {
            await this.data.load();
            await this.reading.read(
                (readingStrategy) => this.calendar.getEvent(id, { siteId: this.siteId, readingStrategy }),
                (event) => {
                    this.answer.set(event);
                    this.screen.loadError.set('');
                },
            );
            if (this.canEdit()) {
                // The form needs the texts as they were written, also without a connection.
                void this.utils.ignoreErrors(this.calendar.getEvent(id, { siteId: this.siteId, filter: false }));
            }
        } catch (error) {
            if (this.isDeleting) {
                return;
            }
            this.answer.set(undefined);
            // Somebody may have deleted it, and nobody wants to be reminded of it then.
            const isGone = this.utils.isWebServiceError(error);
            if (isGone) {
                void this.utils.ignoreErrors(this.reminders.forgetEvents([{ id }], this.siteId));
            }
            this.screen.loadError.set(
                this.translate.instant(isGone ? 'addon.calendar.eventgone' : 'addon.calendar.errorloadevent'),
            );
        }
    }
}
