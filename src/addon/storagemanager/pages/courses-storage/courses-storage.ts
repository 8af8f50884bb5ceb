import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { NavController } from '@navigation/nav-controller';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreDeleteButtonComponent } from '@components/delete-button/delete-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CorePageComponent } from '@components/page/page';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseStoredData } from '@core/course/downloads/stored-data';
import { CoreCourseProvider } from '@core/course/providers/course';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesUserCourse } from '@core/courses/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreBytesToSizePipe } from '@pipes/bytes-to-size';
import { CoreEventsProvider } from '@providers/events';
import { CoreSharedReadings } from '@providers/shared-readings';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreConstants } from '@singletons/constants';

interface DownloadedCourse extends CoreCoursesUserCourse {
    /** In bytes. */
    totalSize: number;
    isDownloading: boolean;
}

/** The downloaded courses of the account, the space that each takes, and ways to free it. */
@Component({
    selector: 'page-addon-storagemanager-courses-storage',
    templateUrl: './courses-storage.html',
    styleUrl: '../storage.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBytesToSizePipe,
        CoreDeleteButtonComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CorePageComponent,
        IonButton,
        IonItem,
        IonLabel,
        IonList,
        IonSpinner,
        TranslatePipe,
    ],
})
export class AddonStorageManagerCoursesStoragePage {
    private readonly storedData = inject(CoreCourseStoredData);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly nav = inject(NavController);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly readings = inject(CoreSharedReadings);
    private readonly screen = new CoreContentScreen(() => this.load());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly translate = inject(TranslateService);

    protected readonly downloadedCourses = signal<readonly DownloadedCourse[]>([]);
    protected readonly completelyDownloadedCourses = computed(() =>
        this.downloadedCourses().filter(({ isDownloading }) => !isDownloading),
    );
    protected readonly totalSize = computed(() => this.downloadedCourses().reduce((sum, { totalSize }) => sum + totalSize, 0));
    protected readonly loaded = signal(false);
    protected readonly content = toPageState(this.screen, this.loaded, () => this.load());
    private lastLoad = 0;

    constructor() {
        this.screen.on(
            CoreEventsProvider.COURSE_STATUS_CHANGED,
            ({ courseId, status }) => void this.onCourseUpdated(courseId, status),
            this.siteId,
        );
        void this.load();
    }

    protected open(course: DownloadedCourse): void {
        void this.nav.push('AddonStorageManagerCourseStoragePage', { course });
    }

    protected async deleteCourses(courses: readonly DownloadedCourse[]): Promise<void> {
        try {
            await this.domUtils.showDeleteConfirm('core.course.confirmdeletestoreddata');
        } catch {
            return;
        }

        const loading = this.domUtils.showModalLoading();
        try {
            const deletions = await Promise.allSettled(courses.map(({ id }) => this.storedData.removeOfCourse(id, this.siteId)));
            const deleted = courses.filter((_, index) => deletions[index].status === 'fulfilled').map(({ id }) => id);
            this.downloadedCourses.update((shown) => shown.filter(({ id }) => !deleted.includes(id)));

            const failed = deletions.find((deletion) => deletion.status === 'rejected');
            if (failed) {
                this.screen.showError(failed.reason, 'core.errordeletefile');
            }
        } finally {
            loading.dismiss();
        }
    }

    @CoreReads()
    protected async load(): Promise<void> {
        const load = ++this.lastLoad;
        try {
            const [courses, ids] = await Promise.all([
                this.coursesProvider.getUserCourses(false, this.siteId),
                this.courseProvider.getDownloadedCourseIds(this.siteId),
            ]);
            const downloaded = courses.filter(({ id }) => ids.includes(id));
            const left = ids.filter((id) => !courses.some((course) => course.id === id));
            const entries = await this.readings.share(this.siteId, async () => [
                ...(await Promise.all(downloaded.map((course) => this.getDownloadedCourse(course)))),
                ...(await this.getLeftCourses(left)),
            ]);
            // Another download may have begun meanwhile.
            if (load === this.lastLoad) {
                this.downloadedCourses.set(entries);
                this.screen.loadError.set('');
            }
        } catch (error) {
            if (load === this.lastLoad) {
                this.screen.showLoadError(error, 'addon.storagemanager.couldnotmeasure', this.downloadedCourses().length > 0);
            }
        }
        if (load === this.lastLoad) {
            this.loaded.set(true);
        }
    }

    /** What was downloaded of a course stays when the user leaves it. Nothing can be told of one whose contents are not stored. */
    private async getLeftCourses(ids: readonly number[]): Promise<DownloadedCourse[]> {
        if (!ids.length) {
            return [];
        }
        const named = await this.coursesProvider.getCoursesByField('ids', ids.join(), this.siteId).catch(() => []);
        const getName = (id: number) =>
            named.find((course) => course.id === id)?.fullname ?? this.translate.instant('core.notavailable');
        const courses = await Promise.allSettled(ids.map((id) => this.getDownloadedCourse({ id, fullname: getName(id) })));

        return courses.flatMap((course) => (course.status === 'fulfilled' ? [course.value] : []));
    }

    private async getDownloadedCourse(course: CoreCoursesUserCourse): Promise<DownloadedCourse> {
        const [totalSize, status] = await Promise.all([
            this.calculateDownloadedCourseSize(course.id),
            this.courseProvider.getCourseStatus(course.id, this.siteId),
        ]);

        return { ...course, totalSize, isDownloading: status === CoreConstants.DOWNLOADING };
    }

    private async calculateDownloadedCourseSize(courseId: number): Promise<number> {
        const sections = await this.courseProvider.getSections(courseId, false, true, undefined, this.siteId);

        return this.prefetchDelegate.getModulesStoredSize(
            this.courseProvider.getSectionsModules(sections),
            courseId,
            this.siteId,
        );
    }

    private async onCourseUpdated(courseId: number, status: string): Promise<void> {
        if (courseId === CoreCourseProvider.ALL_COURSES_CLEARED) {
            this.downloadedCourses.set([]);
        } else if (status === CoreConstants.NOT_DOWNLOADED) {
            this.downloadedCourses.update((courses) => courses.filter(({ id }) => id !== courseId));
        } else if (this.downloadedCourses().some(({ id }) => id === courseId)) {
            const change = (changes: Partial<DownloadedCourse>) =>
                this.downloadedCourses.update((courses) =>
                    courses.map((course) => (course.id === courseId ? { ...course, ...changes } : course)),
                );
            change({ isDownloading: status === CoreConstants.DOWNLOADING });
            const totalSize = await this.calculateDownloadedCourseSize(courseId).catch(() => undefined);
            change(totalSize === undefined ? {} : { totalSize });
        } else {
            await this.load();
        }
    }
}
