import {
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    inject,
    input,
    linkedSignal,
    OnInit,
    signal,
} from '@angular/core';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { PopoverController } from '@ionic/angular/popover-controller';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreScreen } from '@navigation/screen';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreProgressBarComponent } from '@components/progress-bar/progress-bar';
import { CoreConstants } from '@singletons/constants';
import { readFlag } from '@singletons/flag';
import { CoreCourseOpening } from '@core/course/opening/opening';
import { CoreCourseStoredData } from '@core/course/downloads/stored-data';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreEventsProvider } from '@providers/events';
import { CorePassingTime } from '@providers/passing-time';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { CoreCoursesCourseDownload } from '../../classes/course-download';
import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesMyCoursesUpdatedData, CoreCoursesUserCourse } from '../../providers/records';
import { CoreCoursesSharedListener } from '../../providers/shared-listener';
import { CoreCoursesCourseAction, CoreCoursesCourseOptionsMenuComponent } from '../course-options-menu/course-options-menu';

/** One of the user's courses as a card: what it looks like, how far the user is, and what comes next in it. */
@Component({
    // The second name is the one that templates of sites know.
    selector: 'core-courses-course-card, core-courses-course-progress',
    templateUrl: './course-card.html',
    styleUrl: './course-card.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreExternalContentDirective, CoreIconComponent, CoreProgressBarComponent, IonSpinner, TranslatePipe],
})
export class CoreCoursesCourseCardComponent implements OnInit {
    readonly course = input.required<CoreCoursesUserCourse>();
    /** Whether everything that can be done with the course is offered. */
    readonly showAll = input(false, { transform: readFlag });
    /** Whether the download has a button where there is no menu. */
    readonly showDownload = input(true, { transform: readFlag });

    private readonly courseOpening = inject(CoreCourseOpening);
    private readonly storedData = inject(CoreCourseStoredData);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly getNav = injectOpeningNav();
    private readonly passingTime = inject(CorePassingTime);
    private readonly popovers = inject(PopoverController);
    protected readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly user = inject(CoreUserProvider);
    private readonly download = new CoreCoursesCourseDownload(() => this.course());
    private readonly screen = new CoreScreen();

    readonly prefetchCourseData = this.download.data;
    readonly courseStatus = this.download.status;
    readonly downloadCourseEnabled = signal(false);
    /** Whether a change of the course is being saved. */
    readonly showSpinner = signal(false);
    readonly courseOptionMenuEnabled = computed(() => this.showAll() && this.course().isfavourite !== undefined);

    // The record itself is changed in place, which reaches no screen.
    protected readonly isFavourite = linkedSignal(() => !!this.course().isfavourite);
    protected readonly isHidden = linkedSignal(() => !!this.course().hidden);
    protected readonly isDownloading = this.download.isRunning;
    /** A downloaded course can always be brought up to date: nobody knows here what has come to it since. */
    protected readonly canDownload = computed(() => {
        const isOffered = this.courseOptionMenuEnabled() ? this.courseStatus() === CoreConstants.DOWNLOADED : this.showDownload();

        return this.downloadCourseEnabled() && !this.isDownloading() && isOffered;
    });
    protected readonly name = computed(() => this.textUtils.readName(this.course().displayname || this.course().fullname));
    protected readonly category = computed(() => this.textUtils.readName(this.course().categoryname));
    protected readonly progress = computed(() => {
        const { progress, enablecompletion, completionusertracked } = this.course();

        return typeof progress === 'number' && enablecompletion && completionusertracked !== false
            ? Math.floor(progress)
            : undefined;
    });
    /** What there is to know beside the progress: the next date that matters, or that the course is done. */
    protected readonly note = computed((): { key: string; date?: string } | undefined => {
        const { completed, startdate = 0, enddate = 0, lastaccess } = this.course();
        const now = this.passingTime.minute() / 1000;
        const withDate = (key: string, time: number) => ({
            key: `core.courses.${key}`,
            date: this.timeUtils.userDate(time * 1000, 'core.strftimedate'),
        });

        if (completed) {
            return { key: 'core.courses.completed' };
        }
        if (startdate > now) {
            return withDate('startson', startdate);
        }
        if (enddate) {
            return withDate(enddate < now ? 'endedon' : 'endson', enddate);
        }

        return lastaccess === 0 ? { key: 'core.courses.notopenedyet' } : undefined;
    });

