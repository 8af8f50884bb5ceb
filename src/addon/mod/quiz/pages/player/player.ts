import {
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnInit,
    signal,
    viewChild,
    viewChildren,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreQuestionComponent } from '@core/question/components/question/question';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionAnswers, CoreQuestionField } from '@core/question/providers/records';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreScreen } from '@navigation/screen';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreWSError } from '@providers/ws';

import { AddonModQuizProvider } from '../../providers/quiz';
import type {
    AddonModQuizAttemptWSData,
    AddonModQuizPlay,
    AddonModQuizPreflightData,
    AddonModQuizQuestionWSData,
    AddonModQuizQuizWSData,
} from '../../providers/records';

/** The place of the summary among the pages of an attempt. */
const SUMMARY = -1;

/** The site has a newer state of a question than the page that was answered. */
const OUT_OF_SEQUENCE = 'submissionoutofsequencefriendlymessage';

/** An attempt: its questions page by page, and what they came to before it is handed in. */
@Component({
    selector: 'page-addon-mod-quiz-player',
    templateUrl: './player.html',
    styleUrl: './player.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreEmptyBoxComponent,
        CoreIconComponent,
        CoreLoadingComponent,
        CoreQuestionComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonModQuizPlayerPage implements OnInit {
    readonly quizId = input.required({ transform: Number });
    readonly courseId = input.required({ transform: Number });
    readonly moduleUrl = input<string>();

    protected readonly component = AddonModQuizProvider.COMPONENT;
    protected readonly quiz = signal<AddonModQuizQuizWSData | undefined>(undefined);
    protected readonly attempt = signal<AddonModQuizAttemptWSData | undefined>(undefined);
    protected readonly questions = signal<AddonModQuizQuestionWSData[]>([]);
    protected readonly summaryQuestions = signal<AddonModQuizQuestionWSData[]>([]);
    protected readonly showSummary = signal(false);
    protected readonly nextPage = signal(SUMMARY);
    protected readonly loaded = signal(false);
    protected readonly loadError = signal('');
    protected readonly isSequential = computed(() => this.quiz()?.navmethod === 'sequential');
    protected readonly previousPage = computed(() => (this.isSequential() ? -1 : (this.attempt()?.currentpage ?? 0) - 1));
    protected readonly canReturn = computed(
        () => this.attempt()?.state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS && !this.isSequential(),
    );

    private readonly form = viewChild<ElementRef<HTMLFormElement>>('form');
    private readonly hosts = viewChildren(CoreQuestionComponent);
    private readonly content = viewChild.required(IonContent, { read: ElementRef<HTMLIonContentElement> });

    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly helper = inject(CoreQuestionHelperProvider);
    private readonly nav = inject(NavController);
    private readonly page = inject(NAV_PAGE);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly translate = inject(TranslateService);
    private readonly types = inject(CoreQuestionDelegate);

    private readonly preflightData: AddonModQuizPreflightData = {};
    private forceLeave = false;
    /** What an attempt holds changes with every answer. */
    private readonly fresh = { siteId: this.siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };

    ngOnInit(): void {
        void this.start();
    }

    /** What stands on the page is handed over before it is left. */
    async ionViewCanLeave(): Promise<boolean> {
        if (this.forceLeave || this.showSummary() || !this.questions().length) {
            return true;
        }
        const loading = this.dom.showModalLoading('core.sending', true);
        try {
            await this.processAttempt();

            return true;
        } catch {
            loading.dismiss();

            return this.dom.showConfirm(this.translate.instant('addon.mod_quiz.confirmleavequizonerror')).then(
                () => true,
                () => false,
            );
        } finally {
            loading.dismiss();
        }
    }

    protected async start(): Promise<void> {
        this.loaded.set(false);
        this.loadError.set('');
        try {
            const quiz = await this.quizzes.getQuizById(this.courseId(), this.quizId(), { siteId: this.siteId });
            this.quiz.set(quiz);
            const last = (await this.quizzes.getUserAttempts(quiz.id, this.fresh)).at(-1);
            const attempt =
                last && !this.quizzes.isAttemptFinished(last.state)
                    ? last
                    : await this.quizzes.startAttempt(quiz.id, this.preflightData, false, this.siteId);
            this.attempt.set(attempt);
            await (attempt.state === AddonModQuizProvider.ATTEMPT_OVERDUE
                ? this.loadSummary()
                : this.loadPage(attempt.currentpage));
        } catch (error) {
            this.loadError.set(this.dom.getErrorMessage(error) || this.translate.instant('addon.mod_quiz.errorgetquestions'));
        } finally {
            this.loaded.set(true);
        }
    }

    /** @param page -1 for the summary. */
    protected async changePage(page: number): Promise<void> {
        this.loaded.set(false);
        void this.content().nativeElement.scrollToTop();
        try {
            if (!this.showSummary()) {
                await this.processAttempt();
            }
        } catch (error) {
            this.screen.showError(error, 'addon.mod_quiz.errorsaveattempt');
            this.loaded.set(true);

            return;
        }
        try {
            await (page === SUMMARY ? this.loadSummary() : this.loadPage(page));
        } catch (error) {
            this.screen.showError(error, 'addon.mod_quiz.errorgetquestions');
        } finally {
            this.loaded.set(true);
        }
    }

    /** A button in a question, such as one that has the answer checked. */
    protected async behaviourButtonClicked({ name, value }: CoreQuestionField): Promise<void> {
        let loading: { dismiss(): unknown } | undefined;
        try {
            await this.dom.showConfirm(this.translate.instant('core.areyousure'));
            loading = this.dom.showModalLoading('core.sending', true);
            const answers = { ...(await this.prepareAnswers()), [name]: value };
            await this.quizzes.processAttemptOnline(this.attempt()!.id, answers, this.preflightData, {}, this.siteId);
            await this.loadPage(this.attempt()!.currentpage);
        } catch (error) {
            this.screen.showError(error, 'Error performing action.');
        } finally {
            loading?.dismiss();
        }
    }

    protected async finishAttempt(): Promise<void> {
        let loading: { dismiss(): unknown } | undefined;
        try {
            if (this.attempt()!.state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS) {
                await this.dom.showConfirm(this.translate.instant('addon.mod_quiz.confirmclose'));
            }
            loading = this.dom.showModalLoading('core.sending', true);
            await this.processAttempt(true);
            this.forceLeave = true;
            await this.quizzes.invalidateAllQuizData(this.quizId(), this.courseId(), this.attempt()!.id, this.siteId);
            const finished = { quizId: this.quizId(), attemptId: this.attempt()!.id, synced: true };
            this.events.trigger(AddonModQuizProvider.ATTEMPT_FINISHED_EVENT, finished, this.siteId);
            this.events.trigger(CoreEventsProvider.ACTIVITY_DATA_SENT, { module: 'quiz' });
            await this.nav.leave(this.page);
        } catch (error) {
            this.screen.showError(error, 'addon.mod_quiz.errorsaveattempt');
        } finally {
            loading?.dismiss();
        }
    }

    private async loadPage(page: number): Promise<void> {
        const data = await this.quizzes.getAttemptData(this.attempt()!.id, page, this.preflightData, this.fresh);
        const preferredBehaviour = this.quiz()!.preferredbehaviour;
        data.questions.forEach((question) => {
            this.helper.extractQuestionInfoBox(question, '.info');
            question.preferredBehaviour = preferredBehaviour;
        });
        this.attempt.set({ ...data.attempt, currentpage: page });
        this.questions.set(data.questions);
        this.nextPage.set(data.nextpage);
        this.showSummary.set(false);
    }

    private async loadSummary(): Promise<void> {
        this.summaryQuestions.set(await this.quizzes.getAttemptSummary(this.attempt()!.id, this.preflightData, this.fresh));
        this.showSummary.set(true);
    }

    /** Hands over what stands on the page. */
    private async processAttempt(finish = false): Promise<void> {
        const send = async () => this.quizzes.processAttempt(this.getPlay(), await this.prepareAnswers(), { finish });
        try {
            await send();
        } catch (error) {
            if ((error as Partial<CoreWSError>).errorcode !== OUT_OF_SEQUENCE) {
                throw error;
            }
            await this.fixSequenceChecks().catch(() => {
                throw error;
            });
            await send();
        }
        await this.helper.clearTmpData(this.questions(), this.getOwner());
    }

    /** What was answered elsewhere meanwhile moved the questions on: the answers on screen follow. */
    private async fixSequenceChecks(): Promise<void> {
        const { id, currentpage } = this.attempt()!;
        const { questions } = await this.quizzes.getAttemptData(id, currentpage, this.preflightData, this.fresh);
        const checks = Object.fromEntries(
            questions.flatMap(({ slot, html }) => {
                const check = this.helper.getQuestionSequenceCheckFromHtml(html);

                return check ? [[slot, check]] : [];
            }),
        );
        this.hosts().forEach((host) => host.updateSequenceCheck(checks));
        // The new checks reach the form with the next drawing.
        await new Promise(requestAnimationFrame);
    }

    private async prepareAnswers(): Promise<CoreQuestionAnswers> {
        if (this.showSummary()) {
            return {};
        }
        const answers = this.helper.getAnswersFromForm(this.form()?.nativeElement);
        for (const question of this.questions()) {
            await this.types.prepareAnswers(question, answers, false, this.getOwner());
        }

        return answers;
    }

    private getPlay(): AddonModQuizPlay {
        const { preflightData, siteId } = this;

        return { quiz: this.quiz()!, attempt: this.attempt()!, preflightData, offline: false, siteId };
    }

    private getOwner() {
        return { component: this.component, componentId: this.quiz()!.coursemodule, siteId: this.siteId };
    }
}
