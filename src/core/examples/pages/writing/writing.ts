import { ChangeDetectionStrategy, Component, DestroyRef, ElementRef, inject, OnInit, signal, viewChild } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreComponentsModule } from '@components/components.module';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreDirectivesModule } from '@directives/directives.module';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';
import { CoreAttachmentsComponent } from '@core/fileuploader/components/attachments/attachments';
import { CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncEditing } from '@providers/sync/base-sync';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreExamplesPage, CoreExamplesWritingProvider } from '../../providers/writing';

/** A text with files that is written, left, found again as a draft, and saved, also without a network. */
@Component({
    selector: 'page-core-examples-writing',
    templateUrl: './writing.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreAttachmentsComponent,
        CoreBackButtonComponent,
        CoreComponentsModule,
        CoreDirectivesModule,
        CoreEditorComponentsModule,
        CoreRefusedWorkComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class CoreExamplesWritingPage implements OnInit {
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly drafts = inject(CoreEditorDrafts);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly writing = inject(CoreExamplesWritingProvider);
    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('formElement');

    protected readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    protected readonly component = CoreExamplesWritingProvider.COMPONENT;
    protected readonly pageId = CoreExamplesWritingProvider.PAGE_ID;
    protected readonly page = signal<CoreExamplesPage | undefined>(undefined);
    protected readonly form = new FormGroup({ text: new FormControl('') });

    protected readonly isEditing = signal(false);

    /** Keeps the text from being sent while it is changed. */
    private editing?: CoreSyncEditing;

    constructor() {
        const events = inject(CoreEventsProvider);
        const observer = events.on(
            CoreExamplesWritingProvider.AUTO_SYNCED,
            () => void (this.editing || this.load()),
            this.siteId,
        );
        inject(DestroyRef).onDestroy(() => {
            observer.off();
            this.endEditing();
        });
    }

    async ngOnInit(): Promise<void> {
        await this.edit();
    }

    protected async edit(): Promise<void> {
        if (this.editing) {
            return;
        }
        this.editing = this.writing.startEditing(this.pageId, this.siteId);
        await this.editing.stopUploads();
        await this.editing.ready;
        await this.load();
        this.isEditing.set(true);
    }

    protected async save(): Promise<void> {
        const loading = this.dom.showModalLoading('core.sending', true);
        try {
            const isSent = await this.drafts.sendForm(this.formElement(), (draft) =>
                this.writing.savePage(this.form.value.text ?? '', this.page()!.files, this.siteId, draft),
            );
            this.dom.triggerFormSubmittedEvent(this.formElement(), isSent, this.siteId);
            this.endEditing();
            await this.load();
        } catch (error) {
            await this.dom.showErrorModal(error);
        } finally {
            loading.dismiss();
        }
    }

    private endEditing(): void {
        if (this.isEditing()) {
            this.uploader.clearTmpFiles(this.page()?.files ?? []);
        }
        this.isEditing.set(false);
        this.editing?.end();
        this.editing = undefined;
    }

    private async load(): Promise<void> {
        const { editing } = this;
        try {
            const page = await this.writing.getPage(this.siteId);
            // What comes when somebody has begun to write would take the place of their text.
            if (editing === this.editing) {
                this.form.setValue({ text: page.text });
                this.page.set(page);
            }
        } catch (error) {
            await this.dom.showErrorModal(error);
        }
    }
}
