import { ChangeDetectionStrategy, Component, computed, inject, input, linkedSignal, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreModals } from '@navigation/modals';
import { NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreCourseOpening } from '@core/course/opening/opening';
import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreHasContentPipe } from '@pipes/has-content';
import { CoreNamePipe } from '@pipes/name';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCoursesCourseDownload } from '../../classes/course-download';
import { CoreCoursesSiteEnrolment } from '../../classes/site-enrolment';
import { CoreCoursesCourseNameComponent } from '../../components/course-name/course-name';
import { EnrolmentType } from '../../constants';
import { CoreCoursesEnrolError, CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesEnrolmentWaiter } from '../../providers/enrolment-waiter';
import { CoreCoursesAnyCourse, CoreCoursesEnrolmentMethod, CoreCoursesMyCoursesUpdatedData } from '../../providers/records';

/** Methods by which only others enrol people, and the one that the app itself offers where it is open. */
const CLOSED_METHODS: readonly string[] = ['manual', 'cohort', 'meta', EnrolmentType.self];

/** A course as it looks from outside, and the ways in. */
@Component({
    selector: 'page-core-courses-course-preview',
    templateUrl: './course-preview.html',
    styleUrl: './course-preview.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCoursesCourseNameComponent,
        CoreExternalContentDirective,
        CoreFormatTextDirective,
        CoreHasContentPipe,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreLoadingComponent,
        CoreNamePipe,
        CoreRefresherComponent,
        IonButton,
        IonContent,
        IonFooter,
        IonSpinner,
        TranslatePipe,
    ],
})
export class CoreCoursesCoursePreviewPage implements OnInit {
    readonly course = input.required<CoreCoursesAnyCourse>();
    /** Whether the page is not to open the course itself. */
    readonly avoidOpenCourse = input<boolean>();

    private readonly courseOpening = inject(CoreCourseOpening);
    private readonly courseOptions = inject(CoreCourseOptionsDelegate);
    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly enrolmentWaiter = inject(CoreCoursesEnrolmentWaiter);
    private readonly events = inject(CoreEventsProvider);
    private readonly modals = inject(CoreModals);
    private readonly nav = inject(NavController);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly utils = inject(CoreUtilsProvider);
    private readonly download = new CoreCoursesCourseDownload(() => this.course());
    private readonly siteEnrolment = new CoreCoursesSiteEnrolment(() => void this.reload());
    private readonly screen = new CoreContentScreen(() => this.dataLoaded() && this.getCourse());
    private guestInstanceId?: number;

    protected readonly siteId = this.site?.getId();
    /** The course with what the site told about it since. */
    protected readonly shown = linkedSignal(() => this.course());
    protected readonly courseImage = computed(() => this.shown().overviewfiles?.[0]?.fileurl);
    protected readonly prefetchCourseData = this.download.data;
    protected readonly downloadCourseEnabled = !this.coursesProvider.isDownloadCourseDisabledInSite();
    protected readonly paypalEnabled = computed(() => !!this.course().enrollmentmethods?.includes(EnrolmentType.paypal));
    protected readonly enrollmentMethods = signal<CoreCoursesEnrolmentMethod[] | undefined>(undefined);
    /** Nothing while the site does not say whether there are any. */
    protected readonly selfEnrolInstances = signal<CoreCoursesEnrolmentMethod[] | undefined>(undefined);
    protected readonly isGuestEnabled = signal(false);
    protected readonly isEnrolled = signal(false);
    protected readonly canAccessCourse = signal(true);
    protected readonly dataLoaded = signal(false);
    protected readonly isClosed = computed(
        () => !this.isEnrolled() && !this.canAccessCourse() && this.selfEnrolInstances()?.length === 0 && !this.paypalEnabled(),
    );
    /** Whether the site itself may let people in, such as with a password for guests or for another payment. */
    protected readonly hasOtherWays = computed(() => {
        const types = [...(this.enrollmentMethods() ?? []).map(({ type }) => type), ...(this.course().enrollmentmethods ?? [])];

        return this.isClosed() && types.some((type) => !CLOSED_METHODS.includes(type));
    });

    async ngOnInit(): Promise<void> {
        await this.getCourse();
        if (this.downloadCourseEnabled) {
            await this.download.init();
        }
    }

    /** Finds out what the user may do with the course. Never fails. */
    @CoreReads()
    async getCourse(): Promise<void> {
        const { id } = this.course();
        try {
            const methods = await this.coursesProvider.getCourseEnrolmentMethods(id, this.siteId);
            this.enrollmentMethods.set(methods);
            this.selfEnrolInstances.set(methods.filter(({ type }) => type === EnrolmentType.self));
            if (this.coursesProvider.isGuestWSAvailable() && methods.some(({ type }) => type === EnrolmentType.guest)) {
                this.isGuestEnabled.set(true);
            }
        } catch (error) {
            this.selfEnrolInstances.set(undefined);
            this.screen.showError(error, 'core.courses.errorgetenrolment');
        }

        await this.checkAccess(id);
        if (!this.site?.isVersionGreaterEqualThan('3.7')) {
            await this.utils.ignoreErrors(this.loadPublicData(id));
        } else if (!this.isEnrolled()) {
            // The list that led here may be old. Nobody waits for what is mostly the same.
            void this.utils.ignoreErrors(this.loadPublicData(id));
        }
        this.dataLoaded.set(true);
    }

