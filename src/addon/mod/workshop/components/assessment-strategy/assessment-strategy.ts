import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    ElementRef,
    inject,
    Injector,
    input,
    OnInit,
    signal,
    untracked,
    Type,
    viewChild,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreFilesComponent } from '@components/files/files';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CoreCourseActivityForm } from '@core/activity/classes/activity-form';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreEditorChanges, CoreEditorChoicesDraft, findChoices, findValidChoices } from '@core/editor/classes/choices-draft';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreAttachmentsComponent } from '@core/fileuploader/components/attachments/attachments';
import { CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreScreen } from '@navigation/screen';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { isOnlyShown, readOriginal, takeOriginal } from '@providers/sites/read-original';
import { findChanges } from '@providers/utils/changes';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { getLastSecond } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { parseFields } from '../../classes/form-fields';
import {
    AddonModWorkshopAssessmentStrategyComponentBase,
    type AddonModWorkshopAssessmentWithForm,
} from '../../classes/strategy-component';
import type { AddonModWorkshopFieldErrors, AddonModWorkshopValues } from '../../classes/strategy-handler';
import { getFeedback } from '../../classes/work';
import { OverallFeedback } from '../../constants';
import type { AddonModWorkshopAssessment, AddonModWorkshopData, AddonModWorkshopInputData } from '../../providers/records';
import { AddonWorkshopAssessmentStrategyDelegate } from '../../providers/strategy-delegate';
import { AddonModWorkshopProvider } from '../../providers/workshop';
import { AddonModWorkshopOfflineAssessment, AddonModWorkshopOfflineProvider } from '../../providers/workshop-offline';
import { AddonModWorkshopSyncProvider } from '../../providers/workshop-sync';

/**
 * An assessment: the criteria, as the workshop's strategy shows them, and what the reviewer tells the author besides. While the user
 * assesses, nothing that happens elsewhere changes it.
 */
