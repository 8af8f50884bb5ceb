import { ChangeDetectionStrategy, Component, computed, inject, input, linkedSignal, signal, viewChild } from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreTabComponent } from '@components/tabs/tab';
import { CoreTabsComponent } from '@components/tabs/tabs';
import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseShownChoice } from '@core/activity/classes/shown-choice';
import { CoreGroupChoiceComponent } from '@core/activity/components/group-choice/group-choice';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreGroupInfo, CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreContentScreen } from '@navigation/screen';
import { CoreFormatDatePipe } from '@pipes/format-date';

import { analyse } from '../../classes/analysis';
import { isOpenNow } from '../../classes/open';
import { TOO_FEW_RESPONSES } from '../../constants';
import { AddonModFeedbackProvider } from '../../providers/feedback';
import { AddonModFeedbackHelperProvider } from '../../providers/feedback-helper';
import { AddonModFeedbackOfflineProvider } from '../../providers/feedback-offline';
import { AddonModFeedbackSyncProvider } from '../../providers/feedback-sync';
import type {
    AddonModFeedbackWSAccessInfo,
    AddonModFeedbackWSAnalysis,
    AddonModFeedbackWSFeedback,
} from '../../providers/records';
import { AddonModFeedbackAnalysisComponent } from '../analysis/analysis';

const TABS = ['overview', 'analysis'] as const;

/** A questionnaire: the way to its questions, and for those who may see that, what people have answered. */
@Component({
    selector: 'addon-mod-feedback-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModFeedbackAnalysisComponent,
        CoreCourseActivityComponent,
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreGroupChoiceComponent,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreTabComponent,
        CoreTabsComponent,
        IonButton,
        IonItem,
        IonLabel,
        IonList,
        NgTemplateOutlet,
        TranslatePipe,
    ],
})
export class AddonModFeedbackIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModFeedbackWSFeedback> {
    /** What is shown first: "overview" or "analysis". */
    readonly tab = input<string>();