    constructor() {
        const observer = inject(CoreCoursesSharedListener).on(
            CoreEventsProvider.SITE_UPDATED,
            () => this.checkDownload(),
            this.siteId,
        );
        inject(DestroyRef).onDestroy(() => observer.off());
    }

    ngOnInit(): void {
        this.checkDownload();
    }

    protected openCourse(): void {
        void this.courseOpening.showCourse(this.getNav(), this.course());
    }

    async prefetchCourse(event?: Event): Promise<void> {
        event?.preventDefault();
        event?.stopPropagation();
        await this.download.start();
    }

    async deleteCourse(): Promise<void> {
        try {
            await this.domUtils.showDeleteConfirm('core.course.confirmdeletestoreddata');
        } catch (error) {
            if (this.domUtils.isCanceledError(error)) {
                return;
            }
            throw error;
        }

        const loading = this.domUtils.showModalLoading();
        try {
            await this.storedData.removeOfCourse(this.course().id, this.siteId);
        } catch (error) {
            void this.domUtils.showErrorModalDefault(error, 'core.errordeletefile', true);
        } finally {
            loading.dismiss();
        }
    }

    async showCourseOptionsMenu(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        const popover = await this.popovers.create({
            component: CoreCoursesCourseOptionsMenuComponent,
            componentProps: {
                course: this.course(),
                courseStatus: this.courseStatus(),
                prefetch: this.prefetchCourseData,
            },
            event,
        });
        await popover.present();
        const { data } = await popover.onDidDismiss<CoreCoursesCourseAction>();

        switch (data) {
            case 'download':
                return this.prefetchCourse();
            case 'delete':
                return this.deleteCourse();
            case 'hide':
            case 'show':
                return this.setCourseHidden(data === 'hide');
            case 'favourite':
            case 'unfavourite':
                return this.setCourseFavourite(data === 'favourite');
        }
    }

    /** Takes the course out of the user's overview, or puts it back. */
    setCourseHidden(hide: boolean): Promise<void> {
        const { id } = this.course();

        return this.changeState(
            CoreCoursesProvider.STATE_HIDDEN,
            hide,
            async () => {
                await this.user.updateUserPreference(`block_myoverview_hidden_course_${id}`, hide ? 1 : null, this.siteId);
                await this.courses.enterState(id, { hidden: hide }, this.siteId);
            },
            'Error changing course visibility.',
        );
    }

    setCourseFavourite(favourite: boolean): Promise<void> {
        return this.changeState(
            CoreCoursesProvider.STATE_FAVOURITE,
            favourite,
            () => this.courses.setFavouriteCourse(this.course().id, favourite, this.siteId),
            'Error changing course favourite attribute.',
        );
    }

    private async changeState(state: string, value: boolean, save: () => Promise<unknown>, defaultError: string): Promise<void> {
        this.showSpinner.set(true);
        try {
            await this.domUtils.explainSilence(save());
            const course = this.course();
            if (state === CoreCoursesProvider.STATE_HIDDEN) {
                course.hidden = value;
                this.isHidden.set(value);
            } else {
                course.isfavourite = value;
                this.isFavourite.set(value);
            }
            const data: CoreCoursesMyCoursesUpdatedData = {
                courseId: course.id,
                course,
                action: CoreCoursesProvider.ACTION_STATE_CHANGED,
                state,
                value,
            };
            this.events.trigger(CoreCoursesProvider.EVENT_MY_COURSES_UPDATED, data, this.siteId);
        } catch (error) {
            this.screen.showError(error, defaultError);
        } finally {
            this.showSpinner.set(false);
        }
    }

    private checkDownload(): void {
        this.downloadCourseEnabled.set(!this.courses.isDownloadCourseDisabledInSite());
        if (this.downloadCourseEnabled()) {
            void this.download.init();
        }
    }
}

/** The name that scripts of sites know. */
export { CoreCoursesCourseCardComponent as CoreCoursesCourseProgressComponent };
