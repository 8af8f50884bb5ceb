import { ChangeDetectionStrategy, Component, computed, ElementRef, inject, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreEditorChoicesDraft } from '@core/editor/classes/choices-draft';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';
import { CoreAutoRowsDirective } from '@directives/auto-rows';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreUnsavedForm } from '@navigation/unsaved-form';

import { AddonModSurveyProvider, AddonModSurveySurvey } from '../../providers/survey';
import { AddonModSurveyEntry, AddonModSurveyHelperProvider } from '../../providers/survey-helper';
import { AddonModSurveySyncProvider } from '../../providers/survey-sync';

/** A survey: its questions until the user has answered them. */
@Component({
    selector: 'addon-mod-survey-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreAutoRowsDirective, CoreCourseActivityComponent, CoreFormatTextDirective, IonButton, TranslatePipe],
})
export class AddonModSurveyIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModSurveySurvey> {
    private readonly drafts = inject(CoreEditorDrafts);
    private readonly surveys = inject(AddonModSurveyProvider);
    private readonly helper = inject(AddonModSurveyHelperProvider);
    private readonly questionnaire = viewChild<ElementRef<HTMLFormElement>>('questionnaire');
    protected readonly records = this.surveys.records;
    protected readonly offlineWork = inject(AddonModSurveySyncProvider);

    protected readonly entries = signal<AddonModSurveyEntry[]>([]);
    /** What the user has answered but not sent, by the names of the questions. */
    protected readonly given = signal<Record<string, string>>({});
    /** Whether questions without an answer stand out, since the user wanted to send the others. */
    protected readonly showsMissing = signal(false);

    protected readonly missing = computed(() =>
        this.entries().flatMap(({ name, required }) => (name && required && !(name in this.given()) ? name : [])),
    );
    protected readonly isDone = computed(() => !!this.activity()?.surveydone || this.hasOffline());
    private readonly hasUnsent = computed(() => !this.isDone() && Object.values(this.given()).some(Boolean));
    private readonly unsaved = new CoreUnsavedForm({
        element: this.questionnaire,
        hasChanged: () => this.hasUnsent(),
        isUnkept: () => false,
    });
    private readonly draft = new CoreEditorChoicesDraft<Record<string, string>>({
        read: () => this.given(),
        show: (given) => this.given.set(given),
    });

    constructor() {
        super();
        this.draft.followDrawn(this.questionnaire, () => ({
            contextLevel: 'module',
            contextInstanceId: this.componentId!,
            elementId: 'answers',
        }));
    }

    protected override async loadActivity({ id, surveydone }: AddonModSurveySurvey): Promise<void> {
        // What waits then cannot be taken any more: the site has answers from elsewhere.
        this.hasOffline.update((waits) => waits && !surveydone);
        if (!surveydone && !this.hasOffline()) {
            const questions = await this.surveys.getQuestions(id, this.readOptions);
            this.entries.set(this.helper.formatQuestions(questions).map((entry) => this.cleanOptions(entry)));
        }
    }

    protected answer({ name }: AddonModSurveyEntry, value: string): void {
        this.given.update((given) => ({ ...given, [name!]: value }));
    }

    protected async send(): Promise<void> {
        const [missing] = this.missing();
        if (missing) {
            this.showsMissing.set(true);
            this.questionnaire()?.nativeElement.querySelector<HTMLElement>(`[data-question="${missing}"] input`)?.focus();

            return;
        }

        const { id, name } = this.activity()!;
        const isDone = await this.submit({
            confirm: () => this.domUtils.showConfirm(this.translate.instant('core.areyousure')),
            send: () =>
                this.drafts.sendForm(this.questionnaire(), (draft) =>
                    this.surveys.submitAnswers(id, name, this.courseId(), this.getAnswers(), this.siteId, draft),
                ),
            errorMessage: 'addon.mod_survey.cannotsubmitsurvey',
        });
        if (isDone) {
            this.given.set({});
        }
    }

    /** One for each question; of a list of options the first stands for no choice. */
    private getAnswers() {
        return this.entries().flatMap(({ name, type }) =>
            name ? { key: name, value: this.given()[name] ?? (type > 0 ? '0' : '') } : [],
        );
    }

    private cleanOptions(entry: AddonModSurveyEntry): AddonModSurveyEntry {
        return { ...entry, optionsArray: entry.optionsArray?.map((option) => this.textUtils.toLine(option)) };
    }
}
