import { ChangeDetectionStrategy, Component, computed, inject, OnDestroy, OnInit, signal } from '@angular/core';
import { FormControl } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreFilesComponent } from '@components/files/files';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreAttachmentsComponent } from '@core/fileuploader/components/attachments/attachments';
import type { CoreAttachment } from '@core/fileuploader/providers/fileuploader';
import { CoreQuestionBaseComponent } from '@core/question/classes/question-component';
import { CoreQuestionTextComponent } from '@core/question/components/text';
import type { CoreQuestionRecord } from '@core/question/providers/records';
import { CoreAutoRowsDirective } from '@directives/auto-rows';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { AddonQtypeEssayFiles } from '../classes/essay-files';
import { AddonQtypeEssayLayout, readEssay } from '../classes/essay-layout';

/** A text in people's own words, and files. */
@Component({
    selector: 'addon-qtype-essay',
    templateUrl: './essay.html',
    styleUrl: './essay.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreAttachmentsComponent,
        CoreAutoRowsDirective,
        CoreEditorComponentsModule,
        CoreFilesComponent,
        CoreQuestionTextComponent,
        TranslatePipe,
    ],
})
export class AddonQtypeEssayComponent extends CoreQuestionBaseComponent<AddonQtypeEssayLayout> implements OnInit, OnDestroy {
    protected readonly control = new FormControl<string | null>(null);
    protected readonly attachments = signal<CoreAttachment[] | undefined>(undefined);
    protected readonly isReadOnly = computed(() => this.layout()?.answer !== undefined);
    /** A text with files of its own would lose them on a site that takes none from apps. */
    protected readonly isEditable = computed(
        () => !!this.question().responsefileareas || !this.helper.hasDraftFileUrls(this.layout()?.textarea?.value ?? ''),
    );

    private readonly files = inject(AddonQtypeEssayFiles);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly texts = inject(CoreTextUtilsProvider);

    override ngOnInit(): void {
        super.ngOnInit();
        void this.loadAttachments();
    }

    ngOnDestroy(): void {
        const files = this.attachments();
        if (files && !this.isReadOnly()) {
            this.files.close(this.question(), this.getOwner(), files);
        }
    }

    protected override read(question: CoreQuestionRecord): AddonQtypeEssayLayout {
        const layout = readEssay(question, this.review());
        if (layout.textarea && layout.allowsAnswerFiles) {
            const files = this.helper.getResponseFileAreaFiles(question, 'answer');
            layout.textarea.value = this.texts.replaceDraftfileUrls(this.site!.getURL(), layout.textarea.value, files).text;
        }
        this.control.setValue(layout.textarea?.value ?? null);

        return layout;
    }

    private async loadAttachments(): Promise<void> {
        const question = this.question();
        if (!this.layout()?.allowsAttachments) {
            return;
        }
        if (this.isReadOnly()) {
            this.attachments.set(
                question.responsefileareas
                    ? this.helper.getResponseFileAreaFiles(question, 'attachments')
                    : this.helper.getQuestionAttachmentsFromHtml(question.html),
            );
        } else if (question.responsefileareas) {
            try {
                this.attachments.set(await this.files.open(question, this.getOwner()));
            } catch (error) {
                // The next save would take the place of files that are there and cannot be read now.
                this.layout.set(undefined);
                this.helper.showComponentError(this.onAbort, error);
            }
        }
    }

    private getOwner() {
        return { component: this.component() ?? '', componentId: this.componentId() ?? 0, siteId: this.site?.getId() };
    }
}
