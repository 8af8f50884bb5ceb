import {
    ChangeDetectionStrategy,
    ChangeDetectorRef,
    Component,
    computed,
    inject,
    Injector,
    input,
    OnInit,
    output,
    signal,
    Type,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslateService } from '@ngx-translate/core';

import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { takeElement } from '../../classes/question-html';
import { CoreQuestionBehaviourDelegate } from '../../providers/behaviour-delegate';
import { CoreQuestionProvider } from '../../providers/question';
import { CoreQuestionDelegate } from '../../providers/question-delegate';
import { CoreQuestionHelperProvider } from '../../providers/question-helper';
import type { CoreQuestionField, CoreQuestionNamedValue, CoreQuestionRecord } from '../../providers/records';
import { CoreQuestionTextComponent } from '../text';

/**
 * Shows one question of an attempt, inside the attempt's form. It starts once, with the inputs of that moment: make a new one for a
 * question that was loaded again.
 */
@Component({
    selector: 'core-question',
    templateUrl: './question.html',
    styleUrl: './question.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreDynamicComponent, CoreQuestionTextComponent, IonButton],
})
export class CoreQuestionComponent implements OnInit {
    /** As the site sent it. What the app finds in it is added to this record. */
    readonly question = input<CoreQuestionRecord>();
    readonly component = input<string>();
    readonly componentId = input<number>();
    readonly attemptId = input<number>();
    readonly usageId = input(0);
    /** Whether answers may wait on the device. */
    readonly offlineEnabled = input<boolean | string | number>(false);
    readonly contextLevel = input<string>();
    readonly contextInstanceId = input<number>();
    readonly courseId = input<number>();
    readonly review = input(false);

    readonly buttonClicked = output<CoreQuestionField>();
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- templates of sites use this name
    readonly onAbort = output<void>();

    protected readonly loaded = signal(false);
    protected readonly componentClass = signal<Type<unknown> | undefined>(undefined);
    protected readonly behaviourComponents = signal<Type<unknown>[]>([]);
    protected readonly seqCheck = signal<CoreQuestionNamedValue | undefined>(undefined);
    protected readonly data = computed((): Record<string, unknown> => ({
        question: this.question(),
        attemptId: this.attemptId(),
        offlineEnabled: this.isOffline(),
        review: this.review(),
        ...this.context(),
        buttonClicked: this.buttonClicked,
        onAbort: this.onAbort,
    }));
    protected readonly context = computed(() => ({
        component: this.component(),
        componentId: this.componentId(),
        contextLevel: this.contextLevel(),
        contextInstanceId: this.contextInstanceId(),
        courseId: this.courseId(),
    }));

    private readonly behaviours = inject(CoreQuestionBehaviourDelegate);
    private readonly changeDetector = inject(ChangeDetectorRef);
    private readonly helper = inject(CoreQuestionHelperProvider);
    private readonly injector = inject(Injector);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreQuestionComponent');
    private readonly store = inject(CoreQuestionProvider);
    private readonly translate = inject(TranslateService);
    private readonly types = inject(CoreQuestionDelegate);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly isOffline = computed(() => this.utils.isTrueOrOne(this.offlineEnabled()));

    async ngOnInit(): Promise<void> {
        const question = this.question();
        try {
            if (question && (question.type === 'random' || this.types.isQuestionSupported(question.type))) {
                await this.start(question);
            }
        } catch (error) {
            // The page goes on without it, and the user is told.
            this.logger.warn(`Aborting question ${question?.name ?? question?.slot}`, error);
            this.helper.showComponentError(this.onAbort, error);
        } finally {
            this.loaded.set(true);
            // In the same turn: the browser would lay out and paint the page without its questions first.
            this.changeDetector.detectChanges();
        }
    }

    private async start(question: CoreQuestionRecord): Promise<void> {
        const component = await this.types.getComponentForQuestion(this.injector, question);
        if (!component) {
            return;
        }
        this.helper.extractQuestionScripts(question, this.usageId());
        this.helper.extractQuestionInfoBox(question, '.info');

        const preferred = question.preferredBehaviour ?? '';
        const behaviour = this.types.getBehaviourForQuestion(question, preferred);
        if (!this.behaviours.isBehaviourSupported(behaviour)) {
            throw `${this.translate.instant('addon.mod_quiz.errorbehaviournotsupported')} ${behaviour}`;
        }
        const check = this.helper.getQuestionSequenceCheckFromHtml(question.html);
        if (!check) {
            throw undefined;
        }
        this.seqCheck.set(check);

        // Should they be unreadable, the next save would overwrite them: better no question than that.
        question.localAnswers = this.isOffline() ? await this.readStoredAnswers(question) : (question.localAnswers ?? {});

        const handling = this.behaviours.handleQuestion(this.injector, preferred, question);
        this.helper.extractQbehaviourRedoButton(question);
        question.validationError = this.helper.getValidationErrorFromHtml(question.html);
        this.helper.loadLocalAnswersInHtml(question);
        this.helper.extractQuestionFeedback(question);
        this.helper.extractQuestionComment(question);
        this.behaviourComponents.set((await handling.catch(() => undefined)) ?? []);
        takeElement(question, 'html', '.im-controls');
        this.componentClass.set(component);
    }

    private async readStoredAnswers({ slot }: CoreQuestionRecord) {
        const rows = await this.store.getQuestionAnswers(this.component() ?? '', this.attemptId() ?? 0, slot);

        return this.store.convertAnswersArrayToObject(rows, true);
    }
}
