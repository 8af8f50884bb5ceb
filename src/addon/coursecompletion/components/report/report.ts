import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreUserHeadingComponent } from '@core/user/components/heading/heading';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreNamePipe } from '@pipes/name';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import {
    AddonCourseCompletionCriterion,
    AddonCourseCompletionProvider,
    AddonCourseCompletionStatus,
} from '../../providers/coursecompletion';

/** How far one user is with a course, and with each thing that completes it. */
@Component({
    selector: 'addon-course-completion-report',
    templateUrl: './report.html',
    styleUrl: './report.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreNamePipe,
        CoreRefresherComponent,
        CoreUserHeadingComponent,
        IonButton,
        IonContent,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class AddonCourseCompletionReportComponent implements OnInit {
    readonly courseId = input.required<number>();
    /** The current user when absent. */
    readonly userId = input<number>();

    readonly completionLoaded = signal(false);
    /** Whether the site follows how far this user is. It does so for learners. */
    readonly tracked = signal(true);
    readonly completion = signal<AddonCourseCompletionStatus | undefined>(undefined);
    readonly statusText = signal('');
    readonly showSelfComplete = signal(false);

    protected readonly isOwn = computed(() => this.whose() === this.sites.getCurrentSiteUserId());
    /** The criteria, with those of one kind together. */
    protected readonly groups = computed(() => {
        const groups = new Map<string, AddonCourseCompletionCriterion[]>();
        for (const criterion of this.completion()?.completions ?? []) {
            const title = criterion.title ?? '';
            groups.set(title, [...(groups.get(title) ?? []), criterion]);
        }

        return [...groups].map(([title, criteria]) => ({ title, criteria }));
    });

    private readonly completionProvider = inject(AddonCourseCompletionProvider);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    protected readonly screen = new CoreContentScreen(() => this.fetchCompletion());
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly whose = computed(() => Number(this.userId()) || this.sites.getCurrentSiteUserId());

    async ngOnInit(): Promise<void> {
        await this.fetchCompletion();
        this.completionLoaded.set(true);
    }

    /** Never fails: what went wrong is shown. */
    @CoreReads()
    async fetchCompletion(): Promise<void> {
        try {
            const completion = await this.completionProvider.getCompletion(Number(this.courseId()), this.whose());
            this.statusText.set(this.completionProvider.getCompletedStatusText(completion));
            this.completion.set(completion);
            this.showSelfComplete.set(this.completionProvider.canMarkSelfCompleted(this.whose(), completion));
            this.tracked.set(true);
        } catch (error) {
            if ((error as { errorcode?: string } | undefined)?.errorcode === 'notenroled') {
                this.tracked.set(false);
            } else {
                this.screen.showLoadError(error, 'addon.coursecompletion.couldnotloadreport', !!this.completion());
            }
        }
    }

    async refreshCompletion(): Promise<void> {
        await this.utils.ignoreErrors(this.completionProvider.invalidateCourseCompletion(Number(this.courseId()), this.whose()));
        await this.fetchCompletion();
    }

    /** Calls the course complete, which only the user themselves can. */
    async completeCourse(): Promise<void> {
        const loading = this.domUtils.showModalLoading('core.sending', true);
        try {
            await this.completionProvider.markCourseAsSelfCompleted(Number(this.courseId()));
            // Lists of courses say so too.
            await this.utils.ignoreErrors(this.courses.invalidateUserCourses());
            await this.refreshCompletion();
        } catch (error) {
            this.screen.showFailedChange(error, 'addon.coursecompletion.couldnotselfcomplete');
        } finally {
            loading.dismiss();
        }
    }

    protected async askToComplete(): Promise<void> {
        const question = this.translate.instant('addon.coursecompletion.confirmselfcompletion');
        if (await this.utils.promiseWorks(this.domUtils.showConfirm(question))) {
            await this.completeCourse();
        }
    }
}
