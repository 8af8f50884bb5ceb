import {
    ChangeDetectionStrategy,
    Component,
    DestroyRef,
    ElementRef,
    inject,
    input,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';
import { CoreModalRef } from '@navigation/modals';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import type { AddonModAssignInputData } from '../../classes/submission-handler';
import { AddonModAssignFeedbackPluginComponent } from '../../components/feedback-plugin/feedback-plugin';
import { AddonModAssignHelperProvider } from '../../providers/assign-helper';
import { AddonModAssignFeedbackDelegate } from '../../providers/feedback-delegate';
import { AddonModAssignGradeDrafts } from '../../providers/grade-drafts';
import type { AddonModAssignAssign, AddonModAssignPlugin, AddonModAssignSubmission } from '../../providers/records';
import { getStudentKey } from '../../providers/statuses';

/** Lets a grader change one plug-in of the feedback to a student, and hands back what the form holds. It stores nothing itself. */
@Component({
    selector: 'page-addon-mod-assign-edit-feedback-modal',
    template: `
        <core-header closable [heading]="plugin()?.name" (closed)="closeModal()" />
        <ion-content>
            <core-loading [hideUntil]="begun() || loadError()">
                @if (loadError(); as message) {
                    <core-load-error [message]="message" (retry)="$event(load())" />
                } @else if (userId() && begun()) {
                    <form #editFeedbackForm name="addon-mod_assign-edit-feedback-form" (submit)="done($event)">
                        <addon-mod-assign-feedback-plugin
                            [assign]="assign()"
                            [submission]="submission()"
                            [userId]="userId()"
                            [plugin]="begun()"
                            [edit]="true"
                        />
                        <ion-button expand="block" (click)="done($event)">{{ 'core.done' | translate }}</ion-button>
                    </form>
                }
            </core-loading>
        </ion-content>
    `,
    styles: `
        form {
            display: grid;
            grid-template-columns: minmax(0, 1fr);
            gap: var(--core-space-4);
            max-width: calc(var(--core-text-width) + 2 * var(--core-space-4));
            margin-inline: auto;
            padding: var(--core-space-4);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModAssignFeedbackPluginComponent,
        CoreHeaderComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        IonButton,
        IonContent,
        TranslatePipe,
    ],
})
export class AddonModAssignEditFeedbackModalPage implements OnInit {
    readonly assign = input.required<AddonModAssignAssign>();
    readonly submission = input<AddonModAssignSubmission>();
    readonly plugin = input<AddonModAssignPlugin>();
    /** Of the student, or the blind id. */
    readonly userId = input.required<number>();
    /** Gives the plug-in as the form is to begin with it, if that is not as it is shown. */
    readonly read = input<() => Promise<AddonModAssignPlugin>>();
    /** Keeps what the form holds, before the form goes. */
    readonly save = input<(inputData: AddonModAssignInputData) => Promise<void>>();

    readonly modal = inject<CoreModalRef<AddonModAssignInputData>>(CoreModalRef);

    /** The plug-in as the form began with it. */
    protected readonly begun = signal<AddonModAssignPlugin | undefined>(undefined);

    private readonly screen = new CoreContentScreen((tellAge) => tellAge());
    protected readonly loadError = this.screen.loadError.asReadonly();
    private readonly delegate = inject(AddonModAssignFeedbackDelegate);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly drafts = inject(CoreEditorDrafts);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('editFeedbackForm');
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly openForms = inject(AddonModAssignGradeDrafts).openForms;
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly unsaved = new CoreUnsavedForm({
        element: this.formElement,
        hasChanged: () => this.hasDataChanged(),
        isUnkept: () => false,
    });

    constructor() {
        this.openForms.add(this.finish);
        inject(DestroyRef).onDestroy(() => this.openForms.delete(this.finish));
    }

    ngOnInit(): void {
        void this.load();
    }

    @CoreReads()
    protected async load(): Promise<void> {
        const read = this.read();
        try {
            this.begun.set(read ? await read() : this.plugin());
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'core.errorloadingcontent');
        }
    }

    protected closeModal(): void {
        void this.modal.dismiss();
    }

    protected done(event: Event): void {
        event.preventDefault();
        event.stopPropagation();
        void this.finish();
    }

    /** Keeps what the form holds, and closes it. Gives whether that was possible. */
    private readonly finish = async (): Promise<boolean> => {
        if (!this.begun()) {
            // Nobody can have written anything yet.
            await this.modal.dismiss();

            return true;
        }
        // Whoever is quicker than what was begun earlier comes back would save the comment without it.
        await this.drafts.allBack(this.formElement());
        const data = this.getInputData();
        try {
            await this.save()?.(data);
        } catch (error) {
            await this.domUtils.showErrorModalDefault(error, 'core.error', true);

            return false;
        }
        this.unsaved.saved(false);
        this.openForms.delete(this.finish);
        await this.modal.dismiss(data);

        return true;
    };

    private getInputData(): AddonModAssignInputData {
        return this.domUtils.getDataFromForm(this.formElement()?.nativeElement);
    }

    private async hasDataChanged(): Promise<boolean> {
        const plugin = this.begun();
        if (!plugin) {
            return false;
        }
        const [assign, userId, inputData] = [this.assign(), this.userId(), this.getInputData()];
        const submission = this.submission() ?? this.helper.createEmptySubmission();
        const draft = await this.delegate.getPluginDraftData(assign.id, getStudentKey(assign, userId), plugin, this.siteId);

        return this.delegate.hasPluginDataChanged(assign, submission, plugin, inputData, userId, draft);
    }
}
