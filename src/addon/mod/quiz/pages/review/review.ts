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
import { TranslatePipe } from '@ngx-translate/core';

import { keepSameEntries } from '@classes/same-entries';
import { CoreIconComponent } from '@components/icon/icon';
import { CorePageComponent } from '@components/page/page';
import { CoreUserHeadingComponent } from '@core/user/components/heading/heading';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModals } from '@navigation/modals';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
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
        AddonModQuizQuestionsComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CorePageComponent,
        CoreUserHeadingComponent,
        IonButton,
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
    protected readonly questions = keepSameEntries(() => this.reviewed()?.questions ?? []);
    protected readonly currentPage = signal(ALL);
    protected readonly loaded = signal(false);
    private readonly screen = new CoreContentScreen(() => this.load());
    protected readonly content = toPageState(this.screen, this.loaded, () => this.refresh());
    protected readonly numPages = computed(() => (this.navigation().at(-1)?.page ?? ALL) + 1);
    protected readonly summary = computed(() => {
        const [quiz, options, reviewed] = [this.quiz(), this.options(), this.reviewed()];

        return quiz && options && reviewed && this.summaries.describe(quiz, options, reviewed);
    });

    private readonly options = signal<AddonModQuizCombinedReviewOptions | undefined>(undefined);
    /** All questions. */
    private readonly navigation = signal<AddonModQuizQuestionWSData[]>([]);
    private readonly list = viewChild(AddonModQuizQuestionsComponent);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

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
                void this.dom.scrollToTop(this.host.querySelector('ion-content')!, 0);
            } catch (error) {
                this.screen.showError(error, 'addon.mod_quiz.errorgetquestions');
            } finally {
                this.loaded.set(true);
            }
        }
        const lead = () =>
            slot
                ? this.list()?.goTo(slot)
                : leadTo(this.host.querySelector<HTMLElement>('addon-mod-quiz-questions [tabindex="-1"]'));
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
