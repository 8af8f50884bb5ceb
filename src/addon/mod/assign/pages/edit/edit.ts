import {
    ChangeDetectionStrategy,
    Component,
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
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreCourseActivitySender } from '@core/activity/providers/activity-sender';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';
import { CoreFileUploaderHelperProvider } from '@core/fileuploader/providers/fileuploader-helper';
import { CoreFormatTextDirective } from '@directives/format-text';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreSyncEditing } from '@providers/sync/base-sync';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { waitUntilNone } from '@providers/utils/dom-ready';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { AddonModAssignInputData } from '../../classes/submission-handler';
import { AddonModAssignSubmissionPluginComponent } from '../../components/submission-plugin/submission-plugin';
import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignHelperProvider } from '../../providers/assign-helper';
import { AddonModAssignSyncProvider } from '../../providers/assign-sync';
import type { AddonModAssignAssign, AddonModAssignSubmission } from '../../providers/records';
import { AddonModAssignSubmissionEditor } from '../../providers/submission-editor';

const { SUBMISSION_SAVED_EVENT, SUBMITTED_FOR_GRADING_EVENT } = AddonModAssignProvider;

/** Stand in place of a part of the form that is still to come, or could not. Saved without it, the part would be taken for emptied. */
const AWAITED = 'core-loading:not(.core-loading-loaded)';
const MISSING = 'core-load-error';