    private readonly feedbacks = inject(AddonModFeedbackProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly helper = inject(AddonModFeedbackHelperProvider);
    private readonly offline = inject(AddonModFeedbackOfflineProvider);
    private readonly tabs = viewChild(CoreTabsComponent);
    protected readonly records = this.feedbacks.records;
    protected readonly offlineWork = inject(AddonModFeedbackSyncProvider);
    protected override readonly rulings = [
        'mod_feedback_get_feedbacks_by_courses',
        'mod_feedback_get_feedback_access_information',
    ];

    protected readonly access = signal<AddonModFeedbackWSAccessInfo | undefined>(undefined);
    protected readonly analysis = signal<AddonModFeedbackWSAnalysis | undefined>(undefined);
    protected readonly groupInfo = signal<CoreGroupInfo | undefined>(undefined);
    protected readonly groupId = linkedSignal(() => this.group() ?? 0);
    /** The page on which the user goes on; 0 if they begin. */
    protected readonly goPage = signal(0);
    /** Whether all is answered, and waits to be sent. */
    protected readonly isCompletedOffline = signal(false);
    /** When this was loaded last, in seconds. */
    private readonly now = signal(0);

    protected readonly canAnswer = computed(() => {
        const access = this.access();

        return !!access?.cancomplete && access.cansubmit && access.isopen && !access.isempty;
    });
    protected readonly hasTabs = computed(() => !!this.access()?.canviewanalysis && !this.access()!.isempty);
    protected readonly items = computed(() => analyse(this.analysis() ?? { itemsdata: [] }));
    protected readonly tooFew = computed(
        () => this.analysis()?.warnings?.find(({ warningcode }) => warningcode === TOO_FEW_RESPONSES)?.message,
    );
    protected readonly firstTab = linkedSignal(() => Math.max(0, TABS.indexOf(this.tab() as (typeof TABS)[number])));
    protected readonly opens = computed(() => this.activity()!.timeopen > this.now());
    protected readonly closes = computed(() => this.activity()!.timeclose > this.now());

    /** Of what people have answered: whoever wants to answer, or has just done so, can do without it. */
    protected readonly analysisPart = new CoreContentScreen(() => this.hasTabs() && this.loadAnalysis());
    private readonly shownGroup = new CoreCourseShownChoice(this.analysisPart, this.groupId);

    override async ngOnInit(): Promise<void> {
        this.screen.on(AddonModFeedbackProvider.FORM_SUBMITTED, ({ feedbackId, tab, offline }) => {
            if (feedbackId === this.activity()?.id) {
                void this.showAnswered(tab, offline);
            }
        });
        await super.ngOnInit();
    }

    protected override async loadActivity(feedback: AddonModFeedbackWSFeedback): Promise<void> {
        const { id, coursemodule } = feedback;
        const options = { cmId: coursemodule, siteId: this.siteId };
        const rights = await this.feedbacks.getFeedbackAccessInformation(id, options);
        // What is stored does not know that it has closed meanwhile.
        const access = { ...rights, isopen: this.appProvider.isOnline() ? rights.isopen : isOpenNow(feedback) };
        const isAsked = access.cancomplete && access.cansubmit && access.isopen && !access.isempty;
        const [page, isCompleted] = await Promise.all([
            isAsked ? this.feedbacks.getResumePage(id, options).catch(() => 0) : 0,
            isAsked && this.feedbacks.isCompletedOffline(id, options).catch(() => false),
            access.canviewanalysis && this.loadAnalysis(feedback),
        ]);
        if (access.cancomplete && !access.cansubmit) {
            // It was answered elsewhere: what was begun here must not count as unsent for ever.
            await this.utils.ignoreErrors(this.offline.drafts.delete({ feedbackid: id }, this.siteId));
        }
        this.goPage.set(page);
        this.isCompletedOffline.set(isCompleted);
        this.now.set(CoreSiteClock.instance.getLastSecond(this.siteId, feedback.timeopen, feedback.timeclose));
        this.access.set(access);
    }

    protected override getOpening({ timeopen }: AddonModFeedbackWSFeedback): number {
        return timeopen;
    }

    protected override logActivityView(id: number, name: string): Promise<void> {
        return this.feedbacks.logView(id, name, false, this.siteId);
    }

    protected async setGroup(groupId: number): Promise<void> {
        const { id, coursemodule } = this.activity()!;
        this.groupId.set(groupId);
        try {
            await this.updateAnalysis(id, coursemodule);
        } catch (error) {
            this.screen.showError(error, this.fetchContentDefaultError);
        }
    }

    protected gotoAnswerQuestions(preview = false): void {
        const module = this.module();
        if (module) {
            void this.navCtrl?.push('AddonModFeedbackFormPage', { module, courseId: this.courseId(), preview });
        }
    }

    protected openList(feature: 'Respondents' | 'NonRespondents'): void {
        const module = this.module();
        if (module && this.navCtrl) {
            void this.helper.openFeature(feature, this.navCtrl, module, this.courseId(), this.groupId());
        }
    }

    /** Never fails. */
    protected async loadAnalysis({ id, coursemodule } = this.activity()!): Promise<void> {
        try {
            const info = await this.groups.getActivityGroupInfo(coursemodule, false, undefined, this.siteId);
            this.groupId.update((groupId) => this.groups.validateGroupId(groupId, info));
            await this.updateAnalysis(id, coursemodule);
            this.groupInfo.set(info);
            this.analysisPart.loadError.set('');
        } catch (error) {
            this.analysisPart.showLoadError(error, this.fetchContentDefaultError);
        }
    }

    private updateAnalysis(id: number, cmId: number): Promise<void> {
        return this.shownGroup.load(
            (groupId) => this.feedbacks.getAnalysis(id, { groupId, cmId, siteId: this.siteId }),
            (analysis) => this.analysis.set(analysis),
        );
    }

    /** Shows how things stand after the user has answered. */
    private async showAnswered(tab: (typeof TABS)[number], offline: boolean): Promise<void> {
        const index = TABS.indexOf(tab);
        // Who has not answered before may not have seen any tabs.
        this.firstTab.set(index);
        this.tabs()?.selectTab(index);
        await this.refreshContent(false);
        const module = this.module();
        if (!offline && module && this.isPrefetched()) {
            await this.utils.ignoreErrors(this.offlineWork.prefetchAfterUpdate(module, this.courseId(), undefined, this.siteId));
        }
    }
}
