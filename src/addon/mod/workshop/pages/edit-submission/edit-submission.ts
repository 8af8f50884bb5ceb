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
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CorePageComponent } from '@components/page/page';
import { CoreCourseActivityForm } from '@core/activity/classes/activity-form';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreAttachmentsComponent } from '@core/fileuploader/components/attachments/attachments';
import { CoreAttachment, CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { isOnlyShown, readOriginal, takeOriginal } from '@providers/sites/read-original';
import { findChanges } from '@providers/utils/changes';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { getLastSecond } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { SubmissionType } from '../../constants';
import type { AddonModWorkshopData, AddonModWorkshopSubmission } from '../../providers/records';
import { AddonModWorkshopProvider } from '../../providers/workshop';
import { AddonModWorkshopOfflineProvider, AddonModWorkshopOfflineSubmission } from '../../providers/workshop-offline';
import { AddonModWorkshopSyncProvider } from '../../providers/workshop-sync';

/** Where people write what they hand in. */
@Component({
    selector: 'page-addon-mod-workshop-edit-submission',
    template: `
        <core-page
            [heading]="(submissionId() ? 'addon.mod_workshop.editsubmission' : 'addon.mod_workshop.createsubmission') | translate"
            [content]="work"
        >
            @if (work.isReady()) {
                <ion-button end color="primary" (click)="save()">{{ 'core.savechanges' | translate }}</ion-button>
            }
            @if (work.isReady()) {
                <form #formElement class="core-form" [formGroup]="form" (submit)="$event.preventDefault()">
                    <div class="core-field">
                        <label [for]="id" core-mark-required="true">{{ 'addon.mod_workshop.submissiontitle' | translate }}</label>
                        <input
                            [id]="id"
                            type="text"
                            dir="auto"
                            maxlength="255"
                            required
                            formControlName="title"
                            [core-field-draft]="{
                                contextLevel: 'module',
                                contextInstanceId: module().id,
                                elementId: 'title',
                                extraParams: { id: draftId },
                            }"
                        />
                    </div>
                    @if (takes().text) {
                        <div class="core-field">
                            <span class="core-field-label" [core-mark-required]="takes().needsText">{{
                                'addon.mod_workshop.submissioncontent' | translate
                            }}</span>
                            <core-rich-text-editor
                                [control]="form.controls.content"
                                name="content"
                                [component]="component"
                                [componentId]="module().id"
                                contextLevel="module"
                                [contextInstanceId]="module().id"
                                elementId="content_editor"
                                [draftExtraParams]="{ id: draftId }"
                            />
                        </div>
                    }
                    @if (takes().files) {
                        <core-attachments
                            [files]="work.files"
                            [maxSize]="workshop()!.maxbytes ?? 0"
                            [maxSubmissions]="workshop()!.nattachments || -1"
                            [acceptedTypes]="workshop()!.submissionfiletypes"
                            [required]="takes().needsFiles"
                            [component]="component"
                            [componentId]="module().id"
                            [allowOffline]="true"
                            [draft]="{ contextLevel: 'module', contextInstanceId: module().id, extraParams: { id: draftId } }"
                        />
                    }
                </form>
            }
        </core-page>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreAttachmentsComponent,
        CoreEditorComponentsModule,
        CoreMarkRequiredComponent,
        CorePageComponent,
        IonButton,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class AddonModWorkshopEditSubmissionPage implements OnInit {
    readonly module = input.required<CoreCourseModuleData>();
    readonly courseId = input.required<number>();
    /** Of the work that is changed, negative if the site does not have it yet; nothing for a new one. */
    readonly submissionId = input<number>();

    protected readonly component = AddonModWorkshopProvider.COMPONENT;
    protected readonly id = `addon-mod-workshop-title-${inject(CoreUtilsProvider).getUniqueId('AddonModWorkshopTitle')}`;
    protected readonly form = new FormGroup({
        title: new FormControl('', { nonNullable: true }),
        content: new FormControl<string | null>(''),
    });
    protected readonly workshop = signal<AddonModWorkshopData | undefined>(undefined);
    /** What belongs to a work here. */
    protected readonly takes = computed(() => {
        const { submissiontypetext, submissiontypefile } = this.workshop()!;

        return {
            text: submissiontypetext !== SubmissionType.disabled,
            needsText: submissiontypetext === SubmissionType.required,
            files: submissiontypefile !== SubmissionType.disabled,
            needsFiles: submissiontypefile === SubmissionType.required,
        };
    });

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('formElement');
    private readonly offline = inject(AddonModWorkshopOfflineProvider);
    private readonly sync = inject(AddonModWorkshopSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly workshops = inject(AddonModWorkshopProvider);

    protected readonly work = new CoreCourseActivityForm<AddonModWorkshopOfflineSubmission>({
        control: this.form,
        element: this.formElement,
        outbox: this.sync.submissions,
        outboxFiles: this.offline.submissionFiles,
        takeCurrent: async () => {
            const current = await this.readSubmission(this.workshop()!.id);
            this.siteModified = Number(current?.timemodified ?? 0);
            const shown = current && this.readShown(current);
            if (shown) {
                this.shownText = takeOriginal(this.form.controls.content, this.shownText, current, shown.texts.content);
            }
            if (shown && this.shown) {
                // What nobody has touched here may be newer there.
                this.form.setValue(findChanges(this.shown.texts, this.form.getRawValue(), shown.texts).merged);
                if (!this.uploader.areFileListDifferent(this.work.files, this.shown.files)) {
                    this.work.files.splice(0, this.work.files.length, ...shown.files);
                }
                this.shown = shown;
                this.shownContent = shown.texts.content;
            }
        },
    });
    /** Tells drafts apart: 0 for a new work. */
    protected draftId = 0;
    private siteModified = 0;
    private shownContent = '';
    /** With what it began, if that is from the site. */
    private shown?: ReturnType<typeof this.readShown>;
    /** The text with which it began, if that may lack languages. */
    private shownText: string | null = null;

    async ngOnInit(): Promise<void> {
        const submissionid = this.submissionId();
        this.draftId = submissionid ?? 0;
        const rows = submissionid
            ? await this.offline.submissions.getAll(
                  { workshopid: Number(this.module().instance), submissionid },
                  this.work.siteId,
              )
            : [];
        await this.work.open(
            rows.find(({ action }) => action !== 'delete'),
            (row) => this.load(row),
        );
    }

    protected async save(): Promise<void> {
        await this.work.allBack();
        const { title, content } = this.form.getRawValue();
        const { text, needsText, needsFiles } = this.takes();
        const isBlank = !text || this.textUtils.htmlIsBlank(content);
        const hasNoFiles = !this.work.files.length;
        if (!title.trim()) {
            return this.warn('submissionrequiredtitle');
        }
        if ((needsText && isBlank) || (needsFiles && hasNoFiles) || (isBlank && hasNoFiles)) {
            return this.warn('submissionrequiredcontent');
        }
        const now = getLastSecond();
        const workshopid = this.workshop()!.id;
        const submissionid = this.submissionId() || -now;
        await this.work.send(
            {
                workshopid,
                submissionid,
                action: submissionid > 0 ? 'update' : 'add',
                courseid: this.courseId(),
                title: title.trim(),
                content: text ? this.textUtils.formatChangedLines(content, this.shownContent) : '',
                sitemodified: this.siteModified,
                timemodified: now,
                shown: this.shownText,
            },
            {
                module: this.module(),
                courseId: this.courseId(),
                errorMessage: 'addon.mod_workshop.cannotsavesubmission',
                announce: () => this.workshops.announceSubmission(workshopid, this.module().id, submissionid, this.work.siteId),
            },
        );
    }

    private async load(row?: AddonModWorkshopOfflineSubmission): Promise<void> {
        const { siteId } = this.work;
        const options = { cmId: this.module().id, siteId, readingStrategy: CoreSitesReadingStrategy.PreferNetwork };
        const workshop = await this.workshops.getWorkshop(this.courseId(), this.module().id, { siteId });
        const isNew = !((this.submissionId() ?? 0) > 0);
        const [access, submission] = await Promise.all([
            this.workshops.getWorkshopAccessInformation(workshop.id, options),
            isNew ? undefined : this.readSubmission(workshop.id),
        ]);
        if (!access.cansubmit || !(isNew ? access.creatingsubmissionallowed : access.modifyingsubmissionallowed)) {
            throw new CoreError(this.translate.instant('addon.mod_workshop.cannotsubmitnow'));
        }
        this.siteModified = row?.sitemodified ?? Number(submission?.timemodified ?? 0);
        if (!row) {
            this.work.files.push(...(submission?.attachmentfiles ?? []));
        }
        this.shownContent =
            row?.content ?? this.textUtils.replacePluginfileUrls(submission?.content ?? '', submission?.contentfiles);
        this.shown = row || !submission ? undefined : this.readShown(submission);
        this.shownText = row ? row.shown : isOnlyShown(submission) ? this.shownContent : null;
        this.form.setValue({ title: row?.title ?? this.shown?.texts.title ?? '', content: this.shownContent });
        this.workshop.set(workshop);
    }

    private readShown({ title, content, contentfiles, attachmentfiles = [] }: AddonModWorkshopSubmission) {
        const texts = {
            title: this.textUtils.decodeHTMLEntities(title),
            content: this.textUtils.replacePluginfileUrls(content ?? '', contentfiles),
        };

        return { texts, files: [...attachmentfiles] as CoreAttachment[] };
    }

    private async readSubmission(workshopId: number): Promise<AddonModWorkshopSubmission | undefined> {
        const id = this.submissionId() ?? 0;
        const options = { cmId: this.module().id, siteId: this.work.siteId };

        return id > 0
            ? readOriginal(
                  (readingStrategy) => this.workshops.getSubmission(workshopId, id, { ...options, readingStrategy }),
                  ({ content }) => [content],
              )
            : undefined;
    }

    private warn(key: string): void {
        void this.domUtils.showAlertTranslated('core.notice', `addon.mod_workshop.${key}`);
    }
}