/** Where students work on what they hand in. Nothing of it is sent behind their back while the page is open. */
@Component({
    selector: 'page-addon-mod-assign-edit',
    templateUrl: './edit.html',
    styles: `
        form {
            display: grid;
            grid-template-columns: minmax(0, 1fr);
            gap: var(--core-space-6);
            max-width: calc(var(--core-text-width) + 2 * var(--core-space-4));
            margin-inline: auto;
            padding: var(--core-space-4);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModAssignSubmissionPluginComponent,
        CoreBackButtonComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonModAssignEditPage implements OnInit {
    readonly moduleId = input.required<number>();
    readonly courseId = input.required<number>();
    readonly blindId = input<number>();

    protected readonly title = signal('');
    protected readonly loaded = signal(false);
    protected readonly assign = signal<AddonModAssignAssign | undefined>(undefined);
    protected readonly submission = signal<AddonModAssignSubmission | undefined>(undefined);
    /** What the student declares by handing in the work, where saving is all there is to do. */
    protected readonly submissionStatement = signal<string | undefined>(undefined);

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly drafts = inject(CoreEditorDrafts);
    private readonly editor = inject(AddonModAssignSubmissionEditor);
    private readonly events = inject(CoreEventsProvider);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('editSubmissionForm');
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly nav = inject(NavController);
    private readonly page = inject(NAV_PAGE);
    private readonly parts = viewChildren<AddonModAssignSubmissionPluginComponent, ElementRef<HTMLElement>>(
        AddonModAssignSubmissionPluginComponent,
        { read: ElementRef },
    );
    private readonly screen = new CoreContentScreen(
        (tellAge) => tellAge(),
        ({ component }) => component === AddonModAssignProvider.COMPONENT,
    );
    private readonly sender = inject(CoreCourseActivitySender);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly userId = inject(CoreSitesProvider).getCurrentSiteUserId();
    private readonly sync = inject(AddonModAssignSyncProvider);
    private readonly translate = inject(TranslateService);
    private readonly uploads = inject(CoreFileUploaderHelperProvider);
    private readonly utils = inject(CoreUtilsProvider);

    private editing?: CoreSyncEditing;
    private isDone = false;
    private readonly unsaved = new CoreUnsavedForm({
        element: this.formElement,
        hasChanged: async () => {
            const [assign, submission] = [this.assign(), this.getReadyParts()];

            return !this.isDone && !!assign && !!submission && (await this.hasDataChanged(assign, submission));
        },
        // Texts and files have their drafts.
        isUnkept: () => false,
    });
    /** Whether the site did not take what the form holds. It is stored, so the form seems unchanged, and the student tries again. */
    private wasRefused = false;

    async ngOnInit(): Promise<void> {
        try {
            await this.fetchAssignment();
            this.loaded.set(true);
        } catch (error) {
            this.screen.showError(error, 'addon.mod_assign.errorgetassign');
            await this.leaveWithoutCheck();
        }
    }

    /** Another page may have covered this one before: until now people could come back and save. */
    ionViewWillUnload(): void {
        const [assign, submission] = [this.assign(), this.getReadyParts()];
        if (this.isDone || !assign || !submission) {
            return;
        }
        void this.helper.clearSubmissionPluginTmpData(assign, submission, this.getInputData());
        if (this.wasRefused) {
            void this.sendRefused(assign, submission);
        }
    }

    protected async save(): Promise<void> {
        const [assign, submission] = [this.assign()!, this.submission()!];
        try {
            await this.waitForParts();
            if (this.wasRefused || (await this.hasDataChanged(assign, submission))) {
                await this.saveSubmission(assign, submission);
            } else {
                await this.leaveWithoutCheck();
            }
        } catch (error) {
            this.screen.showError(error, 'addon.mod_assign.errorsavesubmission');
        }
    }

    @CoreReads()
    private async fetchAssignment(): Promise<void> {
        const assign = await this.assignments.getAssignment(this.courseId(), this.moduleId(), { siteId: this.siteId });
        this.title.set(assign.name);
        this.editing = this.screen.hold(() => this.sync.startEditing(assign.id, this.siteId));
        await this.editing.stopUploads();
        await this.editing.ready;

        const submission = await this.editor.load(assign, this.userId, !!this.blindId(), this.siteId);
        if (assign.requiresubmissionstatement && !assign.submissiondrafts) {
            this.submissionStatement.set(assign.submissionstatement);
        }
        this.assign.set(assign);
        this.submission.set(submission);
    }

    /** Fails if a part of the form does not come. */
    private async waitForParts(): Promise<void> {
        const loading = this.domUtils.showModalLoading();
        try {
            const form = this.formElement()?.nativeElement;
            await waitUntilNone(form, AWAITED);
            await this.drafts.allBack(this.formElement());
            if (form?.querySelector(MISSING)) {
                throw this.translate.instant('core.networkerrormsg');
            }
        } finally {
            void loading.dismiss();
        }
    }

    /** The submission as far as the form shows it: in other parts nobody can have changed anything. */
    private getReadyParts(): AddonModAssignSubmission | undefined {
        const [parts, submission] = [this.parts(), this.submission()];
        const isReady = (index: number) => parts[index]?.nativeElement.querySelector(`${AWAITED}, ${MISSING}`) === null;

        return submission && { ...submission, plugins: submission.plugins?.filter((_, index) => isReady(index)) };
    }

    private async hasDataChanged(assign: AddonModAssignAssign, submission: AddonModAssignSubmission): Promise<boolean> {
        const loading = this.domUtils.showModalLoading();
        try {
            return await this.helper.hasSubmissionDataChanged(assign, submission, this.getInputData());
        } finally {
            void loading.dismiss();
        }
    }

    private async saveSubmission(assign: AddonModAssignAssign, submission: AddonModAssignSubmission): Promise<void> {
        const inputData = this.getInputData();
        let isSent: boolean | undefined;
        await this.sender.send(
            {
                confirm: () => this.confirmSave(assign, submission, inputData),
                send: async () => {
                    this.wasRefused = true;
                    isSent = await this.drafts.sendForm(this.formElement(), (draft) =>
                        this.editor.save(assign, submission, inputData, this.userId, this.siteId, draft),
                    );
                    this.wasRefused = false;

                    return !!isSent;
                },
                errorMessage: 'addon.mod_assign.errorsavesubmission',
                showResult: async () => {
                    this.editing?.end();
                    await this.helper.clearSubmissionPluginTmpData(assign, submission, inputData);
                    if (isSent !== undefined) {
                        this.announce(assign, submission, isSent);
                    }
                    await this.leaveWithoutCheck();
                },
            },
            { id: assign.cmid, modname: 'assign' },
            assign.course,
            this.siteId,
        );
    }

    private async confirmSave(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        inputData: AddonModAssignInputData,
    ): Promise<void> {
        if (this.submissionStatement() && !this.utils.isTrueOrOne(inputData['submissionstatement'])) {
            throw this.translate.instant('addon.mod_assign.acceptsubmissionstatement');
        }
        await this.drafts.confirmOlder(this.formElement());
        const loading = this.domUtils.showModalLoading();
        const size = await this.helper.getSubmissionSizeForEdit(assign, submission, inputData).catch(() => -1);
        loading.dismiss();
        await this.uploads.confirmUploadFile(size, true, true);
    }

    /** What the site did not take is stored. It is tried once more, and if that is in vain the assignment shows it beside the reason. */
    private async sendRefused(assign: AddonModAssignAssign, { id }: AddonModAssignSubmission): Promise<void> {
        this.editing?.end();
        await this.sync.syncAssign(assign.id, this.siteId).catch(() => undefined);
        const data = { assignmentId: assign.id, submissionId: id, userId: this.userId };
        this.events.trigger(SUBMISSION_SAVED_EVENT, data, this.siteId);
    }

    /** Tells the editors, which drop their drafts, and the other screens of the assignment. */
    private announce(assign: AddonModAssignAssign, { id }: AddonModAssignSubmission, isSent: boolean): void {
        const data = { assignmentId: assign.id, submissionId: id, userId: this.userId };
        this.unsaved.saved(isSent);
        this.events.trigger(SUBMISSION_SAVED_EVENT, data, this.siteId);
        if (!assign.submissiondrafts) {
            this.events.trigger(SUBMITTED_FOR_GRADING_EVENT, data, this.siteId);
        }
    }

    private getInputData(): AddonModAssignInputData {
        return this.domUtils.getDataFromForm(this.formElement()?.nativeElement);
    }

    private async leaveWithoutCheck(): Promise<void> {
        this.isDone = true;
        await this.nav.leave(this.page);
    }
}
