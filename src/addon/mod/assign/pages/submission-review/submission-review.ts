import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModalRef, CoreModals } from '@navigation/modals';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { isGradedSimply } from '../../components/grading/grade-form';
import { AddonModAssignSubmissionComponent } from '../../components/submission/submission';
import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignSyncProvider } from '../../providers/assign-sync';
import type { AddonModAssignAssign } from '../../providers/records';
import { getStudentKey } from '../../providers/statuses';

/** What one student has handed in, for a grader. */
@Component({
    selector: 'page-addon-mod-assign-submission-review',
    templateUrl: './submission-review.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreRefusedWorkComponent,
        AddonModAssignSubmissionComponent,
        CoreBackButtonComponent,
        CoreFormatTextDirective,
        CoreRefresherComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonModAssignSubmissionReviewPage implements OnInit {
    readonly courseId = input.required<number>();
    readonly moduleId = input.required<number>();
    /** Of the student, or the blind id. */
    readonly submitId = input.required<number>();
    readonly blindId = input<number>();
    /** Whether to begin with the grade. */
    readonly showGrade = input<boolean>();

    protected readonly component = AddonModAssignProvider.COMPONENT;
    protected readonly studentKey = computed(() =>
        getStudentKey({ hasBlindId: this.blindId() === this.submitId() }, this.submitId()),
    );
    protected readonly assign = signal<AddonModAssignAssign | undefined>(undefined);
    protected readonly canSaveGrades = signal(false);
    protected readonly submission = viewChild(AddonModAssignSubmissionComponent);

    protected readonly app = inject(CoreAppProvider);
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly courses = inject(CoreCourseProvider);
    /** Links lead here from texts in modals too. */
    private readonly modal = inject(CoreModalRef, { optional: true });
    private readonly modals = inject(CoreModals);
    private readonly nav = inject(NavController);
    private readonly page = inject(NAV_PAGE);
    protected readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    protected readonly sync = inject(AddonModAssignSyncProvider);
    private readonly utils = inject(CoreUtilsProvider);
    protected readonly screen = new CoreContentScreen(
        () => this.load(),
        ({ component }) => component === AddonModAssignProvider.COMPONENT,
    );

    private mayLeave = false;

    async ngOnInit(): Promise<void> {
        await this.load();
    }

    async ionViewCanLeave(isCovered?: boolean): Promise<boolean> {
        if (isCovered || this.mayLeave) {
            return true;
        }

        // A comment that is written beside the work must not stay open beside that of the next student.
        return (await this.modals.leaveAll(this.modal)) && ((await this.submission()?.canLeave()) ?? true);
    }

    async hasBegun(): Promise<boolean> {
        return (await this.submission()?.hasDataToSave()) ?? false;
    }

    protected async submitGrade(): Promise<void> {
        const isDone = await this.submission()?.submitGrade();
        // Beside the list it stays.
        if (isDone && !this.app.isWide()) {
            this.mayLeave = true;
            await this.nav.leave(this.page);
        }
    }

    protected async refresh(): Promise<void> {
        await this.submission()?.invalidateAndRefresh(true);
        await this.load();
    }

    @CoreReads()
    private async load(): Promise<void> {
        const reading = this.assignments.getAssignment(this.courseId(), this.moduleId(), { siteId: this.siteId });
        // The component below tells what fails.
        this.assign.set((await this.utils.ignoreErrors(reading)) ?? this.assign());
        const info = await this.utils.ignoreErrors(this.courses.getModuleBasicGradeInfo(this.moduleId(), this.siteId));
        this.canSaveGrades.set(!!info && isGradedSimply(info));
    }
}
