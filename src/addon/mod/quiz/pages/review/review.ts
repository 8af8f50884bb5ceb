import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    Injector,
    input,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreUserHeadingComponent } from '@core/user/components/heading/heading';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModals } from '@navigation/modals';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreNamePipe } from '@pipes/name';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { leadTo } from '@singletons/lead-to';

import { AddonModQuizQuestionsComponent } from '../../components/questions/questions';
import { AddonModQuizProvider } from '../../providers/quiz';
import { AddonModQuizHelperProvider } from '../../providers/quiz-helper';
import type {
    AddonModQuizCombinedReviewOptions,
    AddonModQuizQuestionWSData,
    AddonModQuizQuizWSData,
    AddonModQuizReview,
} from '../../providers/records';
import { AddonModQuizReviewSummary } from './review-summary';

/** The place of all questions on one page. */
const ALL = -1;

/** What became of an attempt, question by question. */
@Component({
    selector: 'page-addon-mod-quiz-review',
    templateUrl: './review.html',
    styleUrls: ['../player/player.scss', './review.scss'],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreUserHeadingComponent,
        CoreNamePipe,
        AddonModQuizQuestionsComponent,
        CoreBackButtonComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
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
export class AddonModQuizReviewPage implements OnInit {
    readonly quizId = input.required({ transform: Number });
    readonly courseId = input.required({ transform: Number });
    readonly attemptId = input.required({ transform: Number });
    /** The page of the attempt to begin with; all in one by default. */
    readonly page = input(ALL, { transform: (page: unknown) => Number(page ?? ALL) });

    protected readonly component = AddonModQuizProvider.COMPONENT;
    protected readonly quiz = signal<AddonModQuizQuizWSData | undefined>(undefined);
    protected readonly reviewed = signal<AddonModQuizReview | undefined>(undefined);
    protected readonly currentPage = signal(ALL);
    protected readonly loaded = signal(false);
    protected readonly screen = new CoreContentScreen(() => this.load());
    protected readonly numPages = computed(() => (this.navigation().at(-1)?.page ?? ALL) + 1);
    protected readonly summary = computed(() => {
        const [quiz, options, reviewed] = [this.quiz(), this.options(), this.reviewed()];

        return quiz && options && reviewed && this.summaries.describe(quiz, options, reviewed);
    });

    private readonly options = signal<AddonModQuizCombinedReviewOptions | undefined>(undefined);
    /** All questions. */
    private readonly navigation = signal<AddonModQuizQuestionWSData[]>([]);
    private readonly list = viewChild(AddonModQuizQuestionsComponent);
    private readonly content = viewChild.required<IonContent, ElementRef<HTMLElement>>(IonContent, { read: ElementRef });

    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly helper = inject(AddonModQuizHelperProvider);
    private readonly injector = inject(Injector);
    private readonly modals = inject(CoreModals);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly summaries = inject(AddonModQuizReviewSummary);
    private readonly utils = inject(CoreUtilsProvider);

    async ngOnInit(): Promise<void> {
        this.currentPage.set(this.page());
        await this.load();
        const quiz = this.quiz();
        if (quiz) {
            void this.utils.ignoreErrors(this.quizzes.logViewAttemptReview(this.attemptId(), quiz.id, quiz.name, this.siteId));
        }
    }

    @CoreReads()
    protected async load(): Promise<void> {
        const page = this.currentPage();
        try {
            const quiz = await this.quizzes.getQuizById(this.courseId(), this.quizId(), { siteId: this.siteId });
            const options = { siteId: this.siteId, cmId: quiz.coursemodule };
            const [all, part] = await Promise.all([
                this.quizzes.getAttemptReview(this.attemptId(), options),
                page === ALL ? undefined : this.readPage(quiz, page),
            ]);
            // A teacher sees what the learner may see.
            const { userid: userId } = all.attempt;
            const reviewOptions = await this.quizzes.getCombinedReviewOptions(quiz.id, { ...options, userId });
            this.quiz.set(quiz);
            this.options.set(reviewOptions);
            this.navigation.set(all.questions.map((question) => ({ ...question })));
            if (page === this.currentPage()) {
                // Else the user has gone on to another one during a refresh.
                this.reviewed.set(part ?? { ...all, questions: this.helper.showQuestions(quiz, all.questions) });
            }
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'addon.mod_quiz.errorgetquiz', !!this.reviewed());
        } finally {
            this.loaded.set(true);
        }
    }

    protected async refresh(): Promise<void> {
        await this.quizzes.invalidateWithAttempt(this.quizId(), this.courseId(), this.attemptId(), this.siteId);
        await this.load();
    }

    protected async changePage(page: number, slot?: number): Promise<void> {
        if (page !== this.currentPage() && !(slot && this.currentPage() === ALL)) {
            this.loaded.set(false);
            try {
                this.reviewed.set(await this.readPage(this.quiz()!, page));
                this.currentPage.set(page);
                void this.dom.scrollToTop(this.content().nativeElement, 0);
            } catch (error) {
                this.screen.showError(error, 'addon.mod_quiz.errorgetquestions');
            } finally {
                this.loaded.set(true);
            }
        }
        const lead = () =>
            slot
                ? this.list()?.goTo(slot)
                : leadTo(this.content().nativeElement.querySelector<HTMLElement>('addon-mod-quiz-questions [tabindex="-1"]'));
        afterNextRender(lead, { injector: this.injector });
    }

    protected async openNavigation(): Promise<void> {
        const choice = await this.modals.open(
            'AddonModQuizNavigationModalPage',
            { load: async () => this.navigation(), current: this.currentPage(), isReview: true },
            { lateral: true },
        );
        if (choice) {
            await this.changePage(choice.page, choice.slot);
        }
    }

    @CoreReads()
    private async readPage(quiz: AddonModQuizQuizWSData, page: number): Promise<AddonModQuizReview> {
        const options = { siteId: this.siteId, cmId: quiz.coursemodule, page };
        const review = await this.quizzes.getAttemptReview(this.attemptId(), options);

        return { ...review, questions: this.helper.showQuestions(quiz, review.questions) };
    }
}
