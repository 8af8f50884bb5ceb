import { ChangeDetectionStrategy, Component, DestroyRef, ElementRef, inject, input, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';
import { CoreModalRef } from '@navigation/modals';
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
            @if (userId() && plugin()) {
                <form #editFeedbackForm name="addon-mod_assign-edit-feedback-form" (submit)="done($event)">
                    <addon-mod-assign-feedback-plugin
                        [assign]="assign()"
                        [submission]="submission()"
                        [userId]="userId()"
                        [plugin]="plugin()"
                        [edit]="true"
                    />
                    <ion-button expand="block" (click)="done($event)">{{ 'core.done' | translate }}</ion-button>
                </form>
            }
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
    imports: [AddonModAssignFeedbackPluginComponent, CoreHeaderComponent, IonButton, IonContent, TranslatePipe],
})
export class AddonModAssignEditFeedbackModalPage {
    readonly assign = input.required<AddonModAssignAssign>();
    readonly submission = input<AddonModAssignSubmission>();
    readonly plugin = input<AddonModAssignPlugin>();
    /** Of the student, or the blind id. */
    readonly userId = input.required<number>();
    /** Keeps what the form holds, before the form goes. */
    readonly save = input<(inputData: AddonModAssignInputData) => Promise<void>>();

    readonly modal = inject<CoreModalRef<AddonModAssignInputData>>(CoreModalRef);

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
        const plugin = this.plugin();
        if (!plugin) {
            return false;
        }
        const [assign, userId, inputData] = [this.assign(), this.userId(), this.getInputData()];
        const submission = this.submission() ?? this.helper.createEmptySubmission();
        const draft = await this.delegate.getPluginDraftData(assign.id, getStudentKey(assign, userId), plugin, this.siteId);

        return this.delegate.hasPluginDataChanged(assign, submission, plugin, inputData, userId, draft);
    }
}
