import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal, viewChild } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModAssignSubmissionComponent } from '../../components/submission/submission';
import { AddonModAssignProvider } from '../../providers/assign';
import type { AddonModAssignAssign } from '../../providers/records';

/** What one student has handed in, for a grader. */
@Component({
    selector: 'page-addon-mod-assign-submission-review',
    templateUrl: './submission-review.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModAssignSubmissionComponent,
        CoreBackButtonComponent,
        CoreFormatTextDirective,
        IonButtons,
        IonContent,
        IonHeader,
        IonRefresher,
        IonRefresherContent,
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

    protected readonly assign = signal<AddonModAssignAssign | undefined>(undefined);
    protected readonly submission = viewChild(AddonModAssignSubmissionComponent);

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);

    async ngOnInit(): Promise<void> {
        const reading = this.assignments.getAssignment(this.courseId(), this.moduleId(), { siteId: this.siteId });
        // The component below tells what fails.
        this.assign.set(await this.utils.ignoreErrors(reading));
    }

    protected async refresh(refresher: { complete(): unknown }): Promise<void> {
        await this.submission()?.invalidateAndRefresh(true);
        refresher.complete();
    }
}