@Component({
    selector: 'addon-mod-workshop-assessment-strategy',
    templateUrl: './assessment-strategy.html',
    styleUrl: './assessment-strategy.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreAttachmentsComponent,
        CoreDynamicComponent,
        CoreEditorComponentsModule,
        CoreFilesComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreInputErrorsComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreMarkRequiredComponent,
        CoreUnsentPipe,
        IonButton,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class AddonModWorkshopAssessmentStrategyComponent implements OnInit {
    readonly workshop = input.required<AddonModWorkshopData>();
    /** Of which the course notes that something was done. */
    readonly module = input<CoreCourseModuleData>();
    readonly assessmentId = input.required<number>();
    /** When the assessment was changed last, as the page shows it. */
    readonly modified = input<number>();
    /** Whether the user assesses; otherwise it only shows what somebody found. */
    readonly edit = input(false);
    /** Whether something else has it saved, and decides what follows. */
    readonly isPart = input(false);

    protected readonly component = AddonModWorkshopProvider.COMPONENT;
    protected readonly getFeedback = getFeedback;
    /** It stays a form once it is one: the time for assessing may end while the user writes. */
    protected readonly isEditing = signal(false);
    protected readonly form = new FormGroup({ feedback: new FormControl<string | null>('') });
    protected readonly strategyComponent = signal<Type<unknown> | undefined>(undefined);
    protected readonly assessment = signal<AddonModWorkshopAssessmentWithForm | undefined>(undefined);
    protected readonly hasOffline = signal(false);
    protected readonly fieldErrors = signal<AddonModWorkshopFieldErrors>({});
    protected readonly hasFeedback = computed(() => !!this.workshop().overallfeedbackmode);
    protected readonly needsFeedback = computed(() => this.workshop().overallfeedbackmode === OverallFeedback.required);
    /** For the component of the strategy. */
    protected readonly data = computed(() => {
        const { id, strategy, coursemodule, course } = this.workshop();

        return {
            workshopId: id,
            assessment: this.assessment(),
            edit: this.isEditing(),
            selectedValues: this.values(),
            fieldErrors: this.fieldErrors(),
            strategy,
            moduleId: coursemodule,
            courseId: course,
        };
    });

    private readonly delegate = inject(AddonWorkshopAssessmentStrategyDelegate);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly injector = inject(Injector);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('formElement');
    private readonly offline = inject(AddonModWorkshopOfflineProvider);
    private readonly screen = new CoreScreen();
    private readonly sync = inject(AddonModWorkshopSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly workshops = inject(AddonModWorkshopProvider);
    private readonly values = signal<AddonModWorkshopValues[]>([]);
    private originalValues: AddonModWorkshopValues[] = [];
    /** When it was changed last on the site, as the user knows it. */
    private siteModified = 0;
    private shownFeedback = '';
    /** Whether the form began with what the site had, rather than with what waited here. */
    private isFromSite = false;
    /** The text with which it began, if that may lack languages. */
    private shownText: string | null = null;
    private shownModified?: number;

    protected readonly work = new CoreCourseActivityForm<AddonModWorkshopOfflineAssessment>({
        control: this.form,
        element: this.formElement,
        outbox: this.sync.assessments,
        outboxFiles: this.offline.assessmentFiles,
        takeCurrent: async () => {
            const current = await this.readAssessment();
            const { feedback } = this.form.controls;
            this.shownText = takeOriginal(feedback, this.shownText, current, this.readFeedback(current));
            if (this.isFromSite) {
                await this.mergeCurrent(current);
            }
            this.siteModified = Number(current.timemodified);
        },
        // What is only shown has nothing to lose.
        isPart: () => this.isPart() || !this.isEditing(),
        hasOtherChanges: () => this.delegate.hasDataChanged(this.workshop(), this.originalValues, this.values()),
    });

    /** What was entered for the criteria. Comments have drafts of their own besides, which offer what the site has changed since. */
    private readonly draft = new CoreEditorChoicesDraft<CoreEditorChanges>({
        read: () => findChoices(flatten(this.values()), flatten(this.originalValues)),
        show: (draft) => {
            const valid = Object.entries({
                ...this.findOwnTexts(draft),
                ...findValidChoices(draft, flatten(this.originalValues)),
            });
            this.values.update((values) =>
                values.map((value, index) => {
                    const own = valid.filter(([key]) => parseInt(key, 10) === index);

                    return {
                        ...value,
                        ...Object.fromEntries(own.map(([key, entry]) => [key.slice(key.indexOf(' ') + 1), entry])),
                    };
                }),
            );
        },
    });

    constructor() {
        effect(() => {
            const modified = this.modified();
            const isOutdated = this.shownModified !== undefined && modified !== this.shownModified;
            this.shownModified = modified;
            if (isOutdated) {
                untracked(() => this.reload());
            }
        });
        this.screen.on(AddonModWorkshopProvider.ASSESSMENT_INVALIDATED, () => this.reload(), this.work.siteId);
        this.draft.followDrawn(
            () => this.isEditing() && this.work.isReady() && this.formElement(),
            () => ({
                contextLevel: 'module',
                contextInstanceId: this.workshop().coursemodule,
                elementId: 'answers',
                extraParams: { assessment: this.assessmentId() },
            }),
        );
    }

    async ngOnInit(): Promise<void> {
        const { siteId } = this.work;
        this.isEditing.set(this.edit());
        const waiting = this.isEditing() && (await this.getWaiting(siteId));
        await this.work.open(waiting || undefined, (row) => this.load(row));
    }

    hasChanges(): boolean {
        return this.isEditing() && this.work.hasChanges();
    }

    /** Gives whether the site has it, or it waits to be sent. */
    async save(): Promise<boolean> {
        await this.work.allBack();
        const workshop = this.workshop();
        const inputdata = await this.prepare();
        if (!inputdata) {
            void this.domUtils.showErrorModal('core.errorinvalidform', true);

            return false;
        }

        return this.work.send(
            {
                workshopid: workshop.id,
                assessmentid: this.assessmentId(),
                courseid: workshop.course,
                inputdata,
                sitemodified: this.siteModified,
                timemodified: getLastSecond(),
                shown: this.shownText,
            },
            {
                module: this.module() ?? { id: workshop.coursemodule, modname: 'workshop' },
                courseId: workshop.course,
                errorMessage: 'addon.mod_workshop.cannotsaveassessment',
                announce: () => this.workshops.announceAssessment(workshop.id, this.assessmentId(), this.work.siteId),
                stays: this.isPart(),
            },
        );
    }

    private reload(): void {
        if (!this.isEditing()) {
            void this.work.load();
        }
    }

    /** What was written where a site shows the criteria in its own way. Nothing else would bring it back. */
    private findOwnTexts(entered: CoreEditorChanges): Record<string, unknown> {
        if (this.strategyComponent()?.prototype instanceof AddonModWorkshopAssessmentStrategyComponentBase) {
            return {};
        }
        const texts = Object.entries(entered).filter(([, { value }]) => typeof value === 'string' && Number.isNaN(Number(value)));

        return Object.fromEntries(texts.map(([key, { value }]) => [key, value]));
    }

    private async getWaiting(siteId: string): Promise<AddonModWorkshopOfflineAssessment | undefined> {
        const assessmentid = this.assessmentId();
        await this.sync.assessments.waitForItem(`assessment${assessmentid}`, siteId);

        return this.offline.assessments.get({ workshopid: this.workshop().id, assessmentid }, siteId).catch(() => undefined);
    }

    private async load(row?: AddonModWorkshopOfflineAssessment): Promise<void> {
        const { id, strategy, coursemodule: cmId } = this.workshop();
        // What stands below a new grade must be new too.
        const options = { cmId, siteId: this.work.siteId, readingStrategy: CoreSitesReadingStrategy.PreferNetwork };
        const [component, assessment, form] = await Promise.all([
            this.delegate.getComponentForPlugin(this.injector, strategy),
            this.isEditing() ? this.readAssessment() : this.workshops.getAssessment(id, this.assessmentId(), options),
            this.workshops.getAssessmentForm(id, this.assessmentId(), options),
        ]);
        if (row) {
            form.current = parseFields(this.utils.objectToArrayOfObjects(row.inputdata, 'name', 'value'));
        } else {
            this.work.files.push(...(assessment.feedbackattachmentfiles ?? []));
        }
        const values = await this.delegate.getOriginalValues(strategy, form, id);
        this.shownFeedback = String(row?.inputdata.feedbackauthor ?? this.readFeedback(assessment));
        this.shownText = row ? row.shown : isOnlyShown(assessment) ? this.shownFeedback : null;
        this.form.setValue({ feedback: this.shownFeedback });
        this.isFromSite = !row;
        this.siteModified = row?.sitemodified ?? Number(assessment.timemodified ?? 0);
        this.originalValues = this.utils.clone(values);
        this.hasOffline.set(!!row);
        this.values.set(values);
        this.assessment.set({ ...assessment, form });
        this.strategyComponent.set(component);
    }

    /** Takes over what the site has now, but for what the user has changed. */
    private async mergeCurrent(current: AddonModWorkshopAssessment): Promise<void> {
        const { id, strategy, coursemodule: cmId } = this.workshop();
        const options = { cmId, siteId: this.work.siteId, readingStrategy: CoreSitesReadingStrategy.PreferNetwork };
        const form = await this.workshops.getAssessmentForm(id, this.assessmentId(), options);
        const values = await this.delegate.getOriginalValues(strategy, form, id);
        const before = this.originalValues;
        const feedback = this.readFeedback(current);
        const shown = { feedback: this.shownFeedback };
        this.form.setValue(findChanges(shown, this.form.getRawValue(), { feedback }).merged);
        this.shownFeedback = feedback;
        const shownFiles = this.assessment()?.feedbackattachmentfiles ?? [];
        if (!this.uploader.areFileListDifferent(this.work.files, shownFiles)) {
            this.work.files.splice(0, this.work.files.length, ...(current.feedbackattachmentfiles ?? []));
        }
        this.values.update((written) =>
            values.map((value, index) => findChanges(before[index] ?? value, written[index] ?? value, value).merged),
        );
        this.originalValues = this.utils.clone(values);
        this.assessment.set({ ...current, form });
    }

    private readFeedback({ feedbackauthor, feedbackcontentfiles }: AddonModWorkshopAssessment): string {
        return this.textUtils.replacePluginfileUrls(feedbackauthor ?? '', feedbackcontentfiles);
    }

    /** With the feedback as the reviewer wrote it. */
    private readAssessment(): Promise<AddonModWorkshopAssessment> {
        const { id, coursemodule: cmId } = this.workshop();

        return readOriginal(
            (readingStrategy) =>
                this.workshops.getAssessment(id, this.assessmentId(), { cmId, siteId: this.work.siteId, readingStrategy }),
            ({ feedbackauthor }) => [feedbackauthor],
        );
    }

    /** What is sent; nothing if something is missing, which the form says then. */
    private async prepare(): Promise<AddonModWorkshopInputData | undefined> {
        const { strategy } = this.workshop();
        const { form } = this.assessment()!;
        const feedback = this.form.getRawValue().feedback ?? '';
        const errors: AddonModWorkshopFieldErrors = {};
        if (this.needsFeedback() && this.textUtils.htmlIsBlank(feedback)) {
            errors['feedbackauthor'] = this.translate.instant('core.err_required');
        }
        let data: AddonModWorkshopInputData | undefined;
        try {
            data = await this.delegate.prepareAssessmentData(strategy, this.values(), form);
        } catch (error) {
            Object.assign(errors, error);
        }
        this.fieldErrors.set(errors);

        return data && !Object.keys(errors).length
            ? {
                  ...data,
                  feedbackauthor: this.textUtils.formatChangedLines(feedback, this.shownFeedback),
                  feedbackauthorattachmentsid: 0,
                  nodims: form.dimenssionscount,
              }
            : undefined;
    }
}

/** Names each entry by its criterion and its field. */
function flatten(values: readonly AddonModWorkshopValues[] | Record<number, AddonModWorkshopValues>): Record<string, unknown> {
    return Object.fromEntries(
        Object.entries(values).flatMap(([index, value]) =>
            Object.entries(value).map(([name, entry]) => [`${index} ${name}`, entry]),
        ),
    );
}