    /** Whether guests need a password. Fails when guests cannot enter. */
    async canAccessAsGuest(): Promise<boolean> {
        const method = this.isGuestEnabled()
            ? this.enrollmentMethods()?.find(({ type }) => type === EnrolmentType.guest)
            : undefined;
        this.guestInstanceId = method?.id ?? this.guestInstanceId;
        const info = method && (await this.coursesProvider.getCourseGuestEnrolmentInfo(method.id, this.siteId));
        if (!info?.status) {
            throw new Error();
        }

        return info.passwordrequired;
    }

    async selfEnrolInCourse(password: string, instanceId: number): Promise<void> {
        const loading = this.domUtils.showModalLoading('core.loading', true);
        let needsKey = false;
        try {
            await this.coursesProvider.selfEnrol(this.course().id, password, instanceId, this.siteId);
            this.isEnrolled.set(true);
            this.dataLoaded.set(false);
            void this.finishEnrolment();
        } catch (error) {
            needsKey = error instanceof CoreCoursesEnrolError && error.code === CoreCoursesProvider.ENROL_INVALID_KEY;
            if (!needsKey || password) {
                // The alert comes first, so that the next attempt starts with its reason.
                const alert = await this.domUtils.showErrorModalDefault(error, 'core.courses.errorselfenrol', true);
                loading.dismiss();
                await (alert && firstValueFrom(alert.didDismiss, { defaultValue: undefined }));
            }
        } finally {
            loading.dismiss();
        }
        if (needsKey && !this.screen.isGone) {
            const key = await this.modals.open('CoreCoursesSelfEnrolPasswordPage', {}, { cssClass: 'core-modal-small' });
            if (key) {
                await this.selfEnrolInCourse(key, instanceId);
            }
        }
    }

    async refreshData(): Promise<void> {
        const { id } = this.course();
        await Promise.allSettled([
            this.coursesProvider.invalidateUserCourses(this.siteId),
            this.coursesProvider.invalidateCourse(id, this.siteId),
            this.coursesProvider.invalidateCourseEnrolmentMethods(id, this.siteId),
            this.courseOptions.clearAndInvalidateCoursesOptions(id),
            this.coursesProvider.invalidateCoursesByField('id', id, this.siteId),
            this.guestInstanceId
                ? this.coursesProvider.invalidateCourseGuestEnrolmentInfo(this.guestInstanceId, this.siteId)
                : undefined,
        ]);
        await this.getCourse();
    }

    protected enrolOnSite(): void {
        void this.siteEnrolment.start(this.course().id);
    }

    protected prefetchCourse(): void {
        void this.download.start();
    }

    protected openCourse(): void {
        void this.courseOpening.showCourse(this.nav, this.shown());
    }

    private async checkAccess(courseId: number): Promise<void> {
        const own = await this.coursesProvider.getUserCourse(courseId, false, this.siteId).catch(() => undefined);
        this.isEnrolled.set(!!own);
        if (own) {
            this.showAccessible(own);

            return;
        }

        // Those who look after courses see them without being enrolled. For others the site has no answer that could be stored.
        let isSeen = false;
        const reading = this.coursesProvider.getCourse(courseId, this.siteId).then((course) => {
            isSeen = true;
            this.showAccessible(course);
        });
        const isLate = await this.site?.outlasts(reading);
        if (isLate || !(await this.utils.promiseWorks(reading))) {
            const needsPassword = await this.canAccessAsGuest().catch(() => true);
            this.canAccessCourse.set(isSeen || !needsPassword);
        }
    }

    private showAccessible({ fullname, summary }: CoreCoursesAnyCourse): void {
        this.shown.update((shown) => ({
            ...shown,
            fullname: fullname || shown.fullname,
            summary: summary || shown.summary,
        }));
        this.canAccessCourse.set(true);
    }

    private async loadPublicData(courseId: number): Promise<void> {
        if (await this.coursesProvider.isGetCoursesByFieldAvailableInSite(this.siteId)) {
            const { customfields, fullname, summary } = await this.coursesProvider.getCourseByField('id', courseId, this.siteId);
            this.shown.update((shown) => ({
                ...shown,
                customfields,
                fullname: fullname || shown.fullname,
                summary: summary || shown.summary,
            }));
        }
    }

    /** Waits until the site lists the course, and tells the lists of courses. */
    private async finishEnrolment(): Promise<void> {
        const { id } = this.course();
        await this.enrolmentWaiter.wait(id, this.siteId, () => this.screen.isGone);
        await this.refreshData();
        const data: CoreCoursesMyCoursesUpdatedData = {
            courseId: id,
            course: this.shown(),
            action: CoreCoursesProvider.ACTION_ENROL,
        };
        this.events.trigger(CoreCoursesProvider.EVENT_MY_COURSES_UPDATED, data, this.siteId);
    }

    /** Looks again after the user was on the site, unless that is being done. */
    private async reload(): Promise<void> {
        if (this.dataLoaded() && !this.screen.isGone) {
            this.dataLoaded.set(false);
            await this.refreshData();
        }
    }
}
